/*
 * Tests the consistency check through the server entry points, on an infobase that each test
 * builds anew with one level and two records. The callback sorts what it receives into progress
 * steps and report lines, and can cancel the check. Some tests run the check beside other
 * activity: a callback that tries to write, or a second process that keeps saving. Others damage
 * the file and expect an error, either by overwriting bytes in the closed file or by storing
 * contradictory items through the storage layer. Such items must be committed before the check,
 * because it refuses to run with unsaved changes.
 */
#include "engine/model/infobase_consistency_check.h"

#include <fstream>
#include <functional>

#include "common/registry_options.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_records.h"
#include "engine/storage/records/record_page.h"
#include "platform/test_process.h"

namespace engine {
namespace {

using storage::CBHeading;
using storage::CBRecord;
using storage::CTransaction;
using testing::HasSubstr;

class ConfirmTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    const STAVID level = AddLevel(tav, "Chapter");
    // The text has 6 + 9000 = 9006 characters, more than two pages of 4096 bytes. With the 3
    // characters of the second record, the total is 9009, the number that ReportsProgress expects
    // in the detailed report.
    first = Write(tav, {}, "\7One\7 " + std::string(9000, 'a'), level);
    second = Write(tav, first, "two");
    Commit(tav);
  }

  struct Received {
    std::vector<std::string> steps, report;
    uint32_t highest = 0;
    // Percentages end at 100, so the default of 101 never cancels.
    uint32_t cancelAt = 101;
  };
  int32_t Confirm(Received& received, bool fast = false) {
    // The lambda captures nothing, because it must convert to a plain function pointer. The
    // results therefore travel through `user`.
    const TavProgressProc take = [](void* user, uint32_t percent, const char* text) {
      Received& received = *static_cast<Received*>(user);
      // Report lines must be handled before the progress checks. Otherwise, 0xFFFFFFFF would
      // become the highest percentage, and the comparison with `cancelAt` would cancel the check.
      if (percent == 0xFFFFFFFF) {
        received.report.push_back(text);
        return 1;
      }
      EXPECT_GE(percent, received.highest);
      received.highest = percent;
      // Repeated calls with the same text are stored once, so `steps` lists the phases and not the
      // calls.
      if (received.steps.empty() || received.steps.back() != text) received.steps.push_back(text);
      // Returning 1 continues the check and 0 cancels it.
      return percent < received.cancelAt ? 1 : 0;
    };
    return Srv_Confirm(tav, fast, take, &received, &version, error);
  }

  tagSRVTAV* tav = nullptr;
  STAVID first{}, second{};
};

TEST_F(ConfirmTest, ReportsProgress) {
  Received pages, all, canceled;
  EXPECT_EQ(Confirm(pages, true), 0) << error;
  EXPECT_THAT(pages.steps, testing::ElementsAre("Reading pages"));
  EXPECT_TRUE(pages.report.empty());

  EXPECT_EQ(Confirm(all), 0) << error;
  EXPECT_EQ(all.highest, 100u);
  EXPECT_EQ(all.steps.back(), "Confirm complete");
  EXPECT_THAT(all.report, testing::Contains(HasSubstr("Infobase size:")));
  EXPECT_THAT(all.report, testing::Not(testing::Contains("Unknown page")));

  // The first call with 50 percent or more returns 0, and the check then fails with the message
  // about cancellation.
  canceled.cancelAt = 50;
  EXPECT_EQ(Confirm(canceled), 1);
  EXPECT_THAT(error, HasSubstr("Process canceled at user's request."));

  ASSERT_TRUE(
      common::WriteOption(common::kUserRoot, "SOFTWARE\\Brixa\\4\\Server", "ConfirmReport", "Compress"));
  Received detailed;
  EXPECT_EQ(Confirm(detailed), 0) << error;
  EXPECT_THAT(detailed.report, testing::Contains(testing::StartsWith("Record        |       2|")));
  EXPECT_THAT(detailed.report, testing::Contains(HasSubstr("/ 9009 = ")));

  Write(tav, {}, "not saved");
  // `all` still has 100 as its highest percentage. If the check reported any lower progress before
  // refusing, the callback's comparison would fail too.
  EXPECT_EQ(Confirm(all), 1);
  EXPECT_THAT(error, HasSubstr("The infobase must be saved before calling this function."));
}

// During the check, the progress callback can only read the infobase, because changes would look like errors.
TEST_F(ConfirmTest, RejectsChangesDuringCheck) {
  // Returns 1 only if the change is refused while refreshing still works. In any other case it
  // returns 0, which cancels the check, so the test sees the failure in the result of Srv_Confirm.
  // The inner calls have their own error buffer to keep the outer one intact.
  const TavProgressProc write = [](void* user, uint32_t, const char*) -> int32_t {
    auto* tav = static_cast<tagSRVTAV*>(user);
    char inner[SRV_ERROR_SIZE];
    return Srv_AddItem(tav, SRV_GROUP, "late", nullptr, nullptr, nullptr, inner) == TAV_REFUSED &&
           Srv_RefreshInfobase(tav, nullptr, inner) == TAV_OK;
  };
  EXPECT_EQ(Srv_Confirm(tav, 0, write, tav, &version, error), 0) << error;
  // The refusal must end with the check: the same call now succeeds.
  EXPECT_EQ(Srv_AddItem(tav, SRV_GROUP, "late", nullptr, nullptr, &version, error), 0) << error;
}

TEST_F(ConfirmTest, IgnoresSavesByOthers) {
  using std::chrono::steady_clock;
  Srv_CloseInfobase(tav);
  // Both processes run until this time, so checks and saves overlap for about one second.
  const auto end = steady_clock::now() + std::chrono::seconds(1);
  tagSRVTAV* edited = nullptr;
  const auto open = [&] {
    edited = Open("Law.tav");
    return result;
  };
  const auto edit = [&] {
    int saves = 0;
    // If there is no opportunity to save between the other program's checks, this loop saves ten times after
    // them.
    for (STAVID last = second; steady_clock::now() < end || saves < 10;) {
      const STAVID next = Write(edited, last, std::string(5000, 'b') + " word" + std::to_string(saves));
      // Every third save keeps the previous record and the others delete it. Save 0 keeps
      // `second`, saves 1 and 2 delete the records of saves 0 and 1, and save 3 keeps that of save
      // 2. So the infobase both grows and loses records.
      if (result == 0 && saves % 3) Destroy(edited, last);
      if (result == 0) result = Srv_Commit(edited, nullptr, nullptr, nullptr, error);
      if (result == 0) {
        // Moves on only after a successful commit. After a rollback, `next` no longer exists, and
        // the next attempt must start from the last saved record.
        last = next;
        ++saves;
      } else {  // the other program is currently checking the infobase and doesn't allow others to edit it
        Srv_Rollback(edited, nullptr, error);
      }
    }
    Srv_CloseInfobase(edited);
    return saves;
  };
  platform::TestProcess other({open, edit});
  ASSERT_EQ(other.RunStep(0), 0);  // in advance, because the infobase can't be opened during a check
  tav = Open("Law.tav");
  other.StartStep(1);
  int checks = 0, errors = 0;
  for (; steady_clock::now() < end; ++checks) {
    // Counts only reports of corruption. Other errors, such as a refusal while the other process
    // is writing, don't count.
    errors += RecordsTest::Confirm(tav).find("corrupt") != std::string::npos;
    // Pause between two checks. Otherwise, the other program would never get a chance to edit.
    std::this_thread::sleep_for(std::chrono::milliseconds(3));
  }
  EXPECT_EQ(errors, 0) << "of " << checks;
  // The result of the second step is its number of saves, which is at least ten. Waiting for it
  // also ensures that the other process has closed the infobase before the last check.
  EXPECT_GE(other.WaitForResult(), 10);
  EXPECT_EQ(RecordsTest::Confirm(tav), "");
}

TEST_F(ConfirmTest, WorksInReadOnlyFolder) {
  const ReadOnlyFolder folder;
  EXPECT_EQ(RecordsTest::Confirm(tav), "");
}

// A power loss can damage any page that is being written. If the page is free, it isn't needed, so it may
// remain damaged forever.
TEST_F(ConfirmTest, IgnoresDamagedFreePages) {
  // Writes past the engine, directly into the file. For page 5, the four bytes start at 4096 * 5 +
  // 100 = 20580.
  const auto damagePage = [](uint32_t page) {
    std::fstream file("Law.tav", std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(4096 * page + 100).write("torn", 4);
  };
  const auto addPage = [](CTransaction& file) {
    storage::PageHandle page = file.NewPage();
    common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 50);
    return page.PageNumber();
  };
  // The search has no upper limit, so a matching page must exist.
  const auto findPage = [this](auto&& isWanted) {
    uint32_t page = storage::kFirstDataPage;
    while (!isWanted(tav->infobase->GetFileTransaction().GetPage(page, storage::Intent::kRead))) ++page;
    return page;
  };
  Srv_CloseInfobase(tav);
  tav = Open("Law.tav", 3);
  CTransaction& file = tav->infobase->GetFileTransaction();
  const uint32_t middle = addPage(file);
  addPage(file);
  Commit(tav);
  tav->infobase->PrepareExclusiveOperation();
  file.DeletePage(file.GetPage(middle, storage::Intent::kWrite));
  Commit(tav);
  const uint32_t free = tav->infobase->GetView().GetFileData().firstFreePage;
  // Makes sure that the deleted page really heads the free list. Otherwise, the damage would hit a
  // page in use.
  ASSERT_EQ(free, middle);
  damagePage(free);
  for (const bool fast : {true, false}) {
    Received received;
    EXPECT_EQ(Confirm(received, fast), 0) << error;
  }
  // 30000 characters fill more than seven pages if stored uncompressed. They are written while the
  // damaged page is free, and the infobase must still be consistent afterwards.
  Write(tav, second, std::string(30000, 'e'));
  Commit(tav);
  EXPECT_EQ(RecordsTest::Confirm(tav), "");

  // If a page has space for more records, it must be readable.
  const uint32_t pageWithSpace = findPage([](const storage::PageHandle& page) {
    // The kind must be checked first, because only a record page can be read as a RecordPage.
    const uint16_t kind = storage::GetPageKind(page.Bytes());
    return kind >= storage::kFirstRecordPage && kind < storage::kFirstRecordPage + storage::kPartitionCount &&
           storage::RecordPage(page.Bytes()).NextPage() != storage::kOnNoList;
  });
  Srv_CloseInfobase(tav);
  damagePage(pageWithSpace);
  tav = Open("Law.tav");
  // Runs all four combinations of option and speed. The runs without the option must come first,
  // because nothing here removes it once it is written.
  for (const bool isReported : {false, true}) {
    if (isReported) {
      ASSERT_TRUE(common::WriteOption(common::kUserRoot, "SOFTWARE\\Brixa\\4\\Server", "ConfirmReport", ""));
    }
    for (const bool fast : {true, false}) {
      Received received;
      EXPECT_EQ(Confirm(received, fast), 1) << fast << isReported;
      EXPECT_THAT(error, HasSubstr("Law.tav"));
    }
  }
}

TEST_F(ConfirmTest, FindsInconsistencies) {
  using Damage = std::function<void(CTransaction&, CBRecord one, CBRecord two)>;
  // Each case changes items through the storage functions, so the pages stay readable and only
  // their contents contradict each other.
  const std::pair<const char*, Damage> cases[] = {
      {"a record that its ID does not find",
       [](CTransaction& file, CBRecord one, CBRecord) {
         // Removes the record from one tree only, so that another still refers to it.
         storage::PhysicalRemove(file, one, storage::Trees::kFirst, storage::OldRecords::kKeep);
       }},
      {"a record without a text",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text = {};
         storage::Store(file, one, storage::Trees::kSecond);
       }},
      {"two records with one text",
       [](CTransaction& file, CBRecord one, CBRecord two) {
         one.text = two.text;
         storage::Store(file, one, storage::Trees::kSecond);
       }},
      {"a text that begins in the middle of another",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text.slot = 7;
         storage::Store(file, one, storage::Trees::kSecond, storage::OldRecords::kKeep);
       }},
      {"a text in a page of a tree",
       [](CTransaction& file, CBRecord one, CBRecord) {
         one.text.page = file.GetAddress(1);
         storage::Store(file, one, storage::Trees::kSecond, storage::OldRecords::kKeep);
       }},
      {"a heading that ends before it begins",
       [](CTransaction& file, CBRecord one, CBRecord) {
         CBHeading heading = *storage::Retrieve(file, CBHeading::KeyForPosition(one.position));
         heading.end = one.position;
         storage::Store(file, heading, storage::Trees::kFirst);
       }},
      {"a heading that its level does not know",
       [](CTransaction& file, CBRecord one, CBRecord) {
         storage::PhysicalRemove(file, *storage::Retrieve(file, CBHeading::KeyForPosition(one.position)),
                                 storage::Trees::kSecond);
       }},
      {"a level without a format",
       [](CTransaction& file, CBRecord one, CBRecord) {
         storage::PhysicalRemove(file, *storage::Retrieve(file, storage::CBContainer::KeyForId(one.level)));
       }},
      {"a value without records",
       [](CTransaction& file, CBRecord one, CBRecord) {
         storage::CBLongTerm term = storage::CBLongTerm::KeyForTerm(one.id, 5).item;
         // Claims one record for a value to which no record belongs.
         term.count = 1;
         storage::Store(file, term);
       }},
      {"a tree of another kind of items",
       [](CTransaction& file, CBRecord, CBRecord) { file.SetAddress(11, file.GetAddress(10 + 3)); }},
  };
  Srv_CloseInfobase(tav);
  std::filesystem::copy_file("Law.tav", "Sound.tav");
  for (const auto& [what, damage] : cases) {
    SCOPED_TRACE(what);
    // Starts again from the sound copy, so that each case contains only its own damage.
    std::filesystem::copy_file("Sound.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
    tav = Open("Law.tav", 3);
    ASSERT_EQ(result, 0) << error;
    {
      CInfobase& infobase = *tav->infobase;
      // Both records are read before the damage, because afterwards they might not be found.
      const CBRecord one = GetRecord(infobase, first), two = GetRecord(infobase, second);
      damage(infobase.GetFileTransaction(), one, two);
    }
    Commit(tav);
    Received received;
    // Needs the full check, because the fast one only reads pages.
    EXPECT_EQ(Confirm(received), 1);
    EXPECT_THAT(error, HasSubstr("The infobase is corrupt."));
    // The file must be closed before the next case overwrites it.
    Srv_CloseInfobase(tav);
  }

  // A page was changed by a different program.
  std::filesystem::copy_file("Sound.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
  // The temporary stream closes at the end of this statement, so the byte is in the file before
  // the infobase is opened. Here the fast check is enough, because the page itself is damaged.
  std::fstream("Law.tav", std::ios::in | std::ios::out | std::ios::binary).seekp(4096 * 5 + 100).put('!');
  tav = Open("Law.tav");
  ASSERT_EQ(result, 0) << error;
  Received received;
  EXPECT_EQ(Confirm(received, true), 1);
  EXPECT_THAT(error, HasSubstr("Law.tav"));
}

}  // namespace
}  // namespace engine
