/*
 * Puts together the text before a range, a fragment and the text after the range, and computes the
 * replacement that undoes this. ReplaceBlocks feeds the three pieces in this order to a
 * TextJoiner, which shares whole blocks and merges partial paragraphs. ReplaceInCell runs the same
 * code on a temporary record made from a cell, then puts the result back into the table and shifts
 * the positions. The input records aren't modified, so the inverse can still be copied from them
 * at the end.
 */
#include "controls/document/changes/text_replacement.h"

#include "controls/document/changes/text_attribute_changes.h"
#include "controls/document/text/format_override_removal.h"

namespace document {
namespace {

// The blocks must all be paragraphs, because only their `paragraph` member is copied into the
// cell.
TablePtr ReplaceCellText(const Table& table, size_t index, const TextPieceList<Block>& blocks) {
  std::vector<Cell> cells(table.Cells().begin(), table.Cells().end());
  cells[index].paragraphs = {};
  for (const Block& block : blocks) cells[index].paragraphs.Append(block.paragraph);
  return std::make_shared<const Table>(table.Format(), std::move(cells));
}

// Returns the text of a cell as a separate record, so that the functions for records can edit it.
Record MakeRecordFromCell(const Cell& cell) {
  Record record;
  for (const ParagraphPtr& paragraph : cell.paragraphs) record.blocks.Append({paragraph});
  return record;
}

Record CopyWithoutText(const Record& record) {
  // The values are assigned by position, so their order must match the members of Record. The
  // blocks stay empty.
  return {record.id,           record.version,  record.level,       record.groups,
          record.hasPageBreak, record.isTagged, record.isReconciled};
}

// Builds a record from pieces of other records. Blocks (paragraphs and tables) that are included as a whole
// are shared, not copied.
class TextJoiner {
 public:
  uint32_t Length() const { return blocks_.Length() + openParagraph_.Length(); }
  // Marks without text also count, because they need a paragraph to be in. A block that is
  // appended as a whole at this point would end up before them.
  bool IsInParagraph() const { return !openParagraph_.text.empty() || !openParagraph_.marks.empty(); }

  void Add(const Record& record, uint32_t from, uint32_t to) {
    const TextPieceList<Block>& blocks = record.blocks;
    for (size_t index = blocks.IndexAt(from); from < to; from = blocks.GetEnd(index++)) {
      const uint32_t start = blocks.GetStart(index);
      if (from == start && blocks.GetEnd(index) <= to && !IsInParagraph()) {
        // Appends all blocks that end at or before `to` in one step. With three blocks of length 5
        // and the range [0, 12), blocks 0 and 1 are shared, and the next pass adds the first 2
        // characters of block 2. At the end of the record, no block contains `to`, so the count is
        // used.
        const size_t end = to == record.Length() ? blocks.size() : blocks.IndexAt(to);
        blocks_.Append(blocks, index, end);
        index = end - 1;
      } else {
        // Only paragraphs can be added in part or joined with an open paragraph. A table must
        // therefore be included as a whole, and the text before it must have ended with an end
        // mark.
        Add(*blocks[index].paragraph, from - start, std::min(to, blocks.GetEnd(index)) - start);
      }
    }
  }

  void Add(const Paragraph& paragraph, uint32_t from, uint32_t to) {
    openParagraph_.text.reserve(openParagraph_.text.size() + (to - from) + kSpareBytes);
    openParagraph_.Append(paragraph, from, to);
    // Without its end mark, the paragraph stays open and the next piece is joined to it. The piece
    // that brings the end mark decides the attributes and the note.
    if (to < paragraph.Length()) return;
    openParagraph_.attributes = paragraph.attributes;
    openParagraph_.note = paragraph.note;
    blocks_.Append({std::make_shared<const Paragraph>(std::exchange(openParagraph_, {}))});
  }

  void AddMarks(std::span<const Mark> marks) {
    for (Mark mark : marks) {
      // The old offset belongs to another paragraph. The mark now stands before whatever character
      // is added next.
      mark.offset = openParagraph_.Length();
      openParagraph_.marks.push_back(std::move(mark));
    }
  }

  // Returns a record with all text that was added since the last call. This text must end with an end mark.
  // The other properties of the record are copied from `like`.
  Record TakeRecord(const Record& like) {
    Record record = CopyWithoutText(like);
    record.blocks = std::exchange(blocks_, {});
    return record;
  }

 private:
  // Additional bytes to reserve, so that adding a typed character to a long paragraph doesn't copy the text
  // again.
  static constexpr size_t kSpareBytes = 8;

  TextPieceList<Block> blocks_;
  Paragraph openParagraph_;
};

std::span<const Mark> GetMarksAtEnd(const Record& record) {
  const Paragraph& last = *record.blocks.back().paragraph;
  return last.GetMarksBetween(last.Length() - 1, last.Length());
}

// Copies the text from the offset `from` in the first record to the offset `to` in the last one. `endMarks`
// are added at the end of the copy.
Fragment CopyRange(std::span<const Record> records, uint32_t from, uint32_t to,
                   std::span<const Mark> endMarks) {
  Fragment fragment;
  fragment.reserve(records.size());
  for (const Record& record : records) {
    const bool isLast = &record == &records.back();
    TextJoiner joiner;
    // Only the first record is copied from `from`; the exchange makes the following ones start at
    // 0.
    joiner.Add(record, std::exchange(from, 0), isLast ? to : record.Length());
    if (isLast) {
      joiner.AddMarks(endMarks);
      // A fragment needs a last end mark that isn't inserted. This one closes the open paragraph
      // and holds `endMarks` directly before it.
      joiner.Add(*EmptyParagraph(), 0, 1);
    }
    fragment.push_back(joiner.TakeRecord(record));
  }
  return fragment;
}

// Returns the first `count` marks after the replaced range. Marks in tables aren't changed.
std::span<const Mark> GetFirstMarks(const Record& tail, const Replacement& replacement, size_t count) {
  const TextLocation next = tail.Locate(replacement.to.offset);
  if (next.table) return {};
  const uint32_t at = next.offset - next.paragraphStart;
  const std::span<const Mark> marks = next.paragraph->GetMarksBetween(at, at + 1);
  return marks.first(std::min(count, marks.size()));
}

// Adds the text after the replaced range, up to the end of the record. In the first paragraph of this text,
// changes the note and removes the first `removedMarkCount` marks.
void AddRest(TextJoiner& joiner, const Record& tail, const Replacement& replacement,
             size_t removedMarkCount) {
  uint32_t to = replacement.to.offset;
  const TextLocation location = tail.Locate(to);
  const bool hasOtherNote = replacement.note && *replacement.note != location.paragraph->note;
  // A table can't be cut, so the note is set in a copy of the table, in the one paragraph that
  // contains `to`. A note that has a value but is null counts as a change, too, and removes the
  // old one.
  if (location.table && hasOtherNote) {
    const auto setNote = [&](const ParagraphPtr& paragraph, uint32_t) {
      auto changed = std::make_shared<Paragraph>(*paragraph);
      changed->note = *replacement.note;
      return changed;
    };
    return joiner.Add(TransformParagraphs(tail, {to, to + 1}, setNote), to, tail.Length());
  }
  if (!location.table && (hasOtherNote || removedMarkCount > 0)) {
    Paragraph rest{.attributes = location.paragraph->attributes,
                   .note = replacement.note.value_or(location.paragraph->note)};
    rest.Append(*location.paragraph, to - location.paragraphStart, location.paragraph->Length());
    // The copy starts at `to`, so the marks at `to` are the first ones in its list.
    rest.marks.erase(rest.marks.begin(), rest.marks.begin() + static_cast<ptrdiff_t>(removedMarkCount));
    joiner.Add(rest, 0, rest.Length());
    to = location.ParagraphEnd();
  }
  joiner.Add(tail, to, tail.Length());
}

// `restStart` is where the text after the replaced range begins.
void SetRecordEnd(Record& record, const RecordEnd& end, uint32_t restStart) {
  // The transformations below don't change the length, so this extent stays valid for all of them.
  const Extent lastCharacter{record.Length() - 1, record.Length()};
  record.level = end.level;
  record.groups = end.groups;
  record = TransformRuns(record, lastCharacter, [&](const Paragraph&, Run& run) {
    run.attributes = end.run.attributes;
    run.link = end.run.link;
  });
  // The heading flag applies to all text after the replaced range, not only to the end mark.
  record = TransformRuns(record, {restStart, record.Length()},
                         [&](const Paragraph&, Run& run) { run.isHeading = end.run.isHeading; });
  record = TransformParagraphs(record, lastCharacter, [&](const ParagraphPtr& paragraph, uint32_t) {
    return ChangeParaAttributes(paragraph, [&](ParaAttributes& attributes) { attributes = *end.paragraph; });
  });
}

ReplaceResult ReplaceBlocks(std::span<const Record> records, const Replacement& replacement) {
  const Record &head = records.front(), &tail = records.back();
  const Fragment& fragment = replacement.fragment;
  ReplaceResult result;
  TextJoiner joiner;
  joiner.Add(head, 0, replacement.from.offset);
  const size_t movedMarkCount = fragment.front().blocks[0].table ? 0 : replacement.movedMarkCount;
  const std::span<const Mark> movedMarks = GetFirstMarks(tail, replacement, movedMarkCount);
  joiner.AddMarks(movedMarks);
  // Includes the moved marks, which come first. With 1 mark to move and 2 to remove, the first 3
  // marks at `to` are left out after the new text, and the first of them has already been added
  // before it.
  const std::span<const Mark> removedMarks =
      GetFirstMarks(tail, replacement, movedMarkCount + replacement.removedMarkCount);
  // Ends the open paragraph, since a table can't be joined to it. No marks are moved in this case,
  // so an open paragraph means that there is text before `from`, and the character at `from.offset
  // - 1` exists.
  if (fragment.front().blocks[0].table && joiner.IsInParagraph()) {
    const TextLocation before = head.Locate(replacement.from.offset - 1);
    joiner.Add(*MakeEmptyParagraphLike(*before.paragraph, *before.run), 0, 1);
  }
  // Each fragment record except the last one completes a record of the result. The text before the
  // range goes into the first of them.
  for (const Record& record : std::span(fragment).first(fragment.size() - 1)) {
    joiner.Add(record, 0, record.Length());
    result.records.push_back(joiner.TakeRecord(record));
  }
  joiner.Add(fragment.back(), 0, fragment.back().Length() - 1);
  joiner.AddMarks(GetMarksAtEnd(fragment.back()));
  // Must be computed before the rest is added, while the length of the joiner is still the offset
  // after the fragment. If the range starts in record 4 and the fragment has 3 records, 2 are
  // complete and the end is in record 6.
  result.end = {replacement.from.record + static_cast<uint32_t>(result.records.size()), joiner.Length()};
  const TextLocation next = tail.Locate(replacement.to.offset);
  AddRest(joiner, tail, replacement, removedMarks.size());
  result.records.push_back(joiner.TakeRecord(tail));
  if (replacement.recordEnd) SetRecordEnd(result.records.back(), *replacement.recordEnd, result.end.offset);
  result.records.back().id = fragment.back().id;
  result.records.back().isTagged = fragment.back().isTagged;

  Replacement& inverse = result.inverse;
  inverse.from = replacement.from;
  inverse.to = result.end;
  inverse.note = next.paragraph->note;
  // The marks from the end of the fragment now stand before the character after the range, so
  // undoing must remove them there.
  if (!next.table) inverse.removedMarkCount = GetMarksAtEnd(fragment.back()).size();
  // If the fragment contains only marks, the moved marks are at the same offset.
  if (inverse.from == inverse.to) inverse.removedMarkCount += movedMarks.size();
  if (replacement.recordEnd) inverse.recordEnd = GetRecordEnd(tail, *tail.blocks.back().paragraph);
  // The removed marks, including the moved ones, go to the end of the inverse fragment. Undoing
  // inserts them before the remaining marks, which restores the old order.
  inverse.fragment = CopyRange(records, inverse.from.offset, next.offset, removedMarks);
  return result;
}

ReplaceResult ReplaceInCell(const Record& record, Replacement replacement) {
  const TextLocation location = record.Locate(replacement.from.offset);
  const Record cell = MakeRecordFromCell(*location.cell);
  // ReplaceBlocks sees the cell as a record that starts at 0. In a cell that starts at 20, offset
  // 23 becomes 3, and the loop below adds the 20 again.
  replacement.from.offset -= location.cellStart;
  replacement.to.offset -= location.cellStart;
  ReplaceResult result = ReplaceBlocks({&cell, 1}, replacement);
  // Only the blocks of the first resulting record are used, so the fragment must be a single
  // record. Its ID has no effect here, because the surrounding record keeps its own properties.
  result.records[0] = ReplaceTableBlock(
      record, location.block, ReplaceCellText(*location.table, location.cellIndex, result.records[0].blocks));
  for (Position* const position : {&result.end, &result.inverse.from, &result.inverse.to})
    position->offset += location.cellStart;
  result.inverse.isInCell = true;
  return result;
}

}  // namespace

ReplaceResult Replace(std::span<const Record> records, const Replacement& replacement) {
  return replacement.isInCell ? ReplaceInCell(records.front(), replacement)
                              : ReplaceBlocks(records, replacement);
}

RecordEnd GetRecordEnd(const Record& record, const Paragraph& paragraph) {
  return {record.level, record.groups, paragraph.attributes, paragraph.runs.back()};
}

Record MakeFragment(std::initializer_list<Block> blocks) {
  Record record;
  for (const Block& block : blocks) record.blocks.Append(block);
  // This paragraph provides the end mark that isn't inserted, so the last of the given blocks
  // keeps its own end.
  record.blocks.Append({EmptyParagraph()});
  return record;
}

Record MakeFragment(std::string_view characters, const Run& formatSource) {
  auto paragraph = std::make_shared<Paragraph>();
  paragraph->Append(characters, formatSource);
  paragraph->Append({&kEndMark, 1}, formatSource);
  Record record;
  record.blocks.Append({std::move(paragraph)});
  return record;
}

ParagraphPtr MakeEmptyParagraphLike(const Paragraph& paragraph, const Run& run) {
  auto empty = std::make_shared<Paragraph>();
  empty->attributes = paragraph.attributes;
  // The object of `run` isn't copied, so the new end mark doesn't repeat it.
  empty->Append({&kEndMark, 1}, {.attributes = run.attributes, .link = run.link, .isHeading = run.isHeading});
  return empty;
}

Record ReplaceTableBlock(const Record& record, size_t blockIndex, TablePtr table) {
  Record changed = CopyWithoutText(record);
  changed.blocks.Append(record.blocks, 0, blockIndex);
  changed.blocks.Append({.table = std::move(table)});
  changed.blocks.Append(record.blocks, blockIndex + 1, record.blocks.size());
  return changed;
}

}  // namespace document
