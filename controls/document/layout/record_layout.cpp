#include "controls/document/layout/record_layout.h"

#include <cmath>
#include <limits>

namespace document {
namespace {

// Returns the last item that begins at or before `place`, or else the first item. `begin` is the member with
// the start of an item.
template <class Item, class Value>
const Item& Holding(const std::vector<Item>& items, Value place, Value Item::*begin) {
  return *(std::ranges::upper_bound(items.begin() + 1, items.end(), place, {}, begin) - 1);
}

// Returns the position of a passage in a table cell. `WithLine` then adds the line.
LineBox InCell(const LayoutBlock& slot, size_t index, const CellPassage& within) {
  const Cell& cell = slot.table->table->Cells()[index];
  return {.passage = &within.passage,
          .passageStart = slot.start + within.start,
          .left = slot.table->columnEdges[cell.column] + slot.table->gap,
          .top = slot.top + within.top,
          .table = slot.table.get(),
          .cell = &cell,
          .tableTop = slot.top};
}

LineBox InPassage(const LayoutBlock& slot) {
  return {.passage = slot.passage.get(), .passageStart = slot.start, .left = slot.left, .top = slot.top};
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
  for (const Line& line : passage->lines) right = std::max(right, line.right);
  return left + std::llround(typesetter.ToExactUnits(right));
}

std::vector<PlacedCharacter> LineBox::GetPlacedCharacters(Typesetter& typesetter) const {
  std::vector<PlacedCharacter> characters = PlaceCharacters(typesetter, *passage, *line);
  for (PlacedCharacter& placed : characters) {
    placed.offset += passageStart;
    placed.x += static_cast<double>(left);
  }
  return characters;
}

void RecordLayout::SetText(Record record) {
  const Sequence<Block>&before = record_.blocks, &after = record.blocks;
  const size_t most = record.level == record_.level ? std::min(before.size(), after.size()) : 0;
  size_t head = 0, tail = 0;
  while (head < most && before[head] == after[head]) ++head;
  while (head + tail < most && before[before.size() - 1 - tail] == after[after.size() - 1 - tail]) ++tail;

  // A passage must also be laid out again if only the block after it has changed, because it may continue
  // there.
  const uint32_t changedFrom = before.StartOf(head), sameFrom = before.StartOf(before.size() - tail);
  std::erase_if(reusableBlocks_,
                [&](const LayoutBlock& slot) { return slot.start < std::max(sameFrom, LaidOutLength()); });
  const auto hasChanged = [&](const LayoutBlock& slot) {
    return slot.CompleteEnd() > changedFrom || (slot.passage && slot.end == changedFrom);
  };
  for (; !blocks_.empty() && hasChanged(blocks_.back()); blocks_.pop_back()) {
    if (blocks_.back().start <= changedFrom && changedFrom < blocks_.back().CompleteEnd())
      changedBlock_ = blocks_.back();
    if (blocks_.back().start >= sameFrom) reusableBlocks_.push_back(std::move(blocks_.back()));
  }
  if (record.level != record_.level) changedBlock_ = {};
  const uint32_t growth = record.Length() - record_.Length();
  for (LayoutBlock& slot : reusableBlocks_) slot.start += growth, slot.end += growth;
  record_ = std::move(record);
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
  return block.end == record_.Length() && block.end - block.start == 1 && !blocks_.empty() &&
         blocks_.back().table && !blocks_.back().table->isHidden;
}

bool RecordLayout::IsFollowedByParagraph(size_t block) const {
  return block + 1 < record_.blocks.size() && record_.blocks[block + 1].paragraph;
}

LayoutBlock RecordLayout::StartNextBlock() {
  const uint32_t start = LaidOutLength();
  while (!reusableBlocks_.empty() && reusableBlocks_.back().start < start) reusableBlocks_.pop_back();
  LayoutBlock slot{.start = start, .end = start};
  if (!reusableBlocks_.empty() && reusableBlocks_.back().start == start) {
    slot = std::move(reusableBlocks_.back());
    reusableBlocks_.pop_back();
    changedBlock_ = {};
  } else if (size_t block = record_.blocks.IndexAt(start);
             const TablePtr& table = record_.blocks[block].table) {
    slot.table = std::make_shared<TableLayout>(LayOutColumns(typesetter_, table, area_, IsHidden(*table)));
    slot.left = area_.GetLeftEdge(slot.Right(typesetter_));
    for (int64_t& edge : slot.table->columnEdges) edge += slot.left;
  } else {
    Sequence<ParagraphPtr> joined;
    joined.Append(record_.blocks[block].paragraph);
    while (IsFollowedByParagraph(block) && HasHiddenEnd(typesetter_, record_.level, *joined.back()))
      joined.Append(record_.blocks[++block].paragraph);
    const Passage* const former = changedBlock_.start == start ? changedBlock_.passage.get() : nullptr;
    slot.passage = std::make_shared<const Passage>(
        BreakLines(typesetter_, record_.level, std::move(joined), {area_.width}, former));
    slot.left = area_.GetLeftEdge(slot.Right(typesetter_));
    slot.end = record_.blocks.EndOf(block);
  }
  slot.top = blocks_.empty() ? 0 : blocks_.back().bottom;
  slot.bottom = slot.top + (IsOnlyEndMark(slot) ? 0 : slot.Height());
  return slot;
}

void RecordLayout::LayOutNextPart() {
  if (blocks_.empty() || blocks_.back().IsComplete()) blocks_.push_back(StartNextBlock());
  LayoutBlock& slot = blocks_.back();
  if (!slot.IsComplete()) {
    const TableLayout* const former = changedBlock_.start == slot.start ? changedBlock_.table.get() : nullptr;
    LayOutRow(typesetter_, record_.level, *slot.table, former);
    slot.end = slot.start + slot.table->LaidOutLength();
    slot.bottom = slot.top + slot.Height();
  }
  if (slot.IsComplete() && changedBlock_.start <= slot.start) changedBlock_ = {};
}

const LayoutBlock& RecordLayout::LayOutNextBlock() {
  do LayOutNextPart();
  while (!blocks_.back().IsComplete());
  return blocks_.back();
}

int64_t RecordLayout::MeasureHeightUpTo(int64_t y) {
  while (blocks_.empty() || (blocks_.back().bottom < y && !IsComplete())) LayOutNextPart();
  return blocks_.back().bottom;
}

int64_t RecordLayout::Height() {
  return MeasureHeightUpTo(std::numeric_limits<int64_t>::max());
}

int64_t RecordLayout::EstimatedHeight() {
  const int64_t known = MeasureHeightUpTo(0);
  const double rest = static_cast<double>(record_.Length() - LaidOutLength()) / LaidOutLength();
  return known + static_cast<int64_t>(std::min(static_cast<double>(known) * rest, 1e15));
}

std::span<const LayoutBlock> RecordLayout::GetBlocksBetween(int64_t top, int64_t bottom) {
  MeasureHeightUpTo(bottom);
  const auto first = std::ranges::upper_bound(blocks_, top, {}, &LayoutBlock::bottom);
  return {first, std::ranges::lower_bound(first, blocks_.end(), bottom, {}, &LayoutBlock::top)};
}

LineBox RecordLayout::FindLine(uint32_t offset) {
  offset = std::min(offset, record_.Length() - 1);
  while (LaidOutLength() <= offset) LayOutNextPart();
  const LayoutBlock& slot = Holding(blocks_, offset, &LayoutBlock::start);
  LineBox box = InPassage(slot);
  if (slot.table) {
    const size_t index = slot.table->table->Cells().IndexAt(offset - slot.start);
    box = InCell(slot, index, Holding(slot.table->cells[index], offset - slot.start, &CellPassage::start));
  }
  return WithLine(box, box.passage->FindLine(offset - box.passageStart));
}

LineBox RecordLayout::FindLineAt(int64_t x, int64_t y) {
  MeasureHeightUpTo(y + 1);
  const LayoutBlock& slot = Holding(blocks_, y, &LayoutBlock::top);
  LineBox box = InPassage(slot);
  if (slot.table) {
    const size_t index =
        slot.table->table->CellIndexAt(slot.table->RowAt(y - slot.top), slot.table->ColumnAt(x));
    box = InCell(slot, index, Holding(slot.table->cells[index], y - slot.top, &CellPassage::top));
  }
  return WithLine(box, box.passage->FindLineAt(y - box.top));
}

const CharLook& RecordLayout::GetLook(const TextLocation& location) const {
  return typesetter_.GetLook(typesetter_.GetLook(record_.level, *location.paragraph), *location.run);
}

bool RecordLayout::IsHidden(const TextLocation& location) const {
  if (!GetLook(location).isHidden) return false;
  if (location.Character() != kEndMark) return true;
  if (!location.table) return IsFollowedByParagraph(location.block);
  return location.ParagraphEnd() != location.CellEnd() || IsHidden(*location.table);
}

bool RecordLayout::IsHidden(const Table& table) const {
  if (std::exchange(lastCheckedTable_, &table) != &table)
    isTableHidden_ = document::IsHidden(typesetter_, record_.level, table);
  return isTableHidden_;
}

}  // namespace document
