// Keeps other users off items that are about to change.
#pragma once

#include "engine/model/infobase.h"
#include "engine/storage/items/lock_scope.h"

namespace engine {

// Takes item locks, all or none, and then takes in what others have saved: look at the items afterwards. The
// locks hold until the infobase is saved or rolled back. Throws msg::kItemInUse when another user has one.
//
//   ClaimItems(infobase, storage::CBLockRecord::Of(record));
template <class Take>  // takes them from the scope that it is given
void LockWith(CInfobase& infobase, Take&& lockItems) {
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
