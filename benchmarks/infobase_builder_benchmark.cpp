// Compares builds with and without the status window, and measures the list of sources with 10,000 files.
// Needs a display, or QT_QPA_PLATFORM=offscreen.
#include <QApplication>
#include <QTimer>
#include <filesystem>

#include "app_framework/program_startup.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/build_status_dialog.h"
#include "infobase_builder/dialogs/message_dialog_presenter.h"
#include "infobase_builder/windows/command_ids.h"
#include "infobase_builder/windows/main_frame.h"
#include "platform/clock.h"
#include "platform/desk/loop.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/temp_folder.h"
#include "sample_texts.h"

namespace {

using namespace infobase_builder;

constexpr int kRounds = 15, kMessages = 100000, kSources = 10000;

// The watcher for the builds without a window. It agrees to everything and drops all messages, so
// that these builds never wait and show nothing.
struct Nobody final : RunWatcher {
  bool Confirm(const std::string&) override { return true; }
  void AddMessage(const std::string&) override {}
  void OnProgress() override {}
};

// Returns the time in milliseconds, including painting.
double Time(const std::function<void()>& work) {
  const uint64_t start = platform::GetMonotonicMicroseconds();
  work();
  // Widgets paint when their events are processed, so this must happen before the time is read.
  desk::Loop_ProcessEvents();
  return static_cast<double>(platform::GetMonotonicMicroseconds() - start) / 1000;
}

// Writes three projects: the books of the Bible as one source each, a single source with a fault
// in each record, and a long list. The files in the long list are never created, so it can be
// opened but not built. The streams are closed on return, before the projects are opened.
void WriteProjects() {
  WriteBibleTexts();
  std::ofstream bible("bible.atp"), book;
  bible << "/F BrixaFlatFile\n";
  std::ifstream verses(kTextsFile);
  int books = 0;
  for (std::string line; std::getline(verses, line);) {
    // A heading such as "Genesis 1" starts a new file, but "Genesis 11" doesn't, because a space
    // must precede the 1. Assigning the new stream closes the file of the previous book.
    if (!line.starts_with(' ') && line.ends_with(" 1")) {  // the first chapter of a book
      book = std::ofstream(std::to_string(++books) + ".tmf");
      bible << books << ".tmf\n";
    }
    if (!line.empty()) book << "<RD>" << line << '\n';
  }

  std::ofstream("faults.atp") << "/F BrixaFlatFile\nfaults.tmf\n";
  std::ofstream faults("faults.tmf");
  for (int i = 0; i < kMessages; ++i) faults << "<RD>Record " << i << " has a fault.<QQ>\n";

  std::ofstream many("many.atp");
  many << "/F BrixaFlatFile\n";
  // The fixed seed gives the same names in the same mixed order in each run, so that the sorting
  // times can be compared.
  std::mt19937 random(1);
  for (int i = 0; i < kSources; ++i) many << "part " << MakeWord(random() % 1000000 + 1) << ".tmf\n";
}

// Runs the same build alternately without and with the status window, so that both meet similar
// conditions, and prints the ratios.
void CompareBuilds(CMainFrame& frame, const BuildList& builds, const char* file) {
  auto& document = static_cast<CAtelierDoc&>(*frame.OpenDocumentFile(file));
  BuildRun run(document.GetProject(), *builds.GetBuild(kInitialBuild));
  uint64_t shown = 0;  // time when the window showed the result
  QTimer closer;
  // Closes the status window as soon as the run is over, in place of a user. During the builds
  // without a window, there is no modal widget and it does nothing.
  QObject::connect(&closer, &QTimer::timeout, [&] {
    QWidget* status = QApplication::activeModalWidget();
    if (!status || run.GetStatus().outcome == RunStatus::kRunning) return;
    // Taken before closing, so that the time for closing the window isn't included.
    shown = platform::GetMonotonicMicroseconds();
    status->close();
  });
  // The short interval keeps the delay between the end of the build and its detection small.
  closer.start(1);

  // Take the best time of each, because other programs slow down the indexing threads.
  Nobody nobody;
  // The elapsed times are minimums and start at infinity, so that the first round replaces them.
  // The processor times are sums over all rounds.
  double plain = HUGE_VAL, windowed = HUGE_VAL, plainWork = 0, windowedWork = 0;
  for (int round = 0; round < kRounds; ++round) {
    // Counts the processor time of all threads in the process, including those that index. Only
    // the ratio of the sums is printed, so the unit doesn't matter.
    const std::clock_t before = std::clock();
    plain = std::min(plain, Time([&] { run.Execute(nobody); }));
    const std::clock_t between = std::clock();
    const uint64_t start = platform::GetMonotonicMicroseconds();
    RunWithStatusWindow(&frame, "", run);
    windowed = std::min(windowed, static_cast<double>(shown - start) / 1000);
    plainWork += static_cast<double>(between - before);
    windowedWork += static_cast<double>(std::clock() - between);
  }
  const RunStatus& status = run.GetStatus();
  std::printf(
      "%s: %zu sources, %u messages, %.0f ms; under the status window %.2f times as long (processor %.2f)\n",
      file, document.GetProject().sources.size(), status.failures + status.errors + status.warnings, plain,
      windowed / plain, windowedWork / plainWork);
}

// The steps build on each other: each one works on the list and the selection that the previous
// ones have left.
void TimeList(CMainFrame& frame) {
  std::printf("%d sources: opening %.0f ms", kSources, Time([&] { frame.OpenDocumentFile("many.atp"); }));
  CSourceList& list = frame.GetActiveForm()->GetSourceList();
  Rows everyOther;
  // The odd rows, 1 to 9999. No two of them are adjacent, so they can't move as one block, and the
  // first one still has a row above it.
  for (size_t row = 1; row < kSources; row += 2) everyOther.push_back(row);
  const auto command = [&](uint32_t number) { return Time([&] { frame.GetCommands().Run(number); }); };
  list.selectAll();
  std::printf(", sorting %.0f", Time([&] { list.Sort(CSourceList::kName); }));
  list.ResetList(everyOther);
  std::printf(", moving every other up %.0f", command(kMoveUp));
  std::printf(" and to the bottom %.0f", command(kMoveToBottom));
  list.selectAll();
  std::printf(", removing all %.0f\n", command(kRemoveFiles));
}

int Measure() {
  MessageDialogPresenter user;
  InfobaseAndFilterSession session(user);
  BuildList builds;
  if (session.Start(app_framework::GetProgramLocale()) != 0 || builds.InitBuilds() != 0)
    Fail("The start failed.");
  uikit::KeyBatch batch;
  // Later rounds build the same infobase again. These settings must be saved before the first
  // build, so that no question about overwriting and no completion message interrupts the rounds.
  Preferences{.askToOverwrite = false, .showCompletion = false}.Write(batch);
  batch.Commit();
  WriteProjects();
  CMainFrame frame(builds);
  frame.RestoreWindowState();
  CompareBuilds(frame, builds, "bible.atp");
  CompareBuilds(frame, builds, "faults.atp");
  TimeList(frame);
  return 0;
}

}  // namespace

int main() {
  platform::TempFolder folder;
  if (folder.Create() != 0) Fail("A temporary folder is needed.");
  // The projects, their sources and the settings file are all written under relative names.
  std::filesystem::current_path(folder.GetPath());
  std::filesystem::copy_file(platform::GetDir(platform::GetProgramPath()) + "/settings/machine.txt",
                             "machine.txt");
  // Must be set before `RunProgram`, so that the program finds the settings in the temporary
  // folder from its start.
  setenv("BRIXA_SETTINGS", folder.GetPath().c_str(), 1);
  return app_framework::RunProgram(kAtelier, {}, [](const auto&) { return Measure(); });
}
