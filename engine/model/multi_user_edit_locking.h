// Locks items that are about to be changed, so that other users can't change them.
#pragma once

#include "engine/model/infobase.h"
#include "engine/storage/database_items/item_lock_scope.h"

namespace engine {

// Locks items, and then loads what others have saved. Therefore, read the items only after this call. If one
// of them can't be locked, none of them is. The locks are kept until the infobase is saved or rolled back.
// Throws msg::kItemInUse if another user has locked one of the items.
//
//   LockItems(infobase, storage::CBLockRecord::MakeLock(record));
//
// If it takes some code to determine which items to lock, call `LockWith` instead, and pass this code as
// `lockItems`. It receives a `CALockFileScope`, with which it must lock the items.
template <class LockFunction>
void LockWith(CInfobase& infobase, LockFunction&& lockItems) {
  {
    storage::CALockFileScope scope(infobase.GetFileTransaction());
    lockItems(scope);
    scope.Commit();
  }
  if (!infobase.IsNew()) infobase.GetView().FlushCache(true);
}
template <class... Locks>
void LockItems(CInfobase& infobase, const Locks&... locks) {
  LockWith(infobase, [&](storage::CALockFileScope& scope) { (scope.Lock(locks), ...); });
}

}  // namespace engine
