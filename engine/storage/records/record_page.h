// A page that contains records.
//
//    0  u16  page type: 5 + partition (the two highest bits belong to the transaction)
//    2       checksum and version, maintained by the transaction
//    8  u32  previous page in the list of pages with free space, or 0
//   12  u32  next page in this list, or 0; 0xFFFFFFFF: the page isn't in any list
//   16  u16  number of slots
//   18  u16  offset at which the blocks start
//   20  u16  for each slot: flags and the offset of its block (0: an empty block)
//            ... free space ...
//            the blocks, stored without gaps up to the end of the page; new ones are added at the front
//
// Each block extends to the start of the next one. It starts with links to the previous and the next block of
// its record, if the flags say that there are any. A link consists of a u32 page and a u16 slot. The rest of
// the block contains the bytes of the record.
#pragma once

#include <cstdint>
#include <optional>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/vhandle.h"
#include "engine/storage/records/record_store.h"

namespace storage {

constexpr uint16_t kFirstRecordPage = 5;
constexpr uint32_t kOnNoList = 0xFFFFFFFF;
constexpr size_t kLinkSize = 6;
constexpr size_t kEmptyPageRoom = 4074;  // maximum size of a block in an empty page

void SetPageKind(uint8_t* page, uint16_t kind);

struct PageBlock {
  uint16_t slot = 0;
  uint16_t offset = 0;
  uint16_t length = 0;  // including the links to other blocks
  bool freed = false;   // the record was deleted, but its bytes stay until `RemoveGaps` is called
  bool hasNext = false;
  bool hasPrevious = false;

  size_t GetLinkSize() const { return kLinkSize * (hasNext + hasPrevious); }
};

// Reads a page. Even if the page is damaged, nothing outside the page is read.
class RecordPage {
 public:
  explicit RecordPage(const uint8_t* page) : page_(page) {}

  bool IsValid() const;  // returns true if the page type is correct and the slots fit into the page
  VSTREAM_PARTITION Partition() const {
    return static_cast<VSTREAM_PARTITION>(GetPageKind(page_) - kFirstRecordPage);
  }
  uint32_t PreviousPage() const { return common::LoadLittleEndian<uint32_t>(page_ + 8); }
  uint32_t NextPage() const { return common::LoadLittleEndian<uint32_t>(page_ + 12); }
  uint16_t SlotCount() const { return common::LoadLittleEndian<uint16_t>(page_ + 16); }

  // Returns the block in a slot. Returns std::nullopt if the slot isn't in use, or if the page is damaged.
  std::optional<PageBlock> Find(uint16_t slot) const;
  VHANDLE PreviousLink(const PageBlock& block) const { return Link(block.offset); }
  VHANDLE NextLink(const PageBlock& block) const {
    return Link(block.offset + (block.hasPrevious ? kLinkSize : 0));
  }

  // Returns the maximum size of another block in this page, including its links. The first `usedSlots` slots
  // are known to be in use, and aren't checked again.
  size_t GetFreeBytes(uint16_t usedSlots = 0) const;

 protected:
  uint16_t GetSlotEntry(size_t slot) const {
    return common::LoadLittleEndian<uint16_t>(page_ + 20 + 2 * slot);
  }
  uint16_t DataStart() const { return common::LoadLittleEndian<uint16_t>(page_ + 18); }
  uint16_t FindUnusedSlot(uint16_t usedSlots) const;

 private:
  VHANDLE Link(size_t offset) const;

  const uint8_t* page_;
};

// Changes a page. A new page must be initialized with `Init` first; any other page must be valid.
class EditRecordPage : public RecordPage {
 public:
  explicit EditRecordPage(uint8_t* page) : RecordPage(page), page_(page) {}

  void Init(VSTREAM_PARTITION partition);
  void SetPreviousPage(uint32_t page) { common::StoreLittleEndian(page_ + 8, page); }
  void SetNextPage(uint32_t page) { common::StoreLittleEndian(page_ + 12, page); }

  // Allocates a block. `length` includes the links, and the page must have enough free space. The links are
  // null until they are set.
  PageBlock Alloc(size_t length, bool hasPrevious, bool hasNext, uint16_t usedSlots = 0);
  void SetPreviousLink(const PageBlock& block, VHANDLE link) { SetLink(block.offset, link); }
  void SetNextLink(const PageBlock& block, VHANDLE link) {
    SetLink(block.offset + (block.hasPrevious ? kLinkSize : 0), link);
  }
  // Replaces a part of a block. `position` is relative to the start of the block, including its links.
  // Returns false if the page has too little free space. Because this can move other blocks, nobody else may
  // be using the page.
  bool Splice(const PageBlock& block, size_t position, size_t removedCount, common::Bytes inserted);
  void MarkFreed(uint16_t slot);
  // Removes the blocks of deleted records. Because this moves other blocks, nobody else may be using the
  // page. Returns false if the page is damaged.
  bool RemoveGaps();

 private:
  bool RemoveFreedBlock(uint16_t slot);
  void MoveBlocks(uint16_t lastSlot, size_t end, ptrdiff_t distance);
  void SetSlotEntry(size_t slot, uint16_t entry) { common::StoreLittleEndian(page_ + 20 + 2 * slot, entry); }
  void SetSlotCount(uint16_t count) { common::StoreLittleEndian(page_ + 16, count); }
  void SetDataStart(uint16_t start) { common::StoreLittleEndian(page_ + 18, start); }
  void SetLink(size_t offset, VHANDLE link);

  uint8_t* page_;
};

}  // namespace storage
