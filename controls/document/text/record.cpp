/*
 * Finds what holds a character of a record, and makes records with changed paragraphs. `Locate`
 * goes down from block to cell, paragraph and run, and turns each nested start into an offset in
 * the record. The visiting methods call it once for each paragraph and step through the runs from
 * there.
 */
#include "controls/document/text/record.h"

#include <algorithm>

namespace document {
namespace {

TablePtr Transformed(const TablePtr& table, const std::function<ParagraphPtr(const ParagraphPtr&)>& change) {
  std::vector<Cell> cells(table->Cells().begin(), table->Cells().end());
  bool changed = false;
  for (Cell& cell : cells) {
    Sequence<ParagraphPtr> paragraphs;
    for (const ParagraphPtr& paragraph : cell.paragraphs) {
      paragraphs.Append(change(paragraph));
      // Compares pointers, not contents: `change` must return the pointer it got, or the table
      // counts as changed and is built anew.
      changed |= paragraphs.back() != paragraph;
    }
    cell.paragraphs = std::move(paragraphs);
  }
  return changed ? std::make_shared<const Table>(table->Format(), std::move(cells)) : table;
}

}  // namespace

Record Record::Empty() {
  Record record;
  record.blocks.Append({EmptyParagraph()});
  return record;
}

Record Record::Error(std::string_view text) {
  std::string line(text);
  // A control character in the message could otherwise pass for an end mark or an object.
  std::ranges::replace_if(line, IsControl, ' ');
  auto paragraph = std::make_shared<Paragraph>();
  paragraph->Append(line + kEndMark, Run{});
  Record record{.isError = true};
  record.blocks.Append({std::move(paragraph)});
  return record;
}

TextLocation Record::Locate(uint32_t offset) const {
  // The record must hold at least one character, because `Length() - 1` would wrap around at 0.
  TextLocation place{.offset = std::min(offset, Length() - 1)};
  place.block = blocks.IndexAt(place.offset);
  place.paragraphStart = place.blockStart = blocks.StartOf(place.block);
  place.paragraph = blocks[place.block].paragraph.get();
  place.table = blocks[place.block].table.get();
  if (place.table) {
    const Sequence<Cell>& cells = place.table->Cells();
    place.cellIndex = cells.IndexAt(place.offset - place.blockStart);
    place.cell = &cells[place.cellIndex];
    place.cellStart = place.blockStart + cells.StartOf(place.cellIndex);
    const size_t index = place.cell->paragraphs.IndexAt(place.offset - place.cellStart);
    place.paragraph = place.cell->paragraphs[index].get();
    // In a table, this replaces the start set above. With a block at 10, a cell at 4 in it and a
    // paragraph at 2 in the cell, the paragraph starts at 16.
    place.paragraphStart = place.cellStart + place.cell->paragraphs.StartOf(index);
  }
  const size_t run = place.paragraph->RunIndexAt(place.offset - place.paragraphStart);
  place.run = &place.paragraph->runs[run];
  place.runStart = place.paragraphStart + place.paragraph->RunStart(run);
  return place;
}

bool Record::ForEachParagraph(uint32_t from, uint32_t to,
                              const std::function<bool(const TextLocation&)>& visit) const {
  // Without the limit to `Length()`, a larger `to` would loop forever, since `Locate` keeps
  // returning the last paragraph.
  while (from < std::min(to, Length())) {
    const TextLocation place = Locate(from);
    if (!visit(place)) return false;
    from = place.ParagraphEnd();
  }
  return true;
}

bool Record::ForEachRun(uint32_t from, uint32_t to,
                        const std::function<bool(const TextLocation&)>& visit) const {
  return ForEachParagraph(from, to, [&](TextLocation place) {
    // The place is a copy, so it can be moved from run to run. Its first offset may lie inside a
    // run.
    for (const uint32_t end = std::min(to, place.ParagraphEnd()); place.offset < end; ++place.run) {
      if (!visit(place)) return false;
      place.offset = place.runStart = place.RunEnd();
    }
    return true;
  });
}

Record Record::TransformParagraphs(const std::function<ParagraphPtr(const ParagraphPtr&)>& change) const {
  // Copies the ID, level, groups and flags along; only the blocks are replaced.
  Record record = *this;
  record.blocks = {};
  for (const Block& block : blocks) {
    record.blocks.Append(block.table ? Block{.table = document::Transformed(block.table, change)}
                                     : Block{change(block.paragraph)});
  }
  return record;
}

}  // namespace document
