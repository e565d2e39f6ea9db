// Item locks. A user who changes an item, such as a record or a field, locks it until the next save, so that
// nobody else changes it in the meantime. The layer above (`engine/storage/database_items`) keeps these locks
// in a separate lock file. The declarations below are all that the page layer needs to release the locks of
// users whose programs have crashed.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace storage {

class CPageFileView;

// An item lock as it is stored in the undo file of the user who holds it.
struct LoggedItemLock {
  uint16_t kind = 0;  // 16 to 23, see `BackupKind`
  uint32_t number = 0;
  std::vector<uint8_t> item;
};

// A list of locks in the order in which they were taken. It is stored compactly, because a user who changes
// an entire book holds millions of locks.
class LoggedItemLocks {
 public:
  LoggedItemLocks() = default;
  LoggedItemLocks(std::initializer_list<LoggedItemLock> locks) {
    for (const LoggedItemLock& lock : locks) Add(lock.kind, lock.number, lock.item);
  }

  bool Empty() const { return bytes_.empty(); }
  size_t GetEndOffset() const { return bytes_.size(); }  // position of the next lock that is added
  void Add(uint16_t kind, uint32_t number, common::Bytes item);
  void Append(const LoggedItemLocks& locks);
  void TruncateAt(size_t endOffset);  // removes all locks from this position on
  LoggedItemLocks GetLocksFrom(size_t startOffset) const;

  template <class Take>
  void ForEach(Take&& visit) const {
    LoggedItemLock lock;
    for (common::ByteReader in(bytes_); !in.AtEnd();) {
      lock.kind = in.ReadU16();
      lock.number = in.ReadU32();
      const common::Bytes item = in.ReadBytes(in.ReadU16());
      lock.item.assign(item.begin(), item.end());
      visit(std::as_const(lock));
    }
  }

 private:
  std::vector<uint8_t> bytes_;
};

// The lock file of one open infobase. `CLockFile` in the layer above implements this interface.
class ItemLocks {
 public:
  virtual ~ItemLocks() = default;

  // `Create`, `HasLockFile` and `Delete` are called while the user table is locked.
  //
  // `Create` is called for each new user. It creates a lock file only for the first active user, and replaces
  // any file that crashed programs have left behind. For later users, it creates nothing: a second file would
  // hide the locks in the first one, which may have a different name by now.
  //
  // A user with exclusive access needs no lock file. `Create` is called again when this user allows others to
  // edit, and then creates the file, unless it already exists.
  virtual void Create(std::string_view userName, bool isFirstUser) = 0;
  virtual bool HasLockFile() const = 0;
  virtual void Delete() = 0;  // called after the last user has left
  // Called after the infobase was renamed or moved. Uses the new name from now on, and renames the lock file
  // accordingly.
  virtual void FollowRename() = 0;

  // Releases these locks of a user who has saved, or whose program has crashed. Throws if other programs are
  // using the lock file for longer than `GetTimeoutMilliseconds`.
  virtual void Release(uint16_t user, const LoggedItemLocks& locks) = 0;
};

// Creates the `ItemLocks` object of an infobase. The layer above sets this function once. If it is null,
// there are no item locks.
using ItemLocksFactory = std::unique_ptr<ItemLocks> (*)(CPageFileView& view);
void SetItemLocksFactory(ItemLocksFactory factory);

}  // namespace storage
