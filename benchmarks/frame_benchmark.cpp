// Compares how long the reader takes to start and paint its main window with how long an empty Qt window
// takes. Also compares a long save with and without a progress dialog. Needs a display, for example:
//
//   tools/desktop run NAME build/benchmarks/frame_benchmark
#include <unistd.h>

#include <QApplication>
#include <QMainWindow>
#include <chrono>
#include <filesystem>

#include "filters/filter_framework_interface.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/dynamic_library_loading.h"
#include "platform/program_launcher.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/main_window_api.h"
#include "sample_texts.h"
#include "uikit/progress/progress_dialog.h"

namespace {

// The steady clock isn't affected when the system time is set during a measurement.
double Milliseconds(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Calls `measure` alternately for our code and for what it is compared with, and prints the best time of
// each.
void Compare(const char* what, int rounds, const std::function<double(bool ours)>& measure) {
  // Other activity on the computer can only add time, so the minimum is the most stable value. The
  // start value is so high that the first round replaces it.
  double ours = 1e9, peer = 1e9;
  for (int round = 0; round < rounds; ++round) {
    ours = std::min(ours, measure(true));
    peer = std::min(peer, measure(false));
  }
  // A ratio above 1 means that our code is slower: 300 ms against 200 ms prints 1.50.
  printf("%-46s %7.0f ms against %7.0f ms: %.2f\n", what, ours, peer, ours / peer);
}

class ExitWhenPainted : public QObject {
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() == QEvent::Paint && qobject_cast<QMainWindow*>(object)) {
      // The filter sees the event before the window does, so exiting right here would leave out
      // the painting. The queued call runs once control is back in the event loop. _Exit skips all
      // destructors, which keeps the cleanup out of the measured time.
      QMetaObject::invokeMethod(
          this, [] { _Exit(0); }, Qt::QueuedConnection);
    }
    // The event must be passed on, or the window would never paint.
    return false;
  }
};

void StartReader() {
  desk::Desk_InitializeProgram("brevio", "Brixa Brevio");
  if (!reader::shell::Brevio_LoadResources({}) || !reader::shell::Brevio_InitializeApplication() ||
      !reader::shell::Brevio_InitializeInstance({"-CSoftware\\Benchmark"})) {
    Fail("The reader did not start.");
  }
}

double Save(bool withDialog) {
  // The process number keeps the files of simultaneous runs apart.
  const std::string path =
      std::filesystem::temp_directory_path() / ("frame_benchmark" + std::to_string(getpid()));
  std::ofstream text(path + ".tmf");
  // Every 40th word starts a record, beginning with word 0, which makes 50,000 records. The
  // squares give a scattered but repeatable choice of words: word 400 gives 160,000 % 100,003 =
  // 59,997.
  for (size_t word = 0; word < 2'000'000; ++word)
    text << (word % 40 ? " " : "\n<RD>") << MakeWord(word * word % 100'003);
  // Closing writes out the buffered rest, which the import below needs.
  text.close();
  const tagTAVCREATEOPTIONSA options{.size = sizeof options};
  tagTAV* infobase = nullptr;
  tagTOOLSESSION* tool = nullptr;
  tagFLTSESSION* import = nullptr;
  if (Tav_CreateInfobaseA(reader::g_pSession, (path + ".tav").c_str(), &options, &infobase) ||
      TavFlt_BeginToolSession(reader::g_pSession, nullptr, 0, &tool) ||
      TavFlt_BeginImportSessionA(tool, nullptr, infobase, nullptr, nullptr, &import) ||
      TavFlt_ImportFileA(import, "BrixaFlatFile", (path + ".tmf").c_str())) {
    Fail("The infobase could not be filled.");
  }
  TavFlt_EndFilterSession(import);
  TavFlt_EndToolSession(tool);
  // Only the commit is timed, not the import. The time includes opening and closing the dialog,
  // because `progress` lives inside this function.
  const double time = Milliseconds([&] {
    const uikit::Progress progress =
        withDialog ? uikit::StartProgressDialog_NoCancel(reader::Frame_GetWindow(),
                                                         reader::Frame_GetStatusBar(), "Saving")
                   : nullptr;
    if (Tav_CommitA(infobase, withDialog ? uikit::Tav_ProgressStatus : nullptr, progress.get()))
      Fail(Tav_GetErrorA());
  });
  Tav_CloseInfobase(infobase);
  for (const char* extension : {".tmf", ".tav"}) std::filesystem::remove(path + extension);
  return time;
}

}  // namespace

// Without an argument, this runs the comparisons and starts the same program again as "bare" or
// "reader" for each start that it measures.
int main(int count, char** arguments) {
  const std::string mode = count > 1 ? arguments[1] : "";
  if (mode == "bare") {
    const QApplication application(count, arguments);
    qApp->installEventFilter(new ExitWhenPainted);
    QMainWindow window;
    window.resize(960, 675);
    window.show();
    return QApplication::exec();
  }
  if (mode == "reader") {
    StartReader();
    qApp->installEventFilter(new ExitWhenPainted);
    return desk::Loop_Run();
  }
  Compare("Start, beside a bare main window", 10, [](bool ours) {
    return Milliseconds([&] {
      platform::RunProgram({{platform::GetProgramPath(), ours ? "reader" : "bare"}}, {}, 10'000);
    });
  });
  // The saves need the session and the window of a running reader in this process. Pending events
  // are handled first, so that they don't count towards the first save.
  StartReader();
  desk::Loop_ProcessEvents(200);
  Compare("A long save with its progress, beside without", 4, Save);
  reader::shell::Brevio_CleanupInstance();
  desk::Desk_EndProgram();
}
