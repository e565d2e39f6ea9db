// Tests the validation steps, their option pages, and the files in the validation directory.
#include <algorithm>
#include <random>

#include "filters/kit/testing/fake_option_page.h"
#include "fixture.h"
#include "validate/base/validation_results_folder.h"
#include "validate/validator_option_pages.h"

namespace validate {
namespace {

// The jump to a works, and the one to none doesn't. The query link leads into another infobase, so
// the external check has work too.
constexpr char kBroken[] = "<RD><JD:a><JL:,a>a<EL><JL:,none>b<EL><QL:,\"[Group g]\",\"other\">c<EL><OB:FO:o>";

TEST_F(ValidateTest, RunsEveryStep) {
  WriteTestFile("in.tmf", "<RD><JD:a><JL:,a>oak<EL>");
  ASSERT_EQ(Create("Create", {"in.tmf"}, "in.tav"), 0);
  // The numbers are the Type values in the registration: 1 for steps that read sources, 8 for
  // steps that read an infobase. The lists must match completely, so a step that is registered
  // later must be added here too.
  const std::pair<uint32_t, Lines> types[] = {
      {1,
       {"Val31ToVDB", "Val31ToVDB::Links", "ValSynToVDB", "ValToVDB", "ValToVDB::Links", "ValToVDB::MinRpt"}},
      {8,
       {"Val31TavToVDB", "Val31TavToVDB::Links", "ValTavSynToVDB", "ValTavToVDB", "ValTavToVDB::Links",
        "ValTavToVDB::MinRpt"}}};
  for (const auto& [type, steps] : types) {
    char** keys = nullptr;
    uint32_t count = 0;
    ASSERT_EQ(TavFlt_CreateToolListA(tool_, "Step", "Type", type, &keys, nullptr, nullptr, &count), 0);
    EXPECT_THAT(Lines(keys, keys + count), testing::UnorderedElementsAreArray(steps));
    TavFlt_DestroyToolListA(keys, nullptr, nullptr);
    for (const std::string& step : steps) {
      int32_t pages = 0;
      EXPECT_EQ(TavFlt_OptionDialogPageCountA(tool_, "Step", step.c_str(), &pages), 0);
      EXPECT_EQ(pages, step.find("Syn") == step.npos ? 3 : 1);
      // Progress must not fall within one validation but starts again with the next, so the values
      // of the previous step have to go.
      progress_.clear();
      EXPECT_EQ(Validate(step.c_str(), "", {type == 1 ? "in.tmf" : "in.tav"}),
                step.starts_with("Val31Tav") ? TFERR_VERSION : 0)
          << step << GetLog();
      // Message 4010 reports an unknown item or section, so its absence shows that the registered
      // options use only known names.
      EXPECT_THAT(GetLog(), Not(HasSubstr("4010")));
      EXPECT_TRUE(std::ranges::is_sorted(progress_)) << step;
    }
  }
}

// MinRpt is registered with Stop=0, which Stop=1 overrides here so that the step fails. The bad
// jump to none is left out of the log at this level, yet it is counted and written to VDB.FIX.
// That file lists no unused destination, because the only one, a, has a jump to it.
TEST_F(ValidateTest, ReportLevelAffectsOnlyWhatIsDisplayed) {
  WriteTestFile("in.tmf", kBroken);
  EXPECT_EQ(
      Validate("ValToVDB::MinRpt", "Stop=1;OutputBadLinkFile=1;UnusedJumpDest=1", {"in.tmf", "gone.tmf"}),
      TFERR_STEP_TEST);
  EXPECT_THAT(GetLog(),
              AllOf(HasSubstr("Syntax Checking\n 1 Failures\n"), HasSubstr(" 1 Errors (Not Reported)\n"),
                    HasSubstr("because of 3 Errors"), Not(HasSubstr("none"))));
  EXPECT_EQ(Get(GetDirectoryPath("VDB.FIX")), "\r\n[Jump Links]\r\n\"none\"\r\n");
  EXPECT_EQ(TavFltX_GetLogMessageClass(tool_)->GetHighestClass(), FLTLOG_ALL);
}

// The missing destination a is used in 51 records, and b in the 50 records after the first. So the
// list for a ends with Rec 50 and dots, while the list for b just fits and ends with Rec 51. The
// extension .vwd belongs to the validator's own VDB.VWD, and the bad links still go to VDB.FIX.
TEST_F(ValidateTest, ListsAtMostFiftyRecords) {
  std::string text;
  for (int record = 1; record <= 51; ++record)
    text += record > 1 ? "<RD><JL:,a>a<EL><JL:,b>b<EL>" : "<RD><JL:,a>a<EL>";
  Check(text + "<JD:idle>", "OutputBadLinkFile=1;UnusedJumpDest=1;OutputBadLinkExt=.vwd");
  EXPECT_THAT(GetLog(), AllOf(HasSubstr(" 51 a\n"), HasSubstr("(Rec 49), (Rec 50)...\n"),
                              HasSubstr("(Rec 50), (Rec 51)\n")));
  EXPECT_THAT(Get(GetDirectoryPath("VDB.FIX")),
              testing::EndsWith("\"b\"\r\n\r\n[Report Unused Jump Dest]\r\n\"idle\"\r\n"));
  Check(text, "ReportRecNum=0");
  EXPECT_THAT(GetLog(), Not(HasSubstr("(Rec ")));
}

// A record is listed once for each use, not once in all: two bookmarks b in one record give Rec 2
// twice, and so do the object link and the query link to gone.tav. The places must be the same
// when DoCounts=0 turns off counting.
TEST_F(ValidateTest, ShowsWhereEachBadNameIs) {
  WriteTestFile("a.tmf", "<RD>a<JD:c><RD><JL:,none>a<EL><WW:,\"file:///b.doc\">a<EL><BK:b><BK:b>");
  WriteTestFile("b.tmf",
                "<RD><JL:,a,\"gone.tav\">a<EL><JL:,c>a<EL><RD><JD:c><OL:,o,Picture,\"gone.tav\">a<EL><QL:,a,"
                "\"gone.tav\">a<EL>");
  for (const char* options : {"", "DoCounts=0;"}) {
    ASSERT_EQ(Validate("ValToVDB", std::string("RptErrLev=3;Stop=0;") + options, {"a.tmf", "b.tmf"}), 0);
    const std::string places = GetLog();
    for (const char* place : {"2412 Jump Link to unknown Jump Destination\na.tmf (Rec 2)\n",
                              "which readers cannot open\na.tmf (Rec 2)\n",
                              "Destination was defined more than once\na.tmf (Rec 1), b.tmf (Rec 2)\n",
                              "Bookmark was defined more than once\na.tmf (Rec 2), (Rec 2)\n",
                              "'gone.tav' for link checking.\nb.tmf (Rec 1), (Rec 2), (Rec 2)\n"})
      EXPECT_THAT(places, HasSubstr(place));
  }
}

class FilesTest : public ValidateTest {
 protected:
  // The base class comes first, since Check needs what it sets up. Each test then starts with the
  // files of a finished validation, including VDB.FIX.
  void SetUp() override {
    ValidateTest::SetUp();
    Check(kBroken, "OutputBadLinkFile=1");
  }
  bool HasFiles() const { return !std::filesystem::is_empty(build_.validatorDirectory); }
  // Returns the numbers of the messages that are logged when the directory can't be used. The report step and
  // DropLinks must log the same messages.
  std::string Refusal() {
    log_.clear();
    const int32_t result = RunReport();
    const Lines messages = TakeProblems();
    EXPECT_LT(result, 0);
    EXPECT_EQ(Create("CreateDropLinks", {"in.tmf"}, "out.tav"), result);
    EXPECT_EQ(TakeProblems(), messages);
    std::string numbers;
    // Takes the four digits after the first colon and the blank behind them, so that
    // "Validator:1908 " adds "1908 ". Two messages give a result such as "1909 1908 ".
    for (const std::string& message : messages) numbers += message.substr(message.find(':') + 1, 5);
    return numbers;
  }
};

TEST_F(FilesTest, RejectsMissingForeignAndDamagedFiles) {
  const std::string wholePath = GetDirectoryPath("VDB.VWD"), databasePath = GetDirectoryPath("VDB.DAT");
  // Kept from the first validation to be paired at the end with the VDB.VWD of the second. Both
  // files are intact then, but VDB.DAT holds the checksum of the VDB.VWD it was written with, so
  // the mixed pair is refused.
  const std::string earlier = Get(databasePath);
  Check("<RD>another");
  EXPECT_EQ(Get(wholePath).size(), 2128);
  for (const std::string& path : {wholePath, databasePath}) {
    const std::string sound = Get(path);
    std::string changed = sound;
    changed[sound.size() / 2] ^= 1;
    for (const std::string& bytes : {std::string(), sound.substr(0, 40), sound + "x", changed}) {
      WriteTestFile(path, bytes);
      EXPECT_EQ(Refusal(), "1908 ");
    }
    WriteTestFile(path, "of another program");
    EXPECT_EQ(Refusal(), "1909 1908 ");
    std::filesystem::remove(path);
    EXPECT_EQ(Refusal(), "1908 ");
    // Restored before the other file is damaged, so that each refusal has only one cause.
    WriteTestFile(path, sound);
  }
  WriteTestFile(databasePath, earlier);
  EXPECT_EQ(Refusal(), "1908 ");
}

// With matching checksums, damaged contents get as far as the code that interprets them. The
// report may succeed, find errors or be refused, but it must return one of the listed results. The
// fixed seed repeats the same damage in each run, and ROUNDS changes the number of rounds.
TEST_F(FilesTest, SurvivesDamageWithValidChecksums) {
  const auto sum = [](std::string_view bytes) {
    const uint64_t value =
        ComputeFileChecksum({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return std::string(reinterpret_cast<const char*>(&value), sizeof value);
  };
  const std::string soundWhole = Get(GetDirectoryPath("VDB.VWD")),
                    soundDatabase = Get(GetDirectoryPath("VDB.DAT"));
  std::mt19937 random(1);
  const int rounds = getenv("ROUNDS") ? atoi(getenv("ROUNDS")) : 60;
  for (int round = 0; round < rounds; ++round) {
    // The last 8 bytes are the checksum of the database itself, which is computed anew after the
    // damage.
    std::string whole = soundWhole, database = soundDatabase.substr(0, soundDatabase.size() - 8);
    std::string& damaged = round % 4 ? database : whole;
    // Changes up to three bytes. The random shift of 0 to 31 bits makes small values more
    // frequent: after a shift by 28, only 0 to 15 can be left.
    for (int i = 0; i <= round % 3; ++i)
      damaged[random() % damaged.size()] = static_cast<char>(random() >> random() % 32);
    // Keeps at least 12 bytes, because the checksum of VDB.VWD is written to offsets 4 to 11.
    if (round % 7 == 0) database.resize(12 + random() % (database.size() - 12));
    // Must come before sum(database) is taken, since that checksum covers these bytes too.
    database.replace(4, 8, sum(whole));
    WriteTestFile(GetDirectoryPath("VDB.VWD"), whole);
    WriteTestFile(GetDirectoryPath("VDB.DAT"), database + sum(database));
    log_.clear();
    EXPECT_THAT(RunReport(), testing::AnyOf(0, TFERR_STEP_TEST, TFERR_FORMAT, TFERR_VERSION)) << round;
  }
}

TEST_F(FilesTest, LeavesNoFilesAfterFailure) {
  const std::pair<std::function<int32_t()>, int32_t> runs[] = {
      {[&] { return RunValidation("ValToVDB", "", {"gone.tmf"}); }, TFERR_NOT_FOUND},
      {[&] { return RunValidation("ValToVDB", "VDBDLL=other.dll", {"in.tmf"}); }, TFERR_NO_LIBRARY},
      {[&] {
         // Nothing in this test resets shouldStop_, so the cancelled run has to be the last one,
         // or the next Check could be stopped as well. 50 percent is the end of the half that
         // RunValidation covers.
         shouldStop_ = [](uint32_t percent) { return percent == 50; };
         return RunValidation("ValToVDB", "", {"in.tmf"});
       },
       TFERR_CANCELLED}};
  for (const auto& [run, result] : runs) {
    Check(kBroken, "OutputBadLinkFile=1;OutputBadLinkExt=bad;VDBDLL=dod4.dll");
    EXPECT_EQ(run(), result);
    EXPECT_FALSE(HasFiles());
  }
}

TEST_F(FilesTest, FailsIfFileCannotBeWritten) {
  std::filesystem::remove(GetDirectoryPath("VDB.FIX"));
  // A directory of this name keeps the report from writing its file.
  std::filesystem::create_directory(GetDirectoryPath("VDB.FIX"));
  EXPECT_EQ(RunReport(), TFERR_FILE);
  // in.tmf is a file, so no directory can be created below it.
  build_.validatorDirectory = "in.tmf/~VDB";
  EXPECT_EQ(RunValidation("ValToVDB", "", {"in.tmf"}), TFERR_FILE);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("1903")));
}

TEST_F(FilesTest, DropLinksNeedsMoreThanSyntaxCheck) {
  EXPECT_EQ(Validate("ValSynToVDB", "", {"in.tmf"}), 0);
  EXPECT_LT(Create("CreateDropLinks", {"in.tmf"}, "out.tav"), 0);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("1908")));
}

TEST_F(ValidateTest, StopsReportWithinLongList) {
  constexpr int kLinks = 3000;
  std::string text;
  for (int link = 0; link < kLinks; ++link) text += "<RD><JL:," + std::to_string(link) + "x>a<EL>";
  WriteTestFile("in.tmf", text);
  ASSERT_TRUE(tool_->tools.Write("mSecMin", "0"));
  ASSERT_EQ(RunValidation("ValToVDB::Links", "", {"in.tmf"}), 0);
  // Set after the first step, so that only the report is stopped. It asks to stop once more than
  // 750 lines are logged. Fewer than 1500 findings show that the report obeyed within the list of
  // 3000 bad links and not at its end.
  shouldStop_ = [&](uint32_t) { return log_.size() > kLinks / 4; };
  EXPECT_EQ(RunReport(), TFERR_CANCELLED);
  EXPECT_LT(GetFindings().size(), kLinks / 2);
}

TEST_F(ValidateTest, PagesChangeOnlyOptionsThatUserChanged) {
  constexpr int kTree = 10092, kQueries = 10155, kRecordNumbers = 10008, kHeaders = 7;
  const std::string options = "{Options:RptErrLev=4;[CustomizeRpt]InfoResources=0;CommandL=0;DataL=0;}";
  // An option that isn't there reads as "-", which tells it from one that is set to 0.
  const auto read = [](const std::string& text, const char* name) {
    return flt::FltOptGetSectionStr(flt::OpenOptions(nullptr, text).get(), "CustomizeRpt", name, "-");
  };
  for (size_t page = 0; page < 3; ++page)
    EXPECT_EQ(flt::ParseOptionString(
                  flt::FakeOptionPage(tool_, GetOptionPagesForValidation, options, page).ClickOk()),
              flt::ParseOptionString(options));
  EXPECT_TRUE(flt::FakeOptionPage(tool_, GetOptionPagesForValidation)[kRecordNumbers].shown);
  EXPECT_FALSE(
      flt::FakeOptionPage(tool_, GetOptionPagesForValidation, "{Options:SyntaxOnly=1}")[kRecordNumbers]
          .shown);
  EXPECT_FALSE(flt::FakeOptionPage(tool_, GetOptionPagesForValidation, "", 1)[kQueries].enabled);
  EXPECT_TRUE(
      flt::FakeOptionPage(tool_, GetOptionPagesForValidation, "{Options:TAV=1}", 1)[kQueries].enabled);

  flt::FakeOptionPage items(tool_, GetOptionPagesForValidation, options, 2);
  EXPECT_FALSE(items[kTree].boxes[kHeaders]);
  items[kTree].boxes[kHeaders] = true;
  const std::string changed = items.ClickOk();
  // In this order, the values are HeaderFooter=1, InfobaseInfo=0, InfoResources=2, CommandL=0 and
  // XLinkCheck=1. InfoResources leaves 0 because one of its items is on again while another stays
  // off.
  EXPECT_EQ(read(changed, "HeaderFooter") + read(changed, "InfobaseInfo") + read(changed, "InfoResources") +
                read(changed, "CommandL") + read(changed, "XLinkCheck"),
            "10201");
}

}  // namespace
}  // namespace validate
