/*
 * Drives a table of contents window with mouse, key, wheel and API calls, then compares the
 * painted texts, check boxes, reported events and current record with what is expected. A test
 * first fills book_, then calls Show, which opens window_ and attaches a new page; a few tests add
 * headings afterwards to see the window follow. The handler set by Show appends to events_, and
 * TakeEvents empties that list whatever code it is asked for, so events of other kinds are lost at
 * that call. Line numbers in the tests count the visible headings from 0, so they shift when
 * branches open or close.
 */
#include <QScreen>

#include "common/test_message_matching.h"
#include "controls/errors/strings.enu.h"
#include "controls/navigation/tests/navigation_test.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"

// Replaces the manager's function, so that the test can take rights away from the user without a rights
// server.
static uint32_t grantedRights = 0xFFFFFFFF;
// The argument is ignored, so one value applies to all binders. It outlives the test, so a test
// that clears a bit must set it again.
uint32_t Tav_GetSecurity(tagTAV*) {
  return grantedRights;
}

namespace controls {
namespace {

using common::HasMessage;

class ContentsTest : public NavigationTest {
 protected:
  // The page is created from the description that the window itself supplies, so the window has to
  // exist first. A failed ASSERT leaves only this function, and the calling test goes on.
  void Show(ZSIZE size = {400, 300}) {
    window_ = Open(kContentsClass, size, WS_VSCROLL | WS_HSCROLL);
    Contents_SetShowCheckedBranches(window_, true);
    Contents_SetEventHandler(window_, HandleEvent, this);
    char description[200];
    Contents_GetBinderPageDescriptionA(window_, sizeof description, description);
    ASSERT_EQ(Contents_SetBinderPage(window_, page_ = book_.NewPage(description)), 0) << ZrCtrl_GetErrorA();
  }

  // FindPaintedText returns a point 2 pixels right of the text's start, so the box is hit 12
  // pixels left of the heading and the arrow 32 pixels left. Both offsets rely on the check boxes
  // that Show turns on.
  ZPOINT FindCheckBox(const char* heading) const { return FindPaintedText(heading) - ZPOINT{14, 0}; }
  ZPOINT FindArrow(const char* heading) const { return FindPaintedText(heading) - ZPOINT{34, 0}; }
  // Keeps the last word of each painted "check" entry, such as "on", "off" or "partly", in
  // painting order.
  Texts GetCheckStates() const {
    Texts states;
    for (const std::string& line : desk::test::GetPaintedLines(window_)) {
      if (line.starts_with("check ")) states.push_back(line.substr(line.rfind(' ') + 1));
    }
    return states;
  }
};

TEST_F(ContentsTest, MouseExpandsChecksAndActivates) {
  WriteSampleText();
  Show();
  // One click on the arrow leaves the branch closed by default; the double click below opens it.
  // After single-click expansion is turned on, one click is enough for Ashes.
  Click(window_, FindArrow("Trees"));
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Shrubs"));
  DoubleClick(window_, FindArrow("Trees"));
  Contents_SetSingleClickExpand(window_, true);
  Click(window_, FindArrow("Ashes"));
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Oaks", "Ashes", "Rowan", "Shrubs"));
  // The double click on the arrow must not count as activation. This call also discards the click
  // events so far, so the next check sees just the click on the box.
  EXPECT_THAT(TakeEvents(CONTENTS_EVENT_ACTIVATE), ElementsAre());

  // Checking Ashes also checks Rowan below it and turns Trees to "partly", because Oaks stays off.
  // The event carries 2, the line of Ashes after Trees (0) and Oaks (1).
  Click(window_, FindCheckBox("Ashes"));
  EXPECT_THAT(GetCheckStates(), ElementsAre("partly", "off", "on", "on", "off"));
  EXPECT_THAT(TakeEvents(CONTENTS_EVENT_CLICK), ElementsAre(2));
  DoubleClick(window_, FindPaintedText("Rowan"));
  EXPECT_THAT(TakeEvents(CONTENTS_EVENT_ACTIVATE), ElementsAre(3));
  EXPECT_EQ(Wnd_GetText(window_), "Rowan");
}

TEST_F(ContentsTest, RightClickOnlySelectsLine) {
  WriteSampleText();
  Show();
  // The second click is on the arrow of Trees, so Trees ends up current while neither the box nor
  // the branch changes.
  for (const ZPOINT point : {FindCheckBox("Shrubs"), FindArrow("Trees")})
    Click(window_, point, 0, Button::kRight);
  EXPECT_EQ(Wnd_GetText(window_), "Trees");
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Shrubs"));
  EXPECT_THAT(GetCheckStates(), ElementsAre("off", "off"));
  EXPECT_THAT(TakeEvents(CONTENTS_EVENT_CLICK), ElementsAre());
}

TEST_F(ContentsTest, KeysExpandCheckAndSetDepth) {
  WriteSampleText();
  Show();
  TypeCharacters("+");
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Oaks", "Ashes", "Shrubs"));
  // Closes Trees, then opens it with everything below, which gives five lines. Ctrl+End goes to
  // Shrubs and Up to Rowan, so the blank checks Rowan and makes both Ashes and Trees "partly".
  TypeCharacters("-*");
  PressAndReleaseKey(VK_END, kCtrlModifier);
  PressAndReleaseKey(VK_UP);
  TypeCharacters(" ");
  EXPECT_THAT(GetCheckStates(), ElementsAre("partly", "off", "partly", "on", "off"));
  TypeCharacters("2");  // closes the branch that contains the current heading
  EXPECT_EQ(Wnd_GetText(window_), "Ashes");
  TypeCharacters("1a");
  EXPECT_EQ(GetPaintedLines().size(), 5u);
  EXPECT_EQ(Contents_GetHeadingDepth(window_), CONTENTS_ALL_LEVELS);

  // The event handler may change the key, and may destroy the window.
  Contents_SetEventHandler(
      window_,
      [](void* window, uint32_t code, uintptr_t first, uintptr_t) {
        // The first value points to the key code, so writing to it replaces the key before the
        // window acts on it. Down becomes Return, which activates the heading, and that event
        // destroys the window while the key is still being handled.
        if (code == CONTENTS_EVENT_KEYDOWN) *reinterpret_cast<uint32_t*>(first) = VK_RETURN;
        if (code == CONTENTS_EVENT_ACTIVATE) Wnd_Destroy(static_cast<ZWND>(window));
        return 0;
      },
      window_);
  PressAndReleaseKey(VK_DOWN);
  // The handle is stale by now, and calls with it must report failure instead of touching the
  // destroyed window.
  EXPECT_FALSE(Contents_Validate(window_));
  EXPECT_EQ(Contents_AddChildren(window_, false), ZRCTRL_FAILED);
}

TEST_F(ContentsTest, FollowsQueriesAndChangesUntilPageIsDestroyed) {
  WriteSampleText();
  Show({260, 300});
  Contents_SetShowQueryResults(window_, true);
  book_.RunQuery("oak");
  // The numbers count records, not hits: "oak" occurs three times below Trees, but in two records.
  EXPECT_THAT(GetPaintedLines(), ElementsAre("2|Trees", "1|Shrubs"));
  book_.RunQuery("scrub");
  Contents_SetShowHeadingsWithHits(window_, true);
  Contents_SetKwic(window_, 3);
  EXPECT_THAT(GetPaintedLines(), ElementsAre("1|Shrubs", testing::StartsWith("...|scrub| o")));
  EXPECT_EQ(GetTipAt(window_, FindPaintedText("scrub")), "...scrub oak 1985...");
  // A heading that is shown in full has no tip.
  EXPECT_EQ(GetTipAt(window_, FindPaintedText("Shrubs")), "");

  book_.RunQuery("");
  Contents_SetCurrentRecord(window_, 1);
  ASSERT_EQ(Contents_ExpandToRecord(window_, &book_.records[5]), 0);
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Oaks", "Ashes", "Rowan", "Shrubs"));
  book_.Remove(1);
  EXPECT_EQ(Contents_GetCurrentRecord(window_), 3u);

  // Destroying the binder takes the page away from a window that is still open, which must then be
  // empty and answer with ZRCTRL_NO_DATA.
  Tav_DestroyBinder(book_.binder);
  EXPECT_EQ(Contents_GetBinderPage(window_), nullptr);
  EXPECT_THAT(GetPaintedLines(), ElementsAre());
  EXPECT_EQ(Contents_SetCurrentRecord(window_, 0), ZRCTRL_NO_DATA);
}

TEST_F(ContentsTest, ShowsFirstLevelThatHasHeadings) {
  Show();
  const auto getLines = [&] {
    ProcessPendingEvents();
    return GetPaintedLines();
  };
  // Simulate a long task, such as an import. Headings of a higher level are added only after the window has
  // been painted.
  book_.Add(3, "Preface");
  // Lets the window paint Preface first. Without this, the headings would arrive together and
  // nothing would have been shown that has to stay.
  Loop_ProcessWindowEvents(nullptr);
  book_.Add(2, "Oaks");
  book_.Add(3, "Red oaks");
  // Preface stays although level 2 now has a heading. Red oaks lies inside the closed branch of
  // Oaks, so it isn't listed.
  EXPECT_THAT(getLines(), ElementsAre("Preface", "Oaks")) << "headings that were shown must not disappear";
  Contents_SetShowHeadingsWithHits(window_, true);  // shows all headings, because there are no hits
  // The new level has no headings, so the list starts with level 2, and Preface on level 3 is no
  // longer shown.
  book_.AddLevel("Volume", "Part");
  book_.Save();
  EXPECT_THAT(getLines(), ElementsAre("Oaks"));
}

TEST_F(ContentsTest, ContextLinesAlwaysShowTheHit) {
  book_.Add(1, "Trees");
  book_.Add(TestBook::kText, "many words that say nothing stand before the oak and behind it");
  book_.Save();
  Show({300, 300});
  Contents_SetKwic(window_, 20);
  book_.RunQuery("oak");
  // At this width the words before the hit don't fit, so they are cut at the left to keep "oak"
  // visible. The tip still has the whole context, and the wider window below shows its beginning.
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", testing::StartsWith("...|before the |oak|")));
  const std::string whole = "...many words that say nothing stand before the oak and behind it...";
  EXPECT_EQ(GetTipAt(window_, FindPaintedText("oak")), whole);
  Wnd_Move(window_, {0, 0, 2000, 300});
  ProcessPendingEvents();
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", testing::StartsWith("...|many words ")));
}

TEST_F(ContentsTest, ScrollsLongListsToAnyPosition) {
  constexpr uint32_t kHeadings = 70'001;  // multiplied by the scroll range, this no longer fits into 32 bits
  tagTAVRECORD* record = nullptr;
  TestBook::ExpectSuccess(Tav_CreateRecord(book_.infobase, nullptr, nullptr, &record));
  for (uint32_t i = 0; i < kHeadings; ++i) {
    // Creating the record already started the first one, so a break is written only before the
    // later ones.
    if (i > 0) Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0);
    Tav_WriteRecordA(record, TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&book_.levels[0]), 0);
  }
  TestBook::ExpectSuccess(Tav_CloseRecord(record, nullptr));
  book_.Save();
  Show();
  events_.clear();
  // The last index is 70,000, and one step before the end of the range must give 69,997. A product
  // that wrapped around at 32 bits would lead elsewhere.
  Contents_VScroll(window_, SB_THUMBTRACK, CONTENTS_SCROLL_RANGE - 1);
  EXPECT_EQ(Contents_GetCurrentRecord(window_), kHeadings - 4);
  Contents_VScroll(window_, SB_BOTTOM, 0);
  EXPECT_EQ(TakeEvents(CONTENTS_EVENT_VPOSITION).back(), uintptr_t{CONTENTS_SCROLL_RANGE});
  PressAndReleaseKey(VK_HOME, kCtrlModifier);
  // Four half notches add up to two whole ones and move from record 0 to 6, three records for a
  // notch. Half notches must therefore be accumulated, not dropped.
  for (int i = 0; i < 4; ++i) TurnWheel(window_, {50, 50}, -kWheelNotch / 2);
  EXPECT_EQ(Contents_GetCurrentRecord(window_), 6u);
  TurnWheel(window_, {50, 50}, kWheelNotch, kCtrlModifier);
  EXPECT_EQ(Contents_GetZoom(window_), 110);
}

TEST_F(ContentsTest, ScrollBarsReachOnlyToTheEndOfLines) {
  book_.Add(1, "Trees");
  // The long heading is hidden while Trees is closed, so it must not widen the horizontal range
  // yet.
  for (int i = 0; i < 20; ++i) book_.Add(2, i == 0 ? std::string(50, 'x') : "Oaks");
  book_.Save();
  Show({300, 200});
  const auto range = [&](Bar bar) { return Wnd_GetScrollRange(window_, bar).last; };
  EXPECT_THAT((std::array{range(Bar::kVertical), range(Bar::kHorizontal)}), ElementsAre(0, 0));
  PressAndReleaseKey(VK_END);
  EXPECT_GT(FindPaintedText("Trees").x, 0);

  events_.clear();
  TypeCharacters("+");
  // Opening the branch adds 20 lines, but the host must hear of the new range just once.
  EXPECT_EQ(TakeEvents(CONTENTS_EVENT_VRANGE).size(), 1u);
  EXPECT_EQ(range(Bar::kVertical), CONTENTS_SCROLL_RANGE);
  PressAndReleaseKey(VK_END);
  // The 50 letters are taken as about 500 pixels wide, so the end of the line should lie within 10
  // pixels of the right edge, with no empty space scrolled in.
  EXPECT_NEAR(FindPaintedText(std::string(50, 'x')).x + 500, Wnd_GetClientRect(window_).right, 10);

  TypeCharacters("-");
  PressAndReleaseKey(VK_HOME);
  EXPECT_THAT((std::array{range(Bar::kVertical), range(Bar::kHorizontal)}), ElementsAre(0, 0));
}

TEST_F(ContentsTest, LongHeadingsEndWithDotsUntilScrolled) {
  book_.Add(1, "Trees of the northern woods");
  book_.Add(1, "Shrubs");
  book_.Save();
  Show({200, 200});
  EXPECT_THAT(GetPaintedLines(), ElementsAre(testing::MatchesRegex("Trees[a-z ]*\\|\\.\\.\\."), "Shrubs"));
  // The shortened heading can't be found by its full text, so the point is taken 16 pixels above
  // Shrubs, on the line before it.
  EXPECT_EQ(GetTipAt(window_, FindPaintedText("Shrubs") - ZPOINT{0, 16}), "Trees of the northern woods");
  PressAndReleaseKey(VK_RIGHT);
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees of the northern woods", "Shrubs"));
}

// Scrolling moves the pixels that are on the screen and paints only the new lines. The result must be the
// same as when the whole window is repainted.
TEST_F(ContentsTest, ScrollingShowsTheSameAsRepainting) {
  // The constant seed gives the same records on each run, so a failure can be repeated.
  std::mt19937 random(1);
  book_.AddRandomRecords(random, 80);
  Show({300, 130});
  Contents_SetHeadingDepth(window_, 3);
  // One coloured row in seven makes stripes, so wallpaper that is painted at a wrong offset
  // changes the picture.
  const Picture tile =
      Picture::FromPixels({1, 7}, std::vector<uint32_t>{~0u, ~0u, ~0u, 0xFFFFE0E0, ~0u, ~0u, ~0u});
  Contents_SetWallpaperBitmap(window_, &tile, 1, 7);
  QWidget* widget = Wnd_Widget(window_);
  const auto onScreen = [&] { return widget->screen()->grabWindow(widget->winId()).toImage(); };
  for (const uint32_t key : {VK_NEXT, VK_DOWN, VK_DOWN, VK_NEXT, VK_UP, VK_PRIOR, VK_UP}) {
    PressAndReleaseKey(key);
    // This picture has to be taken before Wnd_Invalidate, which replaces the scrolled pixels with
    // freshly painted ones. Two null images would compare equal, hence the check for null.
    const QImage scrolled = onScreen();
    Wnd_Invalidate(window_);
    ProcessPendingEvents();
    ASSERT_TRUE(scrolled == onScreen() && !scrolled.isNull()) << key;
  }
}

TEST_F(ContentsTest, RestoresAnyTree) {
  std::mt19937 random(2);
  book_.AddRandomRecords(random, 60);
  Show({900, 1000});
  for (int round = 0; round < 12; ++round) {
    Contents_SetShowPlusMinus(window_, round % 3);
    Contents_SetHeadingDepth(window_, 1 + random() % 3);
    for (int step = 0; step < 15; ++step) {
      // The remainder needs at least one painted line, since a size of 0 would divide by zero.
      Contents_SetCurrentRecord(window_, random() % GetPaintedLines().size());
      // Steps 0, 3, 6, 9 and 12 press the space key to switch a check box; the other ten send a
      // random "+", "-" or "*".
      Wnd_Send(window_, step % 3 ? WM_CHAR : WM_KEYDOWN, step % 3 ? "+-*"[random() % 3] : VK_SPACE);
    }
    const Texts lines = GetPaintedLines(), boxes = GetCheckStates();
    const uint32_t current = Contents_GetCurrentRecord(window_), depth = Contents_GetHeadingDepth(window_);
    char description[200];
    Tav_GetPageDescriptionA(page_, description, sizeof description);
    tagTocInfo info = {window_, page_, description};
    ASSERT_TRUE(Contents_SaveToc(&info));
    // Changes the boxes and the depth after saving, so that restoring has something to undo.
    Contents_SetAllCheckedBranches(window_, round % 2);
    Contents_SetHeadingDepth(window_, 1 + random() % 3);
    ASSERT_TRUE(Contents_RestoreToc(&info)) << ZrCtrl_GetErrorA();
    // Contents_SaveToc leaves both arrays to the caller, who releases them with free.
    free(info.expanded), free(info.checked);
    EXPECT_EQ(GetPaintedLines(), lines);
    EXPECT_EQ(GetCheckStates(), boxes);
    EXPECT_EQ(Contents_GetCurrentRecord(window_), current);
    EXPECT_EQ(Contents_GetHeadingDepth(window_), depth);
  }
}

TEST_F(ContentsTest, RestoringIgnoresDeletedHeadings) {
  WriteSampleText();
  Show();
  TypeCharacters("+");
  Click(window_, FindCheckBox("Oaks"));
  Click(window_, FindCheckBox("Shrubs"));
  char description[200];
  Tav_GetPageDescriptionA(page_, description, sizeof description);
  tagTocInfo info = {window_, page_, description};
  ASSERT_TRUE(Contents_SaveToc(&info));
  EXPECT_THAT(std::vector(info.checked, info.checked + info.checkedCount),
              ElementsAre(book_.records[1], book_.records[6]));
  // Clears the boxes, so that a box found checked later must come from the saved list.
  Contents_TagCurrentBranches(&info, false);
  EXPECT_THAT(GetCheckStates(), testing::Each("off"));
  // The saved list still names Oaks, which is now deleted. That entry must be skipped without
  // failing the call, and Shrubs must be checked again.
  book_.Remove(1);
  EXPECT_TRUE(Contents_TagFromTocInfo(&info));
  EXPECT_THAT(GetCheckStates(), ElementsAre("off", "off", "off", "on"));
  EXPECT_TRUE(Contents_RestoreToc(&info));
  EXPECT_THAT(GetPaintedLines(), ElementsAre("Trees", "Ashes", "Shrubs"));
  EXPECT_THAT(GetCheckStates(), ElementsAre("off", "off", "on"));
  free(info.expanded), free(info.checked);
}

TEST_F(ContentsTest, PrintsWithHeaderAndFooter) {
  WriteSampleText();
  for (const std::string name : {"Header", "Footer"}) {
    // Deriving from tagTAVWRITE lets the callback cast its argument back and reach the object to
    // write to. The callback returns nonzero for success, while Tav_WriteObject returns 0.
    struct Writer : tagTAVWRITE {
      tagTAVOBJECT* object;
    } writer = {{[](tagTAVWRITE* to, const void* bytes, uint32_t count) -> int {
      return Tav_WriteObject(static_cast<Writer*>(to)->object, bytes, count) == 0;
    }}};
    TestBook::ExpectSuccess(Tav_CreateObjectA(book_.infobase, "Page Layout", name.c_str(), TAVOBJECT_REPLACE,
                                              nullptr, nullptr, &writer.object));
    tagTAVTXR* text = nullptr;
    Tav_BeginWriteTxr(&writer, &text);
    Tav_WriteTxr(text, TXR_TEXT, reinterpret_cast<uintptr_t>(name.data()), name.size());
    Tav_WriteTxr(text, TXR_GENERATE, 1, 0);
    // Has to come before the object is closed, because the text is written through writer.object.
    Tav_EndWriteTxr(text);
    TestBook::ExpectSuccess(Tav_CloseObject(writer.object));
  }
  Show();
  Contents_SetHeadingDepth(window_, 3);
  Contents_SetZoom(window_, 300);
  // Compared at the end, to show that neither finished nor failed printing leaves a window behind.
  const size_t windows = Wnd_Children(nullptr).size();

  DrawingRecorder paper({1000, 570}, 192);  // three lines fit on a page
  // Records the percentage under code 0. HandleEvent returns 0, which would stop the printing, so
  // 1 is added.
  const auto progress = [](void* test, uint32_t percent, uintptr_t) {
    return HandleEvent(test, 0, percent, 0) + 1;
  };
  events_.clear();
  ASSERT_EQ(Contents_Print(window_, paper.GetSurface(), 7, 4, 0, progress, this), 0) << ZrCtrl_GetErrorA();
  // Numbering starts at 7. Five headings at three lines a page make two pages, 7 and 8.
  EXPECT_THAT(JoinLines(paper.GetTexts()), ElementsAre("Header|7", "Footer|7", "Trees", "Oaks", "Ashes",
                                                       "Header|8", "Footer|8", "Rowan", "Shrubs"));
  EXPECT_THAT(TakeEvents(0), ElementsAre(25, 50, 75, 100));

  paper.Clear();
  // A callback that returns 0 stops the printing after the first heading, which still counts as
  // success.
  EXPECT_EQ(Contents_Print(
                window_, paper.GetSurface(), 1, 0, 4, [](void*, uint32_t, uintptr_t) { return 0; }, nullptr),
            0);
  EXPECT_EQ(JoinLines(paper.GetTexts()).back(), "Trees");
  paper.Clear();
  // The right is taken away for one call and given back before the checks.
  grantedRights ^= TAV_RIGHT_PRINT;
  EXPECT_EQ(Contents_Print(window_, paper.GetSurface(), 1, 0, 4, nullptr, nullptr), ZRCTRL_FAILED);
  grantedRights ^= TAV_RIGHT_PRINT;
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kNoRightToPrint, "zrcenu4"));
  EXPECT_THAT(paper.Lines(), ElementsAre());
  // Margins this large leave no room for text, so printing must fail.
  const tagPAGEMARGINS huge = {0, 9000, 0, 9000};
  Contents_SetPageMargins(window_, &huge);
  EXPECT_EQ(Contents_Print(window_, paper.GetSurface(), 1, 0, 4, nullptr, nullptr), ZRCTRL_FAILED);
  EXPECT_EQ(Wnd_Children(nullptr).size(), windows);
}

}  // namespace
}  // namespace controls
