#include "engine/storage/database_items/item_lock_scope.h"

#include <utility>

#include "common/exception.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "language/enu/strings.h"

namespace storage {

CALockFileScope::CALockFileScope(CPageFileTransaction& transaction)
    : transaction_(transaction), user_(transaction.GetUserID()) {
  CPageFileView& view = transaction.GetView();
  CLockFile* file = CLockFile::GetLockFile(view);
  // A user who isn't editing has the number 0. Before the first user starts editing, there is no lock file,
  // so no item can be locked.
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

// Writes the locks to the user's undo file before committing them. If this program crashes, another program
// finds the locks there and releases them.
void CALockFileScope::Commit() {
  if (!isOpen_) return;
  const LoggedItemLocks taken = std::exchange(taken_, {});
  if (!taken.Empty()) transaction_.BackUpItemLocks(taken);
  taken.ForEach([this](const LoggedItemLock& lock) { file_->AddLock(lock); });
  CommitLockChanges();
  if (user_ != 0) taken.ForEach([this](const LoggedItemLock& lock) { file_->GetHeldLocks().Add(lock); });
}

void CALockFileScope::CommitLockChanges() {
  file_->GetTransaction().Commit();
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
uint16_t CALockFileScope::FindLockHolder(const LockItem& lock) {
  if (file_->GetHeldLocks().Contains(MakeLoggedLock(lock))) return user_;
  Open();
  LockItem held;
  const EntryStatus status = PhysicalRetrieve(file_->GetTransaction(), ItemKey<LockItem>{lock}, &held);
  return status == EntryStatus::NotFound || IsDeletionMarker(status) ? 0 : held.holder;
}

template <class LockItem>
void CALockFileScope::Lock(LockItem lock) {
  if (!file_) return;
  lock = HashLockName(std::move(lock));
  while (const uint16_t holder = FindLockHolder(lock)) {
    if (holder == user_) return;
    if (!HasHolderCrashed(holder)) continue;
    PhysicalRemove(file_->GetTransaction(), lock);
    // Commit the removal immediately, because the scope could be rolled back. The lock would then still
    // exist, and the next user who gets the crashed user's slot would seem to hold it.
    CommitLockChanges();
  }
  const LoggedItemLock taken = MakeLoggedLock(std::move(lock));
  taken_.Add(taken.kind, taken.number, taken.item);
}

template <class LockItem>
bool CALockFileScope::Unlock(LockItem lock) {
  if (!file_) return true;
  lock = HashLockName(std::move(lock));
  if (user_ == 0 || FindLockHolder(lock) != user_) return false;
  Open();
  PhysicalRemove(file_->GetTransaction(), lock);
  file_->GetHeldLocks().Remove(MakeLoggedLock(lock));
  return true;
}

// Reports whether the holder of a lock is gone, because the program has crashed or the slot is no longer in
// use. Throws if the holder is still connected. A lock outlives its holder if it couldn't be released, for
// example because the undo file that lists it is missing.
bool CALockFileScope::HasHolderCrashed(uint16_t holder) {
  CPageFileView& view = transaction_.GetView();
  if (view.TestUserConnection(holder)) return true;
  const auto user = view.GetUserInfo(holder);
  if (!user) return true;
  common::CException::Throw(TAV_IN_USE, msg::kItemInUse, {user->name});
}

#define LOCKS(Item)                                  \
  template void CALockFileScope::Lock<Item>(Item);   \
  template bool CALockFileScope::Unlock<Item>(Item); \
  template uint16_t CALockFileScope::FindLockHolder<Item>(const Item&);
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
