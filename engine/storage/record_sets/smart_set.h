// Record sets with hits (how often and where a term occurs in each record), and set operations that preserve
// the hits.
#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "engine/storage/record_sets/range_set.h"
#include "engine/storage/record_sets/record_set.h"
#include "engine/storage/record_sets/term_hits.h"

namespace storage {

// Specifies which data a set contains about its hits.
struct HitData {
  bool frequencies = false;
  bool offsets = false;

  bool HasAny() const { return frequencies || offsets; }
};

// A set that can also contain the hits in each record: their frequency and their offsets, which are word
// positions. Missing data is returned as the frequency 0 or a single offset 0.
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

// `Union` returns the records that are in any of the sets, and `Intersection` returns those that are in all
// of them. The frequencies of each record are added up, and its offsets are combined.
CSmartSet Union(SmartSets sets, HitData hitsToKeep);
// Like `Union`, but for alternative words. If the offsets of one of the words in a record are unknown, the
// result contains no offsets for this record.
CSmartSet UnionOfWords(SmartSets sets, HitData hitsToKeep);
CSmartSet Intersection(SmartSets sets, HitData hitsToKeep);
// These functions return a part of a set. The remaining records keep their hits.
CSmartSet Intersect(const CSmartSet& set, const Set& filter);
CSmartSet Intersect(const CSmartSet& set, const CRangeSet& ranges);
CSmartSet RemoveRecords(const CSmartSet& set, const Set& removedRecords);
// Removes each group of consecutive offsets that contains an offset of `word`, and records without any other
// offsets.
CSmartSet RemoveMatchesWithWord(const CSmartSet& matches, const CSmartSet& word);

// Combines the hits of a term in a transaction (`upper`) with those in its master, the layer below (`lower`).
// Records that the transaction has changed are ignored in the master.
CSmartSet Merge(const CSmartSet& lower, const CSmartSet& upper, const Set& changedRecords);

// ---- Words that are near each other
//
// Each set stands for a word. If the offsets of a word are unknown, the word only has to be in the record. In
// an ordered search, it still adds one word to the distance. The result contains the offsets of all words
// that belong to a match. The frequency of a record is the number of positions at which a match starts.

// The occurrences of a field in each record. `begins` contains the position of the first word in each
// occurrence, and `ends` the position of the first word after it.
struct FieldBoundaries {
  const CSmartSet &begins, &ends;
};

// These functions find words that occur together within `maxDistance` words. If there are more sets than
// that, the number of sets is used instead. If `field` isn't null, all words must also be in the same
// occurrence of the field.
CSmartSet FindWordsInOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                           const FieldBoundaries* field = nullptr);
CSmartSet FindWordsInAnyOrder(SmartSets sets, uint32_t maxDistance, HitData hitsToKeep,
                              const FieldBoundaries* field = nullptr);
// These functions find words in the same sentence or paragraph. `breaks` contains the first word of each
// sentence or paragraph except the first one in a record.
CSmartSet FindWordsInOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                        const FieldBoundaries* field = nullptr);
CSmartSet FindWordsInAnyOrderBetweenBreaks(SmartSets sets, const CSmartSet& breaks, HitData hitsToKeep,
                                           const FieldBoundaries* field = nullptr);
// Finds words in the same occurrence of a field.
CSmartSet FindWordsInField(SmartSets sets, const FieldBoundaries& field, HitData hitsToKeep);

// ---- Records that are near each other

// Finds places where each set has a member within `maxDistance` (at least 2) consecutive records in
// `records`, and returns all members of the sets at these places. If a member isn't in `records`, distances
// are calculated from the next record that is.
CSmartSet FindNearbyRecords(const Set& records, SmartSets sets, uint32_t maxDistance, HitData hitsToKeep);
// Finds the ranges that contain a member of each set, and returns all members of the sets within these
// ranges.
CSmartSet FindInSharedRanges(SmartSets sets, const CRangeSet& ranges, HitData hitsToKeep);
// Returns the headings that have a member of the set below them. Each range in `ranges` consists of a heading
// and the text below it. If `includeMembers` is true, the result also contains the members themselves.
CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool includeMembers, HitData hitsToKeep);
// Returns the members of the set that are headings, and the records below them that are in `filter`. Each
// range in `ranges` starts with a heading.
CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, HitData hitsToKeep);
// Returns all members of the set, even if they aren't headings, and the records below them that are in
// `filter`. `findRangeEnd` returns where the text below a record ends.
CSmartSet Children(const CSmartSet& set, const FindRangeEnd& findRangeEnd, const Set& filter,
                   HitData hitsToKeep);

}  // namespace storage
