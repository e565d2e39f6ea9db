// How the users of one infobase keep each other off the items that they change.
//
//   CALockFileScope locks(transaction);
//   locks.Lock(CBLockRecord::Of(record));  // throws when somebody else has it
//   locks.Commit();
#pragma once

#include "engine/storage/items/lock_file.h"
#include "engine/storage/items/lock_items.h"

namespace storage {

// Once it needs the lock file, it keeps all other users waiting there as long as it lives: make it for one
// operation. Locks that are not committed go with it; the others go when the transaction's level ends, or are
// released by others when their holder dies. When the file has one writer only, every lock is granted and
// none is stored.
class CALockFileScope {
 public:
  explicit CALockFileScope(CPageFileTransaction& transaction);
  ~CALockFileScope();
  CALockFileScope(const CALockFileScope&) = delete;
  CALockFileScope& operator=(const CALockFileScope&) = delete;

  // Throws msg::kItemInUse with the holder's name when another user has it. A dead user's lock is none.
  template <class LockItem>
  void Lock(LockItem lock);
  // False when this user did not have it.
  template <class LockItem>
  bool Unlock(LockItem lock);
  template <class LockItem>
  bool IsLocked(const LockItem& lock) {  // by another user
    const uint16_t holder = file_ ? FindHolder(HashName(lock)) : 0;
    return holder != 0 && holder != user_;
  }
  template <class LockItem>
  bool IsLockedByMe(const LockItem& lock) {
    return !file_ || FindHolder(HashName(lock)) == user_;
  }

  void Commit();

 private:
  void Open();
  void CommitChanges();  // what was changed so far
  // As it is stored: the names in an encrypted infobase are as secret as its text.
  template <class LockItem>
  LockItem HashName(LockItem lock) const {
    if constexpr (requires { lock.name; }) lock.name = transaction_.GetView().HashName(lock.name);
    return lock;
  }
  template <class LockItem>
  LoggedItemLock MakeLoggedLock(LockItem lock) const;  // as this user's
  template <class LockItem>
  uint16_t FindHolder(const LockItem& lock);  // 0: nobody
  bool IsHolderDead(uint16_t holder);         // throws when he is alive

  CPageFileTransaction& transaction_;
  CLockFile* file_ = nullptr;  // null: no locks are needed
  uint16_t user_ = 0;
  bool isOpen_ = false;
  LoggedItemLocks taken_;  // stored once they are committed
};

}  // namespace storage
