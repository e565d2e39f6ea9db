// A set in an order of its own: by relevance, or by the keys of a sorted page.
//
// Its members are records, or ranges of records, each ranked as a whole. They are kept in the order of their
// positions, with their hits, and ranked by ordinal.
#pragma once

#include <memory>
#include <vector>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class CRankSet final : public storage::CBasicSet {
 public:
  // `ranked` holds the ordinal of each member, the best first; `values` is empty or says in that order how
  // good each is, the best being 1.
  CRankSet(storage::CSmartSet records, std::vector<uint32_t> ranked, std::vector<double> values = {});
  CRankSet(storage::CRangeSet ranges, std::vector<uint32_t> ranked, std::vector<double> values = {});

  const storage::CSmartSet* GetRecords() const;  // null when these are ranges
  const storage::CRangeSet* GetRanges() const;   // null when these are records
  const std::vector<uint32_t>& GetOrder() const { return ranked_; }
  double GetValue(uint32_t rank) const { return rank < values_.size() ? values_[rank] : 0; }

  storage::SetType GetType(storage::SetType = storage::SetType::Any) const override;
  uint32_t GetCount() const override { return static_cast<uint32_t>(ranked_.size()); }
  uint32_t GetCount(const storage::CTumbler& from, const storage::CTumbler& to) const override {
    return members_->GetCount(from, to);
  }
  bool ReadAt(uint32_t rank, storage::CTumbler& position) const override;
  // When the position is no member, the nearest one in the order of positions stands for it.
  storage::SearchResult FindTumbler(const storage::CTumbler& position) const override;
  storage::SearchResult FindExactTumbler(const storage::CTumbler& position) const override;
  uint32_t GetWeight(uint32_t rank) const override { return static_cast<uint32_t>(GetValue(rank) * 100); }
  std::unique_ptr<storage::CBasicSet> Duplicate() const override { return std::make_unique<CRankSet>(*this); }
  const storage::Set& GetOrderedSet() const override { return members_->GetOrderedSet(); }

 private:
  CRankSet(std::shared_ptr<const storage::CBasicSet> members, std::vector<uint32_t> ranked,
           std::vector<double> values);
  storage::SearchResult ToRank(storage::SearchResult result) const;

  std::shared_ptr<const storage::CBasicSet> members_;
  std::vector<uint32_t> ranked_;
  std::vector<uint32_t> ranks_;  // of each member, by ordinal
  std::vector<double> values_;
};

// Null when the set is in the order of its positions.
inline const CRankSet* GetRankSet(const AnySetPtr& set) {
  return dynamic_cast<const CRankSet*>(set.get());
}

// What the ordinals of ranked members become once only these are left. Returns the old ones in order.
std::vector<uint32_t> RenumberOrdinals(std::vector<uint32_t>& ranked);

// The ordinal that each member of `part` has in `all`.
std::vector<uint32_t> FindOrdinals(const storage::Set& set, const storage::Set& subset);

// With a further record at this rank, as good as its neighbour.
std::shared_ptr<const CRankSet> InsertRecordAtRank(const CRankSet& records, const storage::CTumbler& record,
                                                   uint32_t rank);
// Without a record, or the range that begins with it.
std::shared_ptr<const CRankSet> RemoveRankedRecord(const CRankSet& set, const storage::CTumbler& record);
// Each range's first record and its hits, in the order of the ranges and with their values. Hits that lie in
// no range follow.
std::shared_ptr<const CRankSet> Union(const CRankSet& hits, const CRankSet& ranges);

}  // namespace retrieval
