/*
 * Lets the user change the lines on chosen sides of a border, and the shading behind it. The
 * preview holds the selection of sides, and the other line controls read and write just those
 * sides. A control's event goes through ReadCustomControl into edit_, after which ShowSides brings
 * the other controls into line but leaves alone the one in use. Values are optional where the
 * selected sides may have no common one, and the controls then show none.
 */
#include "reader/editing/pages/border_page.h"

#include "reader/editing/borders/border_preview.h"
#include "reader/editing/formats/measures.h"
#include "reader/editing/pages/pages.enu.h"
#include "reader/editing/samples/color_list.h"
#include "reader/editing/samples/swatches.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kPreview = 231, kFirstPreset = 159, kLineGroup = 300, kNone = 218, kUnchanged = 219;
constexpr int kWidth = 100, kWidthList = 186, kSpace = 101, kLineColor = 175, kShadingColor = 176;
// Lengths are in twips, 1440 to the inch, so the longest listed width of 120 is 6 points.
constexpr int32_t kMaxLineWidth = 1440, kTwipsPerPixel = 15, kMaxListedWidth = 120;

// A free function that works on its own copy, because the base class needs the finished block
// before this class has any members.
tagBORDERDLG PrepareBlock(tagBORDERDLG block) {
  block.format = ResetAbsentLineColors(block.format);
  return block;
}

Picture GetLinePicture(int32_t width, ZCOLOR color) {
  constexpr int32_t kSide = 16;
  // A width of 45 gives 3 pixels from 6 to 9, about the middle of 16. The widest in the list, 120,
  // gives 8 pixels from 4 to 12, and 0 gives an empty line.
  const int32_t pixels = width / kTwipsPerPixel, top = (kSide - pixels) / 2;
  return SvgPicture(
      SvgRect({0, 1, kSide, kSide - 1}, kWhite) + SvgRect({2, top, kSide - 2, top + pixels}, color), kSide);
}

}  // namespace

CBorderDlg::CBorderDlg(const tagBORDERDLG& block, BorderKind kind)
    : FormatPage(10006, PrepareBlock(block)), kind_(kind) {
  BorderCtrl_Initialize();
}

void CBorderDlg::Rebase(const tagFULLBORDER& border) {
  // Gets the same treatment as the block in the constructor, so that the two can be compared.
  edit_.Rebase(ResetAbsentLineColors(border));
  // Before the page has a window there is nothing to refresh; ShowCustomControls will show the new
  // values.
  if (Window()) RefreshAfterApply();
}

void CBorderDlg::ShowCustomControls() {
  for (int index = 0; index < kPresetCount; ++index) {
    const BorderPreset preset = GetBorderPreset(kind_, index);
    Dlg_SetPicture(Window(), kFirstPreset + index, MakeBorderPicture(preset.border, kind_));
    AddTool(kFirstPreset + index, String(preset.textId));
  }
  const auto stepper = [](int32_t twips, int direction) {
    return StepLengthFinely(twips, direction, kMaxLineWidth);
  };
  for (const int field : {kWidth, kSpace})
    Length_Setup(Window(), field, {.unit = unit_, .min = 0, .max = kMaxLineWidth, .stepper = stepper});
  Dlg_Show(Window(), kSpace, kind_ == BorderKind::kParagraph);
  // Each row carries its width as data, from 0 to 120 in steps of 15. Later code goes by this data
  // and not by the text, which depends on the locale.
  for (int32_t width = 0; width <= kMaxListedWidth; width += kTwipsPerPixel)
    List_Add(Window(), kWidthList, width ? TwipsToLocalString(width, kUnitPoint) : String(msg::kNoLine),
             width);

  ColorList_Initialize(Item(kLineColor), ColorUse::kForeground);
  ColorList_Initialize(Item(kShadingColor), ColorUse::kBackground);
  for (const int list : {kLineColor, kShadingColor})
    ColorList_AddSpecialColor(Item(list), SpecialColor::kAutomatic);
  ColorList_AddSpecialColor(Item(kShadingColor), SpecialColor::kNone);
  BorderCtrl_SetSelection(Item(kPreview), GetSides(kind_));
  // The focus must not be on the first preset. Otherwise, Enter would remove all lines.
  Dlg_Focus(Window(), kPreview);
  // Must come last, because it reads the selection and fills the lists that are set up above.
  RefreshAfterApply();
}

void CBorderDlg::RefreshAfterApply() {
  ShowSample();  // first, because this sets which sides the preview has
  ShowSides();
  ShowShading();
}

void CBorderDlg::ShowSample() {
  BorderCtrl_SetBorder(Item(kPreview), Current(), kind_);
}

uint32_t CBorderDlg::Selection() const {
  return BorderCtrl_GetSelection(Item(kPreview));
}

void CBorderDlg::ShowSides(int exceptId) {
  const std::optional<int32_t> width = Sides().Width();
  Dlg_Enable(Window(), kLineGroup, Selection() != 0);
  Dlg_Enable(Window(), kUnchanged, edit_.CanBeUnspecified(LineMembers(Selection())));
  // An empty width is not equal to 0, so sides without a common width check neither button.
  Dlg_SetCheckedRadio(Window(), kNone, kUnchanged,
                      Sides().HasUnchanged() ? kUnchanged
                      : width == 0           ? kNone
                                             : 0);
  // Writing to the field in use would change the text under the user's hands.
  if (exceptId != kWidth) Length_Set(Window(), kWidth, width);
  if (exceptId != kSpace) Length_Set(Window(), kSpace, Sides().Space());
  if (exceptId != kLineColor) ShowLineColor();

  // Select the current width in the list. A width that was entered in inches can differ by one twip from the
  // width in the list.
  int listed = kNoItem;
  const ZCOLOR color = GetTavColor(Sides().Color().value_or(TAVCOLOR_SPECIAL), ColorUse::kForeground);
  for (int item = 0; item < List_Count(Window(), kWidthList); ++item) {
    const auto listedWidth = static_cast<int32_t>(List_Data(Window(), kWidthList, item));
    // Rows are 15 apart, so at most one can match: 44 to 46 select the row for 45, while 50
    // selects none.
    if (width && std::abs(*width - listedWidth) <= 1) listed = item;
    // Drawn again on each call, because the colour of the selected sides may have changed.
    List_SetPicture(Window(), kWidthList, item, GetLinePicture(listedWidth, color));
  }
  if (exceptId != kWidthList) List_Select(Window(), kWidthList, listed);
}

void CBorderDlg::ShowLineColor() {
  using enum SpecialColor;
  const ZWND list = Item(kLineColor);
  // Within this function, kNone and kUnchanged are special colours and not the buttons of the same
  // names. All three describe a state, so the one from the last call must go before another is
  // selected.
  for (const SpecialColor special : {kNone, kMixed, kUnchanged}) ColorList_RemoveSpecialColor(list, special);
  const SelectedSides sides = Sides();
  // Asked first, because a line of width 0 may still have a colour, which would mean nothing to
  // the user.
  if (Selection() == 0 || sides.Width() == 0) return ColorList_SelectSpecialColor(list, kNone);
  if (const std::optional<uint32_t> color = sides.Color()) return ColorList_SelectColor(list, *color);
  ColorList_SelectSpecialColor(list, sides.AreAllUnchanged() ? kUnchanged : kMixed);
}

void CBorderDlg::ShowShading() {
  const ZWND list = Item(kShadingColor);
  // The shade may be read only once it is known to have a value. Pattern 0 then means no shading,
  // whatever its colour is.
  if (!edit_.HasValues(kShading)) return ColorList_SelectSpecialColor(list, SpecialColor::kUnchanged);
  if (Current().shade.pattern == 0) return ColorList_SelectSpecialColor(list, SpecialColor::kNone);
  ColorList_SelectColor(list, Current().shade.color);
}

// Returns false for an event that it does not handle, and then shows nothing anew.
bool CBorderDlg::ReadCustomControl(int id, int code) {
  const bool isPreset = id >= kFirstPreset && id < kFirstPreset + kPresetCount;
  if (code == kClicked && (isPreset || id == kNone || id == kUnchanged)) {
    HandleButton(id);
  } else if (code == kSelectionChanged) {
    HandleListSelection(id);
  } else if (code == kChanged && id == kWidth) {
    Sides().SetWidth(Length_GetInRange(Window(), id));
  } else if (code == kChanged && id == kSpace) {
    Sides().SetSpace(Length_GetInRange(Window(), id));
  } else {
    return false;
  }
  ShowSides(id);
  return true;
}

void CBorderDlg::HandleButton(int id) {
  if (id == kUnchanged) {
    edit_.Revert(LineMembers(Selection()));
  } else if (id == kNone) {
    Sides().SetWidth(0);
    Sides().SetSpace(0);
  } else {
    const tagFULLBORDER preset = GetBorderPreset(kind_, id - kFirstPreset).border;
    // Copies only what the preset's mask names; the rest of the border stays as it is.
    CopyMembers(preset, preset.mask, &edit_.Modify(preset.mask));
    // A preset concerns the whole border, so all sides are selected again, and ShowSides then
    // reads this new selection.
    BorderCtrl_SetSelection(Item(kPreview), GetSides(kind_));
    // ReadCustomControl refreshes only the sides afterwards, so shading is brought up to date
    // here.
    ShowShading();
  }
}

void CBorderDlg::HandleListSelection(int id) {
  if (id == kWidthList) {
    if (const std::optional<intptr_t> width = List_SelectedData(Window(), id))
      Sides().SetWidth(static_cast<int32_t>(*width));
    return;
  }
  const std::optional<ColorEntry> entry = ColorList_GetCurrentColor(Item(id));
  if (!entry) return;
  // Automatic counts as a colour. The remaining special entries carry none, so for lines they
  // become an empty value.
  const bool isColor =
      entry->special == SpecialColor::kOrdinary || entry->special == SpecialColor::kAutomatic;
  if (id == kLineColor) {
    Sides().SetColor(isColor ? std::optional(entry->color) : std::nullopt);
  } else if (entry->special == SpecialColor::kUnchanged) {
    edit_.Revert(kShading);
  } else {
    // An empty shade has pattern 0, which ShowShading reads back as no shading.
    edit_.Modify(kShading).shade = isColor ? tagTAVSHADE{1, entry->color} : tagTAVSHADE{};
  }
}

}  // namespace reader
