/*
 * Passes small lambdas to the entry functions and checks how often they run, which code and
 * message come back, and what is left in the infobase. The lambdas throw or return error codes on
 * purpose. The tests share the infobase that `SetUp` creates and saves, and values are read back
 * in a separate call, after the changing call has been committed or rolled back.
 */
#include "engine/model/api_call_locking_and_rollback.h"

#include <gmock/gmock.h>

#include "common/exception.h"
#include "engine/model/test_model.h"
#include "engine/storage/database_items/infobase_property_storage.h"

namespace engine {
namespace {

using common::CException;
using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

// 7 is the code of TAV_CHANGED, the only one for which the work is started again.
[[noreturn]] void ThrowOutOfDate() {
  throw CException(7, "Others have saved.");
}

class EntryFrameTest : public ModelTest {
 protected:
  void SetUp() override {
    ModelTest::SetUp();
    tav = CreateSaved("Law.tav");
  }
  std::optional<uint32_t> ReadValue(const char* name) {
    std::optional<uint32_t> value;
    EXPECT_EQ(RunForReading(tav, nullptr, error,
                            [&](CInfobase& infobase) {
                              // Assigned instead of returned, because the entry function would
                              // take a returned number for a result code.
                              value = storage::RegistryLongRetrieve(infobase.GetWorkingTransaction(), name);
                            }),
              0)
        << error;
    return value;
  }
  tagSRVTAV* tav = nullptr;
};

TEST_F(EntryFrameTest, RestartsIfOthersHaveSaved) {
  int runs = 0;
  const auto once = [&](CInfobase&) {
    if (++runs == 1) ThrowOutOfDate();
    // A returned code is passed on unchanged, and `error` stays empty because the work itself
    // would have to fill it.
    return 5;
  };
  EXPECT_EQ(RunForReading(tav, &version, error, once), 5);
  EXPECT_EQ(runs, 2);
  EXPECT_STREQ(error, "");

  runs = 0;
  const auto always = [&](CInfobase&) {
    ++runs;
    ThrowOutOfDate();
  };
  EXPECT_EQ(RunForReading(tav, &version, error, always), 7);
  // The first run plus 50 restarts, so 51 runs. Nobody saves meanwhile, so the count is not reset.
  EXPECT_EQ(runs, kMaxRestarts + 1);
  EXPECT_STREQ(error, "Others have saved.");

  // If a callback calls another entry point, only the inner one is started again.
  int outerRuns = 0;
  runs = 0;
  const auto nested = [&](CInfobase&) {
    ++outerRuns;
    // The inner call handles the exception itself and returns 5, so the outer call sees no reason
    // to restart.
    return RunForReading(tav, &version, error, once);
  };
  EXPECT_EQ(RunForReading(tav, &version, error, nested), 5);
  EXPECT_EQ(outerRuns, 1);
  EXPECT_EQ(runs, 2);
}

TEST_F(EntryFrameTest, ReportsDamageIfFileIsReplacedRepeatedly) {
  std::filesystem::copy("Law.tav", "0");
  ASSERT_EQ(RunForChanging(tav, &version, error,
                           [](CInfobase& infobase) {
                             storage::RegistryLongSave(infobase.GetWorkingTransaction(), "value", 1);
                           }),
            0);
  Commit(tav);
  std::filesystem::copy("Law.tav", "1");
  int runs = 0;
  const auto findDamage = [&](CInfobase&) {
    // Run 0 puts the edition without the value over the open file, run 1 the one with it, so each
    // run finds a different edition.
    std::filesystem::copy(std::to_string(runs++ % 2), "Law.tav",
                          std::filesystem::copy_options::overwrite_existing);
    throw common::DamagedBytes();
  };
  EXPECT_EQ(RunForReading(tav, &version, error, findDamage), 1);
  EXPECT_THAT(error, StartsWith("A file corruption was detected"));
  // The first damage leads to a restart because the edition has changed. The second is reported,
  // since the edition is checked only once per call.
  EXPECT_EQ(runs, 2);
}

TEST_F(EntryFrameTest, UndoesChangesOfFailedCall) {
  const auto change = [&](uint32_t value, auto&& end) {
    return RunForChanging(tav, &version, error, [&](CInfobase& infobase) {
      storage::RegistryLongSave(infobase.GetWorkingTransaction(), "value", value);
      return end();
    });
  };
  EXPECT_EQ(change(1, [] { return 0; }), 0) << error;
  EXPECT_EQ(change(2, []() -> int32_t { CException::Throw(1, 1004); }), 1);
  EXPECT_EQ(ReadValue("value"), 1);
  // A returned error code undoes the changes just like an exception.
  EXPECT_EQ(change(3, [] { return 5; }), 5);
  EXPECT_EQ(ReadValue("value"), 1);
}

TEST_F(EntryFrameTest, ConvertsExceptionsToCodeAndMessage) {
  const auto fail = [&](auto&& exception) {
    return RunForReading(tav, &version, error, [&](CInfobase&) { throw exception; });
  };
  EXPECT_EQ(fail(std::bad_alloc()), 1);
  EXPECT_THAT(error, StartsWith("System is out of memory."));
  EXPECT_EQ(fail(std::runtime_error("Odd.")), 1);
  EXPECT_STREQ(error, "Odd.");
  EXPECT_EQ(fail(common::DamagedBytes()), 1);
  EXPECT_THAT(error, AllOf(StartsWith("A file corruption was detected"), HasSubstr("Law.tav")));
  EXPECT_EQ(fail(CException(4, std::string(600, 'x'))), 4);
  // The text is cut to 511 characters, followed by the terminating null.
  EXPECT_EQ(std::string(error), std::string(511, 'x'));
  // Without the cast, the overloads for CInfobase* and tagSRVTAV* would be ambiguous.
  EXPECT_EQ(RunForReading(static_cast<tagSRVTAV*>(nullptr), &version, error, [](CInfobase&) {}), 1);
  EXPECT_THAT(error, StartsWith("Invalid data sent to the Brixa Infobase Server."));
}

}  // namespace
}  // namespace engine
