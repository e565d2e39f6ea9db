/*
 * Makes, finds and deletes the page file that holds an infobase's item locks, and lets one program
 * at a time work in it. The IDs of the infobase are written into the file when it is made. They
 * are compared before an existing file is deleted or its locks are used, so that a file of another
 * infobase under that name is left alone. Nested Open() calls share one transaction, which the
 * last Close() drops; Release() works inside such a pair.
 */
#include "engine/storage/items/lock_file.h"

#include <algorithm>
#include <array>

#include "common/exception.h"
#include "engine/storage/items/item_access.h"
#include "engine/storage/items/lock_items.h"
#include "platform/path.h"
#include "platform/random.h"

namespace storage {

using common::CException;

namespace {

constexpr int kNames = 100;  // that are tried
constexpr size_t kMaxMask = 23;

// Runs at program start and registers how a CLockFile is made for a view.
[[maybe_unused]] const bool ready = [] {
  SetItemLocks(
      [](CPageFileView& view) -> std::unique_ptr<ItemLocks> { return std::make_unique<CLockFile>(view); });
  return true;
}();

using OwnerBytes = std::array<char, 16>;

// The file ID fills bytes 0 to 7, the replica ID bytes 8 to 15.
OwnerBytes MakeOwner(const FileIdentity& infobase) {
  OwnerBytes bytes;
  common::StoreLittle(reinterpret_cast<uint8_t*>(bytes.data()), infobase.file);
  common::StoreLittle(reinterpret_cast<uint8_t*>(bytes.data() + 8), infobase.replica);
  return bytes;
}

template <class Lock>
bool ReleaseLogged(CTransaction& locks, uint16_t user, const LoggedItemLock& logged) {
  // The result tells whether the kind matched, not whether a lock was removed; a match ends the
  // search in ReleaseAnyOf().
  if (logged.kind != Lock::kLogged) return false;
  Lock lock;
  Decompress(Lock::kKind.trees[0].elements, logged.item, &lock);
  Lock held;
  // The lock may have passed to another user since it was logged, and his must stay.
  if (PhysicalRetrieve(locks, ItemKey<Lock>{lock}, &held) == EntryStatus::Live && held.holder == user)
    PhysicalRemove(locks, held);
  return true;
}

template <class... Lock>
void ReleaseAnyOf(CTransaction& locks, uint16_t user, const LoggedItemLock& logged) {
  (ReleaseLogged<Lock>(locks, user, logged) || ...);
}

}  // namespace

// ---- The file.

bool CLockFile::Exists() const {
  platform::CFile file;
  const int error = file.TryOpen(platform::kOpenShared, GetPath());
  // Any other error, such as a sharing violation, counts as a file that is there.
  return error != platform::kFileNotFound && error != platform::kPathNotFound;
}

bool CLockFile::IsOwn(const std::string& path) const {
  platform::CFile file;
  OwnerBytes owner{};
  // A file that cannot be opened or is too short does not count as own, so Delete() leaves it.
  return file.TryOpen(platform::kOpenShared, path) == 0 &&
         file.ReadAt(kFileDataRegion.offset + 8, owner.data(), owner.size()) == owner.size() &&
         owner == MakeOwner(view_.GetIdentity());
}

void CLockFile::Create(std::string_view userName, bool isFirstUser) {
  userName_ = userName;
  if (view_.GetAccess() >= kOpenAsSoleWriter) return;
  const std::string mask = view_.GetControlFileMasks().lock, wanted = GetPath();
  if (isFirstUser && IsOwn(wanted)) platform::DeleteFile(wanted);  // whoever made it is gone
  if (!isFirstUser && Exists()) return;

  std::string path = wanted;
  // The wanted name is tried first, then up to 100 times one whose last two characters are random
  // digits; the same digits may come up twice.
  for (int tries = 0; !TryCreate(path); ++tries) {
    if (tries == kNames) CException::Throw(1, 4113, {wanted});
    std::array<uint8_t, 2> digits;
    if (!platform::RandomBytes(digits.data(), digits.size())) CException::Throw(1, 4113, {wanted});
    for (size_t i = 0; i < 2; ++i) path[path.size() - 2 + i] = static_cast<char>('0' + digits[i] % 10);
  }
  if (path == wanted) return;

  // The others must find it under its new name.
  const std::string changed = platform::GetDir(mask) + platform::GetFileName(path);
  // A mask of more than 23 characters is refused. The new file is deleted first, since the
  // infobase would not refer to it.
  if (changed.size() > kMaxMask) {
    platform::DeleteFile(path);
    CException::Throw(1, 4113, {wanted});
  }
  view_.SetControlFileMasks(&changed, nullptr);
}

// False when there is a file of that name.
bool CLockFile::TryCreate(const std::string& path) {
  platform::CFile there;
  // Only a clear "not found" lets the file be made: one that is merely in use must not be
  // replaced.
  if (const int error = there.TryOpen(platform::kOpenShared, path); error != platform::kFileNotFound)
    return false;
  CPageFileView& locks = CPageFileView::Create(path, kLockFile, "", "");
  try {
    locks.GetMainFile().Get().TakePermissionsOf(view_.GetPath());
    FileData data = locks.GetFileData();
    const OwnerBytes owner = MakeOwner(view_.GetIdentity());
    std::copy(owner.begin(), owner.end(), data.lockMask.begin());
    locks.SetFileData(data);
    locks.SetDescOK();
  } catch (...) {
    locks.Disconnect(kOpenForCreating);
    throw;
  }
  locks.Disconnect(kOpenForCreating);
  return true;
}

void CLockFile::Delete() {
  const std::string path = GetPath();
  if (IsOwn(path)) platform::DeleteFile(path);
}

// ---- The right to use it.

void CLockFile::Open() {
  if (opened_ == 0) {
    const std::string path = GetPath();
    CPageFileView& locks = Connect(path);
    const FileData data = locks.GetFileData();
    const OwnerBytes owner = MakeOwner(view_.GetIdentity());
    // The count goes up only after all this has succeeded, so a failed Open() must not be followed
    // by Close().
    try {
      if (!std::equal(owner.begin(), owner.end(), data.lockMask.begin())) CException::Throw(1, 4113, {path});
      transaction_ = std::make_unique<CPageFileTransaction>(
          locks, nullptr, CPageFileTransaction::Options{userName_, kOpenWithoutItemLocks, false, true});
    } catch (...) {
      locks.Disconnect(kOpenWithoutItemLocks);
      throw;
    }
  }
  ++opened_;
}

void CLockFile::Close() noexcept {
  if (--opened_ == 0) transaction_.reset();
}

// Whoever has the file open is its sole user; the others wait here. A failure that stays while nobody else
// has it open is no matter of waiting.
CPageFileView& CLockFile::Connect(const std::string& path) {
  constexpr int kEnough = 20;
  int failures = 0;
  for (Patience patience;;) {
    try {
      return CPageFileView::Connect(path, kLockFile, kOpenWithoutItemLocks);
    } catch (const CException&) {
      platform::CFile file;
      const int error = file.TryOpen(platform::kOpenWrite, path);
      if (error == platform::kFileNotFound) CException::Throw(1, 4105, {path, view_.GetPath()});
      // Only failures in a row count: after 19 of them a sharing violation starts again from 0,
      // while a 20th is thrown on.
      failures = error == platform::kSharingViolation ? 0 : failures + 1;
      if (failures == kEnough) throw;
    }
    if (!patience.Wait()) CException::ThrowSystem(1, platform::kSharingViolation, 4215, {path});
  }
}

// ---- Locks.

void CLockFile::Release(uint16_t user, const std::vector<LoggedItemLock>& logged) {
  if (!Exists()) return;
  OpenLockFile open(*this);
  CTransaction& locks = GetTransaction();
  // The listed locks are released together or not at all. An entry whose kind fits none of the
  // types is passed over.
  locks.StartSubtransaction();
  try {
    for (const LoggedItemLock& lock : logged)
      ReleaseAnyOf<CBLockField, CBLockFieldName, CBLockResource, CBLockResourceName, CBLockLevel,
                   CBLockLevelName, CBLockRecord, CBLockMisc>(locks, user, lock);
    locks.Commit();
  } catch (...) {
    locks.Rollback();
    throw;
  }
}

}  // namespace storage
