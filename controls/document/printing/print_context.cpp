/*
 * Derives printer settings from a copy of the window's settings and supplies the typesetters with
 * object sizes and generated text. The constructor sets the resolution, SetColumnSize then adds
 * the limits, and the reduced typesetter inherits both when it is requested. Layout and painting
 * share one object cache.
 */
#include "controls/document/printing/print_context.h"

#include "common/mul_div.h"
#include "controls/document/window/page_number_and_date_fields.h"
#include "platform/desk/drawing.h"

namespace document {

PrintContext::PrintContext(DocumentWindow& document, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber)
    : page_(page), printer_(printer), pageNumber_(pageNumber) {
  const tagDOCUMENTPRINTOPTIONS& options = document.GetOptions().print;
  LayoutSettings setting = document.GetView().GetTypesetter().GetSettings();
  setting.resolution = desk::Draw_Resolution(printer);
  setting.display = {options.hidden != 0, options.fields != 0, options.highlighters != 0, options.links != 0};
  setting.emphasizesHits = options.options & 1;
  objects_.BindInfobase(setting.infobase);
  typesetter_.ApplySettings(setting);
}

// The limits are stored in twips, so they stay valid when GetReducedTypesetter copies them and
// lowers the resolution.
void PrintContext::SetColumnSize(ZSIZE column, int32_t paperWidth) {
  LayoutSettings setting = typesetter_.GetSettings();
  setting.maxPictureWidth = common::MulDiv(column.width, kTwipsPerInch, setting.resolution);
  // Rounded down, because a line that is taller than the column would be cut off.
  setting.maxPictureHeight =
      static_cast<int32_t>(int64_t{column.height} * kTwipsPerInch / setting.resolution);
  setting.paperWidth = common::MulDiv(paperWidth, kTwipsPerInch, setting.resolution);
  typesetter_.ApplySettings(setting);
}

Typesetter& PrintContext::GetReducedTypesetter(int64_t width, int64_t availableWidth) {
  LayoutSettings setting = typesetter_.GetSettings();
  // At 600 dots per inch, a table 6000 wide with 4500 available gets 450. The 64-bit product can't
  // overflow here, and the minimum of 1 keeps the resolution positive.
  setting.resolution =
      static_cast<int32_t>(std::max<int64_t>(setting.resolution * availableWidth / width, 1));
  // Settings are applied again only if they differ, for example when the next table needs another
  // scale.
  if (setting != reducedTypesetter_.GetSettings()) reducedTypesetter_.ApplySettings(setting);
  return reducedTypesetter_;
}

PaintOptions PrintContext::MakePaintOptions(const ZRECT& area) {
  const auto paintObject = [this](const ObjectPtr& object, ZSIZE twips, const ZRECT& picture) {
    const std::shared_ptr<EmbeddedObject> shown = objects_.Get(object);
    shown->Resize(twips);
    shown->Paint(printer_, picture);
  };
  return {.surface = printer_, .area = area, .isOnScreen = false, .paintObject = paintObject};
}

// Columns calls this only while no blocks are waiting, because their layouts are still to be
// painted.
void PrintContext::TrimCache() {
  objects_.ReleaseUnusedObjects();
  typesetter_.TrimCache();
  reducedTypesetter_.TrimCache();
}

// Uses the number set last. Columns therefore sets the next number as soon as it closes a page.
std::string PrintContext::GetGeneratedText(uint8_t kind) {
  return GetPrintedFieldText(kind, typesetter_.GetSettings().infobase, page_, pageNumber_);
}

}  // namespace document
