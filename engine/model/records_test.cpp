/*
 * Checks what the record calls of the API do to an infobase, through one handle or several at
 * once. The helpers of RecordsTest leave the outcome in `result` and the message in `error`, which
 * the tests inspect afterwards. A handle shows its own changes at once, while another handle gets
 * them only after Commit and a refresh or a change of its own. The test with random steps compares
 * the engine with Writer, a small model that replays each user's unsaved changes over the saved
 * records.
 */
#include <random>

#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_records.h"
#include "engine/storage/record_sets/test_sets.h"
#include "language/enu/strings.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using common::HasMessage;
using storage::CTumbler;
using testing::HasSubstr;

// Write puts a record behind the one whose ID it is given; an empty ID means the front.
TEST_F(RecordsTest, AreStoredInOrder) {
  tagSRVTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, 0) << error;
  const STAVID first = Write(tav, {}, "first");
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetPosition(tav, first), CTumbler({1}));
  // This record directly follows `first` for now. The loop then writes each text behind the
  // previous one, starting at `first`, so all five end up before "last", and `at` finishes as the
  // ID of "between 4".
  const STAVID last = Write(tav, first, "last");
  STAVID at = first;
  for (int i = 0; i < 5; ++i) at = Write(tav, at, "between " + std::to_string(i));
  EXPECT_THAT(GetTexts(tav), testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3",
                                                  "between 4", "last"));
  Commit(tav);
  // A record with an empty text still counts as a record, whereas a destroyed one disappears. So
  // the list below ends with "" and lacks "between 4".
  Rewrite(tav, last, "");
  Destroy(tav, at);
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(GetTexts(tav),
              testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3", ""));
}

TEST_F(RecordsTest, AreNotSavedInDeletedFile) {
  tagSRVTAV* tav = Create("Law.tav");
  const STAVID first = Write(tav, {}, "first");
  Commit(tav);
  Rewrite(tav, first, "second");
  ASSERT_EQ(result, 0) << error;
  // The handle is still open, with an unsaved change. The commit has to fail then, but must not
  // discard the change.
  std::filesystem::remove("Law.tav");
  uint32_t version;
  EXPECT_NE(Srv_Commit(tav, nullptr, nullptr, &version, error), 0);
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  Write(tav, first, "third");
  EXPECT_THAT(GetTexts(tav), testing::ElementsAre("second", "third"));  // the user can still export them
}

// While one window saves an infobase, another window of the same program reads its records. The second window
// can't wait until the save is finished: it is called from the save's progress callback, so the save would
// wait for it, too.
TEST_F(RecordsTest, CanBeRequestedDuringSave) {
  struct Window {
    tagSRVTAV* tav;
    size_t read, refused;
  } other{};
  tagSRVTAV* tav = CreateSaved("Law.tav");
  for (int i = 0; i < 40; ++i) Write(tav, {}, std::string(3000, static_cast<char>('a' + i % 26)));
  Commit(tav);
  other.tav = Open("Law.tav");
  for (int i = 0; i < 40; ++i) Write(tav, {}, std::string(3000, static_cast<char>('A' + i % 26)));
  // A lambda without captures converts to the function pointer that the save takes, so the second
  // window's state has to come in through `user`.
  const TavProgressProc read = [](void* user, uint32_t, const char*) {
    Window& window = *static_cast<Window*>(user);
    size_t found = 0;
    const int32_t result =
        RunForReading(window.tav, nullptr, nullptr, [&](CInfobase&) { found = GetTexts(window.tav).size(); });
    ++(result == TAV_REFUSED ? window.refused : window.read);
    // A reader must see the state before or after the save, 40 or 80 records, and nothing in
    // between: 57 records, for example, would leave a remainder of 17.
    EXPECT_TRUE(result == TAV_REFUSED || (result == TAV_OK && found % 40 == 0)) << result << ' ' << found;
    return 1;
  };
  EXPECT_EQ(Srv_Commit(tav, read, &other, &version, error), 0) << error;
  EXPECT_GT(other.read, 0u);
  EXPECT_GT(other.refused, 0u);
}

// One of several users of an infobase. `View` returns the records that this user should see: the last saved
// records, with the user's own changes applied in the order in which they were made.
struct Writer {
  // `after` matters only for kInsert, where an empty ID means the front, and `text` is unused by
  // kDestroy.
  struct Change {
    enum { kInsert, kRewrite, kDestroy } kind;
    STAVID id, after;
    std::string text;
  };
  using Records = std::vector<std::pair<STAVID, std::string>>;

  tagSRVTAV* tav = nullptr;
  // Changes since the writer's last commit or rollback. Their order matters, because a later one
  // can name a record that an earlier one has inserted.
  std::vector<Change> changes;

  Records View(Records records) const {
    // The result is used without a check for the end, so every ID in `changes` must be present.
    // This holds only if the engine refuses to let one user destroy a record that another user's
    // unsaved change refers to.
    const auto find = [&records](const STAVID& id) {
      return std::find_if(records.begin(), records.end(), [&id](auto& each) { return each.first == id; });
    };
    for (const Change& change : changes) {
      switch (change.kind) {
        case Change::kInsert:
          records.emplace(IsNone(change.after) ? records.begin() : find(change.after) + 1, change.id,
                          change.text);
          break;
        case Change::kRewrite:
          find(change.id)->second = change.text;
          break;
        case Change::kDestroy:
          records.erase(find(change.id));
      }
    }
    return records;
  }
};

// Users replace the same text every day. A shadow, however, must still hide the records of its master.
TEST_F(RecordsTest, LeaveNothingBehindWhenDeletedUnlessAMasterHasThem) {
  tagSRVTAV* const law = CreateSaved("Law.tav");
  const STAVID chapter = AddLevel(law, "Chapter");
  // Adds up the entries in the B+ trees of the item kinds, so that leftovers are noticed even if
  // no reading call would show them.
  const auto countEntries = [](tagSRVTAV* tav) {
    uint64_t count = 0;
    storage::ForEachKind([&]<class Item>() {
      // These entries remain until the index is updated, which doesn't happen in this test.
      if (std::is_same_v<Item, storage::CBUnindexRecord>) return;
      for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees)
        count += storage::CBPlusTree(tav->infobase->GetFileTransaction(), tree.root, tree.elements).Count();
    });
    return count;
  };
  const auto replace = [&](std::vector<STAVID>& records) {
    // std::exchange hands over the old IDs and leaves the vector empty for the new ones. On the
    // first call there is nothing to destroy.
    for (const STAVID& id : std::exchange(records, {})) Destroy(law, id);
    for (int i = 0; i < 20; ++i) records.push_back(Write(law, {}, "\7price\7", i % 2 ? chapter : STAVID{}));
    Commit(law);
    return countEntries(law);
  };
  std::vector<STAVID> records;
  const uint64_t before = replace(records);
  // The second round destroys 20 records and writes 20 equal ones, so a single entry left behind
  // would raise the count.
  EXPECT_EQ(replace(records), before);

  const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* const shadow = CreateSaved("Notes.sdw", &options, law);
  Destroy(shadow, records[0]);
  Commit(shadow);
  EXPECT_EQ(GetTexts(shadow).size(), records.size() - 1);
}

TEST_F(RecordsTest, OfSeveralUsersAreMerged) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  Srv_CloseInfobase(CreateSaved("Law.tav"));
  Writer writers[2];
  for (Writer& writer : writers) {
    writer.tav = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
  }
  // The model's copy of what the file contains. It changes only when a writer commits.
  Writer::Records saved;
  int locked = 0;
  for (int step = 0; step < 1500; ++step) {
    Writer& writer = writers[random() % 2];
    const Writer::Records before = writer.View(saved);
    // Picks a place from 0 to the number of records. 0 stands for the front and has no record, so
    // rewriting and destroying skip it; with three records, 3 picks the last one.
    const size_t at = random() % (before.size() + 1);
    const STAVID id = at == 0 ? STAVID{} : before[at - 1].first;
    const std::string text = std::to_string(step) + std::string(random() % 40, 'x');
    // Of the 16 values, 0 to 7 insert, 8 and 9 rewrite, 10 and 11 destroy, 12 rolls back, 13
    // commits, and 14 and 15 do nothing.
    const uint32_t action = random() % 16;
    // Some steps make no call, and must not be judged by the result of an earlier one.
    result = 0;
    if (action < 8) {
      if (const STAVID made = Write(writer.tav, id, text); result == 0)
        writer.changes.push_back({Writer::Change::kInsert, made, id, text});
    } else if (action < 10 && at != 0) {
      Rewrite(writer.tav, id, text);
      if (result == 0) writer.changes.push_back({Writer::Change::kRewrite, id, {}, text});
    } else if (action < 12 && at != 0) {
      Destroy(writer.tav, id);
      if (result == 0) writer.changes.push_back({Writer::Change::kDestroy, id, {}, {}});
    } else if (action == 12) {
      ASSERT_EQ(Srv_Rollback(writer.tav, &version, error), 0) << error;
      writer.changes.clear();
    } else if (action == 13) {
      Commit(writer.tav);
      // `before` already combines the saved records with this writer's changes, and therefore is
      // what the file must contain now.
      saved = before;
      writer.changes.clear();
      ASSERT_EQ(Confirm(writer.tav), "");
    }
    if (result != 0) {
      ASSERT_THAT(error, HasSubstr("is in use by user"));
      ++locked;
    }
    for (Writer& each : writers) {
      if (random() % 4 != 0) continue;  // usually, the next change itself must load what others have saved
      ASSERT_EQ(Srv_RefreshInfobase(each.tav, &version, error), 0) << error;
      std::vector<std::string> texts;
      for (const auto& record : each.View(saved)) texts.push_back(record.second);
      ASSERT_EQ(GetTexts(each.tav), texts) << "step " << step;
    }
  }
  EXPECT_GT(locked, 0);
}

TEST_F(RecordsTest, CanBeRestoredByOnlyOneUser) {
  tagSRVTAV* tav = Create("Law.tav");
  const STAVID first = Write(tav, {}, "first"), second = Write(tav, first, "second"),
               last = Write(tav, second, "last");
  Commit(tav);
  Destroy(tav, second);
  Commit(tav);
  Srv_CloseInfobase(tav);
  tagSRVTAV* const users[] = {Open("Law.tav", 2), Open("Law.tav", 2)};
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_CreateRecord(users[0], nullptr, &first, &second, nullptr, &record, &version, error), 0);
  EXPECT_EQ(WriteAndClose(record, "second"), second);
  // The first user has not saved yet, but the ID is already taken for the second one as well.
  EXPECT_EQ(Srv_CreateRecord(users[1], nullptr, &last, &second, nullptr, &record, &version, error), 4);
  ASSERT_EQ(Srv_CreateRecord(users[1], nullptr, &last, nullptr, nullptr, &record, &version, error), 0);
  STAVID other = second;  // the ID that is requested when the record is closed
  // When the ID is requested only on closing, a conflict is no error: the record is kept, and
  // `other` receives a different ID.
  ASSERT_EQ(Srv_CloseRecord(record, nullptr, &other, 1, error), 0) << error;
  EXPECT_NE(other, second);
  for (tagSRVTAV* user : users) Commit(user);
  EXPECT_EQ(Confirm(users[0]), "");
}

TEST_F(RecordsTest, RejectInvalidOperations) {
  tagSRVTAV* tav = Create("Law.tav");
  const STAVID first = Write(tav, {}, "first"), none{77, 0, 1, 1};
  tagSRVRECORD *open, *other;
  // The record stays open through the refused calls below, since several of them fail just because
  // of it.
  ASSERT_EQ(Srv_OpenRecord(tav, nullptr, &first, &open, &version, error), 0) << error;

  EXPECT_EQ(Srv_OpenRecord(tav, nullptr, &first, &other, &version, error), 1);
  EXPECT_THAT(error, HasSubstr("cannot be opened because it is already open."));
  EXPECT_EQ(Srv_DestroyRecord(tav, nullptr, &first, &version, error), 1);
  EXPECT_THAT(error, HasSubstr("cannot be destroyed because it is open."));
  EXPECT_EQ(Srv_DestroyRecord(tav, nullptr, &none, &version, error), 1);
  EXPECT_THAT(error, HasSubstr("The Record with id 77:0:1:1 could not be found."));
  EXPECT_EQ(Srv_CreateRecord(tav, nullptr, &none, nullptr, nullptr, &other, &version, error), 1);
  EXPECT_THAT(error, HasSubstr("The Record with id 77:0:1:1 could not be found."));
  EXPECT_EQ(Srv_CreateRecord(tav, nullptr, &first, &first, nullptr, &other, &version, error), 4);
  EXPECT_THAT(error, HasSubstr("already exists."));
  EXPECT_EQ(other, nullptr);
  EXPECT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 1);
  EXPECT_THAT(error, HasSubstr("A record or object is currently open."));

  // If a record is closed without keeping the changes, its old text remains, and a new record is not created.
  ASSERT_EQ(Srv_WriteRecord(open, "second", 6, &version, error), 0);
  EXPECT_EQ(Srv_CloseRecord(open, nullptr, nullptr, 0, error), 0);
  ASSERT_EQ(Srv_CreateRecord(tav, nullptr, &first, &none, nullptr, &open, &version, error), 0) << error;
  EXPECT_EQ(Srv_CloseRecord(open, nullptr, nullptr, 0, error), 0);
  // The ID of the record that was given up names nothing, so nothing can be written behind it.
  Write(tav, none, "behind it");
  EXPECT_EQ(result, 1);
  EXPECT_THAT(GetTexts(tav), testing::ElementsAre("first"));
  Commit(tav);
}

// A shadow stores the old text of the master, and can read it regardless of how the master had compressed it.
TEST_F(RecordsTest, OfMasterAreNotChangedByShadow) {
  const tagTAVCREATEOPTIONSA primed = CreateOptions(0, 2), shadowed = CreateOptions(TAVCREATE_SHADOW, 2);
  tagSRVTAV* master = Create("Law.tav", &primed);
  const STAVID first = Write(master, {}, "the first text"), second = Write(master, first, "the second text");
  Commit(master);
  tagSRVTAV* shadow = CreateSaved("My law.tav", &shadowed, master);
  ASSERT_NE(shadow, nullptr);

  Rewrite(shadow, first, "my text");
  Write(shadow, first, "my own");
  Destroy(shadow, second);
  ASSERT_EQ(result, 0) << error;
  Commit(shadow);
  ASSERT_EQ(Confirm(shadow), "");
  EXPECT_THAT(GetTexts(shadow), testing::ElementsAre("my text", "my own"));
  EXPECT_THAT(GetTexts(master), testing::ElementsAre("the first text", "the second text"));

  CInfobase& infobase = *shadow->infobase;
  // The entry is looked up in the shadow's own storage, under the ID of the master's record.
  const auto old =
      storage::Retrieve(infobase.GetWorkingTransaction(), storage::CBOldRecord::KeyForRecord(first));
  ASSERT_TRUE(old);
  const auto text =
      LoadText(infobase, *old->source, storage::VSTREAM_PARTITION::kOldText, old->text, old->compression);
  EXPECT_EQ(std::string(text.begin(), text.end()), "the first text");
}

}  // namespace
}  // namespace engine
