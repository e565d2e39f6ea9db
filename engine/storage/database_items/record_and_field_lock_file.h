// While several programs can edit an infobase, its lock file contains the locks on its items. The lock file
// is a small page file in the same folder. Its entries are described in record_and_field_lock_entries.h.
//
// The header shows which infobase the lock file belongs to. An infobase has the same header format, but
// contains the name pattern (mask) of its lock file instead of the first three of these values:
//   712  u64  file ID of the infobase
//   720  u64  replica ID of the infobase
//   728  u16  hash of the infobase's file name
//   732  u32  number of the lock file: a random number that is also stored in the infobase
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/record_and_field_locks.h"
#include "engine/storage/record_sets/open_set.h"

namespace storage {

// The locks held by the users in this program. They are kept in memory, so that the lock file doesn't have to
// be read for them.
class HeldLocks {
 public:
  bool Contains(const LoggedItemLock& lock) const;
  void Add(const LoggedItemLock& lock);
  void Remove(const LoggedItemLock& lock);

 private:
  std::map<uint16_t, COpenSet> records_;  // the locked records of each user
  std::set<std::string> others_;
};

class CLockFile final : public ItemLocks {
 public:
  explicit CLockFile(CPageFileView& view) : view_(view) {}
  static CLockFile* GetLockFile(CPageFileView& view) { return static_cast<CLockFile*>(view.GetItemLocks()); }

  // Between `Open` and `Close`, all other programs have to wait before they can read or change the locks.
  // Calls can be nested.
  void Open();
  void Close() noexcept;
  CTransaction& GetTransaction() { return *transaction_; }
  void AddLock(const LoggedItemLock& lock);
  bool Exists() const;

  HeldLocks& GetHeldLocks() { return held_; }

  void Create(std::string_view userName, bool isFirstUser) override;
  bool HasLockFile() const override { return IsOwnLockFile(GetPath(), true); }
  void Delete() override;
  void FollowRename() override;
  void Release(uint16_t user, const LoggedItemLocks& locks) override;

 private:
  std::string GetPath() const { return view_.GetControlFilePaths().lock; }
  bool IsOwnLockFile(const std::string& path, bool isInUse = false) const;
  bool IsOwnLockFile(NetworkSharedFile& file, bool isInUse = false) const;
  void DeleteLockFile(const std::string& path);
  // Calls `tryName` with different names until it returns true, and stores this name in the infobase.
  void ChooseFileName(const std::function<bool(const std::string&)>& tryName);
  bool TryCreateFile(const std::string& path, uint32_t lockNumber);
  void SetOwnerInfobase(CPageFileView& lockFile, uint32_t lockNumber) const;
  void AcquireAccess();
  void ReleaseAccess() noexcept;
  void Connect();

  CPageFileView& view_;
  std::string userName_;
  HeldLocks held_;
  std::unique_ptr<CPageFileTransaction> transaction_;
  size_t openCount_ = 0;
};

class OpenLockFile {
 public:
  explicit OpenLockFile(CLockFile& file) : file_(file) { file_.Open(); }
  ~OpenLockFile() { file_.Close(); }
  OpenLockFile(const OpenLockFile&) = delete;
  OpenLockFile& operator=(const OpenLockFile&) = delete;

 private:
  CLockFile& file_;
};

}  // namespace storage
