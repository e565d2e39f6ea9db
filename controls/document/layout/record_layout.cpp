/*
 * Arranges the blocks of a record, which are passages and tables, below each other, and finds
 * lines by offset or by position. Layout is lazy: queries call `LayOutNextPart` until the blocks
 * reach far enough, and each call adds a passage or a table row. `SetText` removes the blocks that
 * a change affects, but keeps unchanged ones behind it in `reusableBlocks_` and the changed one in
 * `changedBlock_`, and `StartNextBlock` picks them up again. `Reset` discards all of this, because
 * a different area invalidates every position.
 */
#include "controls/document/layout/record_layout.h"

#include <cmath>
#include <limits>

namespace document {
namespace {

// Returns the last item that begins at or before `position`, or else the first item. `begin` is the member
// that contains the start of an item.
template <class Item, class Value>
const Item& FindItemAt(const std::vector<Item>& items, Value position, Value Item::*begin) {
  // The items must be sorted and not empty. The search skips the first item, so the step back is
  // always possible: with starts 0, 10 and 25, position 12 finds 25 and returns the item at 10.
  return *(std::ranges::upper_bound(items.begin() + 1, items.end(), position, {}, begin) - 1);
}

// Returns a `LineBox` for a passage in a table cell. Its `line` isn't set; use `WithLine` to add one.
LineBox MakeBoxInCell(const LayoutBlock& block, size_t index, const CellPassage& within) {
  const Cell& cell = block.table->table->Cells()[index];
  // The box points into the layout of the block, so it must not be used after that layout is gone.
  // Offsets and heights in the cell are relative to the table, and are converted to those of the
  // record here.
  return {.passage = &within.passage,
          .passageStart = block.start + within.start,
          .left = block.table->columnEdges[cell.column] + block.table->gap,
          .top = block.top + within.top,
          .table = block.table.get(),
          .cell = &cell,
          .tableTop = block.top};
}

LineBox MakeBoxInPassage(const LayoutBlock& block) {
  return {.passage = block.passage.get(), .passageStart = block.start, .left = block.left, .top = block.top};
}

LineBox WithLine(LineBox box, const Line& line) {
  box.line = &line;
  box.top += line.top;
  return box;
}

}  // namespace

int64_t LayoutBlock::Right(const Typesetter& typesetter) const {
  if (table) return table->columnEdges.back() - table->gap;
  double right = passage->right;
  // A line can extend beyond the right edge of its passage, so the widest one counts.
  for (const Line& line : passage->lines) right = std::max(right, line.right);
  return left + std::llround(typesetter.ToExactDeviceUnits(right));
}

std::vector<PlacedCharacter> LineBox::GetPlacedCharacters(Typesetter& typesetter) const {
  std::vector<PlacedCharacter> characters = PlaceCharacters(typesetter, *passage, *line);
  for (PlacedCharacter& placed : characters) {
    // `PlaceCharacters` counts from the passage. Adding its start and left edge gives offsets and
    // positions that can be compared across blocks.
    placed.offset += passageStart;
    placed.x += static_cast<double>(left);
  }
  return characters;
}

void RecordLayout::SetText(Record record) {
  const TextPieceList<Block>&before = record_.blocks, &after = record.blocks;
  // At a different level nothing counts as common, so every block is laid out again.
  const size_t maxCommon = record.level == record_.level ? std::min(before.size(), after.size()) : 0;
  size_t head = 0, tail = 0;
  while (head < maxCommon && before[head] == after[head]) ++head;
  while (head + tail < maxCommon && before[before.size() - 1 - tail] == after[after.size() - 1 - tail])
    ++tail;

  // If the block directly after a passage has changed, the passage must be laid out again, too, because it
  // may now continue in that block.
  const uint32_t changedFrom = before.GetStart(head), unchangedFrom = before.GetStart(before.size() - tail);
  // Blocks left over from an earlier change are still useful if they are in the unchanged tail and
  // behind everything laid out so far. Removing the others also keeps the list sorted, with the
  // earliest block at the back.
  std::erase_if(reusableBlocks_, [&](const LayoutBlock& block) {
    return block.start < std::max(unchangedFrom, LaidOutLength());
  });
  const auto hasChanged = [&](const LayoutBlock& block) {
    return block.CompleteEnd() > changedFrom || (block.passage && block.end == changedFrom);
  };
  // If blocks start at 0, 10 and 20 and only the second one changes, `changedFrom` is 10 and
  // `unchangedFrom` is 20. The third block becomes reusable, the second is kept as
  // `changedBlock_`, and the first is removed too if it is a passage, as it ends at 10.
  for (; !blocks_.empty() && hasChanged(blocks_.back()); blocks_.pop_back()) {
    if (blocks_.back().start <= changedFrom && changedFrom < blocks_.back().CompleteEnd())
      changedBlock_ = blocks_.back();
    // After a pure insertion, a block can be both the changed one and reusable. It is therefore
    // copied above before it is moved here.
    if (blocks_.back().start >= unchangedFrom) reusableBlocks_.push_back(std::move(blocks_.back()));
  }
  if (record.level != record_.level) changedBlock_ = {};
  // If the text gets shorter, this wraps around, and so do the additions below: from length 10 to
  // 7, a start of 8 still becomes 5. The old length is needed, so this comes before `record_` is
  // replaced.
  const uint32_t growth = record.Length() - record_.Length();
  for (LayoutBlock& block : reusableBlocks_) block.start += growth, block.end += growth;
  record_ = std::move(record);
  // The cached answer is tied to the address of a table, which means nothing once the record has
  // been replaced.
  lastCheckedTable_ = nullptr;
}

void RecordLayout::Reset(TextAreaWidth area) {
  area_ = area;
  blocks_.clear();
  reusableBlocks_.clear();
  changedBlock_ = {};
  lastCheckedTable_ = nullptr;
}

// Reports whether the block is an empty paragraph after a table at the end of the record. Every record must
// end with a paragraph, but an empty one after a table isn't shown.
bool RecordLayout::IsOnlyEndMark(const LayoutBlock& block) const {
  // The block isn't in `blocks_` yet, so `blocks_.back()` is the one before it. After a hidden
  // table, the paragraph keeps its height.
  return block.end == record_.Length() && block.end - block.start == 1 && !blocks_.empty() &&
         blocks_.back().table && !blocks_.back().table->isHidden;
}

bool RecordLayout::IsFollowedByParagraph(size_t block) const {
  return block + 1 < record_.blocks.size() && record_.blocks[block + 1].paragraph;
}

LayoutBlock RecordLayout::StartNextBlock() {
  const uint32_t start = LaidOutLength();
  while (!reusableBlocks_.empty() && reusableBlocks_.back().start < start) reusableBlocks_.pop_back();
  LayoutBlock block{.start = start, .end = start};
  if (!reusableBlocks_.empty() && reusableBlocks_.back().start == start) {
    // Only the vertical position of a reused block has to be calculated again, which happens at
    // the end.
    block = std::move(reusableBlocks_.back());
    reusableBlocks_.pop_back();
    changedBlock_ = {};
  } else if (size_t index = record_.blocks.IndexAt(start);
             const TablePtr& table = record_.blocks[index].table) {
    block.table = std::make_shared<TableLayout>(LayOutColumns(typesetter_, table, area_, IsHidden(*table)));
    // `block.left` is still 0 here, so `Right` returns the width that the area needs to align the
    // block. The column edges are moved only afterwards, because `Right` is derived from them.
    block.left = area_.GetLeftEdge(block.Right(typesetter_));
    for (int64_t& edge : block.table->columnEdges) edge += block.left;
  } else {
    TextPieceList<ParagraphPtr> joined;
    joined.Append(record_.blocks[index].paragraph);
    // A hidden end mark has no effect before a table or at the end of the record, where there is
    // no paragraph to continue in.
    while (IsFollowedByParagraph(index) && HasHiddenEnd(typesetter_, record_.level, *joined.back()))
      joined.Append(record_.blocks[++index].paragraph);
    const ParagraphLines* const previous =
        changedBlock_.start == start ? changedBlock_.passage.get() : nullptr;
    block.passage = std::make_shared<const ParagraphLines>(
        BreakLines(typesetter_, record_.level, std::move(joined), {area_.width}, previous));
    block.left = area_.GetLeftEdge(block.Right(typesetter_));
    block.end = record_.blocks.GetEnd(index);
  }
  block.top = blocks_.empty() ? 0 : blocks_.back().bottom;
  block.bottom = block.top + (IsOnlyEndMark(block) ? 0 : block.Height());
  return block;
}

void RecordLayout::LayOutNextPart() {
  // A new table has columns but no rows yet, so its first row is added below in the same call.
  // There must be text left to lay out.
  if (blocks_.empty() || blocks_.back().IsComplete()) blocks_.push_back(StartNextBlock());
  LayoutBlock& block = blocks_.back();
  if (!block.IsComplete()) {
    const TableLayout* const previous =
        changedBlock_.start == block.start ? changedBlock_.table.get() : nullptr;
    LayOutRow(typesetter_, record_.level, *block.table, previous);
    block.end = block.start + block.table->LaidOutLength();
    block.bottom = block.top + block.Height();
  }
  // Once layout has passed the changed block, its old version can't speed up anything.
  if (block.IsComplete() && changedBlock_.start <= block.start) changedBlock_ = {};
}

const LayoutBlock& RecordLayout::LayOutNextBlock() {
  do LayOutNextPart();
  while (!blocks_.back().IsComplete());
  return blocks_.back();
}

// Lays out at least one part, so there is always a last block. The result can be less than `y` if
// the record ends before it.
int64_t RecordLayout::MeasureHeightUpTo(int64_t y) {
  while (blocks_.empty() || (blocks_.back().bottom < y && !IsComplete())) LayOutNextPart();
  return blocks_.back().bottom;
}

int64_t RecordLayout::Height() {
  return MeasureHeightUpTo(std::numeric_limits<int64_t>::max());
}

int64_t RecordLayout::EstimatedHeight() {
  const int64_t known = MeasureHeightUpTo(0);
  // Assumes that the rest is as dense as the known part: if 200 of 1000 characters take 300 units,
  // the rest is 4 times as long, and the estimate is 1500. The limit keeps the conversion to an
  // integer from overflowing.
  const double rest = static_cast<double>(record_.Length() - LaidOutLength()) / LaidOutLength();
  return known + static_cast<int64_t>(std::min(static_cast<double>(known) * rest, 1e15));
}

std::span<const LayoutBlock> RecordLayout::GetBlocksBetween(int64_t top, int64_t bottom) {
  MeasureHeightUpTo(bottom);
  // Blocks that merely touch the range are left out. With blocks at 0–100, 100–250 and 250–300,
  // the range from 100 to 250 contains only the second. The span becomes invalid when more blocks
  // are added.
  const auto first = std::ranges::upper_bound(blocks_, top, {}, &LayoutBlock::bottom);
  return {first, std::ranges::lower_bound(first, blocks_.end(), bottom, {}, &LayoutBlock::top)};
}

LineBox RecordLayout::FindLine(uint32_t offset) {
  // An offset behind the end is moved to the last character, as the loop below could never reach
  // it.
  offset = std::min(offset, record_.Length() - 1);
  while (LaidOutLength() <= offset) LayOutNextPart();
  const LayoutBlock& block = FindItemAt(blocks_, offset, &LayoutBlock::start);
  LineBox box = MakeBoxInPassage(block);
  if (block.table) {
    // Cells count offsets from the start of the table. If the table starts at 100 and a passage at
    // 20 within it, offset 125 is character 5 of that passage.
    const size_t index = block.table->table->Cells().IndexAt(offset - block.start);
    box = MakeBoxInCell(block, index,
                        FindItemAt(block.table->cells[index], offset - block.start, &CellPassage::start));
  }
  return WithLine(box, box.passage->FindLine(offset - box.passageStart));
}

LineBox RecordLayout::FindLineAt(int64_t x, int64_t y) {
  // A block that ends exactly at `y` doesn't contain it, so layout must go one unit further.
  MeasureHeightUpTo(y + 1);
  const LayoutBlock& block = FindItemAt(blocks_, y, &LayoutBlock::top);
  LineBox box = MakeBoxInPassage(block);
  if (block.table) {
    const size_t index =
        block.table->table->CellIndexAt(block.table->RowAt(y - block.top), block.table->ColumnAt(x));
    box =
        MakeBoxInCell(block, index, FindItemAt(block.table->cells[index], y - block.top, &CellPassage::top));
  }
  return WithLine(box, box.passage->FindLineAt(y - box.top));
}

const CharLook& RecordLayout::GetCharLook(const TextLocation& location) const {
  return typesetter_.GetCharLook(typesetter_.GetParaLook(record_.level, *location.paragraph), *location.run);
}

bool RecordLayout::IsHidden(const TextLocation& location) const {
  if (!GetCharLook(location).isHidden) return false;
  if (location.Character() != kEndMark) return true;
  // Matches how passages are joined: a hidden end mark disappears only if another paragraph
  // follows. The last one in a cell stays visible unless the whole table is hidden.
  if (!location.table) return IsFollowedByParagraph(location.block);
  return location.ParagraphEnd() != location.CellEnd() || IsHidden(*location.table);
}

bool RecordLayout::IsHidden(const Table& table) const {
  // Remembers the answer for one table, so asking about many characters of the same table checks
  // it only once.
  if (std::exchange(lastCheckedTable_, &table) != &table)
    isTableHidden_ = document::IsHidden(typesetter_, record_.level, table);
  return isTableHidden_;
}

}  // namespace document
