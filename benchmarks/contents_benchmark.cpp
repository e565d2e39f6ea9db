// Shows 100,000 headings with 900,000 hits in the table of contents and in the hit list, and the same
// headings in Qt's tree view. Prints the time and memory of the table of contents relative to the tree view.
// All times include painting the window.
#include <malloc.h>

#include <QApplication>
#include <QKeyEvent>
#include <QStandardItemModel>
#include <QTreeView>
#include <chrono>
#include <filesystem>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace {

using namespace desk;

constexpr char kInfobase[] = "contents_benchmark.tav";
constexpr ZSIZE kSize = {500, 1000};
// A hundred parts with 999 chapters each make 100 + 99,900 = 100,000 headings. Nine texts in each
// chapter add 899,100 records without a level. `MeasureTree` builds its headings from the same two
// numbers, so a change here keeps both sides comparable.
constexpr int kParts = 100, kChapters = 999, kTexts = 9, kSteps = 100;

// Prints the error texts of both the engine and the controls, because callers pass codes from
// either. It exits at once, so the infobase can stay on disk until the next run removes it.
void Must(int32_t code) {
  if (code == 0) return;
  fprintf(stderr, "%s %s\n", Tav_GetErrorA(), ZrCtrl_GetErrorA());
  exit(1);
}

// Returns the average time of a step in milliseconds.
double Measure(int count, const std::function<void(int)>& step) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < count; ++i) {
    step(i);
    // A step usually only schedules painting. Handling the events inside the timed loop is what
    // adds the painting to the result.
    QApplication::processEvents();
  }
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / count;
}

// Large blocks are mapped separately and don't count in `uordblks`, so `hblkhd` is added. The sum
// covers the whole process and only means something as a difference between two calls.
double Megabytes() {
  return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6;
}

std::string Heading(const char* level, int number) {
  return std::string(level) + " " + std::to_string(number) + ", in which something happens";
}

// Writes all records through a single record object, in reading order: a part, its first chapter,
// the nine texts of that chapter, the next chapter and so on. Returns the infobase still open,
// because the binder is created on it.
tagTAV* MakeInfobase(tagTAVSESSION* session) {
  tagTAVCREATEOPTIONSA options;
  tagTAVSTYLE style;
  tagTAVPARA para;
  tagTAVCHARA format;
  TAV_INIT(options), TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
  options.flags = TAVCREATE_HEADINGS;
  para.mask = format.mask = 0xFFFFFFFF;
  tagTAV* infobase;
  tagTAVID part, chapter;
  tagTAVRECORD* record;
  std::filesystem::remove(kInfobase);
  Must(Tav_CreateInfobaseA(session, kInfobase, &options, &infobase));
  Must(Tav_AddLevelA(infobase, "Part", "Normal Level", &style, &para, &format, nullptr, &part));
  Must(Tav_AddLevelA(infobase, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter));
  Must(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  // With a level, the text is written between switching the custom heading on and off. Without
  // one, the record gets nothing but its text. The record break at the end lets the same object
  // take the next record.
  const auto add = [&](const tagTAVID* level, const std::string& text) {
    if (level) Tav_WriteRecordA(record, TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(level), 0);
    if (level) Tav_WriteRecordA(record, TXR_CUSTOM_HEADING, 1, 0);
    Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size());
    if (level) Tav_WriteRecordA(record, TXR_CUSTOM_HEADING, 0, 0);
    Must(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
  };
  for (int p = 0; p < kParts; ++p) {
    add(&part, Heading("Part", p));
    for (int c = 0; c < kChapters; ++c) {
      add(&chapter, Heading("Chapter", c));
      for (int t = 0; t < kTexts; ++t) add(nullptr, "under the old oak by the river");
    }
  }
  Must(Tav_CloseRecord(record, nullptr));
  Must(Tav_CommitA(infobase, nullptr, nullptr));
  return infobase;
}

// The first two are milliseconds per step. The memory is the growth in megabytes since just before
// the headings were supplied.
struct Figures {
  double firstScreen, page, memory;
};

// Shows the empty tree before taking the memory baseline, so that creating the window counts
// neither as time nor as memory.
Figures MeasureTree() {
  QTreeView tree;
  QStandardItemModel model;
  tree.setHeaderHidden(true);
  tree.setUniformRowHeights(true);
  tree.resize(ToQt(kSize));
  tree.show();
  QApplication::processEvents();
  const double before = Megabytes();
  const double firstScreen = Measure(1, [&](int) {
    for (int p = 0; p < kParts; ++p) {
      // Each item passes to its parent or to the model when it is appended, so nothing here has to
      // delete it.
      auto* part = new QStandardItem(ToQt(Heading("Part", p)));
      for (int c = 0; c < kChapters; ++c) part->appendRow(new QStandardItem(ToQt(Heading("Chapter", c))));
      model.appendRow(part);
    }
    // The model is attached when it is complete. Otherwise the visible view would also have to
    // respond to each of the 100 parts being added.
    tree.setModel(&model);
  });
  // Not timed, but needed so that paging runs through the chapters too. `MeasureContents` opens
  // all levels at the same point.
  tree.expandAll();
  QApplication::processEvents();
  const double page = Measure(kSteps, [&](int) {
    QKeyEvent key(QEvent::KeyPress, Qt::Key_PageDown, {});
    QApplication::sendEvent(&tree, &key);
  });
  return {firstScreen, page, Megabytes() - before};
}

ZWND Open(const char* windowClass) {
  const ZWND window = Wnd_Create({.className = windowClass,
                                  .style = WS_VISIBLE | WS_VSCROLL,
                                  .rect = ZRECT::FromPositionAndSize({}, kSize)});
  QApplication::processEvents();
  return window;
}

void Report(const char* what, int count, const std::function<void(int)>& step) {
  printf("  %-34s %7.2f ms\n", what, Measure(count, step));
}

void ReportScrolling(ZWND window) {
  Report("page down", kSteps, [&](int) { Wnd_Send(window, WM_VSCROLL, SB_PAGEDOWN); });
  // The multiplier spreads the jumps over the range: 0, 7919, 15838, 23757, 31676, then 39595 -
  // 32767 = 6828. Neighbouring steps are thus far apart, and none of the 100 positions repeats.
  Report("jump of the thumb", kSteps,
         [&](int i) { Wnd_Send(window, WM_VSCROLL, MakeScrollParam(SB_THUMBTRACK, i * 7919 % 32767)); });
}

Figures MeasureContents(tagTAVBINDER* binder) {
  const ZWND window = Open(kContentsClass);
  char description[256];
  tagTAVPAGE* page;
  // The window itself describes the page it needs. The engine then makes a page from this
  // description, and the window shows it. The last two steps are the ones timed as the first
  // screen.
  Contents_GetBinderPageDescriptionA(window, sizeof description, description);
  const double before = Megabytes();
  Figures figures;
  figures.firstScreen = Measure(1, [&](int) {
    Must(Tav_AddPageA(binder, description, &page));
    Must(Contents_SetBinderPage(window, page));
  });
  Contents_SetHeadingDepth(window, CONTENTS_ALL_LEVELS);
  figures.page = Measure(kSteps, [&](int) { Contents_VScroll(window, SB_PAGEDOWN, 0); });
  // Taken before counts, check boxes and context lines are switched on, because the tree has none
  // of these.
  figures.memory = Megabytes() - before;

  puts("contents, with counts and check boxes");
  Contents_SetShowQueryResults(window, true);
  Contents_SetShowCheckedBranches(window, true);
  // Closes the branches again, so that the later row for all levels has something to open.
  Contents_SetHeadingDepth(window, 1);
  // Even steps open and odd steps close, so the branch is closed again after the twentieth.
  Report("opening or closing a branch", 20, [&](int i) { Wnd_Send(window, WM_CHAR, i % 2 ? '-' : '+'); });
  Report("checking a branch", 20, [&](int) { Wnd_Send(window, WM_KEYDOWN, VK_SPACE); });
  Report("all levels", 1, [&](int) { Contents_SetHeadingDepth(window, CONTENTS_ALL_LEVELS); });
  ReportScrolling(window);
  puts("contents, with context lines too");
  Report("all levels", 1, [&](int) { Contents_SetKwic(window, 3); });
  ReportScrolling(window);
  Wnd_Destroy(window);
  return figures;
}

void MeasureHitList(tagTAVBINDER* binder) {
  const ZWND window = Open(kHitListClass);
  const tagHITLISTCOLUMN column = {sizeof column, 100, HITLIST_COLUMN_HEADING};
  HitList_SetColumns(window, 1, &column);
  HitList_SetKwic(window, 3);
  char description[256];
  HitList_GetBinderPageDescriptionA(window, sizeof description, description);
  puts("hit list, with context lines");
  Report("first screen", 1, [&](int) {
    tagTAVPAGE* page;
    Must(Tav_AddPageA(binder, description, &page));
    Must(HitList_SetBinderPage(window, page));
  });
  ReportScrolling(window);
  Wnd_Destroy(window);
}

}  // namespace

int main() {
  Desk_InitializeToolkit();
  Must(ZrCtrl_Initialize(1033));
  tagTAVSESSION* session;
  tagTAVBINDER* binder;
  tagTAVPAGE* page;
  const char* description = "";
  Must(Tav_CreateSession(&session));
  Must(Tav_CreateBinderA(MakeInfobase(session), "oak", 1, &description, &page, &binder));

  // The two run in this order, and the tree and its model are destroyed before the contents are
  // measured.
  const Figures tree = MeasureTree(), contents = MeasureContents(binder);
  MeasureHitList(binder);
  const auto compare = [](const char* what, const char* unit, double own, double peer) {
    // A ratio below 1 is in favour of the table of contents: 5 ms against 20 ms gives 0.25.
    printf("%-14s %8.2f %s, the toolkit's tree %8.2f: ratio %.2f\n", what, own, unit, peer, own / peer);
  };
  compare("first screen", "ms", contents.firstScreen, tree.firstScreen);
  compare("page down", "ms", contents.page, tree.page);
  compare("memory", "MB", contents.memory, tree.memory);
  ZrCtrl_Terminate();
  std::filesystem::remove(kInfobase);
}
