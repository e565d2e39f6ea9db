/*
 * Builds the sets of headings, sections and visible records that queries work with. Ranges for a
 * level are expensive enough to be shared, so they go through FindOrBuild and the set cache, while
 * the other sets are computed on each call. The cached ranges cover the infobase regardless of the
 * user's rights. The security set is applied afterwards, by the functions that return headings or
 * the records of ranges.
 */
#include "engine/retrieval/record_and_heading_sets.h"

#include "engine/model/fields_and_bookmarks.h"

namespace retrieval {
namespace {

// Part of the cache key. It keeps the two sorts of ranges apart when both are built for the same
// level.
enum Kind : int { kRangesOfLevel = 3, kPartitionsOfLevel = 8 };

template <Kind kind, class Build>
RangeSetPtr FindOrBuild(QueryBackend& infobase, const STAVID& level, Build&& build) {
  using Key = storage::SetKeyOf<kind, STAVID>;
  // The cast isn't checked at run time, so nothing but a CRangeSet may be stored under these keys.
  if (const AnySetPtr cached = infobase.GetSetCache().Find(Key(level)))
    return std::static_pointer_cast<const storage::CRangeSet>(cached);
  auto built = std::make_shared<const storage::CRangeSet>(build());
  infobase.GetSetCache().Add(std::make_unique<Key>(level), built);
  return built;
}

storage::Set LimitToVisible(QueryBackend& infobase, storage::Set set) {
  // A null security set means that the user may see everything.
  const SetPtr visible = infobase.GetSecuritySet();
  return visible ? Intersection(set, *visible) : set;
}

}  // namespace

SetPtr GetEffectiveUniverseSet(QueryBackend& infobase) {
  const SetPtr visible = infobase.GetSecuritySet();
  return visible ? visible : infobase.GetUniverseSet();
}

RangeSetPtr GetLevelBranches(QueryBackend& infobase, const STAVID& level) {
  return FindOrBuild<kRangesOfLevel>(infobase, level, [&] {
    return storage::CRangeSet::FromLevel(infobase.GetHeadingsOfLevel(level),
                                         infobase.GetHeadingsDownToLevel(level));
  });
}

RangeSetPtr GetPartitionRanges(QueryBackend& infobase, const STAVID& level) {
  return FindOrBuild<kPartitionsOfLevel>(infobase, level, [&] {
    storage::Set breaks = infobase.GetHeadingsDownToLevel(level);
    // The first record starts a range even if it isn't a heading. Otherwise the text before the
    // first heading would belong to no partition. An empty infobase has no such record.
    if (const SetPtr all = infobase.GetUniverseSet(); !all->Empty()) breaks.Add(all->At(0));
    return storage::CRangeSet::FromBreaks(breaks);
  });
}

RangeSetPtr PartitionRangeSet(QueryBackend& infobase, const STAVID& level, const storage::Set& records) {
  return std::make_shared<const storage::CRangeSet>(
      RangesWithHits(*GetPartitionRanges(infobase, level), records));
}

AnySetPtr CreatePartitionSet(QueryBackend& infobase, const AnySetPtr& set) {
  const auto ranges = std::dynamic_pointer_cast<const storage::CRangeSet>(set);
  // Sets that aren't ranges are returned without being limited to visible records.
  if (!ranges) return set;
  return std::make_shared<const storage::Set>(Intersect(*GetEffectiveUniverseSet(infobase), *ranges));
}

storage::Set LevelsSet(QueryBackend& infobase, uint32_t maxDepth) {
  const STAVID level = infobase.GetLevelIdAtDepth(std::min(maxDepth, infobase.GetMaxLevelDepth()));
  return LimitToVisible(infobase, infobase.GetHeadingsDownToLevel(level));
}

storage::Set LevelsSetwFilter(QueryBackend& infobase, uint32_t maxDepth, const storage::Set& filter) {
  storage::Set all;
  // Collects one level at a time, from the deepest to the top. With a `maxDepth` of 5 and three
  // levels, it visits 3, 2 and 1. A depth of 0 gives an empty set.
  for (maxDepth = std::min(maxDepth, infobase.GetMaxLevelDepth()); maxDepth > 0; --maxDepth)
    all = Union(all, GetStartsOfRangesWithHits(
                         *GetLevelBranches(infobase, infobase.GetLevelIdAtDepth(maxDepth)), filter));
  return LimitToVisible(infobase, std::move(all));
}

std::vector<STAVID> FindFieldsNotInTextField(QueryBackend& infobase) {
  const auto anyName = infobase.GetLanguageInfo().CreateMatchPattern("*", false, true);
  std::vector<STAVID> fields = infobase.FindItems(anyName, engine::kFieldClass);
  // Also drops fields whose item can't be loaded, so each id that is returned had a readable
  // definition.
  std::erase_if(fields, [&](const STAVID& id) {
    const std::optional<Item> field = infobase.GetItem(id);
    return !field || !field->HasIndexOption(engine::kIndexLeftOutOfText);
  });
  return fields;
}

storage::Set GetRecordsWithFieldsNotInTextField(QueryBackend& infobase) {
  storage::Set all;
  for (const STAVID& field : FindFieldsNotInTextField(infobase))
    all = Union(all, *infobase.FieldSetGet(field));
  return all;
}

}  // namespace retrieval
