// Determines the parent of each heading in an infobase, and the range of records that belongs to the heading.
//
// A record is a heading if it has a level other than the built-in one for ordinary text. Its parent is the
// nearest heading before it that has a higher level. Its range ends at the next heading with the same or a
// higher level. Both are stored with each heading, and updated by each save. If headings have changed since
// the last save, stored values near them may be outdated. The correct values are then determined whenever
// they are needed.
#pragma once

#include <functional>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/storage/database_items/item_types.h"
#include "engine/storage/record_sets/range_set.h"

namespace engine {

class Headings final : public InfobasePart {
 public:
  using CTumbler = storage::CTumbler;
  using CBHeading = storage::CBHeading;

  explicit Headings(CInfobase& infobase);

  // Changes the level of a record. If `level` is zero, the record is not a heading any more. This function
  // must be called before the record is stored.
  void UpdateLevelHierarchy(storage::CBRecord& record, const STAVID& level);
  // Marks all stored parents and ranges as outdated until the next save. Call this after the levels have
  // changed, or after the master has been replaced.
  void InvalidateStoredHeadings();
  // Marks all stored parents and ranges as valid, except for those near the changes that are reported with
  // `AddLevelChange` from now on.
  void RevalidateStoredHeadings();
  // Reports that the record at this position has a different level. A level of zero means that the record was
  // not a heading, or is not a heading any more.
  void AddLevelChange(const CTumbler& position, const STAVID& oldLevel, const STAVID& newLevel);

  // Returns an empty position if the heading has no parent.
  CTumbler GetParentHeading(const CBHeading& heading);
  // Returns the position at which the range of the heading ends. This is the position of the next heading
  // with the same or a higher level or, if there is none, a position after all records.
  CTumbler GetBranchEnd(const CBHeading& heading);
  // Like `GetBranchEnd`, for the heading at this position. Throws if there is no heading.
  CTumbler GetBranchEndAt(const CTumbler& position);

  // Finds the last heading at or before `position`. Calls `visitParent` for all its ancestors, starting with
  // the highest one, and then for the heading itself. Stops if `visitParent` returns 0.
  using ParentProc = std::function<int32_t(const CBHeading& heading, const std::string& text)>;
  void VisitParents(const CTumbler& position, const ParentProc& visitParent);

  void OnChange(Change change) override;
  void PrepareForSaving() override;

 private:
  // A heading that was added or removed, or whose level has changed. `level` is the higher one of the old and
  // the new level.
  struct ChangedHeading {
    CTumbler position;
    STAVID level;
  };
  struct Neighbors {
    // The nearest heading before the given position with the same or a higher level; empty if there is none.
    CTumbler previous;
    CTumbler next = CTumbler::AfterAllRecords();  // the next heading with the same or a higher level
  };
  class Regeneration;

  uint32_t GetLevelDepth(const STAVID& level);
  Neighbors FindNeighbors(const CTumbler& position, uint32_t depth);
  // Returns the nearest heading before this position that has a higher level than `depth`, or an empty
  // position if there is none. Only searches the headings of these higher levels. If the headings at `depth`
  // were searched, too, it could take a long time to skip deleted ones.
  CTumbler FindParent(const CTumbler& position, uint32_t depth) {
    return FindNeighbors(position, depth - 1).previous;
  }
  bool IsOutdated(const CTumbler& position);
  const storage::CRangeSet& GetOutdatedRanges();
  bool HasUnsavedHeadings() const;

  CInfobase& infobase_;
  std::vector<ChangedHeading> changes_;  // since the last save
  bool isAllOutdated_;
  bool isPrepared_ = false;  // a save has started, but has not been completed
  // The ranges that are affected by the first `outdatedChangeCount_` changes.
  storage::CRangeSet outdatedRanges_;
  size_t outdatedChangeCount_ = 0;
};

}  // namespace engine
