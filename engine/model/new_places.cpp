#include "engine/model/new_places.h"

#include <algorithm>

#include "engine/model/item_claim.h"
#include "engine/model/records.h"
#include "engine/storage/items/item_access.h"
#include "engine/storage/items/item_iterator.h"

namespace engine {

using storage::CBRecord;
using storage::CTumbler;

// Whoever inserts behind a record holds its lock, so that two users never take the same place.
CTumbler NewPlaces::TakeAnchor(const STAVID& after) {
  if (const tagSRVRECORD* open = infobase_.Get<OpenRecords>().Find(after)) return open->record.position;
  if (!IsNone(after)) return RecordClaim(infobase_, after).position;
  ClaimItems(infobase_, storage::CBLockRecord{});
  return {};
}

// New records that are still open count as well, and deleted ones, which may come back.
CTumbler NewPlaces::FindUpperNeighbour(const CTumbler& lower) {
  CTumbler upper;
  const auto consider = [&](const CTumbler& position) {
    if (position > lower && (upper.Empty() || position < upper)) upper = position;
  };
  for (const auto listing : {storage::Listing::kAllLayers, storage::Listing::kThisLayerWithMarkers}) {
    storage::CInfoItemIterator<CBRecord> record(infobase_.GetWorkingTransaction(), 1, listing);
    if (lower.Empty())
      record.ToFirst();
    else if (record.SkipTo(CBRecord::At(lower)))
      record.Next();
    if (record) consider(record->position);
  }
  infobase_.Get<OpenRecords>().ForEach([&](const tagSRVRECORD& open) { consider(open.record.position); });
  return upper;
}

CTumbler NewPlaces::Take(const STAVID& after) {
  for (;;) {
    CTumbler lower = places_.GetLast();
    if (!isKnown_ || IsNone(after) || after != lastId_) {
      lower = TakeAnchor(after);
      upperNeighbour_ = FindUpperNeighbour(lower);
      isKnown_ = true;
      claimsAhead_ = 0;
    }
    const CTumbler place = places_.Take(lower, upperNeighbour_);
    if (infobase_.IsShadow()) Claim(place);
    if (isKnown_) return place;
  }
}

// Locks a new record's place in a shadow: the master may have a record there by now, which others can
// rewrite. Every claim opens the lock file, so a long run of new records claims more and more places ahead.
void NewPlaces::Claim(const CTumbler& place) {
  constexpr uint32_t kMostAhead = 64;
  {
    storage::CALockFileScope locks(infobase_.GetFileTransaction());
    if (locks.IsLockedByMe(storage::CBLockRecord{.position = place})) return;
  }
  ClaimWith(infobase_, [&](storage::CALockFileScope& locks) {
    storage::CBLockRecord next{.position = place};
    locks.Lock(next);
    RecordPlaces run = places_;
    for (uint32_t i = 0; i < claimsAhead_; ++i) {
      next.position = run.Take(run.GetLast(), upperNeighbour_);
      if (locks.IsLocked(next)) break;
      locks.Lock(next);
    }
  });
  claimsAhead_ = std::min(2 * claimsAhead_ + 1, kMostAhead);
}

void NewPlaces::ForgetNeighbours() {
  lastId_ = {};
  places_ = {};
  Forget();
}

}  // namespace engine
