// Tests keyboard and mouse input, and the functions that describe the selection.
#include "common/test_message_matching.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/text/token_definitions.h"
#include "controls/errors/strings.enu.h"
#include "platform/desk/testing/announcement_recorder.h"

namespace document {
namespace {

using common::HasMessage;

// A key stroke and the selection expected right after it. The strokes of a list build on one
// another: each starts where the one before left the caret. The caret is written as record:offset.
// A selection is written with its fixed end first, so "0:30-0:0" was made backwards.
struct Stroke {
  uint32_t key;
  uint32_t modifiers;
  const char* caret;
};

class Keys : public DocumentTest {
 protected:
  // ASSERT_EQ returns from this function alone, so a wrong stroke ends its list, but the test that
  // called it goes on from wherever the caret is then.
  void Expect(std::initializer_list<Stroke> strokes) {
    for (const Stroke& stroke : strokes) {
      PressAndReleaseKey(stroke.key, stroke.modifiers);
      // The index comes from the address of the element, which works because the loop takes a
      // reference. With a copy, the subtraction would be meaningless.
      ASSERT_EQ(DescribeCaret(), stroke.caret) << "stroke " << &stroke - strokes.begin();
    }
  }
};

// The first record wraps after offset 30, so its second line starts at 31. From 0:9, Down keeps
// column 9 and reaches 31 + 9 = 40. In the record "x" the caret can't get beyond 1:1, but column 9
// is remembered, and the next Down reaches 2:9. The hidden XX at 11 and 12 is passed in one step,
// from 10 to 13 and back.
TEST_F(Keys, MoveThroughWordsLinesAndRecords) {
  ShowRecords(
      {"one, two{_}th{char hidden=1}XX{char}ree and some more words to wrap", "x", "a longer line{p}end"});
  Expect({{VK_LEFT, 0, "0:0"},
          {VK_RIGHT, kCtrlModifier, "0:5"},
          {VK_RIGHT, kCtrlModifier, "0:9"},
          {VK_RIGHT, 0, "0:10"},
          {VK_RIGHT, 0, "0:13"},
          {VK_LEFT, 0, "0:10"},
          {VK_LEFT, kCtrlModifier, "0:9"},
          {VK_DOWN, 0, "0:40"},
          {VK_DOWN, 0, "1:1"},
          {VK_DOWN, kShiftModifier, "1:1-2:9"},
          {VK_END, kShiftModifier, "1:1-2:13"},
          {VK_HOME, 0, "2:0"},
          {VK_LEFT, 0, "1:1"},
          {VK_LEFT, kCtrlModifier, "1:0"},
          {VK_END, kCtrlModifier, "2:17"},
          {VK_HOME, 0, "2:14"},
          {VK_DOWN, kShiftModifier, "2:14-2:17"},
          {'A', kCtrlModifier, "0:0-2:17"},
          {VK_HOME, kCtrlModifier, "0:0"},
          {VK_END, 0, "0:30"},
          {VK_UP, kShiftModifier, "0:30-0:0"}});
  // The last stroke left the caret at 0:0, so there is nothing to the left of it.
  EXPECT_EQ(Document_CharLeft(window_, 1, 0), ZRCTRL_NO_DATA);
  EXPECT_EQ(Document_CharRight(window_, 0, 0), 0);
  // The end of the paragraph is at 44, after its second line. VK_END stopped at 30, the end of the
  // first line.
  Document_EndOfParagraph(window_, 0);
  EXPECT_EQ(DescribeCaret(), "0:44");
}

// A selection by words stops before the mark that ends a line, paragraph or cell: from 4 it grows
// to 10, where the line break is, and takes in the break with the next stroke. Without Shift, the
// caret goes past the mark to the next word, as from 11 to 15, over the paragraph end at 14.
TEST_F(Keys, SelectLastWordWithoutEndOfLine) {
  ShowRecords({"one 60.20.{n}two{p}three", "{table}a b{c}c{r}d{c}e{/table}"});
  constexpr uint32_t kSelecting = kCtrlModifier | kShiftModifier;
  Expect({{VK_RIGHT, kCtrlModifier, "0:4"},
          {VK_RIGHT, kSelecting, "0:4-0:10"},
          {VK_RIGHT, kSelecting, "0:4-0:11"},
          {VK_RIGHT, kSelecting, "0:4-0:14"},
          {VK_LEFT, kSelecting, "0:4-0:11"},
          {VK_RIGHT, kCtrlModifier, "0:15"},
          {VK_RIGHT, kSelecting, "0:15-0:20"},
          {VK_RIGHT, kCtrlModifier, "1:0"},
          {VK_RIGHT, kCtrlModifier, "1:2"},
          {VK_RIGHT, kSelecting, "1:2-1:3"},
          {VK_TAB, 0, "1:4"},
          {VK_RIGHT, kSelecting, "1:4-1:5"}});
}

// The mark "ii" directly follows "one" without a blank, at 3 and 4. It still counts as a word of
// its own, so a selection of "one" ends at 3, and moving back from "two" at 6 stops at 3 too.
TEST_F(Keys, StopAtNoteMarks) {
  ShowRecords({"one{popup n}ii{/link} two"});
  Expect({{VK_RIGHT, kCtrlModifier | kShiftModifier, "0:0-0:3"},
          {VK_RIGHT, kCtrlModifier, "0:6"},
          {VK_LEFT, kCtrlModifier, "0:3"},
          {VK_LEFT, kCtrlModifier, "0:0"}});
}

// A record that was merged with a new edition can contain hidden tables, which belong to the old version of
// its text.
TEST_F(Keys, SkipHiddenTables) {
  // The hidden table and the paragraph end after it take up the offsets 2 to 5. The caret must
  // therefore go from 1, the end of "a", straight to 6, the start of "b". In the painted lines,
  // "b" is directly below "a", 16 pixels further down.
  ShowRecords({"a{p}{char size=240 hidden=1}{table bottomborder=30}x{c}{/table}{p}{char size=240}b"});
  EXPECT_THAT(GetPaintedLines(window_), testing::IsSupersetOf({"text 24,12 a", "text 24,28 b"}));
  SetCaret(0, 1);
  Expect({{VK_RIGHT, 0, "0:6"}, {VK_LEFT, 0, "0:1"}, {VK_DOWN, 0, "0:7"}, {VK_UP, 0, "0:1"}});
}

// The caret keeps its row in the view, here the third one. The results fit a view of ten rows that
// starts at record 9, then 18, then 25, where the text ends: 9 + 2, 18 + 2, 25 + 2. The fourth
// stroke can't scroll any more and goes to the last record, 34. Going back by nine rows, the view
// starts at 16, and the caret returns to its old row: 16 + 2 = 18.
TEST_F(Keys, PageKeysKeepPositionAndArrowKeysStartInView) {
  ShowRecords(MakeNumberedRecords(35));
  SetCaret(2, 1);
  Expect({{VK_NEXT, 0, "11:1"},
          {VK_NEXT, 0, "20:1"},
          {VK_NEXT, 0, "27:1"},
          {VK_NEXT, 0, "34:1"},
          {VK_PRIOR, 0, "18:1"}});
  // This scrolls to the top, but leaves the caret at record 18, out of view. Down then starts from
  // the remembered row in the view, record 2, and reaches 3 instead of 19.
  ScrollToThumb(0);
  Expect({{VK_DOWN, 0, "3:1"}});
}

// An announcement is made when events are processed, not by the call that moves the caret. Of two
// moves in a row, the last one is therefore announced. A key pressed before the events are
// processed suppresses the announcement, even for the moves that follow it.
TEST_F(Keys, DestinationOfCommandIsAnnouncedOnce) {
  ShowRecords(MakeNumberedRecords(9));
  Wnd_SetFocus(window_);
  AnnouncementRecorder notices;
  const auto goTo = [&](uint32_t record) { Document_SetSelection(window_, record, 0, record, 0); };
  goTo(7);
  goTo(5);
  ProcessPendingEvents();
  EXPECT_THAT(notices.TakeAnnouncements(), ElementsAre("r5"));
  PressAndReleaseKey(VK_DOWN);
  goTo(2);
  goTo(6);
  ProcessPendingEvents();
  EXPECT_THAT(notices.TakeAnnouncements(), IsEmpty());
}

TEST_F(Keys, SpaceScrollsReadOnlyText) {
  ShowRecords(MakeNumberedRecords(35));
  SetCaret(2, 1);
  // The space is typed and removed again, so that the caret is back in column 1, which the
  // expected positions below rely on.
  Expect({{VK_SPACE, 0, "2:2"}, {VK_BACK, 0, "2:1"}});
  Document_SetReadOnly(window_, 1);
  // Without editing, the space bar has the effect of VK_NEXT, and with Shift that of VK_PRIOR. The
  // positions are those from the test of the page keys.
  Expect({{VK_SPACE, 0, "11:1"}, {VK_SPACE, 0, "20:1"}, {VK_SPACE, kShiftModifier, "11:1"}});
}

// Offsets: a is at 2, b at 4, B at 6, c at 8, d at 10, e at 12 and y at 14. A selection from a to
// d covers whole cells and ends at 12, after the end of d. If one end of the selection is outside
// the table, the table is selected as a whole, up to 14.
TEST_F(Keys, MoveAndSelectInTables) {
  // The cell "b" spans two rows:
  //   a b c
  //   d b e
  ShowText("x{p}{table}a{c}{cell rows=2}b{n}B{c}c{r}d{c}e{/table}y");
  Expect({{VK_DOWN, 0, "0:2"},
          {VK_TAB, 0, "0:4"},
          {VK_DOWN, 0, "0:6"},
          {VK_DOWN, 0, "0:15"},
          {VK_UP, 0, "0:6"},
          {VK_TAB, kShiftModifier, "0:2"},
          {VK_DOWN, kShiftModifier, "0:2-0:12"},
          {VK_DOWN, kShiftModifier, "0:2-0:14"},
          {VK_HOME, kCtrlModifier, "0:0"},
          {VK_DOWN, kShiftModifier, "0:0-0:14"}});
  // The caret is in b, which reaches down into the second row. The selection grows to include that
  // row, so it ends at 12, after d, although 4 was requested.
  Select(2, 4);
  EXPECT_EQ(DescribeCaret(), "0:2-0:12");
  EXPECT_THAT(GetPaintedLines(window_), Contains(testing::MatchesRegex("fill .* #.{8}")).Times(3));
  EXPECT_EQ(std::pair(Document_IsSelWithinTable(window_), Document_IsSelWithinCell(window_)),
            std::pair(1, 0));
  EXPECT_EQ(std::tuple(Document_GetTableCols(window_), Document_GetTableRows(window_),
                       Document_GetCaretCol(window_)),
            std::tuple(3, 2, 1));
  // The nines show which elements a call has written. There are two rows, so the third element
  // must stay 9.
  int32_t values[3] = {9, 9, 9};
  EXPECT_EQ(Document_GetTableMergedRows(window_, values, 3), 2u);
  EXPECT_THAT(values, ElementsAre(1, 0, 9));
  // Room for two of the three widths is no failure: the call returns 0 and leaves the third
  // element alone. Further down it returns 1, because the caret at 0 isn't in the table.
  EXPECT_EQ(Document_GetTableWidths(window_, values, 2), 0);
  EXPECT_THAT(values, ElementsAre(1575, 1575, 9));
  EXPECT_EQ(Document_GetCellMergeDown(window_), 1);
  Select(0, 0);
  EXPECT_EQ(Document_GetTableWidths(window_, values, 3), 1);
  Document_SetReadOnly(window_, 1);
  // The caret is still outside the table, but the error that is reported is the one about
  // read-only text.
  EXPECT_EQ(Document_GetCellMergeRight(window_), 1);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kTextIsReadOnly, "zrcenu4"));
}

// Tests windows of many heights, so that their edges cut through tables at all positions. Some tables have
// header rows, and some are followed by text.
TEST_F(Keys, NeverGetStuckInTables) {
  const std::string table =
      "{table}{cell header=1}h{c}{cell header=1}i{r}a{n}b{c}c{r}d{c}e{r}f{c}g{r}j{c}k{/table}";
  ShowRecords({"x{p}" + table + "y{p}" + table, table, "z", table});
  // The origin is part of the place because a key may scroll through a tall row without moving the
  // caret, which counts as progress. Tuples are compared from the left, so the origin decides only
  // if record and position are equal.
  const auto place = [this] {
    return std::tuple(Document_GetCaretRecord(window_), Document_GetCaretPos(window_),
                      Document_GetVOrigin(window_));
  };
  for (int32_t height = 60; height < 180; height += 3) {
    Wnd_Move(window_, {0, 0, 348, height});
    for (const uint32_t key : {VK_DOWN, VK_RIGHT, VK_NEXT}) {
      PressAndReleaseKey(VK_HOME, kCtrlModifier);
      // The key is pressed until it changes nothing. The assertion in the loop demands progress in
      // one direction, so a caret that jumps back and forth fails the test instead of keeping it
      // in an endless loop.
      for (auto before = place(); PressAndReleaseKey(key), place() != before; before = place())
        ASSERT_GT(place(), before) << height << ", " << key;
      // Coming to rest isn't enough, as a caret that is stuck in a table rests too. It must have
      // reached the last record.
      ASSERT_EQ(Document_GetCaretRecord(window_), 3u) << height << ", " << key;
    }
    for (const uint32_t key : {VK_UP, VK_LEFT, VK_PRIOR}) {
      PressAndReleaseKey(VK_END, kCtrlModifier);
      for (auto before = place(); PressAndReleaseKey(key), place() != before; before = place())
        ASSERT_LT(place(), before) << height << ", " << key;
      ASSERT_EQ(Document_GetCaretRecord(window_), 0u) << height << ", " << key;
    }
  }
}

// Nothing follows the table, so Down from c at 4 goes to the end of the text at 8, behind the
// table. Another Down changes nothing, and Up returns to the column it came from.
TEST_F(Keys, DownLeavesTableAtEndOfText) {
  ShowRecords({"x", "{table}a{c}b{r}c{c}d{/table}"});
  SetCaret(1, 4);
  Expect({{VK_DOWN, 0, "1:8"}, {VK_DOWN, 0, "1:8"}, {VK_UP, 0, "1:4"}});
}

TEST_F(Keys, AreSentToParentIfNotUsed) {
  // The window procedure below can't capture local variables, so it needs a static one. That
  // outlives the test, and is cleared in case the test runs again in the same process.
  static std::vector<uintptr_t> passed;
  passed.clear();
  Wnd_RegisterClass({"Parent", [](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
                       if (message != WM_KEYDOWN) return Wnd_CallDefault(window, message, wparam, lparam);
                       return passed.push_back(wparam), intptr_t{0};
                     }});
  const ZWND parent = Open("Parent");
  Wnd_SetParent(window_, parent);
  Wnd_Move(window_, {0, 0, 100, 100});
  Wnd_SetFocus(window_);
  for (const uint32_t key : {VK_DOWN, VK_TAB, VK_ESCAPE}) PressAndReleaseKey(key);
  // Tab was used while the text could be edited. In read-only text it isn't, and goes to the
  // parent. The event for the host is sent in both cases, so it lists four keys while the parent
  // gets two.
  Document_SetReadOnly(window_, 1);
  PressAndReleaseKey(VK_TAB);
  EXPECT_THAT(passed, ElementsAre(VK_ESCAPE, VK_TAB));
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_KEYDOWN), ElementsAre("40 0", "9 0", "27 0", "9 0"));
}

using Mouse = DocumentTest;

// Characters are 10 pixels wide and start at 24. The link covers the offsets 3 to 11, hence the
// rectangle from 54 to 144, undivided by the change to bold.
TEST_F(Mouse, FollowsLinksAndOpensNotes) {
  ShowText("go {link Jump x}there {char size=240 bold=1}now{/link} or{p}{note n}not");
  MoveMouse(window_, {60, 8});
  EXPECT_EQ(Wnd_GetCursor(window_), Cursor::kHand);
  // A movement of three pixels still counts as a click, so this sends the first of the four events
  // below.
  Drag(window_, {58, 8}, {61, 9});
  Click(window_, {10, 24});
  Click(window_, {150, 8});
  Click(window_, {60, 100});
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_CLICK),
              ElementsAre("link Jump 54,0,144,16 0", "note Popup 24,16,54,32 0", "0 0", "0 0"));
  // This one is long enough to select: x = 56 is offset 3, and x = 46 in the second paragraph is
  // 16 + 2 = 18. Although it starts on the link, no click is reported.
  Drag(window_, {56, 8}, {46, 24});
  EXPECT_EQ(DescribeCaret(), "0:3-0:18");
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_SELECTED), ElementsAre("0 0"));
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_CLICK), IsEmpty());
  DoubleClick(window_, {157, 8});
  EXPECT_EQ(DescribeCaret(), "0:13-0:15");
  // Directly after a double click, this is the third click, which selects the paragraph.
  Click(window_, {157, 8});
  EXPECT_EQ(DescribeCaret(), "0:0-0:15");
}

// The marks are at 3, 4, 5 and 11. A double click on a mark or on the blank after it selects the
// word before them. A mark within a word divides it, as in "half" and "way", whereas the border of
// a link, as in "link", doesn't.
TEST_F(Mouse, DoubleClickDoesNotSelectNoteMarks) {
  ShowRecords({"one{popup n}ii{/link}{popup o}c{/link} half{popup p}1{/link}way {link Jump j}li{/link}nk"});
  const auto doubleClick = [this](int32_t character) {
    DoubleClick(window_, {24 + character * 10 + 5, 8});
    return DescribeCaret();
  };
  EXPECT_EQ(doubleClick(1), "0:0-0:3");
  EXPECT_EQ(doubleClick(6), "0:0-0:3");
  EXPECT_EQ(doubleClick(8), "0:7-0:11");
  EXPECT_EQ(doubleClick(13), "0:12-0:15");
  EXPECT_EQ(doubleClick(15), "0:12-0:15");
  EXPECT_EQ(doubleClick(18), "0:16-0:20");
}

// A full stop joins digits, but separates letters. Brackets are dropped at the edge of a word
// unless their partner is in the word too: "(new)" gives "new", but "(s)he" stays whole. A
// quotation mark is selected if there is nothing else.
TEST_F(Mouse, DoubleClickSelectsWordWithoutBracketsAndQuotationMarks) {
  const struct {
    const char* text;
    int32_t character;
    const char* selected;
  } cases[] = {{"at 60.20, or", 5, "60.20"},       {"at 12:30.", 3, "12:30"},
               {"or 1,000,000", 6, "1,000,000"},   {"end.Next", 1, "end"},
               {"a (new) one", 3, "new"},          {"a (new one)", 8, "one"},
               {"\"\x93((Good\x94 it", 5, "Good"}, {"\x84Gut\x93", 0, "Gut"},
               {"book(s) (s)he", 1, "book(s)"},    {"book(s) (s)he", 12, "(s)he"},
               {"(book(s))", 4, "book(s)"},        {"O'Neill's \"", 3, "O'Neill's"},
               {"O'Neill's \"", 10, "\""}};
  for (const auto& [text, character, selected] : cases) {
    ShowRecords({text});
    DoubleClick(window_, {24 + character * 10 + 5, 8});
    // The texts have no markup and one byte per character, so positions are also indices into the
    // string. The subtraction needs the anchor to be at the start of the word.
    const uint32_t from = Document_GetAnchorPos(window_), to = Document_GetCaretPos(window_);
    EXPECT_EQ(std::string(text).substr(from, to - from), selected) << text;
  }
}

TEST_F(Mouse, DoubleClickToTheRightOfLineSelectsLastWord) {
  ShowRecords({"...", "{table cols=1440,1440}a 25.20{c}two{n}lines{/table}", "{para left=720}\x95{t}an item.",
               "Rome{n}{n}Italy"});
  const struct {
    ZPOINT point;
    const char *word, *paragraph;
  } cases[] = {
      {{300, 8}, "0:3", "0:0-0:3"},        // there is no word
      {{92, 24}, "1:2-1:7", "1:0-1:7"},    // directly after the price
      {{110, 24}, "1:2-1:7", "1:0-1:7"},   // near the next cell
      {{110, 40}, "1:2-1:7", "1:0-1:7"},   // below the price
      {{300, 72}, "2:5-2:9", "2:0-2:10"},  // after an item in a list
      {{30, 72}, "2:0", "2:0"},            // in the margin before its bullet
      {{300, 104}, "3:5", "3:0-3:11"},     // in an empty line of an address
  };
  for (const auto& [point, word, paragraph] : cases) {
    Click(window_, point);
    DoubleClick(window_, point);
    EXPECT_EQ(DescribeCaret(), word) << point.x << ',' << point.y;
    // As the third click, this extends the word to its paragraph, for example 2:5-2:9 to 2:0-2:10,
    // which includes the bullet and the full stop.
    Click(window_, point);
    EXPECT_EQ(DescribeCaret(), paragraph) << point.x << ',' << point.y;
  }
}

TEST_F(Mouse, RightClickMovesCaretForContextMenu) {
  // At 15 units per pixel, this is 16 pixels high, like a line of text, so the line positions
  // calculated in rightClick remain right.
  Sample().AddPicture("Sun", 240, 240);
  ShowRecords({"{link Jump a}ab{/link}{link Jump b}cd{/link}{picture Sun}", "more words",
               "{table}a{c}b{c}c{/table}"});
  const auto rightClick = [this](int32_t character, int32_t line) {
    Click(window_, {24 + character * 10 + 2, line * 16 + 8}, 0, Button::kRight);
    return DescribeCaret();
  };
  // Offset 2 is the border between the two links. The caret goes to 3 instead, so that it is
  // inside the link that was clicked, and GetLink finds "b".
  EXPECT_EQ(rightClick(2, 0), "0:3");
  std::vector<tagTAVLINKA> link(2);
  ASSERT_EQ(Document_GetLink(window_, link.data(), Document_GetLinkSize(window_)), 1);
  EXPECT_EQ(Link::FromApiStruct(link[0]).data, "b");
  EXPECT_EQ(rightClick(4, 0), "0:4-0:5");
  EXPECT_EQ(Document_IsSelObject(window_), 1);
  EXPECT_EQ(rightClick(5, 1), "1:5");
  // A click at 5 is inside the selection from 2 to 8 and keeps it. A click at 8 is just behind it
  // and moves the caret there.
  Document_SetSelection(window_, 1, 8, 1, 2);
  EXPECT_EQ(rightClick(5, 1), "1:2-1:8");
  EXPECT_EQ(rightClick(8, 1), "1:8");
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_CLICK), IsEmpty());
}

// The mouse moves once and then rests below the window, yet scrolling goes on, first in steps of
// 12 pixels and then faster: 48 is followed by 63. The record at the caret follows from the final
// origin. With 63 it would be (63 + 100) / 16 = 10.
TEST_F(Mouse, DraggingOutsideWindowScrolls) {
  ShowRecords(MakeNumberedRecords(1000));
  PressMouse(window_, {25, 8});
  MoveMouse(window_, {25, 170});
  EXPECT_TRUE(WaitUntil([this] { return Document_GetVOrigin(window_) >= 63; }));
  ReleaseMouse(window_, {25, 100});
  const Texts origins = TakeEvents(DOCUMENT_EVENT_VORIGIN);
  EXPECT_THAT(Texts(origins.begin(), origins.begin() + 5),
              ElementsAre("12 0", "24 0", "36 0", "48 0", "63 0"));
  EXPECT_EQ(DescribeCaret(), "0:0-" + std::to_string((Document_GetVOrigin(window_) + 100) / 16) + ":0");
}

TEST_F(Mouse, HostCanDestroyWindowInAnyNotification) {
  Sample().AddPicture("Sun", 450, 450);
  Texts records = MakeNumberedRecords(50);
  records[0] = "{picture Sun}{popup cat}link{/link} text";
  ShowRecords(records);
  Sample().RunQuery("cat");
  const std::function<void(ZWND)> uses[] = {
      [](ZWND window) {
        Wnd_Send(window, WM_LBUTTONUP, 0, MakePointParam({26, 2}));
      },
      [](ZWND window) {
        Click(window, {60, 20});
      },
      [](ZWND window) {
        Wnd_Send(window, WM_LBUTTONDBLCLK, 0, MakePointParam({45, 20}));
      },
      [](ZWND window) { Wnd_Send(window, WM_KEYDOWN, VK_NEXT, 1); },
      [](ZWND window) { Wnd_Send(window, WM_MOUSEWHEEL, CombineWords(MK_CONTROL, 120)); },
      [](ZWND window) { Document_FirstHit(window); }};
  // The new windows get the handler of the fixture, so that their events reach onEvent_ too.
  DOCUMENTEVENTPROC proc;
  void* user;
  Document_GetEventHandler(window_, &proc, &user);
  for (const auto& use : uses) {
    // Each round destroys the window in a later event. With two events, rounds 0 and 1 destroy it,
    // and round 2 runs to the end undisturbed. The initial count of 1 merely lets the loop begin.
    for (int fatal = 0, count = 1; fatal < count; ++fatal) {
      const ZWND window = OpenDocument();
      Document_SetBinderPage(window, Sample().page);
      Document_SetEventHandler(window, proc, user);
      count = 0;
      // This is set after the window has been filled, so that events from loading the page aren't
      // counted.
      onEvent_ = [&](uint32_t) {
        if (count++ == fatal) Wnd_Destroy(window);
      };
      use(window);
      // A destroyed window can't show whether more events would have followed, so one more round
      // is requested. Without this, the loop would end after the first event.
      count += !Wnd_Exists(window);
      // The function refers to local variables of this round, so it must be gone before they are.
      onEvent_ = nullptr;
      Wnd_Destroy(window);
    }
  }
}

using Attributes = DocumentTest;

TEST_F(Attributes, GettersReportCommonAndMixedAttributes) {
  Sample().AddCharStyle("S", "italic=1");
  Sample().AddField("F", "");
  Sample().AddGroup("G");
  Sample().AddDestination("D");
  Sample().AddDestination("E");
  ShowRecords(
      {"{group G}{style S}{field F}ab{/field F}{char size=480}{dest D}{dest E}c{field F}d{/style}e{p}{para "
       "align=1}f",
       "{group G}g"});
  Names& names = Sample().names;
  tagTAVID id;
  tagTAVCHARA character;
  tagTAVPARA paragraph;
  // An empty selection takes its attributes from the character before it: b with size 240 and
  // field F, not c with size 480. Of the two destinations at this place, the last one is returned.
  Select(2, 2);
  Document_GetCharFormat(window_, &character);
  EXPECT_EQ(std::tuple(character.mask, character.italic, character.fontSize),
            std::tuple(kAllMembers, 1, 240));
  EXPECT_EQ(Document_GetCaretFields(window_, &id, 1), 1u);
  EXPECT_EQ(Document_GetDestination(window_, &id), 1);
  EXPECT_EQ(id, names["E"]);
  Select(4, 0);
  Document_GetCharFormat(window_, &character);
  // The missing bits of the mask are the attributes that differ within the selection. From a to d,
  // that is just the size.
  EXPECT_EQ(~character.mask, TAVCHAR_SIZE);
  EXPECT_EQ(Document_GetCharStyle(window_, &id), 1);
  EXPECT_EQ(Document_GetLevel(window_, &id), 1);

  // The selection runs from b in the first record to the end of g in the second. The field is
  // listed twice because c interrupts it, and the group once for each record.
  Document_SetSelection(window_, 1, 1, 0, 1);
  Document_GetParaFormat(window_, &paragraph);
  EXPECT_EQ(~paragraph.mask, TAVPARA_ALIGNMENT);
  EXPECT_EQ(Document_GetCharStyle(window_, &id), DOCUMENT_MIXED);
  EXPECT_EQ(id, names["S"]);
  EXPECT_EQ(Document_GetParaStyle(window_, &id), 0);
  EXPECT_EQ(Document_GetLevel(window_, &id), DOCUMENT_MIXED);
  std::vector<tagTAVID> ids;
  const auto collect = [](void* user, const tagTAVID* found) {
    return static_cast<std::vector<tagTAVID>*>(user)->push_back(*found), 1;
  };
  Document_GetFields(window_, collect, &ids);
  Document_GetGroups(window_, collect, &ids);
  EXPECT_THAT(ids, ElementsAre(names["F"], names["F"], names["G"], names["G"]));

  std::string text;
  const auto take = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
    auto& all = *static_cast<std::string*>(user);
    all += token == TXR_TEXT           ? std::string(reinterpret_cast<char*>(a), b)
           : token == TXR_RECORD_BREAK ? "|"
           : token == kTokenEnd        ? "."
                                       : "";
    return 1;
  };
  EXPECT_EQ(Document_GetSelectionTxr(window_, take, &text), 0);
  EXPECT_EQ(text, "bcdef|g.");
  // A callback that returns 0 stops the output, and the call reports this with 1.
  EXPECT_EQ(Document_GetSelectionTxr(
                window_, [](void*, uint32_t, uintptr_t, uintptr_t) { return 0; }, nullptr),
            1);
}

TEST_F(Attributes, GettersCopyLinksAndNotes) {
  ShowText("{note text}a{link Query tax 5}b{link Query taxes}c{/link}d");
  std::vector<tagTAVLINKA> buffer(2);
  Select(2, 2);
  const uint32_t size = Document_GetLinkSize(window_);
  // The data follows the structure in the same buffer, without a terminating zero: three bytes for
  // "tax". The caret is between two links, and the one before it counts.
  EXPECT_EQ(size, sizeof(tagTAVLINKA) + 3);
  // With one byte too few, the result still says that there is a link, but nothing is written.
  // GetNote below differs: it returns 1 if the room is too small and 0 if it succeeds.
  EXPECT_EQ(Document_GetLink(window_, buffer.data(), size - 1), 1);
  EXPECT_EQ(buffer[0].size, 0u);
  EXPECT_EQ(Document_GetLink(window_, buffer.data(), size), 1);
  EXPECT_EQ(Link::FromApiStruct(buffer[0]).data, "tax");
  EXPECT_EQ(buffer[0].data, &buffer[1]);
  EXPECT_EQ(Document_GetNote(window_, buffer.data(), Document_GetNoteSize(window_) - 1), 1);
  EXPECT_EQ(Document_GetNote(window_, buffer.data(), Document_GetNoteSize(window_)), 0);
  EXPECT_EQ(Link::FromApiStruct(buffer[0]).content, "text");
  Select(1, 3);
  EXPECT_EQ(Document_GetLink(window_, nullptr, 0), DOCUMENT_MIXED);
}

using Objects = DocumentTest;

// The height 0 is derived from the natural proportions: 1800 by 900 units are 120 by 60 pixels, so
// the picture reaches from 34 to 154.
TEST_F(Objects, AreSelectedAndExecuteVerbs) {
  Sample().AddPicture("Sun", 900, 450);
  ShowRecords({"a{picture Sun 1800 0}b"});
  EXPECT_THAT(GetPaintedLines(window_), Contains("fill 34,0,154,60 #88ccff"));
  Click(window_, {36, 2});
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_CLICK), ElementsAre("link Jump 34,0,44,10 0"));
  Click(window_, {100, 30});
  tagTAVXPICTURE picture;
  ZSIZE natural;
  ASSERT_EQ(Document_GetPicture(window_, &picture, nullptr, &natural.width, &natural.height), 1);
  EXPECT_EQ(std::pair(picture.width, natural), std::pair(1800, ZSIZE{900, 450}));
  MoveMouse(window_, {152, 58});
  EXPECT_EQ(Wnd_GetCursor(window_), Cursor::kSizeNorthWest);

  std::string verbs;
  Document_EnumVerbsA(
      window_, [](void* user, const char* verb) { *static_cast<std::string*>(user) += verb; }, &verbs);
  EXPECT_EQ(verbs, "Edit");
  EXPECT_EQ(Document_ExecuteVerb(window_, 1), 7);
  // The percent sign must arrive unchanged, so the message may not be used as a format string on
  // its way.
  EXPECT_STREQ(ZrCtrl_GetErrorA(), "100%s refused");
  EXPECT_EQ(Document_IsRecordDirty(window_), 0);
  DoubleClick(window_, {100, 30});
  EXPECT_EQ(Document_IsRecordDirty(window_), 1);

  // With its object gone, the picture is drawn as a frame of 24 by 24 pixels, and verbs fail.
  RequireSuccess(Tav_DestroyObjectA(Sample().infobase, "Brixa Objects", "Sun"));
  EXPECT_THAT(GetPaintedLines(window_), Contains("frame 34,0,58,24 #000000"));
  EXPECT_EQ(Document_ExecuteVerb(window_, 0), 1);
}

TEST_F(Objects, ArePaintedInIdleTimeAfterScrolling) {
  Sample().AddPicture("Sun", 240, 240);
  Texts records = MakeNumberedRecords(40);
  records[11] = "{picture Sun}";
  ShowRecords(records);
  Document_SetPaintObjectsInIdle(window_, 1);
  const auto isPainted = [this] {
    return testing::Value(GetPaintedLines(window_), Contains(HasSubstr("#88ccff")));
  };
  // The key is sent without its release, so it counts as held down, and the first idle call
  // doesn't paint the picture yet. Losing the focus ends this state. Once painted, the picture
  // stays visible when the text scrolls by a line.
  Wnd_Send(window_, WM_KEYDOWN, VK_NEXT, 1);
  EXPECT_FALSE(isPainted());
  Document_Idle(window_, 0);
  EXPECT_FALSE(isPainted());
  Wnd_Send(window_, WM_KILLFOCUS);
  EXPECT_EQ(Document_Idle(window_, 0), 0);
  EXPECT_TRUE(isPainted());
  Wnd_Send(window_, DOCUMENT_WM_VSCROLL, SB_LINEUP);
  EXPECT_TRUE(isPainted());
}

}  // namespace
}  // namespace document
