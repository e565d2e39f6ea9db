// Tests the finished transform libraries. A script replaces the external programs.
#include <gmock/gmock.h>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/text/text.enu.h"

namespace transforms {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

class TransformsTest : public flt::FilterFixture {
 protected:
  TransformsTest() {
    // The space in the name shows whether paths are passed on as one argument and put in quotes
    // where needed.
    WriteTestFile("my source.sgm", "<doc>");
    // The test folder may be on a file system where programs can't be run.
    script_ = testing::TempDir() + "stand_in" + std::to_string(getpid());
  }
  // The script is outside the test folder, so it is removed separately.
  ~TransformsTest() override { fs::remove(script_); }

  int32_t Run(const std::string& tool, const std::string& rest, const std::string& options) {
    // The script writes each of its arguments, followed by '|', to the file "called", and then
    // runs `rest`. If "called" is missing, the program was never started.
    WriteTestFile(script_, "#!/bin/sh\nprintf '%s|' \"$@\" > called\n" + rest);
    fs::permissions(script_, fs::perms::owner_all);
    void* module = platform::LoadModule(tool == "KVD" ? "kvdxform" : "sgmlxform");
    const auto run = reinterpret_cast<FLTTRANSFORMPROC>(
        platform::FindModuleProcedure(module, ("Transform_" + tool).c_str()));
    // A test that passes its own location, such as one that doesn't exist, keeps it.
    const std::string location =
        options.find("Location") == options.npos ? tool + " Location=" + script_ + ';' : "";
    return run(&tool_, Start("{Options:" + location + options + "}").options, tool.c_str(), "my source.sgm",
               "out.tmf");
  }

  std::string script_;
};

TEST_F(TransformsTest, PassesFullPathsToPrograms) {
  const std::string in = folder_ + '/';
  // The lowercase "yes" checks that KVD ignores the case of this option.
  EXPECT_EQ(Run("KVD", "", "KVD Argument File=a.kvd;Overwrite=yes"), 0);
  EXPECT_EQ(Get("called"), in + "my source.sgm|" + in + "out.tmf|/f" + in + "a.kvd|/o|");

  const char kOptions[] =
      "SGML DTD=d.dtd;XOM=p.xom;Error Log=e.log;Append To Log=Yes;Enable Warnings=Yes;Limit=5;Incremental "
      "Update=Yes";
  // The date makes the output newer than the source. The last run below is therefore skipped and
  // returns 0, although its script would fail.
  EXPECT_EQ(Run("OmniMark", "touch -d tomorrow out.tmf", kOptions), 0);
  EXPECT_EQ(Get("called"), "-argsfile|" + in + "out.arg|");
  EXPECT_EQ(Get("out.arg"), in + "d.dtd\r\n\"" + in + "my source.sgm\"\r\n-s " + in + "p.xom\r\n-of " + in +
                                "out.tmf\r\n-alog " + in + "e.log\r\n-warning\r\n-limit 5\r\n");
  EXPECT_EQ(Run("OmniMark", "exit 1", kOptions), 0) << "the output is up to date";
}

TEST_F(TransformsTest, ReportsFailureAndDeletesOutput) {
  // Covers both a normal exit with an error and an end by a signal. The script changes the output
  // first, because unchanged output would be kept.
  for (const char* end : {"exit 3", "kill -9 $$"}) {
    EXPECT_EQ(Run("KVD", std::string("echo half > out.tmf; ") + end, ""), TFERR_GENERAL);
    EXPECT_FALSE(fs::exists("out.tmf"));
  }
  // Discards the messages of the failures above, so that only the next one is compared.
  TakeLog();
  EXPECT_EQ(Run("KVD", "", "KVD Location=nowhere"), TFERR_GENERAL);
  const std::string reason = "nowhere: No such file or directory";
  EXPECT_THAT(TakeLog(),
              ElementsAre(HasSubstr(flt::GetMessageText(msg::kProgramNotStarted, {reason, "KVD Location"}))));

  fs::remove("called");
  EXPECT_EQ(Run("OmniMark", "", "XOM=a\"b"), TFERR_GENERAL);
  // A folder with the name of the argument file makes opening that file fail.
  fs::create_directory("out.arg");
  EXPECT_EQ(Run("OmniMark", "", ""), TFERR_GENERAL);
  EXPECT_FALSE(fs::exists("called"));

  // Without the cancellation, the script would run for 100 seconds and then succeed.
  tool_.status = [](void*, uint32_t, uint32_t, const char*, const char*) { return FLTSTATUS_STOP; };
  EXPECT_EQ(Run("KVD", "sleep 100", ""), TFERR_CANCELLED);
}

}  // namespace
}  // namespace transforms
