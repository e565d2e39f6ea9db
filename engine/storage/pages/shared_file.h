// The file of an infobase, which other programs and other machines may be writing too.
//
// Where the locks of other machines can't be seen, one machine at a time may write (`EditingPlace`). `Write`
// makes sure of that before it begins, and again when it is done: a program that was stopped in between has
// overwritten what others saved meanwhile, and must not go on. All who change the file do it through this
// class.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "common/bytes.h"
#include "engine/storage/pages/editing_place.h"
#include "engine/storage/pages/open_type.h"
#include "engine/storage/pages/storage_file.h"

namespace storage {

class SharedFile : private CEZFile {
 public:
  // `areUsersThere` says whether the file still names the users of this program. It is asked when this
  // machine stood still for so long that others may have taken them for dead.
  explicit SharedFile(std::function<bool()> areUsersThere = {}) : areUsersThere_(std::move(areUsersThere)) {}
  ~SharedFile();

  // Before an infobase is opened or made. All who open another kind of file see each other's locks.
  void WatchOtherMachines(const std::string& path);
  EditingPlace* GetPlace() const { return place_.get(); }  // null: other machines are not watched
  // No other machine writes a file of this name until the new one is complete. Throws msg::kEditedElsewhere.
  void BeginMaking();
  void EndMaking();

  using CEZFile::Close;
  using CEZFile::GetPath;
  using CEZFile::IsWritable;
  using CEZFile::NeedNoLocks;
  using CEZFile::TryOpen;
  const platform::CFile& Get() const { return CEZFile::Get(); }  // its name, and whether it is still there
  int Delete(const std::function<bool()>& confirm = {}) { return CEZFile::Get().Delete(confirm); }
  int ChangeOpenType(uint32_t flags) { return CEZFile::Get().ChangeOpenType(flags); }
  int ChangeSharing(bool shared) { return CEZFile::Get().ChangeSharing(shared); }
  bool Follow() { return CEZFile::Get().Follow(); }
  // The connection to the folder broke: goes on with the file that has the name now. False when others have
  // taken the locks, and may have been at it.
  bool Reopen();
  bool IsReplaced();  // another file has the name, also if a network folder still serves the old one

  // ---- Content.
  void Read(uint64_t offset, std::span<uint8_t> bytes) { ReadAt(offset, bytes.data(), bytes.size()); }
  size_t ReadSome(uint64_t offset, std::span<uint8_t> bytes) {  // those that are there
    return CEZFile::ReadSome(offset, bytes.data(), bytes.size());
  }
  // In a network folder that hides locks: the next reads see what another machine has written by now.
  void ForgetOldContent();
  // Throws msg::kEditedElsewhere or kTakenOver when another machine writes.
  void Write(uint64_t offset, common::Bytes bytes);
  void SetSize(uint64_t size);  // grows with reserved space, or cuts
  // Puts what is whole in the place of something damaged, after `MayMend`. False: it can't be written.
  bool Mend(uint64_t offset, common::Bytes bytes);
  using CEZFile::Flush;
  bool TryFlush() { return CEZFile::Get().Flush() == 0; }
  using CEZFile::FlushDirectory;
  using CEZFile::GetSize;
  // For what others rely on although no save writes it: it would be lost with the connection to the folder.
  void FlushAcrossNetwork();

  // ---- Other machines. `hasUsersWithoutLock`: see `EditingPlace`.
  bool MayWrite();    // none of them writes
  void CheckPlace();  // throws as `Write` does
  // What is damaged in the file is damaged, and not just being written where the lock on it can't be seen.
  bool MayMend();
  bool IsWrittenElsewhere(bool hasUsersWithoutLock) {
    return place_ && place_->IsElsewhere(hasUsersWithoutLock);
  }
  void LeavePlace(bool isLastOfMachine) {
    if (place_) place_->Leave(isLastOfMachine);
  }
  bool HidesLocks() const { return place_ && place_->HidesLocks(); }  // in a network folder that does
  [[noreturn]] void ThrowEditedElsewhere(std::string editor = {});
  // If the last write came too late, `restore` gets a function that puts back what belongs there. It leaves
  // all else in the file alone.
  using PutBack = std::function<void(uint64_t offset, common::Bytes bytes)>;
  void TakeBackLateWrite(const std::function<void(const PutBack&)>& restore);

  // ---- Byte-range locks.
  using CEZFile::Holds;
  using CEZFile::IsLock;
  using CEZFile::TryLock;
  using CEZFile::TryLockShared;
  using CEZFile::TryUnlock;
  using CEZFile::Unlock;
  CAFileLock Lock(uint64_t offset, uint64_t length, CAFileLock::Kind kind = CAFileLock::kExclusive) {
    return CAFileLock(*this, offset, length, kind);
  }
  void TryLock(CAFileLock& lock, uint64_t offset, uint64_t length) { lock.TryTake(*this, offset, length); }
  bool IsOpenToOthers() const { return GetOpenFlags() & platform::kOpenShared; }
  bool IsOnlyWriter();  // no other program could write at this moment
  CEZFile& GetForItemLocks() { return *this; }

 private:
  std::function<bool()> areUsersThere_;
  std::unique_ptr<EditingPlace> place_;
  bool isBeingMade_ = false;
  struct Span {
    uint64_t begin = 0, end = 0;
    bool Contains(uint64_t offset) const { return offset >= begin && offset < end; }
  } lateWrite_;
};

}  // namespace storage
