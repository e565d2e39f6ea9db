/*
 * Finds positions in a record and rebuilds records with changed paragraphs. `Locate` descends from
 * the block through the table cell, if there is one, to the paragraph and run. `ForEachParagraph`
 * calls it once per paragraph, and `ForEachRun` refines each of those steps. `TransformParagraphs`
 * leaves the original record untouched and reuses tables in which no paragraph was replaced.
 */
#include "controls/document/text/formatted_record_text.h"

#include <algorithm>

namespace document {
namespace {

TablePtr TransformCells(const TablePtr& table,
                        const std::function<ParagraphPtr(const ParagraphPtr&)>& change) {
  std::vector<Cell> cells(table->Cells().begin(), table->Cells().end());
  bool changed = false;
  for (Cell& cell : cells) {
    TextPieceList<ParagraphPtr> paragraphs;
    for (const ParagraphPtr& paragraph : cell.paragraphs) {
      paragraphs.Append(change(paragraph));
      // Compares pointers, not contents. `change` must therefore return the pointer it was given
      // if the table is to be reused.
      changed |= paragraphs.back() != paragraph;
    }
    cell.paragraphs = std::move(paragraphs);
  }
  return changed ? std::make_shared<const Table>(table->Format(), std::move(cells)) : table;
}

}  // namespace

Record Record::MakeEmpty() {
  Record record;
  record.blocks.Append({EmptyParagraph()});
  return record;
}

Record Record::MakeError(std::string_view text) {
  std::string line(text);
  std::ranges::replace_if(line, IsControl, ' ');
  auto paragraph = std::make_shared<Paragraph>();
  // The end mark is added after the replacement above, which therefore can't affect it. An empty
  // message still gives a paragraph with an end mark.
  paragraph->Append(line + kEndMark, Run{});
  Record record{.isError = true};
  record.blocks.Append({std::move(paragraph)});
  return record;
}

TextLocation Record::Locate(uint32_t offset) const {
  // Relies on a length of at least 1, since 0 - 1 would wrap around. With a length of 10, offset
  // 15 becomes 9.
  TextLocation location{.offset = std::min(offset, Length() - 1)};
  location.block = blocks.IndexAt(location.offset);
  location.paragraphStart = location.blockStart = blocks.GetStart(location.block);
  location.paragraph = blocks[location.block].paragraph.get();
  location.table = blocks[location.block].table.get();
  if (location.table) {
    // Each lookup uses an offset relative to its container. For offset 130 in a table that starts
    // at 100, the cell is looked up with 30. If it starts at 120, the paragraph is looked up with
    // 10.
    const TextPieceList<Cell>& cells = location.table->Cells();
    location.cellIndex = cells.IndexAt(location.offset - location.blockStart);
    location.cell = &cells[location.cellIndex];
    location.cellStart = location.blockStart + cells.GetStart(location.cellIndex);
    const size_t index = location.cell->paragraphs.IndexAt(location.offset - location.cellStart);
    location.paragraph = location.cell->paragraphs[index].get();
    location.paragraphStart = location.cellStart + location.cell->paragraphs.GetStart(index);
  }
  const size_t run = location.paragraph->RunIndexAt(location.offset - location.paragraphStart);
  location.run = &location.paragraph->runs[run];
  location.runStart = location.paragraphStart + location.paragraph->RunStart(run);
  return location;
}

bool Record::ForEachParagraph(uint32_t from, uint32_t to,
                              const std::function<bool(const TextLocation&)>& visit) const {
  // Without the limit to `Length()`, a larger `to` would never end the loop, because `Locate`
  // would keep returning the last character.
  while (from < std::min(to, Length())) {
    const TextLocation location = Locate(from);
    if (!visit(location)) return false;
    from = location.ParagraphEnd();
  }
  return true;
}

bool Record::ForEachRun(uint32_t from, uint32_t to,
                        const std::function<bool(const TextLocation&)>& visit) const {
  return ForEachParagraph(from, to, [&](TextLocation location) {
    for (const uint32_t end = std::min(to, location.ParagraphEnd()); location.offset < end; ++location.run) {
      if (!visit(location)) return false;
      // `RunEnd` must be read before the loop moves on to the next run. For runs that end at 4 and
      // 10 and the range [2, 6), the visited offsets are 2 and 4.
      location.offset = location.runStart = location.RunEnd();
    }
    return true;
  });
}

Record Record::TransformParagraphs(const std::function<ParagraphPtr(const ParagraphPtr&)>& change) const {
  // Copying first preserves the ID, level, groups and flags. Only the blocks are built anew.
  Record record = *this;
  record.blocks = {};
  for (const Block& block : blocks) {
    record.blocks.Append(block.table ? Block{.table = document::TransformCells(block.table, change)}
                                     : Block{change(block.paragraph)});
  }
  return record;
}

}  // namespace document
