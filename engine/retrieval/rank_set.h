// A set that is sorted by relevance, or by the sort fields of a page.
//
// Its members are either records, or ranges of records that are ranked as a whole. They are stored in the
// order of their positions, together with their hits. A separate list contains their ordinals in the order of
// their ranks.
#pragma once

#include <memory>
#include <vector>

#include "engine/retrieval/query_backend.h"

namespace retrieval {

class CRankSet final : public storage::CBasicSet {
 public:
  // `rankedOrdinals` contains the ordinals of all members, the best first. `relevances` is either empty or
  // contains their relevance in the same order, from 1 for the best down to 0.
  CRankSet(storage::CSmartSet records, std::vector<uint32_t> rankedOrdinals,
           std::vector<double> relevances = {});
  CRankSet(storage::CRangeSet ranges, std::vector<uint32_t> rankedOrdinals,
           std::vector<double> relevances = {});

  const storage::CSmartSet* GetRecords() const;  // null if the members are ranges
  const storage::CRangeSet* GetRanges() const;   // null if the members are records
  const std::vector<uint32_t>& GetRankedOrdinals() const { return ranked_; }
  double GetRelevance(uint32_t rank) const { return rank < values_.size() ? values_[rank] : 0; }

  storage::SetType GetType(storage::SetType = storage::SetType::Any) const override;
  uint32_t GetCount() const override { return static_cast<uint32_t>(ranked_.size()); }
  uint32_t GetCount(const storage::CTumbler& from, const storage::CTumbler& to) const override {
    return members_->GetCount(from, to);
  }
  bool ReadAt(uint32_t rank, storage::CTumbler& position) const override;
  // If the position isn't in the set, returns the rank of the nearest member in the order of positions.
  storage::SearchResult FindTumbler(const storage::CTumbler& position) const override;
  storage::SearchResult FindExactTumbler(const storage::CTumbler& position) const override;
  uint32_t GetWeight(uint32_t rank) const override { return static_cast<uint32_t>(GetRelevance(rank) * 100); }
  std::unique_ptr<storage::CBasicSet> Duplicate() const override { return std::make_unique<CRankSet>(*this); }
  const storage::Set& GetOrderedSet() const override { return members_->GetOrderedSet(); }

 private:
  CRankSet(std::shared_ptr<const storage::CBasicSet> members, std::vector<uint32_t> rankedOrdinals,
           std::vector<double> relevances);
  storage::SearchResult ConvertOrdinalToRank(storage::SearchResult ordinalResult) const;

  std::shared_ptr<const storage::CBasicSet> members_;
  std::vector<uint32_t> ranked_;
  std::vector<uint32_t> ranks_;  // rank of each member, indexed by ordinal
  std::vector<double> values_;
};

// Returns null if the set isn't ranked.
inline const CRankSet* GetRankSet(const AnySetPtr& set) {
  return dynamic_cast<const CRankSet*>(set.get());
}

// Replaces the ordinals of ranked members with their ordinals in a set of only these members, and returns the
// old ordinals in increasing order. For example, 7 2 5 becomes 2 0 1, and 2 5 7 is returned.
std::vector<uint32_t> RenumberOrdinals(std::vector<uint32_t>& rankedOrdinals);

// Returns the ordinal in `set` of each member of `subset`.
std::vector<uint32_t> FindOrdinals(const storage::Set& set, const storage::Set& subset);

// Returns a copy of the set with a new record at this rank. The new record gets the relevance of the record
// before it.
std::shared_ptr<const CRankSet> InsertRecordAtRank(const CRankSet& records, const storage::CTumbler& record,
                                                   uint32_t rank);
// Returns a copy of the set without this record, or without the range that starts with it.
std::shared_ptr<const CRankSet> RemoveRankedRecord(const CRankSet& set, const storage::CTumbler& record);
// Returns a set with the hits and the first record of each range. All of these records are sorted by the rank
// of their range and get its relevance. Hits outside of all ranges come last.
std::shared_ptr<const CRankSet> Union(const CRankSet& hits, const CRankSet& ranges);

}  // namespace retrieval
