// Imports documents that contain our own texts and were saved with LibreOffice, first with the filter alone
// and then with the built framework and engine.
#include "filters/filter_framework_interface.h"
#include "filters/word/testing/reader_fixture.h"

namespace word::test {
namespace {

using testing::HasSubstr;

// Each test gets a fresh library session and tool session. The first test reads documents with
// `ReadBytes` and compares the resulting stream of codes as text. The others go through `Run`,
// which performs one step of the framework, and then examine the file that the step has written.
// Meanwhile, the log callback collects failures and warnings in `complaints_`, so that a test can
// also check which problems were reported.
class ImportTest : public ReaderFixture {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tools_), 0);
    TavFlt_RegisterLogCallBackA(
        tools_,
        [](void* log, const char* text, FLTLOGTYPE type) {
          // Messages of other types are dropped, so that tests can compare the complete list.
          if (type >= FLTLOG_FAILURE && type <= FLTLOG_WARNING)
            static_cast<std::vector<std::string>*>(log)->push_back(text);
        },
        &complaints_);
  }
  // GoogleTest also calls this if an assertion in `SetUp` has failed, so `tools_` may still have
  // its initial null. The tool session was begun with `manager_`, so it ends before the library
  // does.
  void TearDown() override {
    TavFlt_EndToolSession(tools_);
    Tav_Terminate();
  }

  // "Extract" reads an infobase and "Create" writes one; "Convert" does neither. `step` must be
  // null-terminated, because only its data pointer is passed on. `from` may be the first of
  // several files linked by `next`.
  int32_t Run(std::string_view step, const tagFLTFILENODE& from, const tagFLTFILENODE& to) {
    const tagFLTFILELIST input{.kind = step == "Extract" ? STEPIO_INFOBASE : STEPIO_SOURCES, .first = &from};
    const tagFLTFILELIST output{.kind = step == "Create" ? STEPIO_INFOBASE : STEPIO_FILE, .first = &to};
    _FLTBUILDINFO build;
    return TavFlt_DoStepA(tools_, step.data(), nullptr, 0, &build, &input, &output);
  }

  tagTAVSESSION* manager_;
  tagTOOLSESSION* tools_ = nullptr;
  std::vector<std::string> complaints_;
};

TEST_F(ImportTest, ImportsDocumentsFromLibreOffice) {
  HideCodes({TF_PARA_STYLE, TF_CHAR_STYLE, TF_END_CHAR_STYLE, TF_OK_BRIXA_OBJECT, TF_DEFINE_BRIXA_OBJECT,
             TF_BRIXA_OBJECT});
  EXPECT_EQ(
      ReadBytes(kWord97, Get(FIXTURES "garden.doc")),
      "HEADER(-, 3) 'My garden' END_HEADER RECORD_NEW APPLY_LEVEL('Heading 1') JUMPDEST('Top') 'Roses' "
      "RECORD_NEW 'Dog rose, Rosa canina' POPUP_LINK({}) '1' TAB 'Wild \\x96 and \\x93thorny\\x94.' "
      "START_LINK_TEXT '1' END_LINK ' in a ' WWW_URL_LINK('https://example.org/hedge') 'hedge' END_LINK '.' "
      "RECORD_NEW APPLY_LEVEL('Heading 2') 'Care' RECORD_NEW '1.' TAB 'Prune' RECORD_NEW '1.a' TAB 'in "
      "March' "
      "RECORD_NEW '2.' TAB 'Water' RECORD_NEW BEGIN_TABLE({columns=[2880 2880] gap=0 padding=10 "
      "leftIndent=0}, "
      "0x1000) "
      "'Litres' ROWBRK 'June' COLBRK '2' END_TABLE RECORD_NEW JUMP_LINK({destination='Top'}) 'Back' "
      "END_LINK");
  EXPECT_EQ(
      ReadBytes(kWord97, Get(FIXTURES "shed.doc")),
      "RECORD_NEW 'A spade' POPUP_LINK({}) 'i' TAB 'Steel' START_LINK_TEXT 'i' END_LINK ' and a rake' "
      "POPUP_LINK({}) '[1]Which?' START_LINK_TEXT '[1]' END_LINK RECORD_NEW 'Keep dry' END_PARA 'Seeds'");
  EXPECT_THAT(TakeLog(), testing::IsEmpty());
  // Paragraph formats are absent from the texts expected above. Here they show the hanging indent
  // of the list: its first line starts at 720 - 360 = 360.
  ShowCodes({TF_PARAFORMAT});
  EXPECT_THAT(ReadBytes(kWord97, Get(FIXTURES "garden.doc")), HasSubstr("leftIndent=720 firstIndent=-360"));
}

TEST_F(ImportTest, BuildsInfobaseFromManyFilesDespiteErrors) {
  const std::string cell = MakeInTableModifier(kWord97);
  // The footnote begins a field with \x13, but never ends it.
  WriteTestFile("broken.doc",
                DocumentBuilder{.text = {{u"begun\x02\a", "", cell}, MakeRowEnd(kWord97, {0, 900}), {u"\r"}},
                                .footnotes = {{{u"\x13PAGE\r"}}}}
                    .BuildFile());
  WriteTestFile("old.doc",
                DocumentBuilder{.version = kWord6, .text = {{u"Tulips\r", "", "", kHeading1}}}.BuildFile());
  std::filesystem::permissions("old.doc", std::filesystem::perms::owner_read);
  // Each node points to one declared before it, so the build order is the reverse: missing,
  // broken, garden, old.
  const tagFLTFILENODE old{.file = "old.doc", .tool = "Word27"},
      garden{.file = FIXTURES "garden.doc", .tool = "Word97", .next = &old},
      broken{.file = "broken.doc", .tool = "Word97", .next = &garden},
      missing{.file = "missing.doc", .tool = "Word97", .next = &broken};
  ASSERT_EQ(Run("Create", missing, {.file = "all.nfo"}), 0) << TavFlt_GetErrorA();
  // Exactly two messages, in build order: the other two files must not cause any.
  EXPECT_THAT(complaints_, testing::ElementsAre(HasSubstr("'missing.doc' because The file does not exist"),
                                                HasSubstr("broken.doc")));

  ASSERT_EQ(
      Run("Extract", {.file = "all.nfo", .tool = "Infobase"}, {.file = "all.tmf", .tool = "BrixaFlatFile"}),
      0);
  std::string flat = Get("all.tmf");
  // A line break within a code or phrase would prevent a match.
  std::erase_if(flat, [](char byte) { return byte == '\r' || byte == '\n'; });
  // The text before the error in broken.doc is kept and its table is closed. The documents follow
  // in build order, so "Tulips" comes last.
  EXPECT_THAT(flat,
              testing::ContainsRegex("begun.*</TA>.*<RD[^>]*:\"Heading 1\".*Roses.*<PW.*thorny.*example.org.*"
                                     "<TA.*June.*</TA>.*<OB:.*<JL.*Back.*<RD[^>]*:\"Heading 1\".*Tulips"));
}

TEST_F(ImportTest, KeepsHeadingFormatsWhenConvertingToRichText) {
  ASSERT_EQ(
      Run("Convert", {.file = FIXTURES "garden.doc", .tool = "Word97"}, {.file = "out.rtf", .tool = "RTF"}),
      0);
  std::string rtf = Get("out.rtf");
  std::erase_if(rtf, [](char byte) { return byte == '\r' || byte == '\n'; });
  // The size is in half-points, so `fs36` is 18 points. `[^}]*` ensures that no group ends between
  // the size and "Roses", which would cancel the size.
  EXPECT_THAT(rtf, testing::ContainsRegex("fs36[^}]*Roses.*footnote.*thorny.*June.*pngblip"));
  EXPECT_THAT(complaints_, testing::IsEmpty());
}

}  // namespace
}  // namespace word::test
