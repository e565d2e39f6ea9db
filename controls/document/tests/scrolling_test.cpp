// Tests scrolling, and that the text in view stays the same when the window changes.
#include <set>

#include "controls/document/tests/document_test.h"

namespace document {
namespace {

using Scrolling = DocumentTest;

// Returns markup for one record whose paragraphs are numbered from 0, so the number of a line
// tells how many lines are above it.
std::string Lines(int count) {
  std::string markup = "line 0";
  for (int i = 1; i < count; ++i) markup += "{p}line " + std::to_string(i);
  return markup;
}

TEST_F(Scrolling, ThumbCountsRecordsAndViewStaysInText) {
  ShowRecords(MakeNumberedRecords(101));
  // With 101 records, half of the range is record 50, whatever the heights of the records are.
  Document_VScroll(window_, SB_THUMBTRACK, DOCUMENT_SCROLL_RANGE / 2);
  EXPECT_EQ(GetVisibleTexts().front(), "r50");
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_VPOSITION), ElementsAre("8192 0"));
  // The end of the range shows a full last page, records 91 to 100, instead of only the last
  // record at the top.
  ScrollToThumb(DOCUMENT_SCROLL_RANGE);
  EXPECT_EQ(Document_GetTopVisibleRecord(window_), 91u);
  EXPECT_EQ(Document_GetBottomVisibleRecord(window_), 100u);
  // A page moves by one record less than the ten in view, so that one stays visible: 91 - 9 = 82.
  Document_VScroll(window_, SB_PAGEUP, 0);
  ProcessPendingEvents();
  EXPECT_EQ(GetVisibleTexts().front(), "r82");
  // From r82, ten pages of nine records are enough to reach the start; the other two must have no
  // effect.
  for (int i = 0; i < 12; ++i) Wnd_Send(window_, DOCUMENT_WM_VSCROLL, SB_PAGEUP);
  EXPECT_EQ(GetPaintedTexts(window_).front(), "24,12 r0");
}

TEST_F(Scrolling, SingleRecordScrollsByItsHeight) {
  ShowRecords({Lines(1000)});
  ScrollToThumb(DOCUMENT_SCROLL_RANGE / 2);
  EXPECT_EQ(GetVisibleTexts().front(), "line 500");
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_VORIGIN), ElementsAre("8000 0"));
}

TEST_F(Scrolling, ScrollsHorizontally) {
  Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {700, 160}));
  // Moving the window can raise events too, so they are removed before the scrolling is checked.
  TakeEvents(DOCUMENT_EVENT_HPOSITION);
  Document_HScroll(window_, SB_THUMBPOSITION, 8192);
  EXPECT_EQ(Document_GetHOrigin(window_), 730);
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HPOSITION), ElementsAre("8192 0"));
  // At this zoom the whole width fits, so the origin must return to 0 and the event must report
  // it.
  Document_SetZoom(window_, 20);
  EXPECT_EQ(Document_GetHOrigin(window_), 0);
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HPOSITION), ElementsAre("0 0"));
}

TEST_F(Scrolling, CentersTextInWideWindow) {
  ShowRecords(
      {"text{p}{para width=4500}paragraph{p}{para}{picture 1 4500 300}{p}{table cols=4500 gap=0}table"
       "{/table}"});
  Document_SetMostTextWidth(window_, 3000);
  // A width of 3000 is 200 pixels and 4500 is 300. Text is centered, but never closer than 24
  // pixels to the left edge. Wider items start at the same edge and move left only as far as
  // needed to keep 24 pixels free on the right: in a window of 400, text is at (400 - 200) / 2 =
  // 100, and the others at 400 - 24 - 300 = 76.
  const struct {
    int32_t width;
    uint32_t zoom;
    int32_t text, others;  // left edges of the text and of the wider items
  } cases[] = {
      {600, 100, 200, 200}, {400, 100, 100, 76}, {300, 100, 50, 24}, {200, 100, 24, 24}, {600, 200, 100, 24}};
  for (const auto& [width, zoom, text, others] : cases) {
    SCOPED_TRACE(width);
    Document_SetZoom(window_, zoom);
    Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {width, 300}));
    const std::string at = std::to_string(others) + ",";
    EXPECT_THAT(GetPaintedTexts(window_),
                ElementsAre(StartsWith(std::to_string(text) + ","), StartsWith(at), StartsWith(at)));
    // Offset 15 is just before the picture: four letters, a break, nine letters and a break.
    // Setting the caret there must not scroll sideways, even if the picture is wider than the
    // window.
    SetCaret(0, 15);
    EXPECT_EQ(Document_GetHOrigin(window_), 0);
    EXPECT_EQ(Wnd_GetCaret(window_).left, others);
  }
}

TEST_F(Scrolling, MarginMarkersAreNextToWideItems) {
  Document_SetMostTextWidth(window_, 3000);
  Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {400, 300}));
  ShowText("{tagged}{para width=4500}{note n}paragraph{p}{para}{table cols=4500 gap=0}table{/table}");
  // The wide paragraph starts at 76 instead of 100, so the markers must move left with it to 58
  // and the bars to 70.
  EXPECT_THAT(GetPaintedLines(window_),
              testing::IsSupersetOf({"text 76,12 paragraph", "picture 58,0,70,12", "picture 58,4,70,16",
                                     "fill 70,0,73,16 #ff0000", "fill 70,16,73,44 #ff0000"}));
  // This point is inside both marker pictures, which overlap from 4 to 12, and the note must get
  // the click.
  Click(window_, {64, 10});
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_CLICK), ElementsAre(StartsWith("note ")));
}

TEST_F(Scrolling, TouchpadStopsAtRightEndOfText) {
  // The high word of the message has the distance, with positive values turning to the right.
  // Returns the origin reached.
  const auto turn = [&](int32_t notches) {
    Wnd_Send(window_, WM_MOUSEHWHEEL, CombineWords(0, notches * kWheelNotch));
    return Document_GetHOrigin(window_);
  };
  ShowRecords({"text{p}{table cols=9000 gap=0}table{/table}", Lines(20)});
  EXPECT_EQ(turn(1), 3 * 24);
  // The table is 600 pixels wide, or 648 with margins of 24 on both sides. In a view of 348 this
  // leaves 300 to scroll, so twenty notches must stop there.
  EXPECT_EQ(turn(20), 300);
  ScrollToThumb(DOCUMENT_SCROLL_RANGE);
  // Only short lines are in view now. The origin stays at 300 rather than jumping back, but once
  // it has returned to 0, nothing in view is wide enough to scroll right again.
  EXPECT_EQ(turn(1), 300);
  EXPECT_EQ(turn(-20), 0);
  EXPECT_EQ(turn(1), 0);
}

TEST_F(Scrolling, SmallWheelMovementsAddUp) {
  ShowRecords(MakeNumberedRecords(100));
  // One unit is too little to scroll by itself, so the remainders must be kept until they make a
  // full notch, which is 72 pixels.
  for (int i = 0; i < kWheelNotch; ++i) TurnWheel(window_, {9, 9}, -1);
  EXPECT_EQ(Document_GetVOrigin(window_), 3 * 24);
  // Thirty turns of 4 units make one notch of 120 and zoom from 100 to 110. Eleven notches back
  // would give 0, but zoom stops at 10.
  for (int i = 0; i < kWheelNotch / 4; ++i) TurnWheel(window_, {9, 9}, 4, kCtrlModifier);
  EXPECT_EQ(Document_GetZoom(window_), 110u);
  TurnWheel(window_, {9, 9}, -11 * kWheelNotch, kCtrlModifier);
  EXPECT_EQ(Document_GetZoom(window_), 10u);
}

TEST_F(Scrolling, EveryLineCanBeReadWhileTurningPages) {
  constexpr int32_t kZoom = 150;
  std::string rows;
  Texts records;
  for (int i = 100; i < 150; ++i) {
    records.push_back("a" + std::to_string(i));
    rows += "{r}" + records.back() + "{c}{char size=480}b" + std::to_string(i) + "{char}";
  }
  const auto makeTable = [&](const std::string& header) {
    return "{table gap=0 padding=0 before=0}{cell header=1}" + header + "er{c}" + rows + "{/table}";
  };
  // Returns the lines that are neither cut off nor covered by the frozen header.
  const auto getReadableLines = [&] {
    std::vector<std::pair<double, std::string>> lines;
    double top = 0;
    // Painted text has the form "left,baseline text". All of it must be read before lines are
    // filtered, because the header's bottom, 4 pixels below the baseline of "er" at zoom 100, may
    // only be known at the end.
    for (const std::string& painted : GetPaintedTexts(window_)) {
      lines.emplace_back(std::stod(painted.substr(painted.find(',') + 1)),
                         painted.substr(painted.find(' ') + 1));
      if (lines.back().second == "er") top = std::max(top, lines.back().first + 4 * kZoom / 100);
    }
    // A line reaches from 12 pixels above its baseline to 4 below, scaled by the zoom, and twice
    // that for the larger b texts. At zoom 150 a b line therefore needs 36 pixels above and 12
    // below. The header's own lines are dropped as well.
    std::erase_if(lines, [&](const auto& line) {
      const int32_t scale = (line.second.starts_with("b") ? 2 : 1) * kZoom;
      return line.first - 12 * scale / 100 < top ||
             line.first + 4 * scale / 100 > Wnd_GetClientRect(window_).bottom;
    });
    return lines;
  };
  const std::string table = makeTable("head{p}");
  // Covers plain records, a table alone, a table after short records, and a header that leaves
  // little room for rows.
  for (const Texts& shown : {records, Texts{table}, Texts{"1", "2", "3", "4", "5", table},
                             Texts{makeTable("header{p}that{p}nearly{p}fills{p}the view{p}")}}) {
    SCOPED_TRACE(shown.back().substr(0, 60));
    ShowRecords(shown);
    Document_SetZoom(window_, kZoom);
    for (const bool isDown : {true, false}) {
      std::set<std::string> read;
      // Lines are read before each turn, so the first view counts. Pages alternate between the
      // command and the scroll bar message, since neither may skip a line. The way up starts where
      // the way down ended.
      for (int page = 0; page < 60; ++page) {
        for (const auto& [baseline, text] : getReadableLines()) read.insert(text);
        if (page % 2) {
          Wnd_Send(window_, DOCUMENT_WM_VSCROLL, isDown ? SB_PAGEDOWN : SB_PAGEUP);
        } else {
          isDown ? Document_PageDown(window_, 0) : Document_PageUp(window_, 0);
        }
      }
      for (int i = 100; i < 150; ++i) {
        EXPECT_TRUE(read.contains("a" + std::to_string(i))) << i << isDown;
        // Plain records have no b texts, so finding one there would be an error.
        EXPECT_EQ(read.contains("b" + std::to_string(i)), shown != records) << i << isDown;
      }
    }
  }
}

TEST_F(Scrolling, KeepsTextAtTop) {
  std::string words;
  // Starting at 1000 gives all words five characters, so the first five of the top line are one
  // whole word.
  for (int i = 0; i < 900; ++i) words += "w" + std::to_string(1000 + i) + " ";
  ShowRecords({"first", words});
  for (int i = 0; i < 5; ++i) Wnd_Send(window_, DOCUMENT_WM_VSCROLL, SB_PAGEDOWN);
  const Texts before = GetVisibleTexts();
  const std::string word = before.front().substr(0, 5);
  for (const uint32_t zoom : {170, 50, 130, 100}) {
    Document_SetZoom(window_, zoom);
    EXPECT_THAT(GetVisibleTexts().front(), HasSubstr(word)) << zoom;
  }
  // The last size is the original one, and zoom is back at 100, so the view must be exactly as
  // before, without drift from the steps between.
  for (const int32_t width : {200, 500, 270, 348})
    Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {width, 160}));
  EXPECT_EQ(GetVisibleTexts(), before);

  // If the caret was in view before zooming, it must remain in view.
  Click(window_, {300, 150});
  Document_SetZoom(window_, 300);
  EXPECT_FALSE(Wnd_GetCaret(window_).IsEmpty());
}

TEST_F(Scrolling, KeepsRowBelowFrozenHeader) {
  std::string table = "{table gap=0 padding=0 before=0}{cell header=1}a header with several lines{p}end";
  for (int i = 100; i < 200; ++i) table += "{r}row " + std::to_string(i);
  ShowText(table + "{/table}");
  ScrollToThumb(DOCUMENT_SCROLL_RANGE / 2);
  // Rows are sorted by baseline, and upper_bound skips those at or above the header's last line,
  // which are covered by it. The header wraps differently at each zoom and width, so its height
  // changes while the first row below it must not.
  const auto getFirstRow = [&] {
    std::map<double, std::string> lines;  // by baseline
    double header = 0;
    for (const std::string& painted : GetPaintedTexts(window_)) {
      const double baseline = std::stod(painted.substr(painted.find(',') + 1));
      if (painted.ends_with(" end")) header = baseline;
      if (painted.find(" row ") != painted.npos) lines[baseline] = painted.substr(painted.find("row "));
    }
    return lines.upper_bound(header)->second;
  };
  const std::string before = getFirstRow();
  for (const uint32_t zoom : {170, 50, 400, 100}) {
    Document_SetZoom(window_, zoom);
    EXPECT_EQ(getFirstRow(), before) << zoom;
  }
  for (const int32_t width : {200, 500, 270, 348}) {
    Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {width, 160}));
    EXPECT_EQ(getFirstRow(), before) << width;
  }
}

TEST_F(Scrolling, SavedViewKeepsTextAtTopAfterZooming) {
  std::string words, table = "{table cols=3000}";
  for (int i = 0; i < 900; ++i) {
    words += "w" + std::to_string(i) + " ";
    table += (i > 0 ? "{r}" : "") + words.substr(words.size() / 2, 60);
  }
  ShowRecords({"first", words, table + "{/table}", "last"});
  // Record 1 is one long paragraph and record 2 a table, whose rows wrap on their own.
  for (const uint32_t record : {1, 2}) {
    SetCaret(record, 0);
    for (int i = 0; i < 5; ++i) Wnd_Send(window_, DOCUMENT_WM_VSCROLL, SB_PAGEDOWN);
    tagDOCUMENTSAVEDVIEW saved;
    ASSERT_EQ(Document_SaveView(window_, &saved), 0);
    for (const uint32_t zoom : {170, 50, 100}) {
      Document_SetZoom(window_, zoom);
      const Texts zoomed = GetPaintedLines(window_);
      // Scrolling away first makes sure that RestoreView has to find the place itself. The view
      // was saved before zooming, so it must lead to the same text at any of these zooms.
      ScrollToThumb(0);
      ASSERT_EQ(Document_RestoreView(window_, &saved), 0);
      EXPECT_EQ(GetPaintedLines(window_), zoomed) << record << ' ' << zoom;
    }
  }
}

TEST_F(Scrolling, ShowsSameTextAsFreshWindow) {
  std::mt19937 random(1);
  Texts records;
  for (int i = 0; i < 25; ++i) records.push_back(MakeRandomMarkup(random));
  ShowRecords(records);
  const ZWND fresh = OpenDocument();
  int32_t mostTextWidth = 0;
  Wnd_Activate(window_);
  for (int step = 0; step < 120; ++step) {
    SCOPED_TRACE("step " + std::to_string(step));
    const auto number = [&](uint32_t below) { return static_cast<int32_t>(random() % below); };
    const std::function<void()> changes[] = {
        [&] { Wnd_Send(window_, DOCUMENT_WM_VSCROLL, number(4)); },
        [&] { Wnd_Send(window_, DOCUMENT_WM_HSCROLL, number(2)); },
        [&] { Wnd_Send(window_, WM_MOUSEWHEEL, CombineWords(0, number(400) - 200)); },
        [&] { ScrollToThumb(number(DOCUMENT_SCROLL_RANGE)); },
        [&] { Document_SetZoom(window_, 50 + number(100)); },
        [&] { Document_SetShowHidden(window_, number(2)); },
        [&] {
          Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {200 + number(300), 100 + number(200)}));
        },
        [&] {
          mostTextWidth = number(4) * 1500;
          Document_SetMostTextWidth(window_, mostTextWidth);
        },
        [&] { Document_LineDown(window_, number(9), number(2)); },
        [&] { Document_SetSelection(window_, number(25), number(200), number(25), number(200)); }};
    changes[number(std::size(changes))]();

    tagDOCUMENTSAVEDVIEW saved;
    Document_SaveView(window_, &saved);
    // Taking the page away and setting it again after size, zoom and width makes the window lay
    // out the text from nothing, without anything left from earlier steps. The position is
    // restored last, because it needs the text.
    Document_SetBinderPage(fresh, nullptr);
    Wnd_Move(fresh, ZRECT::FromPositionAndSize({600, 0}, Wnd_GetClientRect(window_).Size()));
    Document_SetZoom(fresh, Document_GetZoom(window_));
    Document_SetMostTextWidth(fresh, mostTextWidth);
    Document_SetShowHidden(fresh, Document_GetShowHidden(window_));
    Document_SetBinderPage(fresh, Sample().page);
    // Odd steps use only the saved position and even steps the whole saved view; both must lead to
    // the same lines.
    step % 2 ? Document_SetViewPos(fresh, &saved.position) : Document_RestoreView(fresh, &saved);
    ASSERT_EQ(GetPaintedLines(window_), GetPaintedLines(fresh));
  }
}

TEST_F(Scrolling, ClickingCaretKeepsItsPosition) {
  Wnd_Move(window_, ZRECT::FromPositionAndSize({}, {1000, 900}));
  Document_SetShowHidden(window_, 1);
  for (uint32_t seed = 0; seed < 20; ++seed) {
    std::mt19937 random(seed);
    Document_SetMostTextWidth(window_, seed % 2 ? 7200 : 0);
    // Replace generated fields, because they can be wider than their cell, while the caret always stays in
    // the cell.
    std::string markup = MakeRandomMarkup(random);
    for (size_t at; (at = markup.find("generate")) != markup.npos;)
      markup.replace(at, strlen("generate"), "dest");
    ShowText(markup);
    // Visits the positions from the start until Document_CharRight returns something other than 0
    // at the end.
    for (int32_t result = 0; result == 0; result = Document_CharRight(window_, 1, 0)) {
      const std::string position = DescribeCaret();
      const ZRECT caret = Wnd_GetCaret(window_);
      ASSERT_FALSE(caret.IsEmpty()) << "seed " << seed << " at " << position;
      Wnd_Send(window_, WM_LBUTTONDOWN, MK_CONTROL, MakePointParam(caret.TopLeft()));
      // Ends the mouse action that the button press began, since no release follows.
      Wnd_Send(window_, WM_CANCELMODE);
      // The position may differ, because characters without width are at the same point as their neighbors.
      ASSERT_EQ(Wnd_GetCaret(window_), caret) << "seed " << seed << " at " << position << " of " << markup;
      // The click may have chosen a neighbor at the same point. Going back to the noted offset,
      // which follows the two characters "0" and separator, keeps the loop from visiting the same
      // place forever.
      SetCaret(0, std::stoi(position.substr(2)));
    }
  }
}

}  // namespace
}  // namespace document
