/*
 * Copies a window's layout settings, adapts them to the printer and its print options, and gives
 * them to two typesetters, one at full size and one for reduced text. The constructor sets the
 * resolution that FitInto converts with. Reducing copies the settings current at that moment, so
 * FitInto comes first.
 */
#include "controls/document/printing/paper.h"

#include "common/mul_div.h"
#include "controls/document/window/generated_text.h"
#include "platform/desk/drawing.h"

namespace document {

Paper::Paper(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber)
    : page_(page), printer_(printer), pageNumber_(pageNumber) {
  const tagDOCUMENTPRINTOPTIONS& options = document.GetOptions().print;
  Setting setting = document.GetView().GetTypesetter().GetSetting();
  setting.resolution = desk::Draw_Resolution(printer);
  setting.shown = {options.hidden != 0, options.fields != 0, options.highlighters != 0, options.links != 0};
  setting.emphasizesHits = options.options & 1;
  objects_.Bind(setting.infobase);
  typesetter_.Change(setting);
}

void Paper::FitInto(int32_t width, int32_t paperWidth) {
  Setting setting = typesetter_.GetSetting();
  // Converts printer units to twips: at 600 dots per inch, 3000 units are 5 inches, or 7200 twips.
  setting.widestPicture = common::MulDiv(width, kTwipsPerInch, setting.resolution);
  setting.paperWidth = common::MulDiv(paperWidth, kTwipsPerInch, setting.resolution);
  typesetter_.Change(setting);
}

Typesetter& Paper::Reducing(int64_t width, int64_t room) {
  Setting setting = typesetter_.GetSetting();
  // Fewer dots per inch shrink everything: at 600, a width of 4000 in a room of 3000 gives 450.
  // `width` must not be zero.
  setting.resolution = static_cast<int32_t>(std::max<int64_t>(setting.resolution * room / width, 1));
  if (setting != reducing_.GetSetting()) reducing_.Change(setting);
  return reducing_;
}

PaintOptions Paper::PaintingIn(const ZRECT& area) {
  // The callback keeps `this`, so the options must not outlive this object.
  const auto paintObject = [this](const ObjectPtr& object, ZSIZE twips, const ZRECT& picture) {
    const std::shared_ptr<ShownObject> shown = objects_.Get(object);
    shown->Resize(twips);
    shown->Paint(printer_, picture);
  };
  return {.surface = printer_, .area = area, .onScreen = false, .paintObject = paintObject};
}

void Paper::Trim() {
  objects_.Prune();
  typesetter_.Trim();
  reducing_.Trim();
}

std::string Paper::GeneratedText(uint8_t kind) {
  return GeneratedTextOnPaper(kind, typesetter_.GetSetting().infobase, page_, pageNumber_);
}

}  // namespace document
