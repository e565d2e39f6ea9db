/*
 * Links pages that still have free bytes into lists, so that new blocks can go into existing
 * pages. The heads of the lists are in `page_`, and the pages themselves hold the links in both
 * directions. Find changes no links; after the free space of a page has changed, the page must be
 * passed to one of the update methods, which relink it where needed. SplitListsBySize rebuilds all
 * lists when the layout changes from one list per partition to 16.
 */
#include "engine/storage/records/free_space_lists.h"

#include <cstring>
#include <vector>

#include "engine/storage/records/damaged_page_exception.h"

namespace storage {
namespace {

constexpr uint16_t kFreeListsKind = 18;
constexpr size_t kMinRoom = 16;
// This is 15 * 256, the least free space in the last of the 16 lists. For larger blocks, no list
// guarantees enough.
constexpr size_t kMaxRoomFromLists = 3840;

}  // namespace

FreeSpaceLists::FreeSpaceLists(CTransaction& transaction) : transaction_(transaction) {
  transaction.GetWriteControl();
  if (uint32_t number = transaction.GetAddress(kFreeListsName)) {
    page_ = GetExistingPage(transaction, number, Intent::kWrite);
    if (GetPageKind(page_.Bytes()) != kFreeListsKind) ThrowDamagedPage(transaction, page_);
    return;
  }
  page_ = transaction.NewPage();
  std::memset(page_.WritableBytes() + 8, 0, kPageSize - 8);
  SetPageKind(page_.WritableBytes(), kFreeListsKind);
  bool creating = transaction.GetAccess() == kOpenForCreating && !transaction.IsMemory();
  common::StoreLittleEndian<uint32_t>(page_.WritableBytes() + 8, creating ? 0 : 1);
  transaction.SetAddress(kFreeListsName, page_.PageNumber());
}

void FreeSpaceLists::SetHead(size_t list, uint32_t page, size_t room) {
  common::StoreLittleEndian(page_.WritableBytes() + 12 + 4 * list, page);
  if (HasListsBySize())
    common::StoreLittleEndian(page_.WritableBytes() + 3712 + 2 * list, static_cast<uint16_t>(room));
}

// Returns a page in a list. Throws an exception if the page doesn't refer to the previous page in the list.
PageHandle FreeSpaceLists::GetListedPage(uint32_t pageNumber, VSTREAM_PARTITION partition,
                                         uint32_t previous) {
  PageHandle page = GetExistingPage(transaction_, pageNumber, Intent::kWrite);
  RecordPage record(page.Bytes());
  // The head of a list is requested with `previous` 0. A circular list fails here too, because a
  // page reached for the second time would need two different previous pages.
  if (!record.IsValid() || record.Partition() != partition || record.PreviousPage() != previous ||
      record.NextPage() == kOnNoList)
    ThrowDamagedPage(transaction_, page);
  return page;
}

PageHandle FreeSpaceLists::Find(VSTREAM_PARTITION partition, size_t minRoom) {
  if (minRoom > kMaxRoomFromLists) return {};
  size_t lists = GetListsPerPartition(), first = lists * static_cast<size_t>(partition), list = first;
  if (HasListsBySize()) {
    list += minRoom / 256;
    // Pages behind the head may be too small, so only the head's free bytes count. For 300 bytes,
    // list 1 is used if its head has 400, but with 280 the search moves to list 2, where each page
    // has at least 512. An empty list has 0 stored here and is skipped as well.
    if (minRoom > GetHeadRoom(list)) ++list;
  }
  while (list < first + lists && !GetHead(list)) ++list;
  if (list == first + lists) return {};
  return GetListedPage(GetHead(list), partition, 0);
}

// A page doesn't record which list it is in, so it is compared with each head of its partition. An
// empty result means that the page is further back in a list or in none.
FreeSpaceLists::List FreeSpaceLists::FindListStartingWith(const PageHandle& page) const {
  size_t lists = GetListsPerPartition();
  size_t first = lists * static_cast<size_t>(RecordPage(page.Bytes()).Partition());
  for (size_t list = first; list < first + lists; ++list)
    if (GetHead(list) == page.PageNumber()) return list;
  return {};
}

void FreeSpaceLists::UnlinkPage(PageHandle& page, List listStartingHere) {
  EditRecordPage record(page.WritableBytes());
  uint32_t next = record.NextPage(), previous = record.PreviousPage();
  if (next == kOnNoList) return;
  if (!listStartingHere && !previous) ThrowDamagedPage(transaction_, page);

  PageHandle after;
  if (next) after = GetListedPage(next, record.Partition(), page.PageNumber());
  if (listStartingHere) {
    previous = 0;
    // If this was the last page, the head and its free bytes both become 0, which Find treats as
    // an empty list.
    SetHead(*listStartingHere, next, after ? RecordPage(after.Bytes()).GetFreeBytes() : 0);
  } else {
    PageHandle before = GetExistingPage(transaction_, previous, Intent::kWrite);
    EditRecordPage link(before.WritableBytes());
    if (!link.IsValid() || link.NextPage() != page.PageNumber()) ThrowDamagedPage(transaction_, before);
    link.SetNextPage(next);
  }
  if (after) EditRecordPage(after.WritableBytes()).SetPreviousPage(previous);
  record.SetPreviousPage(0);
  record.SetNextPage(kOnNoList);
}

FreeSpaceLists::List FreeSpaceLists::FindListForRoom(VSTREAM_PARTITION partition, size_t room) const {
  if (room < kMinRoom) return {};
  const size_t lists = GetListsPerPartition();
  return lists * static_cast<size_t>(partition) + (lists > 1 ? room / 256 : 0);
}

void FreeSpaceLists::MoveToFittingList(PageHandle& page) {
  EditRecordPage record(page.WritableBytes());
  size_t room = record.GetFreeBytes();
  const List headed = FindListStartingWith(page), fitting = FindListForRoom(record.Partition(), room);
  // Nothing is relinked here, but the stored free bytes must follow the page, because Find
  // compares them with the requested size.
  if (headed && headed == fitting) return SetHead(*headed, page.PageNumber(), room);

  UnlinkPage(page, headed);
  if (!fitting) return;
  uint32_t next = GetHead(*fitting);
  if (next) {
    // The old head must still have no previous page. It gets one now, as the new page is inserted
    // in front of it.
    PageHandle after = GetListedPage(next, record.Partition(), 0);
    EditRecordPage(after.WritableBytes()).SetPreviousPage(page.PageNumber());
  }
  record.SetNextPage(next);
  SetHead(*fitting, page.PageNumber(), room);
}

// Moves the page to another list only if necessary. This avoids reading its neighbors in the list.
void FreeSpaceLists::UpdateFreeList(PageHandle& page, size_t oldFreeBytes) {
  const RecordPage record(page.Bytes());
  const List fitting = FindListForRoom(record.Partition(), record.GetFreeBytes());
  const bool isListed = record.NextPage() != kOnNoList;
  // A page behind the head that goes from 600 to 520 free bytes stays in list 2, while 500 would
  // move it to list 1. The head is always passed on, so that its stored free bytes are updated.
  if (isListed == fitting.has_value() && fitting == FindListForRoom(record.Partition(), oldFreeBytes) &&
      !FindListStartingWith(page))
    return;
  MoveToFittingList(page);
}

void FreeSpaceLists::UpdateFreeListAfterDeletion(PageHandle page) {
  // This is read before RemoveGaps, which can change the amount, so that UpdateFreeList can
  // compare the two lists.
  const size_t roomBefore = RecordPage(page.Bytes()).GetFreeBytes();
  if (transaction_.GetPageLockCount(page) == 1) {
    EditRecordPage record(page.WritableBytes());
    if (!record.RemoveGaps()) ThrowDamagedPage(transaction_, page);
    if (record.GetFreeBytes() >= kEmptyPageRoom) {
      UnlinkPage(page, FindListStartingWith(page));
      return transaction_.DeletePage(std::move(page));
    }
  }
  UpdateFreeList(page, roomBefore);
}

void FreeSpaceLists::SplitListsBySize() {
  if (HasListsBySize()) return;
  std::vector<uint32_t> listed;
  for (uint16_t i = 0; i < kPartitionCount; ++i) {
    uint32_t previous = 0;
    for (uint32_t number = GetHead(i); number;) {
      listed.push_back(number);
      PageHandle page = GetListedPage(number, static_cast<VSTREAM_PARTITION>(i), previous);
      previous = number;
      number = RecordPage(page.Bytes()).NextPage();
    }
  }
  // The heads of both layouts start at byte 12, so the old ones must be gone before the page is
  // read as 16 lists per partition.
  std::memset(page_.WritableBytes() + 8, 0, kPageSize - 8);
  common::StoreLittleEndian<uint32_t>(page_.WritableBytes() + 8, 1);
  for (uint32_t number : listed) {
    PageHandle page = GetExistingPage(transaction_, number, Intent::kWrite);
    EditRecordPage record(page.WritableBytes());
    record.SetPreviousPage(0);
    // Marking the page as unlisted makes UnlinkPage return at once, and the page is then inserted
    // as if it were new.
    record.SetNextPage(kOnNoList);
    UpdateFreeListAfterDeletion(std::move(page));
  }
}

}  // namespace storage
