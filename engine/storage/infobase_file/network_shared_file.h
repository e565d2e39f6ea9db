// The file of an infobase. Other programs, including those on other machines, may write to it at the same
// time.
//
// In folders that hide the locks of other machines, only one machine at a time may write (`WriterLease`).
// `Write` therefore checks before and after writing whether this machine has permission. The second check is
// needed because the program may have been suspended in between. If another machine has saved in the
// meantime, this program has overwritten some of the new data and must stop immediately. These checks work
// only if everything that writes to the file uses this class.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/file_reading_and_locking.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/writer_lease.h"

namespace storage {

class NetworkSharedFile : private CEZFile {
 public:
  // `areUsersRegistered` reports whether the user table in the file still contains the users of this program.
  // It is called if this machine was suspended for so long that other machines may have considered its users
  // crashed and removed them.
  explicit NetworkSharedFile(std::function<bool()> areUsersRegistered = {})
      : areUsersRegistered_(std::move(areUsersRegistered)) {}
  ~NetworkSharedFile();

  // From now on, checks whether other machines are editing the infobase. This must be called before an
  // infobase is opened or created. It isn't needed for other types of files.
  void WatchOtherMachines(const std::string& path);
  WriterLease* GetLease() const { return lease_.get(); }  // null if `WatchOtherMachines` was not called
  // Between these two calls, no other machine can write to an infobase with this name or create one.
  // `BeginCreating` throws msg::kEditedElsewhere if another machine is already doing so.
  void BeginCreating();
  void EndCreating();

  int TryOpen(uint32_t flags, const std::string& name);
  void Close();
  using CEZFile::DisableLocks;
  using CEZFile::GetPath;
  using CEZFile::IsWritable;
  // Use this to check whether the file was moved, deleted or replaced.
  const platform::CFile& Get() const { return CEZFile::Get(); }
  int Delete(const std::function<bool()>& confirm = {}) { return CEZFile::Get().Delete(confirm); }
  int ChangeOpenType(uint32_t flags) { return CEZFile::Get().ChangeOpenType(flags); }
  int ChangeSharing(bool shared) { return CEZFile::Get().ChangeSharing(shared); }
  int CopyPermissionsFrom(const std::string& path, bool writersOnly) {
    return CEZFile::Get().CopyPermissionsFrom(path, writersOnly);
  }
  bool FollowRename() { return CEZFile::Get().FollowRename(); }
  // Opens the file again after the connection to its folder was lost, and takes the same locks again. If
  // another file has the name now, opens that file. Returns false if another program has taken one of the
  // locks, and may therefore have changed the file.
  bool ReopenFile();
  void TakeHandleFrom(CEZFile& other) { CEZFile::Get().MoveFrom(other.Get()); }
  // Reports whether a different file now has this name. Compares the page at `offset` in the open file with
  // the same page in the file at this path. It isn't sufficient to compare the identities of the files,
  // because a network folder may continue to show the old file with the same identity. Everything that is
  // then saved in the old file would be lost.
  bool IsReplaced(uint64_t offset = 0);

  // ---- Content.
  void Read(uint64_t offset, std::span<uint8_t> bytes) { ReadAt(offset, bytes.data(), bytes.size()); }
  // Like `Read`, but doesn't fail if the file ends earlier. Returns the number of bytes that were read.
  size_t ReadAvailable(uint64_t offset, std::span<uint8_t> bytes) {
    return CEZFile::ReadAvailable(offset, bytes.data(), bytes.size());
  }
  // Ensures that the next reads return what other machines have written, even if the file is in a network
  // folder that caches file content.
  void DropStaleCachedContent();
  // Throws msg::kEditedElsewhere or msg::kTakenOver if another machine is writing to the infobase.
  void Write(uint64_t offset, common::Bytes bytes);
  void SetSize(uint64_t size);  // reserves disk space if the file grows
  // Overwrites damaged bytes. May be called only if `CanRepairFile` returns true. Returns false if the bytes
  // can't be written.
  bool RepairBytes(uint64_t offset, common::Bytes bytes);
  using CEZFile::Flush;
  bool TryFlush() { return CEZFile::Get().Flush() == 0; }
  using CEZFile::FlushDirectory;
  using CEZFile::GetSize;
  // Flushes the file if it is in a network folder that would lose the last writes when the connection is
  // interrupted. Outside of saves, call this after writing data that other programs rely on, such as the
  // entry of a new user.
  void FlushIfLocksHidden();

  // ---- Other machines. The parameter `hasUsersWithoutLock` is described in `WriterLease`.
  bool CanWriteNow();    // whether no other machine is writing
  void CheckMayWrite();  // throws if another machine is writing, as `Write` does
  // Reports whether data with a wrong checksum is really damaged, so that it may be repaired. If the folder
  // hides the locks of other machines, one of them may be writing this data right now.
  bool CanRepairFile();
  bool IsWrittenByOtherMachine(bool hasUsersWithoutLock) {
    return lease_ && lease_->IsHeldByOtherMachine(hasUsersWithoutLock);
  }
  void ReleaseWriterLease(bool isLastOnMachine) {
    if (lease_) lease_->Release(isLastOnMachine);
  }
  // Whether the file is in a folder that hides the locks of other machines.
  bool AreLocksHidden() const { return lease_ && lease_->AreLocksHidden(); }
  // Whether the folder uploads changed files with a delay, and always uploads the entire file.
  bool IsUploadedByFolder() const {
    return AreLocksHidden() && platform::IsInSyncFolder(lease_->GetInfobase());
  }
  [[noreturn]] void ThrowEditedElsewhere(std::string editor = {});
  // Repairs the file if the last write of this program happened after another machine had started to write.
  //
  // Calls `restoreOldBytes`, and passes it a function that writes parts of the correct content to the file.
  // `restoreOldBytes` can call this function for every part that may have been overwritten. Parts that the
  // late write has not changed are ignored.
  using RestoreBytes = std::function<void(uint64_t offset, common::Bytes bytes)>;
  void UndoLateWrite(const std::function<void(const RestoreBytes&)>& restoreOldBytes);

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
  bool IsOnlyWriter();  // whether no other program has the file open for writing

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
