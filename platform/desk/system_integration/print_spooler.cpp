/*
 * Runs lp with the document as its standard input and waits in short steps, so that the caller or
 * a timeout can end the wait.
 */
#include "platform/desk/system_integration/print_spooler.h"

#include <QElapsedTimer>
#include <QProcess>

#include "platform/desk/qt_interop.h"

namespace desk {

bool SpoolDocument(int documentDescriptor, const QStringList& options,
                   const std::function<bool()>& shouldContinue, std::string* error) {
  constexpr int kTimeout = 120'000, kStep = 100;  // milliseconds
  const auto fail = [error](const QString& reason) { return *error = FromQt(reason), false; };
  QProcess spooler;
  // Opening this path again starts reading at the first byte, wherever the descriptor's own
  // position is, and works for a file without a name.
  spooler.setStandardInputFile("/proc/self/fd/" + QString::number(documentDescriptor));
  spooler.start("lp", options);
  QElapsedTimer waited;
  waited.start();
  // lp doesn't exit until the print server has responded, which may take a long time.
  while (!spooler.waitForFinished(kStep) && spooler.state() != QProcess::NotRunning) {
    // Stays empty on cancellation, which is how callers tell it from a timeout.
    const QString problem = waited.hasExpired(kTimeout) ? "lp: " + spooler.errorString() : "";
    if (problem.isEmpty() && (!shouldContinue || shouldContinue())) continue;
    spooler.kill();
    spooler.waitForFinished();
    return fail(problem);
  }
  // Must be checked first, because a process that never started still reports a normal exit with
  // code 0.
  if (spooler.error() == QProcess::FailedToStart) return fail("lp: " + spooler.errorString());
  return (spooler.exitStatus() == QProcess::NormalExit && spooler.exitCode() == 0) ||
         fail(QString::fromUtf8(spooler.readAllStandardError()).trimmed());
}

}  // namespace desk
