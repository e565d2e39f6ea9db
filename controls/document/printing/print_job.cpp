// Prints a range of a window's records. The job has records and layout of its own, one record at a time.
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

constexpr int32_t kLeastRoom = 720;  // twips, each way
constexpr int32_t kScreenResolution = 96;
// Borders are centred on the edges of cells, so that half of them lies outside a table's portion.
constexpr int32_t kBorderReach = 20;  // twips
constexpr uint32_t kLoggedAsPrinted = 2;

// The columns of page after page. A page is started when something is to stand on it.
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

  // False when `goesOn`, which is asked before every block and column, has said no.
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

  // A table that is too wide becomes smaller as a whole.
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

  // A heading stands in the column in which the text below it begins. What would leave half a column empty
  // does not wait.
  bool MustWait(const LayoutBlock& slot) {
    const ParaLook* look = LookOf(slot);
    return look && look->format.flag2 && HeightOfWaiting() + slot.bottom - slot.top < body_.Height() / 2;
  }

  int64_t HeightOfWaiting() const {
    int64_t height = 0;
    for (const Piece& piece : waiting_) height += piece.slot.bottom - piece.slot.top;
    return height;
  }

  // Above `next`, if there is one.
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

  // Each column has the window's margin on both sides; the outer two lie in the page's margins.
  int32_t Pitch() const { return (body_.Width() + 2 * margin_) / count_; }
  int32_t TextWidth() const { return Pitch() - 2 * margin_; }

  void NeedRoom() {
    if (std::min(TextWidth(), body_.Height()) < paper_.GetTypesetter().ToUnits(kLeastRoom))
      controls::Fail(ZRCTRL_FAILED, msg::kNoRoomOnPage);
  }

  // None for a table.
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
  std::vector<Piece> waiting_;  // they stay with what comes next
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

  // The host handles events meanwhile, and may do anything.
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
    // Nothing of that record is in the range: it must bring neither a path nor a page.
    if (last.offset == 0 && last.record > first.record) last = {last.record - 1, DOCUMENT_END};
    job.Run(first, last);
  });
}
