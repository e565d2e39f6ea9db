/*
 * Grants, refuses and withdraws locks on items for one transaction. Lock() looks for a holder,
 * first among the locks known in memory, then in the lock file, and collects what it grants in
 * taken_. Commit() brings these locks into the undo file, the lock file and the memory, in this
 * order. The lock file is opened at the first need and stays open until the destructor, which
 * rolls back what was not committed.
 */
#include "engine/storage/items/lock_scope.h"

#include <utility>

#include "common/exception.h"
#include "engine/storage/items/item_access.h"
#include "language/enu/strings.h"

namespace storage {

CALockFileScope::CALockFileScope(CPageFileTransaction& transaction)
    : transaction_(transaction), user_(transaction.GetUserID()) {
  CPageFileView& view = transaction.GetView();
  CLockFile* file = CLockFile::GetLockFile(view);
  // While nobody is registered there is no lock file either.
  if (view.GetAccess() >= kOpenAsSoleWriter || !file) return;
  if (user_ == 0 && (!file->Exists() || !view.CanWriteNow())) return;
  file_ = file;
}

void CALockFileScope::Open() {
  if (isOpen_) return;
  file_->Open();
  try {
    file_->GetTransaction().StartSubtransaction();
  } catch (...) {
    file_->Close();
    throw;
  }
  // Set last, so that the destructor undoes only an Open() that has fully succeeded.
  isOpen_ = true;
}

CALockFileScope::~CALockFileScope() {
  if (!isOpen_) return;
  try {
    file_->GetTransaction().Rollback();
  } catch (const common::CException&) {
  }
  file_->Close();
}

// The locks are noted in the user's undo file first: should he die, whoever cleans up finds them there.
void CALockFileScope::Commit() {
  if (!isOpen_) return;
  const LoggedItemLocks taken = std::exchange(taken_, {});
  if (!taken.Empty()) transaction_.LogItemLocks(taken);
  taken.ForEach([this](const LoggedItemLock& lock) { file_->AddLock(lock); });
  CommitChanges();
  // From here on FindHolder() can answer without the file. User 0 is left out, because there 0
  // means nobody.
  if (user_ != 0) taken.ForEach([this](const LoggedItemLock& lock) { file_->GetHeld().Add(lock); });
}

void CALockFileScope::CommitChanges() {
  file_->GetTransaction().Commit();
  // Later changes and the destructor's Rollback() need a level of their own.
  file_->GetTransaction().StartSubtransaction();
}

template <class LockItem>
LoggedItemLock CALockFileScope::MakeLoggedLock(LockItem lock) const {
  lock.holder = user_;
  common::ByteWriter out;
  Compress(LockItem::kKind.trees[0].elements, EntryStatus::Live, &lock, Fields::All, out);
  return {LockItem::kUndoRecordKind, 0, out.TakeBytes()};
}

template <class LockItem>
uint16_t CALockFileScope::FindHolder(const LockItem& lock) {
  if (file_->GetHeld().Contains(MakeLoggedLock(lock))) return user_;
  Open();
  LockItem held;
  const EntryStatus status = PhysicalRetrieve(file_->GetTransaction(), ItemKey<LockItem>{lock}, &held);
  return status == EntryStatus::NotFound || IsDeletionMarker(status) ? 0 : held.holder;
}

template <class LockItem>
void CALockFileScope::Lock(LockItem lock) {
  if (!file_) return;
  lock = HashName(std::move(lock));
  while (const uint16_t holder = FindHolder(lock)) {
    if (holder == user_) return;
    // A living holder makes IsHolderDead() throw, so the code below runs for dead ones only. If
    // dead user 5 has the lock, it is removed, the next FindHolder() gives 0 and the lock is
    // granted.
    if (!IsHolderDead(holder)) continue;
    PhysicalRemove(file_->GetTransaction(), lock);
    CommitChanges();  // whoever gets his slot must not find it again, also when this scope is given up
  }
  // Until Commit() the lock stands in taken_ alone, where FindHolder() does not look.
  const LoggedItemLock taken = MakeLoggedLock(std::move(lock));
  taken_.Add(taken.kind, taken.number, taken.item);
}

template <class LockItem>
bool CALockFileScope::Unlock(LockItem lock) {
  if (!file_) return true;
  lock = HashName(std::move(lock));
  if (user_ == 0 || FindHolder(lock) != user_) return false;
  // FindHolder() may have answered from memory, without opening the file.
  Open();
  PhysicalRemove(file_->GetTransaction(), lock);
  // If the scope ends without Commit(), the file still has the lock, and FindHolder() reads it
  // from there.
  file_->GetHeld().Remove(MakeLoggedLock(lock));
  return true;
}

// A lock outlives its holder when he died before he could note it, or after his slot was freed.
bool CALockFileScope::IsHolderDead(uint16_t holder) {
  CPageFileView& view = transaction_.GetView();
  if (view.TestUserConnection(holder)) return true;
  const auto user = view.GetUserInfo(holder);
  if (!user) return true;
  common::CException::Throw(TAV_IN_USE, msg::kItemInUse, {user->name});
}

#define LOCKS(Item)                                  \
  template void CALockFileScope::Lock<Item>(Item);   \
  template bool CALockFileScope::Unlock<Item>(Item); \
  template uint16_t CALockFileScope::FindHolder<Item>(const Item&);
// The templates are defined in this file, so each lock type that others use must be listed here.
LOCKS(CBLockField)
LOCKS(CBLockFieldName)
LOCKS(CBLockResource)
LOCKS(CBLockResourceName)
LOCKS(CBLockLevel)
LOCKS(CBLockLevelName)
LOCKS(CBLockRecord)
LOCKS(CBLockMisc)
#undef LOCKS

}  // namespace storage
