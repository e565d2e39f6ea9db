#include "controls/document/layout/record_layout.h"

#include <cmath>
#include <limits>

namespace document {
namespace {

// The last one that does not begin behind the place, else the first.
template <class Item, class Value>
const Item& Holding(const std::vector<Item>& items, Value place, Value Item::*begin) {
  return *(std::ranges::upper_bound(items.begin() + 1, items.end(), place, {}, begin) - 1);
}

// A box whose line is still to be chosen.
LineBox InCell(const Slot& slot, size_t index, const CellPassage& within) {
  const Cell& cell = slot.table->table->Cells()[index];
  return {.passage = &within.passage,
          .passageStart = slot.start + within.start,
          .left = slot.table->columnEdges[cell.column] + slot.table->gap,
          .top = slot.top + within.top,
          .table = slot.table.get(),
          .cell = &cell,
          .tableTop = slot.top};
}

LineBox InPassage(const Slot& slot) {
  return {.passage = slot.passage.get(), .passageStart = slot.start, .left = slot.left, .top = slot.top};
}

LineBox WithLine(LineBox box, const Line& line) {
  box.line = &line;
  box.top += line.top;
  return box;
}

}  // namespace

int64_t Slot::Right(const Typesetter& typesetter) const {
  if (table) return table->columnEdges.back() - table->gap;
  double right = passage->right;
  for (const Line& line : passage->lines) right = std::max(right, line.right);
  return left + std::llround(typesetter.ExactUnits(right));
}

std::vector<Placed> LineBox::Characters(Typesetter& typesetter) const {
  std::vector<Placed> characters = PlaceLine(typesetter, *passage, *line);
  for (Placed& placed : characters) {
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

  // Where a passage ends depends on the block behind it too.
  const uint32_t changedFrom = before.StartOf(head), sameFrom = before.StartOf(before.size() - tail);
  std::erase_if(kept_, [&](const Slot& slot) { return slot.start < std::max(sameFrom, LaidOutLength()); });
  const auto hasChanged = [&](const Slot& slot) {
    return slot.WholeEnd() > changedFrom || (slot.passage && slot.end == changedFrom);
  };
  for (; !slots_.empty() && hasChanged(slots_.back()); slots_.pop_back()) {
    if (slots_.back().start <= changedFrom && changedFrom < slots_.back().WholeEnd()) former_ = slots_.back();
    if (slots_.back().start >= sameFrom) kept_.push_back(std::move(slots_.back()));
  }
  if (record.level != record_.level) former_ = {};
  const uint32_t growth = record.Length() - record_.Length();
  for (Slot& slot : kept_) slot.start += growth, slot.end += growth;
  record_ = std::move(record);
  askedTable_ = nullptr;
}

void RecordLayout::Reset(TextRoom room) {
  room_ = room;
  slots_.clear();
  kept_.clear();
  former_ = {};
  askedTable_ = nullptr;
}

// The paragraph that every record must end with, while nobody has written anything behind the table.
bool RecordLayout::IsBareEnd(const Slot& slot) const {
  return slot.end == record_.Length() && slot.end - slot.start == 1 && !slots_.empty() &&
         slots_.back().table && !slots_.back().table->isHidden;
}

bool RecordLayout::IsFollowedByParagraph(size_t block) const {
  return block + 1 < record_.blocks.size() && record_.blocks[block + 1].paragraph;
}

Slot RecordLayout::NextSlot() {
  const uint32_t start = LaidOutLength();
  while (!kept_.empty() && kept_.back().start < start) kept_.pop_back();
  Slot slot{.start = start, .end = start};
  if (!kept_.empty() && kept_.back().start == start) {
    slot = std::move(kept_.back());
    kept_.pop_back();
    former_ = {};
  } else if (size_t block = record_.blocks.IndexAt(start);
             const TablePtr& table = record_.blocks[block].table) {
    slot.table = std::make_shared<TableLayout>(LayOutColumns(typesetter_, table, room_, IsHidden(*table)));
    slot.left = room_.LeftOf(slot.Right(typesetter_));
    for (int64_t& edge : slot.table->columnEdges) edge += slot.left;
  } else {
    Sequence<ParagraphPtr> joined;
    joined.Append(record_.blocks[block].paragraph);
    while (IsFollowedByParagraph(block) && HasHiddenEnd(typesetter_, record_.level, *joined.back()))
      joined.Append(record_.blocks[++block].paragraph);
    const Passage* const former = former_.start == start ? former_.passage.get() : nullptr;
    slot.passage = std::make_shared<const Passage>(
        BreakLines(typesetter_, record_.level, std::move(joined), {room_.width}, former));
    slot.left = room_.LeftOf(slot.Right(typesetter_));
    slot.end = record_.blocks.EndOf(block);
  }
  slot.top = slots_.empty() ? 0 : slots_.back().bottom;
  slot.bottom = slot.top + (IsBareEnd(slot) ? 0 : slot.Height());
  return slot;
}

void RecordLayout::LayOutMore() {
  if (slots_.empty() || slots_.back().IsComplete()) slots_.push_back(NextSlot());
  Slot& slot = slots_.back();
  if (!slot.IsComplete()) {
    const TableLayout* const former = former_.start == slot.start ? former_.table.get() : nullptr;
    LayOutRow(typesetter_, record_.level, *slot.table, former);
    slot.end = slot.start + slot.table->LaidOutLength();
    slot.bottom = slot.top + slot.Height();
  }
  if (slot.IsComplete() && former_.start <= slot.start) former_ = {};
}

const Slot& RecordLayout::LayOutNext() {
  do LayOutMore();
  while (!slots_.back().IsComplete());
  return slots_.back();
}

int64_t RecordLayout::HeightUpTo(int64_t y) {
  while (slots_.empty() || (slots_.back().bottom < y && !IsComplete())) LayOutMore();
  return slots_.back().bottom;
}

int64_t RecordLayout::Height() {
  return HeightUpTo(std::numeric_limits<int64_t>::max());
}

int64_t RecordLayout::EstimatedHeight() {
  const int64_t known = HeightUpTo(0);
  const double rest = static_cast<double>(record_.Length() - LaidOutLength()) / LaidOutLength();
  return known + static_cast<int64_t>(std::min(static_cast<double>(known) * rest, 1e15));
}

std::span<const Slot> RecordLayout::SlotsIn(int64_t top, int64_t bottom) {
  HeightUpTo(bottom);
  const auto first = std::ranges::upper_bound(slots_, top, {}, &Slot::bottom);
  return {first, std::ranges::lower_bound(first, slots_.end(), bottom, {}, &Slot::top)};
}

LineBox RecordLayout::LineOf(uint32_t offset) {
  offset = std::min(offset, record_.Length() - 1);
  while (LaidOutLength() <= offset) LayOutMore();
  const Slot& slot = Holding(slots_, offset, &Slot::start);
  LineBox box = InPassage(slot);
  if (slot.table) {
    const size_t index = slot.table->table->Cells().IndexAt(offset - slot.start);
    box = InCell(slot, index, Holding(slot.table->cells[index], offset - slot.start, &CellPassage::start));
  }
  return WithLine(box, box.passage->LineOf(offset - box.passageStart));
}

LineBox RecordLayout::LineAt(int64_t x, int64_t y) {
  HeightUpTo(y + 1);
  const Slot& slot = Holding(slots_, y, &Slot::top);
  LineBox box = InPassage(slot);
  if (slot.table) {
    const size_t index = slot.table->table->IndexAt(slot.table->RowAt(y - slot.top), slot.table->ColumnAt(x));
    box = InCell(slot, index, Holding(slot.table->cells[index], y - slot.top, &CellPassage::top));
  }
  return WithLine(box, box.passage->LineAt(y - box.top));
}

const CharLook& RecordLayout::LookOf(const Place& place) const {
  return typesetter_.LookOf(typesetter_.LookOf(record_.level, *place.paragraph), *place.run);
}

bool RecordLayout::IsHidden(const Place& place) const {
  if (!LookOf(place).isHidden) return false;
  if (place.Character() != kEndMark) return true;
  if (!place.table) return IsFollowedByParagraph(place.block);
  return place.ParagraphEnd() != place.CellEnd() || IsHidden(*place.table);
}

bool RecordLayout::IsHidden(const Table& table) const {
  if (std::exchange(askedTable_, &table) != &table)
    isTableHidden_ = document::IsHidden(typesetter_, record_.level, table);
  return isTableHidden_;
}

}  // namespace document
