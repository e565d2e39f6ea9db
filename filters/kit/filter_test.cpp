/*
 * Tests readers and writers with small samples, and the helpers for formats, paths, messages and
 * option pages directly. Reader tests turn a text into codes and compare their printed form, while
 * writer tests go the other way and compare the resulting file. An error result appears after "=>"
 * in the returned text. TakeLog empties the log, so a later count covers only newer entries.
 */
#include "filters/kit/filter.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/testing/fake_option_page.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/kit/testing/lines/sample_filter.h"
#include "platform/file.h"
#include "platform/test_network_folder.h"

namespace flt {
namespace {

using testing::ElementsAre;

class FilterTest : public FilterFixture {};

TEST_F(FilterTest, ReaderSendsCodesAndLogsPositions) {
  // The empty line becomes a record without text, and the line break at the end starts no fourth
  // record.
  EXPECT_EQ(Read<lines::Reader>("a\n\n100%s \n"), "RECORD_NEW 'a' RECORD_NEW RECORD_NEW '100%s '");
  EXPECT_THAT(TakeLog(), ElementsAre("Warning TavFlt:3000 (3, 1) A blank at the end"));
  EXPECT_EQ(Read<lines::Reader>("\na", "{Options:NoEmptyRecord=1}"), "RECORD_NEW 'a'");
  printer_.getResult = [](const Code& code) {
    return code.code == TF_TEXT ? TFERR_CANCELLED : TFERR_NOT_HANDLED;
  };
  EXPECT_EQ(Read<lines::Reader>("a\nb"), "RECORD_NEW 'a' => -906");
}

TEST_F(FilterTest, ExceptionsBecomeErrorCodes) {
  struct Thrower : CFromFilter {
    using CFromFilter::CFromFilter;
    int32_t Parse(const std::string& path) override {
      if (Get(path) == "memory") throw std::bad_alloc();
      if (Get(path) == "number") throw 7;  // must not be mistaken for a result code
      throw std::runtime_error("it is broken");
    }
  };
  EXPECT_EQ(Read<Thrower>("memory"), " => -904");
  EXPECT_EQ(Read<Thrower>("number"), " => -901");
  EXPECT_EQ(Read<Thrower>(""), " => -901");
  EXPECT_EQ(tool_.reason, "it is broken");
  tagFLTFROMINFO info;
  for (const uint32_t version : {0x403, 0x500})
    EXPECT_EQ(InitFilter<Thrower>(version, Start(), &info), TFERR_VERSION);
}

TEST_F(FilterTest, WriterSkipsDisabledCodesAndForwardsUnknownOnes) {
  // The first ENABLE has nothing to end and must not upset the count. The two DISABLE codes raise
  // it to 2, so 'c' is still skipped after one ENABLE, and output resumes after the second.
  EXPECT_EQ(Write<lines::Writer>(
                "ENABLE 'a' DISABLE DISABLE 'b' ENABLE 'c' ENABLE TEXT RECORD_NEW 'd' INCLUDE_DEF('f')"),
            "a\nd\n");
  EXPECT_EQ(frameworkCodes_.TakeText(), "INCLUDE_DEF('f')");
}

TEST_F(FilterTest, WriteErrorIsKeptAndLoggedOnce) {
  struct FullDisk : platform::FileJournal {
    int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return platform::kDiskFull; }
    int OnCreate(const std::string&) override { return 0; }
    int OnResize(const std::string&, uint64_t) override { return 0; }
    int OnFlush(const std::string&) override { return 0; }
    int OnFlushDirectory(const std::string&) override { return 0; }
    int OnDelete(const std::string&) override { return 0; }
  } disk;
  platform::SetFileJournal(&disk);
  // This short text stays in the buffer, so Close is the first to hit the full disk.
  EXPECT_EQ(Write<lines::Writer>("'only the close writes'"), " => -903");
  EXPECT_THAT(TakeLog(),
              ElementsAre("Failure File IO:1501 Error writing file 'output' because Disk is full"));

  lines::Writer writer(Start());
  ASSERT_EQ(writer.Open("output"), 0);
  // 100000 bytes exceed the buffer size of 65536, so this call flushes and returns the error
  // itself.
  EXPECT_EQ(writer.WriteCode({TF_TEXT, std::string(100000, 'x').c_str()}), TFERR_FILE);
  // Writing would work again from here on. The codes must still fail, because the first error is
  // kept.
  platform::SetFileJournal(nullptr);
  for (const TFCODE code : {TF_DISABLE, TF_ENABLE, TF_RECORD_NEW})
    EXPECT_EQ(writer.WriteCode({code}), TFERR_FILE);
  EXPECT_EQ(writer.Close(), TFERR_FILE);
  EXPECT_EQ(TakeLog().size(), 1u);
}

TEST_F(FilterTest, OverwritesEarlierOutput) {
  OutputFile out(&tool_);
  out.Open("file");
  // The long string takes the buffer past its limit, so the first 70004 bytes are flushed and only
  // the last two stay in memory. Offset 70004 is therefore still in the buffer, while offset 1 is
  // already in the stream.
  out << "????" << std::string(70000, '.') << "??";
  out.OverwriteBytes(70004, "z");
  out.OverwriteBytes(1, "ab");
  out << '!';
  EXPECT_EQ(out.Close(), 0);
  EXPECT_EQ(Get("file"), "?ab?" + std::string(70000, '.') + "z?!");
}

TEST_F(FilterTest, CopiesFilesToFoldersWithFixedPermissions) {
  std::filesystem::create_directory("server");
  platform::TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  disk.DenyPermissionChanges();
  WriteTestFile("picture", "new");
  for (int round = 0; round < 2; ++round)
    EXPECT_EQ(CopyFile("picture", "disk/picture", platform::kOpenReplace), 0);
  EXPECT_EQ(Get("disk/picture"), "new");
}

TEST_F(FilterTest, PrintedCodesCanBeReadBack) {
  const std::string codes =
      R"(RECORD_NEW('A', #5) 'it\'s \xE4\\' TABS(-, 3) REMAP_RECORD_NEW(-, END_PARA) COMMENT('a\x00b') )"
      "CHARFORMAT({bold=0 font='Arial' family=2 color=0xFF}) PARAFORMAT({tabs=[{position=5 kind=1} {}] "
      "topBorder={}}) "
      "DEFINE_LEVEL_STYLE(-, {id=#1.0.2.3 char={} para={firstIndent=-5} nextName=''}) "
      "BEGIN_TABLE({columns=[1 -2]}, 0x2001) JUMP_LINK({destination='x'}) TAVLINK({type='T' data='d'}, 'S') "
      "PROPERTY_HITLIST([{width=1} {kind=3 field='F'}], 2) BRIXA_OBJECT('o', {width=1 shade={pattern=1}}) "
      "DEFINE_CLASS_OBJECT({className='C' name='n'}, {flags=0x200 properties={name='a' next={name='b'}}})";
  EXPECT_EQ(SendPrintedCodes(codes, printer_.GetSink()), 0);
  EXPECT_EQ(printer_.TakeText(), codes);
  EXPECT_THROW(SendPrintedCodes("CHARFORMAT({fat=1})", printer_.GetSink()), std::invalid_argument);

  const tagFLTCHARDEF shortForm{.mode = FLTDEF_REPLACE};
  printer_.GetSink()(TF_DEFINE_FIELD, "F", &shortForm);
  EXPECT_EQ(printer_.TakeText(), "DEFINE_FIELD('F', {mode=1 type=1 indexOptions=5})");
}

TEST(FormatsTest, MergesAndComparesOnlyPropertiesInMask) {
  CFltChar target, source, other;
  target.setDefault();
  source.setFont(std::string(40, 'a'), 2, 3);
  // This bypasses the setter, so bold doesn't enter the mask and Merge must leave it alone.
  source.bold = 1;
  target.Merge(source);
  EXPECT_EQ(target.fontName, std::string(31, 'a'));
  EXPECT_EQ(target.bold, 0);
  // Font names are cut to 31 characters and compared without regard to case.
  other.setFont(std::string(31, 'A'), 2, 3);
  EXPECT_EQ(target, other);
  // The target's value is 0 too, but a property that is set differs from one that isn't.
  other.setBold(0);
  EXPECT_NE(target, other);

  auto a = NewRecord<tagTAVTABLE>();
  a.mask = TAVTABLE_COLUMNS | TAVTABLE_ROWBORDER;
  a.columnCount = 1000;
  tagTAVTABLE b = a;
  b.rowBorder.width = 1;
  EXPECT_TRUE(FltIsEqualTableFormat(&a, &b));
  b.columnWidths[31] = 1;
  EXPECT_FALSE(FltIsEqualTableFormat(&a, &b));
}

TEST_F(FilterTest, CorrectsInvalidParagraphFormats) {
  CFltPara para;
  para.setAlign(4);
  para.setSpaceAfter(32768);
  para.setLeftIndent(100);
  para.setFirstIndent(-101);
  para.setTabs(std::vector<tagTAVTAB>(50));
  para.tabCount = 1000;
  // With false, the format is only checked, so the second call still finds it invalid. That call
  // corrects it but reports the problem, and the third finds nothing wrong.
  EXPECT_FALSE(FltCheckParaAttr(&para, false));
  EXPECT_FALSE(FltCheckParaAttr(&para, true));
  EXPECT_TRUE(FltCheckParaAttr(&para, false));
  // Alignment 4 and space 32768 fall back to 0, the negative first indent is limited by the left
  // indent of 100, and 1000 tabs are cut to 40.
  EXPECT_EQ(std::tuple(para.alignment, para.spaceAfter, para.firstIndent, para.tabCount),
            std::tuple(0u, 0, -100, 40u));

  CFltPara hanging;  // The left indent isn't set, so it comes from the style.
  hanging.setFirstIndent(-360);
  EXPECT_TRUE(FltCheckParaAttr(&hanging, true));
}

TEST(PathsTest, IgnoresDotsInFolderNames) {
  EXPECT_EQ(GiveNewExtension("name.old", "..txt"), "name.txt");
  EXPECT_EQ(GiveNewExtension("a.b/name", "txt"), "a.b/name.txt");
  EXPECT_EQ(GiveNewExtension("a.b/name.c.d", ""), "a.b/name.c");
  EXPECT_EQ(GivePathNewName("a/b", "/c"), "a/c");
  EXPECT_TRUE(IsTempFileObjName("/x/tmf3abc"));
  EXPECT_FALSE(IsTempFileObjName("TMF1/TMF"));
}

TEST(MessagesTest, PlaceholderDeterminesTypeOfArgument) {
  const auto line = [](const char* text, CodeArgument first, CodeArgument second) {
    const tagFLTPOSINFO position{.kind = FLTPOS_TEMPLATE, .file = "a/b", .item = 7, .text = "%f:%I%%%z"};
    // Only raw values are passed on, so the placeholders alone decide whether a value is read as a
    // number or a string.
    return ParseMessage(text).FormatLine(&position,
                                         ParseMessage(text).FormatRawArguments(first.value, second.value));
  };
  EXPECT_EQ(line("@File IO:2111,IP; %s\n%li", "a", -3), "Error File IO:2111 b:7%%z a -3");
  EXPECT_EQ(line("@6000,I;%lu '%s'", 5, nullptr), "5 ''");
  EXPECT_EQ(line("@X:7000,F;%2 %1!lu!", 5, "a"), "a 5");
  EXPECT_EQ(line("@X:7000,I;5 %s", nullptr, nullptr), "5 %s");
  EXPECT_EQ(line("plain %s", 1, 2), "plain %s");
}

// Controls 1 and 2 disable each other, 3 shows the opposite of its option, and 5 shows its option
// divided by 20, so the default of 40 appears as 2.
std::vector<OptionPage> SomePage(const tagFLTOPTDATA&) {
  return {
      {.rows = {CheckRow(1, "A").EnableUnlessChecked(2), CheckRow(2, "B").EnableUnlessChecked(1),
                InvertedCheckRow(3, "C"), YesNoRow(4, "D").InSection("S"),
                NumberRow(5, "N", 40, 1, 9, 1, 20).EnableWhenChecked(3),
                RadioRow("R", "1", {{6, "1"}, {7, "2"}}).EnableWhenOption("Hidden"),
                ChoiceRow(8, "L", "x", {{"x", "Ex"}, {"y", "Why"}}), FolderRow(9, 10, "P"),
                TreeRow(11, "T", {{.children = {{"T1"}, {.value = "T2", .isCheckedByDefault = true}}}})}}};
}

TEST_F(FilterTest, ClosingUnchangedPageKeepsOptions) {
  // Values that the page can't show, such as N=9999 or L=z, must survive if the user doesn't touch
  // their controls. Defaults aren't written out either.
  for (const char* options :
       {"{Options: } ", "{Options: A=5; B=1; N=9999; R=7; L=z; Other=1; [S] D=yes; [T] T1=2; } "}) {
    EXPECT_EQ(FakeOptionPage(&tool_, SomePage, options).ClickOk(), options);
  }
}

TEST_F(FilterTest, RowsConnectControlsWithOptions) {
  // A and B are both checked here. Neither control may be disabled then, or the user could uncheck
  // neither.
  FakeOptionPage page(&tool_, SomePage, "{Options:A=1;B=1}");
  EXPECT_TRUE(page[1].enabled && page[2].enabled && page[3].checked && page[5].enabled && page[6].checked);
  EXPECT_FALSE(page[7].enabled);
  EXPECT_EQ(page[5].number, 2);
  page.chosenPath = "/a;b";
  for (const int control : {2, 3, 4, 7, 10}) page.Click(control);
  EXPECT_FALSE(page[2].enabled || page[5].enabled);
  page.Type(5, "3");
  page.Select(8, 1);
  page[11].boxes[1] = false;
  // Typing 3 stores 3 * 20 = 60. The semicolon in the path is doubled, since a single one
  // separates options. T1 is left out because it didn't change.
  EXPECT_EQ(page.ClickOk(), "{Options: A=1; B=0; C=1; N=60; R=2; L=y; P=/a;;b; [S] D=Yes; [T] T2=0; } ");
}

}  // namespace
}  // namespace flt
