// Tests which names and links the validator reports as bad.
#include "fixture.h"
#include "platform/user_and_machine_settings.h"

namespace validate {
namespace {

// Validates small sources of several formats and compares the logged findings, as "name: number",
// with the expected ones. Check writes in.tmf and runs both steps with Stop=0, so that findings
// don't end the run with an error; other tests call the steps themselves to see their result or to
// use other files. Some tests go on to create an infobase from the same sources, either to compare
// the messages or to let CreateDropLinks use the directory that the validation has filled. That
// order matters, since each validation writes to the same directory.
TEST_F(ValidateTest, ReportsExactlyTheNamesThatCreateRejects) {
  // The object definitions below load this file. "gone" is never written, so its definition fails
  // with 2121 and the object that it should define is then missing with 2415.
  WriteTestFile("data", "bytes");
  const struct {
    const char *definitions, *text;
    Lines errors;
  } cases[] = {
      {"",
       "<JD:a><JL:,A>a<EL><QL:Query,\"a\">a<EL><WW:,\"u\">a<EL><ML:,\"c\">a<EL><QL:Popup,\"a\">a<EL>",
       {}},
      {"", "<PW>p<LT>a<EL><NT:1,1,FD:Aside>n</NT><FD:Aside>a</FD:Aside><FD:note>a</FD:note>", {}},
      {"",
       "<WW:Mine,\"u\">a<EL><CS:c>a</CS><PS:p><PN:h>a</PN>",
       {"c: 2405", "Mine: 2405", "p: 2405", "h: 2405"}},
      {"<LE:Part;BD+>", "<RD:part>a<RD:Other>b", {"Other: 2405"}},
      {"<ST:old,CS><RN:CS:old,new>", "<CS:new>a</CS>", {}},
      {"<ST:old,CS><RN:CS:old,new>", "<CS:old>a</CS>", {"old: 2405"}},
      {"<FE:f,TX><XX:FD:f>", "<FD:f>a</FD:f>", {"f: 2405"}},
      {"<XX:FD:f>", "a", {"in.def: 2113"}},
      {"", "<DD><CS:none>a</CS></DD>b", {"none: 2405"}},
      {"<PR:Part><LE:Part;BD+>", "<RD:Part>a", {"Part: 2406"}},
      {"", "<OB:FO:none><OL:,linked>a<EL><OB:CL:thing,Own>", {"linked: 2415", "none: 2415", "thing: 2415"}},
      {"<OD:OL:e,2.0,\"data\"><OD:CL:thing,Own,\"data\">", "<OB:OL:E><OL:,e,Ole>a<EL><OB:CL:thing,own>", {}},
      {"<OD:OL:e,2.0,\"gone\">", "<OB:OL:e>", {"in.def: 2121", "e: 2415"}},
  };
  for (const auto& [definitions, text, errors] : cases) {
    SCOPED_TRACE(std::string(definitions) + text);
    // in.def is written anew for each case, since the text that Check saves includes it by name.
    WriteTestFile("in.def", definitions);
    Lines found = Check("<DI:\"in.def\"><RD>" + std::string(text), "RptErrLev=2");
    // A syntax message has a longer line above it than a name. All before its colon is replaced,
    // which makes it "in.def: 2113", for example.
    for (std::string& line : found)
      if (line.starts_with("Syntax")) line.replace(0, line.find(':'), "in.def");
    EXPECT_EQ(found, errors);
    // This uses the in.tmf that Check has just written, so it must come after it. Create clears
    // the log first, which leaves only its own messages for the comparison below.
    ASSERT_EQ(Create("Create", {"in.tmf"}, "out.tav"), 0);
    // Only whether there are errors is compared, not which: creation must complain exactly when
    // the validation does.
    EXPECT_EQ(GetFindings().empty(), errors.empty()) << GetLog();
  }
}

TEST_F(ValidateTest, ReportsProblemsThatCreateIgnores) {
  WriteTestFile("data", "bytes");
  WriteTestFile("in.def",
                "<LN:Bare><OD:FO:o,Picture,\"data\"><OD:FO:O,Bitmap,\"data\"><ST:idle,CS><GR:empty>");
  const std::string name(127, 'n');
  // The groups show what ReqQueryToGroups asks for: "used" and "empty" get 3423, while "asked"
  // does not, because a query names it. The popup "later" is defined only after its link, and that
  // is no finding.
  EXPECT_THAT(Check("<DI:\"in.def\"><RD:Bare><OB:FO:o><PX:,none>a<EL><PX:,later>a<EL><DL:,unchecked>a<EL>"
                    "<JD:twice><JD:Twice><BK:b><BK:b><GR:used><GR:asked><QL:,\"[Group asked]\">a<EL>"
                    "<RD><DP:1,1,later>p</DP>",
                    "UnusedJumpDest=1;ReqQueryToGroups=1", FLTLOG_WARNING),
              ElementsAre("idle: 3112", "Bare: 2405", "Normal Level: 3405", "O: 2416", "O: 3016", "o: 2416",
                          "twice: 3411", "twice: 3013", "none: 2405", "b: 3401", "empty: 3112", "empty: 3423",
                          "used: 3423"));

  // Both names have 128 characters, 127 times n and then a or b. They differ in the last one only,
  // and the validation must still return 0.
  WriteTestFile("in.cod",
                "RECORD_NEW JUMPDEST('" + name + "a') JUMP_LINK({destination='" + name + "b'}) 'a'");
  EXPECT_EQ(Validate("ValToVDB", "", {"in.cod"}), 0);
}

// The infobase is built through the library directly because its standard level has to bear
// another name. The record is closed before the commit and the infobase before the validation,
// which then reads the finished file.
TEST_F(ValidateTest, AcceptsGermanNameOfNormalLevel) {
  tagTAV* infobase = nullptr;
  tagTAVRECORD* record = nullptr;
  ASSERT_EQ(Tav_CreateInfobaseA(manager_, "law.tav", nullptr, &infobase), 0) << Tav_GetErrorA();
  ASSERT_EQ(Tav_RenameLevelA(infobase, "Normal Level", "Normale Ebene"), 0) << Tav_GetErrorA();
  ASSERT_EQ(Tav_CreateRecord(infobase, nullptr, nullptr, &record), 0);
  ASSERT_EQ(Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>("a"), 1), 0);
  ASSERT_EQ(Tav_CloseRecord(record, nullptr), 0);
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  EXPECT_EQ(Validate("ValTavToVDB", "Stop=0", {"law.tav"}), 0);
  // Warnings are included, so that message 3405, which "Normal Level" gets in another test, would
  // show here.
  EXPECT_THAT(GetFindings(FLTLOG_WARNING), IsEmpty());
}

// The heading gets its level from the outline level of its style; no level is defined by name. The
// validation must accept that and return 0.
TEST_F(ValidateTest, AcceptsLevelsOfWordProcessors) {
  WriteTestFile(
      "in.rtf",
      R"({\rtf1{\stylesheet{\s1\outlinelevel0 heading 1;}}\s1\outlinelevel0 Title\par\pard text\par})");
  EXPECT_EQ(Validate("ValToVDB", "", {"in.rtf"}), 0) << GetLog();
}

TEST_F(ValidateTest, ChecksQueries) {
  // Year is defined and also used in the text below, whereas Idle is only defined. A query for
  // Idle therefore gets 2422 alone, and one for None, which is neither defined nor used, gets 2421
  // and 2422.
  WriteTestFile("in.def", "<FE:Year,TX><FE:Idle,TX><LE:Part;BD+>");
  const struct {
    std::string query, options;
    Lines numbers;
  } cases[] = {
      {"[Field 'year': a] & [Level Part: a] & [Group g] & [Field x*: a]", "", {}},
      {"[Field Idle: a]", "", {"2422"}},
      {"[Field None: a]", "", {"2421", "2422"}},
      {"[Field None: a]", "[CustomizeRpt]AttributeCodes=0", {}},
      {"[CQC:Brixa Advanced Query Component][Group None]", "", {"2422"}},
      {"[CQC:Brixa Natural Language Query Component]what is [Group None", "", {}},
      // This isn't an error, because the missing bracket is added when the query is parsed.
      {"[Field Year: a", "", {}},
      {"a & (", "", {"2550"}},
      {"  ", "", {"2550"}},
      {"[Group g] [Level None/a]", "Rules31=1", {"2421", "2422"}},
  };
  for (const auto& [query, options, numbers] : cases) {
    Lines found =
        Check("<DI:\"in.def\"><RD:Part><GR:g><FD:Year>a</FD:Year><QL:,\"" + query + "\">a<EL>", options);
    // The name in front is the query or a name within it, so only the last four characters, the
    // message number, are kept.
    for (std::string& line : found) line.erase(0, line.size() - 4);
    EXPECT_EQ(found, numbers) << query;
  }
  // The result of Check is not needed here: the log of that run stays and is searched for how the
  // query was reported.
  Check("<RD><QL:,\"a > b\">a<EL>");
  EXPECT_THAT(GetLog(), AllOf(HasSubstr("Parsing Query: "), Not(HasSubstr("Empty Query"))));
}

TEST_F(ValidateTest, ReportsAndDropsBadLinksOfWebPages) {
  WriteTestFile("a.html",
                "<a href='b.html#gone'>bad</a> <a href='b.html#here'>good</a> <a href=c.html>no source</a>");
  WriteTestFile("b.html", "<p id=here>there");
  const std::vector<const char*> pages = {"a.html", "b.html"};
  ASSERT_EQ(Validate("ValToVDB", "Stop=0", pages), 0);
  // The names in the findings may have more around them, so only their ends are matched. c.html is
  // not among the sources and gets 3425, not the 2412 of a missing destination.
  EXPECT_THAT(GetFindings(FLTLOG_WARNING),
              AllOf(Contains(HasSubstr("gone: 2412")), Contains(HasSubstr("c.html: 3425"))));
  // Only the link to #gone is dropped. The one to c.html is reported too, but doesn't count among
  // the dropped links.
  ASSERT_EQ(Create("CreateDropLinks", pages, "out.tav"), 0);
  EXPECT_THAT(GetLog(), AllOf(HasSubstr("Links dropped: 1\n"), Not(HasSubstr("since the last validation"))));

  // The time is set an hour ahead so that it surely differs from the one at the validation, even
  // if all of this runs within one tick of the clock.
  std::filesystem::last_write_time("b.html",
                                   std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  ASSERT_EQ(Create("CreateDropLinks", pages, "out.tav"), 0);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("'b.html' has changed since the last validation")));
}

// Makes an infobase in a subfolder for the links to lead to. It has the destination Here, the word
// oak and the object chart. "Linked" occurs there only as the target of a link, so a link to it
// from outside must still be reported.
class OtherInfobaseTest : public ValidateTest {
 protected:
  void SetUp() override {
    ValidateTest::SetUp();
    std::filesystem::create_directories("shelf");
    WriteTestFile("data", "bytes");
    WriteTestFile("other.def", "<OD:OL:chart,2.0,\"data\">");
    WriteTestFile("other.tmf", "<DI:\"other.def\"><RD><JD:Here>oak <JL:,Linked>a<EL>");
    ASSERT_EQ(Create("Create", {"other.tmf"}, "shelf/other.tav"), 0);
  }
  static std::string Links(const std::string& infobase) {
    std::string text = "<RD>";
    // The infobase becomes the last argument: "JL:,None" with x.tav gives <JL:,None,"x.tav">a<EL>.
    // The last entry leaves the class of the object empty.
    for (const char* link : {"JL:,here", "JL:,Linked", "JL:,None", "QL:,\"oak\"", "QL:,\"ash\"",
                             "QL:,\"a & (\"", "OL:,chart,Ole", "OL:,chart,"})
      text += "<" + (link + (",\"" + infobase)) + "\">a<EL>";
    return text;
  }
  // No entry for "here" or "oak", which are found. The two links to chart give one finding
  // together.
  const Lines kAll = {"Linked: 2412", "None: 2412", "a & (: 2550", "ash: 2420", "chart: 2418"};
};

// The folder in the link doesn't exist, but its last parts, from the name of the current folder
// on, do. The namesake lies directly in the current folder and has no destination Here, so if it
// were opened by mistake, "here" would be among the findings.
TEST_F(OtherInfobaseTest, CanBeInMovedFolder) {
  WriteTestFile("namesake.tmf", "<RD>Another infobase with the same name");
  ASSERT_EQ(Create("Create", {"namesake.tmf"}, "other.tav"), 0);
  const std::string library = std::filesystem::current_path().filename();
  EXPECT_EQ(Check(Links("/home/old/" + library + "/shelf/other.tav")), kAll);
}

TEST_F(OtherInfobaseTest, ChecksAndDropsLinks) {
  // The source lies beside other.tav, and the link has a foreign path and capitals. The infobase
  // must be found by its file name alone, without regard to case.
  WriteTestFile("shelf/in.tmf", Links("C:\\Gone\\OTHER.TAV"));
  ASSERT_EQ(RunValidation("ValToVDB", "Stop=0;OutputBadLinkFile=1;OutputBadLinkExt=txt", {"shelf/in.tmf"}),
            0);
  ASSERT_EQ(RunReport(), 0);
  EXPECT_EQ(GetFindings(), kAll);
  EXPECT_THAT(GetLog(),
              AllOf(HasSubstr("via UIL. OTHER.TAV\n"), HasSubstr("shelf/other.tav\nInfobase Version 4.0\n"),
                    HasSubstr(" 1 oak\nRecords With Hits: 1\n")));
  // Only jump and query links get into the list, under the infobase name as the link has it. The
  // chart is missing here though it is a finding.
  EXPECT_EQ(Get(GetDirectoryPath("VDB.txt")),
            "\r\n[External Jump Links, \"C:\\Gone\\OTHER.TAV\"]\r\n\"Linked\"\r\n\"None\"\r\n"
            "\r\n[External Query Links, \"C:\\Gone\\OTHER.TAV\"]\r\n\"a & (\"\r\n\"ash\"\r\n");
  ASSERT_EQ(Create("CreateDropLinks", {"shelf/in.tmf"}, "shelf/out.tav"), 0);
  EXPECT_THAT(GetLog(), HasSubstr("Query Link 'ash' in Infobase 'C:\\Gone\\OTHER.TAV' dropped."));
  // The new infobase no longer has the dropped links, so just the object link is left to report.
  // This run doesn't ask for a list, and the VDB.txt of the first run must be gone.
  ASSERT_EQ(Validate("ValTavToVDB", "Stop=0", {"shelf/out.tav"}), 0);
  EXPECT_THAT(GetFindings(), ElementsAre("chart: 2418"));
  EXPECT_FALSE(std::filesystem::exists(GetDirectoryPath("VDB.txt")));
}

TEST_F(OtherInfobaseTest, AcceptsNamesWithUmlauts) {
  std::filesystem::rename("shelf/other.tav", "B\xC3\xA4ume.tav");
  // One link has the umlaut as two bytes of UTF-8, the other as the single byte E4. Both must open
  // the same file, yet they stay two infobases in the list, each with its own section.
  WriteTestFile("in.tmf", "<RD>\xE4<JL:,None,\"B\xC3\xA4ume.tav\">a<EL><JL:,Gone,\"B\xE4ume.tav\">a<EL>");
  ASSERT_EQ(RunValidation("ValToVDB", "Stop=0;OutputBadLinkFile=1", {"in.tmf"}), 0);
  ASSERT_EQ(RunReport(), 0);
  const std::string title = "\r\n[External Jump Links, \"B\xE4ume.tav\"]\r\n";
  EXPECT_EQ(Get(GetDirectoryPath("VDB.FIX")), title + "\"None\"\r\n" + title + "\"Gone\"\r\n");
}

TEST_F(OtherInfobaseTest, ReportsNoBadLinksIfInfobaseIsNotOpened) {
  // Without the infobase nothing can be said of its destinations, hits or objects, so one message
  // about the infobase replaces them. The faulty query still gets 2550, since its syntax can be
  // checked without it.
  EXPECT_THAT(Check(Links("missing.tav")), ElementsAre("missing.tav: 2503", "a & (: 2550"));
  build_.passPhrase = "secret";
  ASSERT_EQ(RunStep("Create", "{Options:Security=1}", MakeFileList({"other.tmf"}), {{"locked.tav"}}), 0);
  EXPECT_THAT(Check(Links("locked.tav")), ElementsAre("locked.tav: 2504", "a & (: 2550"));
  EXPECT_THAT(GetLog(), HasSubstr("'locked.tav' for link checking because Invalid Password"));
  EXPECT_THAT(Check(Links("shelf/other.tav"), "TryExternalLinks=0"), ElementsAre("a & (: 2550"));
  // XLinkCheck=0 silences even the syntax error, which TryExternalLinks=0 leaves in place.
  EXPECT_THAT(Check(Links("shelf/other.tav"), "[CustomizeRpt]XLinkCheck=0"), IsEmpty());
  EXPECT_THAT(Check(Links("shelf/other.tav"), "[CustomizeRpt]XJumpL=0;XQueryL=0"),
              ElementsAre("chart: 2418"));
}

TEST_F(OtherInfobaseTest, FindsInfobasesByTitle) {
  const std::string settings = platform::GetSettingsFolder(platform::SettingsRoot::kUser);
  std::filesystem::create_directories(settings);
  WriteTestFile(settings + "/brevio.ini",
                "[Infobase Directory]\nLocal Name Database=" + folder_ + "/shelf/names.ini\n");
  // The file names are relative to the folder of names.ini: other.tav is found in shelf, and
  // lost.tav is looked for there as well.
  WriteTestFile("shelf/names.ini", "[Infobase Directory]\nThe Other=other.tav,x\nLost=lost.tav\n");
  EXPECT_EQ(Check(Links("shelf/other")), kAll) << "a name without its extension";
  EXPECT_EQ(Check(Links("The Other")), kAll);
  Check(Links("Lost"));
  EXPECT_THAT(GetLog(), AllOf(HasSubstr("(by Title) via " + folder_ + "/shelf/names.ini"),
                              HasSubstr("1505 Unable to open '" + folder_ +
                                        "/shelf/lost.tav' for link checking because ")));
}

TEST_F(ValidateTest, ValidatesQueriesWithinSameInfobase) {
  // The path has 309 characters, more than the 260 of a classic Windows path, though each folder
  // name alone stays below 255.
  const std::string folder = std::string(200, 'd') + "/" + std::string(100, 'e'),
                    infobase = folder + "/own.tav";
  std::filesystem::create_directories(folder);
  WriteTestFile("in.tmf",
                "<RD><GR:g>oak <QL:,\"oak\">a<EL><QL:,\"ash\">a<EL><EN:,\"[Group g]\">a<EL><JL:,none>a<EL>");
  build_.passPhrase = "secret";
  ASSERT_EQ(RunStep("Create", "{Options:Security=2}", MakeFileList({"in.tmf"}), {{infobase.c_str()}}), 0);

  EXPECT_EQ(Validate("ValTavToVDB::Links", "", {infobase.c_str()}), 0);
  EXPECT_THAT(GetFindings(), ElementsAre("none: 2412", "ash: 2420"));
  // Without trying queries, "ash" is no longer known to have no hits, while the missing
  // destination is still found.
  EXPECT_EQ(Validate("ValTavToVDB::Links", "TryQueryLinks=0", {infobase.c_str()}), 0);
  EXPECT_THAT(GetFindings(), ElementsAre("none: 2412"));
  for (const char* older : {"Val31TavToVDB", "Val31TavToVDB::Links"}) {
    // The steps for older infobases refuse this one. Validate then returns the error of the first
    // step and doesn't run the report, so 1504 is the only finding.
    EXPECT_EQ(Validate(older, "", {infobase.c_str()}), TFERR_VERSION);
    EXPECT_THAT(GetFindings(), ElementsAre(testing::EndsWith("1504")));
  }
}

}  // namespace
}  // namespace validate
