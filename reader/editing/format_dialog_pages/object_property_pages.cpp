/*
 * Contains two independent pages for one object. The first page fills its controls once, when the
 * dialog opens, with what the infobase reports about the object. The second page edits a width and
 * a height and derives the scale from them. Input in its fields passes through ReadCustomControl,
 * which stores a new size in edit_ or reverts it. Then ShowPictureSize rewrites the other fields
 * from the size that edit_ holds now.
 */
#include "reader/editing/format_dialog_pages/object_property_pages.h"

#include "common/ascii_case.h"
#include "controls/picture_and_object_pane.h"
#include "platform/desk/desktop.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/formats/spin_box_steps.h"
#include "uikit/base/obj.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

// The two pages are separate dialogs that reuse the same IDs: kFile and kWidth are both 100, and
// kName and kNaturalWidth are both 132. Use a constant only with the window of its own page.
constexpr int kName = 132, kFile = 100, kHandler = 101, kBytes = 133, kThumbnail = 229, kIcon = 134;
constexpr int kWidth = 100, kHeight = 101, kScale = 102, kProportions = 197, kReset = 159;
constexpr int kNaturalWidth = 132, kNaturalHeight = 133;
constexpr uint32_t kBothSides = PictureSize::kWidth | PictureSize::kHeight;
constexpr int32_t kOnePercent = -100;  // length fields represent percentages as negative numbers, in
                                       // hundredths of a percent

}  // namespace

void CObjPropertiesDlg::OnInitDialog() {
  char className[TAV_NAME_SIZE] = "", name[TAV_NAME_SIZE] = "";
  Tav_GetObjectClassA(infobase_, &object_, className);
  // The comparison ignores case and checks just the beginning, so a class such as "OLE2Link"
  // counts as embedded, too.
  const bool isEmbedded = common::ToAsciiLower(className).starts_with("ole");
  Dlg_Show(Window(), kThumbnail, !isEmbedded);
  Dlg_Show(Window(), kIcon, isEmbedded);
  if (isEmbedded) {
    for (const int id : {kName, kHandler}) Dlg_SetText(Window(), id, GetString(msg::kEmbeddedObject));
  } else {
    const WaitCursor wait;
    Object_SetFitWindow(GetControl(kThumbnail), true);
    Object_SetInfobase(GetControl(kThumbnail), infobase_, &object_);
    Dlg_SetText(
        Window(), kName,
        Tav_GetObjectNameA(infobase_, &object_, name) == TAV_OK ? name : GetString(msg::kNotAvailable));
    Dlg_SetText(Window(), kHandler, GetProperty(kHandlerProperty));
  }
  Dlg_SetText(Window(), kFile, GetProperty(kOriginalFileProperty));
  Dlg_SetText(Window(), kBytes, GetSizeText());
  CZRPage::OnInitDialog();
}

std::string CObjPropertiesDlg::GetProperty(const char* name) const {
  constexpr uint32_t kOfObject = 1, kMaxLengthShown = 4096;
  // The extra byte keeps the text terminated even if the value fills all 4096 bytes that the call
  // may write.
  char value[kMaxLengthShown + 1] = "";
  const int32_t code =
      Tav_ReadPropertyA(infobase_, &object_, kOfObject, name, value, kMaxLengthShown, nullptr);
  return code == TAV_OK ? value : GetString(msg::kNotAvailable);
}

std::string CObjPropertiesDlg::GetSizeText() const {
  tagTAVOBJECT* object = nullptr;
  if (Tav_OpenObject(infobase_, &object_, TAVOBJECT_DIRECT, &object) != TAV_OK)
    return GetString(msg::kNotAvailable);
  uint32_t size = 0;
  const bool isKnown = Tav_GetObjectSize(object, &size) == TAV_OK;
  // The object is closed before the result is checked, so a failure to get the size doesn't leave
  // it open.
  Tav_CloseObject(object);
  return isKnown ? common::FormatPrintf(GetString(msg::kObjectBytes), {GetIntegerFormat(size)})
                 : GetString(msg::kNotAvailable);
}

void CObjSizeDlg::ShowCustomControls() {
  constexpr int32_t kMaxLength = PictureScale::kMaxSide;
  const auto stepper = [](int32_t twips, int direction) {
    return StepLengthBy5Twips(twips, direction, kMaxLength);
  };
  // These fields aren't in a LengthControl table, because the base class would store just one
  // member per field. Here, a change to one side can also change the other side and the scale.
  for (const int field : {kWidth, kHeight})
    Length_SetupField(Window(), field, {.unit = unit_, .min = 0, .max = kMaxLength, .stepper = stepper});
  Length_SetupField(Window(), kScale,
                    {.unit = kUnitPercent, .stepper = std::bind_front(&CObjSizeDlg::StepScale, this)});
  Dlg_SetText(Window(), kNaturalWidth, TwipsToLocalString(scale_.GetNaturalSize().width, unit_));
  Dlg_SetText(Window(), kNaturalHeight, TwipsToLocalString(scale_.GetNaturalSize().height, unit_));
  Dlg_SetChecked(Window(), kProportions, scale_.HasNaturalProportions(Size()));
  ShowPictureSize();
}

// Skips the field in which the user is typing, because new text would disturb the input. The
// default of 0 matches no field, so all three are updated.
void CObjSizeDlg::ShowPictureSize(int skippedFieldId) {
  const ZSIZE shown = scale_.GetDisplayedSize(Size());
  if (skippedFieldId != kWidth) Length_SetValue(Window(), kWidth, shown.width);
  if (skippedFieldId != kHeight) Length_SetValue(Window(), kHeight, shown.height);
  if (skippedFieldId == kScale) return;
  // If the picture is distorted, no single percentage describes it, and the field remains empty.
  Length_SetValue(Window(), kScale,
                  scale_.HasNaturalProportions(shown)
                      ? std::optional(scale_.GetWidthPercent(shown) * kOnePercent)
                      : std::nullopt);
}

// A negative value is a percentage: for -5000 and direction 1, the result is 50 + 1 = 51 percent,
// or -5100. If the field contains no percentage, the step begins with the current width percentage
// and ignores the direction.
int32_t CObjSizeDlg::StepScale(int32_t value, int direction) const {
  const int32_t percent = value < 0 ? value / kOnePercent + direction : scale_.GetWidthPercent(Size());
  return std::max(1, std::min(percent, scale_.GetMaxPercent())) * kOnePercent;
}

void CObjSizeDlg::ChangePictureSize(ZSIZE newSize) {
  edit_.ModifyMembers(kBothSides) = {kBothSides, newSize.width, newSize.height};
}

void CObjSizeDlg::ReadSizeField(int fieldId) {
  const std::optional<int32_t> side = Length_GetValueInRange(Window(), fieldId);
  if (Dlg_IsChecked(Window(), kProportions)) {
    // Both sides change here, so invalid input must also revert both.
    if (side)
      ChangePictureSize(fieldId == kWidth ? scale_.GetSizeForWidth(*side) : scale_.GetSizeForHeight(*side));
    else
      edit_.RevertMembers(kBothSides);
  } else if (side) {
    // Store the other side, too. If it were 0, it would change together with this side.
    ZSIZE size = scale_.GetDisplayedSize(Size());
    (fieldId == kWidth ? size.width : size.height) = *side;
    // The typed side is already in range, but the other one comes from the displayed size and can
    // exceed the limit.
    constexpr int32_t kMax = PictureScale::kMaxSide;
    ChangePictureSize({std::min(size.width, kMax), std::min(size.height, kMax)});
  } else {
    edit_.RevertMembers(fieldId == kWidth ? PictureSize::kWidth : PictureSize::kHeight);
  }
}

bool CObjSizeDlg::ReadCustomControl(int id, int code) {
  if (code == kChanged && id == kScale) {
    // The division turns -7550 into 75 percent. An empty field gives 0, and a plain length such as
    // 1440 gives -14, so neither counts as a percentage.
    const int32_t percent = Length_GetValue(Window(), id).value_or(0) / kOnePercent;
    if (percent > 0)
      ChangePictureSize(scale_.GetSizeAtPercent(percent));
    else
      edit_.RevertMembers(kBothSides);
    Dlg_SetChecked(Window(), kProportions, scale_.HasNaturalProportions(Size()));
  } else if (code == kChanged && (id == kWidth || id == kHeight)) {
    ReadSizeField(id);
  } else if (code == kClicked && id == kReset) {
    // If the picture already has its natural size, nothing is stored, so the click doesn't create
    // a change.
    if (scale_.GetDisplayedSize(Size()) != scale_.GetNaturalSize())
      ChangePictureSize(scale_.GetSizeAtPercent(100));
  } else {
    // A click on the proportions check box ends here. It isn't part of the format and just affects
    // how the next width or height is read.
    return false;
  }
  ShowPictureSize(id);
  return true;
}

}  // namespace reader
