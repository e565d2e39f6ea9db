// Tests flat files and text files together with the finished framework, the other filters and the engine.
#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "filters/flat_file/random_document_generator.h"
#include "filters/flat_file/writing/export_filter.h"
#include "filters/kit/testing/filter_fixture.h"
#include "platform/test_seed.h"

namespace flat {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Runs whole conversions through the interface of the framework and compares their results. SetUp
// starts the engine and a tool session whose log callback gathers failures and errors in errors_,
// so a test can check that a build had no complaints. Build turns a source into an infobase,
// Export turns an infobase back into flat files and returns them as one string, and Count asks the
// engine how many records match a query. Most of the tests chain these steps, with the file of one
// step as the input of the next.
class BuildTest : public flt::FilterFixture {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tools_), 0);
    // The lambda captures nothing, so that it can be passed as a plain function pointer. The list
    // of errors reaches it through the first parameter instead.
    const auto log = [](void* errors, const char* text, FLTLOGTYPE type) {
      if (type == FLTLOG_FAILURE || type == FLTLOG_ERROR)
        static_cast<std::vector<std::string>*>(errors)->push_back(text);
    };
    TavFlt_RegisterLogCallBackA(tools_, log, &errors_);
  }
  void TearDown() override {
    // The tool session was made from the engine's session, so it ends before the engine does.
    TavFlt_EndToolSession(tools_);
    Tav_Terminate();
  }

  // Takes both nodes by value, as the lists point to these copies during the call.
  int32_t Run(const char* step, tagFLTFILENODE from, tagFLTFILENODE to, const char* options = nullptr) {
    // Making a string compares the text; two plain pointers would compare addresses.
    const bool makesInfobase = step == std::string("Create");
    const tagFLTFILELIST input{.kind = makesInfobase ? STEPIO_SOURCES : STEPIO_INFOBASE, .first = &from};
    const tagFLTFILELIST output{.kind = makesInfobase ? STEPIO_INFOBASE : STEPIO_FILE, .first = &to};
    _FLTBUILDINFO build;
    return TavFlt_DoStepA(tools_, step, options, 0, &build, &input, &output);
  }
  void Build(const char* source, const char* infobase, const char* tool = "BrixaFlatFile",
             const char* options = nullptr) {
    // A failed assertion leaves Build but not the test that called it, so the test goes on to its
    // next step.
    ASSERT_EQ(Run("Create", {.file = source, .tool = tool, .options = options}, {.file = infobase}), 0)
        << TavFlt_GetErrorA();
  }
  // Exports an infobase to flat files. Returns the content of all files without the revision date, which is
  // always different.
  std::string Export(const char* infobase, const std::string& folder, const std::string& options = "") {
    std::filesystem::create_directory(folder);
    const std::string path = folder + "/out.tmf", all = "{Options:RecID=1;" + options + "}";
    // An ASSERT cannot be used in a function that returns a value, so a failure is noted and the
    // files are still gathered.
    EXPECT_EQ(Run("Extract", {.file = infobase, .tool = "Infobase", .options = "{Options:RecID=1}"},
                  {.file = path.c_str(), .tool = "BrixaFlatFile", .options = all.c_str()}),
              0)
        << TavFlt_GetErrorA();
    // The map sorts the files by name, because a directory iterator promises no order and the
    // results are compared as text.
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.is_regular_file()) files[entry.path().string().substr(folder.size())] = Get(entry.path());
    std::string text;
    for (const auto& [name, bytes] : files) text += name + '\n' + bytes;
    const size_t date = text.find("<RE:");
    return date == text.npos ? text : text.erase(date, text.find('>', date) - date);
  }
  uint32_t Count(const char* file, const char* query) {
    tagTAV* infobase;
    tagTAVPAGE* page;
    tagTAVBINDER* binder;
    // The rest of the structure starts as zero, so a failed query gives 0, just like an infobase
    // that does not open. A test that expects 0 could not tell these cases apart.
    tagTAVCOUNT count{sizeof count};
    const char* hits = "[include:[hitrecords]]";
    if (Tav_OpenInfobaseA(manager_, file, nullptr, &infobase)) return 0;
    if (!Tav_CreateBinderA(infobase, query, 1, &hits, &page, &binder)) Tav_GetCount(page, &count);
    Tav_CloseInfobase(infobase);
    return count.view;
  }

  tagTAVSESSION* manager_;
  tagTOOLSESSION* tools_ = nullptr;
  std::vector<std::string> errors_;
};

TEST_F(BuildTest, BuildsExamplesFromDocumentation) {
  const std::string manual = Get(platform::GetBuildPath("sources/docs/flat-file.md"));
  std::vector<std::string> examples;
  // Takes the code blocks whose first character is an opening bracket. The offset of 4 skips the
  // three backquotes and the line break.
  for (size_t at = 0; (at = manual.find("```\n<", at)) != manual.npos; at += 4)
    examples.push_back(manual.substr(at + 4, manual.find("```", at + 4) - at - 4));
  // The examples are used by position: the first is the definition file, and the other two
  // together form the flat file.
  ASSERT_EQ(examples.size(), 3u);
  WriteTestFile("garden.def", examples[0]);
  WriteTestFile("garden.tmf", examples[1] + examples[2]);
  Build("garden.tmf", "garden.tav");
  EXPECT_THAT(errors_, IsEmpty());
  EXPECT_EQ(Count("garden.tav", "[and:[tocheadings,Chapter,Roses][field,Planted:[>:1/1/1999]]]"), 1u);
  EXPECT_EQ(Count("garden.tav", "[and:[field,Note:noon] plant]"), 1u);
}

TEST_F(BuildTest, RebuildsInfobaseFromFlatFileInEveryUnit) {
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed with each failure, so that the same document can be made again.
  SCOPED_TRACE(seed);
  ToTMF writer(Start("{Options:RecID=1}"));
  ASSERT_EQ(writer.Open("random.tmf"), 0);
  RandomDocumentGenerator(seed, MakeSink(writer)).SendDocument();
  ASSERT_EQ(writer.Close(), 0);
  // The length is given because the text contains a null byte, at which the string would otherwise
  // end after four characters.
  WriteTestFile("form.pdf", std::string("%PDF\0\xFF", 6));
  WriteTestFile(
      "objects.def",
      "<OD:DL:Form,pdf,\"form.pdf\"><QT:Ask,\"form.pdf\"><LE:\"Normal Level\"; FT:Arial,SN; AP:6pt; RP+>");
  WriteTestFile("all.tmf", "<DI:\"objects.def\"><FI:\"random.tmf\"><RD><DL:,Form>form<EL>");
  Build("all.tmf", "first.tav");
  const std::string first = Export("first.tav", "first");
  EXPECT_THAT(first, HasSubstr(Get("form.pdf")));

  for (const std::string unit : {"0", "1", "2", "3"}) {
    // Drops what earlier builds and exports logged, so that the check below covers this unit
    // alone.
    errors_.clear();
    Export("first.tav", "unit" + unit, "Unit=" + unit);
    Build(("unit" + unit + "/out.tmf").c_str(), "again.tav");
    EXPECT_THAT(errors_, IsEmpty());
    // Exported without the unit option, like the first text, so that the two must be equal
    // whichever unit lay between them.
    const std::string again = Export("again.tav", "again" + unit);
    // Starts 200 characters before the first difference to keep the failure message short. A
    // difference at 1000 gives 800, and one at 150 gives 0 instead of wrapping below zero. An
    // added or missing end is found as well.
    const size_t from = std::max<size_t>(std::ranges::mismatch(first, again).in1 - first.begin(), 200) - 200;
    ASSERT_EQ(again.substr(from, 400), first.substr(from, 400));
  }
}

TEST_F(BuildTest, KeepsPictureThatIsTooLargeToBeDisplayed) {
  // Needs the Netpbm programs on the search path. The picture is made here because of its size of
  // 12000 by 9000.
  ASSERT_EQ(std::system("pbmmake -white 12000 9000 | pnmtopng 2> /dev/null > large.png"), 0);
  WriteTestFile("map.def", "<OD:FO:Map,Picture,\"large.png\">");
  WriteTestFile("map.tmf", "<DI:\"map.def\"><RD><OB:FO:Map>");
  Build("map.tmf", "map.tav");
  // The size is reported once, yet the bytes of the file must come back unchanged from the
  // infobase.
  EXPECT_THAT(errors_, testing::ElementsAre(HasSubstr("large.png: The picture is too large.")));
  EXPECT_THAT(Export("map.tav", "out"), HasSubstr(Get("large.png")));
}

TEST_F(BuildTest, RenamesAndRemovesLevelsBeforeFirstRecord) {
  // One becomes Book and Two disappears before a record uses them, so the exported list is
  // Book,Three.
  WriteTestFile("levels.def", "<LN:One,Two,Three><RN:LE:One,Book><XX:LE:Two>");
  WriteTestFile("levels.tmf", "<DI:\"levels.def\"><RD:Book>a<RD:Three>b");
  Build("levels.tmf", "levels.tav");
  EXPECT_THAT(Export("levels.tav", "out"), HasSubstr("<LN:Book,Three>"));
  EXPECT_THAT(errors_, IsEmpty());
}

TEST_F(BuildTest, ConvertsToTheSameTextWithOrWithoutInfobase) {
  // Popups and notes appear in square brackets after the text. In the fourth case b is left out
  // between HD+ and HD-, but the note inside is kept; in the fifth, a link within such a stretch
  // vanishes together with its popup.
  const std::pair<std::string, std::string> cases[] = {
      {"<RD>a<DD>kept</DD>b<DW>c", "abkeptc"},
      {"<DP:\"P\">popup</DP><RD>a <PX:,P>b<EL> c", "a b [popup] c"},
      {"<RD><DD>1</DD><DP:\"P\">2<DW></DP><DD>3<PX:,P>4<EL></DD><DW><DW>", "34 [21]34 [21]"},
      {"<RD>a<HD+>b<NT>note</NT><HD->c", "ac [note]"},
      {"<RD>a<HD+><PW>popup<LT>b<EL><HD->c<PW>d<LT>e<HD+>f<HD-><EL>", "ace [d]"},
      {"<RD><DD>K <HD+>H<HD></DD>a<HR><DW>V", "a\r\nK V"},
  };
  for (const auto& [text, expected] : cases) {
    WriteTestFile("in.tmf", text);
    Build("in.tmf", "in.tav");
    EXPECT_EQ(Run("Convert", {.file = "in.tmf", .tool = "BrixaFlatFile"}, {.file = "a.txt", .tool = "Text"}),
              0);
    EXPECT_EQ(Run("Extract", {.file = "in.tav", .tool = "Infobase"}, {.file = "b.txt", .tool = "Text"}), 0);
    EXPECT_EQ(Get("a.txt"), expected);
    EXPECT_EQ(Get("b.txt"), expected);
  }
}

TEST_F(BuildTest, ImportsPlainTextWithEveryTextFilter) {
  WriteTestFile("diary.txt", "Planted on May 12, 1999\nwith 30 seeds\n");
  for (const char* tool : {"Text", "Text::Ascii", "Text::UnWrap", "TableText"}) {
    Build("diary.txt", "diary.tav", tool);
    // The letters pick out UnWrap and TableText, for which both lines count as one hit. The other
    // two filters give one hit for each line.
    EXPECT_EQ(Count("diary.tav", "[or:planted seeds]"),
              std::string(tool).find_first_of("Ub") == std::string::npos ? 2u : 1u)
        << tool;
  }
  // Reads the infobase from the last round of the loop, made by TableText, which explains the tab
  // in place of the comma.
  ASSERT_EQ(Run("Extract", {.file = "diary.tav", .tool = "Infobase"}, {.file = "out.txt", .tool = "Text"}),
            0);
  EXPECT_EQ(Get("out.txt"), "Planted on May 12\t1999\r\nwith 30 seeds\r\n");

  Build("diary.txt", "diary.tav", "Text", "{ChainFlt\\Markup:=1}");
  // The first line matches by its date before 2000 and the second by 30, which is above 29.
  EXPECT_EQ(Count("diary.tav", "[or:[field,Date:[<:1/1/2000]][field,Integer:[>:29]]]"), 2u);
  EXPECT_THAT(errors_, IsEmpty());
}

}  // namespace
}  // namespace flat
