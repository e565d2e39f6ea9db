// The file of an infobase, which other programs may be writing at the same time, and other machines too.
//
// Where a folder hides the locks of other machines, only one machine at a time may write (`EditingPlace`).
// `Write` asks whether this one may, before it writes and again afterwards: a program that stood still in
// between has overwritten what another machine has saved meanwhile, and must stop there. So nothing is
// written to the file but through this class.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "common/bytes.h"
#include "engine/storage/pages/open_type.h"
#include "engine/storage/pages/storage_file.h"
#include "engine/storage/pages/writer_lease.h"

namespace storage {

class SharedFile : private CEZFile {
 public:
  // `areUsersThere` says whether the file still names the users of this program. It is called after this
  // machine has slept for so long that others may have taken them for dead and removed them.
  explicit SharedFile(std::function<bool()> areUsersRegistered = {})
      : areUsersRegistered_(std::move(areUsersRegistered)) {}
  ~SharedFile();

  // Called before an infobase is opened or made. Other files are not watched.
  void WatchOtherMachines(const std::string& path);
  WriterLease* GetLease() const { return lease_.get(); }  // null: other machines are not watched
  // Between these two calls no other machine writes or makes an infobase of this name. Throws
  // msg::kEditedElsewhere when one does already.
  void BeginCreating();
  void EndCreating();

  int TryOpen(uint32_t flags, const std::string& name);
  void Close();
  using CEZFile::DisableLocks;
  using CEZFile::GetPath;
  using CEZFile::IsWritable;
  const platform::CFile& Get() const { return CEZFile::Get(); }  // its name, and whether it is still there
  int Delete(const std::function<bool()>& confirm = {}) { return CEZFile::Get().Delete(confirm); }
  int ChangeOpenType(uint32_t flags) { return CEZFile::Get().ChangeOpenType(flags); }
  int ChangeSharing(bool shared) { return CEZFile::Get().ChangeSharing(shared); }
  int CopyPermissionsFrom(const std::string& path, bool writersOnly) {
    return CEZFile::Get().CopyPermissionsFrom(path, writersOnly);
  }
  bool FollowRename() { return CEZFile::Get().FollowRename(); }
  // After the connection to the folder broke: opens the file that has the name now, and takes the same locks
  // again. False when another program has taken one of them, and may have changed the file.
  bool Reopen();
  void MoveFrom(CEZFile& other) { CEZFile::Get().TakeOverFrom(other.Get()); }
  // Whether another file has the name by now. Compares the page at `offset`, since a network folder may go on
  // to serve the old file under the same identity, and a save into that would be lost.
  bool IsReplaced(uint64_t offset = 0);

  // ---- Content.
  void Read(uint64_t offset, std::span<uint8_t> bytes) { ReadAt(offset, bytes.data(), bytes.size()); }
  size_t ReadAvailable(uint64_t offset, std::span<uint8_t> bytes) {  // those that are there
    return CEZFile::ReadAvailable(offset, bytes.data(), bytes.size());
  }
  // The next reads see what other machines have written by now, also in a network folder that caches content.
  void DropStaleContent();
  // Throws msg::kEditedElsewhere or kTakenOver when another machine writes.
  void Write(uint64_t offset, common::Bytes bytes);
  void SetSize(uint64_t size);  // grows with reserved space, or cuts
  // Writes whole bytes over damaged ones, once `MayMend` has allowed that. False when they can't be written.
  bool RepairBytes(uint64_t offset, common::Bytes bytes);
  using CEZFile::Flush;
  bool TryFlush() { return CEZFile::Get().Flush() == 0; }
  using CEZFile::FlushDirectory;
  using CEZFile::GetSize;
  // Flushes where a broken connection would lose the last writes. For what others rely on outside of saves,
  // such as the entry of a new user.
  void FlushIfLocksHidden();

  // ---- Other machines. `hasUsersWithoutLock`: see `EditingPlace`.
  bool CanWriteNow();    // no other machine writes
  void CheckMayWrite();  // throws as `Write` does when one does
  // Whether bytes that fail their check are damaged. Where the locks of other machines can't be seen, one of
  // them may just be writing them.
  bool CanRepair();
  bool IsWrittenByOtherMachine(bool hasUsersWithoutLock) {
    return lease_ && lease_->IsHeldByOtherMachine(hasUsersWithoutLock);
  }
  void ReleaseLease(bool isLastOnMachine) {
    if (lease_) lease_->Release(isLastOnMachine);
  }
  bool HidesLocks() const { return lease_ && lease_->HidesLocks(); }  // in a network folder that does
  bool IsUploadedLater() const { return HidesLocks() && platform::IsInSyncFolder(lease_->GetInfobase()); }
  [[noreturn]] void ThrowEditedElsewhere(std::string editor = {});
  // If the last write came too late, after another machine had begun to write, this calls `restore` with a
  // function that writes the bytes that belong there. It skips all bytes that the late write has not touched.
  using RestoreBytes = std::function<void(uint64_t offset, common::Bytes bytes)>;
  void UndoLateWrite(const std::function<void(const RestoreBytes&)>& restore);

  // ---- Byte-range locks.
  using CEZFile::HoldsLock;
  using CEZFile::IsLock;
  using CEZFile::TryLock;
  using CEZFile::TryLockShared;
  using CEZFile::TryUnlock;
  using CEZFile::Unlock;
  CAFileLock Lock(uint64_t offset, uint64_t length, CAFileLock::Kind kind = CAFileLock::kExclusive) {
    return CAFileLock(*this, offset, length, kind);
  }
  void TryLock(CAFileLock& lock, uint64_t offset, uint64_t length) { lock.TryAcquire(*this, offset, length); }
  bool IsOpenToOthers() const { return GetOpenFlags() & platform::kOpenShared; }
  bool IsOnlyWriter();  // no other program has the file open to write

 private:
  std::function<bool()> areUsersRegistered_;
  std::unique_ptr<WriterLease> lease_;
  bool isBeingCreated_ = false;
  struct Span {
    uint64_t begin = 0, end = 0;
    bool Contains(uint64_t offset) const { return offset >= begin && offset < end; }
  } lateWrite_;
};

}  // namespace storage
