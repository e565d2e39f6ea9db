// The check finds each kind of damage, and none where there is none.
#include "engine/model/confirm.h"

#include <fstream>
#include <functional>

#include "common/options.h"
#include "engine/model/entry_frame.h"
#include "engine/model/test_records.h"

namespace engine {
namespace {

using storage::CBHeading;
using storage::CBRecord;
using storage::CTransaction;
using testing::HasSubstr;

// Every test starts with a saved infobase that contains two records: a long one with a level, and
// therefore with a heading, and a short one without a level.
class ConfirmTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    const STAVID level = AddLevel(tav, "Chapter");
    first = Write(tav, {}, "\7One\7 " + std::string(9000, 'a'), level);
    second = Write(tav, first, "two");
    Commit(tav);
  }

  // Collects what the progress procedure is told. Percentages end at 100, so with the default
  // `cancelAt` of 101 the check is never canceled.
  struct Told {
    std::vector<std::string> steps, report;
    uint32_t highest = 0;
    uint32_t cancelAt = 101;
  };
  int32_t Confirm(Told& told, bool fast = false) {
    // A plain function pointer can't capture anything, so the collector arrives through `user`.
    const TavProgressProc take = [](void* user, uint32_t percent, const char* text) {
      Told& told = *static_cast<Told*>(user);
      // Report lines must be sorted out first, because their percentage would otherwise count as
      // the highest progress.
      if (percent == 0xFFFFFFFF) {
        told.report.push_back(text);
        return 1;
      }
      EXPECT_GE(percent, told.highest);
      told.highest = percent;
      // A step is reported many times while its percentage rises. Only a change of the text adds
      // an entry.
      if (told.steps.empty() || told.steps.back() != text) told.steps.push_back(text);
      return percent < told.cancelAt ? 1 : 0;
    };
    return Srv_Confirm(tav, fast, take, &told, &version, error);
  }

  tagSRVTAV* tav = nullptr;
  STAVID first{}, second{};
};

TEST_F(ConfirmTest, TellsWhatItDoes) {
  Told pages, all, canceled;
  EXPECT_EQ(Confirm(pages, true), 0) << error;
  EXPECT_THAT(pages.steps, testing::ElementsAre("Reading pages"));
  EXPECT_TRUE(pages.report.empty());

  EXPECT_EQ(Confirm(all), 0) << error;
  EXPECT_EQ(all.highest, 100u);
  EXPECT_EQ(all.steps.back(), "Confirm complete");
  EXPECT_THAT(all.report, testing::Contains(HasSubstr("Infobase size:")));
  EXPECT_THAT(all.report, testing::Not(testing::Contains("Unknown page")));

  // The procedure returns 0 as soon as 50 percent is reached, which cancels the check.
  canceled.cancelAt = 50;
  EXPECT_EQ(Confirm(canceled), 1);
  EXPECT_THAT(error, HasSubstr("Process canceled at user's request."));

  ASSERT_TRUE(
      common::WriteOption(common::kUserRoot, "SOFTWARE\\Brixa\\4\\Server", "ConfirmReport", "Compress"));
  Told detailed;
  EXPECT_EQ(Confirm(detailed), 0) << error;
  EXPECT_THAT(detailed.report, testing::Contains(testing::StartsWith("Record        |       2|")));
  // The expanded size of both texts: 9006 bytes for the first, which are 9000 letters and the 6
  // characters before them, and 3 for "two".
  EXPECT_THAT(detailed.report, testing::Contains(HasSubstr("/ 9009 = ")));

  Write(tav, {}, "not saved");
  // `all` can be used again although its highest percentage is already 100: unsaved changes are
  // refused before any progress is reported, and a lower percentage would fail the test.
  EXPECT_EQ(Confirm(all), 1);
  EXPECT_THAT(error, HasSubstr("The infobase must be saved before calling this function."));
}

// What a progress procedure wrote would look like damage.
TEST_F(ConfirmTest, OnlyReadingGoesOnMeanwhile) {
  const TavProgressProc write = [](void* user, uint32_t, const char*) -> int32_t {
    auto* tav = static_cast<tagSRVTAV*>(user);
    char inner[SRV_ERROR_SIZE];
    // Returns 1 only if the edit is refused and the refresh succeeds. Otherwise the result is 0,
    // which cancels the check and so fails the test. The separate buffer keeps the message of the
    // outer call intact.
    return Srv_AddItem(tav, SRV_GROUP, "late", nullptr, nullptr, nullptr, inner) == TAV_REFUSED &&
           Srv_RefreshInfobase(tav, nullptr, inner) == TAV_OK;
  };
  EXPECT_EQ(Srv_Confirm(tav, 0, write, tav, &version, error), 0) << error;
  // The same edit succeeds after the check, so the refusal doesn't outlast it.
  EXPECT_EQ(Srv_AddItem(tav, SRV_GROUP, "late", nullptr, nullptr, &version, error), 0) << error;
}

TEST_F(ConfirmTest, FindsWhatDoesNotFit) {
  using Damage = std::function<void(CTransaction&, CBRecord one, CBRecord two)>;
  // Each case changes stored items directly, below the functions that would keep them consistent
  // with each other.
  const std::pair<const char*, Damage> cases[] = {
      {"a record that its ID does not find",
       [](CTransaction& file, CBRecord one, CBRecord) {
         // Only the entry in the first tree is removed. The record is still listed in the second.
         storage::PhysicalRemove(file, one, storage::Trees::kFirst, storage::Replaced::kKeep);
       }},
      {"a record without a text",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text = {};
         storage::Store(file, one, storage::Trees::kSecond);
       }},
      {"two records with one text",
       [](CTransaction& file, CBRecord one, CBRecord two) {
         // Both records now refer to the text of the second one.
         one.text = two.text;
         storage::Store(file, one, storage::Trees::kSecond);
       }},
      {"a text that begins in the middle of another",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text.slot = 7;
         storage::Store(file, one, storage::Trees::kSecond, storage::Replaced::kKeep);
       }},
      {"a text in a page of a tree",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text.page = file.GetAddress(1);
         storage::Store(file, one, storage::Trees::kSecond, storage::Replaced::kKeep);
       }},
      {"a heading that ends before it begins",
       [](CTransaction& file, CBRecord one, CBRecord) {
         CBHeading heading = *storage::Retrieve(file, CBHeading::At(one.position));
         // The heading is stored at this same position, so nothing is left between its beginning
         // and its end.
         heading.end = one.position;
         storage::Store(file, heading, storage::Trees::kFirst);
       }},
      {"a heading that its level does not know",
       [](CTransaction& file, CBRecord one, CBRecord) {
         // The heading can still be found by its position, but no longer through the second tree.
         storage::PhysicalRemove(file, *storage::Retrieve(file, CBHeading::At(one.position)),
                                 storage::Trees::kSecond);
       }},
      {"a level without a format",
       [](CTransaction& file, CBRecord one, CBRecord) {
         storage::PhysicalRemove(file, *storage::Retrieve(file, storage::CBContainer::WithId(one.level)));
       }},
      {"a value without records",
       [](CTransaction& file, CBRecord one, CBRecord) {
         storage::CBLongTerm term = storage::CBLongTerm::Of(one.id, 5).item;
         // The term claims one record, although none has been stored for it.
         term.count = 1;
         storage::Store(file, term);
       }},
      {"a tree of another kind of items",
       [](CTransaction& file, CBRecord, CBRecord) { file.SetAddress(11, file.GetAddress(10 + 3)); }},
  };
  // Closed first, so that the copy is made from a file that is no longer in use. Each case starts
  // from this copy, so damage doesn't add up.
  Srv_CloseInfobase(tav);
  std::filesystem::copy_file("Law.tav", "Sound.tav");
  for (const auto& [what, damage] : cases) {
    SCOPED_TRACE(what);
    std::filesystem::copy_file("Sound.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
    tav = Open("Law.tav", 3);
    ASSERT_EQ(result, 0) << error;
    {
      CInfobase& infobase = *tav->infobase;
      const CBRecord one = RecordGet(infobase, first), two = RecordGet(infobase, second);
      // Written to the file's transaction, because the damage must be in the file itself.
      damage(infobase.GetFileTransaction(), one, two);
    }
    // Without saving, the check would fail because of unsaved changes and never reach the damage.
    Commit(tav);
    Told told;
    EXPECT_EQ(Confirm(told), 1);
    EXPECT_THAT(error, HasSubstr("The infobase is corrupt."));
    Srv_CloseInfobase(tav);
  }

  // A page that was changed outside.
  std::filesystem::copy_file("Sound.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
  // Overwrites the byte at offset 20580. Opening for input and output keeps the rest of the file,
  // and the temporary stream is closed at the end of the statement, before the infobase is opened.
  std::fstream("Law.tav", std::ios::in | std::ios::out | std::ios::binary).seekp(4096 * 5 + 100).put('!');
  tav = Open("Law.tav");
  ASSERT_EQ(result, 0) << error;
  Told told;
  // Reading the pages is enough to find this damage, so the fast check must report it too.
  EXPECT_EQ(Confirm(told, true), 1);
  EXPECT_THAT(error, HasSubstr("Law.tav"));
}

}  // namespace
}  // namespace engine
