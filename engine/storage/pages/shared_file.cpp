/*
 * Every write passes through CheckPlace, which asks the editing place whether this machine may
 * write and throws if not; without WatchOtherMachines there is no place, and the check always
 * passes. A write that lost this right while under way leaves its range in lateWrite_, from which
 * TakeBackLateWrite later restores the bytes. Closing and opening are tied together by a time that
 * all files of the process share.
 */
#include "engine/storage/pages/shared_file.h"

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

std::atomic<uint64_t> lastSent = 0;  // when this process last closed a file that it could write

}  // namespace

// Close runs here explicitly because the base class would not set lastSent.
SharedFile::~SharedFile() {
  EndMaking();
  Close();
}

void SharedFile::WatchOtherMachines(const std::string& path) {
  place_ = std::make_unique<EditingPlace>(path);
}

void SharedFile::BeginMaking() {
  if (!place_) return;
  const int error = place_->Enter({}, false);
  if (error == platform::kSharingViolation) ThrowEditedElsewhere();
  if (error != 0)
    CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpenToWrite, {place_->GetInfobase()});
  isBeingMade_ = true;
}

// Clearing the flag first makes a second call harmless, so the destructor can call this at any
// time.
void SharedFile::EndMaking() {
  if (std::exchange(isBeingMade_, false)) place_->Leave(true);
}

// Some servers tell two versions apart by the second alone. Where files are sent later the folder would then
// go on with the older one, and the next save would bring that back.
int SharedFile::TryOpen(uint32_t flags, const std::string& name) {
  constexpr uint64_t kSecond = 1000;
  const uint64_t since = platform::Milliseconds() - lastSent;
  // If a writable file was closed at 5000 and this open comes at 5300, it sleeps for 700 ms.
  if (flags & platform::kOpenWrite && since < kSecond && IsSentLater())
    std::this_thread::sleep_for(std::chrono::milliseconds(kSecond - since));
  return CEZFile::TryOpen(flags, name);
}

void SharedFile::Close() {
  const bool maySend = IsWritable();
  CEZFile::Close();
  if (maySend) lastSent = platform::Milliseconds();
}

bool SharedFile::Reopen() {
  const bool hasLocks = CEZFile::Get().Reconnect() == 0;
  ForgetOldContent();
  return hasLocks;
}

bool SharedFile::IsReplaced(uint64_t offset) {
  std::array<uint8_t, kPageSize> ours, named;
  CEZFile file;
  if (file.TryOpen(platform::kOpenShared, GetPath()) != 0) return true;
  CEZFile::Get().ForgetCached();
  Read(offset, ours);
  file.Get().ForgetCached();
  file.ReadAt(offset, named.data(), named.size());
  CEZFile::Get().ForgetCached();
  return ours != named;
}

// ---- Content.

void SharedFile::ForgetOldContent() {
  if (HidesLocks()) CEZFile::Get().ForgetCached();
}

void SharedFile::Write(uint64_t offset, common::Bytes bytes) {
  CheckPlace();
  WriteAt(offset, bytes.data(), bytes.size());
  if (MayWrite()) return;
  // Stored before CheckPlace throws: 4096 bytes written at 8192 give 8192 to 12288, end excluded.
  lateWrite_ = {offset, offset + bytes.size()};
  CheckPlace();
}

void SharedFile::SetSize(uint64_t size) {
  CheckPlace();
  CEZFile::SetSize(size);
}

bool SharedFile::Mend(uint64_t offset, common::Bytes bytes) {
  return IsWritable() && CEZFile::Get().WriteAt(offset, bytes.data(), bytes.size());
}

void SharedFile::FlushAcrossNetwork() {
  if (HidesLocks()) Flush();
}

// ---- Other machines.

bool SharedFile::MayWrite() {
  if (!place_) return true;
  const bool may = place_->MayWrite();
  if (!may || !place_->IsInDoubt()) return may;
  // After a doubt the right to write depends on whether the file still names our users, so it is
  // asked again.
  place_->EndDoubt(areUsersThere_());
  return place_->MayWrite();
}

void SharedFile::CheckPlace() {
  if (MayWrite()) return;
  // Still inside but no longer allowed means that another machine took over in the meantime.
  if (place_->IsInside()) CException::Throw(TAV_FAILED, msg::kTakenOver, {GetPath()});
  ThrowEditedElsewhere();
}

bool SharedFile::MayMend() {
  return MayWrite() && (!HidesLocks() || place_->IsInside());
}

void SharedFile::ThrowEditedElsewhere(std::string editor) {
  if (const std::string name = place_->GetEditor(); !name.empty()) editor = name;
  CException::Throw(TAV_FAILED, msg::kEditedElsewhere,
                    {place_->GetInfobase(), editor.empty() ? "?" : editor});
}

void SharedFile::TakeBackLateWrite(const std::function<void(const PutBack&)>& restore) {
  const Span late = std::exchange(lateWrite_, {});
  if (late.end == 0) return;
  restore([&](uint64_t offset, common::Bytes bytes) {
    // Uses WriteAt, since Write would throw here. A piece is judged by its starting offset alone.
    if (late.Contains(offset)) WriteAt(offset, bytes.data(), bytes.size());
  });
  Flush();
}

// ---- Byte-range locks.

bool SharedFile::IsOnlyWriter() {
  if (!IsOpenToOthers()) return true;
  // Exclusive access is only tried out, and sharing is restored at once.
  if (ChangeSharing(false) != 0) return false;
  ChangeSharing(true);
  return true;
}

}  // namespace storage
