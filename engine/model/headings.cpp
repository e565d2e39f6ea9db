#include "engine/model/headings.h"

#include <algorithm>
#include <utility>

#include "common/exception.h"
#include "engine/model/heading_levels.h"
#include "engine/model/records.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBHeading;
using storage::CInfoItemIterator;
using storage::CTransaction;
using storage::CTumbler;
using storage::Trees;

namespace {

// Maximum number of changes for which the outdated headings are determined one by one. If there are more, all
// headings are treated as outdated, because this is faster.
constexpr size_t kMaxChanges = 4096;

const CTumbler kStart{0};  // a position before all records

}  // namespace

Headings::Headings(CInfobase& infobase) : infobase_(infobase), isAllOutdated_(infobase.IsReconcileNeeded()) {}

// Returns the depth of a level. If the level has been deleted, returns the depth of ordinary text, so that
// its headings have nothing below them.
uint32_t Headings::GetLevelDepth(const STAVID& level) {
  LevelList& levels = infobase_.Get<LevelList>();
  return levels.LevelIdInUse(level) ? levels.GetDepthOfLevel(level) : levels.GetMaxLevelDepth();
}

// ---- Changes.

void Headings::UpdateLevelHierarchy(storage::CBRecord& record, const STAVID& level) {
  const STAVID before = record.level;
  if (before == level) return;
  CTransaction& work = infobase_.GetWorkingTransaction();
  const bool isHeading = !IsNone(level);
  if (!IsNone(before))
    storage::Remove(work, CBHeading{.position = record.position, .record = record.id, .level = before},
                    isHeading ? Trees::kSecond : Trees::kAll);
  if (isHeading)
    storage::Store(work, CBHeading{.position = record.position, .record = record.id, .level = level});
  record.level = level;
  AddLevelChange(record.position, before, level);
}

void Headings::AddLevelChange(const CTumbler& position, const STAVID& oldLevel, const STAVID& newLevel) {
  if (isAllOutdated_) return;
  if (changes_.size() == kMaxChanges) return InvalidateStoredHeadings();
  const bool wasHigher =
      !IsNone(oldLevel) && (IsNone(newLevel) || GetLevelDepth(oldLevel) < GetLevelDepth(newLevel));
  changes_.push_back({position, wasHigher ? oldLevel : newLevel});
}

void Headings::RevalidateStoredHeadings() {
  InvalidateStoredHeadings();
  isAllOutdated_ = false;
}

void Headings::InvalidateStoredHeadings() {
  isAllOutdated_ = true;
  changes_.clear();
  outdatedRanges_ = {};
  outdatedChangeCount_ = 0;
}

// After others have saved, there may be new headings near those that this user has changed, so the outdated
// ranges must be determined again. If this user's last save has failed, the unsaved changes also contain
// updated parents and ranges. These hide the newer ones that others have saved, so all headings are treated
// as outdated.
void Headings::OnChange(Change change) {
  outdatedRanges_ = {};
  outdatedChangeCount_ = 0;
  if (change == Change::kSaved || (change == Change::kRolledBack && !HasUnsavedHeadings())) {
    changes_.clear();
    isPrepared_ = false;
    isAllOutdated_ = infobase_.IsReconcileNeeded();
  } else if (change == Change::kRefreshed && (isPrepared_ || infobase_.IsReconcileNeeded())) {
    InvalidateStoredHeadings();
  }
}

bool Headings::HasUnsavedHeadings() const {
  const CTransaction& work = infobase_.GetWorkingTransaction();
  if (&work == &infobase_.GetFileTransaction()) return infobase_.IsNew();
  return std::any_of(CBHeading::kKind.trees.begin(), CBHeading::kKind.trees.end(),
                     [&work](const auto& tree) { return work.GetAddress(tree.root) != 0; });
}

// ---- Searching.

Headings::Neighbors Headings::FindNeighbors(const CTumbler& position, uint32_t depth) {
  Neighbors found;
  CInfoItemIterator<CBHeading> heading(infobase_.GetWorkingTransaction(), 1);
  const std::vector<storage::CBLevel>& levels = infobase_.Get<LevelList>().GetLevels();
  for (uint32_t i = 0; i < std::min<size_t>(depth, levels.size()); ++i) {
    const STAVID& level = levels[i].id;
    const auto isOfLevel = [&] { return heading && heading->level == level; };
    const bool isAtHeading = heading.SkipBackTo(CBHeading::KeyForLevel(level, position));
    if (isAtHeading) heading.Previous();
    if (isOfLevel()) found.previous = std::max(found.previous, heading->position);
    heading.Next();
    if (isAtHeading) heading.Next();
    if (isOfLevel()) found.next = std::min(found.next, heading->position);
  }
  return found;
}

bool Headings::IsOutdated(const CTumbler& position) {
  return isAllOutdated_ || GetOutdatedRanges().Contains(position);
}

// Returns the ranges of positions in which the stored parents and ranges of headings may be outdated. A
// changed heading can affect other headings only between the previous and the next heading of the same or a
// higher level. This also applies to a heading that was removed.
const storage::CRangeSet& Headings::GetOutdatedRanges() {
  if (outdatedChangeCount_ == changes_.size()) return outdatedRanges_;
  std::vector<const ChangedHeading*> added;
  for (size_t i = outdatedChangeCount_; i < changes_.size(); ++i) added.push_back(&changes_[i]);
  std::sort(added.begin(), added.end(), [](auto* a, auto* b) { return a->position < b->position; });
  // The end of the last added range, and the depth of the changed heading for which it was added. Further
  // changes within this range need no range of their own, unless their level is higher.
  CTumbler end;
  uint32_t rangeDepth = 0;
  for (const ChangedHeading* change : added) {
    const uint32_t depth = GetLevelDepth(change->level);
    if (change->position < end && depth >= rangeDepth) continue;
    const Neighbors around = FindNeighbors(change->position, depth);
    outdatedRanges_.Add(around.previous.Empty() ? kStart : around.previous, around.next);
    end = around.next;
    rangeDepth = depth;
  }
  outdatedChangeCount_ = changes_.size();
  return outdatedRanges_;
}

CTumbler Headings::GetParentHeading(const CBHeading& heading) {
  const bool isValid = heading.parent < heading.position;
  if (isValid && !IsOutdated(heading.position)) return heading.parent;
  return FindParent(heading.position, GetLevelDepth(heading.level));
}

CTumbler Headings::GetBranchEnd(const CBHeading& heading) {
  const bool isValid = heading.end > heading.position;
  if (isValid && !IsOutdated(heading.position)) return heading.end;
  return FindNeighbors(heading.position, GetLevelDepth(heading.level)).next;
}

CTumbler Headings::GetBranchEndAt(const CTumbler& position) {
  const auto heading =
      storage::Retrieve(infobase_.GetWorkingTransaction(), CBHeading::KeyForPosition(position));
  if (!heading) {
    GetRecord(infobase_, position);  // throws if the record was deleted
    CException::Throw(TAV_FAILED, msg::kNotAHeading);
  }
  return GetBranchEnd(*heading);
}

void Headings::VisitParents(const CTumbler& position, const ParentProc& visitParent) {
  CTransaction& work = infobase_.GetWorkingTransaction();
  std::vector<CBHeading> path;
  {
    CInfoItemIterator<CBHeading> heading(work);
    heading.SkipBackTo(CBHeading::KeyForPosition(position));
    if (heading) path.push_back(*heading);
  }
  while (!path.empty()) {
    const CTumbler above = GetParentHeading(path.back());
    auto heading = above.Empty() ? std::nullopt : storage::Retrieve(work, CBHeading::KeyForPosition(above));
    if (!heading) break;
    path.push_back(std::move(*heading));
  }
  std::for_each(path.rbegin(), path.rend(), [&, goesOn = true](const CBHeading& heading) mutable {
    goesOn = goesOn && visitParent(heading, GetHeading(infobase_, heading.position)) != 0;
  });
}

// ---- Updating the stored parents and ranges.

// Goes through the headings in order and updates their stored parents and range ends. `open_` contains the
// headings whose ranges include the current position, starting with the highest level.
class Headings::Regeneration {
 public:
  explicit Regeneration(Headings& headings)
      : headings_(headings), work_(headings.infobase_.GetWorkingTransaction()) {}

  void Run(const CTumbler& from, const CTumbler& to) {
    open_.clear();
    isAtStart_ = from != kStart;
    CTumbler at = from;
    for (bool goesOn = true; goesOn;) {
      goesOn = Walk(at, to);
      for (const CBHeading& heading : changed_) storage::Store(work_, heading, Trees::kFirst);
      changed_.clear();
    }
  }

 private:
  static constexpr size_t kMaxCollected = 1000;
  struct Open {
    CBHeading heading;
    uint32_t depth;
    bool isChanged = false;
    bool isOutside = false;  // the heading is before the part that is updated
  };

  // Processes the headings, starting at `at`. Changed headings are collected in `changed_`, because the tree
  // must not be changed while it is being read. The caller must store them after each call. Returns false if
  // all headings up to `to` have been processed.
  bool Walk(CTumbler& at, const CTumbler& to) {
    CInfoItemIterator<CBHeading> heading(work_);
    for (heading.SkipTo(CBHeading::KeyForPosition(at)); heading; heading.Next()) {
      at = heading->position;
      if (changed_.size() >= kMaxCollected) return true;
      const uint32_t depth = headings_.GetLevelDepth(heading->level);
      if (std::exchange(isAtStart_, false)) OpenParents(*heading, depth);
      CloseFrom(depth, at);
      if (at >= to) break;
      Enter(*heading, depth);
    }
    if (!heading) CloseFrom(0, CTumbler::AfterAllRecords());
    for (Open& open : open_) Keep(open);
    return false;
  }

  void OpenParents(const CBHeading& first, uint32_t depth) {
    for (CTumbler at = headings_.FindParent(first.position, depth); !at.Empty();) {
      const auto parent = storage::Retrieve(work_, CBHeading::KeyForPosition(at));
      if (!parent) return;
      const uint32_t above = headings_.GetLevelDepth(parent->level);
      open_.insert(open_.begin(), {*parent, above, false, true});
      at = headings_.FindParent(at, above);
    }
  }

  void CloseFrom(uint32_t depth, const CTumbler& end) {
    for (; !open_.empty() && open_.back().depth >= depth; open_.pop_back()) {
      Open& last = open_.back();
      last.isChanged |= last.heading.end != end;
      last.heading.end = end;
      Keep(last);
    }
  }

  void Enter(CBHeading heading, uint32_t depth) {
    const CTumbler parent = open_.empty() ? CTumbler() : open_.back().heading.position;
    const bool isChanged = heading.parent != parent;
    heading.parent = parent;
    open_.push_back({std::move(heading), depth, isChanged});
  }

  void Keep(Open& open) {
    if (open.isChanged && !open.isOutside) changed_.push_back(std::move(open.heading));
    open.isChanged = false;
  }

  Headings& headings_;
  CTransaction& work_;
  bool isAtStart_ = false;
  std::vector<Open> open_;
  std::vector<CBHeading> changed_;
};

void Headings::PrepareForSaving() {
  if (!isAllOutdated_ && changes_.empty()) return;
  isPrepared_ = true;
  SubTransaction change(infobase_.GetWorkingTransaction());
  Regeneration regeneration(*this);
  if (isAllOutdated_) {
    regeneration.Run(kStart, CTumbler::AfterAllRecords());
  } else {
    const storage::CRangeSet outdated = GetOutdatedRanges();
    for (uint32_t i = 0; i < outdated.GetCount(); ++i)
      regeneration.Run(outdated.Starts().At(i), outdated.Ends().At(i));
  }
  change.Commit();
}

}  // namespace engine
