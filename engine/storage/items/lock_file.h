// Where the item locks of one infobase are kept while several programs may edit it: in a small page file
// beside it. Its file data hold the IDs of the infobase and the mark of its name in place of the masks (u64
// file ID, u64 replica ID, u16 mark at offset 712), and its own random number, which the infobase has too
// (u32 at offset 732). Everything else in it are lock items.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/storage/pages/item_locks.h"
#include "engine/storage/pages/page_file_transaction.h"
#include "engine/storage/sets/open_set.h"

namespace storage {

// Known without the lock file: what users of this program hold.
class HeldLocks {
 public:
  bool Contains(const LoggedItemLock& lock) const;
  void Add(const LoggedItemLock& lock);
  void Remove(const LoggedItemLock& lock);

 private:
  std::map<uint16_t, COpenSet> records_;  // by their holder
  std::set<std::string> others_;
};

class CLockFile final : public ItemLocks {
 public:
  explicit CLockFile(CPageFileView& view) : view_(view) {}
  static CLockFile* GetLockFile(CPageFileView& view) { return static_cast<CLockFile*>(view.GetItemLocks()); }

  // Between these two calls the caller alone, of all programs, reads and changes the locks. They may be
  // nested.
  void Open();
  void Close() noexcept;
  CTransaction& GetTransaction() { return *transaction_; }
  void AddLock(const LoggedItemLock& lock);
  bool Exists() const;

  HeldLocks& GetHeld() { return held_; }

  void Create(std::string_view userName, bool isFirstUser) override;
  bool HasLockFile() const override { return IsOwnLockFile(GetPath(), true); }
  void Delete() override;
  void FollowRename() override;
  void Release(uint16_t user, const LoggedItemLocks& locks) override;

 private:
  std::string GetPath() const { return view_.GetControlFilePaths().lock; }
  bool IsOwnLockFile(const std::string& path, bool isInUse = false) const;
  bool IsOwnLockFile(SharedFile& file, bool isInUse = false) const;
  void DeleteFile(const std::string& path);
  // Tries names until one is free, and notes it in the infobase.
  void ChooseFileName(const std::function<bool(const std::string&)>& tryName);
  bool TryCreate(const std::string& path, uint32_t number);
  void SetOwner(CPageFileView& locks, uint32_t number) const;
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
