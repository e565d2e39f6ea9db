// The zoom is 100 percent, so that a pixel is 15 twips, and marks move in steps of 6 pixels while the unit is
// the inch. The text is 7200 twips wide.
#include <gmock/gmock.h>

#include <bit>
#include <cstring>
#include <random>
#include <sstream>

#include "controls/base/library_startup.h"
#include "controls/ruler/painter.h"
#include "controls/ruler/ruler_window.h"
#include "platform/desk/testing/ui_driver.h"

namespace controls::ruler {
namespace {

using namespace desk;
using namespace desk::test;
using desk::test::Drag;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Not;

// Heights at which the mouse hits different marks. The first line and the edge are grabbed at the
// top, the tabs, the right indent and the left indent alone in the middle, and the left indent
// together with the first line at the bottom. Column boundaries are grabbed at `kBoundary`.
constexpr int32_t kTop = 5, kBoundary = 10, kMiddle = 15, kBottom = 23;

// Converts a position in the unscrolled text to a point in the window. The division drops
// fractions of a pixel, so multiples of 15 are exact.
ZPOINT At(int32_t twips, int32_t y) {
  return {kMargin + twips / 15, y};
}

// Boundaries lie one gap to the left of a column's text. With the default gap of 90 and a first
// column of 1440, the first inner boundary is at 1350, which is why the tests grab it there.
tagTAVTABLE MakeTable(std::vector<int32_t> widths, uint32_t alignment = kTableLeft, int32_t gap = 90) {
  tagTAVTABLE table = {.size = sizeof table, .mask = ~0u, .alignment = alignment, .gap = gap};
  for (const int32_t width : widths) table.columnWidths[table.columnCount++] = width;
  return table;
}

class RulerTest : public DeskTest {
 protected:
  // The library has to be started before `Reopen` can create a window of the ruler's class. The
  // destructor goes the other way round.
  RulerTest() {
    constexpr StartPart kParts[] = {StartRuler};
    StartLibrary(0x409, kParts);
    Reopen();
  }
  ~RulerTest() override {
    Wnd_Destroy(window_);
    StopLibrary();
  }

  // Gives a test case a fresh ruler, so that earlier drags have no influence. The 480 pixels are
  // the 7200 twips of the text at 15 twips per pixel.
  void Reopen() {
    Wnd_Destroy(window_);
    window_ = Open(kRulerClass, {480 + 2 * kMargin, kHeight});
    Ruler_SetZoom(window_, 100);
    Ruler_SetEventHandler(window_, HandleEvent, this);
    Ruler_SetParaFormat(window_, &paragraph_);
  }

  // Records what the user has changed.
  static int32_t HandleEvent(void* user, uint32_t code) {
    // Reads the new format back through the exported functions, as an application would. Just the
    // properties in the mask are written, so the expected strings also check which properties are
    // reported as changed.
    auto& test = *static_cast<RulerTest*>(user);
    std::ostringstream text;
    tagTAVPARA para;
    tagTAVTABLE table;
    if (code == RULER_EVENT_TABLEFORMAT) {
      Ruler_GetTableFormat(test.window_, &table);
      text << table.leftIndent << " |";
      for (uint32_t i = 0; i < table.columnCount; ++i) text << " " << table.columnWidths[i];
      text << " | " << table.rightIndent;
    } else {
      Ruler_GetParaFormat(test.window_, &para);
      if (para.mask & TAVPARA_LEFTINDENT) text << "left " << para.leftIndent << ";";
      if (para.mask & TAVPARA_FIRSTINDENT) text << "first " << para.firstIndent << ";";
      if (para.mask & TAVPARA_RIGHTINDENT) text << "right " << para.rightIndent << ";";
      if (para.mask & TAVPARA_WIDTH) text << "width " << para.width << ";";
      if (para.mask & TAVPARA_TABS) {
        text << "tabs";
        // The plus sign turns the kind into an int, so it is written as a number even if its type
        // is a character type.
        for (uint32_t i = 0; i < para.tabCount; ++i)
          text << " " << para.tabs[i].position << "/" << +para.tabs[i].kind;
      }
    }
    test.changes_ += text.str();
    return 0;
  }

  // Empties `changes_` when returning it, so a result also contains changes left over from earlier
  // plain calls of `Click`.
  std::string GetDragResult(ZPOINT from, ZPOINT to) {
    Drag(window_, from, to);
    return std::exchange(changes_, "");
  }
  std::string GetClickResult(ZPOINT point) {
    Click(window_, point);
    return std::exchange(changes_, "");
  }

  // Puts the first line at 1440 - 720 = 720 and the right indent at 7200 - 720 = 6480. The second
  // tab has the kind 0x12, written as 18 in the results. Its position 4335 isn't a multiple of the
  // 90 twips of a step, so a jump to the scale would be noticed.
  tagTAVPARA paragraph_ = {.size = sizeof paragraph_,
                           .mask = ~0u,
                           .leftIndent = 1440,
                           .rightIndent = 720,
                           .firstIndent = -720,
                           .tabCount = 2,
                           .tabs = {{2880, kLeftTab}, {4335, 0x10 | kRightTab}}};
  ZWND window_ = nullptr;
  std::string changes_;
};

TEST_F(RulerTest, DragsParagraphMarksWithinLimits) {
  // In the first case the mouse ends at 1815, which snaps to 1800, and 1800 - 1440 = 360. The
  // other limits follow from the marks: the first line stops at the right indent (6480 - 1440 =
  // 5040), and the width can't be less than both indents, 1440 + 720 = 2160. Moving the left
  // indent alone to 360 changes the first line to 360 too, because its mark stays at 720. A tab
  // dropped on another replaces it, and one dropped below the ruler is removed.
  const struct {
    ZPOINT from, to;
    const char* change;
  } kDrags[] = {
      {At(720, kTop), At(1815, kTop), "first 360;"},
      {At(720, kTop), At(-300, 90), "first -1440;"},
      {At(720, kTop), At(7200, kTop), "first 5040;"},
      {At(1440, kMiddle), At(360, kMiddle), "left 360;first 360;"},
      {At(1440, kBottom), At(2160, kBottom), "left 2160;"},
      {At(1440, kBottom), At(0, kBottom), "left 720;"},
      {At(1440, kBottom), At(7200, kBottom), "left 6480;"},
      {At(6480, kMiddle), At(5760, kMiddle), "right 1440;"},
      {At(6480, kMiddle), At(0, kMiddle), "right 5760;"},
      {At(6480, kMiddle), At(7500, kMiddle), "right 0;"},
      {At(7200, kTop), At(5760, kTop), "width 5760;"},
      {At(7200, kTop), At(0, kTop), "width 2160;"},
      {At(2880, kMiddle), At(5040, kMiddle), "tabs 4335/18 5040/0"},
      {At(2880, kMiddle), At(0, kMiddle), "tabs 720/0 4335/18"},
      {At(2880, kMiddle), At(2880, 40), "tabs 4335/18"},
      {At(4335, kMiddle), At(2880, kMiddle), "tabs 2880/18"},
      {At(3600, kMiddle), At(7500, kMiddle), "tabs 2880/0 4335/18 7200/0"},
      {At(3600, kTop), At(5040, kMiddle), ""},
  };
  for (const auto& [from, to, change] : kDrags) {
    Reopen();
    EXPECT_EQ(GetDragResult(from, to), change) << from.x << "," << from.y << " to " << to.x;
  }
}

TEST_F(RulerTest, DragsOnlyOneColumnBoundary) {
  // The smallest column is 195 twips wide: two gaps of 90 and one pixel. The width 1441 isn't a
  // whole number of pixels and must survive a drag of another boundary. A centered table changes
  // on both sides, so moving its left boundary by 360 takes 360 from both outer columns. Negative
  // widths are shares of what the fixed columns leave; after the drag, 1500 and 3000 twips remain,
  // one third and two thirds.
  const struct {
    tagTAVTABLE table;
    int32_t from, to;
    const char* change;
  } kDrags[] = {
      {MakeTable({1440, 1440, 1441}), 1350, 1800, "0 | 1890 990 1441 | 0"},
      {MakeTable({1440, 1440, 1440}), 1350, 7000, "0 | 2685 195 1440 | 0"},
      {MakeTable({1440, 1440, 1440}), -90, 360, "450 | 990 1440 1440 | 0"},
      {MakeTable({1440, 1440, 1440}, kTableLeft, 108), -120, 360, "480 | 960 1440 1440 | 0"},
      {MakeTable({1440, 1440, 1440}), 4230, 5040, "0 | 1440 1440 2250 | 0"},
      {MakeTable({1440, 1440, 1440}), 4230, 0, "0 | 1440 1440 195 | 0"},
      {MakeTable({1440, 1440, 1440}, kTableRight), 2970, 1440, "0 | 2970 1440 1440 | 0"},
      {MakeTable({1440, 1440, 1440}, kTableRight), 7290, 6480, "0 | 1440 1440 630 | 810"},
      {MakeTable({1440, 1440, 1440}, kTableCentered), 1440, 1800, "0 | 1080 1440 1080 | 0"},
      {MakeTable({1440, 1440, 1440}, kTableCentered), 5760, 6480, "0 | 2160 1440 2160 | 0"},
      {MakeTable({1380, -5000, -5000}), 1290, 2790, "0 | 2880 -3334 -6667 | 0"},
      {MakeTable({}), 2370, 1440, "0 | 1530 3390 2460 | 0"},
  };
  for (const auto& [table, from, to, change] : kDrags) {
    Reopen();
    Ruler_SetTableCols(window_, 3);
    Ruler_SetTableFormat(window_, &table);
    EXPECT_EQ(GetDragResult(At(from, kBoundary), At(to, kBoundary)), change);
  }
}

// After a drag, the stored format must lead to the same pixels as the drag itself, although widths
// are rounded to twips or shares. Otherwise the columns would jump when the table is laid out
// again. The seed is printed on failure, so a single case can be repeated.
TEST(Columns, StayWhereTheyWereDragged) {
  for (uint32_t seed = 0; seed < 3000; ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % limit); };
    const Scale scale = {.zoom = 50 + below(150)};
    const int32_t count = 2 + below(4);
    TableFormat format = {.alignment = static_cast<uint32_t>(below(3)), .gap = below(60), .left = below(400)};
    // There can be fewer widths than columns, even none. Fixed widths are 300 to 899 twips, and
    // shares are -900 to -1799.
    for (int32_t i = below(count + 1); i > 0; --i)
      format.widths.push_back(below(2) ? 300 + below(600) : -900 - below(900));
    TableColumns dragged = LayOutColumns(format, count, 1000, scale);
    const int32_t index = below(count + 1);
    // The target is chosen so that the table stays within the text.
    const int32_t x = index == 0       ? dragged.boundaries[0] + below(200)
                      : index == count ? dragged.boundaries[count] - below(200)
                                       : below(1000);
    MoveBoundary(index, x, scale, &dragged, &format);
    ASSERT_EQ(LayOutColumns(format, count, 1000, scale).boundaries, dragged.boundaries) << seed;
  }
}

// The caret is in column 1, which is merged with column 2. The text of this cell reaches from 1440
// to 5760 - 180 = 5580, so dragging the right indent to 4320 gives 5580 - 4320 = 1260. The first
// line stops at the left of the cell, 1440 twips before the left indent.
TEST_F(RulerTest, MarksInTableBelongToCellWithCaret) {
  const tagTAVTABLE table = MakeTable({1440, 1440, 2880});
  const int32_t merged[] = {0, 0, 1};
  Ruler_SetTableCols(window_, 3);
  Ruler_SetTableFormat(window_, &table);
  Ruler_SetTableCol(window_, 1);
  EXPECT_EQ(Ruler_SetTableMergedCols(window_, merged, 3), 1);
  EXPECT_EQ(GetDragResult(At(5580 - 720, kMiddle), At(4320, kMiddle)), "right 1260;");
  EXPECT_EQ(GetDragResult(At(1440 + 720, kTop), At(0, kTop)), "first -1440;");

  // The header column stays where it is when the rest scrolls.
  Ruler_SetHeaderCols(window_, 1);
  // Scrolls by 48 pixels or 720 twips. The second boundary is now found 720 twips further left,
  // while the header's boundary is still at 1350. It is grabbed one pixel beside its position and
  // still ends exactly at 720, which makes the column 810 wide.
  Ruler_HScroll(window_, 48);
  EXPECT_EQ(GetDragResult(At(2790 - 720, kBoundary), At(2880, kBoundary)), "0 | 1440 2250 2070 | 0");
  EXPECT_EQ(GetDragResult(At(1335, kBoundary), At(720, kBoundary)), "0 | 810 2880 2070 | 0");
}

// The text is 3600 twips wide in a space of 7200, so it starts at 1800. The table is 6090 wide and
// would reach too far to the right from there. It starts at 1290 instead, so that its last
// boundary is at 1290 + 6090 - 90 = 7290, one gap beyond the space.
TEST_F(RulerTest, FollowsCenteredText) {
  Ruler_SetMostTextWidth(window_, 3600);
  EXPECT_EQ(GetDragResult(At(1800 + 720, kTop), At(1800 + 1815, kTop)), "first 360;");
  EXPECT_EQ(GetDragResult(At(1800 + 2880, kMiddle), At(1800 + 2160, kMiddle)), "right 1440;");
  // A table that is too wide for the space on the right moves to the left.
  const tagTAVTABLE table = MakeTable({3000, 3090});
  Ruler_SetTableCols(window_, 2);
  Ruler_SetTableFormat(window_, &table);
  EXPECT_EQ(GetDragResult(At(1290 + 2910, kBoundary), At(1290 + 1440, kBoundary)), "0 | 1530 4560 | 0");
}

TEST_F(RulerTest, HandlesButtonsAndClicks) {
  EXPECT_EQ(GetClickResult(At(4335, kMiddle)), "tabs 2880/0 4335/18");
  // The clicks on the two buttons choose the kind of the next tab and report no change themselves.
  // The result 51 is 0x33, and the position 3630 snaps to 3600.
  for (int i = 0; i < 5; ++i) Click(window_, {12, kMiddle});
  for (int i = 0; i < 7; ++i) Click(window_, {12, 4});
  EXPECT_EQ(GetClickResult(At(3630, kMiddle)), "tabs 2880/0 3600/51 4335/18");
  // The button switches between a fixed width, here the current 7200 twips, and the width 0, which
  // follows the window.
  EXPECT_EQ(GetClickResult({518, 10}), "width 7200;");
  EXPECT_EQ(GetClickResult({518, 10}), "width 0;");

  // Both values are out of range, so each call must return 0 and leave the setting alone.
  EXPECT_EQ(Ruler_SetUnits(window_, 7) + Ruler_SetZoom(window_, 9), 0);
  EXPECT_EQ(Ruler_SetUnits(window_, 1), 1);
  // The steps depend on the unit. Steps of the inch would give 63 * 90 = 5670, but 10 centimeters
  // are 5669 twips.
  EXPECT_THAT(GetClickResult(At(5670, kMiddle)), EndsWith(" 5669/51"));

  Ruler_SetReadOnly(window_, true);
  EXPECT_EQ(GetClickResult(At(5040, kMiddle)), "");
  Ruler_SetReadOnly(window_, false);
  // A paragraph with the maximum number of tabs takes no further one. Setting the same format
  // twice reports a change just the first time.
  paragraph_.tabCount = TAVPARA_MAX_TABS;
  EXPECT_EQ(Ruler_SetParaFormat(window_, &paragraph_), 1);
  EXPECT_EQ(Ruler_SetParaFormat(window_, &paragraph_), 0);
  EXPECT_EQ(GetClickResult(At(5040, kMiddle)), "");
}

TEST_F(RulerTest, AltShowsDistancesAndEscapeCancelsDrag) {
  const std::vector<std::string> before = GetPaintedLines(window_);
  // The ruler follows the mouse inside its handling of the button message, so what happens during
  // the drag is passed as a list of steps.
  RunSteps({[&] { PressMouse(window_, At(2880, kMiddle)); },
            [&] { MoveMouse(window_, At(3600, kMiddle), kAltModifier); },
            [&] {
              EXPECT_EQ(Ruler_IsTracking(window_), 1);
              // The tab at 3600 is 2160 twips or 1.5 inches from the left indent at 1440. Without
              // the dragged tab, the distance to the right indent would be shown instead.
              EXPECT_THAT(GetPaintedTexts(window_), Contains(EndsWith(" 1.5\"")));
              MoveMouse(window_, At(3615, kMiddle));
            },
            [&] {
              EXPECT_THAT(GetPaintedTexts(window_), Not(Contains(EndsWith("\""))));
              PressAndReleaseKey(VK_ESCAPE);
            }});
  ReleaseMouse(window_, At(3600, kMiddle));
  EXPECT_EQ(Ruler_IsTracking(window_), 0);
  EXPECT_THAT(changes_, IsEmpty());
  // After the drag is canceled, neither gray marks nor distances may be left over.
  EXPECT_EQ(GetPaintedLines(window_), before);
}

// Has no expectations on the results. It checks that extreme values neither crash the model and
// the painter nor keep them in an endless loop.
TEST_F(RulerTest, AcceptsAnyFormat) {
  std::mt19937 random(1);
  const auto randomValue = [&] {
    const int32_t values[] = {INT32_MIN, INT32_MAX, 0, -1, 32766, static_cast<int32_t>(random() % 4000)};
    return values[random() % 6];
  };
  for (int round = 0; round < 42; ++round) {
    std::array<int32_t, sizeof(tagTAVPARA) / 4> words;
    std::ranges::generate(words, randomValue);
    RulerModel model;
    // The first value is kept at 10 or more, the limit that `Ruler_SetZoom` enforces as well.
    model.settings = {{std::max(randomValue(), 10), round % 7},
                      500,
                      randomValue(),
                      round % 33,
                      randomValue(),
                      randomValue()};
    model.settings.maxTextWidth = randomValue();
    model.SetParaFormat(std::bit_cast<tagTAVPARA>(words));
    tagTAVTABLE table;
    std::memcpy(&table, words.data(), sizeof table);
    model.SetTableFormat(table);
    // The presses move across the width and, through the remainder, over all parts of the height,
    // to reach as many marks and buttons as possible.
    for (int32_t x = 0; x < 500; x += 9) {
      model.Press({x, x % kHeight});
      model.MoveTo({randomValue() % 30000, kMiddle});
      // Painting at x = 0 makes sure that each round paints at least once, even if no press starts
      // a drag. Scale and distances take turns.
      if (model.CurrentDrag() || x == 0) PaintRuler(DrawingRecorder().GetSurface(), model, round % 2);
      model.EndDrag();
    }
  }
}

}  // namespace
}  // namespace controls::ruler
