// Prints the text of a window as the header or footer of a page. The text is laid out separately for the
// printer, so that the window doesn't change.
#include "controls/document/exports/export_frame.h"
#include "controls/document/painting/record_painter.h"
#include "controls/document/printing/print_context.h"
#include "controls/document/printing/printed_pages.h"
#include "platform/desk/drawing.h"

namespace document {
namespace {

enum class Edge { kTop, kBottom };

int32_t PrintPart(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, Edge edge, ZRECT* rect) {
  return CallDocument(window, [&](DocumentWindow& document) {
    PrintContext paper(document, page, printer, pageNumber);
    *rect = GetPrintableArea(printer, document.GetOptions().pageMargins);
    RecordLayout layout(paper.GetTypesetter(), document.GetView().Records().GetRecordCopy(0), rect->Width());
    const auto height =
        static_cast<int32_t>(std::min<int64_t>(layout.MeasureHeightUpTo(rect->Height()), rect->Height()));
    if (edge == Edge::kTop) {
      rect->bottom = rect->top + height;
    } else {
      rect->top = rect->bottom - height;
    }
    const desk::SavedState saved(printer);
    desk::Draw_Clip(printer, *rect);
    PaintRecord(paper.MakePaintOptions(*rect), layout, {rect->left, rect->top});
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
