// Locks items, so that two users can't change the same item at the same time.
//
//   CALockFileScope locks(transaction);
//   locks.Lock(CBLockRecord::MakeLock(record));  // throws if another user has locked the record
//   locks.Commit();
#pragma once

#include "engine/storage/database_items/record_and_field_lock_entries.h"
#include "engine/storage/database_items/record_and_field_lock_file.h"

namespace storage {

// Create an object for a single operation only: once it has opened the lock file, all other users must wait
// until the object is destroyed.
//
// The destructor discards locks that weren't committed. Committed locks are released when the outermost
// subtransaction ends, or when the one in which they were taken is rolled back. If a program crashes, the
// others release its locks. If the file has only one writer, every lock is granted, and nothing is stored.
class CALockFileScope {
 public:
  explicit CALockFileScope(CPageFileTransaction& transaction);
  ~CALockFileScope();
  CALockFileScope(const CALockFileScope&) = delete;
  CALockFileScope& operator=(const CALockFileScope&) = delete;

  // Throws msg::kItemInUse with the name of the other user if the item is already locked. If that user's
  // program has crashed, this user gets the lock.
  template <class LockItem>
  void Lock(LockItem lock);
  // Returns false if this user hasn't locked the item.
  template <class LockItem>
  bool Unlock(LockItem lock);
  template <class LockItem>
  bool IsLocked(const LockItem& lock) {  // returns true only for another user's lock
    const uint16_t holder = file_ ? FindLockHolder(HashLockName(lock)) : 0;
    return holder != 0 && holder != user_;
  }
  template <class LockItem>
  bool IsLockedByMe(const LockItem& lock) {
    return !file_ || FindLockHolder(HashLockName(lock)) == user_;
  }

  void Commit();

 private:
  void Open();
  void CommitLockChanges();  // commits the changes made so far
  // Returns the lock as it is stored. If the infobase is encrypted, the name in the lock is as confidential
  // as the text, and is therefore replaced with a hash.
  template <class LockItem>
  LockItem HashLockName(LockItem lock) const {
    if constexpr (requires { lock.name; }) lock.name = transaction_.GetView().HashName(lock.name);
    return lock;
  }
  template <class LockItem>
  LoggedItemLock MakeLoggedLock(LockItem lock) const;  // sets this user as the holder
  template <class LockItem>
  uint16_t FindLockHolder(const LockItem& lock);  // 0 if the item isn't locked
  bool HasHolderCrashed(uint16_t holder);         // throws if the holder is still connected

  CPageFileTransaction& transaction_;
  CLockFile* file_ = nullptr;  // null if no locks are needed
  uint16_t user_ = 0;
  bool isOpen_ = false;
  LoggedItemLocks taken_;  // new locks, which `Commit` writes to the lock file
};

}  // namespace storage
