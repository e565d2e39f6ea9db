#include "engine/storage/items/lock_scope.h"

#include "common/exception.h"
#include "engine/storage/items/item_access.h"

namespace storage {

CALockFileScope::CALockFileScope(CPageFileTransaction& transaction)
    : transaction_(transaction), user_(transaction.GetUserID()) {
  CPageFileView& view = transaction.GetView();
  CLockFile* file = CLockFile::Of(view);
  // While nobody is registered there is no lock file either.
  if (view.GetAccess() >= kOpenAsSoleWriter || !file || (user_ == 0 && !file->Exists())) return;
  file->Open();
  try {
    file->GetTransaction().StartSubtransaction();
  } catch (...) {
    file->Close();
    throw;
  }
  file_ = file;
}

CALockFileScope::~CALockFileScope() {
  if (!file_) return;
  try {
    file_->GetTransaction().Rollback();
  } catch (const common::CException&) {
  }
  file_->Close();
}

// The locks are noted in the user's undo file first: should he die, whoever cleans up finds them there.
void CALockFileScope::Commit() {
  if (!file_) return;
  for (LoggedItemLock& lock : taken_) transaction_.LogItemLock(std::move(lock));
  taken_.clear();
  file_->GetTransaction().Commit();
  file_->GetTransaction().StartSubtransaction();
}

template <class LockItem>
uint16_t CALockFileScope::FindHolder(const LockItem& lock) const {
  LockItem held;
  const EntryStatus status = PhysicalRetrieve(file_->GetTransaction(), ItemKey<LockItem>{lock}, &held);
  return status == EntryStatus::NotFound || IsMarker(status) ? 0 : held.holder;
}

template <class LockItem>
void CALockFileScope::Lock(LockItem lock) {
  if (!file_) return;
  while (const uint16_t holder = FindHolder(lock)) {
    if (holder == user_) return;
    if (IsGone(holder)) PhysicalRemove(file_->GetTransaction(), lock);
  }
  lock.holder = user_;
  Store(file_->GetTransaction(), lock);
  common::ByteWriter out;
  Compress(LockItem::kKind.trees[0].elements, EntryStatus::Live, &lock, Fields::All, out);
  taken_.push_back({LockItem::kLogged, 0, out.Take()});
}

template <class LockItem>
bool CALockFileScope::Unlock(const LockItem& lock) {
  if (!file_) return true;
  if (user_ == 0 || FindHolder(lock) != user_) return false;
  PhysicalRemove(file_->GetTransaction(), lock);
  return true;
}

// A lock outlives its holder when he died before he could note it, or after his slot was freed.
bool CALockFileScope::IsGone(uint16_t holder) {
  CPageFileView& view = transaction_.GetView();
  if (view.TestUserConnection(holder)) return true;
  const auto user = view.GetUserInfo(holder);
  if (!user) return true;
  common::CException::Throw(1, 4108, {user->name});
}

#define LOCKS(Item)                                         \
  template void CALockFileScope::Lock<Item>(Item);          \
  template bool CALockFileScope::Unlock<Item>(const Item&); \
  template uint16_t CALockFileScope::FindHolder<Item>(const Item&) const;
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
