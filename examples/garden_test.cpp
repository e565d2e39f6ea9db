/*
 * Runs the garden example as a separate program and checks what it prints. Then it opens the
 * infobase that the example has left behind, to check the colors of its formats and the record
 * that it changed last. The second part depends on the first, because only the example creates
 * garden.tav.
 */
#include <gmock/gmock.h>

#include <cstdio>

#include "manager/tav.h"
#include "platform/test_folder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

using GardenTest = platform::TestFolder;

// Checks that the text and background colors are different when the reader shows the text on a white
// background.
void ExpectReadable(const char* name, const tagTAVCHARA& format) {
  // A color that is not in the mask or is special counts as the reader's usual one. If a format
  // sets both colors to 0, the comparison is 0 with 0, and the test fails.
  const auto color = [&](uint32_t member, uint32_t given, uint32_t usual) {
    return !(format.mask & member) || (given & TAVCOLOR_SPECIAL) ? usual : given;
  };
  EXPECT_NE(color(TAVCHAR_TEXTCOLOR, format.textColor, 0),
            color(TAVCHAR_BACKCOLOR, format.backColor, 0xFFFFFF))
      << name;
}

TEST_F(GardenTest, FindsAndPrintsItsRecords) {
  // Error messages go to the same pipe, so a failed run shows them in `output`.
  FILE* garden = popen(("'" + platform::GetBuildPath("examples/garden") + "' 2>&1").c_str(), "r");
  ASSERT_TRUE(garden);
  std::string output;
  for (int c; (c = fgetc(garden)) != EOF;) output += static_cast<char>(c);
  const int result = pclose(garden);
  EXPECT_EQ(result, 0);
  // The example prints before it changes the record, so the added sentence isn't expected here.
  EXPECT_THAT(output, AllOf(StartsWith("2 records have it.\nSummer: "), HasSubstr("want *water* in"),
                            HasSubstr("\nWinter: "), HasSubstr("No *water* now")));

  tagTAVSESSION* session;
  tagTAV* infobase;
  ASSERT_EQ(Tav_Initialize(0x409), 0) << Tav_GetErrorA();
  ASSERT_EQ(Tav_CreateSession(&session), 0);
  ASSERT_EQ(Tav_OpenInfobaseA(session, "garden.tav", nullptr, &infobase), 0) << Tav_GetErrorA();
  tagTAVID id;
  tagTAVSTYLE style;
  tagTAVPARA para;
  tagTAVCHARA format;
  TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
  EXPECT_EQ(Tav_GetLevelIDA(infobase, "Chapter", &id), 0);
  EXPECT_EQ(Tav_ReadLevelA(infobase, &id, &style, &para, &format), 0) << Tav_GetErrorA();
  ExpectReadable("Chapter", format);
  EXPECT_EQ(Tav_GetFieldIDA(infobase, "Plant", &id), 0);
  EXPECT_EQ(Tav_ReadFieldA(infobase, &id, &format, nullptr), 0) << Tav_GetErrorA();
  ExpectReadable("Plant", format);

  tagTAVPAGE* page;
  tagTAVBINDER* binder;
  tagTAVCOUNT count;
  TAV_INIT(count);
  const char* hits = "[include:[hitrecords]]";
  // Matches only if the new sentence directly follows the old text and "Roses" is still in its
  // field.
  const char* changed = "[and:[field,Plant:roses] [orderedprox,0:evening so do beans]]";
  ASSERT_EQ(Tav_CreateBinderA(infobase, changed, 1, &hits, &page, &binder), 0) << Tav_GetErrorA();
  EXPECT_EQ(Tav_GetCount(page, &count), 0);
  EXPECT_EQ(count.hits, 1u) << "the rest of the changed record stays";
  Tav_Terminate();
}

}  // namespace
