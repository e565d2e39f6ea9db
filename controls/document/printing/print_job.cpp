// Prints a range of records from a window. The job uses copies of the records, and lays out one at a time.
#include "common/mul_div.h"
#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/painting/record_painter.h"
#include "controls/document/printing/heading_paths_and_endnotes.h"
#include "controls/document/printing/page_printer.h"
#include "controls/document/printing/pagination.h"
#include "controls/document/printing/print_context.h"
#include "controls/document/printing/strings.enu.h"
#include "controls/rows/search_result_change_listener.h"
#include "platform/desk/drawing.h"

namespace document {
namespace {

constexpr int32_t kMinColumnSize = 720;  // minimum width and height of a column in twips
constexpr int32_t kScreenResolution = 96;
// Borders are centered on the edges of cells. Half of a border is therefore outside the table, and the
// painted area must be larger than the table by this amount.
constexpr int32_t kBorderReach = 20;  // twips
constexpr uint32_t kLoggedAsPrinted = 2;

// Fills one column after another, and starts new pages as needed. A page is started only when there is
// something to print on it.
class Columns {
 public:
  Columns(DocumentWindow& document, ZDC printer, uint32_t firstPage)
      : printer_(printer),
        count_(static_cast<int32_t>(document.GetOptions().print.columns)),
        nextNumber_(firstPage),
        pages_(document.GetInfobaseConnection().Infobase(), document.GetInfobaseConnection().Page(), printer,
               document.GetOptions().pageMargins, firstPage, document.GetOptions().print),
        paper_(document, document.GetInfobaseConnection().Page(), printer, firstPage),
        margin_(common::MulDiv(Document_GetMargin(document.Window()), desk::Draw_Resolution(printer),
                               kScreenResolution)),
        body_(pages_.MeasureBody()) {
    CheckSpace();
    paper_.SetColumnSize({TextWidth(), body_.Height()}, body_.Width());
  }

  // Prints a record. Calls `shouldContinue` before every block and column. If `shouldContinue` returns false,
  // stops printing and returns false.
  bool Print(Record record, const std::function<bool()>& shouldContinue) {
    if (waiting_.empty()) paper_.TrimCache();
    const auto layout =
        std::make_shared<RecordLayout>(paper_.GetTypesetter(), std::move(record), TextWidth());
    while (!layout->IsComplete()) {
      const Piece piece = FitToColumn({layout, layout->LayOutNextBlock()});
      if (MustKeepWithNext(piece.block)) {
        if (!shouldContinue()) return false;
        waiting_.push_back(piece);
        continue;
      }
      PrintWaiting(&piece.block);
      if (!PrintPiece(piece, shouldContinue)) return false;
    }
    return true;
  }

  Typesetter& GetTypesetter() { return paper_.GetTypesetter(); }

  void EndPage() {
    PrintWaiting(nullptr);
    ClosePage();
  }

 private:
  struct Piece {
    std::shared_ptr<RecordLayout> layout;
    LayoutBlock block;
  };

  // If the piece is a table that is too wide for the column, returns a smaller version of the whole table.
  Piece FitToColumn(Piece piece) {
    if (!piece.block.table) return piece;
    const int64_t width = piece.block.table->columnEdges.back() - piece.block.table->gap,
                  availableWidth = TextWidth();
    if (width <= availableWidth) return piece;
    Record table = piece.layout->Text();
    table.blocks = {};
    table.blocks.Append({.table = piece.block.table->table});
    table.blocks.Append({EmptyParagraph()});
    const auto layout =
        std::make_shared<RecordLayout>(paper_.GetReducedTypesetter(width, availableWidth), std::move(table),
                                       availableWidth * availableWidth / width);
    return {layout, layout->LayOutNextBlock()};
  }

  bool PrintPiece(const Piece& piece, const std::function<bool()>& shouldContinue) {
    for (BlockPaginator paginator(piece.block, keepsTogether_); !paginator.IsDone();) {
      if (!shouldContinue()) return false;
      if (!isOpen_) StartPage();
      for (const Portion& portion : paginator.FillColumn(body_.Height() - usedHeight_, body_.Height()))
        Paint(*piece.layout, piece.block, portion);
      if (!paginator.IsDone()) EndColumn();
    }
    return true;
  }

  // Reports whether a block must be printed together with the next one, so that a heading is in the same
  // column as the text below it. Returns false if all blocks that are kept together in this way would fill
  // half of a column or more.
  bool MustKeepWithNext(const LayoutBlock& block) {
    return block.passage && GetFormat(*block.passage).flag2 &&
           GetWaitingHeight() + block.bottom - block.top < body_.Height() / 2;
  }

  int64_t GetWaitingHeight() const {
    int64_t height = 0;
    for (const Piece& piece : waiting_) height += piece.block.bottom - piece.block.top;
    return height;
  }

  // Prints the blocks in `waiting_`, which must be in the same column as the next block. If these blocks and
  // the start of `next` don't fit into the current column, starts a new one. However, if they wouldn't fit
  // into a new column either, for example because `next` is a picture as tall as the page, continues in the
  // current one. `next` is null if no other block follows on the same page.
  void PrintWaiting(const LayoutBlock* next) {
    if (waiting_.empty()) return;
    const auto fitsIntoColumn = [&](int64_t usedHeight) {
      const int64_t availableHeight = body_.Height() - usedHeight - GetWaitingHeight();
      return availableHeight > 0 &&
             !BlockPaginator(*next, keepsTogether_).FillColumn(availableHeight, body_.Height()).empty();
    };
    if (next && isOpen_ && usedHeight_ > 0 && !fitsIntoColumn(usedHeight_) && fitsIntoColumn(0)) EndColumn();
    for (const Piece& piece : std::exchange(waiting_, {})) PrintPiece(piece, [] { return true; });
  }

  void ClosePage() {
    if (std::exchange(isOpen_, false)) pages_.EndPage();
    paper_.SetPageNumber(nextNumber_);
  }

  // Returns the distance between the left edges of two columns. Each column has the margin of the window on
  // both sides. At the edges of the page, this margin is part of the page margin.
  int32_t ColumnDistance() const { return (body_.Width() + 2 * margin_) / count_; }
  int32_t TextWidth() const { return ColumnDistance() - 2 * margin_; }

  void CheckSpace() {
    if (std::min(TextWidth(), body_.Height()) < paper_.GetTypesetter().ToDeviceUnits(kMinColumnSize))
      controls::Fail(ZRCTRL_FAILED, msg::kNoRoomOnPage);
  }

  const tagTAVPARA& GetFormat(const ParagraphLines& passage) {
    return paper_.GetTypesetter()
        .GetParaLook(passage.level, *passage.paragraphs[passage.formatParagraph])
        .format;
  }

  void StartPage() {
    body_ = pages_.Start();
    CheckSpace();
    ++nextNumber_;
    isOpen_ = true;
    column_ = 0;
    usedHeight_ = 0;
  }

  void EndColumn() {
    usedHeight_ = 0;
    if (++column_ == count_) ClosePage();
  }

  void Paint(RecordLayout& layout, const LayoutBlock& block, const Portion& portion) {
    const int64_t left = body_.left + column_ * ColumnDistance(), top = body_.top + usedHeight_;
    const int64_t reach = paper_.GetTypesetter().ToDeviceUnits(kBorderReach), origin = top - portion.top;
    const Box area{left - margin_, top - reach, left + TextWidth() + margin_,
                   std::min<int64_t>(top + portion.Height(), body_.bottom) + reach};
    PaintOptions options = paper_.MakePaintOptions(area.ToRect());
    options.shouldPaintLine = [&](const LineBox& line) {
      return portion.ShowsLine(line.top - origin, line.Bottom() - origin);
    };
    const desk::SavedState saved(printer_);
    desk::Draw_Clip(
        printer_, block.table ? options.area
                              : Box{area.left, body_.top - reach, area.right, body_.bottom + reach}.ToRect());
    PaintBlock(options, layout, block, {left, origin});
    usedHeight_ += portion.Height();
  }

  ZDC printer_;
  int32_t count_;
  uint32_t nextNumber_;
  PagePrinter pages_;
  PrintContext paper_;
  int32_t margin_;
  ZRECT body_;
  bool isOpen_ = false;
  int32_t column_ = 0;
  int64_t usedHeight_ = 0;
  const std::function<bool(const ParagraphLines&)> keepsTogether_ = [this](const ParagraphLines& passage) {
    return GetFormat(passage).flag1 != 0;
  };
  std::vector<Piece> waiting_;  // blocks that must be in the same column as the next one
};

// Returns the characters [from, to) of a record. Tables that are partly in this range are included as a
// whole.
Record CopyCharacterRange(const Record& record, uint32_t from, uint32_t to) {
  to = std::min(to, record.Length() - 1);
  from = std::min(from, to);
  if (from == 0 && to == record.Length() - 1) return record;
  Record part = record;
  part.blocks = {};
  for (size_t index = record.blocks.IndexAt(from); index <= record.blocks.IndexAt(to); ++index) {
    const Block& block = record.blocks[index];
    const uint32_t start = record.blocks.GetStart(index), endMark = GetLength(block) - 1;
    if (start == to && from < to) break;
    if (block.table) {
      part.blocks.Append(block);
      continue;
    }
    Paragraph piece{.attributes = block.paragraph->attributes, .note = block.paragraph->note};
    piece.Append(*block.paragraph, std::max(from, start) - start, std::min(to - start, endMark));
    piece.Append(*block.paragraph, endMark, endMark + 1);
    part.blocks.Append({std::make_shared<const Paragraph>(std::move(piece))});
  }
  if (part.blocks.back().table) part.blocks.Append({EmptyParagraph()});
  return part;
}

class PrintJob {
 public:
  PrintJob(DocumentWindow& document, ZDC printer, uint32_t firstPage, std::function<bool(uint32_t)> progress)
      : document_(document),
        infobase_(document.GetInfobaseConnection().Infobase()),
        page_(document.GetInfobaseConnection().Page()),
        mode_(document.GetInfobaseConnection().ViewMode()),
        pageChanges_(document.GetEditor().GetRecordWriter().PageChangeCount()),
        options_(document.GetOptions().print),
        columns_(document, printer, firstPage),
        progress_(std::move(progress)) {}

  void Run(Position first, Position last) {
    if (page_ && !Records().IsEmptyPage()) {
      watch_.WatchPage(page_);
      controls::Check(
          Tav_LogPageRecords(page_, kLoggedAsPrinted, first.record, last.record - first.record + 1));
    }
    HeadingPaths paths(page_, options_);
    NoteList notes(options_, columns_.GetTypesetter());
    for (uint32_t index = first.record; index <= last.record; ++index) {
      percent_ =
          static_cast<uint32_t>(uint64_t{index - first.record + 1} * 100 / (last.record - first.record + 1));
      Record record =
          CopyCharacterRange(Records().GetRecordCopy(index), index == first.record ? first.offset : 0,
                             index == last.record ? last.offset : DOCUMENT_END);
      const bool endsPage = record.hasPageBreak && options_.pageBreaks;
      if (!Print(paths.AddHeadingPath(notes.AddNoteNumbers(std::move(record))))) return;
      if (endsPage) columns_.EndPage();
    }
    columns_.EndPage();

    if (notes.Count() > 0 && !Print(NoteList::MakeTitle())) return;
    for (size_t index = 0; index < notes.Count(); ++index) {
      if (!Print(notes.MakeEntry(index, infobase_))) return;
    }
    columns_.EndPage();
  }

 private:
  LoadedRecords& Records() { return document_.GetView().Records(); }

  bool Print(Record record) {
    return columns_.Print(std::move(record), [this] { return ReportProgress(); });
  }

  // Reports the progress to the host, and returns false if the host cancels the job. Before the host returns,
  // it may process events, and these may change anything. Throws if the records to print have changed.
  bool ReportProgress() {
    if (!progress_(percent_)) return false;
    const InfobaseConnection& binding = document_.GetInfobaseConnection();
    if (hasOtherRecords_ || !desk::Wnd_Exists(document_.Window()) || binding.Infobase() != infobase_ ||
        binding.Page() != page_ || binding.ViewMode() != mode_ ||
        document_.GetEditor().GetRecordWriter().PageChangeCount() != pageChanges_)
      controls::Fail(ZRCTRL_FAILED, msg::kRecordsHaveChanged);
    return true;
  }

  DocumentWindow& document_;
  tagTAV* infobase_;
  tagTAVPAGE* page_;
  uint32_t mode_;
  uint64_t pageChanges_;
  tagDOCUMENTPRINTOPTIONS options_;
  Columns columns_;
  std::function<bool(uint32_t percent)> progress_;
  uint32_t percent_ = 0;
  bool hasOtherRecords_ = false;
  controls::SearchResultChangeListener watch_{
      [this](uint32_t event, uint32_t) { hasOtherRecords_ |= event != TAV_PAGE_CHANGED; }};
};

}  // namespace
}  // namespace document

int32_t Document_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                       uint32_t firstOffset, uint32_t lastRecord, uint32_t lastOffset,
                       PRINTPROGRESSPROC progress, void* user) {
  using namespace document;
  return CallDocument(window, [&](DocumentWindow& document) {
    PrintJob job(document, printer, firstPage,
                 [&](uint32_t percent) { return !progress || progress(user, percent, 0); });
    document.GetEditor().GetRecordWriter().Flush();
    const uint32_t count = document.GetView().Records().Count();
    const auto clampToText = [count](Position position) {
      return position.record < count ? position : Position{count - 1, DOCUMENT_END};
    };
    auto [first, last] = std::pair<Position, Position>(
        std::minmax({clampToText({firstRecord, firstOffset}), clampToText({lastRecord, lastOffset})}));
    // If the range ends before the first character of the last record, leave this record out, so that neither
    // its headings nor a new page are printed for it.
    if (last.offset == 0 && last.record > first.record) last = {last.record - 1, DOCUMENT_END};
    job.Run(first, last);
  });
}
