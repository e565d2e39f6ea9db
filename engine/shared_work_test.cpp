// Several programs edit the same infobase and update its index at the same time. Some of them are killed.
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <sstream>
#include <thread>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/test_model.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/infobase_file/writer_lease.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

// Lets several forked processes edit one infobase at random while the parent kills them or breaks
// their connection. Each Worker mirrors its own data in a Work and writes that as text into a
// SaveLog before and after a commit; its successor compares what it reads with the log, so lost or
// half-saved data shows up. The infobase and its levels must exist before the workers are forked.
// A separate test makes another process save during an index update and counts the attempts.
constexpr int kWorkers = 4;
const char* const kLevels[] = {"Normal Level", "Chapter", "Section"};

// The data that one worker has stored in the infobase. Other workers don't change it.
struct Work {
  struct Record {
    std::string text;
    uint32_t level;
    friend bool operator==(const Record&, const Record&) = default;
  };
  std::vector<Record> records;  // in the same order as in the infobase
  std::map<std::string, std::string> objects;
  std::set<std::string> bookmarks;

  // Equal data must give equal text, since Run compares texts: records keep their infobase order,
  // while the map and the set are sorted by name.
  std::string ToText() const {
    std::string text;
    for (const Record& record : records) text += std::to_string(record.level) + ' ' + record.text + '\n';
    for (const auto& [name, content] : objects) text += name + '=' + content + '\n';
    for (const std::string& name : bookmarks) text += name + '\n';
    return text;
  }
};

// Remembers what a worker has saved. This data is in shared memory, so it is still available after the worker
// has been killed.
struct SaveLog {
  char saved[1 << 18];   // data after the last successful save
  char saving[1 << 18];  // data that is currently being saved; otherwise the same as `saved`
  uint32_t saves;
};

std::string Difference(const std::string& found, const std::string& expected) {
  std::istringstream a(found), b(expected);
  std::string x, y;
  for (int line = 1;; ++line) {
    // The single & reads both streams for every line; && would not touch `b` while `a` still has
    // lines. A text that has ended gives empty lines, so extra lines of the other count as a
    // difference.
    const bool isEnd = !std::getline(a, x) & !std::getline(b, y);
    if (x != y || isEnd)
      return " found in line " + std::to_string(line) + ' ' + x.substr(0, 30) + "... for " + y.substr(0, 30) +
             "...\n";
  }
}

class Worker {
 public:
  Worker(int number, SaveLog& log, unsigned seed) : number_(number), log_(log), random_(seed) {}

  // Edits the infobase until the process is killed or has saved `saves` times. Returns 0, or nonzero after an
  // error.
  int Run(int saves) {
    Srv_Initialize(1033, error_);
    if (Srv_CreateSession("", nullptr, nullptr, &session_, error_) != 0) return Fail("session");
    while (saves > 0) {
      if (!Open()) return Fail("open");
      // A worker killed during a commit can't tell whether it took effect, so both the old and the
      // new data are accepted, but no mixture of them.
      if (const std::string found = work_.ToText(); found != log_.saved && found != log_.saving) {
        std::cerr << "worker " << number_ << Difference(found, log_.saved) << Difference(found, log_.saving);
        return 2;
      }
      // What was found becomes the baseline. After a kill between the commit and the update of the
      // log, this moves `saved` on to the data in `saving`.
      std::strcpy(log_.saved, work_.ToText().c_str());
      while (saves > 0 && ChangeAndSave()) --saves;
    }
    Srv_DestroySession(session_);
    return 0;
  }

 private:
  int Fail(const char* what) {
    std::cerr << "worker " << number_ << ", " << what << ": " << error_ << '\n';
    return 1;
  }
  uint32_t Random(size_t below) { return static_cast<uint32_t>(random_() % below); }

  bool Open() {
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = 2;
    for (storage::RetryTimer retryTimer; retryTimer.WaitForRetry();) {
      // Closing drops unsaved changes, so that Read sees only stored data. Clearing `tav_` at once
      // keeps a retry from closing the same handle twice.
      if (tav_) Srv_CloseInfobase(std::exchange(tav_, nullptr));
      if (Srv_OpenInfobase(session_, "Law.tav", &options, nullptr, nullptr, nullptr, nullptr, &tav_, nullptr,
                           error_) == 0 &&
          Read())
        return true;
    }
    return false;
  }

  std::string Name() const { return "worker" + std::to_string(number_); }
  // A prefix is enough for one-digit numbers; from eleven workers on, worker1 would also claim the
  // data of worker10.
  bool IsMine(const std::string& name) const { return name.starts_with(Name()); }

  // Reads this worker's data from the infobase.
  bool Read() {
    work_ = {};
    for (int i = 0; i < 3; ++i)
      if (Srv_ReadLevelName(tav_, kLevels[i], &levels_[i], nullptr, &style_, &para_, &character_, nullptr,
                            error_) != 0)
        return false;
    const int32_t result = RunForReading(tav_, nullptr, error_, [this](CInfobase& infobase) {
      work_.records.clear();
      ids_.clear();
      for (const storage::CBRecord& record :
           storage::AllItems<storage::CBRecord>(infobase.GetWorkingTransaction(), 1)) {
        const auto bytes = LoadText(infobase, record);
        const std::string text(bytes.begin(), bytes.end());
        if (!IsMine(text)) continue;
        // A level that isn't in `levels_` gives 3. No worker stores that, so the comparison in Run
        // fails.
        const auto level = std::find(std::begin(levels_), std::end(levels_), record.level);
        work_.records.push_back({text, static_cast<uint32_t>(level - levels_)});
        ids_.push_back(record.id);
      }
    });
    const auto list = [this](uint32_t kind, const char* scope) {
      std::vector<std::string> names;
      const SrvNameProc add = [](void* user, uint32_t, const char* name) {
        static_cast<std::vector<std::string>*>(user)->push_back(name);
        return 1;
      };
      // Names delivered before TAV_CHANGED may be out of date, so the list starts again from
      // nothing.
      while (Srv_Iterate(tav_, kind, scope, (Name() + '*').c_str(), "", 0, 1, add, &names, nullptr, error_) ==
             TAV_CHANGED)
        names.clear();
      return names;
    };
    for (const std::string& name : list(SRV_BOOKMARK, "")) work_.bookmarks.insert(name);
    for (const std::string& name : list(SRV_OBJECTS, "Note")) work_.objects[name] = ReadObject(name);
    return result == 0;
  }
  std::string ReadObject(const std::string& name) {
    STAVID id;
    uint32_t size;
    tagSRVOBJECT* object;
    if (Srv_GetObjectID(tav_, "Note", name.c_str(), &id, nullptr, error_) != 0 ||
        Srv_OpenObject(tav_, &id, 1, &size, &object, nullptr, error_) != 0)
      return error_;
    std::string content(size, 0);
    Srv_ReadObject(object, content.data(), size, 0, &size, nullptr, error_);
    Srv_CloseObject(object, 1, error_);
    return content;
  }

  // Makes some changes, and then saves them or undoes them. Returns false if the infobase must be opened
  // again.
  bool ChangeAndSave() {
    // A rollback restores the infobase, so the mirror and the IDs must go back with it.
    const Work before = work_;
    const std::vector<STAVID> idsBefore = ids_;
    // Up to seven changes, or none. One that hits an item in use is left out: it didn't reach
    // `work_`, so the rest can still be saved. After another error the infobase is opened again.
    for (uint32_t changes = Random(8); changes-- != 0;)
      if (!ChangeSomething() && !IsLocked()) return false;
    if (Random(5) == 0) {
      if (Srv_Rollback(tav_, nullptr, error_) != 0) return false;
      work_ = before;
      ids_ = idsBefore;
      return true;
    }
    // `saving` must be complete before the commit starts. A kill during this copy loses nothing,
    // because the infobase still holds `saved`.
    std::strcpy(log_.saving, work_.ToText().c_str());
    if (Srv_Commit(tav_, nullptr, nullptr, nullptr, error_) != 0) {
      // A commit that reports an error must have stored nothing: from here on only the old data is
      // accepted.
      std::strcpy(log_.saving, log_.saved);
      return false;
    }
    // `saving` already matches the infobase, so a kill halfway through this copy still leaves one
    // valid text.
    std::strcpy(log_.saved, log_.saving);
    ++log_.saves;
    return true;
  }

  // Reports whether the last change failed only because another worker was using the item.
  bool IsLocked() const { return std::string(error_).find("is in use by user") != std::string::npos; }

  bool ChangeSomething() {
    // One more than the last index stands for the end, where only an insertion has something to
    // do.
    const uint32_t at = Random(ids_.size() + 1);
    const bool isAtEnd = at == ids_.size();
    switch (Random(6)) {
      case 0:
      case 1:
        return Insert(at);
      case 2:
        return isAtEnd || Rewrite(at);
      case 3:
        return isAtEnd || Delete(at);
      case 4:
        return ToggleBookmark(Name() + static_cast<char>('a' + Random(10)));
      default:
        return ChangeObject(Name() + static_cast<char>('a' + Random(5)));
    }
  }

  // The name in front lets IsMine recognize the record; 0 to 299 dots vary its length.
  std::string MakeText() { return Name() + ' ' + std::to_string(random_()) + std::string(Random(300), '.'); }
  bool Write(tagSRVRECORD* record, const Work::Record& content, STAVID& id) {
    return Srv_WriteRecord(record, content.text.data(), static_cast<uint32_t>(content.text.size()), nullptr,
                           error_) == 0 &&
           Srv_CloseRecord(record, &levels_[content.level], &id, 1, error_) == 0;
  }
  // Inserts a record after the one before `at`. If `at` is 0, it becomes the first record of the infobase.
  bool Insert(uint32_t at) {
    tagSRVRECORD* record;
    const Work::Record content{MakeText(), Random(3)};
    STAVID id{};
    // Records of other workers may stand between this worker's, but going right behind ids_[at -
    // 1] still puts the new one before ids_[at]. With three records and `at` 2, it follows ids_[1]
    // and becomes number 2.
    if (Srv_CreateRecord(tav_, nullptr, at == 0 ? nullptr : &ids_[at - 1], nullptr, nullptr, &record, nullptr,
                         error_) != 0 ||
        !Write(record, content, id))
      return false;
    // The mirror changes only after both calls have succeeded, and both lists change at the same
    // place.
    work_.records.insert(work_.records.begin() + at, content);
    ids_.insert(ids_.begin() + at, id);
    return true;
  }
  bool Rewrite(uint32_t at) {
    tagSRVRECORD* record;
    const Work::Record content{MakeText(), Random(3)};
    if (Srv_OpenRecord(tav_, nullptr, &ids_[at], &record, nullptr, error_) != 0 ||
        !Write(record, content, ids_[at]))
      return false;
    work_.records[at] = content;
    return true;
  }
  bool Delete(uint32_t at) {
    if (Srv_DestroyRecord(tav_, nullptr, &ids_[at], nullptr, error_) != 0) return false;
    ids_.erase(ids_.begin() + at);
    work_.records.erase(work_.records.begin() + at);
    return true;
  }
  bool ToggleBookmark(const std::string& name) {
    STAVID id;
    const bool exists = work_.bookmarks.contains(name);
    const int32_t result = exists
                               ? Srv_RemoveItem(tav_, SRV_BOOKMARK, name.c_str(), &id, nullptr, error_)
                               : Srv_AddItem(tav_, SRV_BOOKMARK, name.c_str(), nullptr, &id, nullptr, error_);
    if (result != 0) return false;
    if (!exists)
      work_.bookmarks.insert(name);
    else
      work_.bookmarks.erase(name);
    return true;
  }
  bool ChangeObject(const std::string& name) {
    if (work_.objects.contains(name)) {
      if (Srv_DestroyObject(tav_, "Note", name.c_str(), nullptr, error_) != 0) return false;
      work_.objects.erase(name);
      return true;
    }
    STAVID id;
    tagSRVOBJECT* object;
    const std::string content = MakeText();
    if (Srv_CreateObject(tav_, "Note", name.c_str(), nullptr, &id, &object, nullptr, error_) != 0 ||
        Srv_WriteObject(object, content.data(), static_cast<uint32_t>(content.size()), nullptr, error_) !=
            0 ||
        Srv_CloseObject(object, 1, error_) != 0)
      return false;
    work_.objects[name] = content;
    return true;
  }

  const int number_;
  SaveLog& log_;
  std::mt19937 random_;
  tagSRVSESSION* session_ = nullptr;
  tagSRVTAV* tav_ = nullptr;
  Work work_;
  std::vector<STAVID> ids_;  // IDs of `work_.records`
  STAVID levels_[3];
  tagTAVSTYLE style_{sizeof style_};
  tagTAVPARA para_{sizeof para_};
  tagTAVCHARA character_{sizeof character_};
  char error_[SRV_ERROR_SIZE] = {};
};

class SharedWorkTest : public ModelTest {
 protected:
  void CreateWithLevels() {
    tagSRVTAV* tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    const tagTAVSTYLE style{sizeof style};
    const tagTAVPARA para{sizeof para, UINT32_MAX};
    const tagTAVCHARA character{sizeof character, UINT32_MAX};
    STAVID id;
    // kLevels[0] must already exist. Each new level goes right above it, which gives the order
    // Chapter, Section, Normal Level.
    for (int i = 1; i < 3; ++i)
      ASSERT_EQ(Srv_AddLevel(tav, kLevels[i], kLevels[0], &style, &para, &character, nullptr, &id, nullptr,
                             &version, error),
                0)
          << error;
    Commit(tav);
    Srv_CloseInfobase(tav);
  }
  void WorkDespiteInterruptions(platform::TestNetworkFolder* network);
  pid_t Start(int worker, int saves) {
    // Drawn before the fork so that the parent's generator moves on; drawn in the child, each
    // worker would start from the same state.
    const unsigned seed = static_cast<unsigned>(random_());
    const pid_t process = fork();
    // _exit leaves out the exit handlers and buffered output inherited from the test program.
    if (process == 0) _exit(Worker(worker, logs_[worker], seed).Run(saves));
    return process;
  }
  static int Wait(pid_t process) {  // returns -1 if the process was killed
    int status;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  static void Kill(pid_t process) {
    kill(process, SIGKILL);
    // A worker that had already ended by itself, for instance with 2 after a mismatch, gives its
    // exit code here and fails the test.
    EXPECT_EQ(Wait(process), -1);
  }

  const uint32_t seed_ = platform::GetTestSeed();
  std::mt19937 random_{seed_};
  // Shared and mapped before any fork, so that parent and workers see the same memory.
  SaveLog* const logs_ = static_cast<SaveLog*>(
      mmap(nullptr, sizeof(SaveLog) * kWorkers, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
};

// Repeatedly kills workers or, if `network` is given, interrupts their connection. Afterwards, checks that
// the infobase is intact and that no saved data has been lost.
void SharedWorkTest::WorkDespiteInterruptions(platform::TestNetworkFolder* network) {
  SCOPED_TRACE(seed_);
  // Four rounds without a network, one with it, as that starts at 3.
  for (int round = network ? 3 : 0; round < 4 && !HasFailure(); ++round) {
    std::vector<pid_t> workers;
    for (int i = 0; i < kWorkers; ++i) workers.push_back(Start(i, INT_MAX));
    for (int kills = 0; kills < 8; ++kills) {
      std::this_thread::sleep_for(std::chrono::milliseconds(random_() % (network ? 500 : 100)));
      // With a network, three of four turns on average only break the connection, and the workers
      // have to open the infobase again themselves.
      if (network && random_() % 4 != 0) {
        network->Break();
        continue;
      }
      const int victim = static_cast<int>(random_() % kWorkers);
      Kill(workers[victim]);
      workers[victim] = Start(victim, INT_MAX);
    }
    for (pid_t worker : workers) Kill(worker);

    tagSRVTAV* tav = Open("Law.tav");
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Srv_Confirm(tav, 0, nullptr, nullptr, &version, error), 0) << error;
    Srv_CloseInfobase(tav);
  }
  // Each worker must find the data that it saved last, and must be able to continue.
  for (int i = 0; i < kWorkers; ++i) {
    const uint32_t before = logs_[i].saves;
    // One worker at a time does ten rounds. 0 also means that its data matched the log; some
    // rounds may be rollbacks, so the next line asks just for growth.
    EXPECT_EQ(Wait(Start(i, 10)), 0);
    EXPECT_GT(logs_[i].saves, before);
  }
}

// While this program adds its changes to the index, another one always saves at the same moment, so this one
// must start again. From the fourth attempt on, the other one has to wait.
TEST_F(SharedWorkTest, IndexUpdateEndsAlthoughAnotherProgramKeepsSaving) {
  const auto write = [this](tagSRVTAV* tav, const STAVID* id) {
    tagSRVRECORD* record;
    STAVID written{};
    EXPECT_EQ(id ? Srv_OpenRecord(tav, nullptr, id, &record, nullptr, error)
                 : Srv_CreateRecord(tav, nullptr, nullptr, nullptr, nullptr, &record, nullptr, error),
              0)
        << error;
    EXPECT_EQ(Srv_WriteRecord(record, "some text", 9, nullptr, error), 0) << error;
    EXPECT_EQ(Srv_CloseRecord(record, &written, &written, 1, error), 0) << error;
    return written;
  };
  struct Saves {
    platform::TestProcess& other;
    int attempts = 0;
  };
  platform::TestProcess other({[&] {
    tagSRVTAV* const tav = Open("Law.tav", 2);
    write(tav, nullptr);
    const int32_t code = Srv_Commit(tav, nullptr, nullptr, &version, error);
    Srv_CloseInfobase(tav);
    return code;
  }});
  tagSRVTAV* tav = Create("Law.tav");
  const STAVID id = write(tav, nullptr);
  Commit(tav);
  Srv_CloseInfobase(tav);
  const TavProgressProc save = [](void* user, uint32_t, const char* step) {
    auto& [other, attempts] = *static_cast<Saves*>(user);
    if (std::string_view(step) != "PA-100") return 1;
    // The first three times the other process saves completely before this one goes on, which
    // makes the attempt out of date.
    if (++attempts <= 3) return other.RunStep(0) == 0 ? 1 : 0;
    // Now the other has to wait for this update, so waiting for its result here would block both.
    // The pause gives it time to reach its commit.
    if (attempts == 4) other.StartStep(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    return 1;
  };
  for (const auto updateIndex : {Srv_UpdateIndex, Srv_Commit}) {
    // Each pass opens the latest state and counts attempts from 0, so both functions must need
    // exactly four: three overtaken, one undisturbed.
    tav = Open("Law.tav", 2);
    write(tav, &id);
    Saves saves{other};
    EXPECT_EQ(updateIndex(tav, save, &saves, &version, error), 0) << error;
    EXPECT_EQ(saves.attempts, 4);
    EXPECT_EQ(other.WaitForResult(), 0);
    Srv_CloseInfobase(tav);
  }
}

TEST_F(SharedWorkTest, KeepsSavedDataWhenProgramsAreKilled) {
  CreateWithLevels();
  WorkDespiteInterruptions(nullptr);
}

TEST_F(SharedWorkTest, KeepsSavedDataWhenConnectionsBreak) {
  std::filesystem::create_directory("server");
  platform::TestNetworkFolder network("server", "far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  // Set before the workers are forked, so that they inherit the values; reset at the end for later
  // tests.
  storage::WriterLease::times = {5, 20, 10000, 100};
  // Relative names now lead through the mounted folder, in the forked workers too.
  std::filesystem::current_path("far");
  CreateWithLevels();
  WorkDespiteInterruptions(&network);
  // Leaves the mounted folder before `network` is destroyed.
  std::filesystem::current_path(folder_);
  storage::WriterLease::times = {};
}

}  // namespace
}  // namespace engine
