// Keeps an infobase to one machine where the locks of others can't be seen.
//
// A living user is told from a dead one by his lock. Some network folders (sshfs, those of file managers, NFS
// without its lock service) keep locks to the machine that takes them: there two machines would take each
// other for dead, and each undo what the other is just saving. So on such a folder
//
// - only one machine at a time writes, with as many programs as it likes: the one that has made the *sign*, a
//   small file beside the infobase. It changes the sign every few seconds, also when nothing is edited.
// - All others read, and undo nothing. When the sign stands still for longer than such folders remember old
//   content, its machine has died or sleeps. Then whoever wants to write takes the sign over, and the dead
//   are undone as everywhere.
// - Who wakes up looks at the sign before he writes again. When it is gone or another's, he writes no more.
//
// Programs on the machine that has the disk make no sign, since they see each other's locks. Who comes
// through the network, finds users without locks and no sign, asks whether they live: he puts a sign there
// that is nobody's, and they make it theirs.
//
//     LAW.TAV has .LAW.TAV.editor: reach of the locks, a number that changes, the user's name; one a line
#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/lock_reach.h"

namespace storage {

class EditingPlace {
 public:
  explicit EditingPlace(const std::string& infobase);
  ~EditingPlace();
  EditingPlace(const EditingPlace&) = delete;
  EditingPlace& operator=(const EditingPlace&) = delete;

  // Whether somebody may be writing whose lock can't be seen here. `hasUsersWithoutLock`: the infobase names
  // users, and none of them has a lock.
  bool IsElsewhere(bool hasUsersWithoutLock);
  std::string GetEditor();  // who that is, as far as the sign says it

  // Whoever writes is between these two; others of this program may be there already. 0, or
  // kSharingViolation when somebody writes elsewhere, or the error with which no sign could be made.
  int Enter(const std::string& user, bool hasUsersWithoutLock);
  void Leave(bool isLastOfMachine);
  // Asked just before and after the infobase names its new user: of two who begin at the same moment, one who
  // has the disk and one who comes through the network, at least one sees the other.
  bool IsTakenOver();
  bool IsInside();
  bool HasSign();  // this machine keeps one
  const std::string& GetInfobase() const { return infobase_; }
  void SetInfobase(const std::string& path);  // renamed, while this machine keeps no sign
  // Hard links: whoever comes by another name has another lock file.
  bool HasSeveralNames() const;
  bool HidesLocks() const { return !reach_.isWhole; }
  bool MayWrite();  // asked before every write: costs nothing as long as the sign is kept
  // This machine stood still without a sign. Others may have undone its users, and have gone again.
  bool IsInDoubt();
  void EndDoubt(bool areUsersThere);

  struct Times {          // in milliseconds
    uint32_t entry = 50;  // for who has the disk, from looking for a sign until his name is in the infobase
    uint32_t beat = 5000;
    uint32_t death = 90000;  // network folders remember for up to a minute
    uint32_t doubt = 3000;   // of two who take a sign at once, both have seen by then whose it is
  };
  static Times times;  // tests have less of it

 private:
  struct Sign {
    std::string text;  // of the whole file
    bool isOurs = false;
    bool isQuestion = false;
  };
  int Look(std::optional<Sign>& sign);
  int Write(const std::string& reach, bool isNew);
  bool StandsStill(const Sign& sign) const;
  int TakeSign();
  bool IsStillOurs();
  void Beat();
  void KeepBeating();

  std::string infobase_;
  std::string path_;  // of the sign
  const platform::LockReach reach_;
  std::mutex mutex_;
  std::string user_;
  uint32_t inside_ = 0;
  bool hasSign_ = false;
  bool isLost_ = false;  // for as long as somebody is inside
  bool isContested_ = false;
  bool isInDoubt_ = false;
  uint64_t lastBeat_ = 0;  // when nobody else can have had the sign

  struct Pulse {
    const int process;  // a copy of it has no such thread, and would wait for ever for its end
    std::condition_variable_any wake{};
    std::jthread thread{};
  };
  std::unique_ptr<Pulse> pulse_;
};

}  // namespace storage
