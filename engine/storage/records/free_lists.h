// The record store's lists of pages with room for more.
//
// They start on one page of the file:
//   0  u16       kind 18
//   8  u32       0: one list a partition, while the file is being created; 1: sixteen lists a partition
//  12  u32 12x   first page of each partition's list
// or
//  12  u32 192x  first page of each list; list b of a partition has pages with 256 b to 256 b + 255 bytes of
//  room
// 3712 u16 192x  the room that each first page had when it was put there
//
// The pages of a list are linked both ways. A page with less than 16 bytes of room is on none.
#pragma once

#include <optional>

#include "engine/storage/records/record_page.h"

namespace storage {

constexpr YELLOW_NAME kFreeListsName = 64;

// Holds the page of the lists, and makes it when the transaction has none yet.
class FreeLists {
 public:
  explicit FreeLists(CTransaction& transaction);

  // A page to write a block of `needed` bytes to, still on its list; none when a new page is better. While a
  // file is being created the page may have less room.
  PageHandle Find(VSTREAM_PARTITION partition, size_t minRoom);
  // Moves the page to the list that fits its room now.
  void MoveToFittingList(PageHandle& page);
  // The same for a page that had so much room before. Mostly it can stay where it is.
  void UpdateList(PageHandle& page, size_t roomBefore);
  // The same after blocks were freed: closes the gaps when nobody else holds the page, and deletes it when it
  // is empty then.
  void UpdateListAfterFree(PageHandle page);

  // Turns the lists of a file being created into those that it keeps.
  void FinishCreating();

 private:
  using List = std::optional<size_t>;

  bool HasBuckets() const { return common::LoadLittleEndian<uint32_t>(page_.Bytes() + 8) != 0; }
  size_t GetListsPerPartition() const { return HasBuckets() ? 16 : 1; }
  uint32_t GetHead(size_t list) const {
    return common::LoadLittleEndian<uint32_t>(page_.Bytes() + 12 + 4 * list);
  }
  void SetHead(size_t list, uint32_t page, size_t room);
  size_t GetHeadRoom(size_t list) const {
    return common::LoadLittleEndian<uint16_t>(page_.Bytes() + 3712 + 2 * list);
  }
  List FindListStartingWith(const PageHandle& page) const;
  List FindListForRoom(VSTREAM_PARTITION partition, size_t room) const;
  void Unlink(PageHandle& page, List listStartingHere);
  PageHandle GetListedPage(uint32_t pageNumber, VSTREAM_PARTITION partition, uint32_t previous);

  CTransaction& transaction_;
  PageHandle page_;
};

}  // namespace storage
