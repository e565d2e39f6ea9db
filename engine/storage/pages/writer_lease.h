// Lets one machine at a time write an infobase whose folder hides the locks of other machines.
//
// A user of an infobase holds a lock on it, which the system releases when his program ends: so the others
// can tell that he has died, and undo the save that he left half done. Some network folders (sshfs, those of
// file managers, NFS without its lock service) show a lock only to programs on the machine that took it. Two
// machines would take each other's users for dead there, and each would undo what the other is just saving.
// In such a folder
//
// - the machine that writes keeps a *sign*: a small file beside the infobase, in which it changes a number
//   every few seconds, also while nobody edits. Any number of its programs may write.
// - all other machines only read, and undo no saves. A sign that has not changed for longer than a network
//   folder caches old content belongs to a machine that has died or sleeps. Another one may then take the
//   sign over, and undoes the saves that broke off.
// - a machine that has slept looks at the sign before it writes again. When the sign is gone, or another
//   machine's, it writes no more.
//
// The machine that has the disk sees the locks of its own programs and makes no sign. A machine that comes
// through the network finds its users without their locks, and can't tell whether they live. It then makes a
// sign with "?" in the place of a machine. A living program on the machine that has the disk soon makes that
// sign its own.
//
//     LAW.TAV has .LAW.TAV.editor: reach of the locks, a number that changes, the user's name; one a line
#pragma once

#include <unistd.h>

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/lock_scope.h"

namespace storage {

class WriterLease {
 public:
  explicit WriterLease(const std::string& infobase);
  ~WriterLease();
  WriterLease(const WriterLease&) = delete;
  WriterLease& operator=(const WriterLease&) = delete;

  // Whether another machine may be writing. `hasUsersWithoutLock`: the infobase names users, and no lock of
  // any of them can be seen.
  bool IsHeldByOtherMachine(bool hasUsersWithoutLock);
  std::string GetHolderName();  // the user's name in the sign; empty when it says none

  // `Enter` comes before the first write of a user, `Leave` after his last one. Calls are counted: the sign
  // stays until the last user of this program leaves. `Enter` returns 0, kSharingViolation when another
  // machine writes, or the error with which the sign could not be made.
  int Acquire(const std::string& user, bool hasUsersWithoutLock);
  void Release(bool isLastOnMachine);  // the last one deletes the sign
  // On the machine that has the disk: whether another one has made a sign. Asked just before and just after
  // the infobase names a new user, so that of two users who begin at the same moment at least one sees the
  // other.
  bool HasOtherMachineLease();
  bool IsAcquired();    // between `Enter` and `Leave`
  bool HasLeaseFile();  // this machine keeps one
  const std::string& GetInfobase() const { return infobase_; }
  void SetInfobase(const std::string& path);  // its new name, while this machine keeps no sign
  // Whether the infobase has hard links. Its lock file is named after it, so that users who open it by
  // different names do not see each other's item locks.
  bool HasHardLinks() const;
  bool HidesLocks() const { return !lockScope_.coversAllUsers; }
  // Asked before and after every write. Costs nothing between `Enter` and `Leave` as long as the sign is
  // kept.
  bool CanWriteNow();
  // Whether this machine has slept, and keeps no sign. Others may have undone its users' saves meanwhile and
  // have left again, which only the user table of the infobase shows. `EndDoubt` says whether its users are
  // still there.
  bool MustCheckUsers();
  void ReportUserCheck(bool areUsersRegistered);

  struct Times {  // in milliseconds
    // Where the disk is: from the look for a sign until the infobase names the new user.
    uint32_t registrationTime = 50;
    uint32_t heartbeatInterval = 5000;  // between two changes of the sign
    // A sign that has not changed for so long belongs to a dead machine. Network folders cache for up to a
    // minute.
    uint32_t expirationTime = 90000;
    uint32_t settlingTime = 3000;  // until two machines that took the sign at once both see whose it is
  };
  static Times times;  // tests shorten them

 private:
  struct LeaseFile {
    std::string text;  // of the whole file
    bool isOurs = false;
    bool hasUnknownMachine = false;  // "?" in the place of a machine
  };
  // A forked copy of the process has only the thread that forked it. What another one had locked would stay
  // so.
  class Mutex {
   public:
    void lock() {
      if (process_ != getpid()) {
        new (&mutex_) std::mutex;
        process_ = getpid();
      }
      mutex_.lock();
    }
    void unlock() { mutex_.unlock(); }

   private:
    std::mutex mutex_;
    int process_ = getpid();
  };
  int ReadLeaseFile(std::optional<LeaseFile>& leaseFile);
  int Write(const std::string& scopeName, const std::optional<LeaseFile>& old);
  bool IsExpired(const LeaseFile& leaseFile) const;
  bool IsOwnedByOtherMachine(std::optional<LeaseFile>& leaseFile, bool hasUsersWithoutLock);
  int TakeLeaseFile(bool hasUsersWithoutLock);
  bool IsStillOwned();
  void UpdateHeartbeat();
  void RunHeartbeat();

  std::string infobase_;
  std::string path_;  // of the sign
  const platform::LockScope lockScope_;
  Mutex mutex_;
  std::string user_;
  uint32_t acquireCount_ = 0;  // calls of `Enter` without their `Leave`
  bool hasLeaseFile_ = false;
  bool isLost_ = false;       // another machine writes now: this one may not until all its users have left
  bool isContested_ = false;  // the last look found another machine's sign
  bool mustCheckUsers_ = false;
  uint64_t lastHeartbeat_ = 0;  // the last time at which no other machine can have had the sign

  // The thread that changes the sign. A forked copy of the process has no such thread, and must not wait for
  // its end.
  struct HeartbeatThread {
    const int process;
    std::condition_variable_any wake{};
    std::jthread thread{};
  };
  std::unique_ptr<HeartbeatThread> heartbeat_;
};

}  // namespace storage
