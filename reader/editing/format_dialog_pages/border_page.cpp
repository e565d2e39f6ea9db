/*
 * Lets the user edit the lines, the spacing and the shading of a border. The preview control holds
 * the selected sides: the line settings are read from these sides and written to them, while the
 * shading belongs to the border as a whole. `ReadCustomControl` passes a notification to the
 * matching handler, which changes the format, and then has the side settings displayed again.
 * `RefreshAfterApply` displays everything from the current format, both when the page opens and
 * when the original border is replaced.
 */
#include "reader/editing/format_dialog_pages/border_page.h"

#include "reader/editing/borders/border_preview.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_preview/color_drop_down_list.h"
#include "reader/editing/format_preview/color_swatches.h"
#include "reader/editing/formats/spin_box_steps.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kPreview = 231, kFirstPreset = 159, kLineGroup = 300, kNone = 218, kUnchanged = 219;
constexpr int kWidth = 100, kWidthList = 186, kSpace = 101, kLineColor = 175, kShadingColor = 176;
constexpr int32_t kMaxLineWidth = 1440, kTwipsPerPixel = 15, kMaxListedWidth = 120;

// `UpdateOriginalBorder` resets the colors in the same way, so that a color nobody can see doesn't
// count as a difference between two borders.
tagBORDERDLG PrepareBlock(tagBORDERDLG block) {
  block.format = ResetColorsOfInvisibleLines(block.format);
  return block;
}

// Draws the line centered in a square of 16 pixels. A width of 120 twips gives 8 pixels, from 4 to
// 12; 15 twips give one pixel, from 7 to 8.
Picture GetLinePicture(int32_t width, ZCOLOR color) {
  constexpr int32_t kSide = 16;
  const int32_t pixels = width / kTwipsPerPixel, top = (kSide - pixels) / 2;
  return MakeSvgPicture(
      MakeSvgRect({0, 1, kSide, kSide - 1}, kWhite) + MakeSvgRect({2, top, kSide - 2, top + pixels}, color),
      kSide);
}

}  // namespace

CBorderDlg::CBorderDlg(const tagBORDERDLG& block, BorderKind kind)
    : FormatPageBase(10006, PrepareBlock(block)), kind_(kind) {
  BorderCtrl_Initialize();
}

void CBorderDlg::UpdateOriginalBorder(const tagFULLBORDER& storedBorder) {
  edit_.UpdateOriginalFormat(ResetColorsOfInvisibleLines(storedBorder));
  // Without a window there are no controls to refresh. `ShowCustomControls` displays the new
  // values later.
  if (Window()) RefreshAfterApply();
}

void CBorderDlg::ShowCustomControls() {
  for (int index = 0; index < kPresetCount; ++index) {
    const BorderPreset preset = GetBorderPreset(kind_, index);
    Dlg_SetPicture(Window(), kFirstPreset + index, MakeBorderPicture(preset.border, kind_));
    AddTool(kFirstPreset + index, GetString(preset.textId));
  }
  const auto stepper = [](int32_t twips, int direction) {
    return StepLengthBy5Twips(twips, direction, kMaxLineWidth);
  };
  for (const int field : {kWidth, kSpace})
    Length_SetupField(Window(), field, {.unit = unit_, .min = 0, .max = kMaxLineWidth, .stepper = stepper});
  Dlg_Show(Window(), kSpace, kind_ == BorderKind::kParagraph);
  // Adds nine widths, from 0 to 120 twips in steps of 15. The item data holds the width in twips,
  // so the displayed text never has to be parsed.
  for (int32_t width = 0; width <= kMaxListedWidth; width += kTwipsPerPixel)
    List_Add(Window(), kWidthList, width ? TwipsToLocalString(width, kUnitPoint) : GetString(msg::kNoLine),
             width);

  ColorList_Initialize(GetControl(kLineColor), ColorUse::kForeground);
  ColorList_Initialize(GetControl(kShadingColor), ColorUse::kBackground);
  for (const int list : {kLineColor, kShadingColor})
    ColorList_AddSpecialColor(GetControl(list), SpecialColor::kAutomatic);
  ColorList_AddSpecialColor(GetControl(kShadingColor), SpecialColor::kNone);
  // All sides start out selected. This must precede `RefreshAfterApply`, because the side settings
  // are read from the selection.
  BorderCtrl_SetSelection(GetControl(kPreview), GetSides(kind_));
  // The focus must not be on the first preset. Otherwise, Enter would remove all border lines.
  Dlg_FocusControl(Window(), kPreview);
  RefreshAfterApply();
}

void CBorderDlg::RefreshAfterApply() {
  ShowSample();  // first, because this determines which sides the preview has
  ShowSideSettings();
  ShowShading();
}

void CBorderDlg::ShowSample() {
  BorderCtrl_SetBorder(GetControl(kPreview), Current(), kind_);
}

uint32_t CBorderDlg::GetSelectedSideMask() const {
  return BorderCtrl_GetSelection(GetControl(kPreview));
}

// `skippedControlId` is the control that the user is just changing. Writing to it would disturb
// the input, for example by reformatting a half-typed number.
void CBorderDlg::ShowSideSettings(int skippedControlId) {
  // Has no value if the selected sides differ in width. Then `width == 0` is false, and no item of
  // the width list is selected.
  const std::optional<int32_t> width = GetSelectedSides().GetCommonWidth();
  Dlg_Enable(Window(), kLineGroup, GetSelectedSideMask() != 0);
  Dlg_Enable(Window(), kUnchanged, edit_.CanBeUnspecified(GetLineMask(GetSelectedSideMask())));
  // Unspecified sides are tested first. The 0 is not the ID of either button, so neither is
  // checked if the sides have a visible line.
  Dlg_SetCheckedRadio(Window(), kNone, kUnchanged,
                      GetSelectedSides().HasUnspecifiedSides() ? kUnchanged
                      : width == 0                             ? kNone
                                                               : 0);
  if (skippedControlId != kWidth) Length_SetValue(Window(), kWidth, width);
  if (skippedControlId != kSpace) Length_SetValue(Window(), kSpace, GetSelectedSides().GetCommonSpace());
  if (skippedControlId != kLineColor) ShowLineColor();

  // Select the current width in the list. A width that was entered in inches can differ by one twip from the
  // width in the list.
  int listed = kNoItem;
  const ZCOLOR color =
      GetTavColor(GetSelectedSides().GetCommonColor().value_or(TAVCOLOR_SPECIAL), ColorUse::kForeground);
  // The pictures show the line color, so they are redrawn even if the list's selection is left
  // alone. The widths are 15 twips apart, so a tolerance of one twip can match only one item: 29
  // and 31 both select 30.
  for (int item = 0; item < List_Count(Window(), kWidthList); ++item) {
    const auto listedWidth = static_cast<int32_t>(List_Data(Window(), kWidthList, item));
    if (width && std::abs(*width - listedWidth) <= 1) listed = item;
    List_SetPicture(Window(), kWidthList, item, GetLinePicture(listedWidth, color));
  }
  if (skippedControlId != kWidthList) List_Select(Window(), kWidthList, listed);
}

void CBorderDlg::ShowLineColor() {
  using enum SpecialColor;
  // In this method, `kNone` and `kUnchanged` are special colors, because `using enum` hides the
  // control IDs of the same names. The three entries are removed first, so that the list only
  // contains the one that describes the current state.
  const ZWND list = GetControl(kLineColor);
  for (const SpecialColor special : {kNone, kMixed, kUnchanged}) ColorList_RemoveSpecialColor(list, special);
  const SelectedSides sides = GetSelectedSides();
  if (GetSelectedSideMask() == 0 || sides.GetCommonWidth() == 0)
    return ColorList_SelectSpecialColor(list, kNone);
  if (const std::optional<uint32_t> color = sides.GetCommonColor())
    return ColorList_SelectColor(list, *color);
  // No common color can mean two things: none of the sides has a specified value, or the sides
  // differ.
  ColorList_SelectSpecialColor(list, sides.AreAllSidesUnspecified() ? kUnchanged : kMixed);
}

void CBorderDlg::ShowShading() {
  const ZWND list = GetControl(kShadingColor);
  // This test must come first, because the shade in the current format says nothing as long as it
  // is unspecified.
  if (!edit_.HasValues(kShading)) return ColorList_SelectSpecialColor(list, SpecialColor::kUnchanged);
  if (Current().shade.pattern == 0) return ColorList_SelectSpecialColor(list, SpecialColor::kNone);
  ColorList_SelectColor(list, Current().shade.color);
}

bool CBorderDlg::ReadCustomControl(int id, int code) {
  const bool isPreset = id >= kFirstPreset && id < kFirstPreset + kPresetCount;
  if (code == kClicked && (isPreset || id == kNone || id == kUnchanged)) {
    HandleButton(id);
  } else if (code == kSelectionChanged) {
    HandleListSelection(id);
  } else if (code == kChanged && id == kWidth) {
    GetSelectedSides().SetWidth(Length_GetValueInRange(Window(), id));
  } else if (code == kChanged && id == kSpace) {
    GetSelectedSides().SetSpace(Length_GetValueInRange(Window(), id));
  } else {
    return false;
  }
  // A change can affect other controls too: choosing a width from the list also changes the width
  // field, and a width of 0 changes the color list.
  ShowSideSettings(id);
  return true;
}

void CBorderDlg::HandleButton(int buttonId) {
  // Only reverts the lines of the selected sides. The other sides and the shading keep their
  // edits.
  if (buttonId == kUnchanged) {
    edit_.RevertMembers(GetLineMask(GetSelectedSideMask()));
  } else if (buttonId == kNone) {
    GetSelectedSides().SetWidth(0);
    GetSelectedSides().SetSpace(0);
  } else {
    // The presets have consecutive control IDs, so 160 stands for index 1. A preset ignores the
    // selected sides and replaces the members in its mask, and then all sides are selected. The
    // shading is displayed here because `ShowSideSettings` doesn't cover it.
    const tagFULLBORDER preset = GetBorderPreset(kind_, buttonId - kFirstPreset).border;
    CopyMembers(preset, preset.mask, &edit_.ModifyMembers(preset.mask));
    BorderCtrl_SetSelection(GetControl(kPreview), GetSides(kind_));
    ShowShading();
  }
}

void CBorderDlg::HandleListSelection(int listId) {
  if (listId == kWidthList) {
    if (const std::optional<intptr_t> width = List_SelectedData(Window(), listId))
      GetSelectedSides().SetWidth(static_cast<int32_t>(*width));
    return;
  }
  const std::optional<ColorEntry> entry = ColorList_GetCurrentColor(GetControl(listId));
  if (!entry) return;
  // The other special entries, such as "none" and "mixed", don't stand for a color, so their
  // `color` must not be used.
  const bool isColor =
      entry->special == SpecialColor::kOrdinary || entry->special == SpecialColor::kAutomatic;
  if (listId == kLineColor) {
    GetSelectedSides().SetColor(isColor ? std::optional(entry->color) : std::nullopt);
  } else if (entry->special == SpecialColor::kUnchanged) {
    edit_.RevertMembers(kShading);
  } else {
    // A color is stored with pattern 1. Otherwise the shade is empty, which `ShowShading`
    // recognizes by pattern 0 and displays as "none".
    edit_.ModifyMembers(kShading).shade = isColor ? tagTAVSHADE{1, entry->color} : tagTAVSHADE{};
  }
}

}  // namespace reader
