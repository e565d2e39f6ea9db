#include "engine/model/new_record_positions.h"

#include <algorithm>

#include "engine/model/item_locking.h"
#include "engine/model/records.h"
#include "engine/storage/items/item_access.h"
#include "engine/storage/items/item_iterator.h"

namespace engine {

using storage::CBRecord;
using storage::CTumbler;

// Returns the position of the record with the ID `after`, or an empty position if this ID is zero. Locks this
// record or the beginning of the infobase, so that two users can't insert records at the same position.
CTumbler NewRecordPositions::LockPredecessor(const STAVID& after) {
  if (const tagSRVRECORD* open = infobase_.Get<OpenRecords>().Find(after)) return open->record.position;
  if (!IsNone(after)) return LockRecord(infobase_, after).position;
  LockItems(infobase_, storage::CBLockRecord{});
  return {};
}

// Returns the position of the next record after `lower`. This includes new records that are still open, and
// deleted records, because they can be restored.
CTumbler NewRecordPositions::FindNextPosition(const CTumbler& lower) {
  CTumbler upper;
  const auto consider = [&](const CTumbler& position) {
    if (position > lower && (upper.Empty() || position < upper)) upper = position;
  };
  for (const auto listing : {storage::Listing::kAllLayers, storage::Listing::kThisLayerWithMarkers}) {
    storage::CInfoItemIterator<CBRecord> record(infobase_.GetWorkingTransaction(), 1, listing);
    if (lower.Empty())
      record.ToFirst();
    else if (record.SkipTo(CBRecord::KeyForPosition(lower)))
      record.Next();
    if (record) consider(record->position);
  }
  infobase_.Get<OpenRecords>().ForEach([&](const tagSRVRECORD& open) { consider(open.record.position); });
  return upper;
}

CTumbler NewRecordPositions::ReservePosition(const STAVID& after) {
  for (;;) {
    CTumbler lower = allocator_.GetLast();
    if (!areNeighborsKnown_ || IsNone(after) || after != lastId_) {
      lower = LockPredecessor(after);
      nextPosition_ = FindNextPosition(lower);
      areNeighborsKnown_ = true;
      reservedAhead_ = 0;
    }
    const CTumbler position = allocator_.AllocatePosition(lower, nextPosition_);
    if (infobase_.IsShadow()) LockPosition(position);
    if (areNeighborsKnown_) return position;
  }
}

// Locks the position of a new record in a shadow. Otherwise, if the master has got a record with the same
// position in the meantime, another user of the shadow could change this record. Each call has to open the
// lock file. Therefore, if many records are inserted in a row, more and more positions are locked in advance.
void NewRecordPositions::LockPosition(const CTumbler& newPosition) {
  constexpr uint32_t kMaxReservedAhead = 64;
  {
    storage::CALockFileScope locks(infobase_.GetFileTransaction());
    if (locks.IsLockedByMe(storage::CBLockRecord{.position = newPosition})) return;
  }
  LockWith(infobase_, [&](storage::CALockFileScope& locks) {
    storage::CBLockRecord next{.position = newPosition};
    locks.Lock(next);
    PositionAllocator run = allocator_;
    for (uint32_t i = 0; i < reservedAhead_; ++i) {
      next.position = run.AllocatePosition(run.GetLast(), nextPosition_);
      if (locks.IsLocked(next)) break;
      locks.Lock(next);
    }
  });
  reservedAhead_ = std::min(2 * reservedAhead_ + 1, kMaxReservedAhead);
}

void NewRecordPositions::ResetAfterRemoval() {
  lastId_ = {};
  allocator_ = {};
  ResetNeighbors();
}

}  // namespace engine
