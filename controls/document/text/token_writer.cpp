#include "controls/document/text/token_writer.h"

#include <algorithm>
#include <ranges>

namespace document {
namespace {

constexpr size_t kMaxTextToken = 1024;

uintptr_t At(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

uintptr_t OrNull(const tagTAVID& id) {
  return IsNone(id) ? 0 : At(&id);
}

bool Has(const std::vector<tagTAVID>& ids, const tagTAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

uint32_t CellWord(const Cell& cell) {
  return (cell.columns - 1) << kCellColumnsShift | (cell.rows - 1) << kCellRowsShift |
         (cell.isHeaderColumn ? kCellHeaderColumn : 0) | (cell.isHeaderRow ? kCellHeaderRow : 0);
}

// Writes runs, marks and characters in one of the two token orders.
class Walk {
 public:
  Walk(const Record& record, TokenOrder order, TokenSink& sink)
      : record_(record), order_(order), sink_(sink) {}

  // Writes everything that precedes the text of a paragraph in the stored order, such as its format.
  void BeginStored(const TextLocation& place) {
    if (place.table && place.offset == place.blockStart) {
      sink_.Send(TXR_BEGIN_TABLE);
      if (place.table->Format().mask) sink_.Send(TXR_TABLEFORMAT, At(&place.table->Format()));
    }
    if (place.table && place.offset == place.cellStart) {
      if (CellWord(*place.cell)) sink_.Send(TXR_CELL, CellWord(*place.cell));
      if (place.cell->local.mask) sink_.Send(TXR_CELLFORMAT, At(&place.cell->local));
    }
    const ParaAttributes& attributes = *place.paragraph->attributes;
    if (!IsNone(attributes.style)) sink_.Send(TXR_PARA_STYLE, At(&attributes.style));
    if (attributes.local.mask) sink_.Send(TXR_PARAFORMAT, At(&attributes.local));
    Note(*place.paragraph);
  }

  // Writes everything that follows the text of a paragraph in the order of a range. `asTable` is false if the
  // paragraph is outside tables, or if its table is written as plain paragraphs.
  void EndInRange(const TextLocation& place, bool asTable) {
    const ParaAttributes& attributes = *place.paragraph->attributes;
    sink_.Send(TXR_PARAFORMAT, At(&attributes.local));
    if (!IsNone(attributes.style)) sink_.Send(TXR_PARA_STYLE, At(&attributes.style));
    Note(*place.paragraph);
    if (place.ParagraphEnd() == record_.Length()) {
      Groups();
      sink_.Send(TXR_LEVEL_ID, At(&record_.level));
      if (record_.hasPageBreak) sink_.Send(TXR_PAGE_BREAK);
      return sink_.Send(TXR_RECORD_BREAK);
    }
    if (!place.table) return sink_.Send(TXR_END_PARA);
    if (place.ParagraphEnd() != place.CellEnd()) return sink_.Send(kTokenParagraphInCell);
    if (!asTable) return sink_.Send(kTokenLooseCell);
    sink_.Send(TXR_CELL, CellWord(*place.cell));
    sink_.Send(TXR_CELLFORMAT, At(&place.cell->local));
    if (place.CellEnd() == place.TableEnd()) sink_.Send(TXR_TABLEFORMAT, At(&place.table->Format()));
    Break(place);
  }

  // Writes the end of the paragraph. If it is the last paragraph in its cell, this is also the end of the
  // cell, row or table.
  void Break(const TextLocation& place) {
    if (!place.table || place.ParagraphEnd() != place.CellEnd()) return sink_.Send(TXR_END_PARA);
    if (place.CellEnd() == place.TableEnd()) return sink_.Send(TXR_END_TABLE);
    sink_.Send(place.table->EndsRow(place.cellIndex) ? TXR_ROWBRK : TXR_COLBRK);
  }

  void Groups() {
    if (!record_.groups.empty()) sink_.Send(TXR_GROUP, At(record_.groups.data()), record_.groups.size());
  }

  // Writes the text from `place` to the offset `to` in the record, but at most to the end of the paragraph.
  // Each mark starts a new run.
  void Runs(const TextLocation& place, uint32_t to) {
    const Paragraph& paragraph = *place.paragraph;
    to = std::min(to - place.paragraphStart, paragraph.Length());
    for (uint32_t from = place.offset - place.paragraphStart; from < to && !sink_.IsRefused();) {
      const Run& run = paragraph.RunAt(from);
      const std::span<const Mark> later = paragraph.GetMarksBetween(from + 1, std::min(run.end, to));
      const uint32_t end = later.empty() ? std::min(run.end, to) : later.front().offset;
      if (order_ == TokenOrder::kRange) last_ = {};
      Attributes(run);
      MarksAndHeading(paragraph.GetMarksBetween(from, from + 1), run);
      last_ = run;
      Characters(std::string_view(paragraph.text).substr(from, end - from), run);
      from = end;
    }
  }

 private:
  void Note(const Paragraph& paragraph) {
    if (!paragraph.note) return;
    const tagTAVLINKA note = paragraph.note->ToRecord();
    sink_.Send(TXR_NOTE, At(&note));
  }

  // Writes the character format, and all other attributes that differ from those of the previous run.
  void Attributes(const Run& run) {
    const CharAttributes &now = *run.attributes, &last = *last_.attributes;
    sink_.Send(TXR_CHARFORMAT, At(&now.local));
    if (now.style != last.style) sink_.Send(TXR_CHAR_STYLE, OrNull(now.style));
    for (const tagTAVID& field : last.fields | std::views::reverse)
      if (!Has(now.fields, field)) sink_.Send(TXR_FIELD, 0, At(&field));
    for (const tagTAVID& field : now.fields)
      if (!Has(last.fields, field)) sink_.Send(TXR_FIELD, 1, At(&field));
    if (now.highlighter != last.highlighter) {
      if (!IsNone(last.highlighter)) sink_.Send(TXR_HIGHLIGHTER, 0, At(&last.highlighter));
      if (!IsNone(now.highlighter)) sink_.Send(TXR_HIGHLIGHTER, 1, At(&now.highlighter));
    }
    if (run.link && (!IsSameLink(run.link, last_.link) || now.linkStyle != last.linkStyle)) {
      const tagTAVLINKA link = run.link->ToRecord();
      sink_.Send(TXR_LINK, At(&link), OrNull(now.linkStyle));
    }
    if (!run.link && last_.link) sink_.Send(TXR_LINK);
  }

  // Writes the marks at the start of a run. If the heading text starts or ends here, its token follows the
  // destinations and bookmarks that come first in the list, but precedes all other marks.
  void MarksAndHeading(std::span<const Mark> marks, const Run& run) {
    const auto others = std::ranges::find_if(marks, [](const Mark& mark) { return IsNone(mark.id); });
    for (const Mark& mark : std::span(marks.begin(), others)) Send(mark);
    if (run.isHeading != last_.isHeading) sink_.Send(TXR_CUSTOM_HEADING, run.isHeading);
    for (const Mark& mark : std::span(others, marks.end())) Send(mark);
  }

  void Send(const Mark& mark) {
    switch (mark.kind) {
      case Mark::Kind::kDestination:
        return sink_.Send(TXR_JUMPDEST, At(&mark.id));
      case Mark::Kind::kBookmark:
        return sink_.Send(TXR_BOOKMARK, At(&mark.id));
      case Mark::Kind::kComment:
        return sink_.Send(TXR_COMMENT, At(mark.data.data()), mark.data.size());
      case Mark::Kind::kScript:
        return sink_.Send(TXR_SCRIPT, At(mark.data.data()), mark.data.size());
      case Mark::Kind::kParagraphProximity:
        return sink_.Send(TXR_PARA_PROXIMITY);
      case Mark::Kind::kSentenceProximity:
        return sink_.Send(TXR_SENT_PROXIMITY);
    }
  }

  void Characters(std::string_view text, const Run& run) {
    while (!text.empty()) {
      const std::string_view piece = text.substr(0, kMaxTextToken);
      const size_t count = static_cast<size_t>(std::ranges::find_if(piece, IsControl) - piece.begin());
      if (count > 0) sink_.Send(TXR_TEXT, At(text.data()), count);
      if (text.front() == kTab) sink_.Send(TXR_TAB, 1);
      if (text.front() == kLineBreak) sink_.Send(TXR_NEW_LINE, 1);
      if (text.front() == kHardSpace) sink_.Send(TXR_HARD_SPACE);
      if (text.front() == kObject) sink_.Send(TXR_PICTURE, At(&run.object->id), At(&run.object->picture));
      if (text.front() == kGenerated) sink_.Send(TXR_GENERATE, run.generated);
      text.remove_prefix(std::max<size_t>(count, 1));
    }
  }

  const Record& record_;
  TokenOrder order_;
  TokenSink& sink_;
  Run last_;  // the run that was written last
};

}  // namespace

void WriteStored(const Record& record, TokenSink& sink) {
  Walk walk(record, TokenOrder::kStored, sink);
  sink.Send(TXR_LEVEL_ID, At(&record.level));
  walk.Groups();
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
    walk.BeginStored(place);
    walk.Runs(place, place.ParagraphEnd());
    if (place.ParagraphEnd() != record.Length()) walk.Break(place);
    return !sink.IsRefused();
  });
  if (record.hasPageBreak) sink.Send(TXR_PAGE_BREAK);
}

void WriteRange(const Record& record, uint32_t from, uint32_t to, TokenSink& sink,
                const std::optional<CellRange>& onlyCells) {
  Walk walk(record, TokenOrder::kRange, sink);
  record.ForEachParagraph(from, to, [&](const TextLocation& place) {
    const bool hasEnd = place.ParagraphEnd() <= to;
    if (onlyCells && place.cell &&
        (place.cell->column < onlyCells->column || place.cell->column >= onlyCells->endColumn)) {
      if (hasEnd && place.ParagraphEnd() == place.CellEnd()) sink.Send(kTokenLooseCell);
      return !sink.IsRefused();
    }
    const bool asTable = place.table && from <= place.blockStart && place.TableEnd() <= to &&
                         (!onlyCells || onlyCells->endColumn == place.table->Columns());
    if (asTable && place.offset == place.blockStart) sink.Send(TXR_BEGIN_TABLE);
    walk.Runs(place, to);
    if (hasEnd) walk.EndInRange(place, asTable);
    return !sink.IsRefused();
  });
}

}  // namespace document
