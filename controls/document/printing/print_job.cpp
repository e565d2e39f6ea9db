// Prints a range of records from a window. The job uses copies of the records, and lays out one at a time.
#include "common/mul_div.h"
#include "controls/document/exports/export_frame.h"
#include "controls/document/painting/record_painter.h"
#include "controls/document/printing/pagination.h"
#include "controls/document/printing/print_context.h"
#include "controls/document/printing/printed_pages.h"
#include "controls/document/printing/printed_text.h"
#include "controls/document/printing/strings.enu.h"
#include "controls/rows/page_watch.h"
#include "platform/desk/drawing.h"

namespace document {
namespace {

constexpr int32_t kLeastRoom = 720;  // minimum width and height of a column in twips
constexpr int32_t kScreenResolution = 96;
// Borders are centered on the edges of cells. Half of a border is therefore outside the table, and the
// painted area must be larger than the table by this amount.
constexpr int32_t kBorderReach = 20;  // twips
constexpr uint32_t kLoggedAsPrinted = 2;

// Fills the columns of one page after the other. A page is started only when there is something to print on
// it.
class Columns {
 public:
  Columns(DocumentWindow& document, ZDC printer, uint32_t firstPage)
      : printer_(printer),
        count_(static_cast<int32_t>(document.GetOptions().print.columns)),
        nextNumber_(firstPage),
        pages_(document.GetBinding().Infobase(), document.GetBinding().Page(), printer,
               document.GetOptions().pageMargins, firstPage, document.GetOptions().print),
        paper_(document, document.GetBinding().Page(), printer, firstPage),
        margin_(common::MulDiv(Document_GetMargin(document.Window()), desk::Draw_Resolution(printer),
                               kScreenResolution)),
        body_(GetPrintableArea(printer, document.GetOptions().pageMargins)) {
    NeedRoom();
    paper_.SetColumnWidth(TextWidth(), body_.Width());
  }

  // Calls `goesOn` before every block and column. If it returns false, stops and returns false.
  bool Print(Record record, const std::function<bool()>& goesOn) {
    if (waiting_.empty()) paper_.TrimCache();
    const auto layout =
        std::make_shared<RecordLayout>(paper_.GetTypesetter(), std::move(record), TextWidth());
    while (!layout->IsComplete()) {
      const Piece piece = Fitted({layout, layout->LayOutNextBlock()});
      if (MustWait(piece.slot)) {
        if (!goesOn()) return false;
        waiting_.push_back(piece);
        continue;
      }
      PlaceWaiting(&piece.slot);
      if (!Place(piece, goesOn)) return false;
    }
    return true;
  }

  Typesetter& GetTypesetter() { return paper_.GetTypesetter(); }

  void EndPage() {
    PlaceWaiting(nullptr);
    ClosePage();
  }

 private:
  struct Piece {
    std::shared_ptr<RecordLayout> layout;
    LayoutBlock slot;
  };

  // If the piece is a table that is too wide for the column, returns a smaller version of the whole table.
  Piece Fitted(Piece piece) {
    if (!piece.slot.table) return piece;
    const int64_t width = piece.slot.table->columnEdges.back() - piece.slot.table->gap, room = TextWidth();
    if (width <= room) return piece;
    Record table = piece.layout->Text();
    table.blocks = {};
    table.blocks.Append({.table = piece.slot.table->table});
    table.blocks.Append({EmptyParagraph()});
    const auto layout = std::make_shared<RecordLayout>(paper_.GetReducedTypesetter(width, room),
                                                       std::move(table), room * room / width);
    return {layout, layout->LayOutNextBlock()};
  }

  bool Place(const Piece& piece, const std::function<bool()>& goesOn) {
    for (BlockPaginator paginator(piece.slot, KeepsTogether(piece.slot)); !paginator.IsDone();) {
      if (!goesOn()) return false;
      if (!isOpen_) StartPage();
      for (const Portion& portion : paginator.FillColumn(body_.Height() - filled_, body_.Height()))
        Paint(*piece.layout, piece.slot, portion);
      if (!paginator.IsDone()) EndColumn();
    }
    return true;
  }

  // Reports whether a block must be printed together with the next one, so that a heading is in the same
  // column as the text below it. Returns false if the waiting blocks would fill half of a column or more.
  bool MustWait(const LayoutBlock& slot) {
    const ParaLook* look = LookOf(slot);
    return look && look->format.flag2 && HeightOfWaiting() + slot.bottom - slot.top < body_.Height() / 2;
  }

  int64_t HeightOfWaiting() const {
    int64_t height = 0;
    for (const Piece& piece : waiting_) height += piece.slot.bottom - piece.slot.top;
    return height;
  }

  // Prints the waiting blocks. If they don't fit into the column together with the start of `next`, they are
  // printed in the next column. `next` is null at the end of a page.
  void PlaceWaiting(const LayoutBlock* next) {
    if (waiting_.empty()) return;
    const int64_t room = body_.Height() - filled_ - HeightOfWaiting();
    const auto fits = [&] {
      return room > 0 &&
             !BlockPaginator(*next, KeepsTogether(*next)).FillColumn(room, body_.Height()).empty();
    };
    if (next && isOpen_ && filled_ > 0 && !fits()) EndColumn();
    for (const Piece& piece : std::exchange(waiting_, {})) Place(piece, [] { return true; });
  }

  void ClosePage() {
    if (std::exchange(isOpen_, false)) pages_.EndPage();
    paper_.SetPageNumber(nextNumber_);
  }

  // Returns the distance between the left edges of two columns. Each column has the margin of the window on
  // both sides. At the edges of the page, this margin is part of the margin of the page.
  int32_t Pitch() const { return (body_.Width() + 2 * margin_) / count_; }
  int32_t TextWidth() const { return Pitch() - 2 * margin_; }

  void NeedRoom() {
    if (std::min(TextWidth(), body_.Height()) < paper_.GetTypesetter().ToUnits(kLeastRoom))
      controls::Fail(ZRCTRL_FAILED, msg::kNoRoomOnPage);
  }

  // Returns null for a table.
  const ParaLook* LookOf(const LayoutBlock& slot) {
    const Passage* passage = slot.passage.get();
    return passage ? &paper_.GetTypesetter().GetLook(passage->level,
                                                     *passage->paragraphs[passage->formatParagraph])
                   : nullptr;
  }

  bool KeepsTogether(const LayoutBlock& slot) {
    const ParaLook* look = LookOf(slot);
    return look && look->format.flag1;
  }

  void StartPage() {
    body_ = pages_.Start();
    NeedRoom();
    ++nextNumber_;
    isOpen_ = true;
    column_ = 0;
    filled_ = 0;
  }

  void EndColumn() {
    filled_ = 0;
    if (++column_ == count_) ClosePage();
  }

  void Paint(RecordLayout& layout, const LayoutBlock& slot, const Portion& portion) {
    const int64_t left = body_.left + column_ * Pitch(), top = body_.top + filled_;
    const int64_t reach = paper_.GetTypesetter().ToUnits(kBorderReach), origin = top - portion.top;
    const Box area{left - margin_, top - reach, left + TextWidth() + margin_,
                   std::min<int64_t>(top + portion.Height(), body_.bottom) + reach};
    PaintOptions options = paper_.MakePaintOptions(area.ToRect());
    options.shouldPaintLine = [&](const LineBox& line) {
      return portion.ShowsLine(line.top - origin, line.Bottom() - origin);
    };
    const desk::SavedState saved(printer_);
    desk::Draw_Clip(
        printer_, slot.table ? options.area
                             : Box{area.left, body_.top - reach, area.right, body_.bottom + reach}.ToRect());
    PaintBlock(options, layout, slot, {left, origin});
    filled_ += portion.Height();
  }

  ZDC printer_;
  int32_t count_;
  uint32_t nextNumber_;
  PrintedPages pages_;
  PrintContext paper_;
  int32_t margin_;
  ZRECT body_;
  bool isOpen_ = false;
  int32_t column_ = 0;
  int64_t filled_ = 0;
  std::vector<Piece> waiting_;  // blocks that must be in the same column as the next one
};

class PrintJob {
 public:
  PrintJob(DocumentWindow& document, ZDC printer, uint32_t firstPage, std::function<bool(uint32_t)> progress)
      : document_(document),
        infobase_(document.GetBinding().Infobase()),
        page_(document.GetBinding().Page()),
        mode_(document.GetBinding().ViewMode()),
        pageChanges_(document.GetEditor().GetStore().PageChangeCount()),
        options_(document.GetOptions().print),
        columns_(document, printer, firstPage),
        progress_(std::move(progress)) {}

  void Run(Position first, Position last) {
    if (page_ && !Records().IsEmptyPage()) {
      watch_.Watch(page_);
      controls::Check(
          Tav_LogPageRecords(page_, kLoggedAsPrinted, first.record, last.record - first.record + 1));
    }
    HeadingPaths paths(page_, options_);
    NoteList notes(options_, columns_.GetTypesetter());
    for (uint32_t index = first.record; index <= last.record; ++index) {
      percent_ =
          static_cast<uint32_t>(uint64_t{index - first.record + 1} * 100 / (last.record - first.record + 1));
      Record record = GetPrintedPart(Records().GetRecordCopy(index), index == first.record ? first.offset : 0,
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
    return columns_.Print(std::move(record), [this] { return GoesOn(); });
  }

  // Reports the progress to the host, and returns false if the host cancels the job. The host can also
  // process events, which may change anything. Throws if the records to print have changed.
  bool GoesOn() {
    if (!progress_(percent_)) return false;
    const Binding& binding = document_.GetBinding();
    if (hasOtherRecords_ || !desk::Wnd_Exists(document_.Window()) || binding.Infobase() != infobase_ ||
        binding.Page() != page_ || binding.ViewMode() != mode_ ||
        document_.GetEditor().GetStore().PageChangeCount() != pageChanges_)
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
  controls::PageWatch watch_{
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
    document.GetEditor().GetStore().Flush();
    const uint32_t count = document.GetView().Records().Count();
    const auto within = [count](Position place) {
      return place.record < count ? place : Position{count - 1, DOCUMENT_END};
    };
    auto [first, last] = std::pair<Position, Position>(
        std::minmax({within({firstRecord, firstOffset}), within({lastRecord, lastOffset})}));
    // The range ends before the first character of this record. Leave the record out, so that neither its
    // headings nor a new page are printed for it.
    if (last.offset == 0 && last.record > first.record) last = {last.record - 1, DOCUMENT_END};
    job.Run(first, last);
  });
}
