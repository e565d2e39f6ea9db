// Several programs edit the same record.
#include <functional>

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/retrieval/test_pages.h"
#include "platform/test_process.h"

namespace retrieval {
namespace {

// Where a test uses other processes, it commits and closes the infobase before it creates them,
// and each process opens the file itself. Except in the first test, their steps run at chosen
// moments, so the order of the edits is known.
class SharedRecordsTest : public PagesTest {
 protected:
  struct Snapshot {
    uint32_t version = 0;
    std::string text;
  };
  // Reads the version and the text in a single read operation, so that they belong to the same
  // state of the record. If reading fails, `result` holds the code and the snapshot stays empty.
  Snapshot ReadRecord(const STAVID& id) {
    Snapshot snapshot;
    result = engine::RunForReading(tav, &version, error, [&](engine::CInfobase& infobase) {
      const storage::CBRecord record = engine::GetRecord(infobase, id);
      const std::vector<uint8_t> text = engine::LoadText(infobase, record);
      snapshot = {record.version, {text.begin(), text.end()}};
    });
    return snapshot;
  }

  // Edits the record in the same way as a text window: reads it, locks it later, and writes it only if it
  // hasn't changed since it was read.
  int AddLetters(char letter, int count) {
    tav = Open("Law.tav", 2);
    if (result != 0) return -1;
    OpenBinder("", {"[include:[universe]]"});
    const STAVID id = last;
    // Only a committed letter counts. After a refused lock or a changed version, the loop goes
    // around again with a fresh snapshot.
    for (int written = 0; written < count;) {
      const Snapshot snapshot = ReadRecord(id);
      uint32_t now = 0;
      // The version must be compared after the record is locked, because another program can save
      // until then. If this process reads the text "a" and another one commits "ab" before the
      // lock, writing "a" plus a letter would erase the "b".
      if (Srv_LockPageRecords(pages[0], 0, 1, &version, error) == 0 &&
          Srv_GetRecordVersion(pages[0], &id, &now, &version, error) == 0 && now == snapshot.version) {
        Rewrite(tav, id, snapshot.text + letter);
        if (result != 0 || Srv_Commit(tav, nullptr, nullptr, &version, error) != 0) break;
        ++written;
      } else {
        Srv_Rollback(tav, &version, error);
      }
    }
    return result;
  }

  void OnEvent(const Event& event) override {
    PagesTest::OnEvent(event);
    // Empties the member before the call, so that events raised during the callback don't run it
    // again. A test can also see from the empty member that an event has arrived.
    if (onNextEvent_) std::exchange(onNextEvent_, nullptr)();
  }
  std::function<void()> onNextEvent_;  // called only once
};

TEST_F(SharedRecordsTest, KeepsTheChangesOfAllPrograms) {
  constexpr int kLetters = 100;
  Append("");
  Commit(tav);
  Srv_CloseInfobase(tav);
  const auto add = [this](char letter) { return [this, letter] { return AddLetters(letter, kLetters); }; };
  platform::TestProcess first({add('a')}), second({add('b')}), third({add('c')});
  // Starts all processes before waiting for any of them, so that they compete for the record.
  for (auto* process : {&first, &second, &third}) process->StartStep(0);
  for (auto* process : {&first, &second, &third}) EXPECT_EQ(process->WaitForResult(), 0);
  tav = Open("Law.tav");
  const std::string text = ReadRecord(last).text;
  // A lost update would show as fewer than 100 of some letter. The order of the letters isn't
  // fixed.
  for (char letter : {'a', 'b', 'c'}) EXPECT_EQ(std::count(text.begin(), text.end(), letter), kLetters);
}

// A window that joins two records must not ignore a record that somebody has inserted between them.
TEST_F(SharedRecordsTest, LocksSeveralRecordsOnlyIfTheyAreConsecutive) {
  const STAVID one = Append("one");
  Append("three");
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    Write(tav, one, "two", {});
    return result != 0 ? result : Srv_Commit(tav, nullptr, nullptr, &version, error);
  }});

  tav = Open("Law.tav", 2);
  OpenBinder("", {"[include:[universe]]"});
  ASSERT_EQ(other.RunStep(0), 0);
  ASSERT_EQ(Srv_LockPageRecords(pages[0], 0, 1, &version, error), 0) << error;
  Rewrite(tav, one, "One");
  Commit(tav);  // reads what the other process has saved, but doesn't refresh the page
  ASSERT_EQ(Count(pages[0]).view, 2u);
  // Fails because the two listed records are no longer neighbors. The failed call also updates the
  // page, so the client can see the new record and then lock all three.
  EXPECT_EQ(Srv_LockPageRecords(pages[0], 0, 2, &version, error), TAV_FAILED);
  EXPECT_EQ(Count(pages[0]).view, 3u);
  EXPECT_EQ(Srv_LockPageRecords(pages[0], 0, 3, &version, error), 0) << error;
}

TEST_F(SharedRecordsTest, OthersCanEditAfterUnchangedRecordsAreUnlocked) {
  const STAVID one = Append("one");
  Commit(tav);
  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* const shadow = Create("Notes.tav", &options, tav);
  Commit(shadow);
  for (tagSRVTAV* const open : {shadow, tav}) Srv_CloseInfobase(open);
  const auto write = [&](const char* path) {
    // `path` must be copied, because the step runs after this function has returned.
    return [&, path] {
      tav = Open(path, 2);
      tagSRVRECORD* record = nullptr;
      const int32_t code = Srv_OpenRecord(tav, nullptr, &one, &record, &version, error);
      if (code == 0) Srv_CloseRecord(record, nullptr, nullptr, 0, error);
      Srv_CloseInfobase(tav);
      return code;
    };
  };
  constexpr const char* kPaths[] = {"Law.tav", "Notes.tav"};
  platform::TestProcess other({write(kPaths[0]), write(kPaths[1])});

  // The step numbers match the indexes of `kPaths`, so both processes use the same file in each
  // round: first the master, then its shadow.
  for (const int which : {0, 1}) {
    tav = Open(kPaths[which], 2);
    OpenBinder("", {"[include:[universe]]", ""});
    ASSERT_EQ(Srv_LockPageRecords(pages[0], 0, 1, &version, error), 0) << error;
    EXPECT_NE(other.RunStep(which), 0);
    // A count of 0 releases the lock. Nothing was changed, so this must work without a commit or
    // rollback.
    ASSERT_EQ(Srv_LockPageRecords(pages[0], 0, 0, &version, error), 0) << error;
    EXPECT_EQ(other.RunStep(which), 0) << kPaths[which];
  }
}

TEST_F(SharedRecordsTest, IgnoresDeletedRecordsIfThereIsNoLogDriver) {
  Append("one");
  const STAVID two = Append("two");
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    const int32_t code = Srv_DestroyRecord(tav, nullptr, &two, &version, error);
    return code != 0 ? code : Srv_Commit(tav, nullptr, nullptr, &version, error);
  }});
  tav = Open("Law.tav", 2);
  OpenBinder("", {"[include:[universe]]"});
  ASSERT_EQ(other.RunStep(0), 0);
  constexpr uint32_t kCopied = 4;
  // The page was opened before the deletion and covers both records. That `two` is gone must not
  // make the call fail.
  EXPECT_EQ(Srv_LogPageRecords(pages[0], kCopied, 0, 2, &version, error), 0) << error;
}

// A master and its shadow both number the versions of their records from 1.
TEST_F(SharedRecordsTest, ShadowsAndMastersHaveDifferentRecordVersions) {
  for (int i = 0; i < 8; ++i) Append("master's"), Commit(tav);
  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  // `Create` still receives the old handle, because arguments are evaluated before the exchange.
  // Afterwards, `master` holds that handle and `tav` is the shadow.
  tagSRVTAV* const master = std::exchange(tav, Create("Notes.tav", &options, tav));
  Commit(tav);
  OpenBinder("", {"[include:[universe]]"});
  const auto look = [&] {
    std::vector<uint32_t> versions(8);
    for (uint32_t index = 0; index < 8; ++index) {
      STAVID id{};
      EXPECT_EQ(Srv_GetRecordID(pages[0], index, &id, &version, error), 0) << error;
      EXPECT_EQ(Srv_GetRecordVersion(pages[0], &id, &versions[index], &version, error), 0) << error;
      Rewrite(tav, id, "own");
    }
    Commit(tav);
    return versions;
  };
  // The first call sees the records as they come from the master and then rewrites them, so the
  // second call sees the shadow's own copies. If the versions were equal, a comparison like the
  // one in `AddLetters` would miss the change.
  const std::vector<uint32_t> masters = look(), own = look();
  for (size_t index = 0; index < 8; ++index) EXPECT_NE(own[index], masters[index]) << index;
  Srv_CloseInfobase(master);
}

// A page isn't refreshed each time another user saves, so it may still contain the deleted record.
TEST_F(SharedRecordsTest, DistinguishesNewRecordsFromDeletedOnes) {
  AddField("Year", 2, engine::kIndexValue);
  const STAVID one = Append("one"), two = Append("red two");
  Append("three");
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    Srv_DestroyRecord(tav, nullptr, &two, &version, error);
    return Srv_Commit(tav, nullptr, nullptr, &version, error);
  }});
  tav = Open("Law.tav", 2);
  OpenBinder("red", {"[include:[universe]]", "[include:[hitrecords]]",
                     "[sort:[fieldsort,Year]][include:[hitrecords]]"});
  ASSERT_EQ(other.RunStep(0), 0);
  events.clear();
  const STAVID made = Write(tav, one, "new");
  // One record goes and another comes at index 1, so the count stays 3 and only the events show
  // both changes.
  EXPECT_EQ(Count(pages[0]).view, 3u);
  EXPECT_EQ(Count(pages[1]).view, 0u) << "it is no hit";
  for (const uint32_t event : {TAV_PAGE_REMOVED, TAV_PAGE_INSERTED})
    EXPECT_THAT(events, testing::Contains(Event{pages[0], event, 1, 1}));
  Rewrite(tav, made, "new and red");
  Commit(tav);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  // The rewritten record is now a hit. It has no Year, but the sorted page must contain it too.
  for (const size_t page : {1, 2}) EXPECT_EQ(Count(pages[page]).view, 1u) << page;
}

TEST_F(SharedRecordsTest, PagesDontShowRecordsThatWereRolledBack) {
  const STAVID one = Append("one");
  Append("two");
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    Rewrite(tav, one, "One");
    return Srv_Commit(tav, nullptr, nullptr, &version, error);
  }});
  tav = Open("Law.tav", 2);
  std::vector<tagSRVPAGE*> shown;
  for (const char* const query : {"one", "two"}) {
    OpenBinder(query, {"[include:[universe]]"});
    shown.push_back(pages[0]);
  }
  ASSERT_EQ(Srv_LockPageRecords(shown[0], 1, 1, &version, error), 0) << error;
  Write(tav, one, "new");
  // Runs during the rollback, at its first event. The other process saves a new state, and
  // dropping the cached pages makes later reads fetch that state from the file.
  onNextEvent_ = [&] {
    EXPECT_EQ(other.RunStep(0), 0);
    storage::CPageFileView& file = tav->infobase->GetView();
    for (uint32_t page = 0; page < file.GetFileSizeInPages(); ++page) file.DropCachedPage(page);
  };
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  // An empty member proves that the rollback raised an event and the other process had its turn.
  EXPECT_FALSE(onNextEvent_);
  for (tagSRVPAGE* const page : shown) EXPECT_EQ(Count(page).view, 2u);
  // Index 1 must be `two` again in the second page too, and not the record that was rolled back.
  EXPECT_EQ(Srv_LockPageRecords(shown[1], 1, 1, &version, error), 0) << error;
}

TEST_F(SharedRecordsTest, DeletesHeadingsAfterOthersHaveDeletedTheOneBefore) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID one = Append("\7one\7", chapter);
  Append("red");
  const STAVID two = Append("\7two\7", chapter);
  Commit(tav);
  Srv_CloseInfobase(tav);
  platform::TestProcess other({[&] {
    tav = Open("Law.tav", 2);
    Srv_DestroyRecord(tav, nullptr, &one, &version, error);
    return Srv_Commit(tav, nullptr, nullptr, &version, error);
  }});
  tav = Open("Law.tav", 2);
  OpenBinder("[partition,Chapter]red", {"[include:[universe][partition]]"});
  ASSERT_EQ(other.RunStep(0), 0);
  // The page was opened when `one` still began a chapter. Its deletion by the other process must
  // not prevent the deletion of the next heading.
  EXPECT_EQ(Srv_DestroyRecord(tav, nullptr, &two, &version, error), 0) << error;
}

}  // namespace
}  // namespace retrieval
