#include "engine/model/record_position_reservation.h"

#include <algorithm>

#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/records.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace engine {

using storage::CBRecord;
using storage::CTumbler;

// Returns the position of the record with the ID `predecessor`, or an empty position if this ID is zero.
// Locks this record or the beginning of the infobase, so that two users can't insert records at the same
// position.
CTumbler RecordPositionReservation::LockPredecessor(const STAVID& predecessor) {
  if (const tagSRVRECORD* open = infobase_.Get<OpenRecords>().Find(predecessor)) return open->record.position;
  if (!IsNone(predecessor)) return LockRecord(infobase_, predecessor).position;
  LockItems(infobase_, storage::CBLockRecord{});
  return {};
}

// Returns the position of the next record after `previousPosition`. This includes new records that are still
// open, and deleted records, because they can be restored.
CTumbler RecordPositionReservation::FindNextPosition(const CTumbler& previousPosition) {
  CTumbler upper;
  const auto consider = [&](const CTumbler& position) {
    if (position > previousPosition && (upper.Empty() || position < upper)) upper = position;
  };
  for (const auto listing : {storage::Listing::kAllLayers, storage::Listing::kThisLayerWithMarkers}) {
    storage::CInfoItemIterator<CBRecord> record(infobase_.GetWorkingTransaction(), 1, listing);
    if (previousPosition.Empty())
      record.ToFirst();
    else if (record.SkipTo(CBRecord::KeyForPosition(previousPosition)))
      record.Next();
    if (record) consider(record->position);
  }
  infobase_.Get<OpenRecords>().ForEach([&](const tagSRVRECORD& open) { consider(open.record.position); });
  return upper;
}

CTumbler RecordPositionReservation::ReservePosition(const STAVID& predecessor) {
  for (;;) {
    CTumbler lower = allocator_.GetLastPosition();
    if (!areNeighborsKnown_ || IsNone(predecessor) || predecessor != lastId_) {
      lower = LockPredecessor(predecessor);
      nextPosition_ = FindNextPosition(lower);
      areNeighborsKnown_ = true;
      reservedAhead_ = 0;
    }
    const CTumbler position = allocator_.AllocatePosition(lower, nextPosition_);
    if (infobase_.IsShadow()) LockNewPosition(position);
    if (areNeighborsKnown_) return position;
  }
}

// Locks the position of a new record in a shadow. In the meantime, the master may have received a different
// record with the same position. Without the lock, another user of the shadow could change the master's
// record, which would then be stored in the shadow at the same position. Each call has to open the lock file,
// which takes time. Therefore, if many records are inserted in a row, more and more positions are locked in
// advance.
void RecordPositionReservation::LockNewPosition(const CTumbler& newPosition) {
  constexpr uint32_t kMaxReservedAhead = 64;
  {
    storage::CALockFileScope locks(infobase_.GetFileTransaction());
    if (locks.IsLockedByMe(storage::CBLockRecord{.position = newPosition})) return;
  }
  LockWith(infobase_, [&](storage::CALockFileScope& locks) {
    storage::CBLockRecord next{.position = newPosition};
    locks.Lock(next);
    RecordPositionAllocator run = allocator_;
    for (uint32_t i = 0; i < reservedAhead_; ++i) {
      next.position = run.AllocatePosition(run.GetLastPosition(), nextPosition_);
      if (locks.IsLocked(next)) break;
      locks.Lock(next);
    }
  });
  reservedAhead_ = std::min(2 * reservedAhead_ + 1, kMaxReservedAhead);
}

void RecordPositionReservation::ResetAfterRemoval() {
  lastId_ = {};
  allocator_ = {};
  ResetNeighbors();
}

}  // namespace engine
