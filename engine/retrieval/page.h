// A page is one view of a binder's query. It determines which records a window shows, and which data about
// each of them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/retrieval/infobase_query_backend.h"
#include "engine/retrieval/search_result_page_options.h"

// The type behind the page handles in engine/engine_interface.h.
struct tagSRVPAGE {};

namespace retrieval {

class CBinder;

// The results of a query.
struct QueryHits {
  AnySetPtr records;
  AnySetPtr partitions;  // partitions with hits, such as chapters; `records` if the query has no partitions
  STAVID partition{};    // level whose headings start the partitions; zero if there are none
};

struct PageSets {
  std::vector<AnySetPtr> includes;  // one for each clause of the description
  AnySetPtr view;                   // the records of all clauses together
  AnySetPtr partitions;             // partitions of the view if the page needs them, otherwise the view
  // The hits in the order of the page's sort fields; null if it has none.
  AnySetPtr sortedRecords, sortedPartitions;
  // If the client has opened or closed branches of the table of contents, or has changed headings: all
  // headings that the page has shown, including those in branches that are closed now. Otherwise null.
  AnySetPtr knownHeadings;
  // Headings that were shown when they were deleted, or null. If they are restored, their branches are open
  // again.
  AnySetPtr deletedHeadings;
};

class CPage final : public tagSRVPAGE, public std::enable_shared_from_this<CPage> {
 public:
  // The page is empty until ApplyBuiltSets has been called.
  CPage(CBinder& binder, SearchResultPageOptions description)
      : binder_(binder), description_(std::move(description)) {}

  CBinder& GetBinder() const { return binder_; }
  const SearchResultPageOptions& GetDescription() const { return description_; }
  const PageSets& GetSets() const { return sets_; }
  const storage::CBasicSet& GetVisibleRecords() const { return *sets_.view; }

  // Builds the sets of the page for the hits of a query. If the page is sorted and `previousHits` contains
  // earlier hits of the same query, these keep their order. Otherwise, the hits are sorted from scratch.
  PageSets BuildSets(const QueryHits& hits, const QueryHits* previousHits = nullptr) const {
    return BuildSets(description_, hits, changed_, previousHits);
  }
  // Does the same, but branches of the table of contents that the client has opened stay open, and those that
  // it has closed stay closed.
  PageSets BuildSetsWithSameBranches(const QueryHits& hits, const QueryHits* previousHits) const;
  // Builds the sets for another description. Records in `keptRecords` stay in those sets that contain them
  // now, even if they no longer match.
  PageSets BuildSets(const SearchResultPageOptions& description, const QueryHits& hits,
                     const storage::Set& keptRecords, const QueryHits* previousHits = nullptr) const;
  AnySetPtr BuildPartitions(const SearchResultPageOptions& description, const AnySetPtr& visibleRecords,
                            const STAVID& partition) const;
  void CommitSets(PageSets sets) { sets_ = std::move(sets); }
  // Use this instead of CommitSets if the sets were built from scratch. The page also keeps a copy of these
  // sets, because a deleted record that is restored returns to the position that it has in this copy.
  void ApplyBuiltSets(PageSets sets) { sets_ = built_ = std::move(sets); }
  const PageSets& GetBuiltSets() const { return built_; }
  // Call ApplyBuiltSets afterwards.
  void SetDescription(SearchResultPageOptions description) {
    description_ = std::move(description);
    addedHeadings_ = {};
    areContentsOutdated_ = false;
  }

  // Reports whether the page is a table of contents, possibly with other records, but not all of them.
  bool HasContents() const {
    return description_.IncludesRecordKinds(kToc | kHitToc) && !description_.IncludesRecordKinds(kAllRecords);
  }
  // Marks the table of contents as outdated, because headings were added, deleted or moved to other levels.
  // Returns false if the page has no table of contents, or if it was already outdated.
  bool MarkContentsOutdated();
  // Headings in open branches become visible if the client has added them, even if they are deeper than the
  // levels that the description specifies. Call this before MarkContentsOutdated.
  void ShowAddedHeading(const storage::CTumbler& heading) {
    if (HasContents()) addedHeadings_.Add(heading);
  }
  const storage::Set& GetAddedHeadings() const { return addedHeadings_; }
  bool AreContentsOutdated() const { return areContentsOutdated_; }
  // Updates the table of contents in the same way as a refresh, if it is outdated. Call this before reading
  // the page for a client.
  void UpdateContents();
  // Replaces the headings of a clause, because branches of the table of contents were opened or closed.
  void ReplaceHeadings(PageSets& sets, size_t clause, AnySetPtr headings, const STAVID& partition) const;

  // Records that were created or changed in this page stay in it when the sets are rebuilt, even if they no
  // longer match, so that the user can continue editing them. This ends when the client requests other
  // records.
  void KeepChangedRecord(const storage::CTumbler& record);
  void RemoveChangedRecord(const storage::CTumbler& record) { changed_.Remove(record); }
  void ClearChangedRecords() { changed_ = {}; }

  // Tagged records were marked by the client. Locked records can't be edited in other windows or by other
  // users.
  const storage::Set& GetTaggedRecords() const { return *tagged_; }
  const storage::Set& GetLockedRecords() const { return *locked_; }
  void SetTaggedRecords(storage::Set set) { tagged_ = std::make_shared<const storage::Set>(std::move(set)); }
  void SetLockedRecords(storage::Set set) { locked_ = std::make_shared<const storage::Set>(std::move(set)); }
  void Unlock(const storage::CTumbler& record);

  // Returns the data that the description requests for a record. The data has the format of record text, but
  // can also contain codes that are never stored, such as marks around hits (SifMode::kFull). `index` is the
  // position of the record in the view. Throws TAV_END_OF_DATA if `index` is after the last record, and
  // TAV_NOT_FOUND if the record has been deleted.
  struct Record {
    STAVID id{};
    std::vector<uint8_t> text;
  };
  Record ReadRecord(uint32_t index) const;

 private:
  // Builds the sets of records that the page shows. `sets` already contains the sorted hits if the page is
  // sorted.
  void AddVisibleRecords(const SearchResultPageOptions& description, const QueryHits& hits,
                         const storage::Set& keptRecords, PageSets& sets) const;
  void KeepBranches(const QueryHits& hits, PageSets& sets) const;
  // `allHits` contains all hits of the query. If the page is sorted, `hits` can contain fewer, because their
  // number is limited.
  AnySetPtr BuildIncludedRecords(const IncludeClause& clause, const QueryHits& hits, bool isSorted,
                                 const storage::Set& allHits) const;
  AnySetPtr CombineIncludedRecords(const SearchResultPageOptions& description,
                                   const std::vector<AnySetPtr>& includes) const;
  AnySetPtr SortHits(const SearchResultPageOptions& description, const storage::CBasicSet& hits,
                     const QueryHits* previousHits) const;
  AnySetPtr SortPartitions(const SearchResultPageOptions& description, const QueryHits& hits,
                           const QueryHits* previousHits) const;

  CBinder& binder_;
  SearchResultPageOptions description_;
  PageSets sets_, built_;
  bool areContentsOutdated_ = false;
  storage::Set addedHeadings_;  // since the table of contents was updated
  storage::Set changed_;
  SetPtr tagged_ = std::make_shared<const storage::Set>();
  SetPtr locked_ = tagged_;
};

}  // namespace retrieval
