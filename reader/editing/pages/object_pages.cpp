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
constexpr int kWidth = 100, kHeight = 101, kScale = 102, kProportions = 197, kReset = 159;
constexpr int kOwnWidth = 132, kOwnHeight = 133;
constexpr uint32_t kBothSides = PictureSize::kWidth | PictureSize::kHeight;
constexpr int32_t kOnePercent = -100;  // as a length field has it

}  // namespace

void CObjPropertiesDlg::OnInitDialog() {
  char className[TAV_NAME_SIZE] = "", name[TAV_NAME_SIZE] = "";
  Tav_GetObjectClassA(infobase_, &object_, className);
  const bool isEmbedded = common::AsciiLower(className).starts_with("ole");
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
    Dlg_SetText(Window(), kHandler, Property(kHandlerProperty));
  }
  Dlg_SetText(Window(), kFile, Property(kOriginalFileProperty));
  Dlg_SetText(Window(), kBytes, SizeText());
  CZRPage::OnInitDialog();
}

std::string CObjPropertiesDlg::Property(const char* name) const {
  constexpr uint32_t kOfObject = 1, kLongestShown = 4096;
  char value[kLongestShown + 1] = "";
  const int32_t code = Tav_ReadPropertyA(infobase_, &object_, kOfObject, name, value, kLongestShown, nullptr);
  return code == TAV_OK ? value : String(msg::kNotAvailable);
}

std::string CObjPropertiesDlg::SizeText() const {
  tagTAVOBJECT* object = nullptr;
  if (Tav_OpenObject(infobase_, &object_, TAVOBJECT_DIRECT, &object) != TAV_OK)
    return String(msg::kNotAvailable);
  uint32_t size = 0;
  const bool isKnown = Tav_GetObjectSize(object, &size) == TAV_OK;
  Tav_CloseObject(object);
  return isKnown ? common::FormatPrintf(String(msg::kObjectBytes), {GetIntegerFormat(size)})
                 : String(msg::kNotAvailable);
}

void CObjSizeDlg::ShowOthers() {
  constexpr int32_t kMost = PictureScale::kGreatestSide;
  const auto stepper = [](int32_t twips, int direction) { return SteppedFinely(twips, direction, kMost); };
  for (const int field : {kWidth, kHeight})
    Length_Setup(Window(), field, {.unit = unit_, .least = 0, .most = kMost, .stepper = stepper});
  Length_Setup(Window(), kScale,
               {.unit = kUnitPercent, .stepper = std::bind_front(&CObjSizeDlg::SteppedScale, this)});
  Dlg_SetText(Window(), kOwnWidth, ttoa(scale_.Own().width, unit_));
  Dlg_SetText(Window(), kOwnHeight, ttoa(scale_.Own().height, unit_));
  Dlg_SetChecked(Window(), kProportions, scale_.IsProportional(Size()));
  ShowSize();
}

void CObjSizeDlg::ShowSize(int except) {
  const ZSIZE shown = scale_.Shown(Size());
  if (except != kWidth) Length_Set(Window(), kWidth, shown.width);
  if (except != kHeight) Length_Set(Window(), kHeight, shown.height);
  if (except == kScale) return;
  Length_Set(
      Window(), kScale,
      scale_.IsProportional(shown) ? std::optional(scale_.Percent(shown) * kOnePercent) : std::nullopt);
}

int32_t CObjSizeDlg::SteppedScale(int32_t value, int direction) const {
  const int32_t percent = value < 0 ? value / kOnePercent + direction : scale_.Percent(Size());
  return std::max(1, std::min(percent, scale_.GreatestPercent())) * kOnePercent;
}

void CObjSizeDlg::TakeSize(ZSIZE size) {
  edit_.Give(kBothSides) = {kBothSides, size.width, size.height};
}

void CObjSizeDlg::TakeSide(int field) {
  const std::optional<int32_t> side = Length_GetInRange(Window(), field);
  if (!Dlg_IsChecked(Window(), kProportions)) {
    if (field == kWidth) Take(PictureSize::kWidth, &PictureSize::width, side);
    if (field == kHeight) Take(PictureSize::kHeight, &PictureSize::height, side);
  } else if (side) {
    TakeSize(field == kWidth ? scale_.WithWidth(*side) : scale_.WithHeight(*side));
  } else {
    edit_.Revert(kBothSides);
  }
}

bool CObjSizeDlg::TakeOther(int id, int code) {
  if (code == kChanged && id == kScale) {
    const int32_t percent = Length_Get(Window(), id).value_or(0) / kOnePercent;
    percent > 0 ? TakeSize(scale_.AtPercent(percent)) : edit_.Revert(kBothSides);
    Dlg_SetChecked(Window(), kProportions, scale_.IsProportional(Size()));
  } else if (code == kChanged && (id == kWidth || id == kHeight)) {
    TakeSide(id);
  } else if (code == kClicked && id == kReset) {
    if (scale_.Shown(Size()) != scale_.Own()) TakeSize(scale_.AtPercent(100));
  } else {
    return false;
  }
  ShowSize(id);
  return true;
}

}  // namespace reader
