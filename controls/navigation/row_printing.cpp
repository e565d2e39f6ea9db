// The rows on paper. They are painted as on a screen at 100 percent, which is scaled to the printer: the
// measures of fonts are the same at every size.
#include "controls/document/printing/printed_pages.h"
#include "controls/navigation/row_window.h"
#include "platform/desk/desktop.h"

namespace controls {

void RowWindow::Print(ZDC printer, uint32_t firstPage, uint32_t first, uint32_t last,
                      PRINTPROGRESSPROC progress, void* user) {
  if (first > last) std::swap(first, last);
  const LineMeasures measures(GetFont(100), 100);
  const double scale = static_cast<double>(desk::Draw_Resolution(printer)) / desk::kPixelsPerInch;
  document::PrintedPages pages(Infobase(), rows_->Page(), printer, margins_, firstPage);
  ZRECT body = pages.Start();
  int32_t top = 0;  // of the next line, before scaling

  // `following`: lines that stay on the same page.
  const auto print = [&](const Line& line, int32_t following) {
    if (top > 0 && (top + (1 + following) * measures.height) * scale >= body.Height()) {
      pages.EndPage();
      body = pages.Start();
      top = 0;
    }
    const desk::SavedState saved(printer);
    desk::Draw_Clip(printer, body);
    desk::Draw_Translate(printer, body.left, body.top);
    desk::Draw_Scale(printer, scale, scale);
    PaintLine({.surface = printer,
               .measures = measures,
               .rect = ZRECT::FromPositionAndSize(
                   {0, top}, {static_cast<int32_t>(body.Width() / scale), measures.height}),
               .hits = printsHitsBold_ ? LinePainter::Hits::kBold : LinePainter::Hits::kPlain,
               .isOnPaper = true},
              line);
    top += measures.height;
  };

  // The host may do anything while it hears of the progress: the page is asked anew for every record.
  for (uint32_t record = first; record <= last && !view_.IsEmpty() && record < rows_->Count(); ++record) {
    const std::shared_ptr<const Row> row = rows_->GetRow(record);
    // A heading stands above the first of its words.
    for (const Line& line : row->lines) print(line, &line == &row->lines.front() && row->lines.size() > 1);
    if (!progress || record == last || record + 1 >= rows_->Count()) continue;
    if (!progress(user, static_cast<uint32_t>(uint64_t{record + 1 - first} * 100 / (last - first)), 0))
      return;
  }
  pages.EndPage();
}

}  // namespace controls
