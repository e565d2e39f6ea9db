#include "engine/storage/database_items/record_and_field_lock_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

#include "common/exception.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/database_items/record_and_field_lock_entries.h"
#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/backup_file.h"
#include "engine/storage/infobase_file/lock_and_undo_files.h"
#include "engine/storage/infobase_file/symbolic_link_attack_protection.h"
#include "language/enu/strings.h"
#include "platform/path.h"
#include "platform/random_bytes.h"

namespace storage {

using common::CException;

namespace {

constexpr int kMaxTries = 100;  // number of file names to try
constexpr size_t kMaxMask = 23;

[[maybe_unused]] const bool ready = [] {
  SetItemLocksFactory(
      [](CPageFileView& view) -> std::unique_ptr<ItemLocks> { return std::make_unique<CLockFile>(view); });
  return true;
}();

constexpr size_t kIds = 16;
using OwnerBytes = std::array<char, kIds + 2>;

OwnerBytes MakeOwner(const CPageFileView& view) {
  OwnerBytes bytes;
  auto* out = reinterpret_cast<uint8_t*>(bytes.data());
  common::StoreLittleEndian(out, view.GetIdentity().file);
  common::StoreLittleEndian(out + 8, view.GetIdentity().replica);
  common::StoreLittleEndian(out + kIds, HashFileName(platform::GetFileName(view.GetPath())));
  return bytes;
}

// Reports whether a lock file belongs to this infobase, based on the file data in its header. The hash of the
// infobase's name can be missing. If `isInUse` is true, the lock file and the infobase must also contain the
// same lock file number, unless one of them has no number. The number excludes lock files that crashed
// programs have left behind.
bool IsOwner(CPageFileView& view, const FileData& stored, bool isInUse) {
  const OwnerBytes owner = MakeOwner(view);
  const auto& mask = stored.lockMask;
  const bool isMarked = mask[kIds] != 0 || mask[kIds + 1] != 0;
  if (!std::equal(owner.begin(), isMarked ? owner.end() : owner.begin() + kIds, mask.begin())) return false;
  const uint32_t number = isInUse ? stored.GetLockFileId() : 0;
  const uint32_t wanted = number ? view.GetFileData().GetLockFileId() : 0;
  return wanted == 0 || wanted == number;
}

template <class Lock, class Use>
bool DecodeAs(const LoggedItemLock& logged, Use& use) {
  if (logged.kind != Lock::kUndoRecordKind) return false;
  Lock lock;
  Decompress(Lock::kKind.trees[0].elements, logged.item, &lock);
  use(lock);
  return true;
}

template <class... Lock>
void DecodeAnyOf(const LoggedItemLock& logged, auto&& use) {
  (DecodeAs<Lock>(logged, use) || ...);
}

// Decodes an entry in an undo file, and calls `use` with the lock that it contains.
void DecodeLock(const LoggedItemLock& logged, auto&& use) {
  DecodeAnyOf<CBLockField, CBLockFieldName, CBLockResource, CBLockResourceName, CBLockLevel, CBLockLevelName,
              CBLockRecord, CBLockMisc>(logged, use);
}

}  // namespace

// ---- The file.

bool CLockFile::Exists() const {
  if (!view_.CanUseControlFiles() || view_.IsReplacedByCopy()) return false;
  platform::CFile file;
  const int error = file.TryOpen(platform::kOpenShared, GetPath());
  return error != platform::kFileNotFound && error != platform::kPathNotFound;
}

// Returns true if the lock file was created for this infobase, or if it is incomplete because the program
// that created it has crashed. If a program is still creating the file, it is incomplete, too. However,
// nobody else can delete it then, because that program keeps it open.
bool CLockFile::IsOwnLockFile(const std::string& path, bool isInUse) const {
  NetworkSharedFile file;
  return file.TryOpen(platform::kOpenShared | platform::kOpenNoLink, path) == 0 &&
         IsOwnLockFile(file, isInUse);
}

bool CLockFile::IsOwnLockFile(NetworkSharedFile& file, bool isInUse) const {
  FileData stored, newFile;
  auto& mask = stored.lockMask;
  std::array<char, kFileDataRegion.offset + 8 + sizeof mask> start{};
  const size_t size = file.ReadAvailable(0, {reinterpret_cast<uint8_t*>(start.data()), start.size()});
  if (size < start.size()) return size == 0 && file.Get().SystemError() == 0;
  std::copy_n(start.end() - mask.size(), mask.size(), mask.begin());
  if (IsOwner(view_, stored, isInUse)) return true;
  const std::string description = MakeFileDescription("Lock", 0);
  const size_t kind = description.find(" Lock") + 5;
  const std::string_view text(start.data(), kind);
  StoreText(newFile.lockMask, kLockMask);  // every new file contains this mask
  return (mask == FileData().lockMask || mask == newFile.lockMask) &&
         (text == description.substr(0, kind) || text == std::string(kind, 0));
}

// Deletes the lock file, and the undo files of programs that crashed while they were using it.
void CLockFile::DeleteLockFile(const std::string& path) {
  std::array<uint8_t, kPageSize> page{};
  platform::CFile file;
  if (file.TryOpen(platform::kOpenShared, path) == 0)
    file.ReadAt(kUserTablePage * kPageSize, page.data(), page.size());
  file.Close();
  if (platform::DeleteFile(path) != 0) return;
  const ActiveUserTable users(page.data());
  const std::string mask = MakeControlFilePath(path, kLockUndoMask);
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
    if (!users.IsUserRegistered(user) || users.GetUndoNumber(user) == kNoUndoFile) continue;
    CBackupFile undo;
    if (undo.Find(mask, users.GetUndoNumber(user),
                  {{view_.GetIdentity().file, 0}, user, GetUndoFileMark(path, mask)}))
      undo.Delete();
  }
}

void CLockFile::Create(std::string_view userName, bool isFirstUser) {
  userName_ = userName;
  held_ = {};  // there may now be a different lock file, or a different user with this number
  const bool isSole = view_.GetAccess() >= kOpenAsSoleWriter;
  const bool letsOthersIn = !isSole && view_.GetOpenType() > kOpenForEditing;
  const std::string wanted = GetPath();
  if (letsOthersIn && HasLockFile()) return;  // created before this user became the only writer
  if (isFirstUser && IsOwnLockFile(wanted)) DeleteLockFile(wanted);  // left behind by crashed programs
  if (isSole || !(isFirstUser || letsOthersIn)) return;
  uint32_t number = 0;
  if (!platform::FillRandomBytes(&number, sizeof number)) number = 0;
  view_.SetLockFileId(number);
  ChooseFileName([this, number](const std::string& path) { return TryCreateFile(path, number); });
}

void CLockFile::ChooseFileName(const std::function<bool(const std::string&)>& tryName) {
  const std::string mask = view_.GetControlFileMasks().lock, wanted = GetPath();
  std::string path = wanted;
  for (int tries = 0; !tryName(path); ++tries) {
    if (tries == kMaxTries) CException::Throw(TAV_FAILED, msg::kForeignLockFile, {wanted});
    std::array<uint8_t, 2> digits;
    if (!platform::FillRandomBytes(digits.data(), digits.size()))
      CException::Throw(TAV_FAILED, msg::kForeignLockFile, {wanted});
    for (size_t i = 0; i < 2; ++i) path[path.size() - 2 + i] = static_cast<char>('0' + digits[i] % 10);
  }
  if (path == wanted) return;

  // Store the new name in the infobase, so that the other programs find the lock file.
  const std::string changed = platform::GetDir(mask) + platform::GetFileName(path);
  if (changed.size() > kMaxMask) {
    platform::DeleteFile(path);
    CException::Throw(TAV_FAILED, msg::kForeignLockFile, {wanted});
  }
  view_.SetControlFileMasks(&changed, nullptr);
}

// Creates the lock file. Returns false if the name is already taken by another file.
//
// A lock file that crashed programs have left behind is overwritten, because it can't always be deleted: in a
// folder with the sticky bit, only its owner is allowed to delete it, and everybody else would have to choose
// a new name each time. To find out whether a file is such a lock file, the code reads the open file instead
// of opening the path again. Another user may have given this name to a different file by now.
bool CLockFile::TryCreateFile(const std::string& path, uint32_t lockNumber) {
  // Set to true if the name was taken, because it may be free again by the time of the check below.
  bool isTaken = false;
  const auto canOverwrite = [&](NetworkSharedFile& existing) {
    isTaken = true;
    return IsOwnLockFile(existing) && existing.CopyPermissionsFrom(view_.GetPath(), view_.IsEncrypted()) == 0;
  };
  CPageFileView* made = nullptr;
  try {
    made = &CPageFileView::Create(path, kLockFile, "", "", &view_, {.canOverwrite = canOverwrite});
  } catch (const CException&) {
    // On a damaged volume, such as a USB drive that was pulled out, the old file may be unreadable (EUCLEAN).
    if (isTaken || access(path.c_str(), F_OK) == 0 || errno == EUCLEAN) return false;
    const std::string folder = platform::GetDir(path);
    if (folder == platform::GetDir(view_.GetPath()) &&
        access(folder.empty() ? "." : folder.c_str(), W_OK) != 0 && errno == EACCES)
      CException::Throw(TAV_FAILED, msg::kMayNotCreateLockFile, {view_.GetPath()});
    throw;
  }
  CPageFileView& locks = *made;
  try {
    locks.GetMainFile().CopyPermissionsFrom(view_.GetPath(), view_.IsEncrypted());
    SetOwnerInfobase(locks, lockNumber);
    locks.SetDescOK();
  } catch (...) {
    locks.Disconnect(kOpenForCreating);
    throw;
  }
  locks.Disconnect(kOpenForCreating);
  return true;
}

void CLockFile::SetOwnerInfobase(CPageFileView& lockFile, uint32_t lockNumber) const {
  FileData data = lockFile.GetFileData();
  const OwnerBytes owner = MakeOwner(view_);
  data.lockMask = {};
  std::copy(owner.begin(), owner.end(), data.lockMask.begin());
  data.SetLockFileId(lockNumber);
  StoreText(data.undoMask, kLockUndoMask);
  lockFile.SetFileData(data);
}

void CLockFile::Delete() {
  const std::string path = GetPath();
  if (IsOwnLockFile(path) && !view_.IsReplacedByCopy()) DeleteLockFile(path);
}

// ---- Access to the lock file.
//
// A program that uses the lock file locks one byte of the infobase. The program that is next in line locks
// another byte, so that no program can use the lock file twice in a row while others are waiting. These are
// the bytes of the user slots 0 and 1, which no user ever has.

constexpr uint64_t kInUse = CPageFileView::kConnectionLocks, kNext = kInUse + 1;

void CLockFile::AcquireAccess() {
  NetworkSharedFile& infobase = view_.GetMainFile();
  auto take = [&](uint64_t byte) {
    for (RetryTimer retryTimer(GetTimeoutMilliseconds(), 1); !infobase.TryLock(byte, 1);)
      if (!retryTimer.WaitForRetry())
        CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kLockFileBlocked, {GetPath()});
  };
  take(kNext);
  try {
    take(kInUse);
  } catch (...) {
    infobase.TryUnlock(kNext, 1);
    throw;
  }
  infobase.TryUnlock(kNext, 1);
}

void CLockFile::ReleaseAccess() noexcept {
  transaction_.reset();
  view_.GetMainFile().TryUnlock(kInUse, 1);
}

// The first user who notices that the infobase was renamed also renames the lock file. The other users find
// it under the new name.
void CLockFile::FollowRename() {
  AcquireAccess();
  try {
    const std::string before = GetPath();
    const bool wasThere = HasLockFile();
    if (view_.GetMainFile().FollowRename() && wasThere && !HasLockFile()) {
      const std::string now = GetPath();
      if (now != before && IsOwnLockFile(now)) DeleteLockFile(now);  // left behind by crashed programs
      CPageFileView& locks = CPageFileView::Connect(before, kLockFile, kOpenWithoutItemLocks);
      SetOwnerInfobase(locks, locks.GetFileData().GetLockFileId());
      locks.Disconnect(kOpenWithoutItemLocks);
      ChooseFileName([&before](const std::string& path) {
        return path == before || (access(path.c_str(), F_OK) != 0 && !IsSymbolicLink(path) &&
                                  rename(before.c_str(), path.c_str()) == 0);
      });
    }
  } catch (...) {
    ReleaseAccess();
    throw;
  }
  ReleaseAccess();
}

void CLockFile::Open() {
  if (openCount_ == 0) {
    view_.FollowRename();
    AcquireAccess();
    try {
      Connect();
    } catch (...) {
      ReleaseAccess();
      throw;
    }
  }
  ++openCount_;
}

void CLockFile::Close() noexcept {
  if (--openCount_ == 0) ReleaseAccess();
}

void CLockFile::Connect() {
  // Throws an exception if another computer is editing, because the lock file may belong to that computer.
  view_.CheckMayWrite();
  const std::string path = GetPath();
  if (view_.GetFile().IsNoLongerAtPath())
    CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {view_.GetPath()});
  CPageFileView& locks = [&]() -> CPageFileView& {
    try {
      return CPageFileView::Connect(path, kLockFile, kOpenWithoutItemLocks);
    } catch (const CException&) {
      if (!Exists()) CException::Throw(TAV_FAILED, msg::kMissingLockFile, {path, view_.GetPath()});
      throw;
    }
  }();
  try {
    if (!IsOwner(view_, locks.GetFileData(), true))
      CException::Throw(TAV_FAILED, msg::kForeignLockFile, {path});
    transaction_ = std::make_unique<CPageFileTransaction>(
        locks, nullptr, CPageFileTransaction::Options{userName_, kOpenWithoutItemLocks, false, true});
  } catch (...) {
    locks.Disconnect(kOpenWithoutItemLocks);
    throw;
  }
}

// ---- Locks.

namespace {

// Returns a string that identifies the lock and its holder. `item` contains the holder.
std::string MakeKey(const LoggedItemLock& lock) {
  std::string key(lock.item.begin(), lock.item.end());
  return key += static_cast<char>(lock.kind);
}

}  // namespace

bool HeldLocks::Contains(const LoggedItemLock& lock) const {
  bool isHeld = false;
  const auto find = [&](const CBLockRecord& record) {
    const auto held = records_.find(record.holder);
    isHeld = held != records_.end() && held->second.Contains(record.position);
  };
  return DecodeAs<CBLockRecord>(lock, find) ? isHeld : others_.contains(MakeKey(lock));
}

void HeldLocks::Add(const LoggedItemLock& lock) {
  const auto add = [&](const CBLockRecord& record) { records_[record.holder].Add(record.position); };
  if (!DecodeAs<CBLockRecord>(lock, add)) others_.insert(MakeKey(lock));
}

void HeldLocks::Remove(const LoggedItemLock& lock) {
  const auto remove = [&](const CBLockRecord& record) { records_[record.holder].Remove(record.position); };
  if (!DecodeAs<CBLockRecord>(lock, remove)) others_.erase(MakeKey(lock));
}

void CLockFile::AddLock(const LoggedItemLock& logged) {
  DecodeLock(logged, [&](const auto& lock) { Store(GetTransaction(), lock); });
}

void CLockFile::Release(uint16_t user, const LoggedItemLocks& logged) {
  logged.ForEach([this](const LoggedItemLock& lock) { held_.Remove(lock); });
  if (!Exists()) return;
  OpenLockFile open(*this);
  CTransaction& locks = GetTransaction();
  locks.StartSubtransaction();
  try {
    logged.ForEach([&](const LoggedItemLock& each) {
      DecodeLock(each, [&]<class Lock>(const Lock& lock) {
        Lock held;
        if (PhysicalRetrieve(locks, ItemKey<Lock>{lock}, &held) == EntryStatus::Live && held.holder == user)
          PhysicalRemove(locks, held);
      });
    });
    locks.Commit();
  } catch (...) {
    locks.Rollback();
    throw;
  }
}

}  // namespace storage
