#include "engine/storage/records/record_store.h"

#include <algorithm>
#include <cstring>

#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/free_space_lists.h"
#include "engine/storage/records/partial_record_in_page.h"
#include "engine/storage/records/record_page.h"

namespace storage {
namespace {

constexpr size_t kMinBlockSize = 1024;

// Removes the data of deleted records from a page before it is written, unless somebody else is still using
// the page.
bool RemoveGapsBeforeWriting(CTransaction& transaction, PageHandle& page) {
  if (transaction.GetPageLockCount(page) == 1 && RecordPage(page.Bytes()).IsValid())
    EditRecordPage(page.WritableBytes()).RemoveGaps();
  return true;
}

bool SetHooks() {
  for (uint16_t i = 0; i < kPartitionCount; ++i)
    SetPageFlushProc(kFirstRecordPage + i, RemoveGapsBeforeWriting);
  SetFinishNewFileProc([](CTransaction& transaction) { FreeSpaceLists(transaction).SplitListsBySize(); });
  return true;
}

// Stores as many bytes as possible in a new block of the page, and removes them from the start of `bytes`.
// The block is linked to the previous block.
PageBlock PlaceBlock(const CTransaction& transaction, PageHandle& page, common::Bytes& bytes,
                     VHANDLE previous, bool hasMore, uint16_t usedSlots = 0) {
  EditRecordPage record(page.WritableBytes());
  size_t links = kLinkSize * (!previous.IsNull() + hasMore), room = record.GetFreeBytes(usedSlots);
  size_t taken = bytes.size();
  if (taken + links > room) {
    if (!hasMore) links += kLinkSize;
    if (room <= links) ThrowDamagedPage(transaction, page);
    taken = room - links;
    hasMore = true;
  }
  PageBlock block = record.Alloc(taken + links, !previous.IsNull(), hasMore, usedSlots);
  if (block.hasPrevious) record.SetPreviousLink(block, previous);
  if (taken) std::memcpy(page.WritableBytes() + block.offset + block.GetLinkSize(), bytes.data(), taken);
  bytes = bytes.subspan(taken);
  return block;
}

// Stores bytes in a page that a `Reservation` fills. All slots of such a page are in use, so there is no need
// to search for a free one.
PageBlock PlaceReserved(const CTransaction& transaction, PageHandle& page, common::Bytes& bytes,
                        VHANDLE previous = {}) {
  return PlaceBlock(transaction, page, bytes, previous, false, RecordPage(page.Bytes()).SlotCount());
}
size_t GetReservedRoom(const PageHandle& page) {
  if (!page) return 0;
  const RecordPage record(page.Bytes());
  return record.GetFreeBytes(record.SlotCount());
}

void SetNext(CTransaction& transaction, PageHandle& page, uint16_t slot, VHANDLE next) {
  EditRecordPage record(page.WritableBytes());
  const std::optional<PageBlock> block = record.Find(slot);
  if (!block || !block->hasNext) ThrowDamagedPage(transaction, page);
  record.SetNextLink(*block, next);
}

void SetPrevious(CTransaction& transaction, VHANDLE at, VHANDLE previous) {
  PageHandle page = GetExistingPage(transaction, at.page, Intent::kWrite);
  EditRecordPage record(page.WritableBytes());
  const std::optional<PageBlock> block = record.Find(at.slot);
  if (!block || !block->hasPrevious) ThrowDamagedPage(transaction, page);
  record.SetPreviousLink(*block, previous);
}

PageHandle NewRecordPage(CTransaction& transaction, VSTREAM_PARTITION partition) {
  PageHandle page = transaction.NewPage();
  EditRecordPage(page.WritableBytes()).Init(partition);
  return page;
}

}  // namespace

CVRTLSession::CVRTLSession(CTransaction& transaction, VSTREAM_PARTITION partition)
    : transaction_(&transaction), partition_(partition) {
  [[maybe_unused]] static const bool hooks = SetHooks();
}

VHANDLE CVRTLSession::Append(common::Bytes bytes, VHANDLE& last, bool hasMore) const {
  transaction_->GetWriteControl();
  VHANDLE first;
  do {
    size_t needed = bytes.size() + kLinkSize * (!last.IsNull() + hasMore);
    std::optional<FreeSpaceLists> lists;
    PageHandle page;
    if (needed < kEmptyPageRoom) page = lists.emplace(*transaction_).Find(partition_, needed);
    if (!page) page = NewRecordPage(*transaction_, partition_);

    PageBlock block = PlaceBlock(*transaction_, page, bytes, last, hasMore);
    if (lists) lists->MoveToFittingList(page);

    VHANDLE placed{page.PageNumber(), block.slot};
    if (!last.IsNull()) {
      PageHandle before = GetExistingPage(*transaction_, last.page, Intent::kWrite);
      SetNext(*transaction_, before, last.slot, placed);
    }
    if (first.IsNull()) first = placed;
    last = placed;
  } while (!bytes.empty());
  return first;
}

VHANDLE CVRTLSession::Alloc(common::Bytes record) const {
  VHANDLE last;
  return Append(record, last, false);
}

std::vector<uint8_t> CVRTLSession::Read(VHANDLE record) const {
  if (record.IsNull()) return {};
  RecordBlock block = RecordBlock::First(*transaction_, record);
  std::vector<uint8_t> bytes;
  if (block.HasNext()) {  // get the length first, so that the bytes of a long record are copied only once
    size_t length = 0;
    for (; block.HasNext(); block = block.Next()) length += block.Data().size();
    bytes.reserve(length + block.Data().size());
    block = RecordBlock::First(*transaction_, record);
  }
  bytes.assign(block.Data().begin(), block.Data().end());
  while (block.HasNext()) {
    block = block.Next();
    bytes.insert(bytes.end(), block.Data().begin(), block.Data().end());
  }
  return bytes;
}

std::vector<uint8_t> CVRTLSession::ReadWithoutCaching(VHANDLE record, size_t expectedSize) const {
  constexpr size_t kMaxReservedSize = 64 << 20;
  std::vector<uint8_t> bytes;
  if (record.IsNull()) return bytes;
  RecordBlock block = RecordBlock::First(*transaction_, record);
  if (block.HasNext()) bytes.reserve(std::min(expectedSize, kMaxReservedSize));
  for (;; block = block.Next(Intent::kReadOnce)) {
    bytes.insert(bytes.end(), block.Data().begin(), block.Data().end());
    if (!block.HasNext()) return bytes;
  }
}

VHANDLE CVRTLSession::Replace(VHANDLE record, std::span<const ByteRangeReplacement> changes,
                              std::span<const BlockPosition> knownBlocks) const {
  ReplaceProgress reached{{record, 0}};
  // `inserted` and `removed` are the numbers of bytes inserted and removed so far. `changed` is an offset in
  // the old record: all blocks after it are still unchanged.
  size_t inserted = 0, removed = 0, changed = 0;
  for (auto next = changes.begin(); next != changes.end();) {
    // Combine adjacent changes. Otherwise, the record could be empty between two of them.
    ByteRangeReplacement change = *next++;
    for (; next != changes.end() && next->offset == change.End(); ++next) {
      change.removed += next->removed;
      change.inserted.insert(change.inserted.end(), next->inserted.begin(), next->inserted.end());
    }
    for (; !knownBlocks.empty() && knownBlocks.front().start < change.offset;
         knownBlocks = knownBlocks.subspan(1))
      if (knownBlocks.front().start > changed)
        reached = {{knownBlocks.front().block, knownBlocks.front().start + inserted - removed}};
    record = Replace(record, reached, change.offset + inserted - removed, change.removed, change.inserted);
    inserted += change.inserted.size();
    removed += change.removed;
    changed = std::max(changed, reached.end + removed - inserted);
  }
  return record;
}

// Makes a single change. Bytes are overwritten in place if possible. A block that becomes longer or shorter
// stays in its page if it still fits.
VHANDLE CVRTLSession::Replace(VHANDLE record, ReplaceProgress& progress, size_t position, size_t removedCount,
                              common::Bytes inserted) const {
  progress.end = position + inserted.size();
  {
    RecordBlock block = progress.block == record
                            ? RecordBlock::First(*transaction_, record)
                            : RecordBlock::At(*transaction_, progress.block, Intent::kRead);
    size_t place = position - progress.start;
    // Moves to the block that contains the next byte to replace. If no bytes are left to replace, this is the
    // block in which the remaining bytes are inserted.
    const auto seek = [&] {
      for (; place + (removedCount != 0) > block.Data().size() && block.HasNext(); block = block.Next())
        place -= block.Data().size();
      progress = {{block.Handle(), position - place}, progress.end};
    };
    for (seek(); removedCount && !inserted.empty(); seek()) {
      if (place >= block.Data().size()) throw common::DamagedBytes();
      const size_t same = std::min({removedCount, inserted.size(), block.Data().size() - place});
      if (std::memcmp(block.Data().data() + place, inserted.data(), same) != 0) {
        block = RecordBlock::At(*transaction_, block.Handle(), Intent::kWrite);
        std::memcpy(block.EditData() + place, inserted.data(), same);
      }
      place += same;
      position += same;
      removedCount -= same;
      inserted = inserted.subspan(same);
    }
    if (!removedCount && inserted.empty()) return record;
    if (Resize(std::move(block), place, removedCount, inserted)) return record;
  }
  return Rebuild(record, progress, position, removedCount, inserted);
}

// Replaces a part of a block without moving it to another page. Returns false if the removed bytes extend
// into the next block, if the changed block wouldn't fit into its page or would become too small, or if
// somebody else is using the page.
bool CVRTLSession::Resize(RecordBlock changedBlock, size_t position, size_t removedCount,
                          common::Bytes inserted) const {
  const size_t size = changedBlock.Data().size();
  if (position + removedCount > size) return false;
  const size_t left = size - removedCount + inserted.size();
  if (!left || (left < kMinBlockSize && (changedBlock.HasPrevious() || changedBlock.HasNext()))) return false;
  const VHANDLE handle = changedBlock.Handle();
  changedBlock.Page().Release();
  PageHandle page = GetExistingPage(*transaction_, handle.page, Intent::kWrite);
  EditRecordPage record(page.WritableBytes());
  const std::optional<PageBlock> block = record.Find(handle.slot);
  const size_t roomBefore = record.GetFreeBytes();
  if (transaction_->GetPageLockCount(page) != 1 ||
      !record.Splice(*block, block->GetLinkSize() + position, removedCount, inserted))
    return false;
  FreeSpaceLists(*transaction_).UpdateFreeList(page, roomBefore);
  return true;
}

// Writes the changed blocks again. A block that no longer fits into a page is divided into equal parts, which
// leaves space for later changes. Small blocks are merged with their neighbors. Even after many changes, the
// blocks of a record therefore have a reasonable size.
VHANDLE CVRTLSession::Rebuild(VHANDLE record, ReplaceProgress& progress, size_t position, size_t removedCount,
                              common::Bytes inserted) const {
  constexpr size_t kMaxDataSize = kEmptyPageRoom - 2 * kLinkSize;
  VHANDLE before, after;
  std::vector<VHANDLE> old;
  std::vector<uint8_t> bytes;
  {
    RecordBlock block = RecordBlock::At(*transaction_, progress.block, Intent::kRead);
    position -= progress.start;
    const auto take = [&] {
      old.push_back(block.Handle());
      bytes.insert(bytes.end(), block.Data().begin(), block.Data().end());
    };
    while (block.HasPrevious() && (position == 0 || block.Data().size() < kMinBlockSize)) {
      block = block.Previous();
      position += block.Data().size();
      progress.start -= block.Data().size();
    }
    before = block.HasPrevious() ? block.Previous().Handle() : VHANDLE();
    take();
    while (block.HasNext() && (bytes.size() < position + removedCount ||
                               bytes.size() - removedCount + inserted.size() < kMinBlockSize)) {
      block = block.Next();
      take();
    }
    if (bytes.size() < position + removedCount) throw common::DamagedBytes();
    if (block.HasNext()) after = block.Next().Handle();
  }

  bytes.erase(bytes.begin() + position, bytes.begin() + position + removedCount);
  bytes.insert(bytes.begin() + position, inserted.begin(), inserted.end());
  progress.end = progress.start + bytes.size();

  size_t parts = (bytes.size() + kMaxDataSize - 1) / kMaxDataSize;
  common::Bytes rest = bytes;
  VHANDLE first, last = before;
  if (old.size() == 1 && parts > 1 && !after.IsNull()) {
    // If possible, the first part stays in its old block, so that the previous block doesn't have to be
    // changed.
    const common::Bytes front = rest.first(rest.size() / parts);
    RecordBlock block = RecordBlock::At(*transaction_, old[0], Intent::kRead);
    const size_t size = block.Data().size();
    if (Resize(std::move(block), 0, size, front)) {
      first = last = old[0];
      old.clear();
      rest = rest.subspan(front.size());
      --parts;
    }
  }
  for (; parts > 0; --parts) {
    const common::Bytes part = rest.first(rest.size() / parts);
    const VHANDLE placed = Append(part, last, parts > 1 || !after.IsNull());
    if (first.IsNull()) first = placed;
    rest = rest.subspan(part.size());
  }
  if (!after.IsNull()) {
    PageHandle page = GetExistingPage(*transaction_, last.page, Intent::kWrite);
    SetNext(*transaction_, page, last.slot, after);
    page.Release();
    SetPrevious(*transaction_, after, last);
  }
  for (const VHANDLE block : old) FreeBlock(block);
  progress.block = first;
  return before.IsNull() ? first : record;
}

void CVRTLSession::FreeBlock(VHANDLE block) const {
  PageHandle page = GetExistingPage(*transaction_, block.page, Intent::kWrite);
  EditRecordPage(page.WritableBytes()).MarkFreed(block.slot);
  FreeSpaceLists(*transaction_).UpdateFreeListAfterDeletion(std::move(page));
}

void CVRTLSession::Free(VHANDLE record) const {
  if (record.IsNull()) return;
  FreeSpaceLists lists(*transaction_);
  std::optional<RecordBlock> block = RecordBlock::First(*transaction_, record, Intent::kWrite);
  while (block) {
    if (block->IsFreed()) ThrowDamagedPage(*transaction_, block->Page());
    std::optional<RecordBlock> next;
    if (block->HasNext()) next = block->Next(Intent::kWrite);
    EditRecordPage(block->Page().WritableBytes()).MarkFreed(block->Handle().slot);
    lists.UpdateFreeListAfterDeletion(std::move(block->Page()));
    block = std::move(next);
  }
}

Reservation::~Reservation() {
  try {
    FinishReservation();
  } catch (...) {
    // If this fails, the transaction can only be rolled back. The rollback also releases the pages.
  }
}

void Reservation::StartNextPage() {
  constexpr uint32_t kMaxReservedPages = 16;
  CTransaction& transaction = session_.GetTransaction();
  if (!reserved_.count)
    reserved_ = transaction.ReservePages(std::clamp(usedPages_ / 8, 1u, kMaxReservedPages));
  page_ = GetExistingPage(transaction, reserved_.first, Intent::kWrite);
  if (GetPageKind(page_.Bytes()) > 1) ThrowDamagedPage(transaction, page_);
  EditRecordPage(page_.WritableBytes()).Init(session_.GetPartition());
  ++reserved_.first;
  --reserved_.count;
  ++usedPages_;
  endsInTail_ = false;
}

void Reservation::FinishCurrentPage() {
  const size_t room = GetReservedRoom(page_);
  if (room > roomLeft_) {
    pageWithRoom_ = std::move(page_);
    roomLeft_ = room;
  }
  page_.Release();
}

VHANDLE Reservation::Store(common::Bytes bytes) {
  constexpr size_t kMinRoomForFirstBlock = 14;
  CTransaction& transaction = session_.GetTransaction();
  transaction.GetWriteControl();
  if (bytes.size() < roomLeft_) {
    const PageBlock block = PlaceReserved(transaction, pageWithRoom_, bytes);
    roomLeft_ = GetReservedRoom(pageWithRoom_);
    return {pageWithRoom_.PageNumber(), block.slot};
  }
  const size_t room = GetReservedRoom(page_);
  if (!room || (bytes.size() > room && (endsInTail_ || room < kMinRoomForFirstBlock))) {
    FinishCurrentPage();
    StartNextPage();
  }

  PageBlock block = PlaceReserved(transaction, page_, bytes);
  VHANDLE first{page_.PageNumber(), block.slot}, last = first;
  while (block.hasNext) {
    PageHandle before = std::move(page_);
    StartNextPage();
    block = PlaceReserved(transaction, page_, bytes, last);
    VHANDLE placed{page_.PageNumber(), block.slot};
    SetNext(transaction, before, last.slot, placed);
    last = placed;
    endsInTail_ = true;
  }
  return first;
}

void Reservation::FinishReservation() {
  CTransaction& transaction = session_.GetTransaction();
  for (PageHandle* page : {&pageWithRoom_, &page_}) {
    if (*page) FreeSpaceLists(transaction).MoveToFittingList(*page);
    page->Release();
  }
  roomLeft_ = 0;
  if (reserved_.count) transaction.CancelPageReservation(std::exchange(reserved_, {}));
}

}  // namespace storage
