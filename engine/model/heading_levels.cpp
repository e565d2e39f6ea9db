/*
 * Keeps the ordered list of levels and changes it within the infobase's working transaction.
 * Questions about depth go through the cache in LevelList, while lookups by name or for a change
 * read the transaction directly. A level consists of its own record and three containers under
 * consecutive IDs, which are created and removed together. Whatever changes the list must clear
 * the cache, and inserting or deleting must also invalidate the stored headings, because depths
 * shift.
 */
#include "engine/model/heading_levels.h"

#include <algorithm>

#include "common/exception.h"
#include "engine/model/blob_removal_and_copying.h"
#include "engine/model/headings.h"
#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBContainer;
using storage::CBHeading;
using storage::CBLevel;
using storage::CTumbler;
using storage::NextId;
using storage::VSTREAM_PARTITION;

namespace {

// Names are stored truncated, so the name is cut the same way before the search. Otherwise an
// overlong name would never match its own level.
std::optional<CBLevel> FindByName(CInfobase& infobase, std::string_view name) {
  return storage::RetrieveLevel(infobase.GetWorkingTransaction(), TruncateName(name),
                                infobase.GetNameLanguage());
}

CBLevel Get(CInfobase& infobase, std::string_view name) {
  auto level = FindByName(infobase, name);
  if (!level) ThrowNotFound(msg::kLevelWord, TruncateName(name));
  return std::move(*level);
}

CBLevel Get(CInfobase& infobase, const STAVID& id) {
  auto level = storage::RetrieveLevel(infobase.GetWorkingTransaction(), id);
  if (!level) ThrowNotFound(msg::kLevelWord, id);
  return std::move(*level);
}

// Returns the ID for a new level. If the infobase was created with the definitions of a template, this is the
// ID of the template's level with the same name.
STAVID GetNewLevelId(CInfobase& infobase, std::string_view name) {
  if (CInfobase* given = infobase.GetTemplate())
    if (const auto level = FindByName(*given, name)) {
      // InsertLevel has already found the name to be free, but the ID can still be taken: if the
      // template's level was added here and then renamed, adding its old name again would use the
      // same ID twice.
      if (infobase.Get<LevelList>().LevelIdInUse(level->id)) ThrowNameExists(msg::kLevelWord, name);
      return level->id;
    }
  // Reserves three consecutive IDs, one for each container of the level.
  return infobase.GetView().GetNextUniqueID(storage::kItemIds, 3);
}

// Stores the set of records with a higher level under `key`. The set of the level above already
// includes all levels over it, so copying that one is enough. Without a level above, or with an
// empty set, the container is still created, but without a stream.
void StoreRecordsAbove(CInfobase& infobase, const STAVID& key, const CBLevel* above) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  CBContainer container{.id = key, .partition = static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet)};
  if (above) {
    const storage::Set records = storage::MergeSet(work, CBContainer::KeyForId(NextId(NextId(above->id))));
    if (!records.Empty()) container.stream = storage::StoreSet(work, records);
  }
  storage::Store(work, container);
}

// For changes that move other levels to a different depth. Renaming doesn't, so it only clears the
// cache.
void OnLevelsChanged(CInfobase& infobase) {
  infobase.Get<LevelList>().ClearCache();
  infobase.Get<Headings>().InvalidateStoredHeadings();
}

}  // namespace

// ---- The list of levels.

const std::vector<CBLevel>& LevelList::GetLevels() {
  if (isRead_) return levels_;
  levels_.clear();
  for (const CBLevel& level : storage::AllItems<CBLevel>(infobase_.GetWorkingTransaction())) {
    if (levels_.size() == kMaxLevels) break;
    levels_.push_back(level);
  }
  // Set only after the loop, so that if reading throws, the next call starts over instead of using
  // a partial list.
  isRead_ = true;
  return levels_;
}

// The pointer leads into the cached vector and must not be used after the list has been read
// again.
const CBLevel* LevelList::Find(const STAVID& id) {
  const auto& levels = GetLevels();
  const auto found = std::find_if(levels.begin(), levels.end(), [&](const CBLevel& l) { return l.id == id; });
  return found == levels.end() ? nullptr : &*found;
}

uint32_t LevelList::GetDepthOfLevel(const STAVID& id) {
  const CBLevel* level = Find(id);
  if (!level)
    CException::Throw(TAV_NOT_FOUND, msg::kUnknownLevelDepth,
                      {id.serial, id.second, id.replicaLow, id.replicaHigh});
  // The distance from the first element is the index: the third level is at index 2 and has depth
  // 3.
  return static_cast<uint32_t>(level - levels_.data()) + 1;
}

const STAVID& LevelList::GetLevelIdAtDepth(uint32_t depth) {
  // For any depth other than 0, GetMaxLevelDepth also fills the cache, which is why `levels_` can
  // be used directly below.
  if (depth == 0 || depth > GetMaxLevelDepth())
    CException::Throw(TAV_FAILED, msg::kInvalidLevelDepth, {depth});
  return levels_[depth - 1].id;
}

// ---- Changes.

// The level itself is stored last. Its containers can't be found without it, so an incomplete level is never
// visible.
STAVID InsertLevel(CInfobase& infobase, std::string_view name, std::string_view nextLevelName,
                   const FormatRecord& format) {
  name = TruncateName(name);
  if (FindByName(infobase, name)) ThrowNameExists(msg::kLevelWord, name);
  LevelList& list = infobase.Get<LevelList>();
  // There must be a level to insert above, so a new level can never become the lowest one.
  const CBLevel below = Get(infobase, nextLevelName);
  const uint32_t depth = list.GetDepthOfLevel(below.id);
  if (list.GetMaxLevelDepth() == kMaxLevels) CException::Throw(TAV_FAILED, msg::kTooManyLevels);
  // Depth counts from 1 and the vector from 0: if `below` has depth 3, the level above has depth 2
  // and index 1. At depth 1 there is none. The pointer is only valid until the list is read again.
  const CBLevel* above = depth > 1 ? &list.GetLevels()[depth - 2] : nullptr;

  // A position between the two neighbours puts the level in order without changing the records of
  // the others. At the top, zero serves as the lower bound.
  const CBLevel level{.position = CTumbler::Middle(above ? above->position : CTumbler{0}, below.position),
                      .id = GetNewLevelId(infobase, name),
                      .name = std::string(name)};
  infobase.CreateContainer(level.id, VSTREAM_PARTITION::kStyle, format);
  infobase.CreateContainer(NextId(level.id), VSTREAM_PARTITION::kTumblerSet);
  StoreRecordsAbove(infobase, NextId(NextId(level.id)), above);
  storage::Store(infobase.GetWorkingTransaction(), level);
  OnLevelsChanged(infobase);
  return level.id;
}

void DeleteLevel(CInfobase& infobase, const STAVID& id) {
  // ID zero is the built-in level for ordinary text, which has to remain as the lowest level.
  if (IsNone(id)) CException::Throw(TAV_FAILED, msg::kInvalidData);
  const CBLevel level = Get(infobase, id);
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  {
    storage::CInfoItemIterator<CBHeading> heading(work, 1);
    // Moves to the first heading at or after the start of this level's range. If that heading
    // belongs to another level or there is none, no record uses this level.
    heading.SkipTo(CBHeading::KeyForLevel(id, {}));
    if (heading && heading->level == id) CException::Throw(TAV_FAILED, msg::kLevelNotEmpty, {level.name});
  }
  storage::Remove(work, level);
  for (const STAVID& key : {id, NextId(id), NextId(NextId(id))}) RemoveContainer(infobase, key);
  OnLevelsChanged(infobase);
}

void RenameLevel(CInfobase& infobase, std::string_view oldName, std::string_view newName) {
  newName = TruncateName(newName);
  const CBLevel before = Get(infobase, oldName);
  // Locks the new name as well as the old one before checking whether it is free, so that another
  // user can't take it in between.
  LockItems(infobase, storage::CBLockLevel::MakeLock(before), storage::CBLockLevelName::MakeLock(before),
            storage::CBLockLevelName{.name = std::string(newName)});
  // Finding the level itself under the new name is no conflict.
  if (const auto taken = FindByName(infobase, newName); taken && taken->id != before.id)
    CException::Throw(TAV_EXISTS, msg::kNewNameInUse, {TruncateName(oldName), newName});
  // Read again now that the locks are held, so that the copy stored below isn't the one from
  // before locking.
  CBLevel level = Get(infobase, oldName);
  if (level.name == newName) return;  // renaming a level to the same name only locks it
  level.name = newName;
  storage::Store(infobase.GetWorkingTransaction(), level);
  infobase.Get<LevelList>().ClearCache();
}

void WriteLevelFormat(CInfobase& infobase, const STAVID& id, const FormatRecord& format) {
  LockItems(infobase, storage::CBLockLevel{.id = id});
  // Called only for its exception: without it, a format could be written for a level that doesn't
  // exist.
  Get(infobase, id);
  infobase.WriteContainer(id, VSTREAM_PARTITION::kStyle, format);
}

STAVID GetLevelId(CInfobase& infobase, std::string_view name) {
  return Get(infobase, name).id;
}

std::string GetLevelName(CInfobase& infobase, const STAVID& id) {
  // The level is a temporary, so the name is copied into a string of its own before the level is
  // gone.
  return std::string(TruncateName(Get(infobase, id).name));
}

}  // namespace engine
