/*
 * Collects the positions of all records once and derives each new position from a record's rank
 * among them. The overloads of Move apply this to single positions, sets and headings. They take
 * old positions, so an item must be moved only once.
 */
#include "engine/maintenance/record_renumberer.h"

#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace engine {

using storage::CBRecord;
using storage::CTumbler;
using storage::Set;
using storage::SetCursor;

RecordRenumberer::RecordRenumberer(storage::CTransaction& source) {
  storage::SetWriter records(records_);
  for (const CBRecord& record : storage::AllItems<CBRecord>(source, 1, storage::Listing::kThisLayer))
    records.Append(record.position);
}

CTumbler RecordRenumberer::Move(const CTumbler& position) const {
  if (position.Empty()) return position;
  const uint32_t before = records_.LowerBound(position);
  // With records at 3, 7 and 10, position 7 has one record before it and becomes 2. Position 8 has
  // no record and becomes 3, the new place of 10.
  return before == records_.GetCount() ? CTumbler::AfterAllRecords() : CTumbler{before + 1};
}

Set RecordRenumberer::Move(const Set& set) const {
  Set moved;
  storage::SetWriter writer(moved);
  SetCursor members(set), records(records_);
  storage::VisitBoth(members, records, storage::SkipMembers(), storage::SkipMembers(),
                     [&](const SetCursor&, const SetCursor& record, uint32_t count) {
                       // Adjacent records have adjacent ordinals, so a run of `count` members
                       // stays a run and only its start has to be calculated.
                       const CTumbler place{record.Ordinal() + 1};
                       writer.Append(storage::PackedPosition(place), count);
                     });
  return moved;
}

// If the parent of the heading no longer exists, it is replaced by an empty position, which stands for the
// whole infobase.
void RecordRenumberer::Move(storage::CBHeading& heading) const {
  heading.position = Move(heading.position);
  // A plain Move would replace a missing parent by the next record, which is a different one.
  heading.parent = records_.Contains(heading.parent) ? Move(heading.parent) : CTumbler();
  heading.end = Move(heading.end);
}

}  // namespace engine
