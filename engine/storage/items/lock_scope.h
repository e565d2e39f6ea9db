// How the users of one infobase keep each other off the items that they change.
//
//   CALockFileScope locks(transaction);
//   locks.Lock(CBLockRecord::Of(record));  // throws when somebody else has it
//   locks.Commit();
#pragma once

#include "engine/storage/items/lock_file.h"
#include "engine/storage/items/lock_items.h"
#include "engine/storage/pages/page_file_transaction.h"

namespace storage {

// Keeps all other users waiting at the lock file as long as it lives: make it for one operation. Locks that
// are not committed go with it; the others go when the transaction's level ends, or are released by others
// when their holder dies. When the file has one writer only, every lock is granted and none is stored.
class CALockFileScope {
 public:
  explicit CALockFileScope(CPageFileTransaction& transaction);
  ~CALockFileScope();
  CALockFileScope(const CALockFileScope&) = delete;
  CALockFileScope& operator=(const CALockFileScope&) = delete;

  // Throws message 4108 with the holder's name when another user holds it. A dead user's lock is none.
  template <class Lock>
  void Lock(Lock lock);
  // False when this user did not hold it.
  template <class Lock>
  bool Unlock(const Lock& lock);
  template <class Lock>
  bool IsLocked(const Lock& lock) const;  // by another user
  template <class Lock>
  bool IsLockedByMe(const Lock& lock) const;

  void Commit();

 private:
  template <class Lock>
  uint16_t FindHolder(const Lock& lock) const;  // 0: nobody
  void RefuseUnlessDead(uint16_t holder);

  CPageFileTransaction& transaction_;
  CLockFile* file_ = nullptr;  // null: no locks are needed
  std::vector<LoggedItemLock> taken_;
};

}  // namespace storage
