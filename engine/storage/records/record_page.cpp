#include "engine/storage/records/record_page.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

namespace storage {
namespace {

constexpr uint16_t kInUse = 0x8000;
constexpr uint16_t kHasNext = 0x4000;
constexpr uint16_t kHasPrevious = 0x2000;
constexpr uint16_t kFreed = 0x1000;
constexpr uint16_t kOffset = 0x0FFF;

constexpr size_t kHeader = 20;
constexpr size_t kMaxSlots = (kPageSize - kHeader) / 2;

}  // namespace

void SetKindOfPage(uint8_t* page, uint16_t kind) {
  uint16_t kept = common::LoadLittle<uint16_t>(page) & 0xC000;
  common::StoreLittle<uint16_t>(page, kept | kind);
}

bool RecordPage::IsSound() const {
  uint16_t kind = KindOfPage(page_);
  if (kind < kFirstRecordPage || kind >= kFirstRecordPage + kPartitionCount) return false;
  size_t slots = SlotCount(), start = DataStart();
  if (slots > kMaxSlots || start < kHeader + 2 * slots || start > kPageSize) return false;
  bool sound = true;
  for (size_t i = 0; i < slots; ++i) {
    uint16_t slot = Slot(i), offset = slot & kOffset;
    sound &= !(slot & kInUse) | (offset == 0) | (offset >= start);
  }
  return sound;
}

std::optional<PageBlock> RecordPage::Find(uint16_t slot) const {
  if (slot >= SlotCount() || !(Slot(slot) & kInUse)) return {};
  uint16_t entry = Slot(slot);
  PageBlock block{.slot = slot,
                  .offset = static_cast<uint16_t>(entry & kOffset),
                  .length = 0,
                  .freed = (entry & kFreed) != 0,
                  .hasNext = (entry & kHasNext) != 0,
                  .hasPrevious = (entry & kHasPrevious) != 0};
  if (block.offset) {
    size_t end = kPageSize;
    for (size_t i = 0, count = SlotCount(); i < count; ++i) {
      uint16_t other = Slot(i), offset = other & kOffset;
      bool ends = (other & kInUse) && offset >= block.offset && offset < end && i != slot;
      end = ends ? offset : end;
    }
    block.length = static_cast<uint16_t>(end - block.offset);
  }
  if (block.LinkBytes() > block.length) return {};
  return block;
}

VHANDLE RecordPage::Link(size_t offset) const {
  return {common::LoadLittle<uint32_t>(page_ + offset), common::LoadLittle<uint16_t>(page_ + offset + 4)};
}

uint16_t RecordPage::FirstUnusedSlot() const {
  constexpr std::array<uint8_t, 8> kFourInUse = {0, 0x80, 0, 0x80, 0, 0x80, 0, 0x80};
  constexpr uint64_t kMask = std::bit_cast<uint64_t>(kFourInUse);
  uint16_t slot = 0, count = SlotCount();
  for (uint64_t four; slot + 4 <= count; slot += 4) {
    std::memcpy(&four, page_ + kHeader + 2 * slot, sizeof(four));
    if ((four & kMask) != kMask) break;
  }
  while (slot < count && (Slot(slot) & kInUse)) ++slot;
  return slot;
}

size_t RecordPage::Room() const {
  size_t room = DataStart() - kHeader - 2 * SlotCount();
  if (FirstUnusedSlot() < SlotCount()) return room;
  return room < 3 ? 0 : room - 2;
}

void EditRecordPage::Init(VSTREAM_PARTITION partition) {
  std::memset(page_ + 8, 0, kPageSize - 8);
  SetKindOfPage(page_, kFirstRecordPage + static_cast<uint16_t>(partition));
  SetNextPage(kOnNoList);
  SetDataStart(kPageSize);
}

PageBlock EditRecordPage::Alloc(size_t length, bool hasPrevious, bool hasNext) {
  uint16_t slot = FirstUnusedSlot(), start = 0;
  SetSlotCount(std::max<uint16_t>(SlotCount(), slot + 1));
  uint16_t entry = kInUse | (hasNext ? kHasNext : 0) | (hasPrevious ? kHasPrevious : 0);
  if (length) {
    start = static_cast<uint16_t>(DataStart() - length);
    SetDataStart(start);
    std::memset(page_ + start, 0, kLinkSize * (hasNext + hasPrevious));
    entry |= start;
  }
  SetSlot(slot, entry);
  return {slot, start, static_cast<uint16_t>(length), false, hasNext, hasPrevious};
}

void EditRecordPage::SetLink(size_t offset, VHANDLE link) {
  common::StoreLittle(page_ + offset, link.page);
  common::StoreLittle(page_ + offset + 4, link.slot);
}

void EditRecordPage::MarkFreed(uint16_t slot) {
  SetSlot(slot, Slot(slot) | kFreed);
}

void EditRecordPage::Collapse() {
  std::vector<uint16_t> byOffset;
  uint16_t live = 0;
  bool anyFreed = false;
  for (uint16_t i = 0; i < SlotCount(); ++i) {
    uint16_t slot = Slot(i);
    if (!(slot & kInUse)) continue;
    if (slot & kFreed)
      anyFreed = true;
    else
      live = i + 1;
    if (slot & kOffset)
      byOffset.push_back(i);
    else if (slot & kFreed)
      SetSlot(i, 0);
  }
  if (anyFreed) {
    std::sort(byOffset.begin(), byOffset.end(),
              [this](uint16_t a, uint16_t b) { return (Slot(a) & kOffset) > (Slot(b) & kOffset); });
    size_t end = kPageSize, packed = kPageSize;
    for (uint16_t i : byOffset) {
      uint16_t slot = Slot(i);
      size_t offset = slot & kOffset, length = end - offset;
      end = offset;
      if (slot & kFreed) {
        SetSlot(i, 0);
        continue;
      }
      packed -= length;
      std::memmove(page_ + packed, page_ + offset, length);
      SetSlot(i, static_cast<uint16_t>((slot & ~kOffset) | packed));
    }
    std::memset(page_ + DataStart(), 0, packed - DataStart());
    SetDataStart(static_cast<uint16_t>(packed));
  }
  SetSlotCount(live);
}

}  // namespace storage
