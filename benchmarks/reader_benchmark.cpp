// Opens the King James Bible in the reader and, as HTML, in Qt's text browser. Prints the times and the
// memory of the reader relative to the browser. All times include painting. Works in the current folder, with
// its own settings.
//
//   reader_benchmark [RECORDS]   also opens an infobase with this many records (default: 1,000,000), and measures how
//                                long the reader takes to update the state of its commands there
#include <malloc.h>

#include <QApplication>
#include <QTextBrowser>
#include <chrono>
#include <filesystem>

#include "common/link_data.h"
#include "controls/document/testing/sample_infobase.h"
#include "examples/bible.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/editing_command_table.h"
#include "reader/view/link_navigation.h"
#include "reader/view/toolbar/toolbar_controls.h"
#include "sample_texts.h"
#include "uikit/error/current_error.h"

namespace {

using namespace desk;
using namespace reader;
namespace fs = std::filesystem;

// Runs the real reader inside this process, with its main window and idle procedure, and drives it
// through the functions that its commands use. main prepares settings and files, starts the
// reader, and then lets MeasureView and MeasureBrowser fill a Costs each, round by round. Time and
// Measure keep the least value seen, so a Costs collects the best of all rounds. MeasureUpdates
// comes last, because it adds thousands of styles to the large infobase, whose opening has been
// timed by then.
constexpr int kRounds = 5;
constexpr size_t kManyStyles = 5000;
constexpr char kBook[] = "king-james.tav", kLarge[] = "large.tav", kPage[] = "king-james.html";
constexpr char kLateWord[] = "chrysoprasus";

// Times in milliseconds, memory in megabytes
struct Costs {
  // The high starting values make the first measurement replace them, since only smaller values
  // are kept.
  double open = 1e9, find = 1e9, end = 1e9, memory = 1e9, firstRanked = 1e9, ranked = 1e9, jump = 1e9,
         back = 1e9;
};

// Adds the bytes in use in malloc's heaps to those in blocks that it mapped separately. Large
// blocks are missing from the first number, so both are needed.
double Megabytes() {
  return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / (1 << 20);
}

// Lowers least if this run was faster, and otherwise leaves it alone. Callers can therefore pass
// the same variable in every round.
void Time(double& least, const std::function<void()>& step) {
  const auto start = std::chrono::steady_clock::now();
  step();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  least = std::min(least, time.count());
}

// Work that a step puts off, such as painting, is done by the idle procedure and by Qt's events.
// The clock therefore runs until Frame_IdleProc has nothing left to do and the events are
// processed.
void Measure(double& least, const std::function<void()>& step) {
  Time(least, [&] {
    step();
    while (shell::Frame_IdleProc()) continue;
    QApplication::processEvents();
  });
}

void MakeFiles(size_t records) {
  tagTAVSESSION* session;
  ::Check(Tav_CreateSession(&session));
  OpenOrCreateBible(session, kBook);
  Tav_DestroySession(session);

  // Must come before ForEachText, which reads the file that this writes.
  WriteBibleTexts();
  std::ofstream page(kPage);
  ForEachText([&](const std::string& line) {
    // Lines that begin with a space become paragraphs, other lines become headings, and empty
    // lines are left out.
    if (!line.empty()) page << (line[0] == ' ' ? "<p>" + line + "</p>\n" : "<h3>" + line + "</h3>\n");
  });

  std::vector<std::string> texts;
  // The words repeat every 5,000 records, so with 1,000,000 records each rank occurs in 200 of
  // them.
  for (size_t i = 0; i < records; ++i)
    texts.push_back("The record " + MakeWord(i % 5000 + 1) + " is one of very many.");
  fs::remove(kLarge);
  document::SampleInfobase(kLarge).SetRecords(texts);
}

void MeasureBrowser(Costs& costs) {
  QTextBrowser browser;
  browser.setFont(QFont("Times New Roman", 12));
  // The browser gets the size of the reader's client area, so that both paint equally much.
  browser.resize(ToQt(Wnd_GetClientRect(Frame_GetWindow()).Size()));
  browser.show();
  QApplication::processEvents();
  // Read after the empty browser is shown, so that the difference covers the page and not the
  // widget itself.
  const double before = Megabytes();
  Measure(costs.open, [&] { browser.setSource(QUrl::fromLocalFile(ToQt(fs::absolute(kPage).string()))); });
  Measure(costs.end, [&] { browser.moveCursor(QTextCursor::End); });
  // find searches forward from the cursor, which the previous step left at the end.
  browser.moveCursor(QTextCursor::Start);
  Measure(costs.find, [&] { browser.find(kLateWord); });
  costs.memory = std::min(costs.memory, Megabytes() - before);
}

ZWND Open(const char* path, Costs& costs) {
  ZWND view = nullptr;
  Measure(costs.open, [&] { view = TavView_Open(path); });
  if (!view) Fail(uikit::Brevio_GetError());
  return view;
}

// Types the words into the query box of the toolbar and then sends the notification that they were
// accepted. Filling the box isn't timed.
void Ask(double& least, const char* words) {
  const ZWND box = Wnd_FindById(Frame_GetWindow(), msg::kCmdQueryTool);
  Dlg_SetText(box, kSelf, words);
  Measure(least, [&] { Wnd_NotifyParent(box, kBoxAccepted); });
}

void MeasureView(Costs& costs) {
  // Read before the view opens, so that the memory includes the view, the first search and the
  // first ranked query.
  const double before = Megabytes();
  const ZWND view = Open(kBook, costs), text = TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
  Measure(costs.end, [&] { Document_EndOfView(text, false); });
  // Goes back to the beginning outside the timing, so that the search starts from the same place
  // in each round.
  Document_StartOfView(text, false);
  Measure(costs.find, [&] { TavView_RunQuery(view, kLateWord, kAdvancedQuery); });
  TavView_ClearQuery(view, false);
  Ask(costs.firstRanked, "chrysolyte and sardonyx");  // this may load the spelling dictionary
  costs.memory = std::min(costs.memory, Megabytes() - before);
  Ask(costs.ranked, "the good shepherd");

  common::LinkData jump{.type = common::LinkType::kJump};
  ::Check(Tav_GetDestinationIDA(TavView_GetTav(view), "Psalms 119", &jump.id));
  const std::vector<uint8_t> data = common::WriteLinkData(jump).value();
  const tagTAVLINKA link = common::MakeLink(jump.type, data);
  Measure(costs.jump, [&] { TavView_ExecuteLink(view, &link, {}, false); });
  // Needs the jump before it, which gives Go Back a place to return to.
  Measure(costs.back, [&] { TavView_DoGoBack(nullptr, nullptr, 0); });
  TavView_Close(view, false);
}

// Measures what the reader does whenever it is idle: it updates the state of all commands and the controls in
// the toolbars. Only the first update after a change to the selection is measured.
void MeasureUpdates() {
  // Open and Measure need somewhere to put their times, but these aren't printed.
  Costs unused;
  const ZWND view = Open(kLarge, unused), text = TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
  const tagTAVCHARA plain{.size = sizeof plain};
  for (size_t i = 0; i < kManyStyles; ++i)
    ::Check(Tav_AddCharStyleA(TavView_GetTav(view), MakeWord(i + 1).c_str(), &plain, nullptr, nullptr));
  Wnd_Activate(Frame_GetWindow());
  Wnd_SetFocus(text);
  // Lets the activation and the change of focus take effect before the next line checks them.
  Measure(unused.open, [] { QApplication::processEvents(); });
  if (!TavView_GetActive(kNeedsDocumentFocus)) Fail("The text has no focus.");
  // These are record numbers counted from zero, so 99 selects 100 records and the last value
  // selects all of them.
  for (const uint32_t last : {0u, 99u, 999u, 9999u, Document_GetRecordCount(text) - 1}) {
    double least = 1e9;
    for (uint32_t round = 0; round < kRounds; ++round) {
      // The start moves by one with each round, from 0 to 4, so every round really changes the
      // selection. This happens before the clock starts.
      Document_SetSelection(text, 0, round, last, DOCUMENT_END);
      // Uses Time rather than Measure, so that painting and idle work stay out of the result.
      Time(least, [] {
        for (const uikit::CommandRow& row : Doc_GetCommands()) {
          const auto id = static_cast<int32_t>(row.id);
          uikit::CmdMgr_GetState(row.id, row.control ? Wnd_FindById(Frame_GetWindow(), id) : nullptr);
        }
      });
    }
    printf("All update procedures, %zu styles, %7u records selected: %.2f ms.\n", kManyStyles, last + 1,
           least);
  }
  Costs activation;
  Measure(activation.open, [&] { Frame_ResetToolBarControls(TavView_GetTav(view)); });
  printf("The toolbar lists those styles in %.2f ms.\n", activation.open);
  TavView_Close(view, false);
}

// The ratio is ours divided by theirs: 50 ms against 100 ms prints 0.500, and values below 1 favor
// the reader.
void Print(const char* what, double ours, double theirs, const char* unit) {
  printf("%-22s %9.2f %s %9.2f %s %7.3f\n", what, ours, unit, theirs, unit, ours / theirs);
}

}  // namespace

int main(int argc, char** argv) {
  // Starting with an empty folder keeps the settings of earlier runs from affecting the times. The
  // folder must exist before the copy, which puts machine.txt into it.
  fs::remove_all("settings");
  fs::create_directory("settings");
  fs::copy(fs::canonical("/proc/self/exe").parent_path() / "../bin/settings/machine.txt", "settings");
  // Set before the toolkit and the reader are initialized, so that they find this folder from the
  // start.
  setenv("BRIXA_SETTINGS", fs::absolute("settings").c_str(), 1);
  Desk_InitializeToolkit();
  ::Check(Tav_Initialize(0));
  MakeFiles(argc > 1 ? std::stoul(argv[1]) : 1000000);
  if (!shell::Brevio_LoadResources({}) || !shell::Brevio_InitializeApplication() ||
      !shell::Brevio_InitializeInstance(shell::Arguments(1, kBook))) {
    Fail(uikit::Brevio_GetError());
  }
  // The reader started with the book open. Closing it lets MeasureView time an opening of its own.
  TavView_Close(TavView_GetHwnd(), false);

  Costs view, browser, large;
  for (int round = 0; round < kRounds; ++round) {
    MeasureView(view);
    // Opening the large infobase between two rounds also means that the book is never opened twice
    // in a row.
    TavView_Close(Open(kLarge, large), false);
  }
  for (int round = 0; round < kRounds; ++round) MeasureBrowser(browser);
  printf("%-22s %12s %12s %7s\n", "", "view", "browser", "ratio");
  Print("first screen", view.open, browser.open, "ms");
  Print("a word near the end", view.find, browser.find, "ms");
  Print("to the end", view.end, browser.end, "ms");
  Print("memory", view.memory, browser.memory, "MB");
  printf("\nThree ranked words %.2f ms (the first rare ones %.2f ms), a jump %.2f ms, Go Back %.2f ms.\n",
         view.ranked, view.firstRanked, view.jump, view.back);
  printf("The large infobase opens in %.2f ms, %.2f of the book's time.\n", large.open,
         large.open / view.open);
  MeasureUpdates();
  shell::Brevio_CleanupInstance();
  Tav_Terminate();
}
