#include "engine/storage/infobase_file/network_shared_file.h"

#include <array>
#include <atomic>
#include <chrono>
#include <thread>
#include <utility>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace storage {

using common::CException;

namespace {

// Time when this process last closed a file that was open for writing.
std::atomic<uint64_t> lastWritableClose = 0;

}  // namespace

NetworkSharedFile::~NetworkSharedFile() {
  EndCreating();
  Close();
}

void NetworkSharedFile::WatchOtherMachines(const std::string& path) {
  lease_ = std::make_unique<WriterLease>(path);
}

void NetworkSharedFile::BeginCreating() {
  if (!lease_) return;
  const int error = lease_->Acquire({}, false);
  if (error == platform::kSharingViolation) ThrowEditedElsewhere();
  if (error != 0)
    CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpenToWrite, {lease_->GetInfobase()});
  isBeingCreated_ = true;
}

void NetworkSharedFile::EndCreating() {
  if (std::exchange(isBeingCreated_, false)) lease_->Release(true);
}

// Opens the file. In folders that upload changed files later, this program must not save two versions within
// the same second, because some servers distinguish versions only by the second in which they were saved. The
// folder might continue with the older version, and the next save would then overwrite the newer one. Before
// opening a file for writing there, this function therefore waits until one second has passed since this
// process last closed a writable file.
int NetworkSharedFile::TryOpen(uint32_t flags, const std::string& name) {
  constexpr uint64_t kSecond = 1000;
  const uint64_t since = platform::GetMonotonicMilliseconds() - lastWritableClose;
  if (flags & platform::kOpenWrite && since < kSecond && IsUploadedByFolder())
    std::this_thread::sleep_for(std::chrono::milliseconds(kSecond - since));
  return CEZFile::TryOpen(flags, name);
}

void NetworkSharedFile::Close() {
  const bool wasWritable = IsWritable();
  CEZFile::Close();
  if (wasWritable) lastWritableClose = platform::GetMonotonicMilliseconds();
}

bool NetworkSharedFile::ReopenFile() {
  const bool hasLocks = CEZFile::Get().Reconnect() == 0;
  DropStaleCachedContent();
  return hasLocks;
}

bool NetworkSharedFile::IsReplaced(uint64_t offset) {
  std::array<uint8_t, kPageSize> ours, theirs;
  CEZFile file;
  if (file.TryOpen(platform::kOpenShared, GetPath()) != 0) return true;
  CEZFile::Get().DropCache();
  Read(offset, ours);
  file.Get().DropCache();
  file.ReadAt(offset, theirs.data(), theirs.size());
  CEZFile::Get().DropCache();
  return ours != theirs;
}

// ---- Content.

void NetworkSharedFile::DropStaleCachedContent() {
  if (AreLocksHidden()) CEZFile::Get().DropCache();
}

void NetworkSharedFile::Write(uint64_t offset, common::Bytes bytes) {
  CheckMayWrite();
  WriteAt(offset, bytes.data(), bytes.size());
  if (CanWriteNow()) return;
  lateWrite_ = {offset, offset + bytes.size()};
  CheckMayWrite();
}

void NetworkSharedFile::SetSize(uint64_t size) {
  CheckMayWrite();
  CEZFile::SetSize(size);
}

bool NetworkSharedFile::RepairBytes(uint64_t offset, common::Bytes bytes) {
  return IsWritable() && CEZFile::Get().WriteAt(offset, bytes.data(), bytes.size());
}

void NetworkSharedFile::FlushIfLocksHidden() {
  if (AreLocksHidden()) Flush();
}

// ---- Other machines.

bool NetworkSharedFile::CanWriteNow() {
  if (!lease_) return true;
  const bool canWrite = lease_->CanWriteNow();
  if (!canWrite || !lease_->MustCheckUserTable()) return canWrite;
  lease_->SetUserTableChecked(areUsersRegistered_());
  return lease_->CanWriteNow();
}

void NetworkSharedFile::CheckMayWrite() {
  if (CanWriteNow()) return;
  if (lease_->IsAcquired()) CException::Throw(TAV_FAILED, msg::kTakenOver, {GetPath()});
  ThrowEditedElsewhere();
}

bool NetworkSharedFile::CanRepairFile() {
  return CanWriteNow() && (!AreLocksHidden() || lease_->IsAcquired());
}

void NetworkSharedFile::ThrowEditedElsewhere(std::string editor) {
  if (const std::string name = lease_->GetHolderName(); !name.empty()) editor = name;
  CException::Throw(TAV_FAILED, msg::kEditedElsewhere,
                    {lease_->GetInfobase(), editor.empty() ? "?" : editor});
}

void NetworkSharedFile::UndoLateWrite(const std::function<void(const RestoreBytes&)>& restoreOldBytes) {
  const Span late = std::exchange(lateWrite_, {});
  if (late.end == 0) return;
  restoreOldBytes([&](uint64_t offset, common::Bytes bytes) {
    if (late.Contains(offset)) WriteAt(offset, bytes.data(), bytes.size());
  });
  Flush();
}

// ---- Byte-range locks.

bool NetworkSharedFile::IsOnlyWriter() {
  if (!IsOpenToOthers()) return true;
  if (ChangeSharing(false) != 0) return false;
  ChangeSharing(true);
  return true;
}

}  // namespace storage
