// Several machines use the same infobase in a network folder that hides their locks from each other.
#include "engine/storage/infobase_file/writer_lease.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <chrono>
#include <fstream>
#include <thread>

#include "common/exception.h"
#include "common/test_message_matching.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_values.h"
#include "language/enu/strings.h"
#include "platform/test_folder.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

constexpr char kName[] = "a.tav";
constexpr int kRefused = -1, kTakenOver = -2, kHasOtherName = -3, kFailed = -4;

// Kills the program in the middle of a save, after it has written the changed pages and before it writes the
// header.
class KillInSave : public platform::FileJournal {
  int OnWrite(const std::string& path, uint64_t offset, const void*, size_t) override {
    if (path.ends_with(kName) && offset >= kFirstDataPage * kPageSize)
      isInPages_ = true;
    else if (isInPages_ && path.ends_with(kName))
      raise(SIGKILL);
    return 0;
  }
  bool isInPages_ = false;
};

// A program that keeps the infobase open. The infobase contains a number, which every save increases by 1.
class Program {
 public:
  explicit Program(std::string name) : name_(std::move(name)) {}
  int Begin() {
    if (!open_) {
      CPageFileView& view = CPageFileView::Connect(name_, kInfobaseFile, kOpenForReading);
      open_ = std::make_unique<CPageFileTransaction>(
          view, nullptr, CPageFileTransaction::Options{"Anna", kOpenForReading, false, true});
    }
    open_->FlushCache();
    return open_->ChangeAccess(kOpenForEditing) ? Read() : 0;
  }
  int Save() {
    open_->StartSubtransaction();
    open_->GetWriteControl();
    const auto number = static_cast<uint8_t>(Read() + 1);
    open_->GetCallbacks()->SaveValue("number", {&number, 1});
    open_->Commit();
    return number;
  }
  int End() {
    open_.reset();
    return 0;
  }
  int Read() { return open_->GetCallbacks()->ReadValue("number")->front(); }

 private:
  const std::string name_;
  std::unique_ptr<CPageFileTransaction> open_;
};

enum Step { kBegin, kSave, kEnd, kCrashInSave };

// Lets another program start editing just before this one creates its lease file.
class BeginBeforeLeaseIsCreated : public platform::FileJournal {
 public:
  explicit BeginBeforeLeaseIsCreated(platform::TestProcess& other) : other_(other) {}

 private:
  int OnCreate(const std::string& path) override {
    if (path.ends_with(".editor")) other_.RunStep(kBegin);
    return 0;
  }
  platform::TestProcess& other_;
};

// Returns the number that the infobase contains, or a negative number for each kind of error.
int Try(const std::function<int()>& run) {
  try {
    return run();
  } catch (const common::CException& error) {
    if (error.GetCode() == 7) return Try(run);  // TAV_CHANGED: another program has saved
    const std::string& text = error.GetText();
    const bool namesEditor = text.find("'Anna'") != std::string::npos;
    if (namesEditor && common::ContainsMessage(text, msg::kEditedElsewhere)) return kRefused;
    if (common::ContainsMessage(text, msg::kTakenOver)) return kTakenOver;
    if (namesEditor && common::ContainsMessage(text, msg::kEditedUnderOtherName)) return kHasOtherName;
    fprintf(stderr, "%s\n", text.c_str());
    return kFailed;
  }
}

platform::TestProcess::Steps StepsOn(uint8_t machine, const std::string& name = kName) {
  const auto program = std::make_shared<Program>(name);
  const auto on = [=](auto run) {
    return [=] {
      platform::SetTestMachineId(machine);
      return Try([&] { return run(*program); });
    };
  };
  return {on([](Program& p) { return p.Begin(); }), on([](Program& p) { return p.Save(); }),
          on([](Program& p) { return p.End(); }), on([](Program& p) {
            static KillInSave kill;
            platform::SetFileJournal(&kill);
            return p.Save();
          })};
}

class WriterLeaseTest : public platform::TestFolder {
 protected:
  WriterLeaseTest() {
    TestValues::Install();
    Make();
    // On a busy machine, any program may be interrupted for a second. Its lease, which gives the machine the
    // right to write, must not expire in this time.
    WriterLease::times = {5, 20, 3000, 100};
  }
  ~WriterLeaseTest() override {
    WriterLease::times = {};
    SetTransactionCallbacksFactory(nullptr);
  }
  static void Make() {
    CPageFileView& view = CPageFileView::Create(kName, kInfobaseFile, "", "ENU");
    CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
    first.StartSubtransaction();
    first.SetStream(3, {});
    const uint8_t number = 1;
    first.GetCallbacks()->SaveValue("number", {&number, 1});
    first.Commit();
  }
  static void WaitForExpiration() {
    std::this_thread::sleep_for(std::chrono::milliseconds(WriterLease::times.expirationTime + 200));
  }
  static void WaitForHeartbeats(uint32_t number) {
    std::this_thread::sleep_for(
        std::chrono::milliseconds(number * WriterLease::times.heartbeatInterval + 200));
  }
  static bool HasLeaseFile() { return std::filesystem::exists(".a.tav.editor"); }
};

class TwoMachinesTest : public WriterLeaseTest, public testing::WithParamInterface<uint8_t> {};

TEST_P(TwoMachinesTest, IdleEditorKeepsLease) {
  platform::TestProcess first(StepsOn(GetParam())), neighbor(StepsOn(GetParam())), second(StepsOn(2));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(second.RunStep(kBegin), kRefused);
    WaitForExpiration();
  }
  EXPECT_TRUE(HasLeaseFile());
  EXPECT_EQ(neighbor.RunStep(kBegin), 1) << "several programs on one machine may edit";
  EXPECT_EQ(first.RunStep(kSave), 2);
  first.RunStep(kEnd);
  EXPECT_EQ(second.RunStep(kBegin), kRefused);
  EXPECT_EQ(neighbor.RunStep(kSave), 3);
  neighbor.RunStep(kEnd);
  EXPECT_EQ(second.RunStep(kBegin), 3);
  EXPECT_EQ(first.RunStep(kBegin), kRefused);
  EXPECT_EQ(second.RunStep(kSave), 4);
  second.RunStep(kEnd);
  EXPECT_FALSE(HasLeaseFile());
}

TEST_P(TwoMachinesTest, UndoesInterruptedSaveWhenLeaseHasExpired) {
  platform::TestProcess first(StepsOn(GetParam())), second(StepsOn(2));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  first.StartStep(kCrashInSave);
  EXPECT_THROW(first.WaitForResult(), std::runtime_error);
  EXPECT_EQ(second.RunStep(kBegin), 1)
      << "waits for the lease to expire, because the save must be undone first";
  EXPECT_EQ(second.RunStep(kSave), 2);
  second.RunStep(kEnd);
  EXPECT_FALSE(HasLeaseFile());
}

TEST_P(TwoMachinesTest, UndoesInterruptedSaveOnSameMachineAtOnce) {
  platform::TestProcess first(StepsOn(GetParam())), second(StepsOn(GetParam()));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  first.StartStep(kCrashInSave);
  EXPECT_THROW(first.WaitForResult(), std::runtime_error);
  EXPECT_EQ(second.RunStep(kBegin), 1);
}

TEST_P(TwoMachinesTest, SuspendedMachineStopsWritingAfterTakeover) {
  // With this interval, the lease file is updated only when the program writes to the infobase. Otherwise,
  // the first program might be stopped in the middle of an update. It would later complete the update, and
  // overwrite the lease file that the second program has created in the meantime.
  WriterLease::times.heartbeatInterval = 60000;
  platform::TestProcess first(StepsOn(GetParam())), second(StepsOn(2));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  first.Stop();
  EXPECT_EQ(second.RunStep(kBegin), kRefused);
  WaitForExpiration();
  first.Resume();
  EXPECT_EQ(first.RunStep(kSave), 2) << "nobody has taken over the lease";

  first.Stop();
  EXPECT_EQ(second.RunStep(kBegin), kRefused);
  WaitForExpiration();
  EXPECT_EQ(second.RunStep(kBegin), 2);
  EXPECT_EQ(second.RunStep(kSave), 3);
  first.Resume();
  EXPECT_EQ(first.RunStep(kSave), kTakenOver);
  first.RunStep(kEnd);
  EXPECT_EQ(second.RunStep(kSave), 4);
  second.RunStep(kEnd);
  EXPECT_EQ(first.RunStep(kBegin), 4);

  first.Stop();
  EXPECT_EQ(second.RunStep(kBegin), kRefused);
  WaitForExpiration();
  EXPECT_EQ(second.RunStep(kBegin), 4);
  second.RunStep(kEnd);
  first.Resume();
  EXPECT_EQ(first.RunStep(kSave), kTakenOver) << "the other machine took over, and has ended since";
  first.RunStep(kEnd);
  EXPECT_EQ(first.RunStep(kBegin), 4);
}

TEST_P(TwoMachinesTest, OneProgramEditsFileWithHardLinks) {
  std::filesystem::create_hard_link(kName, "b.tav");
  platform::TestProcess first(StepsOn(GetParam())), second(StepsOn(GetParam(), "b.tav"));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  EXPECT_EQ(second.RunStep(kBegin), kHasOtherName);
  EXPECT_EQ(first.RunStep(kSave), 2);
  first.RunStep(kEnd);
  EXPECT_EQ(second.RunStep(kBegin), 2);
  EXPECT_EQ(first.RunStep(kBegin), kHasOtherName);
  EXPECT_EQ(second.RunStep(kSave), 3);
}

TEST_F(WriterLeaseTest, DeletesFilesOfCrashedProgramViaOtherPath) {
  std::filesystem::create_directory_symlink(".", "here");
  platform::TestProcess first(StepsOn(0)), second(StepsOn(0, "here/a.tav"));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  first.StartStep(kCrashInSave);
  EXPECT_THROW(first.WaitForResult(), std::runtime_error);
  EXPECT_EQ(second.RunStep(kBegin), 1);
  second.RunStep(kEnd);
  const std::filesystem::directory_iterator files(".");
  EXPECT_EQ(std::distance(begin(files), end(files)), 2) << "the infobase and the link";
}

TEST_F(WriterLeaseTest, LocalUserIgnoresForeignFileInPlaceOfLease) {
  const std::filesystem::path lease = ".a.tav.editor";
  const std::function<void()> otherFiles[] = {
      [&] { std::filesystem::create_directory(lease); }, [&] { std::filesystem::create_symlink("x", lease); },
      [&] { std::ofstream(lease) << "a note"; }, [&] { mkfifo(lease.c_str(), 0600); }};
  for (int number = 1; const auto& create : otherFiles) {
    create();
    platform::TestProcess user(StepsOn(0));
    EXPECT_EQ(user.RunStep(kBegin), number);
    EXPECT_EQ(user.RunStep(kSave), ++number);
    user.RunStep(kEnd);
    EXPECT_TRUE(std::filesystem::remove(lease));
  }
}

TEST_F(WriterLeaseTest, LocalUserKeepsInfobaseWhenOtherMachineGivesUp) {
  // With this interval, the other machine gives up before the first one checks the lease file for the second
  // time.
  WriterLease::times.heartbeatInterval = 2000;
  platform::TestProcess first(StepsOn(0)), second({[&first, begin = StepsOn(2)[kBegin]] {
    static BeginBeforeLeaseIsCreated journal(first);
    platform::SetFileJournal(&journal);
    return begin();
  }});
  EXPECT_EQ(second.RunStep(0), kRefused) << "the first user has started after the check";
  WaitForHeartbeats(2);
  EXPECT_EQ(first.RunStep(kSave), 2);
  EXPECT_FALSE(HasLeaseFile());
}

TEST_F(WriterLeaseTest, LocalUserKeepsInfobaseWhileOtherMachineCreatesLease) {
  platform::TestProcess first(StepsOn(0));
  EXPECT_EQ(first.RunStep(kBegin), 1);
  std::ofstream(".a.tav.editor").flush();
  WaitForHeartbeats(10);
  EXPECT_EQ(first.RunStep(kSave), 2);
  first.RunStep(kEnd);
  EXPECT_FALSE(HasLeaseFile()) << "the local user has taken over the lease file";
}

class LeaseFileTest : public WriterLeaseTest {
 protected:
  void SetUp() override {
    if (!networkFolder_.IsPossible()) GTEST_SKIP() << "this user cannot mount";
    // With this interval, the owner of a lease file doesn't update it during the test.
    WriterLease::times = {5, 60000, 300, 100};
  }
  static std::unique_ptr<WriterLease> CreateLease(uint8_t machine, const std::string& infobase) {
    platform::SetTestMachineId(machine);
    auto lease = std::make_unique<WriterLease>(infobase);
    platform::SetTestMachineId(0);
    return lease;
  }
  platform::TestNetworkFolder networkFolder_{".", "far"};
  const std::unique_ptr<WriterLease> first_ = CreateLease(1, kName), second_ = CreateLease(2, "far/a.tav");
};

TEST_F(LeaseFileTest, OnlyOneOfTwoSimultaneousEditorsMayWrite) {
  EXPECT_EQ(first_->Acquire("Anna", false), 0);
  // The second machine doesn't see the lease file yet, as if it had just been created.
  networkFolder_.HideNextName();
  EXPECT_EQ(second_->Acquire("Bert", false), platform::kSharingViolation);
  EXPECT_EQ(second_->GetHolderName(), "Anna");
}

TEST_F(LeaseFileTest, ReplacesExpiredLeaseThatCannotBeWritten) {
  EXPECT_EQ(first_->Acquire("Anna", false), 0);
  networkFolder_.DenyOpeningForWrite();
  EXPECT_EQ(second_->Acquire("Bert", false), platform::kSharingViolation);
  std::this_thread::sleep_for(std::chrono::milliseconds(WriterLease::times.expirationTime + 100));
  EXPECT_EQ(second_->Acquire("Bert", false), 0);
  EXPECT_FALSE(first_->CanWriteNow()) << "another machine has taken over";
}

TEST_F(WriterLeaseTest, KeepsLeaseWhileFolderIsNotMounted) {
  std::filesystem::create_directory("far");
  std::filesystem::rename(kName, "far/a.tav");
  platform::SetTestMachineId(1);
  WriterLease lease("far/a.tav");
  platform::SetTestMachineId(0);
  EXPECT_EQ(lease.Acquire("Anna", false), 0);
  std::filesystem::rename("far", "unmounted");
  WaitForHeartbeats(3);
  std::filesystem::rename("unmounted", "far");
  EXPECT_TRUE(lease.CanWriteNow());
  lease.Release(true);
}

TEST_F(WriterLeaseTest, ForkedProcessDoesNotWaitForHeartbeatThread) {
  WriterLease::times.heartbeatInterval = 1;
  platform::SetTestMachineId(1);
  // This program has a lease file, which it updates continuously.
  WriterLease lease(kName);
  platform::SetTestMachineId(0);
  EXPECT_EQ(lease.Acquire("Maker", false), 0);
  for (int i = 0; i < 100; ++i) {
    platform::TestProcess copy({[&lease] {
      alarm(10);
      return int{lease.IsAcquired()};
    }});
    ASSERT_EQ(copy.RunStep(0), 1);
  }
  lease.Release(true);
}

// The parameter is the number of the first user's machine. Machine 0 stores the infobase on its own disk, and
// machine 1 opens it through the network.
INSTANTIATE_TEST_SUITE_P(FirstMachine, TwoMachinesTest, testing::Values(0, 1));

}  // namespace
}  // namespace storage
