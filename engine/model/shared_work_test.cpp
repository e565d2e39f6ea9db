// Several programs work on one infobase, and some of them die.
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>
#include <thread>

#include "common/exception.h"
#include "engine/model/entry_frame.h"
#include "engine/model/record_text.h"
#include "engine/model/test_model.h"
#include "engine/storage/items/item_iterator.h"
#include "engine/storage/items/registry.h"

namespace engine {
namespace {

constexpr int kWorkers = 4;

// What a worker has in the infobase: the texts of its records in their order, and a value.
struct Work {
  std::vector<std::string> texts;
  uint32_t value = 0;
  friend bool operator==(const Work&, const Work&) = default;
};

// Where a worker writes down what it saves, so that it outlives the worker.
struct Note {
  char saved[1 << 16];   // the last save that was acknowledged
  char saving[1 << 16];  // the save in flight, or the same
  uint32_t saves;
};

std::string ToText(const Work& work) {
  std::string text = std::to_string(work.value) + '\n';
  for (const std::string& each : work.texts) text += each + '\n';
  return text;
}

class Worker {
 public:
  Worker(int number, Note& note, unsigned seed) : number_(number), note_(note), random_(seed) {}

  // Until it is killed, or has saved so often. Returns what went wrong, 0 when nothing did.
  int Run(int saves) {
    Srv_Initialize(1033, error_);
    if (Srv_CreateSession("", nullptr, nullptr, &session_, error_) != 0) return Fail("session");
    while (saves > 0) {
      if (!Open()) return Fail("open");
      if (const std::string found = ToText(work_); found != note_.saved && found != note_.saving) {
        std::cerr << "worker " << number_ << " found\n"
                  << found << "instead of\n"
                  << note_.saved << "or\n"
                  << note_.saving;
        return 2;
      }
      std::strcpy(note_.saved, ToText(work_).c_str());
      while (saves > 0 && DoSomething()) --saves;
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
    if (tav_) Srv_CloseInfobase(tav_);
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = 2;
    if (Srv_OpenInfobase(session_, "Law.tav", &options, nullptr, nullptr, nullptr, nullptr, &tav_, nullptr,
                         error_) != 0)
      return false;
    return Read() == 0;
  }

  int32_t Read() {
    return ReadEntry(tav_, nullptr, error_, [this](CInfobase& infobase) {
      work_ = {};
      ids_.clear();
      storage::CTransaction& all = infobase.GetWorkingTransaction();
      work_.value = storage::RegistryLongRetrieve(all, Name()).value_or(0);
      for (const storage::CBRecord& record : storage::AllItems<storage::CBRecord>(all, 1)) {
        const auto bytes = LoadText(infobase, record);
        const std::string text(bytes.begin(), bytes.end());
        if (!text.starts_with(Name() + ' ')) continue;
        work_.texts.push_back(text);
        ids_.push_back(record.id);
      }
    });
  }

  std::string Name() const { return "worker" + std::to_string(number_); }

  // A few changes, then a save or a roll-back. False: the infobase is to be opened again.
  bool DoSomething() {
    const Work before = work_;
    const std::vector<STAVID> idsBefore = ids_;
    for (uint32_t changes = Random(6); changes-- != 0;)
      if (!ChangeSomething()) return false;
    if (Random(5) == 0) {
      if (Srv_Rollback(tav_, nullptr, error_) != 0) return false;
      work_ = before;
      ids_ = idsBefore;
      return true;
    }
    std::strcpy(note_.saving, ToText(work_).c_str());
    if (Srv_Commit(tav_, nullptr, nullptr, nullptr, error_) != 0) {
      std::strcpy(note_.saving, note_.saved);
      return false;
    }
    std::strcpy(note_.saved, note_.saving);
    ++note_.saves;
    return true;
  }

  bool ChangeSomething() {
    const uint32_t count = static_cast<uint32_t>(ids_.size());
    switch (count == 0 ? 0 : Random(4)) {
      case 0:
        return Insert(Random(count + 1));
      case 1:
        return Rewrite(Random(count));
      case 2: {
        const uint32_t at = Random(count);
        if (Srv_DestroyRecord(tav_, nullptr, &ids_[at], nullptr, error_) != 0) return IsLocked();
        ids_.erase(ids_.begin() + at);
        work_.texts.erase(work_.texts.begin() + at);
        return true;
      }
      default:
        return ChangeEntry(tav_, nullptr, error_, [this](CInfobase& infobase) {
                 work_.value = Random(1000);
                 storage::RegistryLongSave(infobase.GetWorkingTransaction(), Name(), work_.value);
               }) == 0;
    }
  }
  bool IsLocked() const { return std::string(error_).find("is in use by user") != std::string::npos; }

  std::string MakeText() {
    return Name() + ' ' + std::string(Random(300), static_cast<char>('a' + Random(26)));
  }

  // Behind the record before `at`, or before everybody's.
  bool Insert(uint32_t at) {
    tagSRVRECORD* record;
    if (Srv_CreateRecord(tav_, nullptr, at == 0 ? nullptr : &ids_[at - 1], nullptr, nullptr, &record, nullptr,
                         error_) != 0)
      return IsLocked();
    STAVID id{};
    const std::string text = MakeText();
    if (!Write(record, text, id)) return false;
    work_.texts.insert(work_.texts.begin() + at, text);
    ids_.insert(ids_.begin() + at, id);
    return true;
  }
  bool Rewrite(uint32_t at) {
    tagSRVRECORD* record;
    if (Srv_OpenRecord(tav_, nullptr, &ids_[at], &record, nullptr, error_) != 0) return IsLocked();
    STAVID id = ids_[at];
    const std::string text = MakeText();
    if (!Write(record, text, id)) return false;
    work_.texts[at] = text;
    return true;
  }
  bool Write(tagSRVRECORD* record, const std::string& text, STAVID& id) {
    return Srv_WriteRecord(record, text.data(), static_cast<uint32_t>(text.size()), nullptr, error_) == 0 &&
           Srv_CloseRecord(record, nullptr, &id, 1, error_) == 0;
  }

  const int number_;
  Note& note_;
  std::mt19937 random_;
  tagSRVSESSION* session_ = nullptr;
  tagSRVTAV* tav_ = nullptr;
  Work work_;
  std::vector<STAVID> ids_;
  char error_[SRV_ERROR_SIZE] = {};
};

class SharedWorkTest : public ModelTest {};

TEST_F(SharedWorkTest, EveryAcknowledgedSaveOutlivesItsProgram) {
  const unsigned seed = std::random_device{}();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  Srv_CloseInfobase(CreateSaved("Law.tav"));
  auto* notes = static_cast<Note*>(
      mmap(nullptr, sizeof(Note) * kWorkers, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  for (int i = 0; i < kWorkers; ++i) {
    std::strcpy(notes[i].saved, "0\n");
    std::strcpy(notes[i].saving, "0\n");
  }
  const auto start = [&](int worker, int saves) {
    const unsigned workSeed = static_cast<unsigned>(random());
    const pid_t process = fork();
    if (process == 0) _exit(Worker(worker, notes[worker], workSeed).Run(saves));
    return process;
  };

  std::vector<pid_t> processes;
  for (int i = 0; i < kWorkers; ++i) processes.push_back(start(i, INT_MAX));
  for (int kills = 0; kills < 40; ++kills) {
    std::this_thread::sleep_for(std::chrono::milliseconds(random() % 100));
    const int victim = static_cast<int>(random() % kWorkers);
    kill(processes[victim], SIGKILL);
    int status;
    waitpid(processes[victim], &status, 0);
    EXPECT_FALSE(WIFEXITED(status)) << WEXITSTATUS(status);
    processes[victim] = start(victim, INT_MAX);
  }
  for (int i = 0; i < kWorkers; ++i) {
    kill(processes[i], SIGKILL);
    waitpid(processes[i], nullptr, 0);
  }
  for (int i = 0; i < kWorkers; ++i) {  // each finds its last save, and can go on
    int status;
    waitpid(start(i, 3), &status, 0);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0);
  }
  tagSRVTAV* tav = Open("Law.tav");
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Srv_Confirm(tav, 0, nullptr, nullptr, &version, error), 0) << error;
  for (int i = 0; i < kWorkers; ++i) EXPECT_GT(notes[i].saves, 3u);
  munmap(notes, sizeof(Note) * kWorkers);
}

}  // namespace
}  // namespace engine
