/*
 * Keeps pages with room for more blocks on doubly linked lists, whose heads lie on one page that
 * the constructor loads or makes. Find picks a page by partition and room but leaves it listed, so
 * a page whose room has changed must come back through File, Refile or FileAfterFree. These work
 * out the fitting list, unlink the page where needed and put it at the front. A next page of 0
 * ends a list, while kOnNoList marks a page outside the lists.
 */
#include "engine/storage/records/free_lists.h"

#include <cstring>
#include <vector>

#include "engine/storage/records/damage.h"

namespace storage {
namespace {

constexpr uint16_t kFreeListsKind = 18;
constexpr size_t kLeastRoom = 16;
constexpr size_t kMostRoomFromLists = 3840;

}  // namespace

FreeLists::FreeLists(CTransaction& transaction) : transaction_(transaction) {
  transaction.GetWriteControl();
  if (uint32_t number = transaction.GetAddress(kFreeListsName)) {
    page_ = TakePage(transaction, number, Intent::kWrite);
    if (KindOfPage(page_.Bytes()) != kFreeListsKind) ThrowDamaged(transaction, page_);
    return;
  }
  page_ = transaction.NewPage();
  // Zeros make every list empty, as 0 stands for no page.
  std::memset(page_.Edit() + 8, 0, kPageSize - 8);
  SetKindOfPage(page_.Edit(), kFreeListsKind);
  bool creating = transaction.GetAccess() == kOpenForCreating && !transaction.IsMemory();
  common::StoreLittle<uint32_t>(page_.Edit() + 8, creating ? 0 : 1);
  transaction.SetAddress(kFreeListsName, page_.Number());
}

void FreeLists::SetHead(size_t list, uint32_t page, size_t room) {
  common::StoreLittle(page_.Edit() + 12 + 4 * list, page);
  if (HasBuckets()) common::StoreLittle(page_.Edit() + 3712 + 2 * list, static_cast<uint16_t>(room));
}

// A page of a list, which must name the page before it.
PageHandle FreeLists::TakeListed(uint32_t number, VSTREAM_PARTITION partition, uint32_t previous) {
  PageHandle page = TakePage(transaction_, number, Intent::kWrite);
  RecordPage record(page.Bytes());
  if (!record.IsSound() || record.Partition() != partition || record.PreviousPage() != previous ||
      record.NextPage() == kOnNoList)
    ThrowDamaged(transaction_, page);
  return page;
}

PageHandle FreeLists::Find(VSTREAM_PARTITION partition, size_t needed) {
  if (needed > kMostRoomFromLists) return {};
  size_t lists = ListsOfPartition(), first = lists * static_cast<size_t>(partition), list = first;
  if (HasBuckets()) {
    list += needed / 256;
    // Only the first page's room is known here. For 700 bytes, list 2 has pages with 512 to 767;
    // if its first page has 650, the search goes on at list 3, where 768 are certain.
    if (needed > HeadRoom(list)) ++list;
  }
  while (list < first + lists && !Head(list)) ++list;
  if (list == first + lists) return {};
  return TakeListed(Head(list), partition, 0);
}

FreeLists::List FreeLists::HeadedBy(const PageHandle& page) const {
  size_t lists = ListsOfPartition();
  size_t first = lists * static_cast<size_t>(RecordPage(page.Bytes()).Partition());
  for (size_t list = first; list < first + lists; ++list)
    if (Head(list) == page.Number()) return list;
  return {};
}

void FreeLists::Unlink(PageHandle& page, List headed) {
  EditRecordPage record(page.Edit());
  uint32_t next = record.NextPage(), previous = record.PreviousPage();
  if (next == kOnNoList) return;
  // Only the first page of a list may have no page before it.
  if (!headed && !previous) ThrowDamaged(transaction_, page);

  PageHandle after;
  // The neighbours are checked before any link is changed, so damage found here leaves the list as
  // it was.
  if (next) after = TakeListed(next, record.Partition(), page.Number());
  if (headed) {
    previous = 0;
    SetHead(*headed, next, after ? RecordPage(after.Bytes()).Room() : 0);
  } else {
    PageHandle before = TakePage(transaction_, previous, Intent::kWrite);
    EditRecordPage link(before.Edit());
    if (!link.IsSound() || link.NextPage() != page.Number()) ThrowDamaged(transaction_, before);
    link.SetNextPage(next);
  }
  if (after) EditRecordPage(after.Edit()).SetPreviousPage(previous);
  record.SetPreviousPage(0);
  record.SetNextPage(kOnNoList);
}

FreeLists::List FreeLists::Fitting(VSTREAM_PARTITION partition, size_t room) const {
  if (room < kLeastRoom) return {};
  const size_t lists = ListsOfPartition();
  // With sixteen lists, partition 3 and 700 bytes of room give 16 * 3 + 2 = 50.
  return lists * static_cast<size_t>(partition) + (lists > 1 ? room / 256 : 0);
}

void FreeLists::File(PageHandle& page) {
  EditRecordPage record(page.Edit());
  size_t room = record.Room();
  const List headed = HeadedBy(page), fitting = Fitting(record.Partition(), room);
  // The page stays first, but its room is stored anew because Find relies on it.
  if (headed && headed == fitting) return SetHead(*headed, page.Number(), room);

  Unlink(page, headed);
  if (!fitting) return;
  uint32_t next = Head(*fitting);
  if (next) {
    PageHandle after = TakeListed(next, record.Partition(), 0);
    EditRecordPage(after.Edit()).SetPreviousPage(page.Number());
  }
  record.SetNextPage(next);
  SetHead(*fitting, page.Number(), room);
}

// Its neighbours on the list need not even be read then.
void FreeLists::Refile(PageHandle& page, size_t roomBefore) {
  const RecordPage record(page.Bytes());
  const List fitting = Fitting(record.Partition(), record.Room());
  const bool isListed = record.NextPage() != kOnNoList;
  // A first page goes on to File even when its list still fits, or the room stored with the head
  // would go stale.
  if (isListed == fitting.has_value() && fitting == Fitting(record.Partition(), roomBefore) &&
      !HeadedBy(page))
    return;
  File(page);
}

void FreeLists::FileAfterFree(PageHandle page) {
  const size_t roomBefore = RecordPage(page.Bytes()).Room();
  if (transaction_.GetPageLockCount(page) == 1) {
    EditRecordPage record(page.Edit());
    if (!record.Collapse()) ThrowDamaged(transaction_, page);
    if (record.Room() >= kRoomOfEmptyPage) {
      // The page must leave its list before it is deleted, or its neighbours would still point to
      // it.
      Unlink(page, HeadedBy(page));
      return transaction_.DeletePage(std::move(page));
    }
  }
  Refile(page, roomBefore);
}

void FreeLists::DoneCreating() {
  if (HasBuckets()) return;
  // The numbers are collected first, since filing a page overwrites the links that this walk
  // follows.
  std::vector<uint32_t> listed;
  for (uint16_t i = 0; i < kPartitionCount; ++i) {
    uint32_t previous = 0;
    for (uint32_t number = Head(i); number;) {
      listed.push_back(number);
      PageHandle page = TakeListed(number, static_cast<VSTREAM_PARTITION>(i), previous);
      previous = number;
      number = RecordPage(page.Bytes()).NextPage();
    }
  }
  std::memset(page_.Edit() + 8, 0, kPageSize - 8);
  common::StoreLittle<uint32_t>(page_.Edit() + 8, 1);
  for (uint32_t number : listed) {
    PageHandle page = TakePage(transaction_, number, Intent::kWrite);
    EditRecordPage record(page.Edit());
    // These links belong to the old lists. If they stayed, Unlink would take the page for a listed
    // one and look for neighbours that no longer apply.
    record.SetPreviousPage(0);
    record.SetNextPage(kOnNoList);
    FileAfterFree(std::move(page));
  }
}

}  // namespace storage
