// Exports and imports infobases with the built engine, framework and filter.
#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "filters/kit/testing/fake_option_page.h"
#include "filters/kit/testing/filter_fixture.h"
#include "platform/dynamic_library_loading.h"

namespace rtf {
namespace {

using testing::HasSubstr;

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

  int32_t Run(const char* step, tagFLTFILENODE from, tagFLTFILENODE to, const char* options = nullptr) {
    const std::string_view name = step;
    const tagFLTFILELIST input{.kind = name == "Extract" ? STEPIO_INFOBASE : STEPIO_SOURCES, .first = &from};
    const tagFLTFILELIST output{.kind = name == "Create" ? STEPIO_INFOBASE : STEPIO_FILE, .first = &to};
    return TavFlt_DoStepA(tools_, step, options, 0, &build_, &input, &output);
  }

  tagTAVSESSION* manager_;
  tagTOOLSESSION* tools_ = nullptr;
  _FLTBUILDINFO build_;
};

TEST_F(ProductTest, AllToolNamesWriteSameDocument) {
  WriteTestFile("garden.def",
                "<LN:Chapter><LE:Chapter; BD+><LE:\"Normal Level\"; FT:Arial,SN; RP+><ST:Latin,CS; IT+>");
  WriteTestFile(
      "garden.tmf",
      "<DI:\"garden.def\"><TT:\"My garden\"><RD:Chapter>Roses<RD><CS:Latin>Rosa</CS><NT>Dog rose</NT>"
      "<RD><TA:2,1,2><RO,HE><CE>Plant<CE>Water<RO><CE>Rose<CE>2 l</TA>");
  ASSERT_EQ(Run("Create", {.file = "garden.tmf", .tool = "BrixaFlatFile"}, {.file = "garden.nfo"}), 0)
      << TavFlt_GetErrorA();

  std::filesystem::create_directory("v1.2");
  std::set<std::string> documents;
  for (const char* tool : {"RTF", "WORDRTF", "WPRTF"}) {
    ASSERT_EQ(
        Run("Extract", {.file = "garden.nfo", .tool = "Infobase"}, {.file = "v1.2/out.rtf", .tool = tool}), 0)
        << TavFlt_GetErrorA();
    documents.insert(Get("v1.2/out.rtf"));
  }
  ASSERT_EQ(documents.size(), 1u);
  std::string document = *documents.begin();
  std::erase_if(document, [](char byte) { return byte == '\r' || byte == '\n'; });
  for (const char* part :
       {"Arial;", "Chapter;", " Roses\\par", "\\b0\\i\\ul0", "Rosa}", "{\\title My garden}", "\\footnote",
        "Dog rose}", "\\trhdr\\cellx1440\\cellx4320", "2 l\\cell \\row"})
    EXPECT_THAT(document, HasSubstr(part));
}

TEST_F(ProductTest, KeepsFormatOfPicturesInConversion) {
  WriteTestFile("rose.jpg", "\xFF\xD8\xFF");
  WriteTestFile("garden.def", "<OD:FO:Rose,Picture,\"rose.jpg\">");
  WriteTestFile("garden.tmf", "<DI:\"garden.def\"><RD><OB:FO:Rose>");
  ASSERT_EQ(
      Run("Convert", {.file = "garden.tmf", .tool = "BrixaFlatFile"}, {.file = "out.rtf", .tool = "RTF"}), 0)
      << TavFlt_GetErrorA();
  EXPECT_THAT(Get("out.rtf"), HasSubstr("\\jpegblip \r\nffd8ff}"));
  EXPECT_EQ(Get("rose.jpg").size(), 3u);
}

TEST_F(ProductTest, FilesOfBuildShareLevels) {
  WriteTestFile("notes.rtf", R"({\rtf1\outlinelevel5 Notes\par\pard\outlinelevel0 Lilies})");
  WriteTestFile(
      "more.rtf",
      R"({\rtf1{\stylesheet{\s1\outlinelevel5 Minor;}{\s2\outlinelevel7 Unused;}}\s1\outlinelevel5 More})");
  const tagFLTFILENODE more{.file = "more.rtf", .tool = "RTF"},
      notes{.file = "notes.rtf", .tool = "RTF", .next = &more},
      tulips{.file = FIXTURES "tulips.rtf", .tool = "RTF", .next = &notes};
  ASSERT_EQ(
      Run("Create", {.file = FIXTURES "roses.rtf", .tool = "RTF", .next = &tulips}, {.file = "garden.nfo"}),
      0)
      << TavFlt_GetErrorA();
  ASSERT_EQ(Run("Extract", {.file = "garden.nfo", .tool = "Infobase"},
                {.file = "out.tmf", .tool = "BrixaFlatFile"}),
            0);
  std::string levels;
  std::istringstream lines(Get("out.tmf") + Get("out.DEF"));
  for (std::string line; std::getline(lines, line);)
    if (line.starts_with("<RD:") || line.starts_with("<LN:")) levels += line.substr(0, line.find('>') + 1);
  EXPECT_EQ(
      levels,
      R"(<RD:"Heading 1"><RD:"Heading 1"><RD:"Heading 2"><RD:"Heading 2"><RD:"Heading 1"><RD:"Heading 1">)"
      R"(<LN:"Heading 1","Heading 2">)");
}

TEST_F(ProductTest, HeadingsUseListedLevelsEvenIfStyleSheetIsIgnored) {
  WriteTestFile("levels.def", "<LN:Part,\"heading 1\",Spare>");
  WriteTestFile(
      "trees.rtf",
      R"({\rtf1{\stylesheet{\s1\b heading 1;}{\s2 heading 2;}{\s3 heading 3;}}\s1 Trees\par\s2 Oaks})");
  for (const char* options : {"", "{Options:NoStyleDefinitions=1}"}) {
    const tagFLTFILENODE trees{.file = "trees.rtf", .tool = "RTF", .options = options},
        levels{.file = "levels.def", .tool = "BrixaStyleSheet", .next = &trees};
    ASSERT_EQ(Run("Convert", levels, {.file = "out.tmf", .tool = "BrixaFlatFile"}), 0) << TavFlt_GetErrorA();
    const std::string converted = Get("out.tmf");
    ASSERT_EQ(Run("Create", levels, {.file = "trees.tav"}), 0) << TavFlt_GetErrorA();
    ASSERT_EQ(Run("Extract", {.file = "trees.tav", .tool = "Infobase"},
                  {.file = "out.tmf", .tool = "BrixaFlatFile"}),
              0);
    for (const std::string& text : {converted, Get("out.tmf")}) {
      EXPECT_THAT(text, testing::ContainsRegex("(RD|LV):\"heading 1\">.*Trees")) << options;
      EXPECT_THAT(text, testing::ContainsRegex("(RD|LV):Spare>.*Oaks")) << options;
    }
  }
}

// In infobases from earlier versions, headings also have a paragraph style.
TEST_F(ProductTest, HeadingsUseExistingStyles) {
  WriteTestFile("trees.rtf", R"({\rtf1{\stylesheet{\s1\b heading 1;}}\s1\b Trees})");
  constexpr const char *kIgnoreStyles = "{Options:NoStyleDefinitions=1}", *kOther = "<PA:Other; IT+>";
  const struct {
    const char *definitions, *options, *heading;
  } cases[] = {{kOther, "", "<RD:\"heading 1\">Trees"},
               {kOther, kIgnoreStyles, "<RD:\"heading 1\"><BD+>Trees"},
               {"<LN:\"heading 1\"><LE:\"heading 1\"; IT+>", kIgnoreStyles, "<RD:\"heading 1\">Trees"},
               {"<PA:\"heading 1\"; IT+>", "", "<RD:\"heading 1\"><PS:\"heading 1\">Trees"}};
  for (const auto& [definitions, options, heading] : cases) {
    SCOPED_TRACE(std::string(definitions) + options);
    WriteTestFile("styles.def", definitions);
    std::filesystem::remove("trees.tav");
    tagTAV* infobase = nullptr;
    ASSERT_EQ(Tav_CreateInfobaseA(manager_, "trees.tav", nullptr, &infobase), 0);
    for (const auto& [tool, file] : {std::pair("BrixaStyleSheet", "styles.def"), {"RTF", "trees.rtf"}}) {
      tagFLTSESSION* session = nullptr;
      tagFLTLINK* link = nullptr;
      ASSERT_EQ(TavFlt_BeginImportSessionA(tools_, nullptr, infobase, nullptr, nullptr, &session), 0);
      ASSERT_EQ(TavFlt_LoadFromFilterA(session, tool, options, &link), 0);
      EXPECT_EQ(TavFlt_ParseFileA(link, file), 0) << TavFlt_GetErrorA();
      TavFlt_UnloadFromFilter(link);
      TavFlt_EndFilterSession(session);
    }
    ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
    Tav_CloseInfobase(infobase);
    ASSERT_EQ(Run("Extract", {.file = "trees.tav", .tool = "Infobase"},
                  {.file = "out.tmf", .tool = "BrixaFlatFile"}),
              0);
    EXPECT_THAT(Get("out.tmf"), HasSubstr(heading));
  }
}

// If a document is imported below the lowest heading of an infobase, new levels are created for its headings.
TEST_F(ProductTest, HeadingsBelowTheLowestLevelKeepTheirFormat) {
  WriteTestFile("trees.rtf",
                R"({\rtf1{\stylesheet{\s1\b heading 1;}{\s2\i heading 2;}}\s1\b Trees\par\s2\i Oaks})");
  tagTAV* infobase = nullptr;
  ASSERT_EQ(Tav_CreateInfobaseA(manager_, "trees.tav", nullptr, &infobase), 0);
  for (const char* options : {"", "{Options:Target=3;Depth=3}"}) {
    tagFLTSESSION* session = nullptr;
    ASSERT_EQ(TavFlt_BeginImportSessionA(tools_, options, infobase, nullptr, nullptr, &session), 0);
    EXPECT_EQ(TavFlt_ImportFileA(session, "RTF", "trees.rtf"), 0) << TavFlt_GetErrorA();
    TavFlt_EndFilterSession(session);
  }
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  ASSERT_EQ(
      Run("Extract", {.file = "trees.tav", .tool = "Infobase"}, {.file = "out.tmf", .tool = "BrixaFlatFile"}),
      0);
  for (const char* level : {"<LE:\"heading 3\"; BD+", "<LE:\"heading 4\"; IT+"})
    EXPECT_THAT(Get("out.DEF"), HasSubstr(level));
}

// Readers can add headings of their own, which refer to the IDs of levels. If a new edition had other IDs,
// these headings would lose their position in the table of contents.
TEST_F(ProductTest, NewEditionKeepsLevelIds) {
  WriteTestFile("one.rtf", R"({\rtf1{\stylesheet{\s1 heading 1;}{\s2 heading 2;}}\s1 Trees\par\s2 Oaks})");
  const auto idsAfter = [&](const char* name, const char* options) {
    EXPECT_EQ(Run("Create", {.file = "one.rtf", .tool = "RTF"}, {.file = name}, options), 0)
        << TavFlt_GetErrorA();
    tagTAV* infobase;
    std::array<tagTAVID, 2> ids{};
    if (Tav_OpenInfobaseA(manager_, name, nullptr, &infobase) != TAV_OK) return ids;
    EXPECT_EQ(Tav_GetLevelIDA(infobase, "heading 1", &ids[0]), TAV_OK);
    EXPECT_EQ(Tav_GetLevelIDA(infobase, "heading 2", &ids[1]), TAV_OK);
    Tav_CloseInfobase(infobase);
    return ids;
  };
  const auto first = idsAfter("first.tav", nullptr);
  build_.master = "first.tav";
  EXPECT_EQ(idsAfter("second.tav", "{Options:Master=1}"), first);
}

TEST_F(ProductTest, RecognizesFilesAndShowsOptionPage) {
  void* const library = platform::LoadModule("rtfio");
  const auto isMine =
      reinterpret_cast<FLTISMYFILEPROC>(platform::FindModuleProcedure(library, "FromFltIsMyFile_"));
  EXPECT_EQ(isMine(&tool_, nullptr, FIXTURES "roses.rtf"), ISMYFILE_YES);
  EXPECT_EQ(isMine(&tool_, nullptr, WriteTestFile("other", "{\\RTF1}").c_str()), ISMYFILE_NO);

  const auto pages = [&](const tagFLTOPTDATA& data) {
    std::vector<flt::OptionPage> pages(1);
    uint32_t flags;
    int32_t count;
    reinterpret_cast<FLTGETPAGESPROC>(platform::FindModuleProcedure(library, "FromFltGetPages_"))(
        &tool_, &data, pages.data(), 1, &flags, &count);
    return pages;
  };
  constexpr int kOnlyStyles = 10075, kIgnoreStyles = 10013;
  flt::FakeOptionPage page(&tool_, pages, "{Options:Stylesheet=1}");
  EXPECT_FALSE(page[kIgnoreStyles].enabled);
  page.Click(kOnlyStyles);
  page.Click(kIgnoreStyles);
  EXPECT_FALSE(page[kOnlyStyles].enabled);
  EXPECT_EQ(page.ClickOk(), "{Options: Stylesheet=0; NoStyleDefinitions=1; } ");
  EXPECT_TRUE(
      flt::FakeOptionPage(&tool_, pages, "{Options:Stylesheet=1;NoStyleDefinitions=1}")[kOnlyStyles].enabled);
}

}  // namespace
}  // namespace rtf
