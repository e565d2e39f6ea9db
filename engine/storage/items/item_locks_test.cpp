/*
 * Tests locks on items between users of one infobase, with the rivals running in processes of
 * their own. The fixture makes an infobase with one save, Open connects a user to it, and Take
 * tries a single lock and turns the outcome into a number that a test process can return. The
 * tests cover how a lock ends, what happens to foreign files with the names of lock files, a sole
 * writer without locks, and many users at once.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "common/exception.h"
#include "engine/storage/items/lock_scope.h"
#include "engine/storage/items/registry.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

constexpr char kName[] = "Manual.tav";
constexpr char kLocks[] = "Manual.LCK";

class ItemLocking : public platform::TestFolder {
 protected:
  ItemLocking() {
    CPageFileView& view = CPageFileView::Create(kName, kInfobaseFile, "", "");
    {
      // The block ends this transaction before a test opens the infobase again.
      CPageFileTransaction first(view, nullptr, {"maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      RegistryLongSave(first, "number", 1);
      first.Commit();
    }
  }
  static std::unique_ptr<CPageFileTransaction> Open(const std::string& user) {
    CPageFileView& view = CPageFileView::Connect(kName, kInfobaseFile, kOpenForEditing);
    return std::make_unique<CPageFileTransaction>(
        view, nullptr, CPageFileTransaction::Options{user, kOpenForEditing, false, true});
  }
};

// 1: taken, 0: somebody else has it.
template <class Lock>
int Take(CPageFileTransaction& user, const Lock& lock, bool commit = true) {
  CALockFileScope scope(user);
  try {
    scope.Lock(lock);
  } catch (const common::CException& error) {
    // Only a refusal that names Ben gives 0, so the rival in a test must be opened under that
    // name. Any other failure gives -1, which also spoils a sum of results.
    return error.GetText().find("is in use by user 'Ben'") != std::string::npos ? 0 : -1;
  }
  // Without this the lock ends with the scope, although it was granted and 1 is returned.
  if (commit) scope.Commit();
  return 1;
}

const CBLockRecord kRecord = CBLockRecord::Of({.position = {7, 1}});

TEST_F(ItemLocking, HasOneHolderUntilHeIsDoneOrDead) {
  std::unique_ptr<CPageFileTransaction> ben;
  enum { kOpen, kLockAll, kSave, kRollBack, kClose };
  const auto level = CBLockLevelName::Of({.name = std::string(200, 'n') + "1"});
  platform::TestProcess other({[&] { return (ben = Open("Ben")) != nullptr; },
                               [&] {
                                 // Adds up to 4 when each call returns 1: the record, the same
                                 // record again by its holder, the level name, and a lock that is
                                 // dropped at once.
                                 return Take(*ben, kRecord) + Take(*ben, kRecord) + Take(*ben, level) +
                                        Take(*ben, CBLockMisc::Of("not kept"), false);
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
  other.Do(kOpen);
  auto ann = Open("Ann");
  EXPECT_TRUE(std::filesystem::exists(kLocks));
  // kClose must come last, since kLockAll uses the transaction that it destroys.
  for (int end : {kSave, kRollBack, kClose}) {
    SCOPED_TRACE(end);
    EXPECT_EQ(other.Do(kLockAll), 4);
    EXPECT_EQ(Take(*ann, kRecord), 0);
    // The names differ only in their 201st character, yet Ben's lock on the first keeps Ann from
    // the second.
    EXPECT_EQ(Take(*ann, CBLockLevelName::Of({.name = std::string(200, 'n') + "2"})), 0);
    EXPECT_EQ(Take(*ann, CBLockMisc::Of("not kept")), 1);
    {
      CALockFileScope scope(*ann);
      EXPECT_TRUE(scope.IsLocked(kRecord));
      EXPECT_FALSE(scope.IsLockedByMe(kRecord));
      EXPECT_FALSE(scope.Unlock(kRecord));
      EXPECT_TRUE(scope.IsLockedByMe(CBLockMisc::Of("not kept")));
      EXPECT_TRUE(scope.Unlock(CBLockMisc::Of("not kept")));
      scope.Commit();
    }
    other.Do(end);
    EXPECT_EQ(Take(*ann, kRecord), 1);
    // Gives up Ann's lock on the record, which Ben must be able to take in the next round.
    ann->Rollback();
  }

  other.Do(kOpen);
  EXPECT_EQ(other.Do(kLockAll), 4);
  // Ben's process gets no chance to release anything, yet his locks must not outlive it.
  other.Kill();
  EXPECT_EQ(Take(*ann, kRecord), 1);
  ann.reset();
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

// The usual lock file name is taken by a foreign file and another by a link to one, so Ann has to
// lock under a different name. Both foreign files must keep their 4 bytes, which shows that
// nothing was written through the link either.
TEST_F(ItemLocking, LeavesFilesOfOthersAlone) {
  std::ofstream(kLocks) << "mine";
  std::ofstream("precious") << "keep";
  std::filesystem::create_symlink("precious", "Manual.L00");
  auto ann = Open("Ann");
  EXPECT_EQ(Take(*ann, kRecord), 1);
  EXPECT_NE(ann->GetView().GetControlFileMasks().lock, ".LCK");
  ann.reset();
  EXPECT_EQ(std::filesystem::file_size(kLocks), 4u);
  EXPECT_EQ(std::filesystem::file_size("precious"), 4u);
  // The infobase, the two foreign files and the link: Ann's own lock file is gone again.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 4);  // with the infobase
}

TEST_F(ItemLocking, IsNotNeededByASoleWriter) {
  CPageFileView& view = CPageFileView::Connect(kName, kInfobaseFile, kOpenAsSoleWriter);
  CPageFileTransaction ann(view, nullptr, {"Ann", kOpenWithoutItemLocks, false, true});
  EXPECT_EQ(Take(ann, kRecord), 1);
  CALockFileScope scope(ann);
  // No lock is recorded for anybody, but a sole writer still counts as the holder of every item
  // asked for here.
  EXPECT_FALSE(scope.IsLocked(kRecord));
  EXPECT_TRUE(scope.IsLockedByMe(kRecord));
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

// Programs that open, lock, commit and close all the time never hold one record together, and none of them
// fails. Each lock is proved by a file that only its holder may have.
TEST_F(ItemLocking, SurvivesManyWhoComeAndGo) {
  auto work = [](uint32_t seed) {
    return [seed] {
      std::mt19937 random(seed);
      int taken = 0;
      try {
        for (int i = 0; i < 60; ++i) {
          // All users share this name, so that Take reports a refusal by any of them as 0.
          auto user = Open("Ben");
          for (int j = random() % 4; j > 0; --j) {
            const uint32_t record = random() % 3 + 1;
            const int result = Take(*user, CBLockRecord::Of({.position = {record}}));
            if (result < 0) return -2;
            if (result == 0) continue;
            const std::string proof = std::to_string(record);
            platform::CFile file;
            // Creating fails if the file exists, so a second holder at the same time shows up as
            // -3. The file is removed while the lock is still held, before the next holder can
            // look for it.
            if (file.TryOpen(platform::kOpenCreateNew | platform::kOpenWrite, proof) != 0) return -3;
            file.Close();
            std::filesystem::remove(proof);
            ++taken;
          }
          // About half of the users end with a save, the others just by being destroyed; both ways
          // must free their locks.
          if (random() % 2) {
            user->StartSubtransaction();
            user->GetWriteControl();
            user->Commit();
          }
        }
      } catch (const common::CException& error) {
        fprintf(stderr, "%s\n", error.what());
        return -1;
      }
      return taken;
    };
  };
  platform::TestProcess first({work(1)}), second({work(2)}), third({work(3)});
  // All are started before the first is waited for, otherwise they would run one after another and
  // never compete.
  for (auto* process : {&first, &second, &third}) process->Begin(0);
  for (auto* process : {&first, &second, &third}) EXPECT_GT(process->Finish(), 0);
  EXPECT_FALSE(std::filesystem::exists(kLocks));
}

}  // namespace
}  // namespace storage
