// Exports infobases to WordPerfect and imports them again, with the built engine, framework and filters.
#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/wordperfect/testing/sample_documents.h"

namespace wp::test {
namespace {

// Sends one small infobase through the whole chain: it is built from flat files, exported to two
// WordPerfect formats, imported again with the reader that detection picks, and written back as
// flat text, which is then searched for the constructs that went in. Run does each step on the
// tool session that SetUp opens. SetUp must initialize the engine before it creates the session,
// because the tool session is built on that session.
class ProductTest : public flt::FilterFixture {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tools_), 0);
  }
  void TearDown() override {
    TavFlt_EndToolSession(tools_);
    Tav_Terminate();
  }

  // The step's name decides the kinds of both lists: Create goes from sources to an infobase,
  // Extract from an infobase to a file. Only step.data() is passed on, so the step must end with a
  // null character, as a literal does.
  void Run(std::string_view step, tagFLTFILENODE from, tagFLTFILENODE to) {
    const tagFLTFILELIST input{.kind = step == "Extract" ? STEPIO_INFOBASE : STEPIO_SOURCES, .first = &from};
    const tagFLTFILELIST output{.kind = step == "Create" ? STEPIO_INFOBASE : STEPIO_FILE, .first = &to};
    _FLTBUILDINFO build;
    EXPECT_EQ(TavFlt_DoStepA(tools_, step.data(), nullptr, 0, &build, &input, &output), 0)
        << TavFlt_GetErrorA();
  }

  tagTAVSESSION* manager_;
  tagTOOLSESSION* tools_ = nullptr;
};

TEST_F(ProductTest, ReimportsExportedInfobase) {
  WriteTestFile("seal.wpg", MakePicture());
  WriteTestFile(
      "case.def",
      "<LN:Chapter><LE:Chapter; BD+><ST:Latin,CS; IT+><OD:FO:Seal,Picture,\"seal.wpg\"><HE>Head</HE>");
  WriteTestFile(
      "case.tmf",
      "<DI:\"case.def\"><RD:Chapter><JD:Top>Ruling<RD><CS:Latin>ibid</CS><NT>Remark</"
      "NT><PW:Popup,1,1>Source<LT>see<EL>"
      "<JL:Jump,Top>up<EL><OB:FO:Seal><RD><TA:2,1,2><RO><CE>Party<CE>Costs<RO><CE>State<CE>None</TA>");
  Run("Create", {.file = "case.tmf", .tool = "BrixaFlatFile"}, {.file = "case.nfo"});
  for (const auto& [tool, reader] : {std::pair<std::string, const char*>{"wp5x", "WP5x"}, {"Wp7", "Wp6x"}}) {
    const std::string document = tool + ".wpd", infobase = tool + ".nfo", flat = tool + ".tmf";
    Run("Extract", {.file = "case.nfo", .tool = "Infobase"},
        {.file = document.c_str(), .tool = tool.c_str()});
    // Detection edits this list in place, so the names must be writable arrays. The reader that
    // fits ends up first with a null pointer after it; for Wp7, the second name takes the place of
    // the first.
    char older[] = "WP5x", newer[] = "Wp6x";
    char* candidates[] = {older, newer, nullptr};
    ASSERT_EQ(TavFlt_AutoDetectByEliminationA(tools_, document.c_str(), candidates), 0);
    EXPECT_STREQ(candidates[0], reader);
    EXPECT_EQ(candidates[1], nullptr);
    Run("Create", {.file = document.c_str(), .tool = reader}, {.file = infobase.c_str()});
    Run("Extract", {.file = infobase.c_str(), .tool = "Infobase"},
        {.file = flat.c_str(), .tool = "BrixaFlatFile"});
    const std::string text = Get(flat) + Get(tool + ".DEF");
    // The popup's link text went in as "see", but the pattern expects a 1 there.
    for (const char* part :
         {"Head", "<JD:\"?Top", "Ruling", "<CS:\"?Latin.*ibid", "<NT.*Remark", "<PW.*Source.*<LT>.*1.*<EL>",
          "<JL:[^>]*Top", "<OB:FO", "<TA:.*Party.*<CE.*Costs.*<RO.*State.*None"})
      EXPECT_THAT(text, testing::ContainsRegex(part)) << tool;
  }
}

}  // namespace
}  // namespace wp::test
