// Item locks: a user who changes a record, a field or another item locks it, so that nobody else changes it
// before his save. The room above (`items/`) keeps them in a lock file beside the infobase. Here is what the
// infobase must know of them, to release those of users who have died.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/bytes.h"

namespace storage {

class CPageFileView;

// A lock as it stands in the undo file of its holder.
struct LoggedItemLock {
  uint16_t kind = 0;  // 16 to 23
  uint32_t number = 0;
  std::vector<uint8_t> item;
};

// Locks in the order in which they were taken, packed: whoever changes a whole book holds millions of them.
class LoggedItemLocks {
 public:
  LoggedItemLocks() = default;
  LoggedItemLocks(std::initializer_list<LoggedItemLock> locks) {
    for (const LoggedItemLock& lock : locks) Add(lock.kind, lock.number, lock.item);
  }

  bool Empty() const { return bytes_.empty(); }
  size_t GetEnd() const { return bytes_.size(); }  // where the next one will begin
  void Add(uint16_t kind, uint32_t number, common::Bytes item);
  void Append(const LoggedItemLocks& locks);
  void Truncate(size_t end);  // forgets those from there on
  LoggedItemLocks GetLocksFrom(size_t start) const;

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

// The lock file of one open infobase. Implemented by the room that knows items.
class ItemLocks {
 public:
  virtual ~ItemLocks() = default;

  // `Create`, `AreThere` and `Delete` are called under the lock on the user table. `Create` makes the lock
  // file for the first living user, in the place of one that dead users have left, and for a sole writer who
  // lets others in. For any later user it makes none: a second file would hide the locks in the first one,
  // which may have another name by now.
  virtual void Create(std::string_view userName, bool isFirstUser) = 0;
  virtual bool HasLockFile() const = 0;
  virtual void Delete() = 0;  // after the last user has left
  // After the infobase was renamed or moved: goes on under its new name, and renames the lock file with it.
  virtual void FollowRename() = 0;

  // Releases these locks of a user who has saved, or has died. Waits for the lock file for one time-out in
  // all, then throws.
  virtual void Release(uint16_t user, const LoggedItemLocks& locks) = 0;
};

// Set once by the room that has them. Null: files have no item locks.
using ItemLocksFactory = std::unique_ptr<ItemLocks> (*)(CPageFileView& view);
void SetItemLocksFactory(ItemLocksFactory factory);

}  // namespace storage
