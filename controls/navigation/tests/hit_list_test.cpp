/*
 * Runs the hit list on the sample text, where the query "oak" finds three records with four hits,
 * and checks sorting, columns, context lines, printing and accessibility. The fixture's
 * constructor does the whole setup, so a test starts with a filled, painted list. Clicks and drags
 * on column titles go to the child window that Header returns, with x positions that follow from
 * the column widths 60, 100 and 440. Many tests read the result back from the painted lines, which
 * hold one entry per record, or one per hit when context lines replace the columns.
 */
#include <QAccessible>
#include <QHeaderView>

#include "common/test_message_matching.h"
#include "controls/navigation/strings.enu.h"
#include "controls/navigation/tests/navigation_test.h"
#include "platform/desk/qt_interop.h"

namespace controls {
namespace {

using common::HasMessage;

class HitListTest : public NavigationTest {
 protected:
  HitListTest() {
    WriteSampleText();
    window_ = Open(kHitListClass, {600, 300});
    HitList_SetEventHandler(window_, HandleEvent, this);
    // Four columns are passed, but the tests see three: the one of kind 8 isn't taken over.
    const tagHITLISTCOLUMN columns[] = {{28, 60, HITLIST_COLUMN_RELEVANCE},
                                        {28, 100, HITLIST_COLUMN_FIELD, book_.year},
                                        {28, 100, 8},
                                        {28, 100, HITLIST_COLUMN_HEADING}};
    HitList_SetColumns(window_, 4, columns);
    // The columns must be set before this, because the description names the fields that they
    // show.
    HitList_SetBinderPage(window_, page_ = book_.NewPage(Description()));
    book_.RunQuery("oak");
    ProcessPendingEvents();
  }

  std::string Description() const {
    // A call without a buffer returns the size needed. A buffer one byte too small must yield 0,
    // and the exact size succeeds. Returning c_str() drops the terminator from the length.
    std::string text(HitList_GetBinderPageDescriptionA(window_, 0, nullptr), 0);
    EXPECT_EQ(HitList_GetBinderPageDescriptionA(window_, text.size() - 1, text.data()), 0u);
    HitList_GetBinderPageDescriptionA(window_, text.size(), text.data());
    return text.c_str();
  }
  ZWND Header() const { return Wnd_FindById(window_, 100); }
  std::vector<int32_t> Widths() const {
    std::vector<int32_t> widths(HitList_GetColumns(window_, 0, nullptr));
    HitList_GetColumnWidths(window_, widths.size(), widths.data());
    return widths;
  }
};

TEST_F(HitListTest, ClickOnTitleSorts) {
  EXPECT_THAT(Description(),
              testing::MatchesRegex(R"(\[sort,1000:\[relevance]]\[include:\[partition]\[hitrecords])"
                                    R"(\[relevancewt]\[field, [0-9a-f.]+]\[fullheading]])"));
  const Texts inOrder = {"1990|Trees \\ Oaks", "1980|Trees \\ Ashes \\ Rowan", "1985|Shrubs"};
  PressAndReleaseKey(VK_RIGHT);
  // Limits the sorting to 2 records, which the click on the title must lift again.
  ASSERT_EQ(HitList_SetSorting(window_, 2, 0, nullptr), 0);
  events_.clear();
  // x = 100 lies in the year column, which spans 60 to 160. The first click sorts upwards (1980,
  // 1985, 1990), and the second one reverses that.
  Click(Header(), {100, 5});  // sorts all hits, although the list was limited to 2 records before
  EXPECT_THAT(GetPaintedLines(), ElementsAre(inOrder[1], inOrder[2], inOrder[0]));
  EXPECT_EQ(HitList_GetCurrentRecord(window_), 0u);
  EXPECT_EQ(TakeEvents(HITLIST_EVENT_SORTED).size(), 1u);
  Click(Header(), {110, 5});
  EXPECT_THAT(GetPaintedLines(), ElementsAre(inOrder[0], inOrder[2], inOrder[1]));
  // The heading column sorts by position in the text, not by alphabet, so Shrubs stays behind
  // Trees.
  Click(Header(), {300, 5});
  EXPECT_EQ(GetPaintedLines(), inOrder);

  // A refused call must leave the sorting as the last click set it: no limit on the records and
  // one sort key.
  EXPECT_NE(HitList_SetSorting(window_, -1, 0, nullptr), 0);
  int32_t kept = 0, count = 0;
  HitList_GetSorting(window_, &kept, &count, nullptr);
  EXPECT_EQ(kept, std::numeric_limits<int32_t>::max());
  EXPECT_EQ(count, 1);
}

TEST_F(HitListTest, SettingSameColumnsKeepsPositionAndArrow) {
  Click(Header(), {300, 5});
  ASSERT_EQ(HitList_SetCurrentRecord(window_, 2), 0);
  // The first call only asks for the number of columns, and the second one fills the array.
  std::vector<tagHITLISTCOLUMN> columns(HitList_GetColumns(window_, 0, nullptr));
  HitList_GetColumns(window_, columns.size(), columns.data());
  const auto setColumns = [&] {
    ASSERT_EQ(HitList_SetColumns(window_, columns.size(), columns.data()), 0);
    ProcessPendingEvents();
  };
  const auto findArrow = [this] { return Wnd_GetWidgetAs<QHeaderView>(Header())->sortIndicatorSection(); };
  setColumns();
  EXPECT_EQ(HitList_GetCurrentRecord(window_), 2u);
  EXPECT_EQ(findArrow(), 2);
  // After the swap the columns differ from those that were sorted, so no title has an arrow, which
  // Qt reports as -1.
  std::swap(columns[0], columns[2]);
  setColumns();
  EXPECT_EQ(findArrow(), -1);
}

TEST_F(HitListTest, CanceledSortingKeepsOrder) {
  const Texts before = GetPaintedLines();
  // A nonzero answer to the work event cancels the sorting. The event is passed to HandleEvent
  // first, so that it is still recorded.
  const auto cancel = [](void* test, uint32_t code, uintptr_t first, uintptr_t second) -> int32_t {
    HandleEvent(test, code, first, second);
    return code == HITLIST_EVENT_WORK;
  };
  HitList_SetEventHandler(window_, cancel, this);
  events_.clear();
  Click(Header(), {100, 5});
  // The event comes with 1 and then with 0, even though the work was canceled.
  EXPECT_THAT(TakeEvents(HITLIST_EVENT_WORK), ElementsAre(1, 0));
  EXPECT_EQ(GetPaintedLines(), before);
}

TEST_F(HitListTest, DividersResizeColumnsAndLastOneFillsWindow) {
  EXPECT_THAT(Widths(), ElementsAre(60, 100, 440));
  // The divider is at 60 + 100 = 160. Dragging it by 50 widens the second column to 150 and takes
  // the same amount from the last one, 440 to 390.
  Drag(Header(), {159, 5}, {209, 5});
  EXPECT_THAT(Widths(), ElementsAre(60, 150, 390));
  Wnd_Move(window_, {0, 0, 500, 300});
  ProcessPendingEvents();
  // Only the last column gives way to the narrower window: 500 - 60 - 150 = 290.
  EXPECT_THAT(Widths(), ElementsAre(60, 150, 290));
  Drag(Header(), {209, 5}, {900, 5});
  // The drag to 900 stops at 440, which is the window's 500 less the first column's 60. At the
  // other end a column keeps at least 1 pixel, so that its divider can still be caught.
  EXPECT_EQ(Widths()[1], 440);
  Drag(Header(), {59, 5}, {0, 5});
  EXPECT_EQ(Widths()[0], 1);

  const int32_t below = FindPaintedText("1990").y;
  EXPECT_NE(HitList_SetShowHeader(window_, false), 0);
  EXPECT_LT(FindPaintedText("1990").y, below);
  EXPECT_FALSE(Wnd_IsVisible(Header()));
}

TEST_F(HitListTest, ShortensPathsInTheMiddle) {
  const tagHITLISTCOLUMN heading = {28, 100, HITLIST_COLUMN_HEADING};
  HitList_SetColumns(window_, 1, &heading);
  // The only column fills the window, so the window's width decides how much of the path fits. The
  // middle goes first, then the beginning, and the last heading stays.
  const auto second = [this](int32_t width) {
    Wnd_Move(window_, {0, 0, width, 300});
    ProcessPendingEvents();
    return GetPaintedLines().at(1);
  };
  EXPECT_EQ(second(600), "Trees \\ Ashes \\ Rowan");
  EXPECT_EQ(second(200), "Trees \\ ... \\ Rowan");
  EXPECT_EQ(second(120), "... \\ Rowan");
  EXPECT_EQ(second(70), "Rowan");
}

TEST_F(HitListTest, ContextLinesSelectTheirHits) {
  HitList_SetColumns(window_, 0, nullptr);
  HitList_SetKwic(window_, 1);
  // The first record has two hits and therefore two lines.
  EXPECT_THAT(GetPaintedLines(), ElementsAre("...|old |oak| and|...", "...|young |oak| 1990|...",
                                             "...|no |oak| 1980|...", "...|scrub |oak| 1985|..."));
  DoubleClick(window_, FindPaintedText("young "));
  // The event names the record, 0, while the current hit counts from 1 within that record, so
  // "young oak" is hit 2. Down then reaches the first hit of the next record.
  EXPECT_THAT(TakeEvents(HITLIST_EVENT_ACTIVATE), ElementsAre(0));
  EXPECT_EQ(HitList_GetCurrentHit(window_), 2u);
  PressAndReleaseKey(VK_DOWN);
  EXPECT_EQ(HitList_GetCurrentHit(window_), 1u);
  // Three records have the indexes 0 to 2, so 3 is refused although four lines are shown.
  EXPECT_EQ(HitList_SetCurrentRecord(window_, 3), ZRCTRL_NO_DATA);
  book_.RunQuery("[and:oak]");
  EXPECT_EQ(HitList_GetCurrentRecord(window_), 0u);

  DrawingRecorder paper({2000, 2000}, 192);
  HitList_SetPrintOptions(window_, 1);
  ASSERT_EQ(HitList_Print(window_, paper.GetSurface(), 1, 2, 2, nullptr, nullptr), 0) << ZrCtrl_GetErrorA();
  EXPECT_THAT(paper.GetLinesOfKind("text"), testing::Contains(testing::EndsWith("oak [bold underline]")));
  EXPECT_EQ(JoinLines(paper.GetTexts()).size(), 1u);
}

TEST_F(HitListTest, PrintsHeadingOnSamePageAsFirstContextLine) {
  const tagPAGEMARGINS none{};
  HitList_SetPageMargins(window_, &none);
  HitList_SetKwic(window_, 1);
  DrawingRecorder paper({2000, 160}, 192);  // four lines fit on a page
  ASSERT_EQ(HitList_Print(window_, paper.GetSurface(), 1, 0, 2, nullptr, nullptr), 0) << ZrCtrl_GetErrorA();
  Texts order;
  for (const std::string& line : paper.Lines())
    for (const char* text : {"page", "Oaks", "Rowan", "Shrubs", "old ", "young ", "no ", "scrub "})
      if (line.find(text) != line.npos) order.emplace_back(text);
  // Oaks and its two context lines fill three of the four lines. Rowan would fit on the fourth,
  // but its context line wouldn't, so both move to the next page.
  EXPECT_THAT(order,
              ElementsAre("page", "Oaks", "old ", "young ", "page", "Rowan", "no ", "Shrubs", "scrub "));
}

TEST_F(HitListTest, ReportsScrollRangeToHost) {
  // Starts at 1, so that a 0 proves that the event arrived.
  uintptr_t range = 1;
  HitList_SetEventHandler(
      window_,
      [](void* range, uint32_t code, uintptr_t, uintptr_t last) {
        if (code == HITLIST_EVENT_VRANGE) *static_cast<uintptr_t*>(range) = last;
        return 0;
      },
      &range);
  HitList_SetShowHeader(window_, false);
  const int32_t line = FindPaintedText("1980").y - FindPaintedText("1990").y;
  // Without the header, three lines fit exactly and there is nothing to scroll. Context lines then
  // exceed this height.
  Wnd_Move(window_, {0, 0, 600, 3 * line});
  ProcessPendingEvents();
  EXPECT_EQ(range, 0u);
  HitList_SetKwic(window_, 1);
  EXPECT_EQ(range, uintptr_t{HITLIST_SCROLL_RANGE});
  book_.RunQuery("birch");
  ProcessPendingEvents();
  EXPECT_EQ(range, 0u);
  // The handler points to a local variable, but the window lives until the fixture is destroyed,
  // so it must be detached here.
  HitList_SetEventHandler(window_, nullptr, nullptr);
}

TEST_F(HitListTest, HeaderMakesRoomForLargeFont) {
  const int32_t top = FindPaintedText("1990").y;
  Wnd_SetFont(window_, Font({.face = "Arial", .size = 30}));
  const int32_t below = FindPaintedText("1990").y;
  EXPECT_GT(below, top + 20);
  // Resizing must keep the header's new height, or the first line would move.
  Wnd_Move(window_, {0, 0, 500, 300});
  EXPECT_EQ(FindPaintedText("1990").y, below);
}

TEST_F(HitListTest, ExplainsItsPurposeWithoutHits) {
  book_.RunQuery("");
  EXPECT_THAT(GetPaintedLines(), ElementsAre(HasMessage(msg::kEmptyHitList, "zrcenu4")));
  book_.RunQuery("oak");
  EXPECT_EQ(GetPaintedLines().size(), 3u);
}

TEST_F(HitListTest, TellsScreenReadersHowManyRecordsWereFound) {
  // The interface is fetched once, so the later check also shows that its name follows a new
  // query. The number counts records, not the four hits.
  const QAccessibleInterface* const seen = QAccessible::queryAccessibleInterface(Wnd_Widget(window_));
  EXPECT_EQ(seen->text(QAccessible::Name), "Hit list: 3");
  book_.RunQuery("scrub");
  ProcessPendingEvents();
  EXPECT_EQ(seen->text(QAccessible::Name), "Hit list: 1");
}

TEST_F(HitListTest, ShowsHeadingsOfPartitionAndWeightsOfRankedQuery) {
  const tagHITLISTCOLUMN partition = {28, 100, HITLIST_COLUMN_PARTITION};
  HitList_SetRankDisplay(window_, HITLIST_RANK_NUMBER);
  book_.RunQuery("[rank,1:[sum:oak young]]");
  // The rank limit of 1 leaves the 1990 record, which has both words. The weight is painted as a
  // number in front of the year.
  EXPECT_THAT(GetPaintedLines(), ElementsAre(testing::MatchesRegex("[0-9]+\\|1990.*")));
  ASSERT_EQ(HitList_SetColumns(window_, 1, &partition), 0);
  // With the top level as partition, the two records below Trees become one entry, so three
  // results shrink to two. The query runs again afterwards to use the new partition.
  TestBook::ExpectSuccess(Tav_SetDefPartitionID(book_.infobase, &book_.levels[0]));
  book_.RunQuery("oak");
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Shrubs"));
}

}  // namespace
}  // namespace controls
