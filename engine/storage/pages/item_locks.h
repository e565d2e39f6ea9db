// The locks with which users of one file keep each other off the items that they change, as the file sees
// them.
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

// A lock as the undo file of its holder lists it.
struct LoggedItemLock {
  uint16_t kind = 0;  // 16 to 23
  uint32_t number = 0;
  std::vector<uint8_t> item;
};

// Locks in the order in which they were taken. Changing a whole book takes millions.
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
  void Cut(size_t end);  // forgets those from there on
  LoggedItemLocks From(size_t start) const;

  template <class Take>
  void ForEach(Take&& take) const {
    LoggedItemLock lock;
    for (common::ByteReader in(bytes_); !in.AtEnd();) {
      lock.kind = in.U16();
      lock.number = in.U32();
      const common::Bytes item = in.Span(in.U16());
      lock.item.assign(item.begin(), item.end());
      take(std::as_const(lock));
    }
  }

 private:
  std::vector<uint8_t> bytes_;
};

// Belongs to the view of the file whose items are locked. The room that knows items fills it in.
class ItemLocks {
 public:
  virtual ~ItemLocks() = default;

  // All three run under the lock on the user table. `Create` makes the lock file for the first living user,
  // in place of one that was left over, and for one who was alone and lets others in. Nobody else ever does:
  // the others may have theirs elsewhere.
  virtual void Create(std::string_view userName, bool isFirstUser) = 0;
  virtual bool AreThere() const = 0;
  virtual void Delete() = 0;  // nobody is registered any more
  // The infobase was renamed or moved while it is open here. It goes on under its new name, and its lock file
  // with it.
  virtual void Follow() = 0;

  // Releases these locks of a user who is done, or dead. Tries for one time-out in all, then throws.
  virtual void Release(uint16_t user, const LoggedItemLocks& locks) = 0;
};

// Set once by the room that has them. Null: files have no item locks.
using MakeItemLocks = std::unique_ptr<ItemLocks> (*)(CPageFileView& view);
void SetItemLocks(MakeItemLocks make);

}  // namespace storage
