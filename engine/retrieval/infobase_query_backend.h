// Makes an open infobase available to queries.
//
//   InfobaseQueryBackend& searched = infobase.Get<InfobaseQueryBackend>();
#pragma once

#include "engine/model/infobase.h"
#include "engine/retrieval/query_backend.h"
#include "engine/retrieval/term_cache.h"

namespace retrieval {

// Answers what a query asks about records, fields, headings and terms from one open infobase. It
// is a part of that infobase and holds a reference to it, so it must not be used after the
// infobase is gone. The private fields have room for terms, sets and record lengths that go with
// one state of the infobase's set cache, which revision_ stands for. Once that cache is flushed,
// DropOutdatedCachedSets has to run before they are used again.
class InfobaseQueryBackend final : public engine::InfobasePart, public QueryBackend {
 public:
  explicit InfobaseQueryBackend(engine::CInfobase& infobase);

  engine::CInfobase& GetInfobase() const { return infobase_; }

  engine::ParsedInfobase GetParserContext() override;
  std::shared_ptr<engine::FieldSource> GetAllFields() override;
  std::optional<Item> GetItem(const STAVID& id) override;
  std::optional<Item> FindItem(std::string_view name, uint16_t itemClass) override;
  std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) override;

  std::optional<STAVID> FindLevel(std::string_view name) override;
  std::string GetLevelName(const STAVID& level) override;
  uint32_t GetDepthOfLevel(const STAVID& level) override;
  uint32_t GetMaxLevelDepth() override;
  STAVID GetLevelIdAtDepth(uint32_t depth) override;
  STAVID GetDefaultPartition() override { return infobase_.GetDefaultPartition(); }
  std::optional<STAVID> FindHeading(std::string_view path) override;
  bool IsHeading(const STAVID& record) override;
  Branch GetBranch(const STAVID& heading) override;
  storage::CTumbler GetBranchEnd(const storage::CTumbler& heading) override;
  storage::CTumbler FindFirstChild(const storage::CTumbler& record) override;
  storage::Set GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                           const storage::Set* filter) override;
  storage::Set GetHeadingsOfLevel(const STAVID& level) override;
  storage::Set GetHeadingsDownToLevel(const STAVID& level) override;
  storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) override;

  SetPtr GetUniverseSet() override;
  SetPtr GetDeletedRecords() override;
  SetPtr GetUnindexedRecords() override;
  SetPtr GetSecuritySet() override;
  engine::PackedText ReadPackedText(const storage::CTumbler& record) override;
  std::shared_ptr<const storage::RecordLengths> GetRecordLengths() override;
  storage::SelectedLengths GetSelectedLengths(const storage::Set& records) override;
  // No copy is kept in this class, so the options don't depend on revision_.
  engine::RankingOptions GetRankingOptions() override { return engine::ReadRankingOptions(infobase_); }
  SetPtr FieldSetGet(const STAVID& item) override;
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) override;
  std::optional<uint32_t> CountTerm(const STAVID& field, const TermKey& key) override;
  HitSetPtr GetTermHitsInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                 const storage::Set& records) override;
  bool WasTermRequestedBefore(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) override;
  void ScanTerms(const STAVID& field, const TermKey& firstKey,
                 const std::function<bool(const FoundTerm&)>& visit) override;

  storage::CSetCache& GetSetCache() override { return infobase_.GetSetCache(); }
  // Callers can store this number and compare it later. If it was 7 and is now 8, the set cache
  // was flushed in between, and results that rest on it may be outdated. LastAnswer uses it this
  // way.
  uint64_t GetRevision() override { return GetSetCache().GetFlushCount(); }
  storage::ShareTime* SetTimeObj(storage::ShareTime* object) override;

 private:
  // Asks the infobase on each call instead of storing the transaction, so this class has no
  // reference that could outlive it.
  storage::CTransaction& GetWorkingTransaction() const { return infobase_.GetWorkingTransaction(); }
  void DropOutdatedCachedSets();  // does nothing unless the infobase's cache was flushed

  engine::CInfobase& infobase_;
  TermCache terms_;
  uint64_t revision_ = 0;
  SetPtr universe_, deletedRecords_, visible_;
  std::shared_ptr<const storage::RecordLengths> lengths_;
  bool wereSelectedLengthsRead_ = false;
  // Needed beside visible_ because null is a meaningful set here: LastAnswer accepts a null
  // universe and then uses all records the user may see. Null therefore can't also mean that the
  // set wasn't determined yet.
  bool isVisibleKnown_ = false;
};

}  // namespace retrieval
