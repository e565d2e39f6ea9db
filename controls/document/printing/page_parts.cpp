// A window's text as the header or footer of a page. It is set for the printer by itself: the window stays as
// it is.
#include "controls/document/exports/export_frame.h"
#include "controls/document/painting/record_painter.h"
#include "controls/document/printing/printed_pages.h"
#include "controls/document/window/generated_text.h"
#include "platform/desk/drawing.h"

namespace document {
namespace {

enum class Edge { kTop, kBottom };

class PaperSupplier final : public Supplier {
 public:
  PaperSupplier(tagTAV* infobase, tagTAVPAGE* page, uint32_t page_number)
      : infobase_(infobase), page_(page), page_number_(page_number) {
    objects_.Bind(infobase);
  }

  ZSIZE NaturalSize(const ObjectPtr& object) override { return objects_.Get(object)->NaturalSize(); }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GeneratedText(uint8_t kind) override {
    return GeneratedTextOnPaper(kind, infobase_, page_, page_number_);
  }

  void PaintObject(ZDC printer, const ObjectPtr& object, ZSIZE twips, const ZRECT& picture) {
    const std::shared_ptr<ShownObject> shown = objects_.Get(object);
    shown->Resize(twips);
    shown->Paint(printer, picture);
  }

 private:
  tagTAV* infobase_;
  tagTAVPAGE* page_;
  uint32_t page_number_;
  ShownObjects objects_{[](ShownObject&, uint32_t, uintptr_t, uintptr_t) {}};
};

int32_t PrintPart(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t page_number, Edge edge, ZRECT* rect) {
  return Tell(window, [&](DocumentWindow& document) {
    const Options& options = document.GetOptions();
    Setting setting = document.GetView().GetTypesetter().GetSetting();
    setting.resolution = desk::Draw_Resolution(printer);
    setting.shown = {options.print.hidden != 0, options.print.fields != 0, options.print.highlighters != 0,
                     options.print.links != 0};
    PaperSupplier supplier(setting.infobase, page, page_number);
    Typesetter typesetter(supplier);
    typesetter.Change(setting);

    *rect = PageRect(printer, options.page_margins);
    RecordLayout layout(typesetter, document.GetView().Records().Peek(0), rect->Width());
    const auto height =
        static_cast<int32_t>(std::min<int64_t>(layout.HeightUpTo(rect->Height()), rect->Height()));
    if (edge == Edge::kTop) {
      rect->bottom = rect->top + height;
    } else {
      rect->top = rect->bottom - height;
    }
    const desk::SavedState saved(printer);
    desk::Draw_Clip(printer, *rect);
    PaintRecord({.surface = printer,
                 .area = *rect,
                 .on_screen = false,
                 .paint_object = std::bind_front(&PaperSupplier::PaintObject, &supplier, printer)},
                layout, {rect->left, rect->top});
  });
}

}  // namespace
}  // namespace document

int32_t Document_PrintHeader(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, ZRECT* rect) {
  return document::PrintPart(window, page, printer, pageNumber, document::Edge::kTop, rect);
}

int32_t Document_PrintFooter(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, ZRECT* rect) {
  return document::PrintPart(window, page, printer, pageNumber, document::Edge::kBottom, rect);
}
