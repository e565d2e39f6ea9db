#include "engine/storage/infobase_file/writer_lease.h"

#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <map>

#include "engine/storage/infobase_file/symbolic_link_attack_protection.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/path.h"

namespace storage {
namespace {

using platform::CFile;

// Used in a lease file instead of the machine's name if it is not known which machine is editing. A lease
// file shows which machine may write. If a program is active on the machine that stores the infobase, that
// machine then takes over the lease file.
constexpr char kUnknownMachine[] = "?";
constexpr size_t kLeaseFileSize = 400;  // size of every lease file in bytes

std::string FullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

// The content of a lease file when this process last read it, and the time when this process first saw this
// content. The clock stops while this machine is suspended. This is intended: the owner of the lease file may
// have been suspended at the same time, and could not update the file.
struct Observation {
  std::string text;
  uint64_t since;
};
std::mutex observationsMutex;
std::map<std::string, Observation>& GetObservations() {
  static auto* observations = new std::map<std::string, Observation>;
  return *observations;
}

std::chrono::milliseconds Milliseconds(uint32_t milliseconds) {
  return std::chrono::milliseconds(milliseconds);
}

}  // namespace

WriterLease::Times WriterLease::times;

WriterLease::WriterLease(const std::string& infobase)
    : lockScope_(platform::GetFileLockVisibility(infobase)) {
  SetInfobase(infobase);
}

WriterLease::~WriterLease() {
  if (heartbeat_ && heartbeat_->process != getpid()) static_cast<void>(heartbeat_.release());
}

void WriterLease::SetInfobase(const std::string& path) {
  const std::lock_guard lock(mutex_);
  infobase_ = FullPath(path);
  path_ = platform::GetDir(infobase_) + "/." + platform::GetFileName(infobase_) + ".editor";
}

bool WriterLease::HasHardLinks() const {
  std::error_code error;
  const uintmax_t names = std::filesystem::hard_link_count(infobase_, error);
  return !error && names > 1;
}

// ---- The lease file.

// Reads the lease file. If there is none, `leaseFile` stays empty. Returns 0, or an error if the lease file
// can't be read. The file is opened again each time, because only then do network folders return its current
// content.
int WriterLease::ReadLeaseFile(std::optional<LeaseFile>& leaseFile) {
  leaseFile.reset();
  struct stat found {};
  if (lstat(path_.c_str(), &found) != 0 && errno == ENOENT) return 0;
  // A lease file contains kLeaseFileSize bytes, or none while it is being created. If something else has this
  // name, it is ignored on machines that can see all locks. On other machines, it is an error, because they
  // can't create their lease file.
  const bool couldBeLeaseFile =
      S_ISREG(found.st_mode) && (found.st_size == 0 || found.st_size == off_t{kLeaseFileSize});
  if (lockScope_.coversAllUsers && found.st_mode != 0 && !couldBeLeaseFile) return 0;
  if (IsSymbolicLink(path_)) return platform::kAccessDenied;
  CFile file;
  if (const int error = file.TryOpen(platform::kOpenShared | platform::kOpenNoLink, path_))
    return error == platform::kFileNotFound ? 0 : error;
  std::array<char, kLeaseFileSize> text;
  const size_t size = file.ReadAt(0, text.data(), text.size());
  if (size == 0 && file.SystemError() != 0) return file.SystemError();
  leaseFile.emplace().text.assign(text.data(), size);
  const std::string scopeName = leaseFile->text.substr(0, leaseFile->text.find('\n'));
  leaseFile->isOurs = scopeName == lockScope_.name;
  leaseFile->hasUnknownMachine = scopeName == kUnknownMachine;
  return 0;
}

// Writes the content of the lease file. `oldLease` is the existing lease file, if there is one.
int WriterLease::Write(const std::string& machineName, const std::optional<LeaseFile>& oldLease) {
  std::string text = machineName + '\n' + std::to_string(platform::GetMonotonicMicroseconds()) + '\n' +
                     (machineName == kUnknownMachine ? "" : user_) + '\n';
  text.resize(kLeaseFileSize, ' ');  // so that nothing remains of a longer user name

  // Other users who may write to the folder could replace the file with a symbolic link at any time.
  uint32_t flags = platform::kOpenWrite | platform::kOpenShared | platform::kOpenNoLink;
  const bool isNew = !oldLease;
  if (isNew) flags |= platform::kOpenCreateNew;
  CFile file;
  if (const int error = file.TryOpen(flags, path_)) {
    // In some folders, only the user who created a file may change it. If this user's machine has crashed,
    // the file must be deleted and created again.
    const bool isOwnedByOtherUser = error == platform::kAccessDenied && oldLease && !oldLease->isOurs;
    return isOwnedByOtherUser && (unlink(path_.c_str()) == 0 || errno == ENOENT) ? Write(machineName, {})
                                                                                 : error;
  }
  if (isNew) file.CopyPermissionsFrom(infobase_);  // so that other users can take over the lease file
  if (file.WriteAt(0, text.data(), text.size()) && file.Flush() == 0) return 0;
  file.Close();  // some folders don't allow deleting open files
  // An empty lease file would be mistaken for that of another machine.
  if (isNew) unlink(path_.c_str());
  return file.SystemError();
}

bool WriterLease::IsExpired(const LeaseFile& leaseFile) const {
  const std::lock_guard lock(observationsMutex);
  Observation& observed = GetObservations()[path_];
  const uint64_t now = platform::GetMonotonicMilliseconds();
  if (observed.text != leaseFile.text || observed.since == 0) observed = {leaseFile.text, now};
  return now - observed.since > times.expirationTime;
}

bool WriterLease::IsHeldByOtherMachine(bool hasUsersWithoutLock) {
  const std::lock_guard lock(mutex_);
  std::optional<LeaseFile> leaseFile;
  return acquireCount_ != 0 ? isLost_ : IsOwnedByOtherMachine(leaseFile, hasUsersWithoutLock);
}

// Reports whether another machine may be writing. If not, `leaseFile` contains the lease file that this
// machine may overwrite, if there is one.
bool WriterLease::IsOwnedByOtherMachine(std::optional<LeaseFile>& leaseFile, bool hasUsersWithoutLock) {
  if (ReadLeaseFile(leaseFile) != 0) return true;
  if (!leaseFile) {
    if (lockScope_.coversAllUsers || !hasUsersWithoutLock) return false;
    Write(kUnknownMachine, {});
    if (ReadLeaseFile(leaseFile) != 0 || !leaseFile) return true;
  }
  if (leaseFile->isOurs ||
      (leaseFile->hasUnknownMachine && (lockScope_.coversAllUsers || !hasUsersWithoutLock)))
    return false;
  return !IsExpired(*leaseFile);
}

std::string WriterLease::GetHolderName() {
  const std::lock_guard lock(mutex_);
  std::optional<LeaseFile> leaseFile;
  if (ReadLeaseFile(leaseFile) != 0 || !leaseFile) return {};
  std::string name = leaseFile->text.substr(0, leaseFile->text.rfind('\n'));
  return name.substr(name.rfind('\n') + 1);
}

// ---- The right to write.

// Creates a lease file, or takes over one that is no longer updated. If two machines do this at the same
// time, the file belongs to the one that wrote to it last. `IsStillOwned` waits until both machines can see
// the result.
int WriterLease::AcquireLeaseFile(bool hasUsersWithoutLock) {
  // Read the lease file only once before writing it. If another machine creates one after that, it must not
  // be overwritten.
  std::optional<LeaseFile> leaseFile;
  if (IsOwnedByOtherMachine(leaseFile, hasUsersWithoutLock)) return platform::kSharingViolation;
  hasLeaseFile_ = leaseFile || !lockScope_.coversAllUsers;
  if (!hasLeaseFile_) return 0;
  if (const int error = Write(lockScope_.name, leaseFile)) {
    // If another machine was faster and has created the lease file, some folders return a general error
    // instead of kFileExists.
    std::optional<LeaseFile> now;
    const bool wasTooLate = error == platform::kFileExists ||
                            (ReadLeaseFile(now) == 0 && now.has_value() != leaseFile.has_value());
    return wasTooLate ? static_cast<int>(platform::kSharingViolation) : error;
  }
  if (!leaseFile) std::this_thread::sleep_for(Milliseconds(times.registrationTime));
  return !leaseFile || leaseFile->isOurs || IsStillOwned() ? 0
                                                           : static_cast<int>(platform::kSharingViolation);
}

bool WriterLease::IsStillOwned() {
  std::this_thread::sleep_for(Milliseconds(times.settlingTime));
  std::optional<LeaseFile> leaseFile;
  return ReadLeaseFile(leaseFile) == 0 && leaseFile && leaseFile->isOurs;
}

int WriterLease::Acquire(const std::string& user, bool hasUsersWithoutLock) {
  const std::lock_guard lock(mutex_);
  if (acquireCount_ != 0 && isLost_) return platform::kSharingViolation;
  if (!user.empty()) user_ = user;
  if (acquireCount_ == 0) {
    const uint64_t now = platform::GetUptimeMilliseconds();
    if (const int error = AcquireLeaseFile(hasUsersWithoutLock)) return error;
    lastHeartbeat_ = now;
    isLost_ = isContested_ = mustCheckUsers_ = false;
    RunHeartbeat();
  }
  ++acquireCount_;
  return 0;
}

void WriterLease::Release(bool isLastOnMachine) {
  const std::lock_guard lock(mutex_);
  if (acquireCount_ == 0 || --acquireCount_ != 0 || !hasLeaseFile_) return;
  hasLeaseFile_ = false;
  std::optional<LeaseFile> leaseFile;
  if (isLastOnMachine && !isLost_ && ReadLeaseFile(leaseFile) == 0 && leaseFile && leaseFile->isOurs)
    unlink(path_.c_str());
}

bool WriterLease::HasLeaseFile() {
  const std::lock_guard lock(mutex_);
  return hasLeaseFile_;
}

bool WriterLease::HasOtherMachineLease() {
  const std::lock_guard lock(mutex_);
  std::optional<LeaseFile> leaseFile;
  return lockScope_.coversAllUsers && (ReadLeaseFile(leaseFile) != 0 ||
                                       (leaseFile && !leaseFile->isOurs && !leaseFile->hasUnknownMachine));
}

bool WriterLease::IsAcquired() {
  const std::lock_guard lock(mutex_);
  return acquireCount_ != 0;
}

bool WriterLease::CanWriteNow() {
  if (!IsAcquired()) return !IsHeldByOtherMachine(false);
  const std::lock_guard lock(mutex_);
  RunHeartbeat();
  const auto isKept = [this] {
    return !isLost_ && platform::GetUptimeMilliseconds() - lastHeartbeat_ < times.expirationTime / 2;
  };
  if (!isKept() && !isLost_) UpdateHeartbeat();
  return isKept();
}

bool WriterLease::MustCheckUserTable() {
  const std::lock_guard lock(mutex_);
  return mustCheckUsers_;
}

void WriterLease::SetUserTableChecked(bool areUsersRegistered) {
  const std::lock_guard lock(mutex_);
  mustCheckUsers_ = false;
  isLost_ |= !areUsersRegistered;
}

void WriterLease::UpdateHeartbeat() {
  const uint64_t now = platform::GetUptimeMilliseconds();
  const bool wasSuspended = now - lastHeartbeat_ > times.expirationTime / 2;
  std::optional<LeaseFile> leaseFile;
  // If the folder can't be reached, this may only be for a moment. Some network folders are unmounted when
  // the connection is lost, such as those of sshfs. The infobase is then missing, too.
  if (ReadLeaseFile(leaseFile) != 0 || (!leaseFile && access(infobase_.c_str(), F_OK) != 0)) return;
  // A machine that is still creating a lease file, or has crashed while doing so, doesn't write to the
  // infobase.
  const bool hasNoOwner = leaseFile && (leaseFile->hasUnknownMachine || leaseFile->text.empty());
  if (leaseFile ? !leaseFile->isOurs && !(hasNoOwner && lockScope_.coversAllUsers) : hasLeaseFile_) {
    // On the machine that stores the infobase, it isn't sufficient to find the lease file of another machine
    // once. The other machine may have created the file before it could see the user on this machine. In this
    // case, the other machine soon deletes its lease file again.
    isLost_ = !lockScope_.coversAllUsers || hasLeaseFile_ || wasSuspended || isContested_;
    isContested_ = true;
    return;
  }
  isContested_ = false;
  if (leaseFile) {
    if (Write(lockScope_.name, leaseFile) != 0) return;
    hasLeaseFile_ = true;
    if (wasSuspended && !IsStillOwned()) {  // another machine has taken over at the same moment
      isLost_ = true;
      return;
    }
  }
  mustCheckUsers_ |= wasSuspended && !leaseFile;
  lastHeartbeat_ = now;
}

void WriterLease::RunHeartbeat() {
  if (heartbeat_ && heartbeat_->process == getpid()) return;
  static_cast<void>(heartbeat_.release());
  heartbeat_ = std::make_unique<HeartbeatThread>(getpid());
  heartbeat_->thread = std::jthread([this, &wake = heartbeat_->wake](const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    while (!wake.wait_for(lock, stop, Milliseconds(times.heartbeatInterval),
                          [&stop] { return stop.stop_requested(); })) {
      if (acquireCount_ != 0 && !isLost_) UpdateHeartbeat();
    }
  });
}

}  // namespace storage
