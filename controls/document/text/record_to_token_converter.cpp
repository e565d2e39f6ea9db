#include "controls/document/text/record_to_token_converter.h"

#include <algorithm>
#include <ranges>

namespace document {
namespace {

constexpr size_t kMaxTextToken = 1024;

uintptr_t GetAddress(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

uintptr_t GetAddressOrNull(const tagTAVID& id) {
  return IsNone(id) ? 0 : GetAddress(&id);
}

bool Contains(const std::vector<tagTAVID>& ids, const tagTAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

uint32_t EncodeCell(const TextLocation& location) {
  const Cell& cell = *location.cell;
  // A stored table ends with the last row in which a cell begins.
  const uint32_t rows = std::min(cell.rows, location.table->Cells().back().row + 1 - cell.row);
  return (cell.columns - 1) << kCellColumnsShift | (rows - 1) << kCellRowsShift |
         (cell.isHeaderColumn ? kCellHeaderColumn : 0) | (cell.isHeaderRow ? kCellHeaderRow : 0);
}

// Writes the text of a record as tokens. `TokenOrder` describes the two possible orders of the tokens.
class RecordWriter {
 public:
  RecordWriter(const Record& record, TokenOrder order, TokenSink& sink)
      : record_(record), order_(order), sink_(sink) {}

  // For the order kStored: writes the tokens that precede the text of a paragraph, such as its format.
  void WriteParagraphStart(const TextLocation& location) {
    if (location.table && location.offset == location.blockStart) {
      sink_.Send(TXR_BEGIN_TABLE);
      if (location.table->Format().mask) sink_.Send(TXR_TABLEFORMAT, GetAddress(&location.table->Format()));
    }
    if (location.table && location.offset == location.cellStart) {
      if (EncodeCell(location)) sink_.Send(TXR_CELL, EncodeCell(location));
      if (location.cell->local.mask) sink_.Send(TXR_CELLFORMAT, GetAddress(&location.cell->local));
    }
    const ParaAttributes& attributes = *location.paragraph->attributes;
    if (!IsNone(attributes.style)) sink_.Send(TXR_PARA_STYLE, GetAddress(&attributes.style));
    if (attributes.local.mask) sink_.Send(TXR_PARAFORMAT, GetAddress(&attributes.local));
    WriteNote(*location.paragraph);
  }

  // For the order kRange: writes the tokens that follow the text of a paragraph, such as its format.
  // `asTable` is false if the paragraph is outside tables, or if its table is written as plain paragraphs.
  void WriteParagraphEnd(const TextLocation& location, bool asTable) {
    const ParaAttributes& attributes = *location.paragraph->attributes;
    sink_.Send(TXR_PARAFORMAT, GetAddress(&attributes.local));
    if (!IsNone(attributes.style)) sink_.Send(TXR_PARA_STYLE, GetAddress(&attributes.style));
    WriteNote(*location.paragraph);
    if (location.ParagraphEnd() == record_.Length()) {
      WriteGroups();
      sink_.Send(TXR_LEVEL_ID, GetAddress(&record_.level));
      if (record_.hasPageBreak) sink_.Send(TXR_PAGE_BREAK);
      return sink_.Send(TXR_RECORD_BREAK);
    }
    if (!location.table) return sink_.Send(TXR_END_PARA);
    if (location.ParagraphEnd() != location.CellEnd()) return sink_.Send(kTokenParagraphInCell);
    if (!asTable) return sink_.Send(kTokenLooseCell);
    sink_.Send(TXR_CELL, EncodeCell(location));
    sink_.Send(TXR_CELLFORMAT, GetAddress(&location.cell->local));
    if (location.CellEnd() == location.TableEnd())
      sink_.Send(TXR_TABLEFORMAT, GetAddress(&location.table->Format()));
    WriteBreak(location);
  }

  // Writes the end of the paragraph. If it is the last paragraph in its cell, this is also the end of the
  // cell, row or table.
  void WriteBreak(const TextLocation& location) {
    if (!location.table || location.ParagraphEnd() != location.CellEnd()) return sink_.Send(TXR_END_PARA);
    if (location.CellEnd() == location.TableEnd()) return sink_.Send(TXR_END_TABLE);
    sink_.Send(location.table->EndsRow(location.cellIndex) ? TXR_ROWBRK : TXR_COLBRK);
  }

  void WriteGroups() {
    if (!record_.groups.empty())
      sink_.Send(TXR_GROUP, GetAddress(record_.groups.data()), record_.groups.size());
  }

  // Writes the text from `location` to the offset `to` in the record, but not beyond the end of the
  // paragraph. Each mark starts a new run.
  void WriteRuns(const TextLocation& location, uint32_t to) {
    const Paragraph& paragraph = *location.paragraph;
    to = std::min(to - location.paragraphStart, paragraph.Length());
    for (uint32_t from = location.offset - location.paragraphStart; from < to && !sink_.IsRefused();) {
      const Run& run = paragraph.RunAt(from);
      const std::span<const Mark> later = paragraph.GetMarksBetween(from + 1, std::min(run.end, to));
      const uint32_t end = later.empty() ? std::min(run.end, to) : later.front().offset;
      const std::span<const Mark> marks = paragraph.GetMarksBetween(from, from + 1);
      const auto lastEmptyField =
          std::ranges::find(marks | std::views::reverse, Mark::Kind::kEmptyField, &Mark::kind).base();
      const InternedValue<CharAttributes> before = previousRun_.attributes;
      if (order_ == TokenOrder::kRange) previousRun_ = {};
      WriteAttributes(*before, {marks.begin(), lastEmptyField}, run);
      WriteMarksAndHeading({lastEmptyField, marks.end()}, run);
      previousRun_ = run;
      WriteCharacters(std::string_view(paragraph.text).substr(from, end - from), run);
      from = end;
    }
  }

 private:
  void WriteNote(const Paragraph& paragraph) {
    if (!paragraph.note) return;
    const tagTAVLINKA note = paragraph.note->ToApiStruct();
    sink_.Send(TXR_NOTE, GetAddress(&note));
  }

  // Ends the fields that are only in `before`, and begins those that are only in `after`.
  void WriteFieldChanges(const std::vector<tagTAVID>& before, const std::vector<tagTAVID>& after) {
    for (const tagTAVID& field : before | std::views::reverse)
      if (!Contains(after, field)) sink_.Send(TXR_FIELD, 0, GetAddress(&field));
    for (const tagTAVID& field : after)
      if (!Contains(before, field)) sink_.Send(TXR_FIELD, 1, GetAddress(&field));
  }

  // Writes marks and empty fields between two characters. Returns the fields that are open afterward.
  std::vector<tagTAVID> WriteEmptyFields(const CharAttributes& before, std::span<const Mark> marks,
                                         const CharAttributes& after) {
    std::vector<tagTAVID> open = previousRun_.attributes->fields;
    bool isInEmptyField = false;
    const auto endEmptyField = [&] {
      sink_.Send(TXR_FIELD, 0, GetAddress(&open.back()));
      open.pop_back();
    };
    const std::vector<std::vector<tagTAVID>> values = GetFieldsOfNewValues(marks, before, after);
    for (size_t index = 0; index < marks.size(); ++index) {
      Send(marks[index]);
      if (values[index].empty()) continue;
      // If the text after the marks is in a field with the same name, this is another occurrence of the
      // field.
      if (isInEmptyField && Contains(after.fields, open.back())) endEmptyField();
      WriteFieldChanges(open, {values[index].begin(), values[index].end() - 1});
      sink_.Send(TXR_FIELD, 1, GetAddress(&marks[index].id));
      open = values[index];
      isInEmptyField = true;
    }
    if (isInEmptyField) endEmptyField();
    return open;
  }

  // Writes the character format, and all other attributes that differ from those of the previous run. Before
  // the first field of the run, writes the marks between the character `before` and the run.
  void WriteAttributes(const CharAttributes& before, std::span<const Mark> marks, const Run& run) {
    const CharAttributes &current = *run.attributes, &last = *previousRun_.attributes;
    sink_.Send(TXR_CHARFORMAT, GetAddress(&current.local));
    if (current.style != last.style) sink_.Send(TXR_CHAR_STYLE, GetAddressOrNull(current.style));
    WriteFieldChanges(WriteEmptyFields(before, marks, current), current.fields);
    if (current.highlighter != last.highlighter) {
      if (!IsNone(last.highlighter)) sink_.Send(TXR_HIGHLIGHTER, 0, GetAddress(&last.highlighter));
      if (!IsNone(current.highlighter)) sink_.Send(TXR_HIGHLIGHTER, 1, GetAddress(&current.highlighter));
    }
    if (run.link && (!IsSameLink(run.link, previousRun_.link) || current.linkStyle != last.linkStyle)) {
      const tagTAVLINKA link = run.link->ToApiStruct();
      sink_.Send(TXR_LINK, GetAddress(&link), GetAddressOrNull(current.linkStyle));
    }
    if (!run.link && previousRun_.link) sink_.Send(TXR_LINK);
  }

  // Writes the marks at the start of a run. If the heading text starts or ends here, also writes
  // TXR_CUSTOM_HEADING, before the first mark that is neither a destination nor a bookmark.
  void WriteMarksAndHeading(std::span<const Mark> marks, const Run& run) {
    const auto others = std::ranges::find_if(marks, [](const Mark& mark) { return IsNone(mark.id); });
    for (const Mark& mark : std::span(marks.begin(), others)) Send(mark);
    if (run.isHeading != previousRun_.isHeading) sink_.Send(TXR_CUSTOM_HEADING, run.isHeading);
    for (const Mark& mark : std::span(others, marks.end())) Send(mark);
  }

  void Send(const Mark& mark) {
    switch (mark.kind) {
      case Mark::Kind::kDestination:
        return sink_.Send(TXR_JUMPDEST, GetAddress(&mark.id));
      case Mark::Kind::kBookmark:
        return sink_.Send(TXR_BOOKMARK, GetAddress(&mark.id));
      case Mark::Kind::kComment:
        return sink_.Send(TXR_COMMENT, GetAddress(mark.data.data()), mark.data.size());
      case Mark::Kind::kScript:
        return sink_.Send(TXR_SCRIPT, GetAddress(mark.data.data()), mark.data.size());
      case Mark::Kind::kParagraphProximity:
        return sink_.Send(TXR_PARA_PROXIMITY);
      case Mark::Kind::kSentenceProximity:
        return sink_.Send(TXR_SENT_PROXIMITY);
      case Mark::Kind::kEmptyField:
        return;  // see `WriteEmptyFields`
    }
  }

  void WriteCharacters(std::string_view text, const Run& run) {
    while (!text.empty()) {
      const std::string_view piece = text.substr(0, kMaxTextToken);
      const size_t count = static_cast<size_t>(std::ranges::find_if(piece, IsControl) - piece.begin());
      if (count > 0) sink_.Send(TXR_TEXT, GetAddress(text.data()), count);
      if (text.front() == kTab) sink_.Send(TXR_TAB, 1);
      if (text.front() == kLineBreak) sink_.Send(TXR_NEW_LINE, 1);
      if (text.front() == kHardSpace) sink_.Send(TXR_HARD_SPACE);
      if (text.front() == kObject)
        sink_.Send(TXR_PICTURE, GetAddress(&run.object->id), GetAddress(&run.object->picture));
      if (text.front() == kGenerated) sink_.Send(TXR_GENERATE, run.generated);
      text.remove_prefix(std::max<size_t>(count, 1));
    }
  }

  const Record& record_;
  TokenOrder order_;
  TokenSink& sink_;
  // The run that was written last. For the order kRange, this is reset before each run, so that all
  // attributes are written again.
  Run previousRun_;
};

}  // namespace

void WriteStoredTokens(const Record& record, TokenSink& sink) {
  RecordWriter writer(record, TokenOrder::kStored, sink);
  sink.Send(TXR_LEVEL_ID, GetAddress(&record.level));
  writer.WriteGroups();
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& location) {
    writer.WriteParagraphStart(location);
    writer.WriteRuns(location, location.ParagraphEnd());
    if (location.ParagraphEnd() != record.Length()) writer.WriteBreak(location);
    return !sink.IsRefused();
  });
  if (record.hasPageBreak) sink.Send(TXR_PAGE_BREAK);
}

void WriteTokenRange(const Record& record, uint32_t from, uint32_t to, TokenSink& sink,
                     const std::optional<CellRange>& onlyCells) {
  RecordWriter writer(record, TokenOrder::kRange, sink);
  record.ForEachParagraph(from, to, [&](const TextLocation& location) {
    const bool hasEnd = location.ParagraphEnd() <= to;
    if (onlyCells && location.cell &&
        (location.cell->column < onlyCells->column || location.cell->column >= onlyCells->endColumn)) {
      if (hasEnd && location.ParagraphEnd() == location.CellEnd()) sink.Send(kTokenLooseCell);
      return !sink.IsRefused();
    }
    const bool asTable = location.table && from <= location.blockStart && location.TableEnd() <= to &&
                         (!onlyCells || onlyCells->endColumn == location.table->Columns());
    if (asTable && location.offset == location.blockStart) sink.Send(TXR_BEGIN_TABLE);
    writer.WriteRuns(location, to);
    if (hasEnd) writer.WriteParagraphEnd(location, asTable);
    return !sink.IsRefused();
  });
}

}  // namespace document
