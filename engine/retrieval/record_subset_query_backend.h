// Limits queries to certain records of an infobase. If there are only a few of them, a search is fast, no
// matter how large the infobase is.
#pragma once

#include "engine/retrieval/query_backend.h"

namespace retrieval {

// Wraps another backend and cuts what its term and field lookups return down to a fixed set of
// records. Query code can use it like the whole infobase. Only the lookups and the set cache are
// its own. Items, levels, headings, texts, lengths and settings come unchanged from the wrapped
// backend, so those still describe the whole infobase, including records outside the subset.
class RecordSubsetQueryBackend : public QueryBackend {
 public:
  // The infobase and the set must outlive this object.
  RecordSubsetQueryBackend(QueryBackend& infobase, const storage::Set& records)
      : infobase_(infobase), records_(records) {}

  // ---- Functions that are limited to `records_`.
  SetPtr FieldSetGet(const STAVID& item) override {
    // If the field occurs in records 2, 5 and 9 and the subset is 5, 9 and 12, the result is 5 and
    // 9.
    return std::make_shared<const storage::Set>(Intersection(*infobase_.FieldSetGet(item), records_));
  }
  // Takes the same path as a request for certain records, with the whole subset as these records.
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) override {
    return GetTermHitsInRecords(field, key, hitsToLoad, records_);
  }
  // Returns no number, because the count in the infobase would include records outside the subset.
  // Callers have to read the term to learn how many records it has.
  std::optional<uint32_t> CountTerm(const STAVID&, const TermKey&) override { return {}; }
  HitSetPtr GetTermHitsInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                 const storage::Set& records) override {
    // For text keys, the infobase is asked only for records in both sets: with 1 4 6 requested and
    // a subset of 4 6 8, these are 4 and 6. `records` may thus contain records outside the subset.
    if (std::holds_alternative<std::string_view>(key))
      return infobase_.GetTermHitsInRecords(field, key, hitsToLoad, Intersection(records, records_));
    // For other kinds of keys, the full set is loaded first and cut down afterwards, so the cost
    // depends on the infobase and not on the subset.
    const HitSetPtr all = infobase_.GetTerm(field, key, hitsToLoad);
    return std::make_shared<const storage::CSmartSet>(Intersect(*all, Intersection(records, records_)));
  }
  // Doesn't ask the infobase, whose earlier requests were for unlimited sets.
  bool WasTermRequestedBefore(const STAVID&, const TermKey&, storage::HitData) override { return false; }
  void ScanTerms(const STAVID& field, const TermKey& firstKey,
                 const std::function<bool(const FoundTerm&)>& visit) override {
    // Wraps each term so that its hits are limited only when they are asked for. The return value
    // of `visit` is passed back, so the visitor keeps control of the scan. Terms without any
    // record in the subset are visited as well, and their set is then empty.
    infobase_.ScanTerms(field, firstKey, [&](const FoundTerm& term) { return visit(Found(term, records_)); });
  }
  // Must not be the cache of the infobase. Sets built through this object are limited to the
  // subset, and under the same keys they would be taken for complete ones. Functions such as
  // GetLevelBranches therefore build their ranges anew for each object.
  storage::CSetCache& GetSetCache() override { return cache_; }

  // ---- Functions that are passed on unchanged.
  engine::ParsedInfobase GetParserContext() override { return infobase_.GetParserContext(); }
  std::shared_ptr<engine::FieldSource> GetAllFields() override { return infobase_.GetAllFields(); }
  std::optional<Item> GetItem(const STAVID& id) override { return infobase_.GetItem(id); }
  std::optional<Item> FindItem(std::string_view name, uint16_t itemClass) override {
    return infobase_.FindItem(name, itemClass);
  }
  std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) override {
    return infobase_.FindItems(name, itemClass);
  }
  std::optional<STAVID> FindLevel(std::string_view name) override { return infobase_.FindLevel(name); }
  std::string GetLevelName(const STAVID& level) override { return infobase_.GetLevelName(level); }
  uint32_t GetDepthOfLevel(const STAVID& level) override { return infobase_.GetDepthOfLevel(level); }
  uint32_t GetMaxLevelDepth() override { return infobase_.GetMaxLevelDepth(); }
  STAVID GetLevelIdAtDepth(uint32_t depth) override { return infobase_.GetLevelIdAtDepth(depth); }
  STAVID GetDefaultPartition() override { return infobase_.GetDefaultPartition(); }
  std::optional<STAVID> FindHeading(std::string_view path) override { return infobase_.FindHeading(path); }
  bool IsHeading(const STAVID& record) override { return infobase_.IsHeading(record); }
  Branch GetBranch(const STAVID& heading) override { return infobase_.GetBranch(heading); }
  storage::CTumbler GetBranchEnd(const storage::CTumbler& heading) override {
    return infobase_.GetBranchEnd(heading);
  }
  storage::CTumbler FindFirstChild(const storage::CTumbler& record) override {
    return infobase_.FindFirstChild(record);
  }
  storage::Set GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                           const storage::Set* filter) override {
    return infobase_.GetChildren(heading, includeDescendants, filter);
  }
  storage::Set GetHeadingsOfLevel(const STAVID& level) override {
    return infobase_.GetHeadingsOfLevel(level);
  }
  storage::Set GetHeadingsDownToLevel(const STAVID& level) override {
    return infobase_.GetHeadingsDownToLevel(level);
  }
  storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) override {
    return infobase_.FindHeadings(level, path, lastLevel);
  }
  // This and the following record sets aren't limited to the subset. Code that needs only records
  // of the subset has to intersect them itself.
  SetPtr GetUniverseSet() override { return infobase_.GetUniverseSet(); }
  SetPtr GetDeletedRecords() override { return infobase_.GetDeletedRecords(); }
  SetPtr GetUnindexedRecords() override { return infobase_.GetUnindexedRecords(); }
  SetPtr GetSecuritySet() override { return infobase_.GetSecuritySet(); }
  engine::PackedText ReadPackedText(const storage::CTumbler& record) override {
    return infobase_.ReadPackedText(record);
  }
  std::shared_ptr<const storage::RecordLengths> GetRecordLengths() override {
    return infobase_.GetRecordLengths();
  }
  storage::SelectedLengths GetSelectedLengths(const storage::Set& records) override {
    return infobase_.GetSelectedLengths(records);
  }
  engine::RankingOptions GetRankingOptions() override { return infobase_.GetRankingOptions(); }
  uint64_t GetRevision() override { return infobase_.GetRevision(); }
  storage::ShareTime* SetTimeObj(storage::ShareTime* work) override { return infobase_.SetTimeObj(work); }

 private:
  // Holds only references, and ScanTerms creates it as a temporary for a single call of `visit`. A
  // visitor that wants to keep something must take the key or the set, not the term object.
  class Found final : public FoundTerm {
   public:
    Found(const FoundTerm& term, const storage::Set& records) : term_(term), records_(records) {}
    TermKey GetKey() const override { return term_.GetKey(); }
    HitSetPtr GetSet(storage::HitData hitsToLoad) const override {
      return term_.GetHitsInRecords(hitsToLoad, records_);
    }

   private:
    const FoundTerm& term_;
    const storage::Set& records_;
  };

  QueryBackend& infobase_;
  // The set isn't copied. It must not change while this object is in use, because sets already
  // stored in `cache_` would still reflect its former contents.
  const storage::Set& records_;
  storage::CSetCache cache_;
};

}  // namespace retrieval
