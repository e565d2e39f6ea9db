#include <fcntl.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <sstream>
#include <thread>

#include "common/exception.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_lock_scope.h"
#include "platform/test_folder.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

constexpr char kName[] = "Manual.tav";
constexpr char kLocks[] = "Manual.LCK";

// The infobase is encrypted, so that the lock file must contain hashes instead of names.
const ENCRYPTIONINFO kSecurity{.mode = 2, .passPhrase = "Sesame"};

std::unique_ptr<CPageFileTransaction> Open(const std::string& user, const char* name = kName) {
  CPageFileView& view =
      CPageFileView::Connect(name, kInfobaseFile, kOpenForEditing, {&kSecurity, {}, nullptr, nullptr});
  return std::make_unique<CPageFileTransaction>(
      view, nullptr, CPageFileTransaction::Options{user, kOpenForEditing, false, true});
}

class ItemLocking : public platform::TestFolder {
 protected:
  ItemLocking() {
    CPageFileView& view =
        CPageFileView::Create(kName, kInfobaseFile, "", "", nullptr, {&kSecurity, {}, nullptr, nullptr});
    {
      CPageFileTransaction first(view, nullptr, {"maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      RegistryLongSave(first, "number", 1);
      first.Commit();
    }
  }
};

// Tries to lock an item. Returns 1 if this succeeded, 0 if Ben has already locked the item, and -1 after any
// other error.
template <class Lock>
int TryLock(CPageFileTransaction& user, const Lock& lock, bool commit = true) {
  CALockFileScope scope(user);
  try {
    scope.Lock(lock);
  } catch (const common::CException& error) {
    return error.GetText().find("is in use by user 'Ben'") != std::string::npos ? 0 : -1;
  }
  if (commit) scope.Commit();
  return 1;
}

const CBLockRecord kRecord = CBLockRecord::MakeLock({.position = {7, 1}});

TEST_F(ItemLocking, KeepsLockUntilHolderIsDoneOrCrashes) {
  std::unique_ptr<CPageFileTransaction> ben;
  enum { kOpen, kLockAll, kSave, kRollBack, kClose };
  const auto level = CBLockLevelName::MakeLock({.name = std::string(200, 'n') + "1"});
  platform::TestProcess other({[&] { return (ben = Open("Ben")) != nullptr; },
                               [&] {
                                 return TryLock(*ben, kRecord) + TryLock(*ben, kRecord) +
                                        TryLock(*ben, level) +
                                        TryLock(*ben, CBLockMisc::MakeLock("not kept"), false);
                               },
                               [&] {
                                 ben->StartSubtransaction();
                                 return static_cast<int>(ben->Commit());
                               },
                               [&] { return static_cast<int>(ben->Rollback()); },
                               [&] {
                                 ben.reset();
                                 return 1;
                               }});
  other.RunStep(kOpen);
  auto ann = Open("Ann");
  EXPECT_TRUE(std::filesystem::exists(kLocks));
  for (int end : {kSave, kRollBack, kClose}) {
    SCOPED_TRACE(end);
    EXPECT_EQ(other.RunStep(kLockAll), 4);
    EXPECT_EQ(TryLock(*ann, kRecord), 0);
    EXPECT_EQ(TryLock(*ann, CBLockLevelName::MakeLock({.name = std::string(200, 'n') + "2"})), 0);
    EXPECT_EQ(TryLock(*ann, CBLockMisc::MakeLock("not kept")), 1);
    {
      CALockFileScope scope(*ann);
      EXPECT_TRUE(scope.IsLocked(kRecord));
      EXPECT_FALSE(scope.IsLockedByMe(kRecord));
      EXPECT_FALSE(scope.Unlock(kRecord));
      EXPECT_TRUE(scope.IsLockedByMe(CBLockMisc::MakeLock("not kept")));
      EXPECT_TRUE(scope.Unlock(CBLockMisc::MakeLock("not kept")));
      scope.Commit();
    }
    other.RunStep(end);
    EXPECT_EQ(TryLock(*ann, kRecord), 1);
    ann->Rollback();
  }

  other.RunStep(kOpen);
  EXPECT_EQ(other.RunStep(kLockAll), 4);
  other.Kill();
  EXPECT_EQ(TryLock(*ann, kRecord), 1);
  ann.reset();
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

TEST_F(ItemLocking, ReleasesLocksOfCrashedUserEvenIfNextLockFails) {
  std::unique_ptr<CPageFileTransaction> user;
  const auto others = CBLockRecord::MakeLock({.position = {8}});
  const auto take = [&user](const CBLockRecord& lock) {
    return [&user, &lock] { return TryLock(*(user = Open("Ben")), lock); };
  };
  platform::TestProcess dead({take(kRecord)}), alive({take(others)}), next({[&] {
    user = Open("Cleo");
    return static_cast<int>(user->GetUserID());
  }});
  EXPECT_EQ(dead.RunStep(0), 1);
  EXPECT_EQ(alive.RunStep(0), 1);
  auto ann = Open("Ann");
  dead.Kill();
  {
    CALockFileScope scope(*ann);
    scope.Lock(kRecord);
    EXPECT_THROW(scope.Lock(others), common::CException);
  }
  EXPECT_LT(next.RunStep(0), ann->GetUserID());  // Cleo got the crashed user's slot
  EXPECT_EQ(TryLock(*ann, kRecord), 1);
}

TEST_F(ItemLocking, KeepsUnrelatedFiles) {
  std::ofstream(kLocks) << "mine";
  std::ofstream("precious") << "keep";
  std::filesystem::create_symlink("precious", "Manual.L00");
  auto ann = Open("Ann");
  EXPECT_EQ(TryLock(*ann, kRecord), 1);
  EXPECT_NE(ann->GetView().GetControlFileMasks().lock, ".LCK");
  ann.reset();
  EXPECT_EQ(std::filesystem::file_size(kLocks), 4u);
  EXPECT_EQ(std::filesystem::file_size("precious"), 4u);
  // These are the three unrelated files and the infobase.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 4);
}

// Creates a broken symbolic link at the moment when the lock file is created. To the program, this looks like
// a lock file that another program has created and immediately deleted.
class TemporaryNameConflict final : public platform::FileJournal {
  int OnCreate(const std::string& path) override {
    if (path.ends_with(kLocks)) std::filesystem::create_symlink("nothing", path);
    return 0;
  }
};

TEST_F(ItemLocking, ChoosesNewNameEvenIfFirstIsFreeAgain) {
  TemporaryNameConflict other;
  platform::SetFileJournal(&other);
  EXPECT_EQ(TryLock(*Open("Ann"), kRecord), 1);
  platform::SetFileJournal(nullptr);
}

TEST_F(ItemLocking, SeparatesLocksOfCopies) {
  auto ben = Open("Ben");
  EXPECT_EQ(TryLock(*ben, kRecord), 1);
  std::filesystem::copy(kName, "Manual.bak");
  auto ann = Open("Ann", "Manual.bak");
  EXPECT_EQ(TryLock(*ann, kRecord), 1);
  ann.reset();
  ann = Open("Ann");
  EXPECT_EQ(TryLock(*ann, kRecord), 0);
}

TEST_F(ItemLocking, IsNotNeededForSingleWriter) {
  CPageFileView& view =
      CPageFileView::Connect(kName, kInfobaseFile, kOpenAsSoleWriter, {&kSecurity, {}, nullptr, nullptr});
  CPageFileTransaction ann(view, nullptr, {"Ann", kOpenWithoutItemLocks, false, true});
  EXPECT_EQ(TryLock(ann, kRecord), 1);
  CALockFileScope scope(ann);
  EXPECT_FALSE(scope.IsLocked(kRecord));
  EXPECT_TRUE(scope.IsLockedByMe(kRecord));
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

TEST_F(ItemLocking, OpensLockFileOnlyForNewLocks) {
  auto ben = Open("Ben");
  EXPECT_EQ(TryLock(*ben, kRecord), 1);
  std::filesystem::rename(kLocks, "away");
  EXPECT_EQ(TryLock(*ben, kRecord), 1);
  EXPECT_EQ(TryLock(*ben, CBLockRecord::MakeLock({.position = {8}})), -1);
  std::filesystem::rename("away", kLocks);

  // The lock must still exist after Ben has been the only writer for a while.
  ASSERT_TRUE(ben->ChangeAccess(kOpenAsSoleWriter) && ben->ChangeAccess(kOpenForEditing));
  platform::TestProcess ann({[] { return TryLock(*Open("Ann"), kRecord); }});
  EXPECT_EQ(ann.RunStep(0), 0);
}

// Repeatedly opens the infobase, locks some records, commits and closes it. Returns the number of locks
// taken, or a negative number after an error. If `verifiesLocks` is true, the function also creates a file
// for each lock, which fails if another process holds the same lock.
int OpenLockAndClose(uint32_t seed, int times, bool verifiesLocks) {
  std::mt19937 random(seed);
  int taken = 0;
  try {
    for (int i = 0; i < times; ++i) {
      auto user = Open("Ben");
      std::set<std::string> held;
      for (uint32_t j = random() % 5; j > 0; --j) {
        const uint32_t record = random() % 3 + 1;
        const int result = TryLock(*user, CBLockRecord::MakeLock({.position = {record}}));
        if (result < 0) return -2;
        if (result == 0 || !held.insert(std::to_string(record)).second) continue;
        platform::CFile proof;
        if (verifiesLocks &&
            proof.TryOpen(platform::kOpenCreateNew | platform::kOpenWrite, std::to_string(record)))
          return -3;
        ++taken;
      }
      for (const std::string& record : held) std::filesystem::remove(record);
      if (random() % 2) {
        user->StartSubtransaction();
        RegistryLongSave(*user, "number", random());
        user->Commit();
      }
    }
  } catch (const common::CException& error) {
    fprintf(stderr, "%s\n", error.what());
    return -1;
  }
  return taken;
}

TEST_F(ItemLocking, WorksWhileUsersComeAndGo) {
  auto work = [](uint32_t seed) { return [seed] { return OpenLockAndClose(seed, 50, true); }; };
  platform::TestProcess first({work(1)}), second({work(2)}), third({work(3)});
  for (auto* process : {&first, &second, &third}) process->StartStep(0);
  for (auto* process : {&first, &second, &third}) EXPECT_GT(process->WaitForResult(), 0);
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

TEST_F(ItemLocking, SurvivesCrashesAtAnyTime) {
  platform::TestProcess steady({[] { return OpenLockAndClose(1, 150, false); }});
  steady.StartStep(0);
  std::mt19937 random(7);
  for (uint32_t i = 0; i < 25; ++i) {
    platform::TestProcess victim({[i] { return OpenLockAndClose(i, 100000, false); }});
    victim.StartStep(0);
    usleep(random() % 12000);
    victim.Kill();
  }
  EXPECT_GT(steady.WaitForResult(), 0);
  auto ann = Open("Ann");
  for (uint32_t record = 1; record <= 3; ++record)
    EXPECT_EQ(TryLock(*ann, CBLockRecord::MakeLock({.position = {record}})), 1);
  ann.reset();
  EXPECT_FALSE(std::filesystem::exists(kLocks));
  // If a program is killed between creating and naming an undo file, the file stays until another program
  // needs its number.
  EXPECT_LE(std::distance(std::filesystem::directory_iterator("."), {}), 4);
}

// Ends the process instead of performing a write.
class CrashAtWrite : public platform::FileJournal {
 public:
  explicit CrashAtWrite(int writesBefore) : left_(writesBefore) {}
  int OnWrite(const std::string&, uint64_t, const void*, size_t) override {
    if (left_-- == 0) _exit(1);
    return 0;
  }

 private:
  int left_;
};

TEST_F(ItemLocking, SurvivesCrashBeforeEachWrite) {
  int writes = 0;
  for (bool isAlive = false; !isAlive; ++writes) {
    SCOPED_TRACE(writes);
    std::unique_ptr<CPageFileTransaction> user;
    platform::TestProcess ann({[&] { return TryLock(*(user = Open("Ann")), CBLockMisc::MakeLock("hers")); },
                               [&] { return TryLock(*user, kRecord); }});
    platform::TestProcess ben({[&] {
      user = Open("Ben");
      platform::SetFileJournal(new CrashAtWrite(writes));
      return TryLock(*user, kRecord);
    }});
    EXPECT_EQ(ann.RunStep(0), 1);
    try {
      isAlive = ben.RunStep(0) == 1;
    } catch (const std::runtime_error&) {
      ASSERT_EQ(ann.RunStep(1), 1);
    }
  }
  EXPECT_GT(writes, 5);
}

// Like CrashAtWrite, but also simulates a folder with the sticky bit in which all lock files belong to other
// users, so that they can't be deleted.
class CrashInSharedFolder final : public CrashAtWrite {
 public:
  using CrashAtWrite::CrashAtWrite;
  int OnDelete(const std::string& path) override {
    return path.find(".L") == std::string::npos ? 0 : platform::kAccessDenied;
  }
};

TEST_F(ItemLocking, OverwritesLeftoverFileItCannotDelete) {
  constexpr int kNever = -1;
  int writes = 0;
  for (bool isAlive = false; !isAlive; ++writes) {
    SCOPED_TRACE(writes);
    std::unique_ptr<CPageFileTransaction> user;
    platform::TestProcess ben({[&] {
      platform::SetFileJournal(new CrashInSharedFolder(writes));
      return TryLock(*(user = Open("Ben")), kRecord);
    }});
    try {
      isAlive = ben.RunStep(0) == 1;
    } catch (const std::runtime_error&) {  // the process has ended
    }
    ben.Kill();
    CrashInSharedFolder folder(kNever);
    platform::SetFileJournal(&folder);
    EXPECT_EQ(TryLock(*Open("Ann"), kRecord), 1);
    platform::SetFileJournal(nullptr);
    int lockFiles = 0;
    for (const auto& file : std::filesystem::directory_iterator("."))
      lockFiles += file.path().extension().string().starts_with(".L");
    ASSERT_EQ(lockFiles, 1);
  }
  EXPECT_GT(writes, 5);
}

TEST_F(ItemLocking, ExplainsThatFolderIsReadOnly) {
  using std::filesystem::perms;
  std::filesystem::permissions(kName, perms(0666));
  std::filesystem::permissions(folder_, perms(0555));
  platform::TestProcess ben({[&] {
    constexpr uid_t kNobody = 65534;
    if (geteuid() == 0 && setuid(kNobody) != 0) return 0;
    try {
      Open("Ben");
    } catch (const common::CException& error) {
      return int{error.GetText().starts_with("You can read")};
    }
    return 0;
  }});
  EXPECT_EQ(ben.RunStep(0), 1);
  std::filesystem::permissions(folder_, perms(0755));
}

// Another user who can write to the folder keeps replacing the old lock file with a link to another file.
TEST_F(ItemLocking, NeverFollowsLinkThatReplacesLeftoverFile) {
  CrashInSharedFolder folder(-1);  // no process ends here, but Ann's lock file can't be deleted
  platform::SetFileJournal(&folder);
  Open("Ann");
  std::filesystem::copy(kName, "before.tav");
  std::ofstream("precious") << "keep";
  std::filesystem::create_symlink("precious", "link");
  std::atomic<bool> isOver = false;
  std::thread colleague([&isOver] {
    while (!isOver) renameat2(AT_FDCWD, "link", AT_FDCWD, kLocks, RENAME_EXCHANGE);
  });
  for (int i = 0; i < 300 && std::filesystem::file_size("precious") == 4; ++i) {
    std::filesystem::copy("before.tav", kName, std::filesystem::copy_options::overwrite_existing);
    try {
      Open("Ann");
    } catch (const common::CException&) {  // the lock file was replaced while Ann was using it
    }
  }
  isOver = true;
  colleague.join();
  platform::SetFileJournal(nullptr);
  EXPECT_EQ(std::filesystem::file_size("precious"), 4u);
}

void CopyFile(const char* from, const char* to) {
  std::filesystem::copy(from, to, std::filesystem::copy_options::overwrite_existing);
}

void ChangeNumber(CPageFileTransaction& user, uint32_t number) {
  user.FlushCache();
  user.StartSubtransaction();
  RegistryLongSave(user, "number", number);
}

// A backup that was made while somebody was editing contains a user table. The user who is saving must not be
// confused with the user who has the same slot in that table.
TEST_F(ItemLocking, RejectsSaveAfterBackupWasCopiedOverFile) {
  for (const bool isSameUser : {false, true}) {
    SCOPED_TRACE(isSameUser);
    auto user = Open("Ann");
    ChangeNumber(*user, 2);
    CopyFile(kName, "backup.tav");
    user->Commit();
    if (isSameUser) {
      CopyFile("backup.tav", kName);
      EXPECT_THROW(ChangeNumber(*user, 3), common::CException);
    } else {
      user.reset();
      user = Open("Ben");
      ChangeNumber(*user, 3);
      CopyFile("backup.tav", kName);
      EXPECT_THROW(user->Commit(), common::CException);
    }
    user.reset();
    EXPECT_EQ(RegistryLongRetrieve(*Open("Cleo"), "number"), 1u);
  }
}

// Ann and Ben have both saved once since the backup was made, so their files have the same version number.
TEST_F(ItemLocking, RejectsSaveAfterOtherUserSavedInBackup) {
  CopyFile(kName, "backup.tav");
  platform::TestProcess other({[] {
    const auto ben = Open("Ben");
    ChangeNumber(*ben, 3);
    return ben->Commit();
  }});
  auto ann = Open("Ann");
  ChangeNumber(*ann, 2);
  ann->Commit();
  EXPECT_EQ(RegistryLongRetrieve(*ann, "number"), 2u);
  ann->ChangeAccess(kOpenForReading);
  CopyFile("backup.tav", kName);
  other.RunStep(0);
  ann->ChangeAccess(kOpenForEditing);
  for (int tries = 0; tries < 2; ++tries) {
    EXPECT_THROW(ChangeNumber(*ann, 4), common::CException);
    ann->Rollback(true);
  }
  EXPECT_EQ(RegistryLongRetrieve(*ann, "number"), 3u);
  ann.reset();
  EXPECT_EQ(RegistryLongRetrieve(*Open("Cleo"), "number"), 3u);
}

// Makes another program read a file each time this program writes to it.
class ReadDuringWrites final : public platform::FileJournal {
 public:
  ReadDuringWrites(platform::TestNetworkFolder& network, platform::TestProcess& other, const char* file,
                   uint64_t from = 0)
      : network_(network), other_(other), file_(file), from_(from) {
    platform::SetFileJournal(this);
  }
  ~ReadDuringWrites() override { platform::SetFileJournal(nullptr); }
  int OnWrite(const std::string& path, uint64_t offset, const void*, size_t) override {
    if (!path.ends_with(file_) || offset < from_) return 0;
    if (reads++ > 0) other_.WaitForResult();
    network_.DelayNextWrite();
    other_.StartStep(0);
    return 0;
  }

  int reads = 0;

 private:
  platform::TestNetworkFolder& network_;
  platform::TestProcess& other_;
  const std::string file_;
  const uint64_t from_;
};

// In some network folders, a read can overtake a write. The system then caches the old content for all
// programs.
TEST_F(ItemLocking, ReadersDoNotDisturbWriters) {
  constexpr char kFar[] = "far/Manual.tav";
  std::filesystem::create_directory("server");
  std::filesystem::rename(kName, "server/Manual.tav");
  platform::TestNetworkFolder network("server", "far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  platform::TestProcess opens({[&] {
    CPageFileView::Connect(kFar, kInfobaseFile, kOpenForEditing, {&kSecurity, {}, nullptr, nullptr})
        .Disconnect(kOpenForEditing);
    return 1;
  }});
  platform::TestProcess verifies({[&] {
    PageFile::VerifyIsInfobase(kFar);
    return 1;
  }});
  platform::TestProcess copies({[&] {
    std::ostringstream() << std::ifstream(kFar).rdbuf();
    return 1;
  }});
  auto ann = Open("Ann", kFar);
  {
    const ReadDuringWrites locks(network, opens, ".LCK");
    EXPECT_EQ(TryLock(*ann, kRecord), 1);
    EXPECT_GT(locks.reads, 3);
  }
  const auto save = [&ann](uint32_t number) {
    ann->StartSubtransaction();
    RegistryLongSave(*ann, std::to_string(number), number);
    ann->Commit();
  };
  {
    const ReadDuringWrites infobase(network, verifies, ".tav");
    for (const uint32_t number : {1, 2, 3}) save(number);
    EXPECT_GT(infobase.reads, 3);
  }
  {
    const ReadDuringWrites pages(network, copies, ".tav", 2 * kPageSize);
    for (const uint32_t number : {4, 5, 6}) save(number);
    EXPECT_GE(pages.reads, 3);
  }
  for (uint32_t number = 1; number <= 6; ++number)
    EXPECT_EQ(RegistryLongRetrieve(*ann, std::to_string(number)), number);
}

}  // namespace
}  // namespace storage
