// Where the item locks of one infobase are kept while several programs may edit it: in a small page file
// beside it. Its file data hold the IDs of the infobase and the mark of its name in place of the masks (u64
// file ID, u64 replica ID, u16 mark at offset 712); everything else in it are lock items.
#pragma once

#include <memory>
#include <string>
#include <unordered_set>

#include "engine/storage/pages/item_locks.h"
#include "engine/storage/pages/page_file_transaction.h"

namespace storage {

class CLockFile final : public ItemLocks {
 public:
  explicit CLockFile(CPageFileView& view) : view_(view) {}
  static CLockFile* Of(CPageFileView& view) { return static_cast<CLockFile*>(view.GetItemLocks()); }

  // Between these two calls the caller alone, of all programs, reads and changes the locks. They may be
  // nested.
  void Open();
  void Close() noexcept;
  CTransaction& GetTransaction() { return *transaction_; }
  void Take(const LoggedItemLock& lock);
  bool Exists() const;

  // What users of this program hold is known without the file.
  bool IsHeld(const LoggedItemLock& lock) const { return held_.contains(KeyOf(lock)); }
  void NoteHeld(const LoggedItemLock& lock) { held_.insert(KeyOf(lock)); }
  void ForgetHeld(const LoggedItemLock& lock) { held_.erase(KeyOf(lock)); }

  void Create(std::string_view userName, bool isFirstUser) override;
  void Delete() override;
  void Release(uint16_t user, const std::vector<LoggedItemLock>& locks) override;

 private:
  static std::string KeyOf(const LoggedItemLock& lock);
  std::string GetPath() const { return view_.GetControlFilePaths().lock; }
  bool IsOwn(const std::string& path) const;
  void DeleteFile(const std::string& path);
  bool TryCreate(const std::string& path);
  void TakeTurn();
  void EndTurn() noexcept;
  void Connect();

  CPageFileView& view_;
  std::string userName_;
  std::unordered_set<std::string> held_;
  std::unique_ptr<CPageFileTransaction> transaction_;
  size_t opened_ = 0;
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
