// Record sets with hits, and the operators that keep them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/storage/sets/hits.h"
#include "engine/storage/sets/record_set.h"

namespace storage {

class CRangeSet;

// Which hit data a result keeps.
struct Hits {
  bool frequencies = false;
  bool offsets = false;
};

// A set that may know how often and where its hits stand in each member.
class CSmartSet : public Set {
 public:
  CSmartSet() = default;
  explicit CSmartSet(Hits hits) {
    if (hits.frequencies) frequencies_.emplace();
    if (hits.offsets) offsets_.emplace();
  }
  explicit CSmartSet(Set members, std::optional<CFreqSet> frequencies = {},
                     std::optional<COffsetSet> offsets = {})
      : Set(std::move(members)), frequencies_(std::move(frequencies)), offsets_(std::move(offsets)) {}

  SetType GetType(SetType purpose = SetType::Any) const override {
    return purpose == SetType::Any || purpose == SetType::Smart ? SetType::Smart : SetType::Plain;
  }
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<CSmartSet>(*this); }

  Hits Has() const { return {frequencies_.has_value(), offsets_.has_value()}; }
  const CFreqSet* Frequencies() const { return frequencies_ ? &*frequencies_ : nullptr; }
  const COffsetSet* Offsets() const { return offsets_ ? &*offsets_ : nullptr; }

 private:
  friend class SmartWriter;

  std::optional<CFreqSet> frequencies_;
  std::optional<COffsetSet> offsets_;
};

using SmartSets = std::span<const CSmartSet* const>;

// Members of any (all) of the sets, each with the sum of its frequencies and all its offsets.
CSmartSet Union(SmartSets sets, Hits keep);
CSmartSet Intersection(SmartSets sets, Hits keep);
// The members in an order of their own are cut, the hits stay.
CSmartSet Without(const CSmartSet& set, const CTumbler& position);
CSmartSet Within(const CSmartSet& set, const Set& universe);
CSmartSet Within(const CSmartSet& set, const CRangeSet& ranges);

// What a layer over others makes of a term: what it has touched no longer counts below, what it holds does.
CSmartSet Merge(const CSmartSet& below, const CSmartSet& own, const Set& touched);

// ---- words near one another. `sets` are the words; a word without offsets counts as one word in an ordered
// search and is only asked to be in the record otherwise. The result holds the offsets of all words that took
// part and, as frequency, the number of windows found.

// Within `distance` words, but at least as many as there are sets.
CSmartSet OrderedWithin(SmartSets sets, uint32_t distance, Hits keep);
CSmartSet AnyOrderWithin(SmartSets sets, uint32_t distance, Hits keep);
// Within one sentence or paragraph; `breaks` holds where these end.
CSmartSet OrderedBetween(SmartSets sets, const CSmartSet& breaks, Hits keep);
CSmartSet AnyOrderBetween(SmartSets sets, const CSmartSet& breaks, Hits keep);
// Within one occurrence of a field; `begins` and `ends` hold where these begin and end.
CSmartSet WithinField(SmartSets sets, const CSmartSet& begins, const CSmartSet& ends, Hits keep);

// ---- records near one another

// Members that stand within `distance` (at least 2) records of `records` with members of all other sets.
CSmartSet RecordsNear(const Set& records, SmartSets sets, uint32_t distance, Hits keep);
// All members that lie in a range in which every set has one.
CSmartSet RangesShared(SmartSets sets, const CRangeSet& ranges, Hits keep);
// The heading of each range that holds a member; `withMembers`: together with the members.
CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool withMembers, Hits keep);
// Each member that is a heading, with the records of `filter` in its range.
CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, Hits keep);

}  // namespace storage
