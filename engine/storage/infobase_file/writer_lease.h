// Ensures that only one machine at a time writes to an infobase if its folder hides the locks of other
// machines.
//
// Each user of an infobase holds a lock on the file. The system releases the lock when the user's program
// ends. If a program crashes, others notice this, and undo its interrupted save. However, some network
// folders (sshfs, those of file managers, NFS without its lock service) show a lock only to programs on the
// machine that took it. Two machines would then each assume that the users of the other one have crashed, and
// undo saves that are still in progress. The following rules prevent this:
//
// - The machine that writes keeps a *lease file*: a small file next to the infobase. It contains a number
//   that the machine changes every few seconds, even if nobody is editing. Any number of programs on this
//   machine may write.
// - All other machines only read the infobase, and don't undo saves. If the lease file has not changed for
//   longer than network folders cache old content, its machine has crashed or is suspended. Another machine
//   may then take over the lease file, and undoes the interrupted saves.
// - A machine that was suspended checks the lease file before it writes again. If the file is missing or
//   belongs to another machine, it no longer writes.
//
// The machine on whose disk the infobase is stored can see the locks of its own programs, and creates no
// lease file. A machine that opens the infobase through the network finds the users of these programs in the
// user table, but not their locks. It can't tell whether the programs are still running, so it creates a
// lease file with "?" instead of a machine name. If a program on the machine with the disk is still running,
// that machine soon takes over this file.
//
// The lease file of Law.tav is .Law.tav.editor. It has three lines: the machine
// (`platform::FileLockVisibility::name`), the number that changes, and the name of the user.
#pragma once

#include <unistd.h>

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/file_lock_visibility.h"

namespace storage {

class WriterLease {
 public:
  explicit WriterLease(const std::string& infobase);
  ~WriterLease();
  WriterLease(const WriterLease&) = delete;
  WriterLease& operator=(const WriterLease&) = delete;

  // Reports whether another machine may be writing. `hasUsersWithoutLock` is true if the user table of the
  // infobase contains users, but none of their locks can be seen.
  bool IsHeldByOtherMachine(bool hasUsersWithoutLock);
  std::string GetHolderName();  // name of the user in the lease file; may be empty

  // Call `Acquire` before the first write of a user, and `Release` after the last one. This program keeps the
  // lease until `Release` was called as often as `Acquire`. `Acquire` returns 0, kSharingViolation if another
  // machine is writing, or the error that occurred when the lease file was created.
  int Acquire(const std::string& user, bool hasUsersWithoutLock);
  void Release(bool isLastOnMachine);  // the last call deletes the lease file if `isLastOnMachine` is true
  // On the machine on whose disk the infobase is stored: reports whether another machine has created a lease
  // file. This is called both before and after a new user is added to the user table. If two users start to
  // edit on different machines at the same moment, at least one of them notices the other.
  bool HasOtherMachineLease();
  bool IsAcquired();    // true between `Acquire` and `Release`
  bool HasLeaseFile();  // whether this machine keeps a lease file
  const std::string& GetInfobase() const { return infobase_; }
  // Sets the new path of a renamed infobase. Must not be called while this machine keeps a lease file.
  void SetInfobase(const std::string& path);
  // Reports whether the infobase has several names (hard links). Its lock file is named after the infobase.
  // Therefore, users who open the infobase under different names can't see each other's item locks.
  bool HasHardLinks() const;
  bool AreLocksHidden() const { return !lockScope_.coversAllUsers; }
  // Reports whether this machine may write now. This is called before and after every write. Between
  // `Acquire` and `Release`, it takes almost no time, as long as the lease file is updated regularly.
  bool CanWriteNow();
  // Returns true if this machine was suspended and has no lease file. Other machines may have undone the
  // saves of its users in the meantime, and may have stopped editing again. Only the user table of the
  // infobase shows whether this happened. The caller must therefore check whether its users are still in the
  // table, and pass the result to `SetUserTableChecked`.
  bool MustCheckUserTable();
  void SetUserTableChecked(bool areUsersRegistered);

  struct Times {  // in milliseconds
    // On the machine on whose disk the infobase is stored: maximum time from the check for a lease file until
    // the new user is in the user table.
    uint32_t registrationTime = 50;
    uint32_t heartbeatInterval = 5000;  // between two updates of the lease file
    // If a lease file was not updated for this time, its machine is considered crashed. Network folders may
    // show old content for up to a minute.
    uint32_t expirationTime = 90000;
    // If two machines take over a lease file at the same time, both can see after this time which of them
    // owns it.
    uint32_t settlingTime = 3000;
  };
  static Times times;  // shortened by tests

 private:
  struct LeaseFile {
    std::string text;  // content of the file
    bool isOurs = false;
    bool hasUnknownMachine = false;  // contains "?" instead of the machine's name
  };
  // A mutex that still works after `fork`. The new process contains only the thread that called `fork`. If
  // another thread had locked a normal mutex at that moment, the mutex would stay locked forever in the new
  // process.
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
  int Write(const std::string& machineName, const std::optional<LeaseFile>& oldLease);
  bool IsExpired(const LeaseFile& leaseFile) const;
  bool IsOwnedByOtherMachine(std::optional<LeaseFile>& leaseFile, bool hasUsersWithoutLock);
  int AcquireLeaseFile(bool hasUsersWithoutLock);
  bool IsStillOwned();
  void UpdateHeartbeat();
  void RunHeartbeat();

  std::string infobase_;
  std::string path_;  // path of the lease file
  const platform::FileLockVisibility lockScope_;
  Mutex mutex_;
  std::string user_;
  uint32_t acquireCount_ = 0;  // how many times `Acquire` was called without `Release`
  bool hasLeaseFile_ = false;
  // Another machine has taken over. This one may write again only after all its users have left.
  bool isLost_ = false;
  bool isContested_ = false;  // at the last check, the lease file belonged to another machine
  bool mustCheckUsers_ = false;
  // the last time at which it was certain that no other machine owned the lease file
  uint64_t lastHeartbeat_ = 0;

  // The thread that updates the lease file. After `fork`, the new process doesn't have this thread, and must
  // not wait for it to end.
  struct HeartbeatThread {
    const int process;
    std::condition_variable_any wake{};
    std::jthread thread{};
  };
  std::unique_ptr<HeartbeatThread> heartbeat_;
};

}  // namespace storage
