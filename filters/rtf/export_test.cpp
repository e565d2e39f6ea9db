// An infobase through the built engine, framework and filter.
#include <gmock/gmock.h>

#include "filters/kit/testing/bench.h"
#include "filters/tavflt.h"

namespace rtf {
namespace {

using testing::HasSubstr;

class ExportTest : public flt::Bench {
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

  int32_t Run(const char* step, tagFLTFILENODE from, tagFLTFILENODE to) {
    const std::string_view name = step;
    const tagFLTFILELIST input{.kind = name == "Extract" ? STEPIO_INFOBASE : STEPIO_SOURCES, .first = &from};
    const tagFLTFILELIST output{.kind = name == "Create" ? STEPIO_INFOBASE : STEPIO_FILE, .first = &to};
    _FLTBUILDINFO build;
    return TavFlt_DoStepA(tools_, step, nullptr, 0, &build, &input, &output);
  }

  tagTAVSESSION* manager_;
  tagTOOLSESSION* tools_ = nullptr;
};

TEST_F(ExportTest, AllThreeToolsWriteTheSameDocument) {
  Put("garden.def", "<LN:Chapter><LE:Chapter; BD+><LE:\"Normal Level\"; FT:Arial,SN; RP+><ST:Latin,CS; IT+>");
  Put("garden.tmf",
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

TEST_F(ExportTest, AConversionTakesAPictureAsItFindsIt) {
  Put("rose.jpg", "\xFF\xD8\xFF");
  Put("garden.def", "<OD:FO:Rose,Picture,\"rose.jpg\">");
  Put("garden.tmf", "<DI:\"garden.def\"><RD><OB:FO:Rose>");
  ASSERT_EQ(
      Run("Convert", {.file = "garden.tmf", .tool = "BrixaFlatFile"}, {.file = "out.rtf", .tool = "RTF"}), 0)
      << TavFlt_GetErrorA();
  EXPECT_THAT(Get("out.rtf"), HasSubstr("\\jpegblip \r\nffd8ff}"));
  EXPECT_EQ(Get("rose.jpg").size(), 3u);
}

}  // namespace
}  // namespace rtf
