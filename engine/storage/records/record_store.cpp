#include "engine/storage/records/record_store.h"

#include <algorithm>
#include <cstring>

#include "engine/storage/records/damage.h"
#include "engine/storage/records/free_lists.h"
#include "engine/storage/records/record_block.h"
#include "engine/storage/records/record_page.h"

namespace storage {
namespace {

constexpr size_t kSmallBlock = 1024;

// Freed blocks stay in memory.
bool CollapseBeforeWriting(CTransaction& transaction, PageHandle& page) {
  if (transaction.GetPageLockCount(page) == 1 && RecordPage(page.Bytes()).IsSound())
    EditRecordPage(page.Edit()).Collapse();
  return true;
}

bool SetHooks() {
  for (uint16_t i = 0; i < kPartitionCount; ++i) SetPageFlush(kFirstRecordPage + i, CollapseBeforeWriting);
  SetDoneCreating([](CTransaction& transaction) { FreeLists(transaction).DoneCreating(); });
  return true;
}

// Puts as many of the bytes as the page takes into a block that is linked to the one before, and leaves the
// others in `bytes`.
PageBlock PlaceBlock(const CTransaction& transaction, PageHandle& page, common::Bytes& bytes,
                     VHANDLE previous, bool more, uint16_t usedSlots = 0) {
  EditRecordPage record(page.Edit());
  size_t links = kLinkSize * (!previous.IsNull() + more), room = record.Room(usedSlots);
  size_t taken = bytes.size();
  if (taken + links > room) {
    if (!more) links += kLinkSize;
    if (room <= links) ThrowDamaged(transaction, page);
    taken = room - links;
    more = true;
  }
  PageBlock block = record.Alloc(taken + links, !previous.IsNull(), more, usedSlots);
  if (block.hasPrevious) record.SetPreviousLink(block, previous);
  if (taken) std::memcpy(page.Edit() + block.offset + block.LinkBytes(), bytes.data(), taken);
  bytes = bytes.subspan(taken);
  return block;
}

// The pages of a reservation have only records that it has put there: all of their slots are in use.
PageBlock PlaceReserved(const CTransaction& transaction, PageHandle& page, common::Bytes& bytes,
                        VHANDLE previous = {}) {
  return PlaceBlock(transaction, page, bytes, previous, false, RecordPage(page.Bytes()).SlotCount());
}
size_t RoomOfReserved(const PageHandle& page) {
  if (!page) return 0;
  const RecordPage record(page.Bytes());
  return record.Room(record.SlotCount());
}

void SetNext(CTransaction& transaction, PageHandle& page, uint16_t slot, VHANDLE next) {
  EditRecordPage record(page.Edit());
  const std::optional<PageBlock> block = record.Find(slot);
  if (!block || !block->hasNext) ThrowDamaged(transaction, page);
  record.SetNextLink(*block, next);
}

void SetPrevious(CTransaction& transaction, VHANDLE at, VHANDLE previous) {
  PageHandle page = TakePage(transaction, at.page, Intent::kWrite);
  EditRecordPage record(page.Edit());
  const std::optional<PageBlock> block = record.Find(at.slot);
  if (!block || !block->hasPrevious) ThrowDamaged(transaction, page);
  record.SetPreviousLink(*block, previous);
}

PageHandle NewRecordPage(CTransaction& transaction, VSTREAM_PARTITION partition) {
  PageHandle page = transaction.NewPage();
  EditRecordPage(page.Edit()).Init(partition);
  return page;
}

}  // namespace

CVRTLSession::CVRTLSession(CTransaction& transaction, VSTREAM_PARTITION partition)
    : transaction_(&transaction), partition_(partition) {
  [[maybe_unused]] static const bool hooks = SetHooks();
}

VHANDLE CVRTLSession::Append(common::Bytes bytes, VHANDLE& last, bool more) const {
  transaction_->GetWriteControl();
  VHANDLE first;
  do {
    size_t needed = bytes.size() + kLinkSize * (!last.IsNull() + more);
    std::optional<FreeLists> lists;
    PageHandle page;
    if (needed < kRoomOfEmptyPage) page = lists.emplace(*transaction_).Find(partition_, needed);
    if (!page) page = NewRecordPage(*transaction_, partition_);

    PageBlock block = PlaceBlock(*transaction_, page, bytes, last, more);
    if (lists) lists->File(page);

    VHANDLE placed{page.Number(), block.slot};
    if (!last.IsNull()) {
      PageHandle before = TakePage(*transaction_, last.page, Intent::kWrite);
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
  if (block.HasNext()) {  // a long one is copied once only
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

std::vector<uint8_t> CVRTLSession::ReadOnce(VHANDLE record, size_t room) const {
  constexpr size_t kMostGuessed = 64 << 20;
  std::vector<uint8_t> bytes;
  if (record.IsNull()) return bytes;
  RecordBlock block = RecordBlock::First(*transaction_, record);
  if (block.HasNext()) bytes.reserve(std::min(room, kMostGuessed));
  for (;; block = block.Next(Intent::kReadOnce)) {
    bytes.insert(bytes.end(), block.Data().begin(), block.Data().end());
    if (!block.HasNext()) return bytes;
  }
}

VHANDLE CVRTLSession::Replace(VHANDLE record, std::span<const Splice> changes,
                              std::span<const BlockPlace> known) const {
  Reached reached{{record, 0}};
  size_t inserted = 0, removed = 0, changed = 0;  // so far; behind `changed` all blocks are as they were
  for (auto next = changes.begin(); next != changes.end();) {
    // Those that touch are one: between two of them the record might be empty.
    Splice change = *next++;
    for (; next != changes.end() && next->at == change.End(); ++next) {
      change.removed += next->removed;
      change.inserted.insert(change.inserted.end(), next->inserted.begin(), next->inserted.end());
    }
    for (; !known.empty() && known.front().start < change.at; known = known.subspan(1))
      if (known.front().start > changed)
        reached = {{known.front().block, known.front().start + inserted - removed}};
    record = Replace(record, reached, change.at + inserted - removed, change.removed, change.inserted);
    inserted += change.inserted.size();
    removed += change.removed;
    changed = std::max(changed, reached.end + removed - inserted);
  }
  return record;
}

// What only changes its value stays where it is, as does what grows or shrinks within its page.
VHANDLE CVRTLSession::Replace(VHANDLE record, Reached& reached, size_t at, size_t removed,
                              common::Bytes inserted) const {
  reached.end = at + inserted.size();
  {
    RecordBlock block = reached.block == record
                            ? RecordBlock::First(*transaction_, record)
                            : RecordBlock::At(*transaction_, reached.block, Intent::kRead);
    size_t place = at - reached.start;
    // To the block that holds the next byte, or behind which the rest goes.
    const auto seek = [&] {
      for (; place + (removed != 0) > block.Data().size() && block.HasNext(); block = block.Next())
        place -= block.Data().size();
      reached = {{block.Handle(), at - place}, reached.end};
    };
    for (seek(); removed && !inserted.empty(); seek()) {
      if (place >= block.Data().size()) throw common::DamagedBytes();
      const size_t same = std::min({removed, inserted.size(), block.Data().size() - place});
      if (std::memcmp(block.Data().data() + place, inserted.data(), same) != 0) {
        block = RecordBlock::At(*transaction_, block.Handle(), Intent::kWrite);
        std::memcpy(block.EditData() + place, inserted.data(), same);
      }
      place += same;
      at += same;
      removed -= same;
      inserted = inserted.subspan(same);
    }
    if (!removed && inserted.empty()) return record;
    if (Resize(std::move(block), place, removed, inserted)) return record;
  }
  return Rebuild(record, reached, at, removed, inserted);
}

// Changes the length of one block of a good size. False when it has to move.
bool CVRTLSession::Resize(RecordBlock found, size_t at, size_t removed, common::Bytes inserted) const {
  const size_t size = found.Data().size();
  if (at + removed > size) return false;
  const size_t left = size - removed + inserted.size();
  if (!left || (left < kSmallBlock && (found.HasPrevious() || found.HasNext()))) return false;
  const VHANDLE handle = found.Handle();
  found.Page().Release();
  PageHandle page = TakePage(*transaction_, handle.page, Intent::kWrite);
  EditRecordPage record(page.Edit());
  const std::optional<PageBlock> block = record.Find(handle.slot);
  const size_t roomBefore = record.Room();
  if (transaction_->GetPageLockCount(page) != 1 ||
      !record.Splice(*block, block->LinkBytes() + at, removed, inserted))
    return false;
  FreeLists(*transaction_).Refile(page, roomBefore);
  return true;
}

// Blocks that grow out of a page are cut into equal parts, so that the next ones find room, and small ones
// join their neighbours: a record that is changed again and again keeps blocks of a good size.
VHANDLE CVRTLSession::Rebuild(VHANDLE record, Reached& reached, size_t at, size_t removed,
                              common::Bytes inserted) const {
  constexpr size_t kMost = kRoomOfEmptyPage - 2 * kLinkSize;
  VHANDLE before, after;
  std::vector<VHANDLE> old;
  std::vector<uint8_t> bytes;
  {
    RecordBlock block = RecordBlock::At(*transaction_, reached.block, Intent::kRead);
    at -= reached.start;
    const auto take = [&] {
      old.push_back(block.Handle());
      bytes.insert(bytes.end(), block.Data().begin(), block.Data().end());
    };
    while (block.HasPrevious() && (at == 0 || block.Data().size() < kSmallBlock)) {
      block = block.Previous();
      at += block.Data().size();
      reached.start -= block.Data().size();
    }
    before = block.HasPrevious() ? block.Previous().Handle() : VHANDLE();
    take();
    while (block.HasNext() &&
           (bytes.size() < at + removed || bytes.size() - removed + inserted.size() < kSmallBlock)) {
      block = block.Next();
      take();
    }
    if (bytes.size() < at + removed) throw common::DamagedBytes();
    if (block.HasNext()) after = block.Next().Handle();
  }

  bytes.erase(bytes.begin() + at, bytes.begin() + at + removed);
  bytes.insert(bytes.begin() + at, inserted.begin(), inserted.end());
  reached.end = reached.start + bytes.size();

  size_t parts = (bytes.size() + kMost - 1) / kMost;
  common::Bytes rest = bytes;
  VHANDLE first, last = before;
  if (old.size() == 1 && parts > 1 && !after.IsNull()) {
    // The front stays where it is if it can: then the block before needs no change.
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
    PageHandle page = TakePage(*transaction_, last.page, Intent::kWrite);
    SetNext(*transaction_, page, last.slot, after);
    page.Release();
    SetPrevious(*transaction_, after, last);
  }
  for (const VHANDLE block : old) FreeBlock(block);
  reached.block = first;
  return before.IsNull() ? first : record;
}

void CVRTLSession::FreeBlock(VHANDLE block) const {
  PageHandle page = TakePage(*transaction_, block.page, Intent::kWrite);
  EditRecordPage(page.Edit()).MarkFreed(block.slot);
  FreeLists(*transaction_).FileAfterFree(std::move(page));
}

void CVRTLSession::Free(VHANDLE record) const {
  if (record.IsNull()) return;
  FreeLists lists(*transaction_);
  std::optional<RecordBlock> block = RecordBlock::First(*transaction_, record, Intent::kWrite);
  while (block) {
    if (block->IsFreed()) ThrowDamaged(*transaction_, block->Page());
    std::optional<RecordBlock> next;
    if (block->HasNext()) next = block->Next(Intent::kWrite);
    EditRecordPage(block->Page().Edit()).MarkFreed(block->Handle().slot);
    lists.FileAfterFree(std::move(block->Page()));
    block = std::move(next);
  }
}

Reservation::~Reservation() {
  try {
    Finish();
  } catch (...) {
    // The pages belong to a transaction that can only be rolled back now.
  }
}

void Reservation::NextPage() {
  constexpr uint32_t kMostPagesAhead = 16;
  CTransaction& transaction = session_.GetTransaction();
  if (!ahead_.count) ahead_ = transaction.ReservePages(std::clamp(taken_ / 8, 1u, kMostPagesAhead));
  page_ = TakePage(transaction, ahead_.first, Intent::kWrite);
  if (KindOfPage(page_.Bytes()) > 1) ThrowDamaged(transaction, page_);
  EditRecordPage(page_.Edit()).Init(session_.GetPartition());
  ++ahead_.first;
  --ahead_.count;
  ++taken_;
  endsInTail_ = false;
}

void Reservation::LeavePage() {
  const size_t room = RoomOfReserved(page_);
  if (room > leftRoom_) {
    left_ = std::move(page_);
    leftRoom_ = room;
  }
  page_.Release();
}

VHANDLE Reservation::Store(common::Bytes bytes) {
  constexpr size_t kLeastRoomForHead = 14;
  CTransaction& transaction = session_.GetTransaction();
  transaction.GetWriteControl();
  if (bytes.size() < leftRoom_) {
    const PageBlock block = PlaceReserved(transaction, left_, bytes);
    leftRoom_ = RoomOfReserved(left_);
    return {left_.Number(), block.slot};
  }
  const size_t room = RoomOfReserved(page_);
  if (!room || (bytes.size() > room && (endsInTail_ || room < kLeastRoomForHead))) {
    LeavePage();
    NextPage();
  }

  PageBlock block = PlaceReserved(transaction, page_, bytes);
  VHANDLE first{page_.Number(), block.slot}, last = first;
  while (block.hasNext) {
    PageHandle before = std::move(page_);
    NextPage();
    block = PlaceReserved(transaction, page_, bytes, last);
    VHANDLE placed{page_.Number(), block.slot};
    SetNext(transaction, before, last.slot, placed);
    last = placed;
    endsInTail_ = true;
  }
  return first;
}

void Reservation::Finish() {
  CTransaction& transaction = session_.GetTransaction();
  for (PageHandle* page : {&left_, &page_}) {
    if (*page) FreeLists(transaction).File(*page);
    page->Release();
  }
  leftRoom_ = 0;
  if (ahead_.count) transaction.CancelPageReservation(std::exchange(ahead_, {}));
}

}  // namespace storage
