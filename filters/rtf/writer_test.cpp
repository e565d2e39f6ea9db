#include "filters/rtf/writing/export_filter.h"

#include <gmock/gmock.h>

#include <random>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/rtf/rtf.enu.h"
#include "filters/rtf/testing/hex.h"
#include "platform/metafile_header.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/ole/testing/samples.h"

namespace rtf {
namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using testing::StartsWith;

std::string Replaced(const std::string& text, std::string_view from, std::string_view to) {
  std::string result;
  size_t start = 0;
  for (size_t found; (found = text.find(from, start)) != text.npos; start = found + from.size())
    result.append(text, start, found - start).append(to);
  return result.append(text, start);
}

// Puts the document on a single line and abbreviates it: "P" is the start of a normal paragraph, "C" the
// start of a paragraph in a cell, "-" a covered cell, and "N" the mark of a note. The default gap in tables
// is removed.
std::string Short(std::string document) {
  document = Replaced(Replaced(document, " \r\n{\\super", "{\\super"), "\r\n", "");
  document = Replaced(document, "\\trgaph108", "");
  document = Replaced(document, "\\pard\\plain\\intbl\\cell", "-");
  document = Replaced(Replaced(document, "\\pard\\plain\\s0", "P"), "\\pard\\plain\\intbl\\s0", "C");
  return Replaced(document, "{\\super\\chftn}", "N");
}

std::string GetBody(const std::string& document) {
  const std::string text = Short(document), start = "\\sectd ";
  const size_t begin = text.find(start) + start.size();
  return text.substr(begin, text.size() - begin - 1);
}

class WriterTest : public flt::FilterFixture {
 protected:
  struct Case {
    std::string codes, body;
  };
  void Expect(std::initializer_list<Case> cases, const std::string& before = "", const char* options = "") {
    for (const auto& [codes, body] : cases)
      EXPECT_EQ(GetBody(Write<ToRTF>(before + codes, options)), body) << codes;
  }

  // Sends an object and places it twice, in the same way as the filter that reads infobases.
  std::string Place(bool isEmbedded, const std::string& bytes, FLTOBJECTDEF block, int32_t width = 0) {
    ToRTF writer(Start());
    EXPECT_EQ(writer.Open("output"), 0);
    const auto send = [&](TFCODE picture, const void* data) {
      return writer.WriteCode({TFCODE(picture + isEmbedded), "It", reinterpret_cast<uintptr_t>(data)});
    };
    EXPECT_EQ(send(TF_OK_BRIXA_OBJECT, &block), 0);
    format_ = flt::ToStringView(block.format);
    EXPECT_TRUE(block.flags & FLTOBJECT_WANTS_SIZE);
    const std::filesystem::path file = WriteTestFile(block.file, bytes);
    EXPECT_EQ(send(TF_DEFINE_BRIXA_OBJECT, &block), 0);
    const tagTAVXPICTURE placement{.width = width};
    const int32_t answer = send(TF_BRIXA_OBJECT, &placement);
    EXPECT_EQ(send(TF_BRIXA_OBJECT, &placement), answer);
    EXPECT_EQ(writer.Close(), 0);
    EXPECT_FALSE(exists(file.parent_path()));

    const std::string body = GetBody(Get("output"));
    if (answer) return body + std::to_string(answer);
    const std::string once = body.substr(2, body.size() / 2 - 1);
    EXPECT_EQ(body, "P " + once + once);
    return once;
  }

  std::string format_;  // the picture format that the writer requested
};

TEST_F(WriterTest, WritesCompleteDocumentWithPaperOfCountry) {
  for (const auto& [locale, paper] :
       {std::pair("de_DE.UTF-8", R"(\paperw11906\paperh16838\margl1633\margr1633)"),
        {"en_US.UTF-8", R"(\paperw12240\paperh15840\margl1800\margr1800)"}}) {
    setenv("LC_ALL", locale, 1);
    EXPECT_EQ(Short(Write<ToRTF>("")),
              R"({\rtf1\ansi\ansicpg1252\deff0 {\fonttbl}{\colortbl;}{\stylesheet {\s0 Normal;}}{\info})"s +
                  paper + R"(\margt1440\margb1440\widowctrl\enddoc\aenddoc\fet1\aftnnar\sectd })");
  }
  unsetenv("LC_ALL");
}

TEST_F(WriterTest, TextAndFormats) {
  Expect({
      {"RECORD_NEW 'a' RECORD_NEW RECORD_NEW ' b' END_PARA 'c'", R"(P a\par P\par P  b\par P c)"},
      {"'a' RECORD_NEW 'b'", R"(P a\par P b)"},
      {R"('{\x5C}\xE9' HARD_SPACE ' ' TABS(-, 2) '1' END_LINE PAGE_BREAK)",
       R"(P\{\\\}\'e9\~ \tab\tab 1\line\page)"},
      {"CHARFORMAT({bold=1}) 'a' END_PARA 'b' CHARFORMAT({}) 'c'", R"(P{\b a}\par P{\b b}c)"},
      {"CHARFORMAT({italic=0 size=250 offset=-60}) 'a' CHARFORMAT({offset=0}) 'b'",
       R"(P{\i0\fs25\up6 a}{\nosupersub b})"},
      {"CHARFORMAT({color=0x1000000 backColor=0xFF}) 'a' CHARFORMAT({color=0xFF backColor=0x1FFFFFF}) 'b'",
       R"(P{\cf0\cb1\chcbpat1 a}{\cf1 b})"},
      {"PARAFORMAT({alignment=1 lineSpacing=0x8001 firstIndent=-20 keepWithNext=1}) 'a' END_PARA 'b'",
       R"(P\qc\sl360\slmult1\fi-20\keepn a\par P b)"},
      {"PARAFORMAT({lineHeight=0}) END_PARA PARAFORMAT({lineHeight=300 lineSpacing=2})'a'",
       R"(P\sl240\slmult1\par P\sl600\slmult0 a)"},
      {"PARAFORMAT({tabs=[{position=1440 kind=0x23} {position=32766} {position=32767 kind=2}]}) 'a'",
       R"(P\tqdec\tldot\tx1440\tx4320\tqr\tx8640 a)"},
      {"PARAFORMAT({leftBorder={space=1} topBorder={width=20 space=5} shade={pattern=1 color=0xFF}}) 'a'",
       R"(P\brdrt\brdrs\brdrw20\brsp5\brdrcf1\brdrbtw\brdrs\brdrw20\brsp5\brdrcf1\cbpat2 a)"},
      {"PARAFORMAT({spaceAfter=40 topBorder={space=50} bottomBorder={space=7}}) 'a'", R"(P\sb50\sa47 a)"},
      {"'a' PARAFORMAT({alignment=2 shade={pattern=2}})", R"(P\qr a)"},
      {"GENERATE(-, 1) '1' GENERATE(-, 9) GENERATE(-, 5) GENERATE(-, 2)",
       R"(P\chpgn 1{\field\fldedit{\fldinst FILENAME \\p}{\fldrslt}})"
       R"({\field\fldedit{\fldinst DATE}{\fldrslt\chdate}})"},
      {"JUMPDEST('}x') 'a'", R"(P{\*\bkmkstart\}x}{\*\bkmkend\}x}a)"},
      {R"('a' UNHANDLED_DATA('Brixa::UnhandledRTFCode', '{\x5C*\x5Cx}') UNHANDLED_DATA('Other', 'y'))",
       R"(P a{\*\x})"},
  });
  EXPECT_EQ(frameworkCodes_.TakeText(), "UNHANDLED_DATA('Other', 'y')");
}

TEST_F(WriterTest, Links) {
  const auto field = [](const std::string& instruction, const std::string& result) {
    return R"({\field{\*\fldinst{)" + instruction + R"(}}{\fldrslt)" + result + "}}";
  };
  const std::string jump = R"(HYPERLINK \\l "x y")", web = R"(HYPERLINK "http://a\\\\\\"")";
  Expect({{"JUMP_LINK({destination='x y'}) 'a' END_LINK 'b'", "P" + field(jump, " a") + "b"},
          {R"(WWW_URL_LINK('http://a\x5C"', 'L') 'a' CHARFORMAT({bold=1}) 'b')",
           "P" + field(R"(\cs1 )" + web, R"({\cs1\ul a}{\cs1\b\ul b})")},
          {"JUMP_LINK({destination='x y'}) 'a' END_PARA BEGIN_TABLE 'b' END_TABLE END_LINK 'c'",
           "P" + field(jump, " a") + R"(\par \trowd\cellx8640 C)" + field(jump, " b") + R"(\cell \row P c)"},
          {"WWW_URL_LINK('b') NOTE JUMP_LINK({destination='x y'}) 'a' END_NOTE 'c' END_LINK END_LINK",
           "P" + field(R"(HYPERLINK "b")", R"(N{\*\footnote\ftnaltPN)" + field(jump, " a") + "}c")},
          {"JUMP_LINK({destination='x' locator='other'}) 'a' QUERY_LINK({query='x'}) 'b' END_LINK", "P ab"}},
         "DEFINE_LINK_STYLE('L', {char={underline=1}}) ");
}

TEST_F(WriterTest, WritesOnlyOneMarkPerNote) {
  const std::string note = R"(N{\*\footnote\ftnaltPNa})", popup = " POPUP_LINK 'a' START_LINK_TEXT ";
  Expect({{"'word'" + popup + "CHARFORMAT({offset=-60}) '1' CHARFORMAT({}) END_LINK ' on'",
           "P word" + note + " on"},
          {"'word'" + popup + "'*' END_LINK" + popup + "'2' END_LINK", "P word" + note + note},
          {"'word. '" + popup + "CHAR_STYLE('Mark') 'b' END_CHAR_STYLE('Mark') END_LINK", "P word. " + note},
          {"'see chapter '" + popup + "'3' END_LINK", "P see chapter " + note + "3"},
          {"'word'" + popup + "CHARFORMAT({bold=1}) '1' CHARFORMAT({}) 'st' END_LINK",
           "P word" + note + R"({\b 1}st)"},
          {"'word'" + popup + "'1' END_PARA 'b' END_LINK", "P word" + note + R"(1\par P b)"}},
         "DEFINE_CHAR_STYLE('Mark', {char={offset=-60}}) ");
}

TEST_F(WriterTest, LeavesOutMarkAtStartOfNote) {
  const std::string before = "'word' POPUP_LINK ", link = " START_LINK_TEXT '1' ";
  const std::string note = R"(P wordN{\*\footnote\ftnaltPN)";
  Expect({{before + "'1 Kings'" + link + "END_LINK", note + "1 Kings}"},
          {before + "CHARFORMAT({bold=1}) '1' CHARFORMAT({}) TAB 'See'" + link + "END_LINK",
           note + R"(\tab See})"},
          {before + "'1984 was'" + link + "END_LINK", note + "1984 was}"},
          {before + "'1' TAB 'See'" + link + "'st' END_LINK", note + R"(1\tab See}1st)"},
          {before + "BEGIN_TABLE '1' END_TABLE 'See pages 7 and 8'" + link + "END_LINK 'end'",
           note + R"(\par \trowd\cellx8640 C 1\cell \row P See pages 7 and 8}end)"}});
}

TEST_F(WriterTest, ParagraphStyleNamedHeadingIsNoHeading) {
  EXPECT_THAT(Write<ToRTF>("DEFINE_PARA_STYLE('Heading 1', {char={bold=1} para={}}) 'a'"),
              HasSubstr(R"(\outlinelevel9\b Heading 1;)"));
}

TEST_F(WriterTest, Styles) {
  const std::string styles =
      "DEFINE_LEVEL_STYLE('H', {char={size=320} para={spaceAfter=60}}) "
      "DEFINE_PARA_STYLE('H', {char={bold=1} para={alignment=1}}) DEFINE_CHAR_STYLE('H', {char={italic=1}}) "
      "DEFINE_FIELD('a;}', {char={}}) DEFINE_PEN('Y', {char={backColor=0xFFFF}}) DEFINE_PEN('Y', {char={}}) ";
  EXPECT_THAT(
      Short(Write<ToRTF>(styles + "CHARFORMAT({font='S;' charSet=3}) 'a' "
                                  "DEFINE_LEVEL_STYLE(-, {char={font='Arial' family=2 charSet=1}})")),
      HasSubstr(
          R"(\deff1 {\fonttbl{\f0\fnil\fcharset2 S\'3b;}{\f1\fswiss\fcharset0 Arial;}})"
          R"({\colortbl;\red255\green255\blue0;}{\stylesheet {\s0\f1 Normal;}{\s1\sa60\outlinelevel0\fs32 H;})"
          R"({\s2\qc\b H:Para;}{\*\cs3\additive\i H:Char;}{\*\cs4\additive a\'3b\};}{\*\cs5\additive\cb1 Y;}})"));
  EXPECT_THAT(Write<ToRTF>("DEFINE_LEVEL_STYLE('Note', {char={}}) DEFINE_PARA_STYLE('note', {char={}})"),
              HasSubstr(" note:Para;"));
  EXPECT_THAT(Write<ToRTF>("CHARFORMAT({font='Webdings'}) 'a'"), HasSubstr("\\deff1"));
  EXPECT_THAT(Write<ToRTF>("CHARFORMAT({font='Symbol' charSet=3 bold=1}) 'a=\\xB7' CHARFORMAT({}) 'b'"),
              HasSubstr("{\\b\\f0\\u945?=\\u8226?}b"));
  // A folder, which isn't used in lists, remains in its font.
  EXPECT_THAT(Write<ToRTF>("CHARFORMAT({font='Wingdings' charSet=3}) '\\xFC0\\xA7K' CHARFORMAT({}) 'b'"),
              HasSubstr("{\\f0\\u10003?{\\f1 0}\\u9642?\\u-10179?\\u-8688?}b"));
  Expect(
      {{"RECORD_NEW LEVEL_STYLE('H') 'a' END_PARA 'b' RECORD_NEW 'c' RECORD_NEW('H') 'd'",
        R"(\pard\plain\s1\outlinelevel0\sa60\fs32 a\par \pard\plain\s1\outlinelevel9\sa60\fs32 b\par P c\par )"
        R"(\pard\plain\s1\outlinelevel0\sa60\fs32 d)"},
       {"PARA_STYLE('H') CHAR_STYLE('H') CHAR_STYLE('None') 'a' END_CHAR_STYLE('H') 'b' END_PARA 'c'",
        R"(\pard\plain\s2\qc\b{\cs3\b\i a}b\par P c)"},
       {"FIELD('a;}') PEN('Y') 'a' END_PEN('Y') 'b'", R"(P{\cs5\cb1\chcbpat1 a}b)"},
       {"PEN('Y') 'a' RECORD_NEW 'b'", R"(P{\cs5\cb1\chcbpat1 a}\par P b)"},
       {"PARA_STYLE('H') POPUP_LINK 'a' START_LINK_TEXT 'b' END_LINK",
        R"(\pard\plain\s2\qc\bN{\*\footnote\ftnaltPNa}b)"}},
      styles);
  Expect({{"BEGIN_TABLE PARA_STYLE('H') CHAR_STYLE('H') 'a' COLBRK 'b' END_TABLE PARA_STYLE('H') 'c'",
           R"(\trowd\cellx4320\cellx8640 \pard\plain\intbl\qc\b\i0\ul0\strike0\v0\outl0\shad0\fs20\cf1)"
           R"({\b\i\ul0\strike0\v0\outl0\shad0\fs20\cf1 a}\cell )"
           R"(C\b0\i0\ul0\strike0\v0\outl0\shad0\fs20\cf1 b\cell \row \pard\plain\s2\qc\b c)"}},
         styles, "{Options:TransCellStyles=1}");
}

TEST_F(WriterTest, Tables) {
  EXPECT_THAT(Write<ToRTF>("BEGIN_TABLE 'a'"), testing::HasSubstr("\\trowd\\trgaph108\\cellx"));
  const char* const square =
      R"(\trowd\cellx4320\cellx8640 C a\cell C b\cell \row \trowd\cellx4320\cellx8640 C c\cell C\cell \row P)";
  Expect({
      {"BEGIN_TABLE 'a' COLBRK 'b' ROWBRK 'c' COLBRK END_TABLE", square},
      {"BEGIN_TABLE BEGIN_ROW BEGIN_CELL 'a' BEGIN_CELL 'b' BEGIN_ROW BEGIN_CELL 'c' BEGIN_CELL", square},
      {"BEGIN_TABLE({columns=[5000 5000]}) BEGIN_ROW BEGIN_CELL 'a' COLBRK BEGIN_CELL CELLFORMAT({}) 'b' "
       "ROWBRK "
       "BEGIN_ROW BEGIN_CELL 'c' COLBRK BEGIN_CELL ROWBRK END_TABLE",
       square},
      {"'x' BEGIN_TABLE 'a' COLBRK 'b' END_TABLE({columns=[2000 -5000] alignment=2}) BEGIN_TABLE 'c'",
       R"(P x\par \trowd\trqc\cellx2000\cellx5320 C a\cell C b\cell \row P\par \trowd\cellx8640 C c\cell \row P)"},
      {"BEGIN_TABLE BEGIN_CELL({height=300 flag1=1 shade={pattern=1}}, 1) 'a' ROWBRK 'b'",
       R"(\trowd\trrh300\trhdr\trkeep\clcbpat1\cellx8640 C a\cell \row \trowd\cellx8640 C b\cell \row P)"},
      {"BEGIN_TABLE BEGIN_CELL(-, 0x1090000) 'a' COLBRK 'b' ROWBRK 'c'",
       R"(\trowd\clmgf\clvmgf\cellx2880\clmrg\clvmgf\cellx5760\cellx8640 C a\cell - C b\cell \row )"
       R"(\trowd\clmgf\clvmrg\cellx2880\clmrg\clvmrg\cellx5760\cellx8640-- C c\cell \row P)"},
      {"BEGIN_TABLE 'a' COLBRK 'b' COLBRK BEGIN_CELL(-, 0x10000) 'c' ROWBRK 'd'",
       R"(\trowd\cellx2880\cellx5760\clvmgf\cellx8640 C a\cell C b\cell C c\cell \row )"
       R"(\trowd\cellx2880\cellx5760\clvmrg\cellx8640 C d\cell --\row P)"},
      {"BEGIN_TABLE BEGIN_CELL(-, 0x20000) 'a' BEGIN_CELL(-, 0x10000) 'b' BEGIN_ROW BEGIN_ROW BEGIN_CELL 'c'",
       R"(\trowd\clvmgf\cellx4320\cellx8640 C a\cell C b\cell \row )"
       R"(\trowd\clvmrg\cellx4320\cellx8640- C c\cell \row P)"},
      {"BEGIN_TABLE 'a' BEGIN_TABLE BEGIN_CELL 'b' BEGIN_CELL 'c' END_TABLE 'd'",
       R"(\trowd\cellx8640 C a\par C b\tab c\par C d\cell \row P)"},
  });
  EXPECT_EQ(
      Replaced(
          Replaced(GetBody(Write<ToRTF>("BEGIN_TABLE({topBorder={width=1} bottomBorder={width=2} "
                                        "rowBorder={width=3}}) ROWBRK BEGIN_CELL({topBorder={width=4}})")),
                   "\\brdrs\\brdrw", ""),
          "\\brsp0\\brdrcf1", ""),
      R"(\trowd\trbrdrt1\trbrdrb2\trbrdrh3\clbrdrt1\clbrdrb3\cellx8640 C\cell \row )"
      R"(\trowd\trbrdrt1\trbrdrb2\trbrdrh3\clbrdrt4\clbrdrb2\cellx8640 C\cell \row P)");
}

TEST_F(WriterTest, NotesHeadersAndInformation) {
  Expect({
      {"CHARFORMAT({bold=1}) 'a' NOTE 'b' END_PARA 'c' END_NOTE 'd'",
       R"(P {\b aN{\*\footnote\ftnaltPNb\par P c}d})"},
      {"NOTE 'a' NOTE CHARFORMAT({bold=1}) 'b' END_NOTE 'c' END_NOTE 'd'",
       R"(PN{\*\footnote\ftnaltPNaN {\b b }c}d)"},
      {"BEGIN_TABLE NOTE COLBRK BEGIN_TABLE 'a' END_NOTE 'b'",
       R"(\trowd\cellx8640 CN{\*\footnote\ftnaltPN\par \trowd\cellx8640 C a\cell \row P}b\cell \row P)"},
      {"END_NOTE END_HEADER END_RESOURCE END_TABLE START_LINK_TEXT 'a'", "P a"},
      {"'a' FOOTER PARAFORMAT({alignment=1}) GENERATE(-, 1) END_FOOTER 'b'", R"({\footerP\qc\chpgn}P ab)"},
  });
  EXPECT_THAT(
      Short(Write<ToRTF>("TITLE('{T') AUTHOR CHARFORMAT({bold=1}) 'A' NOTE END_RESOURCE 'x' REMARK 'R'")),
      HasSubstr(R"({\info{\title\{T}{\author A}{\doccomm R}}\paperw)"));
}

TEST_F(WriterTest, WritesWordsOfFootnoteOnSameLine) {
  for (size_t length = 0; length < 254; ++length)
    EXPECT_THAT(Write<ToRTF>("'" + std::string(length, 'a') + "' NOTE 'b' END_NOTE"),
                HasSubstr("\\footnote\\ftnalt"));
}

TEST_F(WriterTest, Pictures) {
  const std::string metafile = ole::test::HalfBlackMetafile(),
                    png = "\x89PNG\r\n\x1A\n" + std::string(99999, 'p');
  const std::string placeable = platform::WritePlaceableHeader({0, 0, 1440, 720, 1440}) + metafile;
  const std::string start = R"({\pict\wmetafile8\picw2540\pich1270)";
  EXPECT_EQ(Place(false, metafile, {.width = 1440, .height = 720}, 2880),
            start + R"(\picwgoal2880\pichgoal1440 )" + ToHex(metafile) + "}");
  EXPECT_EQ(Place(false, placeable, {}), start + R"(\picwgoal1440\pichgoal720 )" + ToHex(metafile) + "}");
  EXPECT_EQ(format_, kFormatForDocuments);
  EXPECT_TRUE(Place(false, png, {}) == R"({\pict\pngblip )" + ToHex(png) + "}");
  EXPECT_EQ(Place(false, "\xFF\xD8\xFF", {}), R"({\pict\jpegblip ffd8ff})");
  WriteTestFile("own.jpg", "\xFF\xD8\xFF");
  EXPECT_EQ(
      GetBody(Write<ToRTF>("DEFINE_BRIXA_OBJECT('A', {file='own.jpg'}) BRIXA_OBJECT('A') BRIXA_OBJECT('B')")),
      R"(P {\pict\jpegblip ffd8ff})");
  EXPECT_EQ(TakeLog().size(), 0u);
  EXPECT_EQ(Place(false, "GIF89a", {}), "100");
  EXPECT_THAT(TakeLog(), testing::ElementsAre(HasSubstr(flt::GetMessageText(msg::kObjectLeftOut, {"It"}))));
}

TEST_F(WriterTest, PicturesAreAsLargeAsInPrint) {
  WriteTestFile("photo.jpg", "\xFF\xD8\xFF");
  const std::pair<const char*, const char*> kCases[] = {
      {"BRIXA_OBJECT('Photo')", "8640 4320"},
      {"BRIXA_OBJECT('Photo', {width=2000})", "2000 1000"},
      {"BRIXA_OBJECT('Photo', {width=5000 height=50000})", "1396 13958"},
      {"PARAFORMAT({leftIndent=640}) BRIXA_OBJECT('Photo')", "8000 4000"},
      {"BEGIN_TABLE({columns=[2216 1216 1000]}) 'a' COLBRK BRIXA_OBJECT('Photo')", "1000 500"},
      {"BEGIN_TABLE({columns=[2216 1216 1000]}) 'a' COLBRK BEGIN_CELL(-, 0x1000000) BRIXA_OBJECT('Photo')",
       "2000 1000"}};
  setenv("LC_ALL", "de_DE.UTF-8", 1);
  for (const auto& [codes, size] : kCases) {
    const std::string body = GetBody(
        Write<ToRTF>("DEFINE_BRIXA_OBJECT('Photo', {file='photo.jpg' width=40000 height=20000}) "s + codes));
    int width = 0, height = 0;
    std::sscanf(body.c_str() + body.find("\\picwgoal"), "\\picwgoal%d\\pichgoal%d", &width, &height);
    EXPECT_EQ(std::to_string(width) + ' ' + std::to_string(height), size) << codes;
  }
  unsetenv("LC_ALL");
}

TEST_F(WriterTest, EmbeddedObjects) {
  using namespace ole::test;
  const std::string stream = BeginEmbeddedObject("Paint", "native") + MetafilePicture();
  const std::string result = R"(}{\result{\pict\wmetafile8\picw5080\pich2540\picwgoal2880\pichgoal1440 )" +
                             ToHex(HalfBlackMetafile()) + "}}}";
  const std::string storage = *ole::WriteCompoundFile(*ole::Ole1ToStorage(*ole::ReadOle1Object(stream)));
  EXPECT_THAT(Place(true, storage, {.version = 0x200}),
              testing::AllOf(StartsWith(R"({\object\objemb{\*\objdata 0105000002000000)"),
                             HasSubstr(ToHex(PrependSize("native"))), testing::EndsWith(result)));
  const std::string link = BeginLinkedObject("Paint", "C:\\a") + NoPicture();
  EXPECT_EQ(Place(true, link, {.flags = FLTOBJECT_LINKED, .version = 0x100}),
            R"({\object\objlink{\*\objdata )" + ToHex(link) + R"(}{\result}})");
  EXPECT_EQ(Place(true, storage.substr(0, 600), {.version = 0x200}), "100");
}

TEST_F(WriterTest, KeepsTextAndBalancesBracesForRandomCodes) {
  constexpr const char* kCodes[] = {"RECORD_NEW",
                                    "END_PARA",
                                    "NOTE",
                                    "END_NOTE",
                                    "END_NOTE",
                                    "POPUP_LINK",
                                    "START_LINK_TEXT",
                                    "WWW_URL_LINK('{')",
                                    "END_LINK",
                                    "HEADER",
                                    "END_HEADER",
                                    "AUTHOR",
                                    "END_RESOURCE",
                                    "END_RESOURCE",
                                    "BEGIN_TABLE",
                                    "END_TABLE",
                                    "BEGIN_ROW",
                                    "ROWBRK",
                                    "COLBRK",
                                    "BEGIN_CELL",
                                    "BEGIN_CELL(-, 0x1020000)",
                                    "CELLFORMAT({}, 0x10000)",
                                    "CHARFORMAT({bold=1})",
                                    "CHARFORMAT({})",
                                    "PARAFORMAT({alignment=1})",
                                    "BOOKMARK('{')",
                                    "GENERATE(-, 4)",
                                    "TITLE('}')"};
  for (uint32_t seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::string codes;
    ptrdiff_t signs = 0;
    for (int i = 0; i < 80; ++i) {
      codes += kCodes[random() % std::size(kCodes)] + std::string(" ");
      if (random() % 2) continue;
      // Some texts are so long that temporary files are used.
      const size_t count = 1 + random() % (seed % 100 ? 100 : 40000);
      codes += "'" + std::string(count, '#') + "{' ";
      signs += count;
    }
    const std::string document = Write<ToRTF>(codes);
    ASSERT_EQ(std::ranges::count(document, '#'), signs);
    int depth = 0;
    for (size_t i = 0, line = 0; i < document.size() - 2; ++i) {
      if (document[i] == '\n') line = i + 1;
      if (document[i] == '\\') {
        ++i;
      } else {
        depth += (document[i] == '{') - (document[i] == '}');
      }
      if (i > line + 254 || (depth == 0) != (i == document.size() - 3)) FAIL() << "at " << i;
    }
  }
}

TEST_F(WriterTest, FailsOnFullDiskButNotForNextDocument) {
  struct FullDisk : platform::FileJournal {
    int OnWrite(const std::string& path, uint64_t, const void* bytes, size_t count) override {
      const std::string_view written(static_cast<const char*>(bytes), count);
      EXPECT_EQ(written.find("xxxxxxxx"), written.npos) << path << " can be read by others";
      return platform::kDiskFull;
    }
    int OnCreate(const std::string&) override { return 0; }
    int OnResize(const std::string&, uint64_t) override { return 0; }
    int OnFlush(const std::string&) override { return 0; }
    int OnFlushDirectory(const std::string&) override { return 0; }
    int OnDelete(const std::string&) override { return 0; }
  } disk;
  ToRTF writer(Start());
  ASSERT_EQ(writer.Open("output"), 0);
  platform::SetFileJournal(&disk);
  EXPECT_EQ(writer.WriteCode({TF_TEXT, std::string(200000, 'x').c_str()}), TFERR_FILE);
  platform::SetFileJournal(nullptr);
  EXPECT_EQ(writer.WriteCode({TF_END_PARA}), TFERR_FILE);
  EXPECT_EQ(writer.Close(), TFERR_FILE);
  EXPECT_THAT(TakeLog(), testing::ElementsAre(HasSubstr("Disk is full")));

  ASSERT_EQ(writer.Open("output"), 0);
  EXPECT_EQ(writer.WriteCode({TF_TEXT, "a"}), 0);
  EXPECT_EQ(writer.Close(), 0);
  EXPECT_EQ(GetBody(Get("output")), "P a");
}

}  // namespace
}  // namespace rtf
