// One view of a binder's query: the records that a window shows, and what it shows of them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/retrieval/open_infobase.h"
#include "engine/retrieval/page_description.h"

// What the handle in engine/srv.h stands for.
struct tagSRVPAGE {};

namespace retrieval {

class CBinder;

// What a query has found.
struct QueryHits {
  AnySetPtr records;
  AnySetPtr partitions;  // the ranges that hold them; without a partition the records
  STAVID partition{};    // the level; zero: none
};

struct PageSets {
  std::vector<AnySetPtr> includes;  // for each clause of the description
  AnySetPtr view;                   // all of them together
  AnySetPtr partitions;             // the partitions of the view, if the page wants them, else the view
  // The results in the order of the page's sort fields; null without any.
  AnySetPtr sortedRecords, sortedPartitions;
};

class CPage final : public tagSRVPAGE, public std::enable_shared_from_this<CPage> {
 public:
  // Empty until its sets are committed.
  CPage(CBinder& binder, PageDescription description)
      : binder_(binder), description_(std::move(description)) {}

  CBinder& GetBinder() const { return binder_; }
  const PageDescription& GetDescription() const { return description_; }
  const PageSets& GetSets() const { return sets_; }
  const storage::CBasicSet& GetView() const { return *sets_.view; }

  // `before`: what the same query had found, of which sorted sets keep the order; null: they are sorted anew.
  PageSets BuildSets(const QueryHits& hits, const QueryHits* previousHits = nullptr) const {
    return BuildSets(description_, hits, changed_, previousHits);
  }
  // `kept`: what stays in the sets that has been there.
  PageSets BuildSets(const PageDescription& description, const QueryHits& hits,
                     const storage::Set& keptRecords, const QueryHits* previousHits = nullptr) const;
  AnySetPtr BuildPartitions(const PageDescription& description, const AnySetPtr& view,
                            const STAVID& partition) const;
  void CommitSets(PageSets sets) { sets_ = std::move(sets); }
  // The same for sets that were built anew, and not only changed. A deleted record that comes back gets its
  // place from these.
  void CommitBuiltSets(PageSets sets) { sets_ = built_ = std::move(sets); }
  const PageSets& GetBuiltSets() const { return built_; }
  void SetDescription(PageDescription description) { description_ = std::move(description); }
  // The view and what follows from it, after include sets have changed.
  void CombineIncludes(PageSets& sets, const STAVID& partition) const;

  // What was made or changed here stays when the sets are built anew, so that whoever edits it can go on.
  // That ends when the client asks for other records.
  void KeepChangedRecord(const storage::CTumbler& record);
  void RemoveChangedRecord(const storage::CTumbler& record) { changed_.Remove(record); }
  void ClearChangedRecords() { changed_ = {}; }

  // Records that the client has marked, and that it keeps others from editing.
  const storage::Set& GetTaggedRecords() const { return *tagged_; }
  const storage::Set& GetLockedRecords() const { return *locked_; }
  void SetTaggedRecords(storage::Set set) { tagged_ = std::make_shared<const storage::Set>(std::move(set)); }
  void SetLockedRecords(storage::Set set) { locked_ = std::make_shared<const storage::Set>(std::move(set)); }
  void Unlock(const storage::CTumbler& record);

  // Everything that the description asks for about the record at an index of the view, as record text in full
  // form. Throws TAV_END_OF_DATA behind the last one, TAV_NOT_FOUND when it is gone.
  struct Record {
    STAVID id{};
    std::vector<uint8_t> text;
  };
  Record ReadRecord(uint32_t index) const;

 private:
  // `hits` may be sorted, and then only the first of `allHits`.
  AnySetPtr BuildInclude(const IncludeClause& clause, const QueryHits& hits, bool isSorted,
                         const storage::Set& allHits) const;
  AnySetPtr CombineIncludes(const PageDescription& description, const std::vector<AnySetPtr>& includes) const;
  AnySetPtr SortHits(const PageDescription& description, const storage::CBasicSet& hits,
                     const QueryHits* previousHits) const;
  AnySetPtr SortPartitions(const PageDescription& description, const QueryHits& hits,
                           const QueryHits* previousHits) const;

  CBinder& binder_;
  PageDescription description_;
  PageSets sets_, built_;
  storage::Set changed_;
  SetPtr tagged_ = std::make_shared<const storage::Set>();
  SetPtr locked_ = tagged_;
};

}  // namespace retrieval
