// Record sets with hits, and the operators that keep them.
#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "engine/storage/sets/hits.h"
#include "engine/storage/sets/range_set.h"
#include "engine/storage/sets/record_set.h"

namespace storage {

// Which hit data a set keeps.
struct HitData {
  bool frequencies = false;
  bool offsets = false;

  bool HasAny() const { return frequencies || offsets; }
};

// A set that may know how often and where its hits stand in each member. What it does not know reads as
// empty: as frequency 0, and as the lone offset 0.
class CSmartSet : public Set {
 public:
  CSmartSet() = default;
  explicit CSmartSet(Set members, HitData hitData = {}, CFreqSet frequencies = {}, COffsetSet offsets = {})
      : Set(std::move(members)),
        has_(hitData),
        frequencies_(std::move(frequencies)),
        offsets_(std::move(offsets)) {}

  HitData GetHitData() const { return has_; }
  const CFreqSet& Frequencies() const { return frequencies_; }
  const COffsetSet& Offsets() const { return offsets_; }

  SetType GetType(SetType purpose = SetType::Any) const override {
    return purpose == SetType::Any || purpose == SetType::Smart ? SetType::Smart : SetType::Plain;
  }
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<CSmartSet>(*this); }

 private:
  HitData has_;
  CFreqSet frequencies_;
  COffsetSet offsets_;
};

using SmartSets = std::span<const CSmartSet* const>;

// Members of any (all) of the sets, each with the sum of its frequencies and all its offsets.
CSmartSet Union(SmartSets sets, HitData hitsToKeep);
// The same for words of which any will do: where one of them lacks its offsets, the member has none.
CSmartSet UnionOfWords(SmartSets sets, HitData hitsToKeep);
CSmartSet Intersection(SmartSets sets, HitData hitsToKeep);
// Part of the members, with their hits.
CSmartSet Intersect(const CSmartSet& set, const Set& filter);
CSmartSet Intersect(const CSmartSet& set, const CRangeSet& ranges);
CSmartSet RemoveMembers(const CSmartSet& set, const Set& removed);

// What a layer over others makes of a term: records that it has touched no longer count below, what it holds
// does.
CSmartSet Merge(const CSmartSet& lower, const CSmartSet& upper, const Set& changedRecords);

// ---- words near one another
//
// Each set is a word. One without offsets only has to be in the record; in order, it counts as one word. The
// result holds the offsets of all words that took part and, as frequency, the number of words with which a
// match begins.

// Where the occurrences of a field stand: the first word of each, and the first one behind it.
struct FieldBoundaries {
  const CSmartSet &begins, &ends;
};

// Within `distance` words, but at least as many as there are sets. `field`: all of them also within one
// occurrence of it.
CSmartSet FindWordsInOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                           const FieldBoundaries* field = nullptr);
CSmartSet FindWordsInAnyOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                              const FieldBoundaries* field = nullptr);
// Within one sentence or paragraph; `breaks` holds the first word of each further one.
CSmartSet FindWordsInOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                        const FieldBoundaries* field = nullptr);
CSmartSet FindWordsInAnyOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                           const FieldBoundaries* field = nullptr);
// Within one occurrence of a field.
CSmartSet FindWordsInField(SmartSets sets, const FieldBoundaries& field, HitData hitsToKeep);

// ---- records near one another

// All members that lie in some run of `distance` (at least 2) neighbouring records of `records` in which
// every set has one. A member that is none of these records counts as the next of them.
CSmartSet FindNearbyRecords(const Set& records, SmartSets sets, uint32_t maxDistance, HitData hitsToKeep);
// All members that lie in a range in which every set has one.
CSmartSet FindInSharedRanges(SmartSets sets, const CRangeSet& ranges, HitData hitsToKeep);
// The heading of each range that holds a member behind it; `withMembers`: together with the members.
CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool includeMembers, HitData hitsToKeep);
// Each member that is a heading, with the records of `filter` that it stands over.
CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, HitData hitsToKeep);
// The same for any members, each standing over the records up to its end.
CSmartSet Children(const CSmartSet& set, const FindRangeEnd& findRangeEnd, const Set& filter,
                   HitData hitsToKeep);

}  // namespace storage
