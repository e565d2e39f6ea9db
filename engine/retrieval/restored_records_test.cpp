// Records that were deleted in a page are restored, as Undo does. Each of them must return to its position
// among all records, no matter what the page shows and what others have written in the meantime.
#include <algorithm>
#include <random>

#include "engine/retrieval/test_pages.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

// kSaved and kShadow commit the initial records in Start, the other two leave them uncommitted.
// The shadow kinds work in a second infobase created on top of the first one.
enum class Kind { kSaved, kNew, kShadow, kNewShadow };

class RestoredRecordsTest : public PagesTest {
 protected:
  // A deleted record stays in the list and keeps its place, so Undo only has to clear the flag to
  // get the expected order.
  struct Record {
    STAVID id;
    std::string text;
    bool isDeleted = false;
  };
  struct Deletion {
    std::vector<STAVID> records;
    STAVID next;  // the next record in the page, before which Undo inserts them again
  };

  uint32_t Pick(size_t count) { return static_cast<uint32_t>(random() % count); }
  auto Find(const STAVID& id) {
    return std::ranges::find_if(records, [&id](const Record& record) { return record.id == id; });
  }
  STAVID IdAt(uint32_t index) {
    STAVID id{};
    EXPECT_EQ(Srv_GetRecordID(pages[0], index, &id, &version, error), 0) << error;
    return id;
  }

  void Start(Kind kind) {
    Srv_CloseInfobase(tav);
    for (const char* file : {"Law.tav", "Notes.tav"}) std::filesystem::remove(file);
    tav = Create("Law.tav");
    records.clear();
    deletions.clear();
    for (int i = 0; i < 12; ++i) Insert();
    if (kind != Kind::kNew) Commit(tav);
    if (kind == Kind::kShadow || kind == Kind::kNewShadow) {
      const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
      // Create still receives the old tav, because its arguments are evaluated before exchange
      // stores the new handle. The old handle ends up in master and is closed below.
      tagSRVTAV* const master = std::exchange(tav, Create("Notes.tav", &options, tav));
      ASSERT_EQ(result, 0) << error;
      Srv_CloseInfobase(master);
      if (kind == Kind::kShadow) Commit(tav);
    }
    saved = records;
  }

  // Inserts a record without using the page.
  void Insert() {
    // The empty id stands for the place before the first record. It also keeps Pick from dividing
    // by zero when all records are deleted.
    std::vector<STAVID> anchors{{}};
    for (const Record& record : records)
      if (!record.isDeleted) anchors.push_back(record.id);
    const STAVID after = anchors[Pick(anchors.size())];
    const std::string text = (Pick(2) ? "red " : "blue ") + std::to_string(++texts);
    const STAVID id = Write(tav, after, text);
    ASSERT_EQ(result, 0) << error;
    // The new record goes directly behind its anchor, and thus before deleted records that follow
    // it. With A, deleted B, C and an insertion of N after A, Undo must lead to A, N, B, C.
    records.insert(IsNone(after) ? records.begin() : Find(after) + 1, {id, text});
  }
  void Delete() {
    const uint32_t count = Count(pages[0]).view;
    if (count < 2) return;
    // Deletes one to four adjacent records and leaves at least one behind them to serve as next.
    // With 10 records and first = 3, last is 4 to 7; with first = 8, it can only be 9.
    const uint32_t first = Pick(count - 1), last = first + 1 + Pick(std::min(count - first - 1, 4u));
    Deletion deletion{.next = IdAt(last)};
    // All ids are read before the first deletion, as deleting can shift the indexes in the page.
    for (uint32_t index = first; index < last; ++index) deletion.records.push_back(IdAt(index));
    for (const STAVID& id : deletion.records) {
      ASSERT_EQ(Srv_DestroyRecord(tav, pages[0], &id, &version, error), 0) << error;
      Find(id)->isDeleted = true;
    }
    deletions.push_back(std::move(deletion));
  }
  void Undo() {
    if (deletions.empty()) return;
    // The latest deletion is undone first, because it may have removed the next record of an
    // earlier one.
    const Deletion deletion = std::move(deletions.back());
    deletions.pop_back();
    uint32_t index = 0;
    int32_t side = 0;
    ASSERT_EQ(Srv_FindRecordByID(pages[0], &deletion.next, &index, &side, &version, error), 0) << error;
    // This neighbor may have been inserted after the deletion, so the page alone does not tell the
    // original position.
    STAVID after = index > 0 ? IdAt(index - 1) : STAVID{};
    for (const STAVID& id : deletion.records) {
      tagSRVRECORD* record;
      ASSERT_EQ(Srv_CreateRecord(tav, pages[0], &after, &id, nullptr, &record, &version, error), 0) << error;
      ASSERT_EQ(WriteAndClose(record, Find(id)->text), id);
      Find(id)->isDeleted = false;
      after = id;
    }
  }
  // Takes a copy because a caller passes records itself. Deletions from before a commit or
  // rollback are no longer undone, so their records leave the model.
  void Forget(std::vector<Record> left) {
    std::erase_if(left, [](const Record& record) { return record.isDeleted; });
    records = saved = std::move(left);
    deletions.clear();
  }

  std::mt19937 random;
  // Never reset, so that each text is unique and a swapped pair of records shows up in the
  // comparison.
  int texts = 0;
  std::vector<Record> records, saved;
  std::vector<Deletion> deletions;
};

TEST_F(RestoredRecordsTest, ReturnToTheirPositions) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  random.seed(seed);
  for (const Kind kind : {Kind::kSaved, Kind::kNew, Kind::kShadow, Kind::kNewShadow}) {
    for (const char* description : {"[include:[universe]]", "[include:[hitrecords]]",
                                    "[sort,1000:[relevance]][include:[hitrecords]]"}) {
      SCOPED_TRACE(testing::Message() << description << " of kind " << static_cast<int>(kind));
      ASSERT_NO_FATAL_FAILURE(Start(kind));
      tagSRVBINDER* binder = OpenBinder("red", {description});
      ASSERT_EQ(result, 0) << error;
      for (int step = 0; step < 150; ++step) {
        // Out of 40 values, 12 each insert, delete and undo, 2 repeat the query, 1 commits and 1
        // rolls back. For the uncommitted kinds the last two change nothing.
        const uint32_t action = Pick(40);
        if (action < 12) {
          ASSERT_NO_FATAL_FAILURE(Insert());
        } else if (action < 24) {
          ASSERT_NO_FATAL_FAILURE(Delete());
        } else if (action < 36) {
          ASSERT_NO_FATAL_FAILURE(Undo());
        } else if (action < 38) {
          ASSERT_EQ(Srv_ChangeQuery(binder, "red", nullptr, nullptr, &version, error), 0) << error;
          deletions.clear();  // the page may now show other records between the deleted ones
        } else if (kind == Kind::kSaved || kind == Kind::kShadow) {
          if (action == 38) {
            Commit(tav);
            Forget(records);
          } else {
            ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
            Forget(saved);
          }
        }
        std::vector<std::string> expected;
        for (const Record& record : records)
          if (!record.isDeleted) expected.push_back(record.text);
        // Compares the whole infobase, including the blue records that the query does not find.
        ASSERT_EQ(GetTexts(tav), expected) << "step " << step;
      }
      Srv_DestroyBinder(binder);
      Commit(tav);
      ASSERT_EQ(Confirm(tav), "");
    }
  }
}

}  // namespace
}  // namespace retrieval
