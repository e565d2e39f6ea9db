/*
 * Shows what an object in an infobase is, and lets the user set the size at which it is displayed.
 * The properties page is filled once, when it opens. The size page writes valid input to edit_,
 * and ShowSize then brings the other fields into line with it. ReadCustomControl passes on the ID
 * of the control in use, so that a field isn't overwritten while the user types in it.
 */
#include "reader/editing/pages/object_pages.h"

#include "common/ascii.h"
#include "controls/object.h"
#include "platform/desk/desktop.h"
#include "reader/editing/pages/pages.enu.h"
#include "uikit/base/obj.h"
#include "uikit/dialog/window_tools.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kName = 132, kFile = 100, kHandler = 101, kBytes = 133, kThumbnail = 229, kIcon = 134;
// These IDs belong to the size page, so they can repeat numbers of the properties page, as 100,
// 101, 132 and 133 do.
constexpr int kWidth = 100, kHeight = 101, kScale = 102, kProportions = 197, kReset = 159;
constexpr int kNaturalWidth = 132, kNaturalHeight = 133;
constexpr uint32_t kBothSides = PictureSize::kWidth | PictureSize::kHeight;
constexpr int32_t kOnePercent = -100;  // length fields represent percentages as negative numbers

}  // namespace

void CObjPropertiesDlg::OnInitDialog() {
  char className[TAV_NAME_SIZE] = "", name[TAV_NAME_SIZE] = "";
  Tav_GetObjectClassA(infobase_, &object_, className);
  const bool isEmbedded = common::ToAsciiLower(className).starts_with("ole");
  Dlg_Show(Window(), kThumbnail, !isEmbedded);
  Dlg_Show(Window(), kIcon, isEmbedded);
  if (isEmbedded) {
    for (const int id : {kName, kHandler}) Dlg_SetText(Window(), id, String(msg::kEmbeddedObject));
  } else {
    const WaitCursor wait;
    Object_SetFitWindow(Item(kThumbnail), true);
    Object_SetInfobase(Item(kThumbnail), infobase_, &object_);
    Dlg_SetText(Window(), kName,
                Tav_GetObjectNameA(infobase_, &object_, name) == TAV_OK ? name : String(msg::kNotAvailable));
    Dlg_SetText(Window(), kHandler, GetProperty(kHandlerProperty));
  }
  Dlg_SetText(Window(), kFile, GetProperty(kOriginalFileProperty));
  Dlg_SetText(Window(), kBytes, GetSizeText());
  CZRPage::OnInitDialog();
}

std::string CObjPropertiesDlg::GetProperty(const char* name) const {
  constexpr uint32_t kOfObject = 1, kMaxLengthShown = 4096;
  // The buffer is zeroed and one byte longer than the length passed below, so a value of the full
  // 4096 bytes still ends with a null.
  char value[kMaxLengthShown + 1] = "";
  const int32_t code =
      Tav_ReadPropertyA(infobase_, &object_, kOfObject, name, value, kMaxLengthShown, nullptr);
  return code == TAV_OK ? value : String(msg::kNotAvailable);
}

std::string CObjPropertiesDlg::GetSizeText() const {
  tagTAVOBJECT* object = nullptr;
  if (Tav_OpenObject(infobase_, &object_, TAVOBJECT_DIRECT, &object) != TAV_OK)
    return String(msg::kNotAvailable);
  uint32_t size = 0;
  const bool isKnown = Tav_GetObjectSize(object, &size) == TAV_OK;
  Tav_CloseObject(object);
  return isKnown ? common::FormatPrintf(String(msg::kObjectBytes), {GetIntegerFormat(size)})
                 : String(msg::kNotAvailable);
}

void CObjSizeDlg::ShowCustomControls() {
  constexpr int32_t kMaxLength = PictureScale::kMaxSide;
  const auto stepper = [](int32_t twips, int direction) {
    return StepLengthFinely(twips, direction, kMaxLength);
  };
  for (const int field : {kWidth, kHeight})
    Length_Setup(Window(), field, {.unit = unit_, .min = 0, .max = kMaxLength, .stepper = stepper});
  Length_Setup(Window(), kScale,
               {.unit = kUnitPercent, .stepper = std::bind_front(&CObjSizeDlg::StepScale, this)});
  Dlg_SetText(Window(), kNaturalWidth, TwipsToLocalString(scale_.NaturalSize().width, unit_));
  Dlg_SetText(Window(), kNaturalHeight, TwipsToLocalString(scale_.NaturalSize().height, unit_));
  Dlg_SetChecked(Window(), kProportions, scale_.IsProportional(Size()));
  ShowSize();
}

void CObjSizeDlg::ShowSize(int exceptId) {
  const ZSIZE shown = scale_.GetShownSize(Size());
  if (exceptId != kWidth) Length_Set(Window(), kWidth, shown.width);
  if (exceptId != kHeight) Length_Set(Window(), kHeight, shown.height);
  // While the user types a percentage, its field must keep its text. In other cases the field gets
  // a value such as -5000 for 50 %, or none if the sides aren't proportional, since no single
  // percentage describes them.
  if (exceptId == kScale) return;
  Length_Set(
      Window(), kScale,
      scale_.IsProportional(shown) ? std::optional(scale_.GetPercent(shown) * kOnePercent) : std::nullopt);
}

// Negative values are percentages: -5000 with direction 1 gives 50 + 1 = 51, and so -5100. Any
// other value holds no percentage, so the current size supplies it and the step isn't added. The
// result is at least 1 %, even if the maximum is lower.
int32_t CObjSizeDlg::StepScale(int32_t value, int direction) const {
  const int32_t percent = value < 0 ? value / kOnePercent + direction : scale_.GetPercent(Size());
  return std::max(1, std::min(percent, scale_.GetMaxPercent())) * kOnePercent;
}

void CObjSizeDlg::ChangeSize(ZSIZE size) {
  edit_.Modify(kBothSides) = {kBothSides, size.width, size.height};
}

void CObjSizeDlg::ReadSide(int field) {
  const std::optional<int32_t> side = Length_GetInRange(Window(), field);
  // Without fixed proportions, one side changes alone. With them the other side follows, and a
  // field without a usable value reverts both sides, since they change together.
  if (!Dlg_IsChecked(Window(), kProportions)) {
    if (field == kWidth) SetValue(PictureSize::kWidth, &PictureSize::width, side);
    if (field == kHeight) SetValue(PictureSize::kHeight, &PictureSize::height, side);
  } else if (side) {
    ChangeSize(field == kWidth ? scale_.SizeForWidth(*side) : scale_.SizeForHeight(*side));
  } else {
    edit_.Revert(kBothSides);
  }
}

bool CObjSizeDlg::ReadCustomControl(int id, int code) {
  if (code == kChanged && id == kScale) {
    // Dividing by -100 turns -5000 into 50. An empty field gives 0 and a plain length gives 0 or
    // less, and both revert the size.
    const int32_t percent = Length_Get(Window(), id).value_or(0) / kOnePercent;
    percent > 0 ? ChangeSize(scale_.SizeAtPercent(percent)) : edit_.Revert(kBothSides);
    Dlg_SetChecked(Window(), kProportions, scale_.IsProportional(Size()));
  } else if (code == kChanged && (id == kWidth || id == kHeight)) {
    ReadSide(id);
  } else if (code == kClicked && id == kReset) {
    if (scale_.GetShownSize(Size()) != scale_.NaturalSize()) ChangeSize(scale_.SizeAtPercent(100));
  } else {
    return false;
  }
  // The ID of the reset button matches none of the fields, so after a reset all three are
  // refreshed.
  ShowSize(id);
  return true;
}

}  // namespace reader
