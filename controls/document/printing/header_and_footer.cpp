// Prints the text of a window as the header or footer of a page. The text is laid out separately for the
// printer, so that the window doesn't change.
#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/painting/record_painter.h"
#include "controls/document/printing/page_printer.h"
#include "controls/document/printing/print_context.h"
#include "platform/desk/drawing.h"

namespace document {

int32_t LayOutPart(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, Edge edge, bool isPrinted,
                   ZRECT* rect) {
  return CallDocument(window, [&](DocumentWindow& document) {
    PrintContext paper(document, page, printer, pageNumber);
    *rect = GetPrintableArea(printer, document.GetOptions().pageMargins);
    // Tables in headers and footers are often wider than the text, so they may extend into the margins.
    const ZRECT paperArea = GetPrintableArea(printer, {});
    const int32_t margin = std::min(rect->left - paperArea.left, paperArea.right - rect->right);
    RecordLayout layout(paper.GetTypesetter(), document.GetView().Records().GetRecordCopy(0),
                        {rect->Width(), margin});
    const auto height =
        static_cast<int32_t>(std::min<int64_t>(layout.MeasureHeightUpTo(rect->Height()), rect->Height()));
    if (edge == Edge::kTop) {
      rect->bottom = rect->top + height;
    } else {
      rect->top = rect->bottom - height;
    }
    if (!isPrinted) return;
    const desk::SavedState saved(printer);
    const ZRECT clip{paperArea.left, rect->top, paperArea.right, rect->bottom};
    desk::Draw_Clip(printer, clip);
    PaintRecord(paper.MakePaintOptions(clip), layout, {rect->left, rect->top});
  });
}

}  // namespace document

int32_t Document_PrintHeader(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, ZRECT* rect) {
  return document::LayOutPart(window, page, printer, pageNumber, document::Edge::kTop, true, rect);
}

int32_t Document_PrintFooter(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, ZRECT* rect) {
  return document::LayOutPart(window, page, printer, pageNumber, document::Edge::kBottom, true, rect);
}
