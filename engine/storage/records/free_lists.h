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
  PageHandle Find(VSTREAM_PARTITION partition, size_t needed);
  // Moves the page to the list that fits its room now.
  void File(PageHandle& page);
  // The same for a page that had so much room before. Mostly it can stay where it is.
  void Refile(PageHandle& page, size_t roomBefore);
  // The same after blocks were freed: closes the gaps when nobody else holds the page, and deletes it when it
  // is empty then.
  void FileAfterFree(PageHandle page);

  // Turns the lists of a file being created into those that it keeps.
  void DoneCreating();

 private:
  using List = std::optional<size_t>;

  bool HasBuckets() const { return common::LoadLittle<uint32_t>(page_.Bytes() + 8) != 0; }
  size_t ListsOfPartition() const { return HasBuckets() ? 16 : 1; }
  uint32_t Head(size_t list) const { return common::LoadLittle<uint32_t>(page_.Bytes() + 12 + 4 * list); }
  void SetHead(size_t list, uint32_t page, size_t room);
  size_t HeadRoom(size_t list) const { return common::LoadLittle<uint16_t>(page_.Bytes() + 3712 + 2 * list); }
  List HeadedBy(const PageHandle& page) const;
  List Fitting(VSTREAM_PARTITION partition, size_t room) const;
  void Unlink(PageHandle& page, List headed);
  PageHandle TakeListed(uint32_t number, VSTREAM_PARTITION partition, uint32_t previous);

  CTransaction& transaction_;
  PageHandle page_;
};

}  // namespace storage
