/*
 * Replaces a range of text in a list of records and builds the replacement that undoes it. The
 * text before the range, the fragment and the text after it go into a Chain in this order, which
 * joins open paragraphs and shares whole blocks. A change within a cell takes the same path, with
 * the cell as a record of its own and the positions shifted there and back. The records passed in
 * aren't changed, so the inverse's fragment can still be cut from them at the end.
 */
#include "controls/document/changes/replacement.h"

namespace document {
namespace {

TablePtr WithCellText(const Table& table, size_t index, const Sequence<Block>& blocks) {
  std::vector<Cell> cells(table.Cells().begin(), table.Cells().end());
  cells[index].paragraphs = {};
  for (const Block& block : blocks) cells[index].paragraphs.Append(block.paragraph);
  return std::make_shared<const Table>(table.Format(), std::move(cells));
}

// Returns the text of a cell as a record of its own, so that the functions for records can edit it.
Record RecordOf(const Cell& cell) {
  Record record;
  for (const ParagraphPtr& paragraph : cell.paragraphs) record.blocks.Append({paragraph});
  return record;
}

Record WithoutText(const Record& record) {
  return {record.id,           record.version,  record.level,       record.groups,
          record.hasPageBreak, record.isTagged, record.isReconciled};
}

// Joins pieces of text to a record. Blocks that are added as a whole are shared, not copied.
class Chain {
 public:
  uint32_t Length() const { return blocks_.Length() + open_.Length(); }
  // Marks without text count too: they still need a character after them, so the next block can't
  // be shared whole.
  bool IsInParagraph() const { return !open_.text.empty() || !open_.marks.empty(); }

  void Add(const Record& record, uint32_t from, uint32_t to) {
    const Sequence<Block>& blocks = record.blocks;
    // Each pass handles the rest of one block, or a row of whole blocks. After sharing, `index` is
    // the last shared block, so that the loop step continues behind it.
    for (size_t index = blocks.IndexAt(from); from < to; from = blocks.EndOf(index++)) {
      const uint32_t start = blocks.StartOf(index);
      if (from == start && blocks.EndOf(index) <= to && !IsInParagraph()) {
        const size_t end = to == record.Length() ? blocks.size() : blocks.IndexAt(to);
        blocks_.Append(blocks, index, end);
        index = end - 1;
      } else if (const TablePtr& table = blocks[index].table) {
        // The table is added whole, whatever `from` and `to` are. A range must therefore end
        // outside tables or at the start of one.
        AddToFirstCell(*table);
      } else {
        Add(*blocks[index].paragraph, from - start, std::min(to, blocks.EndOf(index)) - start);
      }
    }
  }

  void Add(const Paragraph& paragraph, uint32_t from, uint32_t to) {
    open_.text.reserve(open_.text.size() + (to - from) + kSpareRoom);
    open_.Append(paragraph, from, to);
    // Without its end mark, the paragraph stays open and the next text is joined to it. Adding
    // "ab" and then "cd" with an end mark gives one paragraph "abcd" with the attributes and note
    // of the second.
    if (to < paragraph.Length()) return;
    open_.attributes = paragraph.attributes;
    open_.note = paragraph.note;
    blocks_.Append({std::make_shared<const Paragraph>(std::exchange(open_, {}))});
  }

  void AddMarks(std::span<const Mark> marks) {
    for (Mark mark : marks) {
      mark.offset = open_.Length();
      open_.marks.push_back(std::move(mark));
    }
  }

  // Returns a record with everything that was added since the last call, and with the attributes of `like`.
  // The text must end with an end mark.
  Record TakeRecord(const Record& like) {
    Record record = WithoutText(like);
    record.blocks = std::exchange(blocks_, {});
    return record;
  }

 private:
  // Additional bytes to reserve, so that adding a typed character to a long paragraph doesn't copy the text
  // again.
  static constexpr size_t kSpareRoom = 8;

  void AddToFirstCell(const Table& table) {
    const Record cell = RecordOf(table.Cells()[0]);
    Chain within;
    within.open_ = std::exchange(open_, {});
    within.Add(cell, 0, cell.Length());
    blocks_.Append({.table = WithCellText(table, 0, within.blocks_)});
  }

  Sequence<Block> blocks_;
  Paragraph open_;
};

std::span<const Mark> MarksAtEnd(const Record& record) {
  const Paragraph& last = *record.blocks.back().paragraph;
  return last.GetMarksBetween(last.Length() - 1, last.Length());
}

Fragment Cut(std::span<const Record> records, uint32_t from, uint32_t to) {
  Fragment fragment;
  fragment.reserve(records.size());
  for (const Record& record : records) {
    const bool isLast = &record == &records.back();
    Chain chain;
    chain.Add(record, std::exchange(from, 0), isLast ? to : record.Length());
    // Closes a paragraph that the cut left open. If the cut ended with a paragraph end, this adds
    // an empty paragraph instead. ReplaceBlocks leaves out the final end mark in either case.
    if (isLast) chain.Add(*EmptyParagraph(), 0, 1);
    fragment.push_back(chain.TakeRecord(record));
  }
  return fragment;
}

// Adds the text after the replaced range, up to the end of the record. The paragraph with the end of the
// range gets the note and loses the marks that the replacement specifies.
void AddRest(Chain& chain, const Record& tail, const Replacement& replacement) {
  uint32_t to = replacement.to.offset;
  const TextLocation place = tail.Locate(to);
  const bool hasOtherNote = replacement.note && *replacement.note != place.paragraph->note;
  // If neither the note nor the marks change, no copy is made here, and the Chain can share the
  // paragraph.
  if (!place.table && (hasOtherNote || replacement.removedMarkCount > 0)) {
    Paragraph rest{.attributes = place.paragraph->attributes,
                   .note = replacement.note.value_or(place.paragraph->note)};
    rest.Append(*place.paragraph, to - place.paragraphStart, place.paragraph->Length());
    const size_t dropped = std::min(replacement.removedMarkCount, rest.GetMarksBetween(0, 1).size());
    rest.marks.erase(rest.marks.begin(), rest.marks.begin() + static_cast<ptrdiff_t>(dropped));
    chain.Add(rest, 0, rest.Length());
    to = place.ParagraphEnd();
  }
  chain.Add(tail, to, tail.Length());
}

ReplaceResult ReplaceBlocks(std::span<const Record> records, const Replacement& replacement) {
  const Record &head = records.front(), &tail = records.back();
  const Fragment& fragment = replacement.fragment;
  ReplaceResult done;
  Chain chain;
  chain.Add(head, 0, replacement.from.offset);
  if (fragment.front().blocks[0].table && chain.IsInParagraph()) {
    // Anything open in the Chain comes from text before the range, so the offset is at least 1
    // here.
    const TextLocation before = head.Locate(replacement.from.offset - 1);
    chain.Add(*MakeEmptyParagraphLike(*before.paragraph, *before.run), 0, 1);
  }
  for (const Record& record : std::span(fragment).first(fragment.size() - 1)) {
    chain.Add(record, 0, record.Length());
    done.records.push_back(chain.TakeRecord(record));
  }
  chain.Add(fragment.back(), 0, fragment.back().Length() - 1);
  chain.AddMarks(MarksAtEnd(fragment.back()));
  // Taken before the rest is added, while the length of the Chain is the offset behind the
  // fragment. Open text that moves into a table keeps its offset, as it starts the first cell.
  done.end = {replacement.from.record + static_cast<uint32_t>(done.records.size()), chain.Length()};
  const TextLocation next = tail.Locate(replacement.to.offset);
  // Must be read before AddRest, which closes the open paragraph.
  const bool entersTable = next.table && chain.IsInParagraph();
  AddRest(chain, tail, replacement);
  done.records.push_back(chain.TakeRecord(tail));
  // The other attributes come from the record after the range, but these two from the fragment.
  done.records.back().id = fragment.back().id;
  done.records.back().isTagged = fragment.back().isTagged;

  Replacement& inverse = done.inverse;
  inverse.from = replacement.from;
  inverse.to = done.end;
  if (entersTable) {
    // The open text is now in the first cell, so undoing this needs the whole table. If "ab" stays
    // and "c" with its end mark is deleted before a table, the new table starts at 0, not at 2,
    // and the inverse must start there too.
    const TextLocation now = done.records.back().Locate(done.end.offset);
    inverse.from = std::min(inverse.from, Position{done.end.record, now.blockStart});
    inverse.to.offset = now.TableEnd();
  } else if (!next.table) {
    // A null note is stored as well. It makes the inverse remove a note that the replacement has
    // set.
    inverse.note = next.paragraph->note;
    // These marks are now at the first character after the fragment, outside the inverse's range,
    // so they are removed by count.
    inverse.removedMarkCount = MarksAtEnd(fragment.back()).size();
  }
  inverse.fragment = Cut(records, inverse.from.offset, entersTable ? next.TableEnd() : next.offset);
  return done;
}

// The fragment must be a single record, because only the blocks of the first result go into the
// cell. The record around the table keeps its own ID.
ReplaceResult ReplaceInCell(const Record& record, Replacement replacement) {
  const TextLocation place = record.Locate(replacement.from.offset);
  const Record cell = RecordOf(*place.cell);
  replacement.from.offset -= place.cellStart;
  replacement.to.offset -= place.cellStart;
  ReplaceResult done = ReplaceBlocks({&cell, 1}, replacement);
  done.records[0] = ReplaceTableBlock(record, place.block,
                                      WithCellText(*place.table, place.cellIndex, done.records[0].blocks));
  for (Position* const position : {&done.end, &done.inverse.from, &done.inverse.to})
    position->offset += place.cellStart;
  done.inverse.isInCell = true;
  return done;
}

}  // namespace

ReplaceResult Replace(std::span<const Record> records, const Replacement& replacement) {
  return replacement.isInCell ? ReplaceInCell(records.front(), replacement)
                              : ReplaceBlocks(records, replacement);
}

std::vector<Mark> GetRemainingMarks(const Record& record, uint32_t from, uint32_t to) {
  const TextLocation next = record.Locate(to);
  const uint32_t end = to - next.paragraphStart;
  // Marks such as comments apply to the text up to the next mark or change of attributes. Only the last marks
  // before `to` can therefore apply to characters that aren't deleted.
  const std::span<const Mark> deleted =
      next.paragraph->GetMarksBetween(std::max(from, next.runStart) - next.paragraphStart, end);
  std::vector<Mark> staying;
  // A mark at `to` already takes over for the text that stays. Otherwise, in a run from 0 to 10
  // with marks at 3 and 5, deleting 2 up to 7 keeps those at 5 that have no ID. If a run starts at
  // `to`, `deleted` is empty and nothing is kept.
  if (!next.paragraph->GetMarksBetween(end, end + 1).empty()) return staying;
  for (const Mark& mark : deleted)
    if (mark.offset == deleted.back().offset && IsNone(mark.id)) staying.push_back(mark);
  return staying;
}

Record MakeFragment(std::initializer_list<Block> blocks) {
  Record record;
  for (const Block& block : blocks) record.blocks.Append(block);
  record.blocks.Append({EmptyParagraph()});
  return record;
}

Record MakeFragment(std::string_view characters, const Run& prototype) {
  auto paragraph = std::make_shared<Paragraph>();
  paragraph->Append(characters, prototype);
  paragraph->Append({&kEndMark, 1}, prototype);
  Record record;
  record.blocks.Append({std::move(paragraph)});
  return record;
}

ParagraphPtr MakeEmptyParagraphLike(const Paragraph& paragraph, const Run& run) {
  auto empty = std::make_shared<Paragraph>();
  empty->attributes = paragraph.attributes;
  // The heading flag is copied too, so that an end mark added inside a heading doesn't interrupt
  // it.
  empty->Append({&kEndMark, 1}, {.attributes = run.attributes, .link = run.link, .isHeading = run.isHeading});
  return empty;
}

Record ReplaceTableBlock(const Record& record, size_t blockIndex, TablePtr table) {
  Record changed = WithoutText(record);
  changed.blocks.Append(record.blocks, 0, blockIndex);
  changed.blocks.Append({.table = std::move(table)});
  changed.blocks.Append(record.blocks, blockIndex + 1, record.blocks.size());
  return changed;
}

}  // namespace document
