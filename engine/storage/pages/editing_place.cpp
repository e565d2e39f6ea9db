#include "engine/storage/pages/editing_place.h"

#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <map>

#include "engine/storage/pages/links.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/path.h"

namespace storage {
namespace {

using platform::CFile;

constexpr char kNobody[] = "?";  // in the place of a machine: whoever is alive there makes the sign his own
constexpr size_t kSize = 400;    // of every sign

std::string FullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

// The signs of other machines as this process last saw them, and since when. The clock stands while this
// machine sleeps: other machines may have slept with it, and their signs stood still for no other reason.
struct Seen {
  std::string text;
  uint64_t since;
};
std::mutex seenMutex;
std::map<std::string, Seen>& SeenSigns() {
  static auto* signs = new std::map<std::string, Seen>;
  return *signs;
}

std::chrono::milliseconds Time(uint32_t milliseconds) {
  return std::chrono::milliseconds(milliseconds);
}

}  // namespace

EditingPlace::Times EditingPlace::times;

EditingPlace::EditingPlace(const std::string& infobase) : reach_(platform::GetLockReach(infobase)) {
  SetInfobase(infobase);
}

EditingPlace::~EditingPlace() {
  if (pulse_ && pulse_->process != getpid()) static_cast<void>(pulse_.release());
}

void EditingPlace::SetInfobase(const std::string& path) {
  const std::lock_guard lock(mutex_);
  infobase_ = FullPath(path);
  path_ = platform::GetDir(infobase_) + "/." + platform::GetFileName(infobase_) + ".editor";
}

bool EditingPlace::HasSeveralNames() const {
  std::error_code error;
  const uintmax_t names = std::filesystem::hard_link_count(infobase_, error);
  return !error && names > 1;
}

// ---- The sign.

// Reads the sign into `sign`, which stays empty when there is none. Returns 0, or the error for which nobody
// knows. The file is opened anew each time: network folders then ask for its present content.
int EditingPlace::Look(std::optional<Sign>& sign) {
  sign.reset();
  struct stat found {};
  if (lstat(path_.c_str(), &found) != 0 && errno == ENOENT) return 0;
  // A sign has kSize bytes, or none while it is being made. Something else of that name is no reason not to
  // edit where all locks can be seen. Where they can't, it is: the sign could not be made.
  const bool couldBeSign = S_ISREG(found.st_mode) && (found.st_size == 0 || found.st_size == off_t{kSize});
  if (reach_.isWhole && found.st_mode != 0 && !couldBeSign) return 0;
  if (IsLink(path_)) return platform::kAccessDenied;
  CFile file;
  if (const int error = file.TryOpen(platform::kOpenShared | platform::kOpenNoLink, path_))
    return error == platform::kFileNotFound ? 0 : error;
  std::array<char, kSize> text;
  const size_t size = file.ReadAt(0, text.data(), text.size());
  if (size == 0 && file.SystemError() != 0) return file.SystemError();
  sign.emplace().text.assign(text.data(), size);
  const std::string reach = sign->text.substr(0, sign->text.find('\n'));
  sign->isOurs = reach == reach_.name;
  sign->isQuestion = reach == kNobody;
  return 0;
}

// `old`: the sign that is written over, if there is one.
int EditingPlace::Write(const std::string& reach, const std::optional<Sign>& old) {
  std::string text =
      reach + '\n' + std::to_string(platform::Microseconds()) + '\n' + (reach == kNobody ? "" : user_) + '\n';
  text.resize(kSize, ' ');  // covers a longer name of the user before

  // Somebody else who may write in the folder could replace the file with a link at any time.
  uint32_t flags = platform::kOpenWrite | platform::kOpenShared | platform::kOpenNoLink;
  const bool isNew = !old;
  if (isNew) flags |= platform::kOpenCreateNew;
  CFile file;
  if (const int error = file.TryOpen(flags, path_)) {
    // Some folders give a file to one user, whom nobody can ask when he is dead.
    const bool isLocked = error == platform::kAccessDenied && old && !old->isOurs;
    return isLocked && (unlink(path_.c_str()) == 0 || errno == ENOENT) ? Write(reach, {}) : error;
  }
  if (isNew) file.TakePermissionsOf(infobase_);  // so that other editors can take the sign over
  if (file.WriteAt(0, text.data(), text.size()) && file.Flush() == 0) return 0;
  file.Close();                      // some folders delete no open file
  if (isNew) unlink(path_.c_str());  // an empty one would be taken for another machine's
  return file.SystemError();
}

bool EditingPlace::StandsStill(const Sign& sign) const {
  const std::lock_guard lock(seenMutex);
  Seen& seen = SeenSigns()[path_];
  const uint64_t now = platform::Milliseconds();
  if (seen.text != sign.text || seen.since == 0) seen = {sign.text, now};
  return now - seen.since > times.death;
}

bool EditingPlace::IsElsewhere(bool hasUsersWithoutLock) {
  const std::lock_guard lock(mutex_);
  std::optional<Sign> sign;
  return inside_ != 0 ? isLost_ : IsOfOthers(sign, hasUsersWithoutLock);
}

// Whether another machine may be writing. If not, `sign` is the one that this machine may write over.
bool EditingPlace::IsOfOthers(std::optional<Sign>& sign, bool hasUsersWithoutLock) {
  if (Look(sign) != 0) return true;
  if (!sign) {
    if (reach_.isWhole || !hasUsersWithoutLock) return false;
    Write(kNobody, {});
    if (Look(sign) != 0 || !sign) return true;
  }
  if (sign->isOurs || (sign->isQuestion && (reach_.isWhole || !hasUsersWithoutLock))) return false;
  return !StandsStill(*sign);
}

std::string EditingPlace::GetEditor() {
  const std::lock_guard lock(mutex_);
  std::optional<Sign> sign;
  if (Look(sign) != 0 || !sign) return {};
  std::string name = sign->text.substr(0, sign->text.rfind('\n'));
  return name.substr(name.rfind('\n') + 1);
}

// ---- The right to write.

// Makes a sign, or takes over one that stands still. When two machines do so at the same time, the sign
// belongs to the one that wrote it last; `IsStillOurs` waits until both can see that.
int EditingPlace::TakeSign(bool hasUsersWithoutLock) {
  // One look decides: what comes after it is another machine's, and not written over.
  std::optional<Sign> sign;
  if (IsOfOthers(sign, hasUsersWithoutLock)) return platform::kSharingViolation;
  hasSign_ = sign || !reach_.isWhole;
  if (!hasSign_) return 0;
  if (const int error = Write(reach_.name, sign)) {
    // Some folders report no kFileExists when another machine has made the sign first, but only a failure.
    std::optional<Sign> now;
    const bool wasSlower =
        error == platform::kFileExists || (Look(now) == 0 && now.has_value() != sign.has_value());
    return wasSlower ? static_cast<int>(platform::kSharingViolation) : error;
  }
  if (!sign) std::this_thread::sleep_for(Time(times.entry));
  return !sign || sign->isOurs || IsStillOurs() ? 0 : static_cast<int>(platform::kSharingViolation);
}

bool EditingPlace::IsStillOurs() {
  std::this_thread::sleep_for(Time(times.doubt));
  std::optional<Sign> sign;
  return Look(sign) == 0 && sign && sign->isOurs;
}

int EditingPlace::Enter(const std::string& user, bool hasUsersWithoutLock) {
  const std::lock_guard lock(mutex_);
  if (inside_ != 0 && isLost_) return platform::kSharingViolation;
  if (!user.empty()) user_ = user;
  if (inside_ == 0) {
    const uint64_t now = platform::MillisecondsWithSleep();
    if (const int error = TakeSign(hasUsersWithoutLock)) return error;
    lastBeat_ = now;
    isLost_ = isContested_ = isInDoubt_ = false;
    KeepBeating();
  }
  ++inside_;
  return 0;
}

void EditingPlace::Leave(bool isLastOfMachine) {
  const std::lock_guard lock(mutex_);
  if (inside_ == 0 || --inside_ != 0 || !hasSign_) return;
  hasSign_ = false;
  std::optional<Sign> sign;
  if (isLastOfMachine && !isLost_ && Look(sign) == 0 && sign && sign->isOurs) unlink(path_.c_str());
}

bool EditingPlace::HasSign() {
  const std::lock_guard lock(mutex_);
  return hasSign_;
}

bool EditingPlace::IsTakenOver() {
  const std::lock_guard lock(mutex_);
  std::optional<Sign> sign;
  return reach_.isWhole && (Look(sign) != 0 || (sign && !sign->isOurs && !sign->isQuestion));
}

bool EditingPlace::IsInside() {
  const std::lock_guard lock(mutex_);
  return inside_ != 0;
}

bool EditingPlace::MayWrite() {
  if (!IsInside()) return !IsElsewhere(false);
  const std::lock_guard lock(mutex_);
  KeepBeating();
  const auto isKept = [this] {
    return !isLost_ && platform::MillisecondsWithSleep() - lastBeat_ < times.death / 2;
  };
  if (!isKept() && !isLost_) Beat();
  return isKept();
}

bool EditingPlace::IsInDoubt() {
  const std::lock_guard lock(mutex_);
  return isInDoubt_;
}

void EditingPlace::EndDoubt(bool areUsersThere) {
  const std::lock_guard lock(mutex_);
  isInDoubt_ = false;
  isLost_ |= !areUsersThere;
}

void EditingPlace::Beat() {
  const uint64_t now = platform::MillisecondsWithSleep();
  const bool wasAway = now - lastBeat_ > times.death / 2;
  std::optional<Sign> sign;
  if (Look(sign) != 0) return;  // the folder can't be reached, perhaps only for a moment
  // Whoever is just making a sign, or has died in that, doesn't write.
  const bool isOfNobody = sign && (sign->isQuestion || sign->text.empty());
  if (sign ? !sign->isOurs && !(isOfNobody && reach_.isWhole) : hasSign_) {
    // On the machine that has the disk, one look at a foreign sign proves nothing: another machine may have
    // begun without having seen this one's user, and then leaves as soon as it finds him.
    isLost_ = !reach_.isWhole || hasSign_ || wasAway || isContested_;
    isContested_ = true;
    return;
  }
  isContested_ = false;
  if (sign) {
    if (Write(reach_.name, sign) != 0) return;
    hasSign_ = true;
    if (wasAway && !IsStillOurs()) {  // taken over in the same moment
      isLost_ = true;
      return;
    }
  }
  isInDoubt_ |= wasAway && !sign;
  lastBeat_ = now;
}

void EditingPlace::KeepBeating() {
  if (pulse_ && pulse_->process == getpid()) return;
  static_cast<void>(pulse_.release());
  pulse_ = std::make_unique<Pulse>(getpid());
  pulse_->thread = std::jthread([this, &wake = pulse_->wake](const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    while (!wake.wait_for(lock, stop, Time(times.beat), [&stop] { return stop.stop_requested(); })) {
      if (inside_ != 0 && !isLost_) Beat();
    }
  });
}

}  // namespace storage
