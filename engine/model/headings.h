// How the headings of an infobase stand under each other.
//
// A record of any level but the built-in one is a heading. Its parent is the nearest heading before it of a
// higher level, and its range ends at the next heading of its own or a higher level. Both are stored with
// each heading and brought up to date by every save; where headings have changed since, they are searched
// for.
#pragma once

#include <functional>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/storage/items/item_kinds.h"
#include "engine/storage/sets/range_set.h"

namespace engine {

class Headings final : public InfobasePart {
 public:
  using CTumbler = storage::CTumbler;
  using CBHeading = storage::CBHeading;

  explicit Headings(CInfobase& infobase);

  // The record comes to the level, or to none when that is zero. Before the record is stored.
  void UpdateLevelHierarchy(storage::CBRecord& record, const STAVID& level);
  // Nothing that is stored can be relied on until the next save: levels or masters are others.
  void InvalidateStoredHeadings();
  // What is stored can be relied on again, but around the headings that are told from now on: `level` and
  // `before` are what the record at a position is and was, zero for no heading.
  void RevalidateStoredHeadings();
  void AddChange(const CTumbler& position, const STAVID& oldLevel, const STAVID& newLevel);

  // Empty for a heading without a parent.
  CTumbler GetParent(const CBHeading& heading);
  // Behind all records when nothing ends the range.
  CTumbler GetRangeEnd(const CBHeading& heading);
  // The same for the heading at a position; throws when there is none.
  CTumbler GetRangeEndAt(const CTumbler& position);

  // Reports the heading at or before a position, its ancestors first, until `parent` returns 0.
  using ParentProc = std::function<int32_t(const CBHeading& heading, const std::string& text)>;
  void IterateParents(const CTumbler& position, const ParentProc& visitParent);

  void OnChange(Change change) override;
  void PrepareSave() override;

 private:
  // A heading that came, went or changed its level, with the higher one of before and after.
  struct ChangedHeading {
    CTumbler position;
    STAVID level;
  };
  struct Neighbors {
    CTumbler parent;                              // the nearest one before of a higher level, or empty
    CTumbler previous;                            // of the same or a higher level, or empty
    CTumbler next = CTumbler::AfterAllRecords();  // likewise
  };
  class Regeneration;

  uint32_t GetDepth(const STAVID& level);
  Neighbors FindNeighbors(const CTumbler& position, uint32_t depth);
  bool IsOutdated(const CTumbler& position);
  const storage::CRangeSet& GetOutdatedRanges();
  bool HasOwnHeadings() const;

  CInfobase& infobase_;
  std::vector<ChangedHeading> changes_;  // since the last save
  bool isAllOutdated_;
  bool isPrepared_ = false;            // a save has begun that did not end
  storage::CRangeSet outdatedRanges_;  // where the first `slowOf_` changes tell
  size_t outdatedChangeCount_ = 0;
};

}  // namespace engine
