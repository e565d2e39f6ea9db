/*
 * Tests the editor together with the mouse handler, the insertion of controls, the layout commands
 * and the clipboard. Most tests drive the editor by simulated clicks or commands and then compare
 * short texts that describe the places, selection marks or IDs of all controls. The fixture's
 * `mouse` works on the fixture's `editor`, so tests that need other contents assign a new value to
 * `editor`. The last test runs random commands and checks that undoing them all restores the file.
 */
#include <gmock/gmock.h>

#include <random>

#include "template_editor/editing/control_clipboard.h"
#include "template_editor/editing/control_layout.h"
#include "template_editor/editing/mouse_handler.h"
#include "template_editor/editing/template_control_insertion.h"
#include "uikit/base/locale_resources.h"

// GoogleTest calls this to show the edges of a rectangle in failure messages.
void PrintTo(const ZRECT& rect, std::ostream* out) {
  *out << rect.left << ',' << rect.top << ',' << rect.right << ',' << rect.bottom;
}

namespace template_editor {
namespace {

using namespace std::string_literals;
using enum Kind;
using templates::QueryTemplateFile;
using testing::ElementsAre;

// One dialog unit is one pixel, and the client area starts at 6,26.
const CoordinateConverter kPlain({4, 8}, 20);
// Apart from the first, these have a unit that isn't a whole number of pixels, such as 6 / 4 =
// 1.5, so that rounding errors show up.
const CoordinateConverter kAllMetrics[] = {kPlain, {{6, 12}, 20}, {{7, 13}, 19}, {{9, 17}, 23}};

// With ID 0, the item gets the first ID of its type. The text stays empty.
CDlgItem Item(Kind kind, UnitRect place, uint16_t id = 0) {
  const templates::KindInfo& info = GetKindInfo(kind);
  return {
      place.x, place.y, place.cx, place.cy, id ? id : info.firstId, info.style, std::string(info.className)};
}

TemplateEditor With(std::vector<CDlgItem> items, const CoordinateConverter& metrics = kPlain) {
  TemplateEditor editor(metrics);
  editor.Load({.items = std::move(items)});
  return editor;
}

// Converts a point in the client area to canvas coordinates. As one unit is one pixel here, the
// numbers can be compared with those in `Places`.
ZPOINT At(int x, int y) {
  return kPlain.GetOrigin() + ZPOINT{x, y};
}

bool Drag(MouseHandler& mouse, ZPOINT from, ZPOINT to) {
  mouse.PressButton(from);
  // There is no `MoveTo` in between, so `Release` alone must bring the drag to its end point.
  return mouse.Release(to);
}

std::string Places(const TemplateEditor& editor) {
  std::string text;
  for (const CControl& control : editor.GetControls()) {
    for (const int number : {control.item.x, control.item.y, control.item.cx})
      text += std::to_string(number) + ',';
    text += std::to_string(control.item.cy) + ' ';
  }
  // Removes the last space. Without controls, `size() - 1` wraps around to the largest value, and
  // `substr` returns the empty text.
  return text.substr(0, text.size() - 1);
}

// Returns one character for each control: P for the primary control, s for other selected controls, - for the
// rest.
std::string Marks(const TemplateEditor& editor) {
  std::string text;
  // The characters are in the order of the `Selection` enumerators.
  for (const CControl& control : editor.GetControls()) text += "-sP"[static_cast<int>(control.selection)];
  return text;
}

std::vector<int> Ids(const TemplateEditor& editor) {
  std::vector<int> ids;
  for (const CControl& control : editor.GetControls()) ids.push_back(control.item.id);
  return ids;
}

class Editing : public testing::Test {
 protected:
  Editing() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Stn%s%s"); }

  TemplateEditor editor = With({Item(kGroupBox, {0, 0, 200, 100}), Item(kOk, {20, 20, 60, 30}),
                                Item(kCancel, {100, 30, 20, 10}), Item(kStaticText, {220, 150, 40, 20})});
  // Must be declared after `editor`, because members are initialized in this order.
  MouseHandler mouse{editor};
};

TEST_F(Editing, ConvertsOnlyChangedCoordinates) {
  for (const CoordinateConverter& metrics : kAllMetrics) {
    for (int16_t n = -300; n < 300; ++n) {
      // A unit is at least one pixel in all these metrics, so no two units may share a pixel and
      // the way back must be exact.
      ASSERT_EQ(metrics.ToUnitsX(metrics.ToPixelsX(n)), n);
      // Rounding must be symmetric around 0, or controls at negative positions would be off by a
      // pixel.
      ASSERT_EQ(metrics.ToPixelsY(-n), -metrics.ToPixelsY(n));
      const UnitRect place{n, n, 50, -3};
      ZRECT rect = metrics.ToPixels(place);
      // Only the left edge moves. The right edge, the top and even the negative height must keep
      // their exact units.
      rect.left -= 7;
      const UnitRect wider = metrics.ToUnits(place, rect);
      ASSERT_EQ(std::tuple(wider.x + wider.cx, wider.y, wider.cy), std::tuple(n + 50, n, -3));
    }
  }
  // Values that don't fit are limited: positions to the range of 16 bits, and lengths to 1 through
  // 32767. This is why the width of -4 becomes 1.
  EXPECT_EQ(kPlain.ToUnits({1, 1, 5, 5}, ZRECT::FromPositionAndSize({-999999, 999999}, {-4, 999999})),
            (UnitRect{-32768, 32767, 1, 32767}));
  editor.ResizeDocument({0, 999999});
  // The plus signs turn the fields into `int`, so that both pairs have the same type.
  EXPECT_EQ(std::pair(+editor.GetHeader().width, +editor.GetHeader().height), std::pair(1, 32767));
}

TEST_F(Editing, FindsPartOfControlAtPoint) {
  // The middle handles need a side of at least 3 * 6 + 5 = 23 pixels. The first rectangle is 23
  // wide but only 20 high, so it has them just at the top and bottom. The second is 22 wide and 30
  // high, so it has them just at the left and right.
  const CTracker wide({10, 10, 33, 30}), narrow({10, 10, 32, 40});
  const std::tuple<ZPOINT, HitPart, HitPart> kCases[] = {{{3, 4}, HitPart::kNothing, HitPart::kNothing},
                                                         {{4, 4}, HitPart::kTopLeft, HitPart::kTopLeft},
                                                         {{10, 9}, HitPart::kMiddle, HitPart::kMiddle},
                                                         {{18, 4}, HitPart::kTop, HitPart::kMiddle},
                                                         {{38, 9}, HitPart::kTopRight, HitPart::kNothing},
                                                         {{33, 22}, HitPart::kMiddle, HitPart::kRight},
                                                         {{9, 27}, HitPart::kMiddle, HitPart::kLeft},
                                                         {{23, 35}, HitPart::kBottom, HitPart::kMiddle},
                                                         {{33, 30}, HitPart::kBottomRight, HitPart::kMiddle},
                                                         {{4, 45}, HitPart::kNothing, HitPart::kBottomLeft}};
  for (const auto& [point, onWide, onNarrow] : kCases)
    EXPECT_EQ(std::pair(wide.HitTest(point), narrow.HitTest(point)), std::pair(onWide, onNarrow)) << point.x;
}

TEST_F(Editing, DraggingRespectsGridAndMinimumSize) {
  // The grid starts at the client area's origin, 6,26. The rectangle used below isn't on this
  // grid, so the last case shows that a click without movement doesn't snap it. In the case
  // before, the bottom edge goes from 80 to 89 and snaps to 26 + 60 = 86, while the movement
  // across is ignored.
  const TrackingRules snapping{.grid = Grid{{6, 26}, {10, 10}}}, inverting{.canInvert = true};
  const std::tuple<HitPart, ZPOINT, TrackingRules, ZRECT> kCases[] = {
      {HitPart::kRight, {-90, 5}, {}, {50, 50, 62, 80}},
      {HitPart::kTopLeft, {90, -5}, {}, {88, 45, 100, 80}},
      {HitPart::kRight, {-53, 0}, inverting, {50, 50, 38, 80}},
      {HitPart::kMiddle, {9, -1}, snapping, {56, 46, 106, 76}},
      {HitPart::kBottom, {9, 9}, snapping, {50, 50, 100, 86}},
      {HitPart::kMiddle, {0, 0}, snapping, {50, 50, 100, 80}}};
  for (const auto& [handle, to, rules, expected] : kCases) {
    // The press is at 0,0, so the point passed to `MoveTo` is also the distance.
    DragTracker tracking({50, 50, 100, 80}, handle, {}, rules);
    tracking.MoveTo(to);
    EXPECT_EQ(tracking.GetRect(), expected);
  }
}

TEST_F(Editing, SelectsWithClicksRubberBandAndTabKey) {
  const auto click = [&](int x, int y, Modifiers keys = {}) {
    mouse.PressButton(At(x, y), keys);
    mouse.Release(At(x, y));
    return Marks(editor);
  };
  // The group box covers this point, too, and comes first in tab order, but OK is found because
  // the inside of a group box counts last.
  EXPECT_EQ(click(30, 30), "-P--");
  // The Cancel button starts at 100. The point 94 is still on its border of 6 pixels.
  EXPECT_EQ(click(94, 35, {.shift = true}), "-sP-");
  EXPECT_EQ(click(150, 80, {.control = true}), "Pss-");
  EXPECT_EQ(click(30, 30, {.control = true}), "P-s-");
  EXPECT_EQ(click(280, 20), "----");
  // The band catches all controls except OK, which ends at 80. The static text is nearest to the
  // start, 30 across and 20 down, so it becomes the primary one.
  Drag(mouse, At(290, 190), At(110, 35));
  EXPECT_EQ(Marks(editor), "s-sP");
  // The static text is the last control, so the next stop is the dialog itself.
  editor.SelectNextControl(1);
  EXPECT_TRUE(editor.IsDocumentSelected());
  editor.SelectNextControl(-1);
  editor.SelectAll();
  EXPECT_EQ(Marks(editor), "sssP");
  // None of these selections may leave an entry in the history.
  EXPECT_FALSE(editor.CanUndo());
}

TEST_F(Editing, DraggingSeveralControlsIsOneUndoStep) {
  const std::string before = Places(editor);
  // The control added last is the primary one, here OK. The status rectangle below is therefore
  // that of OK and not of Cancel.
  editor.Select(2), editor.AddToSelection(1);
  mouse.PressButton(At(30, 30));
  mouse.MoveTo(At(35, 40));
  EXPECT_EQ(mouse.GetDragFrames().size(), 2u);
  EXPECT_EQ(mouse.GetStatusRect(), (ZRECT{25, 30, 85, 60}));
  mouse.Cancel();
  // After `Cancel`, releasing the button must not apply the abandoned drag.
  mouse.Release(At(35, 40));
  EXPECT_FALSE(editor.CanUndo());
  Drag(mouse, At(30, 30), At(35, 40));
  EXPECT_EQ(Places(editor), "0,0,200,100 25,30,60,30 105,40,20,10 220,150,40,20");
  editor.Undo();
  EXPECT_EQ(Places(editor), before);

  // This is on the dialog's right handle, just outside the client area, which is 300 wide. Only
  // the width changes, although the mouse also moves down by 9. The size of the dialog isn't part
  // of the history, so there is nothing to undo.
  Drag(mouse, At(303, 90), At(323, 99));
  EXPECT_EQ(editor.GetDocumentRect().Size(), (ZSIZE{320, 200}));
  EXPECT_FALSE(editor.CanUndo());
}

TEST_F(Editing, ToolsInsertControlsWithDrawnOrDefaultSize) {
  editor = With({});
  // All drags start at 50,50. The first band is only 9 wide and the second has no height, so both
  // edit boxes get the default size. The third is drawn up and to the left and becomes 10,45,40,5.
  // The animation stays at 32 by 32 despite its larger band, and a second one is refused.
  const std::pair<Kind, ZPOINT> kDrawn[] = {
      {kEdit, {59, 90}}, {kEdit, {150, 50}}, {kEdit, {10, 45}}, {kAnimation, {150, 150}}, {kAnimation, {}}};
  for (const auto& [kind, to] : kDrawn) {
    const bool isEnabled = IsToolEnabled(editor, kind);
    mouse.tool = kind;
    EXPECT_EQ(Drag(mouse, At(50, 50), At(to.x, to.y)), isEnabled);
    // The tool is used up by one drag, even if no control could be added.
    EXPECT_FALSE(mouse.tool);
  }
  EXPECT_EQ(Places(editor), "50,50,202,13 50,50,202,13 10,45,40,5 50,50,32,32");
  // The refused drag leaves nothing selected, not even the animation added before it.
  EXPECT_EQ(Marks(editor), "----");

  editor = With({});
  for (const templates::KindInfo& info : templates::AllKinds()) {
    // An empty band stands for the default size. One template must be able to hold a control of
    // each type.
    ASSERT_TRUE(InsertControl(editor, info.kind, {}));
    const CControl& added = editor.GetControls()[editor.GetPrimaryControl().value()];
    EXPECT_EQ(added.kind, info.kind);
    EXPECT_EQ(added.item.text, info.text);
  }
}

TEST_F(Editing, InsertingWithKeyboardCoversNoOtherControl) {
  for (const CoordinateConverter& metrics : kAllMetrics) {
    TemplateEditor editor(metrics);
    editor.Load(MakeNewTemplate());
    for (const Kind kind : {kStaticText, kEdit, kList, kCheckButton, kRadioButton, kEdit, kHelp})
      ASSERT_TRUE(InsertControl(editor, kind));
    for (size_t one = 0; one < editor.GetControls().size(); ++one) {
      // The intersection with the dialog equals the control only if the control is completely
      // inside.
      EXPECT_EQ(editor.GetDocumentRect().Intersected(editor.GetControlRect(one)), editor.GetControlRect(one))
          << one;
      for (size_t other = 0; other < one; ++other)
        EXPECT_FALSE(editor.GetControlRect(one).Intersects(editor.GetControlRect(other))) << one << other;
    }
  }
}

TEST_F(Editing, InsertsControlsBeforeOkAndCancel) {
  editor = With(MakeNewTemplate().items);
  for (const Kind kind : {kStaticText, kEdit, kHelp}) ASSERT_TRUE(InsertControl(editor, kind, {}));
  // The text and the edit box go before OK and Cancel, but the help button goes after them.
  EXPECT_THAT(Ids(editor), ElementsAre(65535, 100, 1, 2, 10));
  editor.Undo(), editor.Undo();
  EXPECT_THAT(Ids(editor), ElementsAre(65535, 1, 2));
  // The order 65535, 1, 2 first becomes 1, 65535, 2 and then 1, 2, 65535. The third call gives the
  // text the number 3, which it already has by then.
  editor.ToggleTabOrderMode();
  // Make the static text the last control.
  for (const size_t position : {1, 2, 2}) editor.TabOrder(position);
  editor.ToggleTabOrderMode();
  ASSERT_TRUE(InsertControl(editor, kEdit, {}));
  // OK and Cancel are no longer at the end, so the new edit box really becomes the last control.
  EXPECT_EQ(Ids(editor).back(), 100);
}

TEST_F(Editing, KeepsIdsInTheirRanges) {
  for (const Kind kind : {kEdit, kCheckButton, kRadioButton}) {
    editor = With({});
    while (InsertControl(editor, kind, {})) continue;
    // Each new ID is the highest one plus 1, so the range is used up in order and ends with its
    // last ID.
    EXPECT_EQ(Ids(editor).back(), GetKindInfo(kind).lastId);
    // This frees the second ID of the range. As nothing is left above the highest one, the lowest
    // free ID must be found instead.
    editor.ProcessToken(CRemove{1});
    EXPECT_EQ(GetNextControlID(editor, kind), GetKindInfo(kind).firstId + 1);
  }
  EXPECT_EQ(GetNextControlID(With({Item(kEdit, {}, 7), Item(kEdit, {}, 104)}), kEdit), 105);
  while (InsertControl(editor, kStaticText, {})) continue;
  // Static texts share one ID, so only the maximum number of items in a file ends this loop.
  EXPECT_EQ(Ids(editor).size(), 255u);
}

TEST_F(Editing, ChangingTabOrderIsOneUndoStep) {
  editor.ToggleTabOrderMode();
  // The static text gets number 1 and swaps places with the group box. Cancel then gets 2 and
  // swaps with OK, which thereby already has number 3.
  for (const ZPOINT point : {At(230, 160), At(110, 35), At(30, 30)}) Drag(mouse, point, point);
  EXPECT_THAT(Ids(editor), ElementsAre(65535, 2, 1, 65535));
  // A double click starts again at 1, so OK moves to the front instead of getting number 4.
  EXPECT_FALSE(mouse.DoubleClick(At(30, 30)));
  EXPECT_EQ(Ids(editor).front(), 1);
  // Undo isn't available during the mode, although tokens have been stored.
  EXPECT_FALSE(editor.CanUndo());
  Drag(mouse, At(280, 20), At(280, 20));
  editor.Undo();
  EXPECT_EQ(Places(editor), "0,0,200,100 20,20,60,30 100,30,20,10 220,150,40,20");
}

TEST_F(Editing, EachLayoutCommandIsOneUndoStep) {
  using enum LayoutCommand;
  // The help button is never selected, so each command must leave it at 1,2,3,4.
  const std::vector items = {Item(kGroupBox, {10, 100, 30, 40}), Item(kOk, {200, 10, 60, 20}),
                             Item(kCancel, {50, 40, 20, 10}), Item(kHelp, {1, 2, 3, 4})};
  // Cancel, at 50,40 with the size 20,10, is the reference for aligning and sizing. Its right edge
  // is 70, so `kAlignRight` puts OK at 70 - 60 = 10. Centering moves the selection as a whole: it
  // spans 10 to 260 across, and 15 more makes it symmetric in a width of 300. `kSpaceAcross` moves
  // only the control in the middle: 160 pixels are free between 40 and 200, and a width of 20
  // leaves 70 on each side, so Cancel goes to 110.
  const std::pair<LayoutCommand, std::string> kCases[] = {
      {kAlignLeft, "50,100,30,40 50,10,60,20 50,40,20,10"},
      {kAlignRight, "40,100,30,40 10,10,60,20 50,40,20,10"},
      {kAlignTop, "10,40,30,40 200,40,60,20 50,40,20,10"},
      {kAlignBottom, "10,10,30,40 200,30,60,20 50,40,20,10"},
      {kCenterVertical, "10,125,30,40 200,35,60,20 50,65,20,10"},
      {kCenterHorizontal, "25,100,30,40 215,10,60,20 65,40,20,10"},
      {kArrangeRight, "10,100,30,40 232,8,60,20 272,36,20,10"},
      {kArrangeBottom, "10,100,30,40 89,174,60,20 155,184,20,10"},
      {kSameWidth, "10,100,20,40 200,10,20,20 50,40,20,10"},
      {kSameHeight, "10,100,30,10 200,10,60,10 50,40,20,10"},
      {kSameSize, "10,100,20,10 200,10,20,10 50,40,20,10"},
      {kSpaceAcross, "10,100,30,40 200,10,60,20 110,40,20,10"},
      {kSpaceDown, "10,100,30,40 200,10,60,20 50,60,20,10"}};
  for (const auto& [command, places] : kCases) {
    editor = With(items);
    EXPECT_FALSE(CanApplyLayout(editor, command));
    // The last position added becomes the primary control.
    for (const size_t position : {0, 1, 2}) editor.AddToSelection(position);
    ApplyLayout(editor, command);
    EXPECT_EQ(Places(editor), places + " 1,2,3,4") << static_cast<int>(command);
    editor.Undo();
    // Compares whole items, so a change to anything but the places would be noticed as well.
    EXPECT_EQ(editor.ToTemplateFile().items, items);
  }
}

TEST_F(Editing, ArrowKeysMoveByDialogUnits) {
  editor = With({Item(kOk, {-3, 0, 2, 9}), Item(kCancel, {5, 0, 9, 9})}, kAllMetrics[1]);
  editor.SelectAll();
  for (int times = 0; times < 3; ++times) MoveSelected(editor, {-1, 0}), ResizeSelected(editor, {-1, 0});
  // Cancel takes all three steps, from 5 to 2 and in width from 9 to 6. OK stops at -4 and at a
  // width of 1, without holding the other control back.
  EXPECT_EQ(Places(editor), "-4,0,1,9 2,0,6,9");
  // Only the last resizing is undone, so moving and resizing are separate steps.
  editor.Undo();
  EXPECT_EQ(Places(editor), "-4,0,1,9 2,0,7,9");
}

TEST_F(Editing, PastedControlsGetNewIdsOrAreRejected) {
  editor = With({Item(kHelp, {1, 2, 3, 4}, 11), Item(kEdit, {0, 0, 9, 9}, 131),
                 Item(kRadioButton, {-9, 0, 9, 9}), Item(kInsert, {0, 0, 9, 9})});
  editor.Select(0);
  // The suffix `s` keeps the zero bytes. Without it, the text would end at the first one.
  EXPECT_EQ(CopyControls(editor, "A"), "\1A\1\0\7\0\x1C\0\3\0\4\0\13\0\0\0\3PButton\0\0"s);
  editor.SelectAll();
  for (const size_t length : {254, 255, 0xFFFD, 0xFFFE}) {
    const std::string title(length, 't');
    // Returns false because the template already has a help button, but the other three controls
    // are still pasted.
    EXPECT_FALSE(PasteControls(editor, CopyControls(editor, title), title));
    // The edit box gets 100, the lowest free ID, as there is none above 131 for this type. The
    // radio button gets 301, the highest ID plus 1, and the last type keeps its fixed ID.
    EXPECT_THAT(Ids(editor), ElementsAre(11, 131, 300, 163, 100, 301, 163));
    // If the title is that of the source, the copies are shifted by 5,14, so that they don't hide
    // the originals.
    EXPECT_THAT(Places(editor), testing::EndsWith("5,14,9,9 -4,14,9,9 5,14,9,9"));
    EXPECT_EQ(Marks(editor), "----ssP");
    editor.Undo();
    editor.SelectAll();
  }
  TemplateEditor other = With({Item(kHelp, {1, 1, 1, 1})});
  EXPECT_FALSE(PasteControls(other, CopyControls(editor, "A"), "B"));
  // With a different title, the copies keep their positions. They are placed before the help
  // button in tab order.
  EXPECT_EQ(Places(other), "0,0,9,9 -9,0,9,9 0,0,9,9 1,1,1,1");
}

TEST_F(Editing, IgnoresDamagedClipboardData) {
  editor.SelectAll();
  const std::string bytes = CopyControls(editor, "title");
  for (size_t at = 0; at < bytes.size(); ++at) {
    TemplateEditor target = With({});
    // This copy is exactly as long as the data, so a memory checker can detect a read past its
    // end. The buffer of a string has at least a zero after it.
    const std::vector<char> cut(bytes.begin(), bytes.begin() + at);
    PasteControls(target, {cut.data(), at}, "");
    // Data that was cut off anywhere must not add even a part of the controls.
    ASSERT_FALSE(target.CanUndo());
    // One damaged byte may still give readable data, so the result isn't checked. The point is
    // that pasting and then arranging controls with odd coordinates must not crash.
    for (const char damage : {'\0', '\x7F', '\xFF'}) {
      std::vector<char> damaged(bytes.begin(), bytes.end());
      damaged[at] = damage;
      PasteControls(target, {damaged.data(), damaged.size()}, "title");
      ApplyLayout(target, LayoutCommand::kSpaceDown);
    }
  }
}

TEST_F(Editing, WizardPlacesChosenControls) {
  WizardChoices choices{"Find", "#E1", "help"};
  // The help text is dropped because no help button has been chosen yet.
  EXPECT_EQ(MakeNewTemplate(choices).help, "");
  for (const templates::KindInfo& info : templates::AllKinds()) choices.controls.insert(info.kind);
  EXPECT_THAT(Ids(With(MakeNewTemplate(choices).items)),
              ElementsAre(240, 65535, 100, 161, 162, 134, 197, 133, 132, 198, 10, 159, 1, 2));
  // OK ends at 216 and Cancel starts at 226, which leaves a gap of 10.
  EXPECT_EQ(Places(With(MakeNewTemplate().items)), "156,177,60,13 226,177,60,13");
}

void DoSomething(TemplateEditor& editor, MouseHandler& mouse, std::mt19937& random) {
  // `std::mt19937` gives the same numbers with every standard library, but the standard
  // distributions don't. The remainder keeps failures reproducible.
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  // `from` is never on the handles of the dialog itself, so that dragging doesn't resize the dialog.
  const ZPOINT from{below(280), below(200)}, to{below(600) - 100, below(500) - 100};
  // The numbers 9 to 11 have no case of their own, so a quarter of all steps are drags.
  switch (below(12)) {
    case 0:
      // The tool stays set until the mouse is used, so a later drag may insert a control instead
      // of moving one.
      mouse.tool = static_cast<Kind>(below(18));
      break;
    case 1:
      mouse.PressButton(from, {below(2) == 0, below(2) == 0}), mouse.Cancel();
      break;
    case 2:
      ApplyLayout(editor, static_cast<LayoutCommand>(32811 + below(10)));
      break;
    case 3:
      ApplyLayout(editor, below(2) ? LayoutCommand::kSpaceAcross : LayoutCommand::kSameSize);
      break;
    case 4:
      (below(2) ? MoveSelected : ResizeSelected)(editor, {below(3) - 1, below(3) - 1});
      break;
    case 5:
      PasteControls(editor, CopyControls(editor, "A"), "A");
      break;
    case 6:
      below(3) ? editor.SelectAll() : editor.Delete();
      break;
    case 7:
      // The cast gives both branches the type `void`, as the operator requires.
      below(2) ? editor.ToggleTabOrderMode() : void(mouse.grid.snaps ^= true);
      break;
    case 8:
      if (const auto primary = editor.GetPrimaryControl())
        editor.ProcessToken(CProperty{*primary, 2, "changed"});
      // `CanUndo` is false in tab order mode, so the open step isn't undone halfway.
      if (editor.CanUndo() && below(2)) editor.Undo();
      break;
    default:
      Drag(mouse, from, to);
  }
}

TEST_F(Editing, UndoRestoresFileAfterRandomCommands) {
  for (unsigned seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // One number in 20 can be any 16-bit value, to reach the limits of the coordinates. The others
    // are from -20 to 179.
    const auto number = [&] { return static_cast<int16_t>(random() % 20 ? random() % 200 - 20 : random()); };
    QueryTemplateFile file{{.firstVersion = 3}, {}, "query", "help"};
    for (size_t count = random() % 30; count > 0; --count)
      file.items.push_back(Item(static_cast<Kind>(random() % 18), {number(), number(), number(), number()}));
    // Assigns to the fixture's editor, so that `mouse` works on the new contents.
    editor = TemplateEditor(kAllMetrics[seed % std::size(kAllMetrics)]);
    editor.Load(file);
    for (int step = 0; step < 150; ++step) {
      DoSomething(editor, mouse, random);
      // There must be exactly one primary control if anything is selected, and none otherwise. The
      // comparison treats `true` as 1.
      ASSERT_EQ(std::ranges::count(Marks(editor), 'P'), !editor.GetSelectedControls().empty());
    }
    // The mode must end first. While it is active, `CanUndo` returns false and the next loop would
    // undo nothing.
    if (editor.IsSettingTabOrder()) editor.ToggleTabOrderMode();
    while (editor.CanUndo()) editor.Undo();
    // Compares the written files, so every stored field counts. This works only because no step
    // changes the dialog itself, which undo couldn't restore.
    ASSERT_EQ(WriteTemplate(editor.ToTemplateFile()), WriteTemplate(file));
  }
}

}  // namespace
}  // namespace template_editor
