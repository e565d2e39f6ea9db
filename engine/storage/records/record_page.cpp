#include "engine/storage/records/record_page.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace storage {
namespace {

constexpr uint16_t kInUse = 0x8000;
constexpr uint16_t kHasNext = 0x4000;
constexpr uint16_t kHasPrevious = 0x2000;
constexpr uint16_t kFreed = 0x1000;
constexpr uint16_t kOffset = 0x0FFF;

constexpr size_t kHeader = 20;
constexpr size_t kMaxSlots = (kPageSize - kHeader) / 2;

using EightSlots [[gnu::vector_size(16)]] = uint16_t;
static_assert(std::endian::native == std::endian::little);

}  // namespace

void SetPageKind(uint8_t* page, uint16_t kind) {
  uint16_t kept = common::LoadLittleEndian<uint16_t>(page) & 0xC000;
  common::StoreLittleEndian<uint16_t>(page, kept | kind);
}

bool RecordPage::IsValid() const {
  uint16_t kind = GetPageKind(page_);
  if (kind < kFirstRecordPage || kind >= kFirstRecordPage + kPartitionCount) return false;
  size_t slots = SlotCount(), start = DataStart();
  return slots <= kMaxSlots && start >= kHeader + 2 * slots && start <= kPageSize;
}

std::optional<PageBlock> RecordPage::Find(uint16_t slot) const {
  size_t count = SlotCount(), start = DataStart();
  if (!IsValid() || slot >= count || !(GetSlotEntry(slot) & kInUse)) return {};
  uint16_t entry = GetSlotEntry(slot);
  PageBlock block{.slot = slot,
                  .offset = static_cast<uint16_t>(entry & kOffset),
                  .length = 0,
                  .freed = (entry & kFreed) != 0,
                  .hasNext = (entry & kHasNext) != 0,
                  .hasPrevious = (entry & kHasPrevious) != 0};
  // The block ends where the next one starts, so its length is the distance to the nearest higher offset. A
  // page can have hundreds of slots, so eight of them are processed at the same time.
  std::array<EightSlots, (kMaxSlots + 7) / 8> slots;
  const size_t eights = (count + 7) / 8;
  slots[eights - 1] = EightSlots{};
  std::memcpy(slots.data(), page_ + kHeader, 2 * count);
  EightSlots length = EightSlots{} + static_cast<uint16_t>(kPageSize - block.offset), invalid{}, sameOffset{};
  for (size_t i = 0; i < eights; ++i) {
    const EightSlots offset = slots[i] & kOffset, isUsed = (slots[i] >= kInUse) & (offset != 0);
    // If the block in a slot has a lower offset than `block`, the subtraction wraps around. The distance is
    // then very large, so that the slot is ignored.
    const EightSlots distance = (offset - block.offset) | ~isUsed;
    invalid |= isUsed & (offset < static_cast<uint16_t>(start));
    sameOffset -= distance == 0;
    length = distance != 0 && distance < length ? distance : length;
  }
  uint16_t minLength = kPageSize, blocksHere = 0;
  for (size_t i = 0; i < 8; ++i) {
    if (invalid[i]) return {};
    minLength = std::min<uint16_t>(minLength, length[i]);
    blocksHere += sameOffset[i];
  }
  if (block.offset) block.length = blocksHere == 1 ? minLength : 0;
  if (block.GetLinkSize() > block.length) return {};
  return block;
}

VHANDLE RecordPage::Link(size_t offset) const {
  return {common::LoadLittleEndian<uint32_t>(page_ + offset),
          common::LoadLittleEndian<uint16_t>(page_ + offset + 4)};
}

uint16_t RecordPage::FindUnusedSlot(uint16_t usedSlots) const {
  constexpr std::array<uint8_t, 8> kFourInUse = {0, 0x80, 0, 0x80, 0, 0x80, 0, 0x80};
  constexpr uint64_t kMask = std::bit_cast<uint64_t>(kFourInUse);
  uint16_t slot = usedSlots, count = SlotCount();
  // Skip groups of 32 slots that are all in use. A page with small records has hundreds of slots.
  for (uint64_t fours[8]; slot + 32 <= count; slot += 32) {
    std::memcpy(fours, page_ + kHeader + 2 * slot, sizeof(fours));
    uint64_t all = kMask;
    for (const uint64_t four : fours) all &= four;
    if (all != kMask) break;
  }
  while (slot < count && (GetSlotEntry(slot) & kInUse)) ++slot;
  return slot;
}

size_t RecordPage::GetFreeBytes(uint16_t usedSlots) const {
  size_t room = DataStart() - kHeader - 2 * SlotCount();
  if (FindUnusedSlot(usedSlots) < SlotCount()) return room;
  return room < 3 ? 0 : room - 2;
}

void EditRecordPage::Init(VSTREAM_PARTITION partition) {
  std::memset(page_ + 8, 0, kPageSize - 8);
  SetPageKind(page_, kFirstRecordPage + static_cast<uint16_t>(partition));
  SetNextPage(kOnNoList);
  SetDataStart(kPageSize);
}

PageBlock EditRecordPage::Alloc(size_t length, bool hasPrevious, bool hasNext, uint16_t usedSlots) {
  uint16_t slot = FindUnusedSlot(usedSlots), start = 0;
  SetSlotCount(std::max<uint16_t>(SlotCount(), slot + 1));
  uint16_t entry = kInUse | (hasNext ? kHasNext : 0) | (hasPrevious ? kHasPrevious : 0);
  if (length) {
    start = static_cast<uint16_t>(DataStart() - length);
    SetDataStart(start);
    std::memset(page_ + start, 0, kLinkSize * (hasNext + hasPrevious));
    entry |= start;
  }
  SetSlotEntry(slot, entry);
  return {slot, start, static_cast<uint16_t>(length), false, hasNext, hasPrevious};
}

void EditRecordPage::SetLink(size_t offset, VHANDLE link) {
  common::StoreLittleEndian(page_ + offset, link.page);
  common::StoreLittleEndian(page_ + offset + 4, link.slot);
}

void EditRecordPage::MarkFreed(uint16_t slot) {
  SetSlotEntry(slot, GetSlotEntry(slot) | kFreed);
}

bool EditRecordPage::RemoveGaps() {
  uint16_t live = 0;
  for (uint16_t i = 0; i < SlotCount(); ++i) {
    uint16_t slot = GetSlotEntry(i);
    if ((slot & kInUse) && !(slot & kFreed)) live = i + 1;
    if ((slot & kInUse) && (slot & kFreed) && !RemoveFreedBlock(i)) return false;
  }
  SetSlotCount(live);
  return true;
}

// Removes a deleted record's block, and moves the blocks with lower offsets to close the gap.
bool EditRecordPage::RemoveFreedBlock(uint16_t slot) {
  std::optional<PageBlock> block = Find(slot);
  if (!block) return false;
  SetSlotEntry(slot, 0);
  if (block->length) MoveBlocks(block->offset, block->offset, block->length);
  return true;
}

// Moves all block data before `end` by `distance`, and updates the offsets of the moved blocks. These are all
// blocks whose offset is not higher than `lastSlot` (which is an offset, not a slot number).
void EditRecordPage::MoveBlocks(uint16_t lastSlot, size_t end, ptrdiff_t distance) {
  const size_t start = DataStart(), moved = start + distance;
  std::memmove(page_ + moved, page_ + start, end - start);
  if (distance > 0) std::memset(page_ + start, 0, distance);
  SetDataStart(static_cast<uint16_t>(moved));
  for (size_t i = 0, count = SlotCount(); i < count; ++i) {
    uint16_t other = GetSlotEntry(i), offset = other & kOffset;
    bool moves = (other & kInUse) && offset && offset <= lastSlot;
    SetSlotEntry(i, static_cast<uint16_t>(other + (moves ? distance : 0)));
  }
}

bool EditRecordPage::Splice(const PageBlock& block, size_t position, size_t removedCount,
                            common::Bytes inserted) {
  const ptrdiff_t growth = static_cast<ptrdiff_t>(inserted.size()) - static_cast<ptrdiff_t>(removedCount);
  if (!block.length || growth > static_cast<ptrdiff_t>(DataStart() - kHeader - 2 * SlotCount())) return false;
  const size_t place = block.offset + position;
  if (growth) MoveBlocks(block.offset, place, -growth);
  if (!inserted.empty()) std::memcpy(page_ + place - growth, inserted.data(), inserted.size());
  return true;
}

}  // namespace storage
