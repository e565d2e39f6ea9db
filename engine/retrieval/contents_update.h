// Keeps a binder's tables of contents up to date when headings are added, deleted or moved to other levels.
// An open branch must always show all headings directly below it.
#pragma once

#include <optional>

#include "engine/retrieval/binder.h"

namespace retrieval {

inline constexpr uint32_t kNoLevel = UINT32_MAX;  // depth of ordinary text, which is below all levels

// Updates the tables of contents of a binder. `oldDepth` is the depth of a heading before a change, and
// `depth` or `newDepth` is its depth afterwards. kNoLevel means that the record isn't a heading at that time.
class ContentsUpdate {
 public:
  explicit ContentsUpdate(CBinder& binder)
      : binder_(binder), infobase_(binder.infobase), searchedInfobase_(binder.searchedInfobase) {}

  // Returns kNoLevel if there is no such level.
  uint32_t GetLevelDepth(const STAVID& level) const;

  // Reports whether a table of contents must show a heading that was added or whose level has changed.
  // `shown` contains the records that the clause includes now. Headings in `shown` remain visible. Other
  // headings become visible only if they are new on the levels that the clause specifies, or if the client
  // has opened the branch to which they now belong.
  bool IsHeadingShown(const IncludeClause& clause, const AnySetPtr& shown, const storage::CTumbler& heading,
                      uint32_t depth, uint32_t oldDepth) const;
  // Call this before a heading is deleted or moved to a lower level. The headings below it then become part
  // of the branches of earlier headings. If a table of contents shows such a branch, it must also show the
  // headings that are added to the branch.
  void ShowHeadingsLeavingBranch(const storage::CTumbler& heading, uint32_t oldDepth, uint32_t newDepth);
  // Call this after a heading was added or moved to another level, and after the pages that show it have been
  // updated. If the change has opened a branch of a table of contents, the function also shows the other
  // headings in this branch.
  void CompleteBranches(const storage::CTumbler& heading, uint32_t depth, uint32_t oldDepth);

 private:
  uint32_t GetHeadingDepth(const storage::CTumbler& position) const;
  uint32_t GetNextHeadingDepth(const storage::CTumbler& heading) const;
  std::optional<size_t> FindContentsClause(const CPage& page, const storage::CTumbler& heading) const;
  AnySetPtr AddChildren(const AnySetPtr& headings, const storage::CTumbler& parent) const;
  storage::Set DropDeeperThan(uint32_t depth, const storage::Set& siblings) const;
  void OpenBranchesAbove(const storage::CTumbler& heading, uint32_t depth, uint32_t oldDepth);
  void CompleteBranchBelow(const storage::CTumbler& heading, uint32_t depth);
  void ShowHeadings(CPage& page, size_t clause, AnySetPtr headings);

  CBinder& binder_;
  engine::CInfobase& infobase_;
  OpenInfobase& searchedInfobase_;
};

}  // namespace retrieval
