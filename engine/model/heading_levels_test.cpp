/*
 * Checks that levels can be added, removed, renamed and listed, and that failed or rolled back
 * changes leave the infobase as it was. Each test creates `Law.tav` and passes results from call
 * to call in shared variables such as `id`, `depth` and `error`, so an id that is needed later
 * must be copied before the next call.
 */
#include "engine/model/heading_levels.h"

#include <utility>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_definitions.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/infobase_file/share_time.h"

namespace engine {
namespace {

using testing::ElementsAre;

class LevelTest : public DefinitionTest {};

TEST_F(LevelTest, InsertsLevelAboveNamedLevel) {
  tav = CreateSaved("Law.tav");
  // Without a second name, a level goes directly above Normal Level: Chapter gets depth 1, Section
  // 2 and Paragraph 3.
  for (const char* name : {"Chapter", "Section", "Paragraph"}) ASSERT_EQ(AddLevel(name), 0) << error;
  EXPECT_EQ(depth, 3u);
  ASSERT_EQ(AddLevel("Book", "chapter"), 0) << error;
  EXPECT_EQ(depth, 1u);
  const tagTAVID book = id;
  // Names are compared without regard to case. A failed call also resets `id`, which is why the id
  // of Book was copied first.
  ExpectFailure(AddLevel("SECTION"), 4, "A Level with the name 'SECTION' already exists.");
  EXPECT_TRUE(IsNone(id));
  ExpectFailure(AddLevel("Part", "Volume"), 5, "The Level named 'Volume' could not be found.");
  Commit(tav);
  EXPECT_THAT(List(SRV_LEVEL),
              ElementsAre("Book/3", "Chapter/0", "Section/0", "Paragraph/0", "Normal Level/4"));

  // A rollback completely undoes adding and removing levels.
  ASSERT_EQ(AddLevel("Part", "Book"), 0) << error;
  // If these two changes survived the rollback, Book would be at depth 2 and Chapter at depth 3.
  // The checks below therefore expect Book at 1 and Section at 3.
  ASSERT_EQ(Remove(SRV_LEVEL, "Section"), 0) << error;
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  Format read(false);
  char name[TAV_NAME_SIZE];
  ASSERT_EQ(
      Srv_ReadLevel(tav, &book, name, &depth, &read.style, &read.para, &read.character, &version, error), 0)
      << error;
  EXPECT_EQ(depth, 1u);
  EXPECT_STREQ(name, "Book");
  ASSERT_EQ(Srv_ReadLevelDepth(tav, 3, name, &id, &read.style, &read.para, &read.character, &version, error),
            0)
      << error;
  EXPECT_STREQ(name, "Section");
  // Depths start at 1 and include Normal Level. With five levels, 0 and 6 are the nearest invalid
  // values.
  for (uint32_t wrong : {0u, 6u})
    ExpectFailure(
        Srv_ReadLevelDepth(tav, wrong, name, &id, &read.style, &read.para, &read.character, &version, error),
        1, "Level depth " + std::to_string(wrong) + " is invalid.");
}

// If changing the levels fails, the user no longer has exclusive access, but still has the locks from before.
TEST_F(LevelTest, OthersCanEditAfterFailedChange) {
  Srv_CloseInfobase(CreateSaved("Law.tav"));
  tagSRVTAV* other = nullptr;
  const auto write = [&](tagSRVTAV* user, const char* name) {
    return Srv_AddField(user, name, 1, 5, &format.character, 0, nullptr, &id, &version, error);
  };
  // In the second pass, the user has an unsaved field when the change fails. The other user must
  // then be refused the same field name, but can still add a different one.
  for (uint32_t access : {1u, 2u}) {
    SCOPED_TRACE(access);
    tav = Open("Law.tav", access);
    const bool hasChanges = access == 2;
    if (hasChanges) {
      ASSERT_EQ(write(tav, "Author"), 0) << error;
    }
    ExpectFailure(AddLevel("Normal Level"), 4, "A Level with the name 'Normal Level' already exists.");
    other = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(write(other, "Author") != 0, hasChanges);
    EXPECT_EQ(write(other, "Year"), 0) << error;
    Srv_CloseInfobase(other);
    if (!hasChanges) Srv_CloseInfobase(tav);
  }
}

TEST_F(LevelTest, RemovesOnlyEmptyLevels) {
  tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddLevel("Chapter"), 0) << error;
  const tagTAVID chapter = id;
  ASSERT_EQ(RunForChanging(tav, &version, error,
                           [&](CInfobase& infobase) {
                             // Stores only the heading item, which is enough for Chapter to count
                             // as not empty.
                             storage::Store(infobase.GetWorkingTransaction(),
                                            storage::CBHeading{.position = {5}, .level = chapter});
                           }),
            0);
  ExpectFailure(Remove(SRV_LEVEL, "Chapter"), 1, "'Chapter' cannot be deleted because it is not empty.");
  ExpectFailure(Remove(SRV_LEVEL, "Normal Level"), 1, "Invalid data");
  ASSERT_EQ(Rename(SRV_LEVEL, "Normal Level", "Text"), 0) << error;
  ExpectFailure(Rename(SRV_LEVEL, "text", "Chapter"), 4, "'Chapter' already exists.");
  // A level may take its own name in different case; this is not a duplicate.
  ASSERT_EQ(Rename(SRV_LEVEL, "Text", "TEXT"), 0) << error;
  EXPECT_THAT(List(SRV_LEVEL), ElementsAre("Chapter/3", "TEXT/4"));
  // The heading was created without a record, which the check at the end would report as an error, so discard
  // it.
  ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
}

// Simulates that others save, or that the client cancels, exactly while the default partition is being read.
TEST_F(LevelTest, ReadsDefaultPartitionAfterInterruption) {
  class Interruption final : public storage::ShareTime {
   public:
    Interruption() : ShareTime(1) {}

   private:
    void TimeSlice() override {
      // Throws in the first time slice only, so a repeated attempt can succeed.
      if (!std::exchange(isOver_, true)) throw common::CException(TAV_CHANGED, "");
    }
    bool isOver_ = false;
  } interruption;
  tav = CreateSaved("Law.tav");
  ASSERT_EQ(AddLevel("Chapter"), 0) << error;
  ASSERT_EQ(Srv_SetInfo(tav, &id, &version, error), 0) << error;
  Commit(tav);
  // Set only after the commit, so that the interruption cannot hit the preparations.
  tav->infobase->GetFileTransaction().SetTimeObj(&interruption);
  tagBRIXASRVINFO info{.size = sizeof info};
  EXPECT_EQ(Srv_GetInfo(tav, &info, &version, error), 0) << error;
  EXPECT_EQ(info.defaultPartition, id);
  // `interruption` is a local object, so the transaction must not keep its address after the test.
  tav->infobase->GetFileTransaction().SetTimeObj(nullptr);
}

TEST_F(LevelTest, AllowsAtMost255Levels) {
  tav = CreateSaved("Law.tav");
  // Adds 254 levels, which makes 255 together with Normal Level. The last one is directly above
  // it, at depth 254.
  for (int i = 2; i <= 255; ++i) ASSERT_EQ(AddLevel(("Level " + std::to_string(i)).c_str()), 0) << error;
  EXPECT_EQ(depth, 254u);
  ExpectFailure(AddLevel("One more"), 1, "Unable to add level.");
  Commit(tav);
  EXPECT_EQ(List(SRV_LEVEL).size(), 255u);
}

TEST_F(LevelTest, ListsFromMostSimilarName) {
  tav = CreateSaved("Law.tav");
  for (const char* name : {"Book", "Chapter", "Check", "Section"}) ASSERT_EQ(AddLevel(name), 0) << error;
  // Check shares three letters with "che", Chapter only two. The list still keeps the order of the
  // levels and starts one entry before Check.
  EXPECT_THAT(List(SRV_LEVEL, nullptr, "che", 1),
              ElementsAre("Chapter/0", "Check/1", "Section/0", "Normal Level/4"));
  // Going backwards, only three entries come before Chapter, so asking for 5 starts the list at
  // its end.
  EXPECT_THAT(List(SRV_LEVEL, nullptr, "chx", 5, false),
              ElementsAre("Normal Level/4", "Section/0", "Check/0", "Chapter/1", "Book/2"));
  EXPECT_THAT(List(SRV_LEVEL, nullptr, "xyz", 1, false), testing::SizeIs(5));
}

}  // namespace
}  // namespace engine
