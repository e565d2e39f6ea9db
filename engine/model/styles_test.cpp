/*
 * Stores styles through the Srv_ functions, reads them back and compares the structures byte by
 * byte with what should have survived. Refused calls are checked by their return code and the
 * start or text of their message. The tests share the handle, the error text and `id` of the
 * fixture. Adding a style overwrites `id`, so a test that needs an earlier style later has to copy
 * its ID first.
 */
#include <cstring>
#include <random>

#include "engine/model/test_definitions.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

class StyleTest : public DefinitionTest {
 protected:
  // Leaves the ID of the new style in the shared `id`, or zeros if the call fails.
  int32_t AddParaStyle(const char* name, const Format& given) {
    return Srv_AddParaStyle(tav, name, &given.style, &given.para, &given.character, nullptr, &id, &version,
                            error);
  }
  // Uses EXPECT because ASSERT can't be used in a function that returns a value. After a failure
  // the test therefore continues with whatever `read` contains.
  Format Read(const tagTAVID& style) {
    Format read(false);
    char name[TAV_NAME_SIZE];
    EXPECT_EQ(Srv_ReadParaStyle(tav, &style, name, &read.style, &read.para, &read.character, &version, error),
              0)
        << error;
    return read;
  }
};

TEST_F(StyleTest, StoresCharacterFormats) {
  tav = CreateSaved("Law.tav");
  tagTAVCHARA given = format.character;
  given.mask = TAVCHAR_BOLD | TAVCHAR_UNDERLINE | TAVCHAR_ATTRIBUTE6;
  given.bold = 7;
  given.underline = 2;
  given.attribute6 = given.shadow = 1;
  std::memset(given.fontName, 'F', sizeof given.fontName);
  given.fontSize = 70000;
  given.textColor = 0x01020304;
  given.offset = -100;
  // What should come back from `given`. Any nonzero `bold` becomes 1, and the unterminated font
  // name loses its last character to a terminating zero. The font size keeps only its low 16 bits:
  // 70000 - 65536 = 4464. The underline, the color and the negative offset must survive unchanged.
  tagTAVCHARA kept = given;
  kept.bold = 1;
  kept.attribute6 = 0;
  kept.fontName[31] = 0;
  kept.fontSize = 4464;

  // All three styles are called "Term" in the same infobase, so this also shows that a name has to
  // be unique only within its kind.
  for (uint32_t kind : {SRV_HIGHLIGHTER, SRV_CHAR_STYLE, SRV_LINK_STYLE}) {
    ASSERT_EQ(Srv_AddStyle(tav, kind, "Term", &given, nullptr, &id, &version, error), 0) << error;
    tagTAVCHARA read{};
    read.size = sizeof read;
    tagTAVID found;
    // The lookup ignores case, while the name read below must still have its original spelling.
    ASSERT_EQ(Srv_ReadStyleName(tav, kind, "term", &found, &read, &version, error), 0) << error;
    EXPECT_EQ(found, id);
    EXPECT_EQ(std::memcmp(&read, &kept, sizeof read), 0);
    ASSERT_EQ(Srv_WriteStyle(tav, kind, &id, &format.character, &version, error), 0) << error;
    char name[TAV_NAME_SIZE];
    ASSERT_EQ(Srv_ReadStyle(tav, kind, &id, name, &read, &version, error), 0) << error;
    EXPECT_STREQ(name, "Term");
    EXPECT_EQ(std::memcmp(&read, &format.character, sizeof read), 0);
    // A structure that states a wrong size must be refused.
    read.size = 64;
    ExpectFailure(Srv_ReadStyle(tav, kind, &id, name, &read, &version, error), 1, "Invalid data");
  }
  // `GetResourceKind` turns this kind into a link style, so the name collides with the one added
  // in the last pass of the loop.
  ExpectFailure(Srv_AddStyle(tav, 5, "Term", &given, nullptr, &id, &version, error), 4,
                "A Resource with the name 'Term' already exists.");
}

// Stores random values in all members, to make sure that none of them overwrites another one.
TEST_F(StyleTest, StoresParagraphFormats) {
  tav = CreateSaved("Law.tav");
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed with each failure, so that a failing run can be repeated.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto some = [&](int32_t low, int32_t high) {
    return std::uniform_int_distribution<int32_t>(low, high)(random);
  };
  const auto color = [&] { return static_cast<uint32_t>(random()); };
  Format given;
  tagTAVPARA& para = given.para;
  // The ranges are the limits of what is stored without loss: one byte here, 16 bits without a
  // sign for the measures, and 16 bits with a sign for the first indent. Larger values would make
  // the comparison below fail.
  para.alignment = static_cast<uint32_t>(some(0, 255));
  for (int32_t* measure : {&para.lineHeight, &para.lineSpacing, &para.width, &para.spaceBefore,
                           &para.spaceAfter, &para.leftIndent, &para.rightIndent})
    *measure = some(0, 65535);
  para.firstIndent = some(-32768, 32767);
  para.tabCount = TAVPARA_MAX_TABS;
  // The last initializer zeroes the rest of each tab, which `memcmp` compares too.
  for (tagTAVTAB& tab : para.tabs) tab = {some(-32768, 32767), static_cast<uint8_t>(some(0, 255)), {}};
  // The first two values of the left border are zero or negative, unlike those of the other
  // borders.
  para.leftBorder = {some(-32768, 0), some(-32768, 0), color(), some(0, 65535)};
  for (tagTAVBORDER* border : {&para.topBorder, &para.rightBorder, &para.bottomBorder})
    *border = {some(0, 65535), some(0, 65535), color(), some(0, 65535)};
  para.shade = {some(0, 65535), color(), color()};
  para.flag1 = 1;
  given.style.nextMode = 2;

  ASSERT_EQ(AddParaStyle("Quotation", given), 0) << error;
  const tagTAVID quotation = id;
  Commit(tav);
  Format read = Read(quotation);
  EXPECT_EQ(std::memcmp(&read.para, &para, sizeof para), 0);
  EXPECT_EQ(read.style.nextMode, 2u);

  // `style.next`, the style for the next paragraph, contains a complete ID as long as this style exists.
  given.style.next = quotation;
  ASSERT_EQ(AddParaStyle("Source", given), 0) << error;
  const tagTAVID source = id;
  EXPECT_EQ(Read(source).style.next, quotation);
  ASSERT_EQ(Remove(SRV_PARA_STYLE, "Quotation"), 0) << error;
  // "Source" itself wasn't edited, but only the serial number of its reference is left once
  // "Quotation" is gone.
  EXPECT_EQ(Read(source).style.next, (tagTAVID{quotation.serial, 0, 0, 0}));

  para.tabCount = TAVPARA_MAX_TABS + 1;
  ExpectFailure(AddParaStyle("Third", given), 1, "Invalid data");
  // Valid again, so that only the mask can cause the next failure.
  para.tabCount = 0;
  para.mask = 1;
  ExpectFailure(AddParaStyle("Third", given), 1, "Invalid data");
}

// Styles and objects are all resources and are found by the same sort of ID. Writing a style
// through the ID of another kind must fail and not replace, for example, the data of a picture.
TEST_F(StyleTest, DoesntOverwriteOtherResources) {
  tav = CreateSaved("Law.tav");
  tagSRVOBJECT* object;
  tagTAVID picture;
  ASSERT_EQ(Srv_CreateObject(tav, "Picture", "Map", nullptr, &picture, &object, &version, error), 0) << error;
  ASSERT_EQ(Srv_CloseObject(object, 1, error), 0) << error;
  ASSERT_EQ(AddParaStyle("Quotation", format), 0) << error;
  ExpectFailure(Srv_WriteStyle(tav, SRV_CHAR_STYLE, &picture, &format.character, &version, error), 5,
                "The Resource with id ");
  // `id` is the paragraph style added above, which isn't accepted as a character style either.
  ExpectFailure(Srv_WriteStyle(tav, SRV_CHAR_STYLE, &id, &format.character, &version, error), 5,
                "The Resource with id ");
  ExpectFailure(
      Srv_WriteParaStyle(tav, &picture, &format.style, &format.para, &format.character, &version, error), 5,
      "The Resource with id ");
}

}  // namespace
}  // namespace engine
