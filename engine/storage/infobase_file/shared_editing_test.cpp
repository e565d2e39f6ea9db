// Several programs read and save the same infobase, and are killed at random times.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <numeric>
#include <random>
#include <thread>

#include "common/exception.h"
#include "common/test_message_matching.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_values.h"
#include "language/enu/strings.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace storage {
namespace {

constexpr YELLOW_NAME kRoot = 1;
constexpr char kName[] = "a.tav";
constexpr int kPrograms = 6;
constexpr int kSpares = 5;

// Shared memory in which the programs record their saves, so that the test can compare them with the
// infobase.
struct SaveLog {
  uint32_t begun[kPrograms];
  uint32_t saved[kPrograms];
  uint32_t reads;
  char problem[400];
};

// The root page lists the other pages: one for each program with the number of its saves, one with the sum of
// these numbers, and five others. Each save replaces one to three of those five.
struct Root {
  uint32_t pages[kPrograms + 1 + kSpares];
};

// Returns the number that a page must contain at this position. In folders that hide locks, only the checksum
// shows that a page was read while it was being written. The numbers must differ within a page, because the
// checksum doesn't detect a mixture of two pages that repeat one number each.
uint32_t PatternAt(uint32_t value, size_t at) {
  return value * static_cast<uint32_t>(at - 7);
}

uint32_t Get(CTransaction& transaction, uint32_t page) {
  const PageHandle handle = transaction.GetPage(page, Intent::kRead);
  const uint32_t value = common::LoadLittleEndian<uint32_t>(handle.Bytes() + 8);
  for (size_t at = 8; at < kPageSize; at += 4)
    if (common::LoadLittleEndian<uint32_t>(handle.Bytes() + at) != PatternAt(value, at))
      throw std::runtime_error("a page is mixed");
  return value;
}
void Put(const PageHandle& page, uint32_t value) {
  common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 7);
  for (size_t at = 8; at < kPageSize; at += 4)
    common::StoreLittleEndian(page.WritableBytes() + at, PatternAt(value, at));
}
Root GetRoot(CTransaction& transaction) {
  Root root;
  const PageHandle page = transaction.GetPage(transaction.GetAddress(kRoot), Intent::kRead);
  for (size_t i = 0; i < std::size(root.pages); ++i)
    root.pages[i] = common::LoadLittleEndian<uint32_t>(page.Bytes() + 8 + 4 * i);
  return root;
}
void PutRoot(const PageHandle& page, const Root& root) {
  common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 7);
  for (size_t i = 0; i < std::size(root.pages); ++i)
    common::StoreLittleEndian(page.WritableBytes() + 8 + 4 * i, root.pages[i]);
}

// Returns how many saves each program has made. Throws if the infobase contains a mixture of two states.
std::vector<uint32_t> Check(CTransaction& transaction) {
  const Root root = GetRoot(transaction);
  std::vector<uint32_t> counts;
  for (int i = 0; i < kPrograms; ++i) counts.push_back(Get(transaction, root.pages[i]));
  const uint32_t sum = Get(transaction, root.pages[kPrograms]);
  if (sum != std::accumulate(counts.begin(), counts.end(), 0u)) throw std::runtime_error("the sum is wrong");
  for (int i = 0; i < kSpares; ++i)
    if (Get(transaction, root.pages[kPrograms + 1 + i]) > sum) throw std::runtime_error("a page is too new");
  return counts;
}

void Save(CTransaction& transaction, int me, SaveLog& log) {
  transaction.GetWriteControl();
  const uint32_t last = Check(transaction)[me];
  if (last != log.saved[me] && last != log.begun[me]) throw std::runtime_error("a save is lost");
  Root root = GetRoot(transaction);
  const uint32_t sum = Get(transaction, root.pages[kPrograms]) + 1;
  // If the program was killed right after its last save, it has not recorded this save.
  log.saved[me] = last;
  log.begun[me] = last + 1;
  Put(transaction.GetPage(root.pages[me], Intent::kWrite), last + 1);
  Put(transaction.GetPage(root.pages[kPrograms], Intent::kWrite), sum);
  for (uint32_t i = 0; i < 1 + sum % 3; ++i) {
    uint32_t& spare = root.pages[kPrograms + 1 + (sum + i) % kSpares];
    PageHandle fresh = transaction.NewPage();
    Put(fresh, sum);
    transaction.DeletePage(transaction.GetPage(spare, Intent::kWrite));
    spare = fresh.PageNumber();
  }
  PutRoot(transaction.GetPage(transaction.GetAddress(kRoot), Intent::kWrite), root);
  transaction.Commit();
  log.saved[me] = last + 1;
}

// Reports whether the error says that another machine is editing the infobase, or may have edited it while
// this one was suspended. If this has interrupted a save, the message is msg::kNoLongerEdited.
bool IsEditedElsewhere(const std::exception& error) {
  constexpr uint32_t kMessages[] = {msg::kEditedElsewhere, msg::kTakenOver, msg::kNoLongerEdited};
  return std::ranges::any_of(kMessages,
                             [&](uint32_t id) { return common::ContainsMessage(error.what(), id); });
}

bool BeginEditing(CPageFileTransaction& transaction) {
  try {
    return transaction.ChangeAccess(kOpenForEditing);
  } catch (const common::CException& error) {
    if (!IsEditedElsewhere(error)) throw;
    return false;
  }
}

void Work(int me, uint32_t seed, SaveLog& log) {
  std::mt19937 random(seed);
  for (;;) {
    CPageFileView& view = CPageFileView::Connect(kName, kInfobaseFile, kOpenForReading);
    CPageFileTransaction transaction(view, nullptr,
                                     {"Program " + std::to_string(me), kOpenForReading, false, true});
    const bool edits = BeginEditing(transaction);
    for (uint32_t i = random() % 10; i-- != 0;) {
      const bool saves = edits && random() % 2;
      for (;;) {
        try {
          transaction.FlushCache();
          transaction.StartSubtransaction();
          if (saves) {
            Save(transaction, me, log);
          } else {
            Check(transaction);
            transaction.Rollback();
            __atomic_add_fetch(&log.reads, 1, __ATOMIC_RELAXED);
          }
          break;
        } catch (const common::CException& error) {
          transaction.Rollback(true);
          if (error.GetCode() != 7) throw;
        }
      }
    }
  }
}

class SharedEditing : public platform::TestFolder {
 protected:
  SharedEditing() {
    TestValues::Install();
    log_ = static_cast<SaveLog*>(
        mmap(nullptr, sizeof(SaveLog), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  }
  ~SharedEditing() override {
    munmap(log_, sizeof(SaveLog));
    SetTransactionCallbacksFactory(nullptr);
  }
  pid_t Start(int me, uint32_t seed) {
    const pid_t process = fork();
    if (process != 0) return process;
    platform::SetTestMachineId(static_cast<uint8_t>(machines_ == 1 ? 0 : 1 + me % machines_));
    try {
      Work(me, seed, *log_);
    } catch (const std::exception& error) {
      if (machines_ == 1 || !IsEditedElsewhere(error))
        snprintf(log_->problem, sizeof log_->problem, "program %d: %s", me, error.what());
    }
    _exit(1);
  }
  void Run(int machines);
  SaveLog* log_;
  int machines_ = 1;
};

TEST_F(SharedEditing, SurvivesKilledPrograms) {
  Run(1);
}

TEST_F(SharedEditing, OnlyOneMachineEditsIfLocksAreHidden) {
  Run(3);
  WriterLease::times = {};
}

// Runs for a few seconds. With several machines, it takes longer, so that they can detect crashed users. The
// environment variable TEST_LENGTH multiplies the time.
void SharedEditing::Run(int machines) {
  machines_ = machines;
  {
    CPageFileView& view = CPageFileView::Create(kName, kInfobaseFile, "", "ENU");
    CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
    first.StartSubtransaction();
    first.SetStream(3, {});
    Root root;
    for (uint32_t& number : root.pages) {
      const PageHandle page = first.NewPage();
      Put(page, 0);
      number = page.PageNumber();
    }
    const PageHandle page = first.NewPage();
    PutRoot(page, root);
    first.SetAddress(kRoot, page.PageNumber());
    first.Commit();
  }
  // On a busy machine, any program may be interrupted for a second. Its lease, which gives the machine the
  // right to write, must not expire in this time.
  if (machines > 1) WriterLease::times = {5, 20, 3000, 100};
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  pid_t programs[kPrograms];
  for (int i = 0; i < kPrograms; ++i) programs[i] = Start(i, random());
  const char* length = getenv("TEST_LENGTH");
  const auto end = std::chrono::steady_clock::now() +
                   std::chrono::seconds((machines > 1 ? 9 : 3) * (length ? std::stoi(length) : 1));
  int killed = 0;
  while (std::chrono::steady_clock::now() < end && log_->problem[0] == 0) {
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    const int victim = static_cast<int>(random() % kPrograms);
    kill(programs[victim], SIGKILL);
    waitpid(programs[victim], nullptr, 0);
    programs[victim] = Start(victim, random());
    ++killed;
  }
  // On a busy machine, all programs may have been killed before their first save.
  while (machines == 1 && log_->problem[0] == 0 && std::ranges::count(log_->saved, 0u))
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  for (pid_t program : programs) {
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
  }
  ASSERT_STREQ(log_->problem, "");

  CPageFileView& view = CPageFileView::Connect(kName, kInfobaseFile, kOpenForEditing);
  {
    CPageFileTransaction transaction(view, nullptr, {"Reader", kOpenForReading, false, false});
    const std::vector<uint32_t> counts = Check(transaction);
    for (int i = 0; i < kPrograms; ++i) {
      EXPECT_TRUE(counts[i] == log_->saved[i] || counts[i] == log_->begun[i])
          << "program " << i << ": " << counts[i] << ", not " << log_->saved[i] << " or " << log_->begun[i];
      EXPECT_TRUE(machines > 1 || counts[i] != 0);
    }
    RecordProperty("saves", static_cast<int>(std::accumulate(counts.begin(), counts.end(), 0u)));
  }
  // Crashed users on other machines are detected later.
  const int activeUsers = view.TestUserConnections();
  EXPECT_TRUE(machines > 1 || activeUsers == 0);
  view.Disconnect(kOpenForEditing);
  RecordProperty("killed", killed);
  RecordProperty("reads", static_cast<int>(log_->reads));
}

}  // namespace
}  // namespace storage
