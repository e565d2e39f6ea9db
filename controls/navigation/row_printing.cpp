// Prints the lines of the table of contents or the hit list. They are painted in the same size as on a screen
// at 100 percent, and enlarged to the printer's resolution. This is possible because the widths of characters
// are proportional to the font size.
#include "controls/document/printing/page_printer.h"
#include "controls/navigation/list_window_base.h"
#include "platform/desk/desktop.h"

namespace controls {

void ListWindowBase::Print(ZDC printer, uint32_t firstPage, uint32_t firstRecord, uint32_t lastRecord,
                           PRINTPROGRESSPROC progress, void* user) {
  if (firstRecord > lastRecord) std::swap(firstRecord, lastRecord);
  const LineMeasures measures(GetFont(100), 100);
  const double scale = static_cast<double>(desk::Draw_Resolution(printer)) / desk::kPixelsPerInch;
  document::PagePrinter pages(Infobase(), rows_->Page(), printer, margins_, firstPage);
  ZRECT body = pages.Start();
  int32_t top = 0;  // top edge of the next line on the page, in screen pixels

  // Prints a line. `following` is the number of lines after it that must fit on the same page.
  const auto print = [&](const ContentsOrHitLine& line, int32_t following) {
    if (top > 0 && (top + (1 + following) * measures.height) * scale >= body.Height()) {
      pages.EndPage();
      body = pages.Start();
      top = 0;
    }
    const desk::SavedState saved(printer);
    desk::Draw_Clip(printer, body);
    desk::Draw_Translate(printer, body.left, body.top);
    desk::Draw_Scale(printer, scale, scale);
    PaintLine(
        {.surface = printer,
         .measures = measures,
         .rect = ZRECT::FromPositionAndSize({0, top},
                                            {static_cast<int32_t>(body.Width() / scale), measures.height}),
         .hits = printsHitsBold_ ? HeadingAndHitPainter::Hits::kBold : HeadingAndHitPainter::Hits::kPlain,
         .isOnPaper = true},
        line);
    top += measures.height;
  };

  // The host can do anything in its `progress` callback, even close the page. That is why the number of
  // records is read again for every record.
  for (uint32_t record = firstRecord; record <= lastRecord && !view_.IsEmpty() && record < rows_->Count();
       ++record) {
    const std::shared_ptr<const Row> row = rows_->GetRow(record);
    // The first line of a record is usually a heading. It is never separated from the second line by a page
    // break.
    for (const ContentsOrHitLine& line : row->lines)
      print(line, &line == &row->lines.front() && row->lines.size() > 1);
    if (!progress || record == lastRecord || record + 1 >= rows_->Count()) continue;
    if (!progress(
            user,
            static_cast<uint32_t>(uint64_t{record + 1 - firstRecord} * 100 / (lastRecord - firstRecord)), 0))
      return;
  }
  pages.EndPage();
}

}  // namespace controls
