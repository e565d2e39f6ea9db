/*
 * Tests the reader by comparing the codes it sends, printed as text, with the expected ones.
 * `ImportCodes` fills an infobase, which `ExportCodes` or `ExportRecords` then reads back, while
 * `Feed` passes tokens directly to the reader's callback. `getResult_` plays the writer: its
 * result answers each code, so a test can reject codes, fail at a chosen point or call the reader
 * again while it is sending. Log messages and exported files are checked separately.
 */
#include <filesystem>

#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase/testing/infobase_bench.h"

namespace framework::infobase {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// What the reader sends for a plain NOTE. The space at the end lets tests append the next code.
const std::string kNote = "NOTE({title='Note' width=2880 height=2880 field='Note'}) ";

// The search resumes one character after each match, so overlapping matches count too: "aa" is
// found twice in "aaa".
size_t Count(std::string_view text, std::string_view part) {
  size_t count = 0;
  for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
  return count;
}

// Supplies the steps that several tests share. `Reject` replaces `getResult_`, so a test can have
// only one of these answers in effect at a time.
class ReaderTest : public InfobaseBench {
 protected:
  struct Token {
    uint32_t code;
    flt::CodeArgument a = {}, b = {};
  };
  // Sends tokens to a reader and returns the codes that it creates from them.
  std::string Feed(std::initializer_list<Token> tokens, std::string_view writerOptions = "RejectDef=1") {
    SetWriterOptions(writerOptions);
    InfobaseReader reader(Start(), infobase_);
    EXPECT_EQ(reader.Request(FLTREQUEST_OUTPUT_OPENED, nullptr, 0), 0);
    for (const Token& token : tokens)
      EXPECT_EQ(InfobaseReader::FrTavTxrWrite(&reader, token.code, token.a.value, token.b.value), 0);
    // Closing the output sends the last record, so the tokens needn't end with a record break.
    EXPECT_EQ(reader.Request(FLTREQUEST_OUTPUT_CLOSING, nullptr, 0), 0);
    return printer_.TakeText();
  }
  void Reject(std::set<TFCODE> codes, int32_t result = TFERR_NOT_HANDLED) {
    getResult_ = [=](const flt::Code& code) { return codes.contains(code.code) ? result : 0; };
  }
  void AddPictures() {
    // The content of "a" names "b" and the reverse, which makes a cycle. "c" is independent, and
    // the record below shows only "a", twice.
    WriteTestFile("a", "HyperGraphic b"), WriteTestFile("b", "HyperGraphic a"), WriteTestFile("c", "Picture");
    EXPECT_EQ(
        ImportCodes("DEFINE_BRIXA_OBJECT('a', {file='a' handler='HyperGraphic'}) DEFINE_BRIXA_OBJECT('b', "
                    "{file='b' handler='HyperGraphic'}) "
                    "DEFINE_BRIXA_OBJECT('c', {file='c' originalFile='c.gif' handler='Picture'}) RECORD_NEW "
                    "BRIXA_OBJECT('a') BRIXA_OBJECT('a')"),
        "");
  }
};

TEST_F(ReaderTest, SendsParagraphStyleAndCountsBeforeText) {
  ImportCodes("DEFINE_PARA_STYLE('P', {})");
  tagTAVID style;
  Tav_GetParaStyleIDA(infobase_, "P", &style);
  const tagTAVPARA format{.size = sizeof format, .mask = TAVPARA_ALIGNMENT, .alignment = 4};
  // This code is normally left out of the printed text, but here its position matters.
  printer_.hiddenCodes.erase(TF_PARA_EXTRAINFO);
  // The format and style tokens follow the text, but their codes must precede it. The counts also
  // have to be known before 'a' is sent.
  EXPECT_EQ(Feed({{TXR_TEXT, "a", 1},
                  {TXR_TAB, 3},
                  {TXR_NEW_LINE},
                  {TXR_PARAFORMAT, &format},
                  {TXR_PARA_STYLE, &style},
                  {TXR_END_PARA},
                  {TXR_RECORD_BREAK}}),
            "RECORD_NEW PARA_STYLE('P') PARAFORMAT({alignment=0}) PARA_EXTRAINFO(-, 0x10003) 'a' TABS(-, 3) "
            "END_LINE END_PARA PARA_EXTRAINFO");
  // With this option, the definition of the style comes with the code that applies it.
  EXPECT_THAT(Feed({{TXR_PARA_STYLE, &style}}, "RejectDef=1;SendStyDefOnApply=1"),
              HasSubstr("PARA_STYLE('P', {char={bold=0"));
}

TEST_F(ReaderTest, EndsOpenTablesAndSendsRawTokensOnRequest) {
  // No token begins a row or cell or ends the table, but all these codes must appear, and the
  // table must end before the next RECORD_NEW. The second record is sent because it has a token,
  // although that token prints nothing.
  EXPECT_EQ(Feed({{TXR_BEGIN_TABLE}, {TXR_SPAN_A, 1}, {TXR_RECORD_BREAK}, {TXR_COLBRK}}),
            "RECORD_NEW BEGIN_TABLE(-, 0x7000) BEGIN_ROW BEGIN_CELL END_TABLE RECORD_NEW");
  EXPECT_EQ(Feed({{TXR_SPAN_A, 1}, {TXR_SHORT_B}}, "RejectDef=1;SendTXR=1"), "RECORD_NEW 4");
}

TEST_F(ReaderTest, ReplacesCodesThatWriterDoesNotSupport) {
  ImportCodes(
      "ADD_LEVEL('H') RECORD_NEW('H') TABS(-, 2) HARD_SPACE BOOKMARK('a') GROUP('g') RECORD_NEW "
      "BOOKMARK('b') GROUP('g') 'end'");
  // The two tabs are then sent one by one, each followed by TAB as its replacement, and the hard
  // space becomes an ordinary one. GROUP and BOOKMARK are tried once and not sent again in the
  // second record.
  Reject({TF_LEVEL_STYLE, TF_TABS, TF_HARD_SPACE, TF_BOOKMARK, TF_GROUP});
  EXPECT_THAT(
      ExportRecords(),
      testing::MatchesRegex(
          R"(RECORD_NEW\('H'\) GROUP\('g', #[0-9]+\) (TABS\(-, 1\) TAB ){2}HARD_SPACE ' ' BOOKMARK\('a'\) RECORD_NEW 'end')"));
}

TEST_F(ReaderTest, SendsNamedPopupsAsOrdinaryOnesIfNecessary) {
  ImportCodes(
      "DEFINE_NAMED_POPUP({title='a'}) 'one ' NAMED_POPUP_LINK('b') 'x' END_LINK END_NAMED_POPUP "
      "DEFINE_NAMED_POPUP({title='b'}) 'two ' NAMED_POPUP_LINK('a') 'y' END_LINK END_NAMED_POPUP "
      "RECORD_NEW NAMED_POPUP_LINK('a') 'c' END_LINK ' ' NAMED_POPUP_LINK('a') 'd' END_LINK");
  Reject({TF_DEFINE_NAMED_POPUP, TF_NAMED_POPUP_LINK});
  // Hides the rejected attempts, so that the expected text contains only their replacements.
  printer_.hiddenCodes.insert(TF_NAMED_POPUP_LINK);
  const std::string a = "POPUP_LINK({style='Named Popup' title='a'}) ",
                    b = "POPUP_LINK({style='Named Popup' title='b'}) ";
  // The two popups refer to each other. In the first link, "b" opens within "a", and its link back
  // to "a" is reduced to the text 'y', which ends the cycle. In the second link, the link to "b"
  // is reduced to 'x'.
  EXPECT_EQ(ExportRecords(), "RECORD_NEW " + a + "'one ' " + b +
                                 "'two y' START_LINK_TEXT 'x' END_LINK START_LINK_TEXT 'c' END_LINK ' ' " +
                                 a + "'one x' START_LINK_TEXT 'd' END_LINK");
}

TEST_F(ReaderTest, SendsNothingAfterErrorAndDeletesTemporaryFiles) {
  AddPictures();
  ImportCodes(
      "TITLE('t') ADD_LEVEL('H') DEFINE_GROUP('g') HEADER 'h' END_HEADER RECORD_NEW('H') NOTE 'n' END_NOTE "
      "RECORD_NEW 'b'");
  std::filesystem::create_directory("temp");
  // Temporary files go to a folder of their own, so any that are left behind can be detected after
  // each run.
  setenv("TEMP", (folder_ + "/temp").c_str(), 1);
  // Each round fails at code number `last`, one later than the round before. If round 3 fails as
  // planned, `sent` is 3 and is raised to 4, so round 4 begins. If an export has only 20 codes,
  // round 21 ends without an error with `sent` at 20, and the loop stops.
  for (int last = 1, sent = last; sent >= last; ++last) {
    sent = 0;
    getResult_ = [&](const flt::Code&) { return ++sent == last ? TFERR_FILE : 0; };
    const std::string codes = ExportCodes();
    EXPECT_EQ(codes.ends_with(" => -903"), sent == last) << codes;
    // A larger count would mean that the reader sent another code after the error.
    EXPECT_LE(sent, last);
    EXPECT_TRUE(std::filesystem::is_empty("temp"));
    if (sent == last) ++sent;
  }
  unsetenv("TEMP");
  EXPECT_EQ(TakeLogMessages(), "");
  getResult_ = nullptr;
  // The number of a progress report is its percentage. The reports during the definitions have 0
  // and pass, and the first positive one stops the export. It follows RECORD_NEW, so that code is
  // still printed.
  frameworkCodes_.getResult = [](const flt::Code& code) { return code.number > 0 ? TFERR_CANCELLED : 0; };
  EXPECT_EQ(ExportRecords(), "RECORD_NEW('H') => -906");
}

// Damages each page of an infobase in turn. If a definition can't be read, the records must still be sent,
// but the output must not replace an older one.
TEST_F(ReaderTest, OutputWithoutDamagedDefinitionsIsIncomplete) {
  constexpr size_t kPageSize = 4096;
  ImportCodes(
      "TITLE('t') ADD_LEVEL('H') DEFINE_CHAR_STYLE('S', {}) RECORD_NEW('H') 'heading' RECORD_NEW 'end'");
  Save();
  const std::string intact = Get(path_);
  int count = 0;
  // Begins at 1, so the first page stays intact.
  for (size_t page = 1; page < intact.size() / kPageSize; ++page) {
    std::string damaged = intact;
    damaged[page * kPageSize + 1000] ^= 1;
    WriteTestFile("damaged.tav", damaged);
    // Set again for each page, because the reader changes it when definitions are missing.
    session_.outcome = FLTOUTCOME_REPLACES_OLD;
    const std::string codes = ReadFile<InfobaseReader>("damaged.tav", "{Options:}");
    const auto contains = [&](const char* code) { return codes.find(code) != codes.npos; };
    // Only pages whose damage loses a definition but leaves the last record readable are of
    // interest.
    if (!contains("'end'") ||
        (contains("TITLE('t')") && contains("ADD_LEVEL('H')") && contains("CHAR_STYLE('S'")))
      continue;
    EXPECT_TRUE(contains("'heading'")) << codes;
    EXPECT_EQ(session_.outcome, FLTOUTCOME_KEPT_SEPARATELY) << codes;
    ++count;
  }
  // Without this check, the test would also pass if the loop skipped every page.
  EXPECT_GT(count, 1);
}

TEST_F(ReaderTest, KeepsAllContentIfOutputIsSplitWithinRecord) {
  AddPictures();
  ImportCodes("RECORD_NEW BRIXA_OBJECT('a') 'first'");
  Save();
  session_.resendsDefinitions = true;
  InfobaseReader reader(Start("{Options:RecID=0}"));
  int records = 0;
  // Splits the output while RECORD_NEW of the second record is being sent, so the requests reach
  // the reader from within its own call to the writer. Closing must not send the record a second
  // time, and opening must not discard it.
  getResult_ = [&](const flt::Code& code) {
    if (code.code != TF_RECORD_NEW || ++records != 2) return 0;
    for (const FLTREQUEST request :
         {FLTREQUEST_OUTPUT_CLOSING, FLTREQUEST_OUTPUT_OPENED, FLTREQUEST_RESEND_DEFINITIONS})
      EXPECT_EQ(reader.Request(request, nullptr, 0), 0);
    return 0;
  };
  EXPECT_EQ(reader.Parse(path_), 0);
  const std::string codes = printer_.TakeText();
  // Once at the beginning and once when the definitions were sent again.
  EXPECT_EQ(Count(codes, "DEFINE_LEVEL_STYLE"), 2);
  // The content of the interrupted record follows in full after the split.
  EXPECT_THAT(codes, EndsWith("BRIXA_OBJECT('a', {}) BRIXA_OBJECT('a', {})"));
  // The pictures "a" and "b" refer to each other, so both are exported. Nothing refers to "c".
  EXPECT_THAT(files_, ElementsAre("HyperGraphic b", "HyperGraphic a", "HyperGraphic b", "HyperGraphic a"));
}

TEST_F(ReaderTest, LetsWriterChooseFileAndFormatOfObject) {
  AddPictures();
  // The lambda refers to this variable, so the assignment below changes the writer's choice for
  // the second export.
  const char* format = "WMF";
  getResult_ = [&](const flt::Code& code) -> int32_t {
    if (code.code != TF_OK_BRIXA_OBJECT) return 0;
    // This writer takes "a" and "b" without their data, so no files are created for them, but the
    // record still refers to "a".
    if (code.Name() != "c") return TFERR_TAKEN_WITHOUT_DATA;
    // The code's number is a pointer to the block, so the writer answers by changing the block in
    // place.
    FLTOBJECTDEF& block = *code.NumberAs<FLTOBJECTDEF>();
    block.file = "chosen", block.format = format, block.flags |= FLTOBJECT_WANTS_SIZE;
    return 0;
  };
  const std::string codes = ExportCodes();
  EXPECT_THAT(codes, HasSubstr("DEFINE_BRIXA_OBJECT('c', {flags=0x30000 file='chosen' originalFile='c.gif' "
                               "handler='Picture' format='WMF' width=30 height=40})"));
  EXPECT_THAT(codes, EndsWith("RECORD_NEW BRIXA_OBJECT('a', {}) BRIXA_OBJECT('a', {})"));
  EXPECT_THAT(files_, ElementsAre("PictureWMF"));
  EXPECT_EQ(Get("chosen"), "PictureWMF");
  // The handler in this test doesn't have a function for this format.
  format = kFormatForDocuments;
  ExportCodes();
  EXPECT_EQ(Get("chosen"), "PictureWMF");
}

TEST_F(ReaderTest, OmitsDamagedPictureButStopsIfDiskIsFull) {
  tagTAVID id;
  ASSERT_EQ(CreateEmptyObject(infobase_, kHandlerObjectsClass, "p", &id), TAV_OK);
  // These bytes aren't a picture that the handler can read.
  ReplaceObject(infobase_, id, "damaged");
  Properties(infobase_, id).WriteText(kHandlerProperty, "Picture");
  ImportCodes("RECORD_NEW BRIXA_OBJECT('p') 'a'");
  // Captured by reference, so the second export uses the path assigned below.
  const char* path = "picture";
  getResult_ = [&](const flt::Code& code) {
    if (code.code == TF_OK_BRIXA_OBJECT) code.NumberAs<FLTOBJECTDEF>()->file = path;
    return 0;
  };
  EXPECT_THAT(ExportCodes(), Not(HasSubstr("DEFINE_BRIXA_OBJECT")));
  EXPECT_EQ(TakeLogMessages(), "Picture Object Handler error: 100% damaged");
  // No partly written file may remain under the temporary name either.
  EXPECT_FALSE(std::filesystem::exists("picture~"));
  // `/dev/full` is a device and not a folder, so no file can be created below it. In contrast to a
  // damaged picture, this ends the export.
  path = "/dev/full/none";
  EXPECT_THAT(ExportCodes(), EndsWith(" => -903"));
}

TEST_F(ReaderTest, TreatsOnlyBitmapsWithLeadingZerosAsLinked) {
  WriteTestFile("linked", "bytes");
  for (const char* handler : {"Bitmap", "Picture", "Nobody"}) {
    tagTAVID id;
    ASSERT_EQ(CreateEmptyObject(infobase_, kHandlerObjectsClass, handler, &id), TAV_OK);
    // This file was on another computer. It is now next to the infobase.
    ReplaceObject(infobase_, id, std::string("\0\0C:\\linked", 11));
    Properties(infobase_, id).WriteText(kHandlerProperty, handler);
  }
  EXPECT_THAT(
      ExportCodes(),
      HasSubstr(
          "DEFINE_BRIXA_OBJECT('Bitmap', {flags=1 file='linked' originalFile='linked' handler='Bitmap'})"));
  // All three objects have the same data. "Bitmap" yields the content of the linked file,
  // "Picture" yields the data itself, and "Nobody" yields no file because it has no handler.
  EXPECT_THAT(files_, ElementsAre("bytes", std::string("\0\0C:\\linked", 11)));
  EXPECT_EQ(TakeLogMessages(), "Nobody Object Handler not found; 'Nobody' not exported");
}

TEST_F(ReaderTest, OmitsDamagedLinkButKeepsItsText) {
  // The record only points to the data and content, so these must outlive it. The literals below
  // do.
  const auto link = [](const char* type, std::string_view data, std::string_view content = {}) {
    tagTAVLINKA record{sizeof record,
                       "",
                       static_cast<uint32_t>(data.size()),
                       data.data(),
                       static_cast<uint32_t>(content.size()),
                       content.data()};
    strcpy(record.typeName, type);
    return record;
  };
  // One byte is too short for the data of a jump, and the popup's content isn't a valid token
  // stream.
  const tagTAVLINKA cut = link("Inter Infobase Jump", "\1"), popup = link("Popup", "", "\x13");
  EXPECT_EQ(Feed({{TXR_LINK, &cut}, {TXR_TEXT, "a", 1}, {TXR_LINK}}), "RECORD_NEW 'a'");
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kDamagedLink, {"Inter Infobase Jump"}));
  // The refused code is still printed because the printer sees it first, but no END_LINK may
  // follow it. The text is kept.
  Reject({TF_START_LINK_TEXT}, TFERR_REFUSED);
  EXPECT_EQ(Feed({{TXR_LINK, &popup}, {TXR_TEXT, "a", 1}, {TXR_LINK}}), "RECORD_NEW START_LINK_TEXT 'a'");
}

TEST_F(ReaderTest, LimitsPopupDepthTo32) {
  std::string content = "deepest";
  // The popup points into `content`, so it is valid only until `content` changes.
  const auto wrap = [&] {
    tagTAVLINKA popup = common::MakeLink(common::LinkType::kPopup, {});
    popup.content = content.data(), popup.contentLength = static_cast<uint32_t>(content.size());
    return popup;
  };
  // Builds the popups from the inside out. Each round writes a popup as bytes, which become the
  // content of the next one. With the last `wrap` below, this makes 41 levels, 9 more than the
  // reader may send.
  for (int depth = 0; depth < 40; ++depth) {
    PendingResult pendingResult;
    const FilterErrorLogger host(&session_);
    MemorySink sink(host, pendingResult);
    const tagTAVLINKA popup = wrap();
    sink.WriteToken(TXR_LINK, ToInteger(&popup));
    content = sink.TakeBytes();
  }
  const tagTAVLINKA popup = wrap();
  const std::string codes = Feed({{TXR_LINK, &popup}});
  EXPECT_EQ(Count(codes, "POPUP_LINK"), 32);
  EXPECT_EQ(Count(codes, "START_LINK_TEXT"), 32);
}

TEST_F(ReaderTest, KeepsNoteAfterVisibleText) {
  ImportCodes(
      "RECORD_NEW BEGIN_TABLE BEGIN_ROW BEGIN_CELL 'a' NOTE 'n' END_NOTE BEGIN_CELL 'b' END_TABLE "
      "RECORD_NEW 'c' NOTE 'm' END_NOTE CHARFORMAT({hidden=1}) 'd'");
  // Nothing visible follows either note in its cell or paragraph. They are kept because visible
  // text precedes them.
  EXPECT_THAT(ExportCodes("RejectDef=1;NoHiddenText=1"),
              testing::AllOf(HasSubstr("'a' NOTE("), HasSubstr("'c' NOTE(")));
}

TEST_F(ReaderTest, OmitsHiddenTextIfWriterCannotHideIt) {
  ImportCodes(
      "DEFINE_FIELD('Old', {char={hidden=1}}) DEFINE_PEN('Mark', {char={hidden=0}}) RECORD_NEW 'a' "
      "FIELD('Old') 'b' TAB PEN('Mark') 'c' END_PEN('Mark') END_PARA NOTE 'd' END_NOTE 'e' END_FIELD('Old') "
      "CHARFORMAT({hidden=1}) 'f' CHARFORMAT({}) 'g'");
  // The field hides 'b', the tab, the paragraph end and 'e', but the pen makes 'c' visible again
  // within it. The codes for formats stay. The note 'd' was among the hidden text, so it waits for
  // the next visible text and appears before 'g'.
  EXPECT_EQ(ExportCodes("RejectDef=1;NoHiddenText=1"),
            "RECORD_NEW 'a' FIELD('Old') PEN('Mark') 'c' END_PEN('Mark') END_FIELD('Old') "
            "CHARFORMAT({hidden=1}) CHARFORMAT({}) " +
                kNote + "'d' END_NOTE 'g'");
}

TEST_F(ReaderTest, KeepsNotesAndLinksWithVisibleText) {
  const std::string hidden = "CHARFORMAT({hidden=1}) 'x' CHARFORMAT({}) ", note = kNote + "'n' END_NOTE ",
                    popup =
                        "POPUP_LINK({style='Popup' title='Popup' width=2880 height=2880 field='Popup'}) 'p' "
                        "START_LINK_TEXT ",
                    row = "BEGIN_ROW BEGIN_CELL ";
  // Each pair has the codes of a record and what must remain of it. A note or popup survives
  // hidden text if visible text follows in the same paragraph, cell or link. If there is only
  // hidden text, it is dropped, and a popup loses its END_LINK too. A note in a paragraph without
  // any text stays.
  const std::pair<std::string, std::string> kCases[] = {
      {note + hidden + "'a'", note + "'a'"},
      {note + popup + "'a' END_LINK", note + popup + "'a' END_LINK"},
      {note + hidden + popup + "'a' END_LINK", note + popup + "'a' END_LINK"},
      {popup + hidden + "'a' END_LINK", popup + "'a' END_LINK"},
      {"CHARFORMAT({hidden=1}) " + popup + "'x' CHARFORMAT({}) 'a' END_LINK", popup + "'a' END_LINK"},
      {popup + hidden + "END_LINK 'a'", "'a'"},
      {note + hidden + "END_PARA 'a'", "END_PARA 'a'"},
      {"'a' END_PARA " + note + hidden, "'a' END_PARA"},
      {note + "END_PARA 'a'", note + "END_PARA 'a'"},
      {"BEGIN_TABLE " + row + note + hidden + "BEGIN_CELL 'a' END_TABLE",
       "BEGIN_TABLE(-, 0x7001) " + row + "COLBRK BEGIN_CELL 'a' END_TABLE"}};
  // The format codes remain in the output, but would only clutter the comparison.
  printer_.hiddenCodes.insert(TF_CHARFORMAT);
  for (const auto& [codes, shown] : kCases) {
    // Otherwise, the records of earlier cases would also be exported.
    CreateEmptyInfobase();
    ImportCodes("RECORD_NEW " + codes);
    EXPECT_EQ(ExportCodes("RejectDef=1;NoHiddenText=1"), "RECORD_NEW " + shown) << codes;
  }
}

TEST_F(ReaderTest, SendsInformationThatWriterRequests) {
  printer_.hiddenCodes.erase(TF_REV_DATE);
  // The length includes the final zero. Each line break becomes END_LINE and the tab becomes TAB,
  // while the control character 1 and the zero are left out.
  Properties(infobase_).Write("ATH", std::string("A\r\n\r\nB\t\1\xE4\0", 10));
  Properties(infobase_).Write(kHitListProperty, std::string(30, '\x1C'));
  EXPECT_THAT(
      ExportCodes("InfoInfo=2;NormLevelNULL=1"),
      testing::AllOf(HasSubstr("DEFINE_LEVEL_STYLE(-, "), Not(HasSubstr("REV_DATE")),
                     EndsWith("AUTHOR 'A' END_LINE END_LINE 'B' TAB '\\xE4' END_RESOURCE(-, AUTHOR)")));
  // By default, both the revision date and the author may be sent. The value 2 leaves out the
  // date, and 0 the author.
  EXPECT_THAT(ExportCodes(), HasSubstr("REV_DATE"));
  EXPECT_THAT(ExportCodes("InfoInfo=0"), Not(HasSubstr("AUTHOR")));
}

TEST_F(ReaderTest, OpensWithPasswordFromOptionsOrBuild) {
  auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
  options.encryption = 2;
  strcpy(options.passPhrase, "secret");
  ASSERT_EQ(Tav_CreateInfobaseA(tool_.manager, "locked.tav", &options, &infobase_), TAV_OK);
  ImportCodes("RECORD_NEW 'Zebra apple'");
  Save();
  _FLTBUILDINFO build{.passPhrase = "secret"};
  tool_.buildInfo = &build;
  // The build already has the right pass phrase, but this read doesn't use it. The reader below
  // does, after `listKind` has been set.
  EXPECT_EQ(ReadFile<TermsReader>("locked.tav"), " => -902");
  EXPECT_EQ(TakeLog().size(), 1);
  EXPECT_EQ(ReadFile<TermsReader>("locked.tav", "{Options:PassPhrase=secret}"),
            "RECORD_NEW 'apple' END_LINE 'zebra' END_LINE");
  tool_.listKind = STEPIO_INFOBASE;
  EXPECT_THAT(ReadFile<InfobaseReader>("locked.tav"), EndsWith("'Zebra apple'"));
}

TEST_F(ReaderTest, RecognizesInfobaseWithAndWithoutManagerSession) {
  Save();
  tagTOOLSESSION bare;
  // The second session has only default values, so recognition can't depend on an open manager.
  for (tagTOOLSESSION* tool : {&tool_, &bare}) {
    EXPECT_EQ(IsInfobase({tool, nullptr, path_}), ISMYFILE_YES);
    EXPECT_EQ(IsInfobase({tool, nullptr, WriteTestFile("other.tav", std::string(5000, 'x'))}), ISMYFILE_NO);
  }
}

}  // namespace
}  // namespace framework::infobase
