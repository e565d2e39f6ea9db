// The lists of pages that have free space for more records. Records are divided into 12 partitions, depending
// on the type of their data, and each partition has its own pages.
//
// One page of the file contains the start of each list:
//      0  u16       page type 18
//      8  u32       0: one list per partition, while the file is being created; 1: 16 lists per partition
//   If there is one list per partition:
//     12  u32 12x   the first page of each list
//   If there are 16 lists per partition, for pages with 0 to 255, 256 to 511, ... free bytes:
//     12  u32 192x  the first page of each list
//   3712  u16 192x  the number of free bytes in each of these pages when its list was last updated
//
// Each page refers to the previous and the next page in its list. Pages with fewer than 16 free bytes aren't
// in any list.
#pragma once

#include <optional>

#include "engine/storage/records/record_page.h"

namespace storage {

constexpr YELLOW_NAME kFreeListsName = 64;

// Finds pages with free space and updates the lists. If the transaction has no lists yet, the constructor
// creates them.
class FreeSpaceLists {
 public:
  explicit FreeSpaceLists(CTransaction& transaction);

  // Returns a page with enough free space for a block of `minRoom` bytes, without removing it from its list.
  // Returns an empty handle if a new page should be used. While a file is being created, there is only one
  // list per partition, so the returned page may have less free space.
  PageHandle Find(VSTREAM_PARTITION partition, size_t minRoom);
  // Moves the page to the list for its current amount of free space.
  void MoveToFittingList(PageHandle& page);
  // Does the same as `MoveToFittingList`, but faster if the page can stay in its list. `oldFreeBytes` is the
  // amount of free space before the page was changed.
  void UpdateFreeList(PageHandle& page, size_t oldFreeBytes);
  // Updates the lists after records in the page were deleted. If nobody else is using the page, this also
  // removes the data of these records, and deletes the page if it is then empty.
  void UpdateFreeListAfterDeletion(PageHandle page);

  // Changes from one list per partition to 16 lists. This function is called when a new file is finished.
  void SplitListsBySize();

 private:
  using List = std::optional<size_t>;

  bool HasListsBySize() const { return common::LoadLittleEndian<uint32_t>(page_.Bytes() + 8) != 0; }
  size_t GetListsPerPartition() const { return HasListsBySize() ? 16 : 1; }
  uint32_t GetHead(size_t list) const {
    return common::LoadLittleEndian<uint32_t>(page_.Bytes() + 12 + 4 * list);
  }
  void SetHead(size_t list, uint32_t page, size_t room);
  size_t GetHeadRoom(size_t list) const {
    return common::LoadLittleEndian<uint16_t>(page_.Bytes() + 3712 + 2 * list);
  }
  List FindListStartingWith(const PageHandle& page) const;
  List FindListForRoom(VSTREAM_PARTITION partition, size_t room) const;
  void UnlinkPage(PageHandle& page, List listStartingHere);
  PageHandle GetListedPage(uint32_t pageNumber, VSTREAM_PARTITION partition, uint32_t previous);

  CTransaction& transaction_;
  PageHandle page_;
};

}  // namespace storage
