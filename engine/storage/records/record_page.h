// One page of the record store.
//
//   0  u16  kind of page: 5 + partition (the two top bits belong to the transaction)
//   2       check value and stamp, kept by the transaction
//   8  u32  previous page on its list of pages with room; 0: none
//  12  u32  next page on that list; 0: none; 0xFFFFFFFF: the page is on no list
//  16  u16  slots in the table
//  18  u16  where the blocks begin
//  20  u16  for each slot the offset of its block (0: an empty block) and flags
//           ... free ...
//           the blocks, growing downwards from 4096 without gaps
//
// A block ends where the next higher one begins. It holds the link to the record's previous block, the link
// to its next one, each only when flagged, and then the record's bytes. A link is a u32 page and a u16 slot.
#pragma once

#include <cstdint>
#include <optional>

#include "common/bytes.h"
#include "engine/storage/pages/open_type.h"
#include "engine/storage/pages/vhandle.h"
#include "engine/storage/records/record_store.h"

namespace storage {

constexpr uint16_t kFirstRecordPage = 5;
constexpr uint32_t kOnNoList = 0xFFFFFFFF;
constexpr size_t kLinkSize = 6;
constexpr size_t kEmptyPageRoom = 4074;  // for one block

void SetPageKind(uint8_t* page, uint16_t kind);

struct PageBlock {
  uint16_t slot = 0;
  uint16_t offset = 0;
  uint16_t length = 0;  // with its links
  bool freed = false;   // its bytes stand until the page is collapsed
  bool hasNext = false;
  bool hasPrevious = false;

  size_t GetLinkSize() const { return kLinkSize * (hasNext + hasPrevious); }
};

// Reads a page. Nothing that it finds there leads outside of the page's bytes.
class RecordPage {
 public:
  explicit RecordPage(const uint8_t* page) : page_(page) {}

  bool IsValid() const;  // of the kind, with a table that fits
  VSTREAM_PARTITION Partition() const {
    return static_cast<VSTREAM_PARTITION>(GetPageKind(page_) - kFirstRecordPage);
  }
  uint32_t PreviousPage() const { return common::LoadLittleEndian<uint32_t>(page_ + 8); }
  uint32_t NextPage() const { return common::LoadLittleEndian<uint32_t>(page_ + 12); }
  uint16_t SlotCount() const { return common::LoadLittleEndian<uint16_t>(page_ + 16); }

  // The block in a slot; none when the slot is not in use, or when offsets or links cannot be right.
  std::optional<PageBlock> Find(uint16_t slot) const;
  VHANDLE PreviousLink(const PageBlock& block) const { return Link(block.offset); }
  VHANDLE NextLink(const PageBlock& block) const {
    return Link(block.offset + (block.hasPrevious ? kLinkSize : 0));
  }

  // Bytes that one more block can have, links included. `used`: so many slots are known to be in use, and
  // need not be looked at.
  size_t GetRoom(uint16_t usedSlots = 0) const;

 protected:
  uint16_t GetSlot(size_t slot) const { return common::LoadLittleEndian<uint16_t>(page_ + 20 + 2 * slot); }
  uint16_t DataStart() const { return common::LoadLittleEndian<uint16_t>(page_ + 18); }
  uint16_t FindUnusedSlot(uint16_t usedSlots) const;

 private:
  VHANDLE Link(size_t offset) const;

  const uint8_t* page_;
};

// Changes a page that is sound, or new and initialised here.
class EditRecordPage : public RecordPage {
 public:
  explicit EditRecordPage(uint8_t* page) : RecordPage(page), page_(page) {}

  void Init(VSTREAM_PARTITION partition);
  void SetPreviousPage(uint32_t page) { common::StoreLittleEndian(page_ + 8, page); }
  void SetNextPage(uint32_t page) { common::StoreLittleEndian(page_ + 12, page); }

  // Takes `length` bytes, links included, of which there must be room. The links are null until set.
  PageBlock Alloc(size_t length, bool hasPrevious, bool hasNext, uint16_t usedSlots = 0);
  void SetPreviousLink(const PageBlock& block, VHANDLE link) { SetLink(block.offset, link); }
  void SetNextLink(const PageBlock& block, VHANDLE link) {
    SetLink(block.offset + (block.hasPrevious ? kLinkSize : 0), link);
  }
  // Puts other bytes in place of some of a block's, `at` counted from its begin. False when the page has no
  // room for them. Only while nobody else looks at the page.
  bool Splice(const PageBlock& block, size_t position, size_t removedCount, common::Bytes inserted);
  void MarkFreed(uint16_t slot);
  // Closes the gaps of freed blocks: only while nobody else looks at the page. False when it is damaged.
  bool RemoveGaps();

 private:
  bool RemoveFreedBlock(uint16_t slot);
  void MoveBlocks(uint16_t last, size_t end, ptrdiff_t distance);
  void SetSlot(size_t slot, uint16_t entry) { common::StoreLittleEndian(page_ + 20 + 2 * slot, entry); }
  void SetSlotCount(uint16_t count) { common::StoreLittleEndian(page_ + 16, count); }
  void SetDataStart(uint16_t start) { common::StoreLittleEndian(page_ + 18, start); }
  void SetLink(size_t offset, VHANDLE link);

  uint8_t* page_;
};

}  // namespace storage
