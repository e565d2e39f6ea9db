/*
 * Tests what users with limited rights can export. The linker's `--wrap` option redirects two
 * manager functions to the replacements below, which report the variables `rights` and `isOwner`.
 * These outlive a test, so the fixture's destructor resets them.
 */
#include "filters/framework/infobase/testing/infobase_bench.h"

namespace {
uint32_t rights = UINT32_MAX, isOwner = 1;
}

extern "C" uint32_t __wrap_Tav_GetSecurity(tagTAV*) {
  return rights;
}
extern "C" int32_t __wrap_Tav_IsOpenedAsOwner(tagTAV*, uint32_t* flag) {
  *flag = isOwner;
  return TAV_OK;
}

namespace framework::infobase {
namespace {

class RightsTest : public InfobaseBench {
 protected:
  RightsTest() {
    ImportCodes("DEFINE_FIELD('F', {type=1}) RECORD_NEW GROUP('G') FIELD('F') 'a' END_FIELD('F')");
  }
  ~RightsTest() override { rights = UINT32_MAX, isOwner = 1; }
};

TEST_F(RightsTest, AllowsOthersToExportOnlyTextForReading) {
  const uikit::Key writers = tool_.tools.GetSubkey(FLTTYPE_TO);
  for (const char* name : {"Print", "Print::Copy", "Copy::Plain", "Copy::Print", "BrixaFlatFile::Old"})
    writers.Create(name);
  // The reader asks for "Convert", so the names of values must match regardless of case.
  for (const char* name : {"Copy", "Print::Copy"}) writers.GetSubkey(name).Write("convert", "1");
  writers.GetSubkey("Copy::Print").Write("convert", "0");
  isOwner = 0;
  // Refused in turn: no name, not registered, "1", "1" inherited from "Copy", its own "1", and the
  // flat file writer recognized by its base name.
  for (const char* name : {"", "Unknown", "Copy", "Copy::Plain", "Print::Copy", "BrixaFlatFile::Old"}) {
    session_.toName = name;
    EXPECT_EQ(ExportCodes(), " => -919") << name;
  }
  for (const char* name : {"Print", "Copy::Print"}) {
    session_.toName = name;
    EXPECT_THAT(ExportCodes(), testing::AllOf(testing::EndsWith("RECORD_NEW 'a'"),
                                              testing::Not(testing::HasSubstr("FIELD"))))
        << name;
  }
}

TEST_F(RightsTest, ChecksRightsWhenExportSwitchesInfobase) {
  session_.kind = FLTSESSION_EXPORT;
  InfobaseReader reader(Start(), infobase_);
  // Revoked only after the reader exists, so the reset has to check again.
  rights &= ~TAV_RIGHT_EXPORT;
  EXPECT_EQ(flt::CatchExceptions(&tool_, [&] { return reader.Request(FLTREQUEST_RESET, infobase_, 0); }),
            TFERR_SECURITY);
  // The error is kept, so later tokens fail too.
  EXPECT_EQ(InfobaseReader::FrTavTxrWrite(&reader, TXR_RECORD_BREAK, 0, 0), TFERR_SECURITY);
  EXPECT_EQ(printer_.TakeText(), "");
}

}  // namespace
}  // namespace framework::infobase
