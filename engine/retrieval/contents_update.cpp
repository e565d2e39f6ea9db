#include "engine/retrieval/contents_update.h"

#include <algorithm>
#include <ranges>

#include "engine/model/headings.h"
#include "engine/retrieval/page_sets.h"
#include "engine/storage/items/item_iterator.h"

namespace retrieval {

using storage::CTumbler;
using storage::Set;

uint32_t ContentsUpdate::GetLevelDepth(const STAVID& level) const {
  const uint32_t depth = IsNone(level) ? 0 : searchedInfobase_.GetDepthOfLevel(level);
  return depth ? depth : kNoLevel;
}

bool ContentsUpdate::IsHeadingShown(const IncludeClause& clause, const AnySetPtr& shown,
                                    const CTumbler& heading, uint32_t depth, uint32_t oldDepth) const {
  if (!clause.IncludesRecordKinds(kToc) || depth == kNoLevel) return false;
  if (clause.records != kToc) return depth <= clause.depth;  // other records also appear in closed branches
  const bool wasInClosedBranch = oldDepth <= clause.depth;
  if (Contains(shown, heading) || (depth <= clause.depth && !wasInClosedBranch)) return true;
  // The branch is open if other headings below the same parent are shown.
  auto& headings = infobase_.Get<engine::Headings>();
  const auto stored =
      storage::Retrieve(infobase_.GetWorkingTransaction(), storage::CBHeading::KeyForPosition(heading));
  if (!stored) return false;
  const CTumbler parent = headings.GetParentHeading(*stored);
  // If the highest levels have no headings, the headings at the top of the table of contents can have lower
  // levels than `clause.depth`.
  CTumbler first;
  const auto isAtTop = [&] { return shown->ReadAt(0, first) && depth <= GetHeadingDepth(first); };
  if (parent.Empty() && (depth <= clause.depth || isAtTop())) return true;
  const CTumbler end = headings.GetBranchEndAt(parent.Empty() ? heading : parent);
  return shown->GetCount(parent, end) > uint32_t{Contains(shown, parent)};
}

// Returns the depth of the heading's level, or kNoLevel if there is no heading at this position.
uint32_t ContentsUpdate::GetHeadingDepth(const CTumbler& position) const {
  const auto heading =
      storage::Retrieve(infobase_.GetWorkingTransaction(), storage::CBHeading::KeyForPosition(position));
  return heading ? GetLevelDepth(heading->level) : kNoLevel;
}

// Returns the depth of the first heading after this one, or 0 if there is none.
uint32_t ContentsUpdate::GetNextHeadingDepth(const CTumbler& heading) const {
  storage::CInfoItemIterator<storage::CBHeading> next(infobase_.GetWorkingTransaction());
  next.SkipTo(storage::CBHeading::KeyForPosition(heading));
  return next.Next() ? GetLevelDepth(next->level) : 0;
}

// If the page is a table of contents that shows this heading, returns the clause that includes it.
std::optional<size_t> ContentsUpdate::FindContentsClause(const CPage& page, const CTumbler& heading) const {
  const PageDescription& description = page.GetDescription();
  if (!description.IncludesRecordKinds(kToc)) return {};
  const size_t clause = description.FindTocClause();
  const bool isShown =
      description.includes[clause].records == kToc && Contains(page.GetSets().includes[clause], heading);
  return isShown ? std::optional(clause) : std::nullopt;
}

// Adds the headings directly below `parent` to a set.
AnySetPtr ContentsUpdate::AddChildren(const AnySetPtr& headings, const CTumbler& parent) const {
  uint32_t count = 0;
  return ChildrenAdd(searchedInfobase_, headings, parent, false, nullptr, count);
}

// Removes the headings whose depth is greater than `depth` from a list of headings with the same parent. The
// depths in such a list never increase.
Set ContentsUpdate::DropDeeperThan(uint32_t depth, const Set& siblings) const {
  const auto all = std::views::iota(0u, siblings.GetCount());
  const auto first =
      std::ranges::partition_point(all, [&](uint32_t i) { return GetHeadingDepth(siblings.At(i)) > depth; });
  return Slice(siblings, static_cast<uint32_t>(first - all.begin()), siblings.GetCount());
}

void ContentsUpdate::ShowHeadingsLeavingBranch(const CTumbler& heading, uint32_t oldDepth,
                                               uint32_t newDepth) {
  if (newDepth <= oldDepth) return;
  for (const auto& page : CBinder::Pages(binder_.GetPages())) {
    const std::optional<size_t> clause = FindContentsClause(*page, heading);
    // Most headings have none below them. Checking this first saves time when many headings are deleted.
    if (!clause || GetNextHeadingDepth(heading) <= oldDepth) continue;
    AnySetPtr shown = page->GetSets().includes[*clause];
    Set moved = DropDeeperThan(newDepth, AddChildren(MakeSharedSet({}), heading)->GetOrderedSet());
    if (moved.Empty()) continue;

    const bool isOpen = Intersects(shown->GetOrderedSet(), moved);
    while (const uint32_t row = shown->FindTumbler(heading).ordinal) {
      const CTumbler previous = shown->GetOrderedSet().At(row - 1);
      const uint32_t previousDepth = GetHeadingDepth(previous);
      if (previousDepth < oldDepth) break;  // the parent of `heading`, whose branch is open
      // If others have deleted the previous heading, the page contains it until the next refresh.
      const bool isLeaf = previousDepth == kNoLevel || searchedInfobase_.FindFirstChild(previous).Empty();
      if (isOpen && !isLeaf && GetHeadingDepth(moved.At(0)) > previousDepth) {
        // The headings below `heading` are already shown. They become part of the branch of `previous`, so
        // this branch must be opened.
        const AnySetPtr opened = AddChildren(shown, previous);
        if (opened->GetCount() > std::exchange(shown, opened)->GetCount()) continue;
      }
      moved = DropDeeperThan(
          isLeaf ? std::max(previousDepth, page->GetDescription().includes[*clause].depth) : previousDepth,
          moved);
      break;
    }
    ShowHeadings(*page, *clause, AddSet(shown, MakeSharedSet(std::move(moved))));
  }
}

void ContentsUpdate::CompleteBranches(const CTumbler& heading, uint32_t depth, uint32_t oldDepth) {
  if (depth == oldDepth || depth == kNoLevel) return;
  OpenBranchesAbove(heading, depth, oldDepth);
  if (depth < oldDepth) CompleteBranchBelow(heading, depth);
}

// If a table of contents shows headings that are now below `heading`, the branch of `heading` is open.
// Therefore, all headings directly below `heading` must be shown.
void ContentsUpdate::CompleteBranchBelow(const CTumbler& heading, uint32_t depth) {
  for (const auto& page : CBinder::Pages(binder_.GetPages())) {
    const std::optional<size_t> clause = FindContentsClause(*page, heading);
    if (!clause) continue;
    const AnySetPtr shown = page->GetSets().includes[*clause];
    CTumbler next;
    const bool isLast = !shown->ReadAt(shown->FindExactTumbler(heading).ordinal + 1, next);
    const uint32_t nextDepth = isLast ? kNoLevel : GetHeadingDepth(next);
    if (nextDepth == kNoLevel || nextDepth <= depth) continue;
    ShowHeadings(*page, *clause, AddChildren(shown, heading));
  }
}

// If a table of contents shows the heading in a branch that was closed, this branch is now open, so the other
// headings in it must be shown, too.
void ContentsUpdate::OpenBranchesAbove(const CTumbler& heading, uint32_t depth, uint32_t oldDepth) {
  auto& headings = infobase_.Get<engine::Headings>();
  const auto findParent = [&](const CTumbler& child) {
    const auto stored =
        storage::Retrieve(infobase_.GetWorkingTransaction(), storage::CBHeading::KeyForPosition(child));
    return stored ? headings.GetParentHeading(*stored) : CTumbler();
  };
  // Nothing has to be opened if the previous heading in the infobase is shown and is either in the same
  // branch, or is the parent and has no other headings below it. Checking this first saves time when many
  // headings are imported.
  const auto isAlreadyOpen = [&](const AnySetPtr& shown) {
    storage::CInfoItemIterator<storage::CBHeading> neighbor(infobase_.GetWorkingTransaction());
    neighbor.SkipTo(storage::CBHeading::KeyForPosition(heading));
    if (!neighbor.Previous()) return true;
    if (!Contains(shown, neighbor->position)) return false;
    const uint32_t previousDepth = GetLevelDepth(neighbor->level);
    return previousDepth >= depth || previousDepth >= GetNextHeadingDepth(heading);
  };
  for (const auto& page : CBinder::Pages(binder_.GetPages())) {
    const std::optional<size_t> clause = FindContentsClause(*page, heading);
    if (!clause) continue;
    AnySetPtr shown = page->GetSets().includes[*clause];
    const uint32_t contentsDepth = page->GetDescription().includes[*clause].depth;
    // New headings below the levels that the clause specifies are only shown if their branch was open.
    if ((oldDepth == kNoLevel && depth > contentsDepth) || isAlreadyOpen(shown)) continue;
    bool isParentShown = false;
    CTumbler child = heading;
    for (CTumbler parent = findParent(child); !isParentShown && !parent.Empty(); parent = findParent(child)) {
      isParentShown = Contains(shown, parent);
      const uint32_t shownBelow = shown->GetCount(parent, headings.GetBranchEndAt(parent)) - isParentShown;
      if (shownBelow == shown->GetCount(child, headings.GetBranchEndAt(child))) {
        const AnySetPtr siblings = AddChildren(MakeSharedSet({}), parent);
        const uint32_t maxDepth = GetHeadingDepth(parent) < contentsDepth ? contentsDepth : kNoLevel;
        shown = AddSet(shown, MakeSharedSet(DropDeeperThan(maxDepth, siblings->GetOrderedSet())));
      }
      child = parent;
    }
    // The first headings of an infobase can be below the levels that are usually shown.
    if (!isParentShown) shown = AddSet(shown, MakeSharedSet({child}));
    ShowHeadings(*page, *clause, std::move(shown));
  }
}

// Replaces the headings that a clause of the page includes, and notifies the client. Does nothing if the page
// already shows these headings.
void ContentsUpdate::ShowHeadings(CPage& page, size_t clause, AnySetPtr headings) {
  PageSets sets = page.GetSets();
  if (headings->GetCount() == sets.includes[clause]->GetCount()) return;
  page.ReplaceHeadings(sets, clause, std::move(headings), binder_.GetHits().partition);
  page.CommitSets(std::move(sets));
  binder_.NotifyClient(page, TAV_PAGE_REBUILT, 0, 1);
}

}  // namespace retrieval
