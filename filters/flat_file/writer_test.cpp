/*
 * Checks the flat file writer from outside: the tests send it codes, then compare the bytes that
 * it wrote, or the codes that the reader gets back from them, with what is expected. The codes
 * come from a seeded generator, from printed lists such as "RECORD_NEW 'a'", or straight from a
 * reader. Other tests cover damaged input for the reader, the encoding mark, the paths of embedded
 * objects and errors while writing. TakeLog removes the messages that it returns, so the place of
 * each call decides which steps a check of the log covers.
 */
#include "filters/flat_file/writing/export_filter.h"

#include <gmock/gmock.h>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/random_document_generator.h"
#include "filters/flat_file/reading/import_filter.h"
#include "filters/kit/testing/filter_fixture.h"
#include "platform/code_page.h"
#include "platform/test_seed.h"

namespace flat {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
namespace fs = std::filesystem;

class WriterTest : public flt::FilterFixture {
 protected:
  WriterTest() {
    outputName_ = "out.tmf";
    printer_.hiddenCodes.insert(TF_OK_31_OBJECT);
  }

  // Returns the content of a file without its line ends, the comments that begin its sections, its version
  // and the reference to the definition file.
  static std::string RemoveBanners(std::string text) {
    // Each pair gives the beginning and the end of a part to cut, and the end is cut too. Only
    // comments that begin with a star are banners, so a comment that a test sends, such as "<CM><
    // /cM></CM>", stays in the text.
    for (const auto& [begin, end] :
         {std::pair("<CM> *", "</CM>"), {"<VI:", ">"}, {"<DI:", ">"}, {"\r", "\n"}})
      for (size_t at; (at = text.find(begin)) != text.npos;)
        text.erase(at, text.find(end, at) + strlen(end) - at);
    return text;
  }
  // Returns the error from Open or Close. The results of the single codes are not looked at, so a
  // code that the writer refuses doesn't end the document.
  int32_t WriteRandom(uint32_t seed, const std::string& options) {
    ToTMF writer(Start(options));
    if (const int32_t result = writer.Open(outputName_)) return result;
    RandomDocumentGenerator(seed, MakeSink(writer)).SendDocument();
    return writer.Close();
  }
};

TEST_F(WriterTest, ReaderAcceptsRandomDocuments) {
  // The loop compares with != because the seed can wrap around: from 4294967290, the end value is
  // 18, and a comparison with < would stop at once.
  for (uint32_t first = platform::GetTestSeed(), seed = first; seed != first + 24; ++seed) {
    SCOPED_TRACE(seed);
    // The seeds are consecutive, so seed % 4 goes through all four units.
    ASSERT_EQ(WriteRandom(seed, "{Options:RecID=1;IDs=1;Unit=" + std::to_string(seed % 4) + "}"), 0);
    // The same seed gives the same document, so printing it directly yields the text that reading
    // the file must reproduce.
    RandomDocumentGenerator(seed, printer_.GetSink()).SendDocument();
    const std::string sent = printer_.TakeText(), read = ReadFile<From_TMF31>(outputName_);
    ASSERT_THAT(TakeLog(), IsEmpty());
    // Compares only a window around the first difference, to keep failure messages short. For a
    // difference at 5000 it begins at 4900, and for one at 40 it begins at 0. If one text is just
    // the beginning of the other, the window reaches past the shorter one and still differs.
    const size_t from = std::max<size_t>(std::ranges::mismatch(sent, read).in1 - sent.begin(), 100) - 100;
    ASSERT_EQ(read.substr(from, 300), sent.substr(from, 300));

    ASSERT_EQ(WriteRandom(seed, "{Options:TMF31=1}"), 0);
    // Drops the writer's messages, so that the next check sees only those from the reader. The
    // codes aren't compared here, because version 3.1 lacks some of them and the writer leaves
    // them out.
    TakeLog();
    ReadFile<From_TMF31>(outputName_);
    ASSERT_THAT(TakeLog(),
                testing::Each(testing::AnyOf(HasSubstr("'<EL>'"), testing::StartsWith("Warning"))));
  }
}

TEST_F(WriterTest, ReadsTruncatedAndDamagedFiles) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  WriteRandom(seed, "{Options:RecID=1;IDs=1}");
  for (const bool isDefinitions : {false, true}) {
    const std::string sound = Get(isDefinitions ? "out.DEF" : "out.tmf");
    for (int round = 0; round < 150; ++round) {
      // Keeps between 1 and all of the bytes. At least one must remain, because the size is used
      // as a divisor below.
      std::string text = sound.substr(0, 1 + random() % sound.size());
      // Of the 30 changes, those for 0, 8, 16 and 24 put in an arbitrary byte other than 0. The
      // other 26 copy a byte from elsewhere in the file, which yields more text that is almost
      // valid.
      for (int i = 0; i < 30; ++i)
        text[random() % text.size()] =
            i % 8 ? sound[random() % sound.size()] : static_cast<char>(1 + random() % 255);
      EXPECT_THAT(Read<From_TMF31>(text, isDefinitions ? "{Options:StyleSheet=1}" : ""),
                  testing::Not(HasSubstr("=> -901")));
    }
  }
}

TEST_F(WriterTest, WritesExpectedBytes) {
  // Each case follows a RECORD_NEW, so "<RD>" is added to the expected text below. In the first
  // case, the second CHARFORMAT names only bold, which hasn't changed, so the font, size and
  // offset are reset with <FT><PT></SS>. In the case with two notes, the inner one is refused and
  // its END_NOTE is used up by the refusal, so 'b' still belongs to the outer note. Bold is
  // written again inside the note because a note starts with its own format.
  const struct {
    std::string codes, text, options = "";
  } kCases[] = {
      {"'a<\\x00b' CHARFORMAT({bold=0 font='Times New Roman' family=1 charSet=1 size=210 offset=-60}) "
       "CHARFORMAT({bold=0})",
       "a<< b<BD-><FT:\"Times New Roman\",SR><PT:10.5><SP:3p><FT><PT></SS>"},
      {"PARAFORMAT({spaceBefore=1440 firstIndent=0 lineHeight=0}) FIELD('ID') COMMENT('</cM>')",
       "<LH><BP:2.54c><IN:FI:0><FD:\"ID\"><CM>< /cM></CM>", "Unit=3"},
      {"BEGIN_TABLE(-, 0x1000) BEGIN_ROW BEGIN_CELL BEGIN_CELL 'a' BEGIN_ROW BEGIN_CELL 'b' "
       "END_TABLE({columns=[720 720]})",
       "<TA:2,0.5,0.5><RO><CE></CE><CE>a</CE><RO><CE>b</TA>"},
      {"BEGIN_TABLE(-, 0x1000) 'a' CELLFORMAT({height=1440}, 0x2000002) COLBRK 'b' RECORD_NEW "
       "END_TABLE({columns=[-5000 720]})",
       "<TA:2,50%,0.5><RO><CE:HE; MR:2; HI:1>a</CE><CE>b<HR></TA>"},
      {"BEGIN_TABLE({}) 'a' BEGIN_CELL 'b' BEGIN_CELL 'c'", "<TA><RO><CE>ab</CE><CE>c</TA>"},
      {"CHARFORMAT({bold=1}) NOTE({title='T'}) CHARFORMAT({bold=1}) NOTE 'a' END_NOTE 'b' END_NOTE "
       "CHARFORMAT({bold=1}) END_NOTE",
       "<BD+><NT:2,2,T><BD+>ab</NT>"},
      {"DISABLE DISABLE ENABLE 'a' ENABLE REMAP_RECORD_NEW(-, END_LINE) RECORD_NEW", "<CR>"},
      {"HARD_SPACE BEGIN_TABLE({columns=[-5000] leftBorder={width=2000}}) END_TABLE WWW_URL_LINK('x') "
       "POPUP_LINK START_LINK_TEXT",
       " <TA:1,4,BR:1,0,0,0,0,0,0,0,0,0,0,DC></TA><PW:Popup,2,2><LT>", "TMF31=1"},
  };
  for (const auto& [codes, text, options] : kCases)
    EXPECT_EQ(RemoveBanners(Write<ToTMF>("RECORD_NEW " + codes, "{Options:" + options + "}")), "<RD>" + text);

  Write<ToTMF>(
      "DEFINE_LEVEL_STYLE(-, {char={bold=0 size=240 italic=1}}) DEFINE_FIELD('F', {type=1}) "
      "DEFINE_FIELD('Note', {type=1})");
  EXPECT_EQ(RemoveBanners(Get("out.DEF")), "<LE:\"Normal Level\"; IT+><FE:F,TX,IX:NO>");
  // Checks the layout of a banner, which RemoveBanners hides from the other comparisons.
  EXPECT_THAT(Get("out.DEF"), HasSubstr("\r\n     **           Level Definitions               **\r\n"));
  // Empties the log, so that the last check covers only the style sheet.
  TakeLog();
  // A style sheet has no records, so the title, the record, the heading marks and the text are all
  // left out. The heading marks must not cause messages either, although no record with a level
  // has begun.
  EXPECT_EQ(RemoveBanners(Write<ToTMF>(
                "TITLE('t') DEFINE_PEN('P', {}) CUSTOM_HEADING RECORD_NEW('A') CUSTOM_HEADING(-, 1) 'a'",
                "{Options:StyleSheet=1}")),
            "<PD:P>");
  EXPECT_THAT(TakeLog(), testing::IsEmpty());
}

TEST_F(WriterTest, WritesSameCodesAsSource) {
  for (const std::string text : {"<RD><BD+>a<BD-><TA><RO><CE>b</TA>", "<RD><DD>a</DD>b<DW><DD>c</DD><DW>"}) {
    ToTMF writer(Start());
    From_TMF31 reader(Start());
    reader.SetWriteCode(MakeSink(writer));
    // The writer must be open before the reader starts, because it drops codes that arrive
    // earlier.
    ASSERT_EQ(writer.Open(outputName_), 0);
    EXPECT_EQ(reader.Parse(WriteTestFile("in.tmf", text)), 0);
    EXPECT_EQ(writer.Close(), 0);
    EXPECT_EQ(RemoveBanners(Get(outputName_)), text);
  }
}

TEST_F(WriterTest, PreservesTextThatLooksLikeUtf8) {
  // The bytes C3 and A9 form one UTF-8 character but arrive in two separate text codes, so the
  // writer has to notice the sequence across the border between them.
  const std::string name = "DEFINE_PARA_STYLE('\\xC3\\xA9', {char={bold=1}})",
                    text = "RECORD_NEW '\\xC3' '\\xA9 \\xC3\\xA9\\x96'";
  // The mark for the encoding is needed even if comments are turned off.
  Write<ToTMF>(name + ' ' + text, "{Options:Comments=0}");
  // The reader reports the mark as a comment, which isn't part of the content that was sent.
  printer_.hiddenCodes.insert(TF_COMMENT);
  const std::string read =
      "DEFINE_PARA_STYLE('\\xC3\\xA9', {char={bold=1} para={}}) RECORD_NEW '\\xC3\\xA9 \\xC3\\xA9\\x96'";
  EXPECT_EQ(ReadFile<From_TMF31>(outputName_), read);
  // After the conversion, the byte A9 in the mark is the valid sequence C2 A9, so the files must
  // now be read as UTF-8 and give the same codes. The definition file keeps its name because the
  // converted flat file still refers to it.
  WriteTestFile("utf8.tmf", platform::ToUtf8(Get("out.tmf")));
  WriteTestFile("out.DEF", platform::ToUtf8(Get("out.DEF")));
  EXPECT_EQ(ReadFile<From_TMF31>("utf8.tmf"), read);

  // None of these can be mistaken for UTF-8: they are plain ASCII, or contain a byte or an
  // incomplete sequence that isn't valid there.
  for (const char* other : {"abc", "\\xE9", "\\xC3\\xA9 \\xE9", "\\xC3"})
    EXPECT_THAT(Write<ToTMF>("RECORD_NEW '"s + other + "'"), testing::Not(HasSubstr("\xA9</CM>"))) << other;
}

TEST_F(WriterTest, KeepsObjectFilesInFolderAndSeparate) {
  ToTMF writer(Start());
  ASSERT_EQ(writer.Open(outputName_), 0);
  std::vector<std::string> paths;
  for (const char* source : {"../../.profile", "C:\\a\\Form.pdf", "form.PDF", "2", "..", "x\n.y", "a.b/"}) {
    const FLTOBJECTNAME name{.className = "Data", .name = "d"};
    FLTOBJECTDEF object{.originalFile = source};
    // The writer answers this code by storing the path for the object in object.file. Writing a
    // file there works only if the folder exists already.
    ASSERT_EQ(MakeSink(writer)(TF_OK_CLASS_OBJECT, &name, &object), 0);
    EXPECT_EQ(Get(WriteTestFile(object.file, source)), source);
    paths.push_back(object.file + folder_.size() + strlen("/out.OB/"));
    // Only the first object is defined, so the definition file gets a single line for this class.
    if (paths.size() == 1) MakeSink(writer)(TF_DEFINE_CLASS_OBJECT, &name, &object);
  }
  flt::SendPrintedCodes("DEFINE_PROPERTY('../P', {data='xy'}) DEFINE_OLE_OBJECT('o', {file='/o' flags=0x4})",
                        MakeSink(writer));
  ASSERT_EQ(writer.Close(), 0);
  EXPECT_THAT(paths, ElementsAre("Data/.profile", "Data/Form.pdf", "Data/2/form.PDF", "Data/2/2", "TMF1.OB",
                                 "TMF2.y", "TMF3.OB"));
  EXPECT_EQ(RemoveBanners(Get("out.DEF")),
            "<OD:DL:d,\"\",\"out.OB/Data/.profile\"><OD:IP:\"../P\",\"out.OB/Property/P.IP\"><OD:OL:o,0.0,\"/"
            "o\",IC>");
  EXPECT_THAT(ReadFile<From_TMF31>(outputName_), HasSubstr("DEFINE_PROPERTY('../P', {data='xy'})"));
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(WriterTest, PutsObjectsWithSameNameInNumberedFolders) {
  std::mt19937 random(1);
  EmbeddedObjectFilePaths objects("objects");
  for (int i = 0; i < 200; ++i) {
    const std::string name = std::vector{"a", "A", "b", "2", "3", "9", "30"}[random() % 7];
    std::string place = "Data/" + name;
    // A place is also taken if its parent is a file, because then the numbered folder can't be
    // created. Names such as "2" and "30" provoke this.
    const auto isTaken = [](const fs::path& path) {
      return fs::exists(path) || fs::is_regular_file(path.parent_path());
    };
    for (int number = 2; isTaken(platform::ToLower(place)); ++number)
      place = "Data/" + std::to_string(number) + '/' + name;
    fs::create_directories(fs::path(platform::ToLower(place)).parent_path());
    // This simple model asks the disk instead of keeping sets. It uses lowercase paths, so that
    // "a" and "A" collide on every file system.
    WriteTestFile(platform::ToLower(place), "");
    ASSERT_EQ(objects.Add("Data", name, ""), "objects/" + place);
  }
}

TEST_F(WriterTest, KeepsExistingDefinitionFileWithDifferentCase) {
  WriteTestFile("out.def", "mine");
  EXPECT_THAT(Write<ToTMF>("RECORD_NEW"), HasSubstr("<DI:\"out.DEF\">"));
  EXPECT_EQ(Get("out.def"), "mine");
  EXPECT_THAT(TakeLog(),
              ElementsAre(HasSubstr(flt::GetMessageText(msg::kOtherDefinitions, {"out.DEF", "out.def"}))));
}

TEST_F(WriterTest, ReportsEveryWriteErrorAndKeepsOldFiles) {
  struct Disk : platform::FileJournal {
    // Lets `left` operations succeed, fails the next one and then goes below 0, so that exactly
    // one operation fails in each run.
    int Next() { return left-- == 0 ? platform::kDiskFull : 0; }
    int OnCreate(const std::string&) override { return Next(); }
    int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return Next(); }
    int OnResize(const std::string&, uint64_t) override { return Next(); }
    int OnFlush(const std::string&) override { return 0; }
    int OnFlushDirectory(const std::string&) override { return 0; }
    int OnDelete(const std::string&) override { return 0; }
    int left = 0;
  } disk;
  const std::string codes =
      "RECORD_NEW '" + std::string(70000, 'a') + "' DISABLE ENABLE TAB '" + std::string(70000, 'b') + "' TAB";
  WriteTestFile("out.tmf", "old"), WriteTestFile("out.DEF", "old");
  for (int place = 0; disk.left <= 0; ++place) {
    disk.left = place;
    platform::SetFileJournal(&disk);
    const std::string result = Write<ToTMF>(codes);
    platform::SetFileJournal(nullptr);
    // The writer finished before it reached the failing operation, so every place has been tried.
    if (disk.left >= 0) break;
    EXPECT_THAT(result, testing::EndsWith(" => -903")) << place;
    EXPECT_THAT(TakeLog(), ElementsAre(testing::ContainsRegex("'[^']*out\\.(tmf|DEF)'"))) << place;
    EXPECT_EQ(Get("out.tmf") + Get("out.DEF"), "oldold");
    // Only the two old files may remain, without any temporary files.
    EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 2);
  }
  EXPECT_GT(fs::file_size("out.tmf"), 140000u);
  // The definition file would get the same path as the flat file, so Open must refuse this name.
  outputName_ = "out.DEF";
  EXPECT_THAT(Write<ToTMF>(""), testing::EndsWith(" => -903"));
}

}  // namespace
}  // namespace flat
