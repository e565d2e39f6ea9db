/*
 * Builds changed copies of a record whose characters stay at the same offsets. TransformParagraphs
 * walks the blocks that an extent touches and hands their paragraphs to a callback; changing runs,
 * replacing a mark and most kinds of restoring are callbacks for it. A callback that returns the
 * same pointer leaves the paragraph shared with the old record. Restoring looks up the old
 * attributes by offset or cell index, so it depends on both records having the same structure.
 */
#include "controls/document/changes/text_attribute_changes.h"

#include <ranges>

#include "controls/document/changes/table_editing.h"
#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/changes/text_replacement.h"

namespace document {
namespace {

// Both ranges are half-open, so ranges that only touch don't overlap: the paragraph [3, 5) is
// outside an extent that starts at 5.
bool Overlaps(const Extent& extent, uint32_t start, uint32_t end) {
  return start < extent.to && end > extent.from;
}

// `start` begins as the offset of the table and advances over the paragraphs of all cells,
// including those that aren't chosen, because offsets run through the whole table.
TablePtr TransformCells(const TablePtr& table, uint32_t start, const Extent& extent,
                        const ParagraphChange& change) {
  std::vector<Cell> cells(table->Cells().begin(), table->Cells().end());
  bool changed = false;
  for (Cell& cell : cells) {
    const bool isChosen = !extent.cells || extent.cells->Contains(cell);
    for (const ParagraphPtr& paragraph : std::exchange(cell.paragraphs, {})) {
      const uint32_t end = start + paragraph->Length();
      cell.paragraphs.Append(isChosen && Overlaps(extent, start, end) ? change(paragraph, start) : paragraph);
      changed |= cell.paragraphs.back() != paragraph;
      start = end;
    }
  }
  // If each paragraph kept its pointer, the old table is returned and stays shared.
  return changed ? std::make_shared<const Table>(table->Format(), std::move(cells)) : table;
}

// Returns the part of the paragraph that is in the extent, as offsets in the paragraph. `start` is the offset
// of the paragraph in the record.
std::pair<uint32_t, uint32_t> ClipToParagraph(const Paragraph& paragraph, uint32_t start,
                                              const Extent& extent) {
  // The paragraph must overlap the extent, or the subtractions would wrap around. For a paragraph
  // of length 6 at offset 10, the extent [12, 14) gives {2, 4}, and an open end is cut to 6.
  return {std::max(extent.from, start) - start, std::min(extent.to - start, paragraph.Length())};
}

// Calls `change` for each run in [from, to), with the offset at which the run starts. If `change` shortens
// the run by setting an earlier end, it is called again for the rest of the run.
ParagraphPtr ChangeRuns(const ParagraphPtr& paragraph, uint32_t from, uint32_t to,
                        const std::function<void(Run&, uint32_t)>& change) {
  Paragraph result{.attributes = paragraph->attributes, .note = paragraph->note};
  result.text.reserve(paragraph->Length());
  result.Append(*paragraph, 0, from);
  bool changed = false;
  while (result.Length() < to) {
    // The copy has the same characters as the original, so its length so far is also the position
    // of the next run to read.
    const Run& old = paragraph->RunAt(result.Length());
    Run run = old;
    run.end = std::min(run.end, to);
    change(run, result.Length());
    changed |= run.attributes != old.attributes || run.link != old.link || run.object != old.object ||
               run.isHeading != old.isHeading || run.isHit != old.isHit;
    result.Append(std::string_view(paragraph->text).substr(result.Length(), run.end - result.Length()), run);
  }
  if (!changed) return paragraph;
  result.Append(*paragraph, to, paragraph->Length());
  // The changed pieces are appended as plain characters with a run, which carry no marks. As no
  // offset has moved, the old list fits the new paragraph.
  result.marks = paragraph->marks;
  return std::make_shared<const Paragraph>(std::move(result));
}

ParagraphPtr RestoreParagraph(const ParagraphPtr& paragraph, const Paragraph& before, uint32_t from,
                              uint32_t to, ChangeScope scope) {
  if (scope == ChangeScope::kMarks) {
    auto marked = std::make_shared<Paragraph>(*paragraph);
    marked->marks = before.marks;
    return marked;
  }
  // Only kRuns is limited to the extent. The other scopes that get here restore the whole
  // paragraph.
  if (scope != ChangeScope::kRuns) from = 0, to = paragraph->Length();
  const ParagraphPtr restored = ChangeRuns(paragraph, from, to, [&](Run& run, uint32_t start) {
    const Run& old = before.RunAt(start);
    // Stops at the end of the old run, so that ChangeRuns calls again for the rest. If the current
    // run is [0, 10) and the old ones were [0, 4) and [4, 10), this is called with `start` 0 and
    // then 4.
    run.end = std::min(run.end, old.end);
    run.attributes = old.attributes;
    run.link = old.link;
    run.object = old.object;
    if (scope == ChangeScope::kLevel) run.isHeading = old.isHeading;
  });
  // If the user added text to a field, empty fields with the same name in this text were lost.
  if (scope == ChangeScope::kRuns && paragraph->marks.size() == before.marks.size()) return restored;
  auto whole = std::make_shared<Paragraph>(*restored);
  if (scope == ChangeScope::kRuns) {
    whole->marks = before.marks;
    return whole;
  }
  whole->attributes = before.attributes;
  whole->note = before.note;
  return whole;
}

Record RestoreTable(const Record& record, const Record& before, uint32_t offset) {
  const TextLocation now = record.Locate(offset);
  const Table& old = *before.Locate(offset).table;
  size_t index = 0;
  const TablePtr table =
      ChangeTableCells(*now.table, {0, 0, now.table->Rows(), now.table->Columns()}, [&](Cell& cell) {
        // Pairs the cells by their index. This needs the full range above and the same cells in
        // the same order in both tables.
        const Cell& oldCell = old.Cells()[index++];
        cell.local = oldCell.local;
        cell.isHeaderRow = oldCell.isHeaderRow;
        cell.isHeaderColumn = oldCell.isHeaderColumn;
      });
  return ReplaceTableBlock(record, now.block, ChangeTableFormat(*table, old.Format()));
}

}  // namespace

Record TransformParagraphs(const Record& record, const Extent& extent, const ParagraphChange& change) {
  // Returns early for an empty extent and for one that starts at or after the end of the record,
  // where there is no block to look up.
  if (extent.from >= std::min(extent.to, record.Length())) return record;
  Record changed = record;
  const TextPieceList<Block>& blocks = record.blocks;
  size_t index = blocks.IndexAt(extent.from);
  changed.blocks = {};
  changed.blocks.Append(blocks, 0, index);
  for (; index < blocks.size() && blocks.GetStart(index) < extent.to; ++index) {
    const Block& block = blocks[index];
    const uint32_t start = blocks.GetStart(index);
    changed.blocks.Append(block.table ? Block{.table = TransformCells(block.table, start, extent, change)}
                                      : Block{change(block.paragraph, start)});
  }
  changed.blocks.Append(blocks, index, blocks.size());
  return changed;
}

Record TransformRuns(const Record& record, const Extent& extent, const RunChange& change) {
  return TransformParagraphs(record, extent, [&](const ParagraphPtr& paragraph, uint32_t start) {
    const auto [from, to] = ClipToParagraph(*paragraph, start, extent);
    return ChangeRuns(paragraph, from, to, [&](Run& run, uint32_t) { change(*paragraph, run); });
  });
}

Record ReplaceMark(const Record& record, uint32_t offset, Mark::Kind markKind, const tagTAVID& id) {
  return TransformParagraphs(
      record, {offset, offset + 1}, [&](const ParagraphPtr& paragraph, uint32_t start) {
        auto marked = std::make_shared<Paragraph>(*paragraph);
        std::vector<Mark>& marks = marked->marks;
        const auto here = std::ranges::equal_range(marks, offset - start, {}, &Mark::offset);
        auto at = here.end();
        // Searches backwards among the marks at this offset, which works because the list is
        // sorted by offset. The new mark takes the place of the erased one, so the order of the
        // others stays. Without a match, it goes after the last mark at this offset.
        const auto backwards = here | std::views::reverse;
        if (const auto last = std::ranges::find(backwards, markKind, &Mark::kind); last != backwards.end())
          at = marks.erase(std::prev(last.base()));
        if (!IsNone(id)) marks.insert(at, {offset - start, markKind, id});
        return marked;
      });
}

Record RestoreAttributes(const Record& record, const Record& originalRecord, const Extent& extent,
                         ChangeScope scope) {
  // The flags aren't restored run by run. The old heading range is computed and applied to the
  // whole record, whatever the extent is.
  if (scope == ChangeScope::kHeading) return WithHeading(record, GetHeadingText(originalRecord));
  if (scope == ChangeScope::kTable) return RestoreTable(record, originalRecord, extent.from);
  if (scope == ChangeScope::kGroups) {
    Record grouped = record;
    grouped.groups = originalRecord.groups;
    return grouped;
  }
  Record restored = TransformParagraphs(record, extent, [&](const ParagraphPtr& paragraph, uint32_t start) {
    const auto [from, to] = ClipToParagraph(*paragraph, start, extent);
    return RestoreParagraph(paragraph, *originalRecord.Locate(start).paragraph, from, to, scope);
  });
  if (scope == ChangeScope::kLevel) restored.level = originalRecord.level;
  return restored;
}

}  // namespace document
