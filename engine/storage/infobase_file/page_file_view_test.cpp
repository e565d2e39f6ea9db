/*
 * Checks how the users, connections, item locks, IDs and page versions of one file behave when
 * several processes open it, save it, crash or have another copy put over it. The tests start from
 * a file that the fixture has created and saved once. Other programs are played by child
 * processes, which run numbered steps on request and report one number per step, so that the test
 * decides the order of events. Killing such a process stands for a crash. The parent then checks
 * through its own view, or by reading the file directly, what the others have left behind.
 */
#include "engine/storage/infobase_file/page_file_view.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <ranges>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_values.h"
#include "platform/clock.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

constexpr char kName[] = "a.tav";

// The factories are global, so the destructor resets them. Otherwise the fake item locks that one
// test installs would still be used by the next test.
class PageFileViewTest : public platform::TestFolder {
 protected:
  PageFileViewTest() { TestValues::Install(); }
  ~PageFileViewTest() override {
    SetTransactionCallbacksFactory(nullptr);
    SetItemLocksFactory(nullptr);
  }
  // Leaves a complete file to which this process has no connection. The commit is needed, because
  // a file that was never saved is deleted together with its view.
  static void Make(const std::string& name = kName) {
    CPageFileView& view = CPageFileView::Create(name, kInfobaseFile, "Title", "ENU");
    // The last option is true where the transaction also ends the connection of its view. Where it
    // is false, the test calls `Disconnect` itself.
    CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
    first.StartSubtransaction();
    first.SetStream(3, {});
    first.Commit();
  }
  // Each call adds a connection, even if the view already exists. It must be ended with the type
  // that the connection has by then, which `ChangeAccess` may have changed.
  static CPageFileView& Open(TAV_OPENTYPE type = kOpenForEditing) {
    return CPageFileView::Connect(kName, kInfobaseFile, type);
  }
};

// Returns the message of a `CException`, or "no error" if nothing was thrown. Other exceptions
// pass through and fail the test.
template <typename F>
std::string GetError(F&& run) {
  try {
    run();
  } catch (const common::CException& error) {
    return error.GetText();
  }
  return "no error";
}

// ---- Users.

TEST_F(PageFileViewTest, RegistersUsersUntilTableIsFull) {
  Make();
  CPageFileView& view = Open();
  // A name can have 27 characters. The three letters that are appended below must be dropped
  // without an error.
  const std::string longName(27, 'n');
  // Users get the numbers 2 to 125, which makes 124 slots. The numbers 0 and 1 are not given to
  // users, so `nextInQueue` can use them for "none".
  for (uint16_t user = 2; user <= 125; ++user) ASSERT_EQ(view.RegisterUser(longName + "cut"), user);
  EXPECT_THAT(GetError([&] { view.RegisterUser("one more"); }), testing::HasSubstr("too many concurrent"));
  for (uint16_t user : {2, 60, 125}) {
    const auto info = view.GetUserInfo(user);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->name, longName);
    EXPECT_EQ(info->state, kUserRegistered);
    EXPECT_EQ(info->undoNumber, kNoUndoFile);
  }
  view.UnregisterUser(60);
  EXPECT_FALSE(view.GetUserInfo(60));
  // Slot 60 is the only free one, so the new user must get it. An empty name is replaced.
  EXPECT_EQ(view.RegisterUser(""), 60);
  EXPECT_EQ(view.GetUserInfo(60)->name, "Unknown");
  EXPECT_EQ(view.CountConnections(false, 0), 124);
  for (uint16_t user = 2; user <= 125; ++user) view.UnregisterUser(user);
  view.Disconnect(kOpenForEditing);
}

// Users must get edit control (the right to save) in the order in which they requested it. Crashed users must
// not prevent this, and neither must a user table that was damaged by a power loss.
TEST_F(PageFileViewTest, PassesEditControlToNextUser) {
  Make();
  enum { kConnect, kTake };
  uint16_t user = 0;
  // Both steps of a process use the same `user`. Each child process has its own copy of the
  // variable, so the two processes don't overwrite each other's number.
  const platform::TestProcess::Steps steps{[&user] { return user = Open().RegisterUser("other"); },
                                           [&user] {
                                             CPageFileView::Find(kName)->GetEditControl(user);
                                             return 1;
                                           }};
  platform::TestProcess other(steps), third(steps);
  other.RunStep(kConnect);
  third.RunStep(kConnect);
  CPageFileView& view = Open();
  // The other processes have registered first and have the numbers 2 and 3, so this user gets 4.
  const uint16_t mine = view.RegisterUser("me");
  other.RunStep(kTake);
  // Only starts the step, because it can't finish yet: user 2 has edit control and never releases
  // it. The loop below waits until user 3 is really in the queue. Killing user 2 earlier would not
  // test the handover.
  third.StartStep(kTake);
  while (view.GetUserInfo(3)->state != kUserQueued) usleep(100);
  other.Kill();
  EXPECT_EQ(third.WaitForResult(), 1);
  // This program's own user is excluded, so only user 3 is counted. User 2 has crashed and must
  // have left the table.
  EXPECT_EQ(view.TestUserConnections(mine), 1);
  EXPECT_FALSE(view.GetUserInfo(2));

  // Damage the start of the queue (40 and 41), the queue entry of a user (104), and unused data (4000). In
  // each case, the checksum is wrong, too.
  for (const size_t damaged : {40, 41, 104, 4000}) {
    // Opening for reading and writing keeps the content. With `out` alone, the file would be
    // truncated. The user table is in the page at offset `kPageSize`, and the offsets above are
    // relative to it.
    std::fstream file(kName, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(static_cast<std::streamoff>(kPageSize + damaged)).put('\xFA');
    file.close();
    EXPECT_EQ(view.GetUserInfo(3)->name, "other");
  }
  // User 3 still has edit control when it is killed. The next call must therefore get past a
  // crashed owner and a damaged queue at the same time.
  third.Kill();
  view.GetEditControl(mine);
  view.ReleaseEditControl(mine);
  view.UnregisterUser(mine);
  view.Disconnect(kOpenForEditing);
}

// A reader must leave the file unchanged byte for byte, even if all users in it have crashed. Once
// the same transaction starts to edit, it needs a slot, which it can only get if the crashed users
// are removed.
TEST_F(PageFileViewTest, KeepsCrashedUsersUntilSomebodyEdits) {
  Make();
  platform::TestProcess others({[] {
    CPageFileView& view = Open();
    int users = 0;
    while (users < 124 && view.RegisterUser("dead") != 0) ++users;
    return users;
  }});
  // One process registers all 124 users, so that a single kill makes every slot a crashed one.
  ASSERT_EQ(others.RunStep(0), 124) << "the table is full";
  others.Kill();
  const auto readFile = [] {
    std::ifstream file(kName, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  const std::string before = readFile();
  CPageFileView& view = Open(kOpenForReading);
  {
    // A transaction that only reads needs no slot, so it can be created although the table is
    // full.
    CPageFileTransaction transaction(view, nullptr, {"me", kOpenForReading, false, false});
    view.TestUserConnections();
    // Compared with `==` inside `EXPECT_TRUE`, so that a failure doesn't print two binary files.
    EXPECT_TRUE(readFile() == before);
    EXPECT_TRUE(transaction.ChangeAccess(kOpenForEditing));
    // Only the user of this transaction is left of 125 candidates: the 124 crashed users are gone.
    EXPECT_EQ(view.CountConnections(false, 0), 1);
  }
  // The connection was opened for reading, but `ChangeAccess` of the transaction has changed its
  // type.
  view.Disconnect(kOpenForEditing);
}

// First tests connections within one process, then the same conflict between two processes.
// Exclusive access is refused while another connection edits, but readers are still admitted after
// it was granted.
TEST_F(PageFileViewTest, SharesFileIfOpenTypesAllowIt) {
  Make();
  CPageFileView& view = Open(kOpenForReading);
  EXPECT_EQ(&Open(kOpenForEditing), &view);
  EXPECT_EQ(view.GetAccess(), kOpenForEditing);
  EXPECT_FALSE(view.ChangeAccess(kOpenForReading, kOpenWithoutItemLocks, 0));  // another user is editing
  // The connection for reading still exists, so the view survives. Without the editing connection,
  // the change that failed above now succeeds.
  EXPECT_FALSE(view.Disconnect(kOpenForEditing));
  EXPECT_TRUE(view.ChangeAccess(kOpenForReading, kOpenWithoutItemLocks, 0));
  EXPECT_THAT(GetError([] { Open(kOpenForEditing); }), testing::HasSubstr("exclusive access"));
  EXPECT_EQ(&Open(kOpenForReading), &view);
  EXPECT_FALSE(view.Disconnect(kOpenForReading));
  EXPECT_TRUE(view.Disconnect(kOpenWithoutItemLocks));

  // This process opens the file without registering a user. The open file alone must prevent
  // exclusive access, until the process ends and the system releases its locks.
  platform::TestProcess other({[] { return Open(kOpenForEditing).GetAccess(); }});
  EXPECT_EQ(other.RunStep(0), kOpenForEditing);
  CPageFileView& mine = Open(kOpenForEditing);
  EXPECT_FALSE(mine.ChangeAccess(kOpenForEditing, kOpenWithoutItemLocks, 0));
  other.Kill();
  EXPECT_TRUE(mine.ChangeAccess(kOpenForEditing, kOpenWithoutItemLocks, 0));
  mine.Disconnect(kOpenWithoutItemLocks);
}

// A process that was created by `fork` can open the file itself. Whatever it does with the view of the first
// process doesn't affect the user who is registered there.
TEST_F(PageFileViewTest, ForkedProcessOpensFileAgain) {
  Make();
  CPageFileView& view = Open();
  const CPageFileTransaction::Options options{"me", kOpenForEditing, false, true};
  // Held by a pointer, so that the forked process can destroy its inherited copy at a chosen
  // moment.
  auto transaction = std::make_unique<CPageFileTransaction>(view, nullptr, options);
  enum { kOpen, kChangeAndClose };
  // The first step never deletes its transaction, so user 3 stays registered until the end. The
  // second step uses the inherited transaction of user 2: it must not get the right to save, and
  // destroying it must not remove user 2 from the table.
  platform::TestProcess forked(
      {[&] { return (new CPageFileTransaction(Open(), nullptr, options))->GetUserID(); },
       [&] {
         const std::string error = GetError([&] { transaction->GetWriteControl(); });
         transaction.reset();
         return error != "no error";
       }});
  EXPECT_EQ(forked.RunStep(kOpen), 3);
  EXPECT_TRUE(forked.RunStep(kChangeAndClose));
  // Both users are still there and neither seems to have crashed, although the forked process has
  // closed its inherited copy.
  EXPECT_EQ(view.CountConnections(false, 0), 2);
  EXPECT_EQ(view.CountConnections(true, 0), 0);
  EXPECT_EQ(GetError([&] { transaction->GetWriteControl(); }), "no error");
}

// ---- Item locks. In the product, a higher layer implements them.

std::vector<std::string> lockEvents;

// Records the calls as text in `lockEvents`, so that a test can compare their order. Events in a
// child process go to the child's own copy of the list and don't appear in the parent's.
class FakeItemLocks : public ItemLocks {
  void Create(std::string_view user, bool isFirst) override {
    lockEvents.push_back("create " + std::string(user) + (isFirst ? " first" : ""));
  }
  bool HasLockFile() const override { return true; }
  void Delete() override { lockEvents.push_back("delete"); }
  void FollowRename() override {}
  void Release(uint16_t user, const LoggedItemLocks& locks) override {
    locks.ForEach([user](const LoggedItemLock& lock) {
      lockEvents.push_back("release " + std::to_string(user) + " " +
                           std::string(lock.item.begin(), lock.item.end()));
    });
  }
};

TEST_F(PageFileViewTest, ReleasesItemLocksWithTheirLevel) {
  Make();
  SetItemLocksFactory(
      [](CPageFileView&) -> std::unique_ptr<ItemLocks> { return std::make_unique<FakeItemLocks>(); });
  lockEvents.clear();
  // The transaction is deliberately not deleted. The item lock "d" thus stays recorded for user 2
  // until the process is killed.
  platform::TestProcess crashed({[] {
    auto* transaction = new CPageFileTransaction(Open(), nullptr, {"dead", kOpenForEditing, false, true});
    transaction->BackUpItemLocks({{22, 0, {'d'}}});
    return 1;
  }});
  crashed.RunStep(0);
  CPageFileView& view = Open();
  {
    // Must be created before the kill. User 2 is then still alive and keeps its slot, so "me"
    // becomes user 3, and the lock "d" is not released before `TestUserConnections` is called.
    CPageFileTransaction transaction(view, nullptr, {"me", kOpenForEditing, false, false});
    crashed.Kill();
    // Lock "a" belongs to the outer level. "b" belongs to an inner level that is rolled back, so
    // it is released at once. "c" belongs to an inner level that is committed, so it passes to the
    // outer level and is released after "a" by the last commit.
    transaction.StartSubtransaction();
    transaction.BackUpItemLocks({{22, 0, {'a'}}});
    transaction.StartSubtransaction();
    transaction.BackUpItemLocks({{22, 0, {'b'}}});
    transaction.Rollback();
    view.TestUserConnections();
    transaction.StartSubtransaction();
    transaction.BackUpItemLocks({{22, 0, {'c'}}});
    transaction.Commit();
    transaction.Commit();
  }
  view.Disconnect(kOpenForEditing);
  EXPECT_THAT(lockEvents, testing::ElementsAre("create me", "release 3 b", "release 2 d", "release 3 a",
                                               "release 3 c", "delete"));
}

// ---- IDs and shadows.

TEST_F(PageFileViewTest, NeverAssignsAnIdTwice) {
  Make();
  constexpr uint32_t kSpace = 7;
  platform::TestProcess other({[] { return static_cast<int>(Open().GetNextUniqueID(kSpace).serial); },
                               [] { return static_cast<int>(Open().GetNextUniqueID(kSpace, 3).serial); }});
  CPageFileView& view = Open();
  // Zero means that no ID of this space has been assigned yet. Peeking must not use up a number,
  // because the loop below starts with 1.
  EXPECT_EQ(view.PeekNextUniqueID(kSpace).serial, 0u);
  // The three reservations cover 1, then 2 to 17, then 18 to 81. The numbers 41 to 81 are still
  // unused when the other program asks, and it must not get them.
  for (uint32_t serial = 1; serial <= 40; ++serial) ASSERT_EQ(view.GetNextUniqueID(kSpace).serial, serial);
  EXPECT_EQ(other.RunStep(0), 82);  // the first program has reserved 1, 16 and 64 numbers
  EXPECT_EQ(other.RunStep(1), 83);
  // No numbers are given back, because the other program has reserved the ones after them.
  view.CancelUniqueIDReservations();
  // The other program has reserved 82 and then 83 to 86, so the file continues with 87. The
  // cancelled numbers 41 to 81 are lost.
  EXPECT_EQ(view.GetNextUniqueID(kSpace).serial, 87u);
  other.Kill();

  // Now this program has the last reservation in the file. Cancelling it gives the unused numbers
  // back, so the next ID directly follows the last one used.
  const uint32_t next = view.GetNextUniqueID(kSpace).serial + 1;
  view.CancelUniqueIDReservations();
  EXPECT_EQ(view.PeekNextUniqueID(kSpace).serial, next);

  STAVID used = view.PeekNextUniqueID(kSpace);
  used.serial = 5000;
  // An ID of another replica says nothing about the IDs of this file. If it counted, the next
  // serial number would be 9001 instead of 5001.
  STAVID foreign = used;
  foreign.replicaLow = 9;
  foreign.serial = 9000;
  view.SetNextUniqueID(kSpace, foreign);
  view.SetNextUniqueID(kSpace, used);
  EXPECT_EQ(view.GetNextUniqueID(kSpace).serial, 5001u);

  // After the highest serial number, the file needs a new replica ID.
  used.serial = 0xFFFFFFFE;
  view.SetNextUniqueID(kSpace, used);
  // The two variables are initialized from left to right, so the first gets the last serial number
  // and the second needs the new replica ID.
  const STAVID last = view.GetNextUniqueID(kSpace), renewed = view.GetNextUniqueID(kSpace);
  EXPECT_EQ(last.serial, 0xFFFFFFFF);
  EXPECT_EQ(last.replicaHigh, 0u);
  EXPECT_NE(renewed.replicaHigh, 0u);
  // The replica ID belongs to the file as a whole, so other ID spaces use the new one, too.
  EXPECT_EQ(view.GetNextUniqueID(1).replicaHigh, renewed.replicaHigh);
  // These 30 spaces, together with the spaces 7 and 1, fill all 32 entries. One more space must
  // cause an error that names it.
  for (uint32_t space = 100; space < 130; ++space) view.GetNextUniqueID(space);
  EXPECT_THAT(GetError([&] { view.GetNextUniqueID(200); }), testing::HasSubstr("200"));
  view.Disconnect(kOpenForEditing);
}

// After a backup was restored, readers' notes may still contain IDs that were assigned since the backup.
// These IDs must not be assigned again.
TEST_F(PageFileViewTest, AssignsNewIdsAfterBackupIsRestored) {
  Make();
  CPageFileView& view = Open();
  for (const uint32_t space : {kRecordIds, kItemIds}) {
    // Taken before the ID is requested, so that the comparison also holds if a second passes in
    // between. As these serial numbers start at the current time, they are above the ones that
    // were assigned before the backup was restored.
    const uint32_t now = platform::SecondsSince2000();
    EXPECT_GE(view.GetNextUniqueID(space).serial, now);
    view.CancelUniqueIDReservations();
    view.SetUniqueID({});  // as if a backup was copied over the open file
    EXPECT_GE(view.GetNextUniqueID(space).serial, now);

    // Taken from `PeekNextUniqueID` to get the file's current replica, which the first pass of the
    // loop has already renewed when the second one runs.
    STAVID used = view.PeekNextUniqueID(space);
    used.serial = 0xFFFFFFFF;
    view.SetNextUniqueID(space, used);
    EXPECT_NE(view.GetNextUniqueID(space).replicaHigh, used.replicaHigh);
  }
  view.Disconnect(kOpenForEditing);
}

// If a backup is copied over the open file, other programs may get IDs that this program has already
// reserved.
TEST_F(PageFileViewTest, ReservesNewIdsForEachUser) {
  Make();
  constexpr uint32_t kSpace = 7;
  platform::TestProcess other({[] { return static_cast<int>(Open().GetNextUniqueID(kSpace, 10).serial); }});
  CPageFileView& view = Open();
  // After the third ID, this program still has reserved numbers from 4 on. The other program then
  // gets 1 to 10 from the emptied table, so the two ranges overlap.
  for (uint32_t serial = 1; serial <= 3; ++serial) EXPECT_EQ(view.GetNextUniqueID(kSpace).serial, serial);
  view.SetUniqueID({});  // as if a backup was copied over the open file
  EXPECT_EQ(other.RunStep(0), 1);
  // Registering a user must discard the old reservation. Otherwise the next IDs could start at 4,
  // which the other program has used.
  const uint16_t user = view.RegisterUser("me");
  const uint32_t used = view.GetNextUniqueID(kSpace, 100).serial;
  EXPECT_GT(used, 10u);
  view.UnregisterUser(user);

  // IDs that this program has used since the backup are not assigned again.
  UniqueIdTable backup{};
  backup[0] = kSpace;
  backup[4] = 1;  // the next serial number
  view.SetUniqueID(backup);
  // Registering once is enough to discard the reservation. The next ID must then come from the
  // file, whose table says 1, but still lie above the 100 IDs that start at `used`.
  view.UnregisterUser(view.RegisterUser("me"));
  EXPECT_GE(view.GetNextUniqueID(kSpace).serial, used + 100);
  view.Disconnect(kOpenForEditing);
}

// It must be possible to open a file while other programs are saving it.
TEST_F(PageFileViewTest, OwnTransactionDetectsSavesOfOthers) {
  Make();
  constexpr YELLOW_NAME kAddress = 1;
  constexpr uint32_t kPages = 40;
  // Makes a step that opens the file, commits one change and closes it again. `change` is captured
  // by value, because the step runs after this function has returned.
  const auto save = [](const std::function<void(CTransaction&)>& change) {
    return [change] {
      CPageFileTransaction transaction(Open(), nullptr, {"other", kOpenForEditing, false, true});
      transaction.StartSubtransaction();
      change(transaction);
      return transaction.Commit();
    };
  };
  enum { kGrow, kChange, kShrink };
  platform::TestProcess other(
      {save([](CTransaction& transaction) {
         for (uint32_t i = 0; i < kPages; ++i) {
           const PageHandle page = transaction.NewPage();
           page.WritableBytes()[0] = 7;
           // Overwritten in each pass, so the address finally refers to the last of the 40 pages.
           transaction.SetAddress(kAddress, page.PageNumber());
         }
       }),
       save([](CTransaction& transaction) {
         ++transaction.GetPage(transaction.GetAddress(kAddress), Intent::kWrite).WritableBytes()[8];
       }),
       save([](CTransaction& transaction) {
         // Deletes the last 20 pages and lets the address refer to the one before them. A reader
         // with the old address would look for a page that no longer exists.
         const uint32_t last = transaction.GetAddress(kAddress);
         for (uint32_t i = 0; i < kPages / 2; ++i)
           transaction.DeletePage(transaction.GetPage(last - i, Intent::kWrite));
         transaction.SetAddress(kAddress, last - kPages / 2);
       })});
  other.RunStep(kGrow);
  for (const int step : {kChange, kShrink}) {
    // Opened before the step, so that the view knows the state before the other program's save.
    CPageFileView& view = Open(kOpenForReading);
    CTransaction& own = view.GetTransaction();
    const auto read = [&own] { own.GetPage(own.GetAddress(kAddress), Intent::kRead); };
    other.RunStep(step);
    try {
      read();
      ADD_FAILURE() << "a page of another state was read after step " << step;
    } catch (const common::CException& error) {
      EXPECT_EQ(error.GetCode(), 7) << step;
    }
    // The failed read must also have updated the view. Repeating it, including the lookup of the
    // address, is all that a caller has to do.
    EXPECT_EQ(GetError(read), "no error") << step;
    view.Disconnect(kOpenForReading);
  }
}

// If another edition is copied over the file, its pages may have lower version numbers than those that a
// reader knows. The reader must still notice the change. However, normal saves of other programs must not
// interrupt a reader repeatedly, who would then never finish.
TEST_F(PageFileViewTest, OwnTransactionDetectsOtherEdition) {
  constexpr YELLOW_NAME kFirstPage = 1;
  // No save changes page 30 after the first one, so it is the same in all editions. Reading it can
  // reveal another edition only if the view checks more than this page.
  constexpr uint32_t kPages = 40, kUnchanged = 30;
  struct Save {
    uint32_t version, page;
  };
  const auto save = [](const char* name, const Save& what) {
    CPageFileView& view = CPageFileView::Connect(name, kInfobaseFile, kOpenForEditing);
    CPageFileTransaction transaction(view, nullptr, {"author", kOpenForEditing, false, true});
    // Lets a test choose the version number that the save gets.
    transaction.SetMinNextVersion(what.version);
    transaction.StartSubtransaction();
    // Only the first save of a file creates the pages. Later ones change a single page, so the
    // other pages keep their older versions.
    if (transaction.GetAddress(kFirstPage) == 0) {
      const uint32_t first = transaction.ReservePages(kPages).first;
      for (uint32_t i = 0; i < kPages; ++i)
        transaction.GetPage(first + i, Intent::kWrite).WritableBytes()[0] = 7;
      transaction.SetAddress(kFirstPage, first);
    }
    ++transaction.GetPage(transaction.GetAddress(kFirstPage) + what.page, Intent::kWrite).WritableBytes()[8];
    transaction.Commit();
  };
  const auto copy = [](const char* from, const char* to) {
    std::filesystem::copy(from, to, std::filesystem::copy_options::overwrite_existing);
  };
  Make("before.tav");
  save("before.tav", {100, 0});
  copy("before.tav", "corrected.tav");
  save("corrected.tav", {200, 1});

  // Each view knows version 200 when the edition is copied over its file. The first edition
  // continues from there to 65536, which is 65336 versions later and must pass as normal saves.
  // The last one also continues from there, but in a single step of exactly 65536 versions, and
  // must be noticed as different.
  struct Edition {
    const char *name, *startedFrom;
    std::vector<Save> saves;
    bool isOther;
    CPageFileView* view = nullptr;
  } editions[] = {
      {"that others have saved", "corrected.tav", {{201, 2}, {65535, 1}, {65536, 3}}, false},
      {"of a lower version", "before.tav", {{150, 2}}, true},
      {"mostly older than the correction", "before.tav", {{150, 2}, {250, 1}}, true},
      {"without the correction", "before.tav", {{250, 2}}, true},
      {"too late for the stamps", "corrected.tav", {{200 + 65536, 2}}, true},
  };
  for (Edition& edition : editions) {
    copy("corrected.tav", edition.name);
    edition.view = &CPageFileView::Connect(edition.name, kInfobaseFile, kOpenForReading);
    copy(edition.startedFrom, "edition.tav");
    for (const Save& each : edition.saves) save("edition.tav", each);
    copy("edition.tav", edition.name);
  }
  // A different edition is noticed only after a while. The first case, in which nothing must be noticed, is
  // checked last, so that enough time has passed.
  for (const Edition& edition : std::views::reverse(editions)) {
    SCOPED_TRACE(edition.name);
    CTransaction& own = edition.view->GetTransaction();
    const uint32_t page = own.GetAddress(kFirstPage) + kUnchanged;
    const auto read = [&] {
      // Without this, the page would come from the cache and the file would not be looked at
      // again.
      edition.view->DropCachedPage(page);
      return GetError([&] { own.GetPage(page, Intent::kRead); });
    };
    std::string error = read();
    // Repeats the read until the change is noticed or the time is up. If nothing must be noticed,
    // one read is enough.
    for (RetryTimer timer; edition.isOther && error == "no error" && timer.WaitForRetry();) error = read();
    EXPECT_EQ(error != "no error", edition.isOther) << error;
    // In the first case, the view still has version 200 although the file has 65536: the reader
    // was not interrupted.
    EXPECT_EQ(edition.view->GetVersion(), edition.isOther ? edition.saves.back().version : 200);
    EXPECT_EQ(read(), "no error");
    edition.view->Disconnect(kOpenForReading);
  }
}

TEST_F(PageFileViewTest, ShadowsStoreTheirMaster) {
  Make();
  CPageFileView& master = Open();
  // The master itself doesn't use these numbers. Two shadows are created to show that each gets
  // its own.
  for (uint32_t replica : {2, 3}) {
    const std::string name = std::to_string(replica) + ".sdw";
    CPageFileView& shadow = CPageFileView::Create(name, kShadowFile, "", "", &master);
    {
      CPageFileTransaction first(shadow, &master.GetTransaction(), {"Maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      first.SetStream(3, {});
      first.Commit();
    }
    // Opened again after the first transaction has closed the file, so that the values below come
    // from the saved shadow.
    CPageFileView& again = CPageFileView::Connect(name, kShadowFile, kOpenForEditing);
    // A shadow shares the file part of the identity with its master and differs in the replica.
    EXPECT_EQ(again.GetIdentity(), (FileIdentity{master.GetIdentity().file, replica}));
    EXPECT_EQ(again.GetAccess(), kOpenForEditing);
    const auto info = again.GetShadowInfo();
    ASSERT_TRUE(info);
    EXPECT_EQ(info->masterPath, master.GetPath());
    EXPECT_EQ(info->masterVersion, master.GetVersion());
    again.Disconnect(kOpenForEditing);
  }
  EXPECT_FALSE(master.GetShadowInfo());
  master.Disconnect(kOpenForEditing);
}

}  // namespace
}  // namespace storage
