/*
 * Feeds small RTF texts to the import filter and compares the codes that it sends, printed as one
 * string, with an expected string. Many tests list pairs of body and codes for Expect, which calls
 * Codes to wrap the body in an RTF group, run the import and strip what differs between runs. The
 * fixture also plays the receiver: its callback answers the codes and copies the files of objects
 * while they still exist. Hidden codes add up until the end of a test and answers stay until they
 * are replaced, so the order of statements within a test matters.
 */
#include "filters/rtf/reading/import_filter.h"

#include <gmock/gmock.h>

#include <random>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/rtf/testing/hex.h"
#include "platform/bitmap.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/ole/testing/samples.h"

namespace rtf {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace ole::test;

// Fonts stand both in groups of their own (\f7, \f31506) and loose in the table (\f2 to \f4), and
// the name CE stands between nested groups that must not become part of it. Color 0 is the empty
// entry before the first semicolon, 1 is red and 2 is white. The codes hold red in the lowest
// byte, so \cf1 gives 0xFF.
const std::string kTables =
    R"({\fonttbl{\f7\fswiss Arial;}{\fhiminor\f31506\fcharset238{\*\panose 02}CE{\*\falt X};}\f2\fcharset2 Sym;)"
    R"(\f3\fcharset128 Jp;\f4\fcharset204 Ru;}{\colortbl;\red255\green0\blue0;\red255\green255\blue255;})";
// Normal has no number and is therefore style 0. Head is a heading because of its \outlinelevel0.
// The \foo group must not yield a style, nor \keycode become part of the name Em. RTF counts \fs
// in half points and the codes count in twips, so \fs20 becomes size=200.
const std::string kStyles =
    R"({\stylesheet{\sa100\fs20 Normal;}{\s2\qc\outlinelevel0\b Head;}{\*\ts3\tsrowd Grid;}{\foo x;})"
    R"({\*\cs5\i{\*\keycode k}Em;}})";

// Removes the names and files of objects, because they are different in each run.
std::string WithoutNames(std::string codes) {
  // For example, BRIXA_OBJECT('n1', {width=1}) becomes BRIXA_OBJECT({width=1}), and a file member
  // disappears together with the space after it.
  for (const std::string start : {"OBJECT('", "file='"}) {
    // Both replacements lack the text that is searched for, so each pass leaves one match fewer
    // and the loop ends.
    for (size_t at; (at = codes.find(start)) != codes.npos;) {
      // The cut runs through the first space after the start of the name. This relies on names and
      // paths without spaces, and on another argument or member that follows them.
      const size_t end = codes.find(' ', at + start.size()) + 1;
      codes.replace(at, end - at, start == "file='" ? "" : "OBJECT(");
    }
  }
  return codes;
}

class ReaderTest : public flt::FilterFixture {
 protected:
  using Cases = std::initializer_list<std::pair<std::string, std::string>>;

  // Installs the receiver's side of the import. Tests that set printer_.getResult themselves
  // replace this callback, and then files_ and answers_ have no effect.
  ReaderTest() {
    printer_.hiddenCodes.insert(TF_GET_BUILD_TO_TAV);
    printer_.getResult = [this](const flt::Code& code) {
      // The content has to be read while the code is being handled, because the reader deletes its
      // temporary folder before the import returns.
      if (code.code == TF_DEFINE_BRIXA_OBJECT || code.code == TF_DEFINE_OLE_OBJECT)
        files_.push_back({code.NumberAs<FLTOBJECTDEF>()->file, Get(code.NumberAs<FLTOBJECTDEF>()->file)});
      // Zero is the answer for codes without an entry, and it lets the import go on normally. The
      // check with contains keeps the lookup from adding entries to the map.
      return answers_.contains(code.code) ? answers_[code.code] : 0;
    };
  }
  // Adds to the codes that are hidden already; nothing here shows a code again within the same
  // test.
  void Hide(std::initializer_list<TFCODE> codes) { printer_.hiddenCodes.insert(codes); }
  // Also hides the two questions whether an object is wanted. Hiding affects the printed string
  // only: the callback still runs for hidden codes, so files_ is filled as before.
  void HideDefinitions() {
    Hide({TF_DEFINE_LEVEL_STYLE, TF_DEFINE_PARA_STYLE, TF_DEFINE_CHAR_STYLE, TF_DEFINE_LINK_STYLE,
          TF_OK_BRIXA_OBJECT, TF_OK_OLE_OBJECT, TF_DEFINE_BRIXA_OBJECT, TF_DEFINE_OLE_OBJECT});
  }

  // Imports this body text, and returns the codes except for the one that begins the first record.
  std::string Codes(const std::string& body, std::string_view options = {}) {
    // After a call, files_ describes this import only. After Expect it therefore describes the
    // last case of the list.
    files_.clear();
    const std::string codes = WithoutNames(Read<FromRTF>("{\\rtf1 " + body + "}", options));
    // Only a record code at the very start is cut. If definitions or a title come first,
    // RECORD_NEW stays in the result, and the expected string has to contain it.
    return codes.starts_with("RECORD_NEW ") ? codes.substr(codes.find(' ') + 1) : codes;
  }
  // The head goes in front of each body, usually as tables or styles. A failing case prints its
  // body without the head.
  void Expect(Cases cases, const std::string& head = {}, std::string_view options = {}) {
    for (const auto& [body, codes] : cases) EXPECT_EQ(Codes(head + body, options), codes) << body;
  }

  // Results that the callback returns for particular codes, to imitate a receiver that refuses,
  // keeps or lacks something.
  std::map<TFCODE, int32_t> answers_;
  std::vector<std::pair<std::string, std::string>> files_;  // path and content
};

TEST_F(ReaderTest, ReadsAllTextAndNothingElse) {
  // Font changes would split the strings, and these cases are about characters only.
  Hide({TF_CHARFORMAT});
  // Further cases cover bytes in the character set of the current font, \deleted text, \bin data
  // with braces in it, and groups with \* that are skipped when their command is unknown. A
  // skipped group may contain escaped braces, which must not end it early.
  Expect(
      {{R"(Caf\u233\'e9s don\u8217\'92t\B0word\b-x)", R"('Caf\xE9s don\x92tword-x')"},
       {R"({\uc2\u228 aeb\u246\tab\'3fc\u252}d\u223?e\uc0\u-3913 f)", R"('\xE4b\xF6c\xFCd\xDFe\xB7f')"},
       {R"(\f31506 \'a3\'f3d\'9f {\f2 \'a3}{\f3 \'82`\'96\\}{\f3\'96})", R"('L\xF3dz \xA3A?\x96')"},
       {R"(\f4 \'cf\u1088\'f0\u8212\'97\caps\'ff)", R"('\xCF\xF0\x97\xDF')"},
       {R"(\mac\'8e\ansicpg1250\'e8\pc\'81\deff31506\'b3)", R"('\xE9c\xFCl')"},
       {"a\\\r\nb\r\nc\td\\line e\\u8232?f\\'01\\page",
        "'a' RECORD_NEW 'bc' TAB 'd' END_LINE 'e' END_LINE 'f' PAGE_BREAK"},
       {R"(\{ \} \\ a\~ b\emspace c\-d\_e\emdash\bullet)", R"('{ } \\ a  b cd-e\x97\x95')"},
       {R"(\caps \u969?\u281?\u1071?\u1105? \u960?{\f2 a})", R"('\xD9E\xDF\xA8 \xD0a')"},
       {R"({\caps a\'e4\plain b}{\deleted c\par\deleted0 d\deleted e}f\deleted g\plain h)", R"('A\xC4bdfh')"},
       {R"({\deleted\loch a}{\loch\deleted b}\par{\revised\deleted\loch c}d)", "'b' RECORD_NEW 'd'"},
       {R"({\*\listtable x\bin3 }}}}{\info{\foo y}{\operator z}}{\pntext 1.\tab}a\par{\listtext \tab}b)",
        "'1.' TAB 'a' RECORD_NEW 'b'"},
       {R"(a{\xe b}{\v{\xe c}}{\tc{\v d}e})", "'abe'"},
       {R"({\upr{a}{\*\ud{b}}}\footnote c\*\foo d)", "'bcd'"},
       {R"(a{\*\foo {b\}}\bar}{\*\foo\bin1 x}{\*\themedata 00}b)",
        R"('a' UNHANDLED_DATA('Brixa::UnhandledRTFCode', '{\\*\\foo {b\\}}\\bar}') 'b')"}},
      kTables);
}

// The second \zzz adds no message, and neither does \yyy, because it stands in a group that begins
// with \*. Positions are line and column of the last character of the command: "{\rtf1 " fills
// columns 1 to 7, so the first \zzz ends in column 11.
TEST_F(ReaderTest, LogsEachProblemOnce) {
  EXPECT_EQ(Codes("\\zzz\\zzz{\\*\\bkmkend\\yyy}\n\\fs-2\\plain\\u-10179?\\u-8704?\\u20013?"),
            "'?"
            "?'");
  EXPECT_THAT(TakeLog(), ElementsAre("Warning FRRTF:3101 (1, 11) Unknown Command 'zzz'",
                                     "Warning FRRTF:3104 (2, 5) Command parameter is out of range.",
                                     HasSubstr("were replaced: 2")));
}

TEST_F(ReaderTest, CharacterFormats) {
  // Characters that the current font lacks switch to another font or character set and back again.
  // Superscript digits in Unicode turn into normal digits with a format, and a fraction after a
  // digit gets a space, so that 1 and one third doesn't read as 11/3. Combining accents join the
  // letter before them if a single character exists for both.
  Expect(
      {{R"({\b a{\i\b0 b}}c)",
        "CHARFORMAT({bold=1}) 'a' CHARFORMAT({bold=0 italic=1}) 'b' CHARFORMAT({}) 'c'"},
       {R"(\b a\par\plain b)", "CHARFORMAT({bold=1}) 'a' RECORD_NEW CHARFORMAT({}) 'b'"},
       {R"(10\u8315?\'b3 1\u8531? x\u8322?)",
        "'10' CHARFORMAT({size=144 offset=-120}) '-3' CHARFORMAT({}) ' 1 1/3 x' CHARFORMAT({size=144 "
        "offset=120}) '2'"},
       {R"(Mu\u776?ller e\u769? c\u769?)", R"('M\xFCller \xE9 c')"},
       {R"(\f7 \u8721?=\u1055?\u1088? \u8470? \u1103?, \u233? x)",
        "CHARFORMAT({font='Symbol' family=1 charSet=3}) '\\xE5' CHARFORMAT({font='Arial' family=2 "
        "charSet=1}) "
        "'=' CHARFORMAT({font='Arial' family=2 charSet=204}) '\\xCF\\xF0 \\xB9 \\xFF, ' "
        "CHARFORMAT({font='Arial' family=2 charSet=1}) '\\xE9 x'"},
       {R"(\f7 \u10003?\u9654? a)",
        "CHARFORMAT({font='Wingdings' family=1 charSet=3}) '\\xFC' CHARFORMAT({font='Wingdings 3' family=1 "
        "charSet=3}) 'u' CHARFORMAT({font='Arial' family=2 charSet=1}) ' a'"},
       {R"(\f4 a)", "CHARFORMAT({font='Ru' charSet=204}) 'a'"},
       {R"(\f2\u8226\'95\u-3913\'b7)",
        "CHARFORMAT({font='Arial' family=2 charSet=1}) '\\x95' "
        "CHARFORMAT({font='Sym' charSet=3}) '\\xB7'"},
       {R"(\f31506 a\f99 b)",
        "CHARFORMAT({font='CE'}) 'a' CHARFORMAT({font='Arial' family=2 charSet=1}) 'b'"},
       {R"(\super a\fs40\sub b\nosupersub c\up6 d)",
        "CHARFORMAT({size=144 offset=-120}) 'a' CHARFORMAT({size=240 offset=200}) 'b' "
        "CHARFORMAT({size=400}) 'c' CHARFORMAT({size=400 offset=-60}) 'd'"},
       {R"(\ulthd\chcbpat2 a)", "CHARFORMAT({underline=1 backColor=0xFFFFFF}) 'a'"},
       {R"(\cf1\highlight2 a\cf9\highlight0 b\cb0 c)",
        "CHARFORMAT({color=0xFF backColor=0xFFFFFF}) 'a' CHARFORMAT({color=0x1000000}) 'b' "
        "CHARFORMAT({color=0x1000000 backColor=0x1FFFFFF}) 'c'"}},
      kTables);
  // Without a color table, the number selects from a default palette, in which 7 is yellow: red
  // and green in the two lower bytes.
  EXPECT_EQ(Codes("\\highlight7 a"), "CHARFORMAT({backColor=0xFFFF}) 'a'");
}

// Bytes above 127 have a meaning only together with a character set, so the reader has to send one
// that fits the text even if the file is vague about it.
TEST_F(ReaderTest, SelectsFontForOtherScripts) {
  const std::string russian = "CHARFORMAT({font='F' charSet=204}) '\\xDF \\x96 1'";
  // The four fonts name Cyrillic directly, as the default character set, not at all, or by code
  // page. All of them must give the same codes, whether the text selects the font or relies on
  // \deff0.
  for (const char* font : {R"(\f0\fcharset204 F;)", R"(\f0\fcharset1 F;)", R"(\f0 F;)", R"(\f0\cpg1251 F;)"})
    for (const char* use : {"", R"(\f0)"})
      EXPECT_EQ(Codes(R"(\ansicpg1251\deff0{\fonttbl{)" + std::string(font) + "}}" + use + R"(\'df \'96 1)"),
                russian)
          << font << use;
  // A font with \fcharset0 overrides the code page of the document, so \'df isn't Cyrillic there.
  // Bytes of code page 866 are converted: 9F becomes DF and 81 becomes C1. A space after a foreign
  // letter stays in the run of that letter, which saves a change of format.
  Expect(
      {{R"(\ansicpg1251\deff0{\fonttbl{\f0\fcharset0 F;}}\f0\'df)",
        "CHARFORMAT({font='F' charSet=1}) '\\xDF'"},
       {R"(\pc\ansicpg866\'9f\'20\'81)",
        "CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xDF \\xC1'"},
       {R"(\ansicpg1255 \'e0\u233?\u1103?)",
        "CHARFORMAT({font='Times New Roman' family=1 charSet=177}) '\\xE0' CHARFORMAT({}) '\\xE9' "
        "CHARFORMAT({font='Times New Roman' family=1 charSet=204}) "
        "'\\xFF'"},
       {R"(\ansicpg1251 a\'df b)",
        "'a' CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xDF ' CHARFORMAT({}) 'b'"},
       // Styles don't include the character set, because other documents may have styles with the same names.
       {R"(\deff0{\fonttbl{\f0\fcharset204 F;}}{\stylesheet{\f0 Normal;}{\*\cs1\additive\f0 C;}}\plain\'df{\cs1\f0\'df})",
        "DEFINE_PARA_STYLE('Normal', {char={font='F'} para={}}) DEFINE_LEVEL_STYLE('Normal Level', "
        "{char={font='F'} para={}}) DEFINE_CHAR_STYLE('C', {char={font='F'}}) DEFINE_LINK_STYLE('C', "
        "{char={font='F'}}) PARA_STYLE('Normal') CHARFORMAT({font='F' charSet=204}) '\\xDF' CHAR_STYLE('C') "
        "'\\xDF' END_CHAR_STYLE('C')"}});
}

// RTF applies the paragraph format that is valid at \par, so the reader can't send PARAFORMAT
// before it has seen the end of the paragraph. In the first case \qc comes after the a and still
// centers it, while \pard takes the format from b.
TEST_F(ReaderTest, ParagraphHasFormatAtItsMark) {
  // A hanging indent needs a tab stop at \li, unless the default stops every 720 twips already
  // lead there. With \li720\fi-360 the line begins at 360 and the next stop is 720, so nothing is
  // added. With \li1440\fi-1440 the stop at 720 would come first, so 1440 is set. A \deftab other
  // than the default is written out as single stops. A repeated \tx500 doesn't change the first
  // one. \shading5000 mixes both colors half and half.
  Expect(
      {{R"(a\qc\par b\pard\par{\qr c})",
        "PARAFORMAT({alignment=1}) 'a' RECORD_NEW 'b' RECORD_NEW PARAFORMAT({alignment=2}) 'c'"},
       {R"(\sl360\fi-5\keepn\tqr\tldot\tx500\tqc\tb9\tx600\tx500 a)",
        "PARAFORMAT({lineSpacing=32769 firstIndent=-5 tabs=[{position=500 kind=34} {position=600}] "
        "keepWithNext=1}) 'a'"},
       {R"(\sl-480\slmult0 a\par\sl480\slmult1 b\par\pard\sl0\slmult0 c)",
        "PARAFORMAT({lineHeight=480 lineSpacing=1}) 'a' RECORD_NEW "
        "PARAFORMAT({lineHeight=0 lineSpacing=2}) 'b' RECORD_NEW PARAFORMAT({lineSpacing=1}) 'c'"},
       {R"(\li1440\fi-1440 a\tab b)",
        "PARAFORMAT({leftIndent=1440 firstIndent=-1440 tabs=[{position=1440}]}) 'a' TAB 'b'"},
       {R"(\li900\fi-360\tx400\tx2000 a\tab)",
        "PARAFORMAT({leftIndent=900 firstIndent=-360 tabs=[{position=400} {position=900} {position=2000}]}) "
        "'a' TAB"},
       {R"(\li720\fi-360 1\tab)", "PARAFORMAT({leftIndent=720 firstIndent=-360}) '1' TAB"},
       {R"(\deftab20000\li9\fi-9 a)",
        "PARAFORMAT({leftIndent=9 firstIndent=-9 tabs=[{position=9} {position=20000}]}) 'a'"},
       {R"(\deftab12000\tx12000 a)", "PARAFORMAT({tabs=[{position=12000} {position=24000}]}) 'a'"},
       {R"(\brdrs\brdrb\brdrdb\brdrw10\brdrcf1\brdrbtw\brdrw5\shading5000\cfpat1\cbpat2 a)",
        "PARAFORMAT({bottomBorder={width=30 color=0xFF} shade={pattern=1 color=0x7F7FFE}}) 'a'"},
       {R"(\box\brdrs\cbpat0 a)",
        "PARAFORMAT({leftBorder={width=15} topBorder={width=15} rightBorder={width=15} "
        "bottomBorder={width=15}}) 'a'"}},
      kTables);
}

// Neighbors share a box only if borders and indents agree, so the \li9 of the third paragraph
// starts a box of its own.
TEST_F(ReaderTest, SurroundsParagraphsWithSameBordersWithOneBox) {
  // Space between two paragraphs would interrupt the box. It therefore moves into the borders: the
  // \sa50 of a becomes space=50 in its bottom border, the \sb40 of b becomes space=40 in its top
  // border, and spaceAfter and spaceBefore turn to 0 at the joint.
  const std::string box = R"(\box\brdrs\sb40\sa50)",
                    begin =
                        "PARAFORMAT({spaceBefore=40 spaceAfter=0 leftBorder={width=15} topBorder={width=15} "
                        "rightBorder={width=15} bottomBorder=",
                    end =
                        "}) 'a' RECORD_NEW PARAFORMAT({spaceBefore=0 spaceAfter=50 leftBorder={width=15} "
                        "topBorder={space=40} rightBorder={width=15} bottomBorder={width=15}}) 'b'";
  // A \brdrbtw line takes the place of the bottom border at the joint, hence width=5 beside the
  // space. With a bottom border alone there is no box to close, so both paragraphs keep
  // spaceAfter, and only the last one shows the line.
  Expect({{box + R"( a\par b\par\li9 c)",
           begin + "{space=50}" + end +
               " RECORD_NEW PARAFORMAT({spaceBefore=40 spaceAfter=50 leftIndent=9 leftBorder={width=15} "
               "topBorder={width=15} rightBorder={width=15} bottomBorder={width=15}}) 'c'"},
          {box + R"(\brdrbtw\brdrs\brdrw5 a\par b)", begin + "{space=50 width=5}" + end},
          {R"(\brdrb\brdrs\sa50 a\par b\par\pard c)",
           "PARAFORMAT({spaceAfter=50 bottomBorder={}}) 'a' RECORD_NEW PARAFORMAT({spaceAfter=50 "
           "bottomBorder={width=15}}) 'b' RECORD_NEW 'c'"}});
}

// Each side of a paragraph is decided separately, by its own \contextualspace and the style of the
// neighbor on that side.
TEST_F(ReaderTest, OmitsSpaceBetweenParagraphsOfSameStyle) {
  HideDefinitions();
  const std::string text = R"(\s1\sb40\sa50 a\par\contextualspace b\par c\par\s0 d)";
  const std::string styles = R"({\stylesheet{Normal;}{\s1 List;}})", list = "PARA_STYLE('List') PARAFORMAT(";
  // Paragraph a lacks the command and keeps both spaces, b has neighbors of its style on both
  // sides and loses both, and c keeps only spaceAfter because Normal follows. In a cell, the last
  // paragraph has no next neighbor, so b keeps its space there.
  Expect({{text, list + "{spaceBefore=40 spaceAfter=50}) 'a' RECORD_NEW PARA_STYLE('List') 'b' RECORD_NEW " +
                     list +
                     "{spaceAfter=50}) 'c' RECORD_NEW PARA_STYLE('Normal') "
                     "PARAFORMAT({spaceBefore=40 spaceAfter=50}) 'd'"},
          {R"(\trowd\cellx9\intbl\contextualspace\sa50 a\par b\cell\row)",
           "BEGIN_TABLE(-, 0x1000) BEGIN_ROW BEGIN_CELL({}) PARA_STYLE('Normal') "
           "'a' END_PARA PARA_STYLE('Normal') PARAFORMAT({spaceAfter=50}) 'b' END_TABLE({columns=[9]})"}},
         styles);
}

// A paragraph with an outline level gets the heading style that has this level. If there is none,
// the reader makes up a level named LSNAWP and the number.
TEST_F(ReaderTest, StylesAndLevels) {
  // With this option the definitions are the whole result, and the text a doesn't appear. The
  // made-up level is removed again at the end.
  EXPECT_EQ(
      Codes(kStyles + R"(\outlinelevel3\outlinelevel9 a)", "{Options:Stylesheet=1}"),
      "DEFINE_LEVEL_STYLE('Head', {char={bold=1 size=200} para={alignment=1}}) DEFINE_LEVEL_STYLE('LSNAWP3', "
      "{char={} para={}}) RECORD_NEW "
      "DEFINE_PARA_STYLE('Normal', {char={size=200} para={spaceAfter=100}}) "
      "DEFINE_LEVEL_STYLE('Normal Level', {char={size=200} para={spaceAfter=100}}) "
      "DEFINE_CHAR_STYLE('Em', {char={italic=1}}) DEFINE_LINK_STYLE('Em', {char={italic=1}}) "
      "REMOVE_LEVEL('LSNAWP3')");
  // From here on the definitions only repeat, so the cases show how styles are used.
  HideDefinitions();
  const std::string head = "APPLY_LEVEL('Head') ", normal = "PARA_STYLE('Normal') ";
  // The text of a list number comes before \pard and the style of its paragraph, so the reader has
  // to hold it back. In the third case APPLY_LEVEL precedes the 1, although \listtext comes first
  // in the file. An empty paragraph doesn't get a level even if \outlinelevel4 is still valid.
  Expect({{R"(\pard\plain\i{\listtext\plain 1.}a\par{\listtext\plain 2.}\pard b)",
           normal + "CHARFORMAT({italic=1}) '1.a' RECORD_NEW " + normal +
               "CHARFORMAT({}) '2.' "
               "CHARFORMAT({italic=1}) 'b'"},
          {R"({\listtext\plain\u9642\'3f\tab}\pard a)",
           normal + "CHARFORMAT({font='Wingdings' family=1 charSet=3}) '\\xA7' CHARFORMAT({}) TAB 'a'"},
          {R"({\listtext 1}\pard\s4\qc\outlinelevel0\b a\par b\par)",
           head + "CHARFORMAT({bold=0}) '1' CHARFORMAT({}) 'a' RECORD_NEW " + head + "'b'"},
          {R"(a{\cs5\i b}c\par\outlinelevel4 d)",
           normal + "'a' CHAR_STYLE('Em') 'b' END_CHAR_STYLE('Em') 'c' RECORD_NEW APPLY_LEVEL('LSNAWP4') " +
               normal + "'d'"},
          {R"(\outlinelevel0\sb0\sa100 a\par\pard\sb0\sa100 b)",
           head + normal + "PARAFORMAT({spaceBefore=0}) 'a' RECORD_NEW " + normal + "'b'"},
          {R"(\s2\qc\outlinelevel9\par)", "PARAFORMAT({alignment=1})"},
          {R"(\outlinelevel4 a\par\par\pard b)",
           "APPLY_LEVEL('LSNAWP4') " + normal + "'a' RECORD_NEW " + normal + "RECORD_NEW " + normal + "'b'"},
          {R"(\yts3 a\par\pard b)", normal + "PARAFORMAT({spaceAfter=0}) 'a' RECORD_NEW " + normal + "'b'"}},
         kStyles);

  // Names that the character set can't express would all become a question mark, so a suffix made
  // from the name keeps them apart. The fourth style has the same name as the third and gets a
  // number in front.
  EXPECT_EQ(
      Codes(R"({\stylesheet{\s1\u1046?;}{\s2\u1047?;}{\s3\'df;}{\s4 \'df;}}\s1 a\par\s2 b\par\s4 c)"),
      "PARA_STYLE('? 342f') 'a' RECORD_NEW PARA_STYLE('? 3790') 'b' RECORD_NEW PARA_STYLE('2 \\xDF') 'c'");
  // Text with this character style gets the formatting of the style directly, without CHAR_STYLE.
  EXPECT_EQ(Codes(R"({\stylesheet{\*\cs1\b ListLabel 1;}{\s2 List;}}\s2 a{\cs1 b})"),
            "PARA_STYLE('List') 'a' CHARFORMAT({bold=1}) 'b'");
  // Left and first indent are sent together, although \li720 is the same as in the style. Values
  // that equal the defaults, such as \ql, \fi0 and \sb0, cause no PARAFORMAT.
  EXPECT_EQ(Codes(R"({\stylesheet{\s1\li720 List;}}\s1\fi-360\li720 a\par\ql\fi0\sb0 b)"),
            "PARA_STYLE('List') PARAFORMAT({leftIndent=720 firstIndent=-360}) 'a' RECORD_NEW "
            "PARA_STYLE('List') 'b'");
  // A paragraph with a tab stop of its own must list the default stops again, here the multiples
  // of 9000 up to 27000.
  EXPECT_EQ(Codes(R"({\stylesheet{\s1 List;}}\deftab9000\s1 a\par\tx99 b)"),
            "PARA_STYLE('List') 'a' RECORD_NEW PARA_STYLE('List') "
            "PARAFORMAT({tabs=[{position=99} {position=9000} {position=18000} {position=27000}]}) 'b'");

  // The receiver answers both style codes with a nonzero result. The reader then sends the
  // formatting itself, doesn't end the character style, and doesn't try either style again in the
  // second paragraph.
  answers_ = {{TF_PARA_STYLE, 5}, {TF_CHAR_STYLE, 101}};
  Expect({{R"(\s2\outlinelevel9{\cs5 a}\par\ql{\cs5\b0 b})",
           "PARA_STYLE('Head') PARAFORMAT({alignment=1}) CHAR_STYLE('Em') CHARFORMAT({bold=1 italic=1}) 'a' "
           "RECORD_NEW "
           "PARAFORMAT({alignment=0}) CHARFORMAT({bold=0 italic=1}) 'b' REMOVE_LEVEL('Head')"}},
         kStyles, "{Options:NoStyleDefinitions=1}");
}

// Names of the form "heading 1" make a level without \outlinelevel, in either case and with an
// alias after a comma. An explicit \outlinelevel9 in the style or the paragraph wins over the
// name. A character style with such a name, or body text that reads like one, has no effect.
TEST_F(ReaderTest, ConvertsHeadingStylesToLevels) {
  HideDefinitions();
  Hide({TF_PARA_STYLE});
  Expect(
      {{R"({\stylesheet{\s1 heading 1;}{\s2 Heading 2,h2;}{\s3\outlinelevel9 heading 3;}{\*\cs4 heading 4;}})"
        R"(heading 5\par\s2 a\par\s1 b\par\s3 c\par\s2\outlinelevel9 d)",
        "'heading 5' RECORD_NEW APPLY_LEVEL('Heading 2,h2') 'a' RECORD_NEW APPLY_LEVEL('heading 1') 'b' "
        "RECORD_NEW 'c' "
        "RECORD_NEW 'd' REMOVE_LEVEL('LSNAWP2') REMOVE_LEVEL('LSNAWP3')"}});
}

TEST_F(ReaderTest, EmptyParagraphs) {
  HideDefinitions();
  // Word stores a drop cap as a paragraph of its own. The letter has to join the next paragraph
  // and lose its \fs99, or the word would be torn apart.
  EXPECT_EQ(Codes(R"(a\par\pard\dropcapli3\dropcapt1{\fs99 D}\par\pard ies\par)"), "'a' RECORD_NEW 'Dies'");
  const std::string body = R"(a\par{\outlinelevel1\par b\par}\par\par c\par{\*\bkmkstart z})";
  // An empty paragraph becomes END_PARA in the record before it. After the heading b it begins a
  // new record instead, and the second empty one adds END_PARA there. The bookmark after the last
  // \par goes to the end of c, because it mustn't open an empty record.
  EXPECT_EQ(
      Codes(body),
      "'a' END_PARA RECORD_NEW APPLY_LEVEL('LSNAWP1') 'b' RECORD_NEW END_PARA RECORD_NEW 'c' JUMPDEST('z')");
  EXPECT_EQ(Codes(R"(a\par\sect\sbknone b\sect c)"), "'a' RECORD_NEW 'b' RECORD_NEW 'c'");
  // With the option off, the empty paragraph has a record of its own.
  EXPECT_EQ(Codes(R"(a\par\par b\sect)", "{Options:NoEmptyRecord=0}"), "'a' RECORD_NEW RECORD_NEW 'b'");
}

// PAGE_BREAK is the last code of a record, and RECORD_NEW follows it. Inside a cell or a note no
// record can begin, so END_PARA takes its place.
TEST_F(ReaderTest, PageBreaksEndRecords) {
  HideDefinitions();
  const std::string table = "BEGIN_TABLE(-, 0x1000) BEGIN_ROW BEGIN_CELL({}) ",
                    end = " END_TABLE({columns=[9]})";
  // Files write the break in the middle of a paragraph, or with \par before or after it. The extra
  // paragraph marks must not show up as empty records.
  for (const char* body : {R"(a\page b)", R"(a\page\par b)", R"(a\par\page b)", R"(a\par\page\par b)"})
    EXPECT_EQ(Codes(body), "'a' PAGE_BREAK RECORD_NEW 'b'") << body;
  // Two breaks in a row do mean an empty page, so they must not merge into one.
  for (const char* body : {R"(a\page\page b)", R"(a\page\par\page\par b)"})
    EXPECT_EQ(Codes(body), "'a' PAGE_BREAK RECORD_NEW PAGE_BREAK RECORD_NEW 'b'") << body;
  // \pagebb has no effect at the start of the document or right after another break. Inside a text
  // box only its first paragraph passes the break on, and in a note it is ignored. \sect breaks
  // the page unless \sbknone is valid, and \sbknone stays valid for later sections until \sectd.
  Expect(
      {{R"(a\par\outlinelevel0{\*\bkmkstart z}{\listtext 1.}\page b)",
        "'a' PAGE_BREAK RECORD_NEW APPLY_LEVEL('LSNAWP0') JUMPDEST('z') '1.b'"},
       {R"(\trowd\cellx9\intbl a\cell\row\pard\page b)", table + "'a'" + end + " PAGE_BREAK RECORD_NEW 'b'"},
       {R"(\trowd\cellx9\intbl\page a\page b\page\cell\row)",
        table + "PAGE_BREAK 'a' PAGE_BREAK END_PARA 'b' PAGE_BREAK" + end},
       {R"(\pagebb a\par b\par\pard c)", "'a' PAGE_BREAK RECORD_NEW 'b' RECORD_NEW 'c'"},
       {R"(a\page\par\pard\pagebb b\par\pard c)", "'a' PAGE_BREAK RECORD_NEW 'b' RECORD_NEW 'c'"},
       {R"(a\par\pagebb{\shp{\shptxt\pard b\par c\par}}{\footnote\pagebb d\par e}f)",
        "'a' PAGE_BREAK RECORD_NEW 'b' RECORD_NEW 'c' RECORD_NEW POPUP_LINK({}) 'd' END_PARA 'e' "
        "START_LINK_TEXT '1' END_LINK 'f'"},
       {R"(a\par\trowd\cellx9\pagebb\intbl b\cell\row\pard\pagebb\par\pard c)",
        "'a' PAGE_BREAK RECORD_NEW " + table + "'b'" + end + " PAGE_BREAK RECORD_NEW RECORD_NEW 'c'"},
       {R"(a\sect b\par\sect\pard\pagebb c\sect\pard\sectd\sbknone d\sect e\sect\sectd\sbkodd f\par\sect)",
        "'a' PAGE_BREAK RECORD_NEW 'b' PAGE_BREAK RECORD_NEW 'c' RECORD_NEW 'd' RECORD_NEW 'e' "
        "PAGE_BREAK RECORD_NEW 'f'"},
       {R"(a\sect{\header x\par}\trowd\cellx9\intbl b\cell\row\pard c)",
        "HEADER 'x' END_HEADER 'a' PAGE_BREAK RECORD_NEW " + table + "'b'" + end + " 'c'"},
       {R"({\footnote\page a\page b})",
        "POPUP_LINK({}) PAGE_BREAK 'a' PAGE_BREAK END_PARA 'b' START_LINK_TEXT '1' END_LINK"}});
}

// The definition that counts is the last one before \row, and it may come after the text of the
// cells. The reader therefore can't send a row before it ends, nor the column widths before the
// table ends.
TEST_F(ReaderTest, Tables) {
  HideDefinitions();
  const std::string begin = "BEGIN_TABLE(-, 0x1000) BEGIN_ROW ", cell = "BEGIN_CELL({}) ";
  // Column edges of all rows are merged. Edges 2000 and 4000 with 1000 and 3980 give the widths
  // 1000, 1000 and 2000, because 3980 is close enough to 4000. A cell over two columns then has
  // 0x1000000 in its flags, and one over two rows 0x10000. Text in a cell that is merged away
  // moves to the cell that covers it, like the d after b. Widths in percent are negative, in
  // hundredths: 100 of 400 is -2500. \clpadt acts as the left padding and \clpadl as the top one,
  // so 55 and 75 average to padding=65.
  Expect(
      {{R"(x\par\trowd\trgaph108\trleft-108\trqc\cellx2000\cellx4000\intbl a\par b\cell c\cell\row d\cell e\cell f\cell\row\pard y)",
        "'x' RECORD_NEW " + begin + cell + "'a' END_PARA 'b' " + cell + "'c' BEGIN_ROW " + cell + "'d' " +
            cell +
            "'e' END_PARA 'f' END_TABLE({columns=[2108 2000] alignment=2 gap=108 leftIndent=0}) "
            "'y'"},
       {R"(\trowd\cellx9\intbl a\cell\row\pard\par b\par)",
        begin + cell + "'a' END_TABLE({columns=[9]}) ' ' RECORD_NEW 'b'"},
       {R"(\trowd\cellx2000\cellx4000 a\cell b\cell\row c\cell d\cell\trowd\cellx1000\cellx3980\row\outlinelevel0 h\par)",
        begin + "BEGIN_CELL({}, 0x1000000) 'a' " + cell + "'b' BEGIN_ROW " + cell +
            "'c' BEGIN_CELL({}, 0x1000000) 'd' END_TABLE({columns=[1000 1000 2000]}) RECORD_NEW "
            "APPLY_LEVEL('LSNAWP0') 'h'"},
       {R"(\trowd\trhdr\clmgf\cellx100\clmrg\cellx200\clvmgf\cellx300 a\cell\cell b\cell\row)"
        R"(\trowd\cellx200\clvmrg\cellx300 c\cell d\cell\row)",
        begin + "BEGIN_CELL({}, 0x1000001) 'a' BEGIN_CELL({}, 0x10001) 'b' END_PARA 'd' BEGIN_ROW "
                "BEGIN_CELL({}, 0x1000000) 'c' END_TABLE({columns=[100 100 100]})"},
       {R"(\trowd\trrh400\trkeep\clvertalc\clcbpat1\clbrdrt\brdrs\clftswidth2\cellx100\clcbpat0\clftswidth2\cellx400\cell\cell\row)",
        begin +
            "BEGIN_CELL({height=400 alignment=2 topBorder={width=15} shade={pattern=1 color=0xFF} flag1=1}) "
            "BEGIN_CELL({height=400 flag1=1}) END_TABLE({columns=[-2500 -7500]})"},
       {R"(\trowd\clpadl55\clpadt108\clpadb75\clpadr99\cellx9 a\cell\row)",
        begin + cell + "'a' END_TABLE({columns=[9] gap=108 padding=65})"},
       {R"(\trowd\clpadt55\clpadl9\cellx9 a\cell\row)", begin + cell + "'a' END_TABLE({columns=[9] gap=55})"},
       {R"(a\cell b\cell\row)", "'a' RECORD_NEW 'b'"}},
      kTables);
  EXPECT_THAT(TakeLog(), IsEmpty());

  // Cells of an inner table become text with tabs in the outer cell, because tables don't nest in
  // the codes. The group \nonesttables is for readers without nested tables and has to be skipped,
  // or its \par would appear.
  EXPECT_EQ(Codes(R"(\trowd\cellx900\intbl\itap2 a\nestcell{\nonesttables\par}b\nestcell)"
                  R"({\*\nesttableprops\trowd\cellx1\cellx2\nestrow}\itap1 c\cell\row)"),
            begin + cell + "'a' TAB 'b' TAB END_PARA 'c' 1154 END_TABLE({columns=[900]})");
  EXPECT_EQ(Codes(R"(\trowd\cellx900\intbl\itap3 a\nestcell\cell\cell)"
                  R"({\*\nesttableprops\nestrow}\itap1 b\cell\row)"),
            begin + cell + "'a' TAB END_PARA 'b' 1154 END_TABLE({columns=[900]})");
  // Both imports write one message each, however many inner cells they have.
  EXPECT_THAT(TakeLog(),
              ElementsAre(HasSubstr("nested table found at record '0'"), HasSubstr("nested table")));

  std::string edges, cells;
  // Forty columns of 100 twips exceed what a table can hold. The cells from the 32nd on share the
  // last column, which is 9 * 100 = 900 wide, and none of their text is lost.
  for (int i = 1; i <= 40; ++i) edges += "\\cellx" + std::to_string(i * 100), cells += "x\\cell ";
  const std::string wide = Codes("\\trowd" + edges + " " + cells + "\\row");
  EXPECT_EQ(std::ranges::count(wide, 'x'), 40 + 1);  // The additional "x" is in the table's flags (0x1000).
  EXPECT_THAT(wide, testing::ContainsRegex(R"(columns=\[(100 ){31}900\])"));
}

TEST_F(ReaderTest, Fields) {
  // Builds a field from its instruction and result. Backslashes in an instruction must arrive
  // doubled in the RTF, since a single one would begin a command there.
  const auto field = [](const std::string& instruction, const std::string& result = R"({\fldrslt r})") {
    return R"({\field{\*\fldinst )" + instruction + "}" + result + "}";
  };
  // Links can't nest or span records. A PAGEREF inside the result of a HYPERLINK ends the outer
  // link, and a link over two paragraphs is closed before RECORD_NEW and opened again after it.
  // Instructions may be spread over several groups. Buttons take their text from the instruction,
  // as they have no result.
  Expect(
      {{field(R"(HYPERLINK "http://a" \\t "_blank")") + "s", "WWW_URL_LINK('http://a') 'r' END_LINK 's'"},
       {field(R"({HYPERLINK C:\\\\}{\'e9.doc \\l "m"})"), R"(WWW_URL_LINK('C:\\\xE9.doc#m') 'r' END_LINK)"},
       {field(R"(HYPERLINK \\l "a")", R"({\fldrslt b)" + field("PAGEREF c") + "}"),
        "JUMP_LINK({destination='a'}) 'b' END_LINK JUMP_LINK({destination='c'}) 'r' END_LINK"},
       {field(R"(HYPERLINK "#a b")"), "JUMP_LINK({destination='a b'}) 'r' END_LINK"},
       {field("REF a \\\\h"), "JUMP_LINK({destination='a'}) 'r' END_LINK"},
       {field("HYPERLINK Intro", R"({\fldrslt a\par b})"),
        "JUMP_LINK({destination='Intro'}) 'a' END_LINK RECORD_NEW JUMP_LINK({destination='Intro'}) 'b' "
        "END_LINK"},
       {field("MACROBUTTON None Your name", ""), "'Your name'"},
       {field("GOTOBUTTON a Press here", ""), "JUMP_LINK({destination='a'}) 'Press here' END_LINK"},
       {field(R"( SYMBOL 183 \\f "Symbol" \\s 10)") + field("SYMBOL 0x41", ""),
        R"(CHARFORMAT({font='Symbol' charSet=3 size=200}) '\xB7' CHARFORMAT({}) 'A')"},
       {field("SET a b") + field("PAGE") + field("IF " + field("DATE"), ""), "'r'"},
       {R"({\*\bkmkstart \'e4}{\*\bkmkend \'e4}{\*\bkmkstart\bkmkpub b})", R"(JUMPDEST('\xE4'))"}});

  HideDefinitions();
  Hide({TF_PARA_STYLE, TF_RENAME_LEVEL});
  // The receiver doesn't know the character style of the link, so the reader tries again without
  // it. As the second attempt gets the same answer, the text follows without END_LINK.
  answers_[TF_WWW_URL_LINK] = TFERR_NOT_DEFINED;
  EXPECT_EQ(Codes(kStyles + field(R"(\cs5 HYPERLINK a.b)")),
            "WWW_URL_LINK('a.b', 'Em') WWW_URL_LINK('a.b') 'r'");
}

TEST_F(ReaderTest, NotesHeadersAndInformation) {
  Hide({TF_DEFINE_LEVEL_STYLE, TF_REMOVE_LEVEL});
  // The codes want the text of a note before its mark, but in RTF the mark comes first, so it is
  // held back until the note ends. Headers go out before the body, wherever they stand in the
  // file. The codes have no number of pages, so NUMPAGES disappears along with the words that
  // belong to it: "Page 1 of 7 pages." keeps "Page 1.".
  Expect({{R"(\qc a{\b\chftn}{\footnote\outlinelevel0\chftn b\par c\par}d{\*\atnid JS}{\*\annotation e})",
           "PARAFORMAT({alignment=1}) 'a' POPUP_LINK({}) 'b' END_PARA 'c' START_LINK_TEXT "
           "CHARFORMAT({bold=1}) '1' END_LINK "
           "CHARFORMAT({}) 'd' POPUP_LINK({}) 'e' START_LINK_TEXT 'JS1' END_LINK"},
          {R"({\headerl a}{\headerr b}{\footerl\par}{\footerf c}d\sect{\headerf e}f)",
           "HEADER 'b' END_HEADER FOOTER 'c' END_FOOTER HEADER 'e' END_HEADER 'd' PAGE_BREAK RECORD_NEW 'f'"},
          {R"({\header\chpgn-{\field{\*\fldinst PAGE}{\fldrslt 3}}}{\field{\*\fldinst PAGE}{\fldrslt 3}})",
           "HEADER GENERATE(-, 1) '-' GENERATE(-, 1) END_HEADER '3'"},
          {R"({\header Page \chpgn  of {\field{\*\fldinst NUMPAGES}{\fldrslt 7}} pages.}a)",
           "HEADER 'Page ' GENERATE(-, 1) '.' END_HEADER 'a'"},
          {R"({\footer \chpgn  ({\field{\*\fldinst NUMPAGES}{\fldrslt 7}}) x}a)",
           "FOOTER GENERATE(-, 1) ' x' END_FOOTER 'a'"},
          {R"({\header{\field{\*\fldinst STYLEREF 1}{\fldrslt Pruning}} \chpgn}a)",
           "HEADER ' ' GENERATE(-, 1) END_HEADER 'a'"},
          {R"({\footer\chdate\chtime{\field{\*\fldinst FILENAME \\p}{\fldrslt}}}\chdate)",
           "FOOTER GENERATE(-, 2) GENERATE(-, 3) GENERATE(-, 5) END_FOOTER"},
          {R"({\info{\title\'e9t\u233?}{\author\b\qc a\par b}{\doccomm}})",
           R"(TITLE('\xE9t\xE9', 3) AUTHOR 'a' END_LINE 'b' END_RESOURCE(-, AUTHOR))"}});
  // If the receiver keeps its own header or author, the contents are skipped. If it refuses a
  // note, the mark and the text go into the body, so that nothing is lost.
  answers_ = {{TF_HEADER, TFERR_KEPT}, {TF_AUTHOR, TFERR_KEPT}, {TF_POPUP_LINK, TFERR_REFUSED}};
  EXPECT_EQ(Codes(R"({\author a}{\header b}c{\footnote d})"), "AUTHOR HEADER 'c' POPUP_LINK({}) '1 d '");
}

// STYLEREF shows the text of the nearest paragraph with that style. A fixed result is correct only
// if that text is the same throughout the body.
TEST_F(ReaderTest, HeadersKeepTextThatIsTheSameOnAllPages) {
  const auto getCodes = [&](const std::string& text) {
    return Codes(
        R"({\stylesheet{Normal;}{\s1 Firm;}}{\header{\s1{\field{\*\fldinst STYLEREF Firm}{\fldrslt Smith}}}})"
        R"({\s1 Smi{\b th}\par\par}a\par)" +
        text);
  };
  // The name is split by bold text and followed by an empty paragraph of the same style, and
  // neither counts as a difference. The paragraph in the footnote is ignored too. With Jones in
  // the body, the header must not claim Smith on all pages.
  EXPECT_THAT(getCodes(R"({\footnote\s1 b}c)"), HasSubstr("'Smith' END_HEADER"));
  EXPECT_THAT(getCodes(R"(\s1 Jones)"), testing::Not(HasSubstr("'Smith' END_HEADER")));
}

TEST_F(ReaderTest, LogosInHeadersComeLast) {
  Hide({TF_OK_BRIXA_OBJECT, TF_DEFINE_BRIXA_OBJECT});
  // The header with text is sent first, although the picture belongs to an earlier section. The
  // picture follows after the whole body, in a second HEADER.
  Expect({{R"({\headerf{\pict\pngblip 00}}a\sect\sectd{\header Title}b)",
           "HEADER 'Title' END_HEADER 'a' PAGE_BREAK RECORD_NEW 'b' HEADER BRIXA_OBJECT({}) END_HEADER"}});
}

TEST_F(ReaderTest, NumbersNotesLikeWord) {
  Hide({TF_CHARFORMAT});
  // Only marks with \chftn use up a number, so the asterisk leaves 2 for the last note. \ftnalt
  // makes an endnote, which has a count of its own in Roman numerals.
  const std::string notes =
      R"(a{\super\chftn}{\footnote b}c{\super *}{\footnote d}e{\super\chftn}{\footnote\ftnalt f}g{\super\chftn}{\footnote h})";
  const auto note = [](const std::string& text, const std::string& mark) {
    return " POPUP_LINK({}) '" + text + "' START_LINK_TEXT '" + mark + "' END_LINK ";
  };
  Expect({{notes, "'a'" + note("b", "1") + "'c'" + note("d", "*") + "'e'" + note("f", "i") + "'g'" +
                      " POPUP_LINK({}) 'h' START_LINK_TEXT '2' END_LINK"}});
}

TEST_F(ReaderTest, Pictures) {
  Hide({TF_OK_BRIXA_OBJECT});
  // Sizes of metafiles are in hundredths of a millimeter: 2540 is one inch, or 1440 twips. The
  // goal height 1441 at 50 percent gives 720 after rounding down. Line ends and spaces may split
  // the hex digits, so "0", "1" and "02" are the bytes 1 and 2. The digits of \blipuid aren't
  // picture data.
  EXPECT_EQ(Codes("{\\pict\\wmetafile8\\picw2540\\pich2540\\pichgoal1441\\picscaley50\\brdrt\\brdrs{\\*"
                  "\\blipuid 77}0\r\n1 02}"),
            "DEFINE_BRIXA_OBJECT({type='wmf' handler='Metafile' width=1440 height=1440}) "
            "BRIXA_OBJECT({width=1440 height=720 topBorder={width=15}})");
  ASSERT_EQ(files_.size(), 1u);
  EXPECT_EQ(files_[0].second, "\1\2");
  // The reader must not leave its temporary folder behind.
  EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(files_[0].first).parent_path()));

  // In \wbitmap each row of two pixels fills two bytes, highest bit first: 80 is white and black,
  // 40 is black and white. After \bin3 exactly three bytes are data, even if they are braces or a
  // backslash.
  Codes("{\\pict\\dibitmap0 " + ToHex(RedBitmap()) +
        R"(}{\pict\wbitmap0\picw2\pich2 80004000}{\pict\pngblip\bin3 }\{})"
        R"({\pict\pngblip{\*\blipuid 77}{\bin1 x}})");
  ASSERT_EQ(files_.size(), 4u);
  EXPECT_EQ(files_[0].second, platform::MakeBitmapFile(RedBitmap()));
  EXPECT_THAT(platform::DecodeBitmap(*platform::ExtractPackedBitmap(files_[1].second))->pixels,
              ElementsAre(0xFFFFFFFF, 0xFF000000, 0xFF000000, 0xFFFFFFFF));
  EXPECT_EQ(files_[2].second, "}\\{");
  EXPECT_EQ(files_[3].second, "x");

  const std::string icon = R"({\pict\pngblip 00})";
  // Equal pictures share one definition, which keeps a repeated icon from filling the output.
  EXPECT_EQ(Codes(icon + icon + icon),
            "DEFINE_BRIXA_OBJECT({handler='Picture'}) BRIXA_OBJECT({}) BRIXA_OBJECT({}) BRIXA_OBJECT({})");

  HideDefinitions();
  const std::string png = R"({\pict\pngblip\picwgoal1 00})", other = R"({\pict\wmetafile8\picwgoal2 00})";
  // The size of a shape is the difference of its edges: 5 - (-9) = 14 wide and 8 - 1 = 7 high. The
  // fallback in \shprslt has width 2, so the codes tell which of the two was used.
  const auto shape = [&](const std::string& content) {
    return R"({\shp{\*\shpinst\shpleft-9\shptop1\shpright5\shpbottom8{\sp{\sn x}{\sv 1}})" + content +
           R"(}{\shprslt )" + other + "}}";
  };
  // Files often store a picture twice, for new and old readers. The widths 1 and 2 show that the
  // reader takes the first version it can use and never both: \macpict without data gives way to
  // \nonshppict, but with a size and no alternative it is kept. Text boxes and pictures of shapes
  // survive within \deleted text, while the text around them goes.
  Expect({{R"(\qc{\*\shppict)" + png + R"(}{\nonshppict)" + other + "}",
           "PARAFORMAT({alignment=1}) BRIXA_OBJECT({width=1})"},
          {R"({\*\shppict{\pict\macpict 00}}{\nonshppict)" + other + "}", "BRIXA_OBJECT({width=2})"},
          {shape(R"({\sp{\sn pib}{\sv )" + png + "}}") + shape(""),
           "BRIXA_OBJECT({width=14 height=7}) BRIXA_OBJECT({width=2})"},
          {"a" + shape(R"({\shptxt b\par})") + "c", "'a' RECORD_NEW 'b' RECORD_NEW 'c'"},
          {R"(a{\deleted b)" + shape(R"({\shptxt c{\deleted d}\par})") + "e}f",
           "'a' RECORD_NEW 'c' RECORD_NEW 'f'"},
          {R"(a{\deleted b)" + shape(R"({\sp{\sn pib}{\sv )" + png + "}}") + R"({\mmath{\mmathPict )" + png +
               "}}}",
           "'a' BRIXA_OBJECT({width=14 height=7})"},
          {R"(a{\*\do\dptxbx{\dptxbxtext b\par}\dpx1}c)", "'a' RECORD_NEW 'b' RECORD_NEW 'c'"},
          {R"(\trowd\cellx9\intbl)" + shape(R"({\shptxt\pard b\par})") + R"(c\cell\row)",
           "BEGIN_TABLE(-, 0x1000) BEGIN_ROW BEGIN_CELL({}) 'b' END_PARA 'c' END_TABLE({columns=[9]})"},
          {R"({\*\shppict{\pict\macpict\picwgoal1 00}}b)", "BRIXA_OBJECT({width=1}) 'b'"},
          {shape(R"({\sp{\sn gtextUNICODE}{\sv Big\'0d\'0aSale}})"), "'Big  Sale'"},
          {R"(a{\mmath{\*\moMath{\mr x}{\mmathPict{\*\shppict)" + png + R"(}{\nonshppict)" + other + "}}}}b",
           "'a' BRIXA_OBJECT({width=1}) 'b'"},
          {R"({\pict\dibitmap0 00}{\pict\jpegblip}a)", "'a'"}});
  EXPECT_THAT(TakeLog(), IsEmpty());
  // Equations and fields that can't be shown are left out with a message, but a drop-down field
  // without form data still has its result.
  Expect({{R"(a{\mmath{\*\moMathPara{\*\moMath{\mr x}}}}{\field{\*\fldinst EQ \\f(1,2) }{\fldrslt {} }})"
           R"({\field{\*\fldinst FORMCHECKBOX}}{\field{\*\fldinst FORMDROPDOWN}{\fldrslt red}}b)",
           "'a redb'"}});
  EXPECT_THAT(TakeLog(),
              ElementsAre(HasSubstr("equation"), HasSubstr("'EQ \\f(1,2)'"), HasSubstr("FORMCHECKBOX")));
  // Builds a form field with two entries, red and a second one, and the old result. \b stands in
  // the instruction, so the new text must take its format from there.
  const auto form = [](const std::string& keyword, const std::string& data) {
    return R"({\field{\*\fldinst{ )" + keyword + R"( }{\b{\*\datafield 65}{\*\formfield{\fftype1)" + data +
           R"({\*\ffname Box}{\*\ffl red}{\*\ffl gr\'fcn}}}}}{\fldrslt old}}.)";
  };
  // \ffres25 means that nothing was chosen, and \ffdefres decides: 0 leaves the box empty, 1
  // selects the second entry. \ffres2 lies beyond the two entries, so the old result is used, as
  // it is for text fields.
  Expect(
      {{form("FORMCHECKBOX", R"(\ffres1\ffdefres0)") + form("FORMCHECKBOX", R"(\ffres25\ffdefres0)"),
        "CHARFORMAT({bold=1}) '[x]' CHARFORMAT({}) '.' CHARFORMAT({bold=1}) '[ ]' CHARFORMAT({}) '.'"},
       {form("FORMDROPDOWN", R"(\ffres0\ffdefres1)"), "CHARFORMAT({bold=1}) 'red' CHARFORMAT({}) '.'"},
       {form("FORMDROPDOWN", R"(\ffres25\ffdefres1)"), "CHARFORMAT({bold=1}) 'gr\\xFCn' CHARFORMAT({}) '.'"},
       {form("FORMDROPDOWN", R"(\ffres2)") + form("FORMTEXT", R"(\ffres0)"), "'old.old.'"}});
  EXPECT_THAT(TakeLog(), IsEmpty());
  EXPECT_EQ(Codes(png + "a", "{Options:Picture=0}"), "'a'");
  answers_ = {{TF_DEFINE_BRIXA_OBJECT, TFERR_NOT_MADE}};
  EXPECT_EQ(Codes(png + "a"), "'a'");
  // The receiver has the picture already, so neither a definition nor a file is made, but the
  // reference still goes out.
  answers_ = {{TF_OK_BRIXA_OBJECT, TFERR_TAKEN_WITHOUT_DATA}};
  EXPECT_EQ(Codes(png), "BRIXA_OBJECT({width=1})");
  EXPECT_THAT(files_, IsEmpty());
}

// When asked whether it wants an object, the receiver can enter a path of its own in the
// definition. The reader then writes there instead of in its temporary folder, and leaves the file
// alone afterwards.
TEST_F(ReaderTest, WritesObjectToFileThatReceiverSpecifies) {
  HideDefinitions();
  const char* path = "mine";
  printer_.getResult = [&](const flt::Code& code) {
    // The lambda captures path by reference, so the assignment below redirects the next import.
    if (code.code == TF_OK_BRIXA_OBJECT) code.NumberAs<FLTOBJECTDEF>()->file = path;
    return 0;
  };
  Codes(R"({\pict\pngblip 41})");
  EXPECT_EQ(Get(path), "A");
  // /dev/full is a device and not a folder, so the file can't be created, and the import has to
  // end with an error.
  path = "/dev/full/none";
  EXPECT_THAT(Codes(R"({\pict\pngblip 41})"), EndsWith("=> -903"));
}

TEST_F(ReaderTest, EmbeddedObjects) {
  const auto object = [](const std::string& data, const std::string& result, const char* kind = "objemb") {
    // The inner parentheses matter: they make a std::string first, as two character pointers can't
    // be added.
    return R"({\object\)" + (kind + (R"({\*\objclass X}\objw10\objh5{\*\objdata )" + ToHex(data))) +
           R"(}{\result )" + result + "}}";
  };
  // These differ only in the picture. An object with one replaces the result; an object without
  // one needs the result to show anything.
  const std::string whole = BeginEmbeddedObject("X", "data") + MetafilePicture(),
                    bare = BeginEmbeddedObject("X", "data") + NoPicture();
  const std::string link = BeginLinkedObject("X", "/source") + MetafilePicture();
  const std::string placed = "OLE_OBJECT({width=10 height=5})";
  Hide({TF_OK_OLE_OBJECT});
  EXPECT_EQ(Codes(object(link, "r", "objlink")),
            "DEFINE_OLE_OBJECT({flags=1 width=10 height=5 version=256}) " + placed);
  // The data of a link is stored unchanged, unlike that of the embedded objects below.
  EXPECT_EQ(files_.at(0).second, link);

  HideDefinitions();
  // A picture in the result becomes the picture of an object that lacks one, and then the text of
  // the result is dropped. Damaged data leaves only the result.
  Expect(
      {{object(whole, "r") + "s", placed + " 's'"},
       {R"({\object\objemb a{\objclass X}{\result b}c\par d})", "'abc' RECORD_NEW 'd'"},
       {object(bare, "r"), placed + " 'r'"},
       {object("damaged", "r"), "'r'"},
       {object(bare, R"(r{\pict\wmetafile8\picw200\pich100 )" + ToHex(HalfBlackMetafile()) + "}"), placed}});
  // Looks at the last case above: its file must be a compound file with both the native data and
  // the picture from the result.
  const std::optional<ole::StorageTree> stored = ole::ReadCompoundFile(files_.at(0).second);
  EXPECT_EQ(ole::GetNativeData(stored.value()), "data");
  EXPECT_EQ(ole::FindObjectPicture(*stored).value().bytes, HalfBlackMetafile());

  EXPECT_EQ(Codes(object(whole, "r"), "{Options:OLE=0}"), "'r'");
  answers_ = {{TF_DEFINE_OLE_OBJECT, TFERR_NOT_MADE}};
  EXPECT_EQ(Codes(object(whole, "r")), "'r'");
  answers_ = {{TF_OK_OLE_OBJECT, TFERR_TAKEN_WITHOUT_DATA}};
  EXPECT_EQ(Codes(object(whole, "r")), placed);
}

// A text that can't be read as RTF at all is an error, but one that merely breaks off is closed
// properly, with its note and table, and logged.
TEST_F(ReaderTest, HandlesInvalidFiles) {
  constexpr const char* kInvalid = "Failure FRRTF:1102";
  // Each entry has the file, the codes and the start of the first message. The two deepest files
  // mark the limit: with the outer group they reach 1000 and 1001 levels, and only the second
  // fails, after the text read so far was sent.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"", " => -903", kInvalid},
      {"{\\rtx a}", " => -905", kInvalid},
      {"\r\n{\\rtf1 a}{\\rtf1 b}", "RECORD_NEW 'a'", ""},
      {"{\\rtf1 a}\\par}", "RECORD_NEW 'a'", ""},
      {"{\\rtf1{\\b a\\par}}}{\\b b}\\par}}\\par{c}",
       "RECORD_NEW CHARFORMAT({bold=1}) 'a' RECORD_NEW CHARFORMAT({bold=1}) 'b'", ""},
      {R"({\rtf1\trowd\cellx9\intbl a{\footnote b)",
       "RECORD_NEW BEGIN_TABLE(-, 0x1000) BEGIN_ROW BEGIN_CELL({}) 'a' POPUP_LINK({}) 'b' START_LINK_TEXT "
       "'1' END_LINK "
       "END_TABLE({columns=[9]})",
       "Error FRRTF:2106"},
      {"{\\rtf1" + std::string(999, '{') + "a" + std::string(1000, '}'), "RECORD_NEW 'a'", ""},
      {"{\\rtf1 a" + std::string(1000, '{') + "b" + std::string(1001, '}'), "RECORD_NEW 'a' => -905",
       kInvalid}};
  for (const auto& [file, codes, logged] : cases) {
    EXPECT_EQ(Read<FromRTF>(file), codes);
    const std::vector<std::string> log = TakeLog();
    // Cuts the message after its number, because the wording isn't the point here.
    EXPECT_EQ(log.empty() ? "" : log[0].substr(0, log[0].find(' ', log[0].find(':'))), logged) << codes;
  }
  EXPECT_EQ(ReadFile<FromRTF>("none"), " => -902");

  // Notes, results and titles nest in the reader as well. The second opening has no brace, so
  // counting groups alone wouldn't stop it, and the nesting has to end with an error before it
  // exhausts the stack.
  for (const char* opening :
       {"{\\footnote ", "\\footnote ", "{\\field{\\fldrslt ", "{\\object{\\result ", "{\\title "}) {
    std::string file = "{\\rtf1{";
    for (int i = 0; i < 3000; ++i) file += opening;
    EXPECT_THAT(Read<FromRTF>(file), EndsWith("=> -905"));
  }
  // The receiver can cancel only when it gets a status update. The many empty groups give the
  // reader enough input to send one, without adding any codes.
  answers_[TF_STATUS_UPDATE] = TFERR_CANCELLED;
  std::string many;
  for (int i = 0; i < 600; ++i) many += "{}";
  EXPECT_EQ(Codes(many), "=> -906");
}

// The environment variable ROUNDS sets the number of tests, and SAMPLES a folder with additional files.
TEST_F(ReaderTest, BalancesCodesOfDamagedFiles) {
  std::vector<std::string> files = {Get(FIXTURES "roses.rtf"), Get(FIXTURES "tulips.rtf"),
                                    "{\\rtf1" + kTables + kStyles + R"({\object{\objdata )" +
                                        ToHex(BeginEmbeddedObject("X", "a") + NoPicture()) +
                                        R"(}{\result{\pict\wbitmap0\picw2\pich2 80004000}}}})"};
  // Cutting the samples keeps the rounds short, and a file that breaks off is useful input here
  // anyway.
  if (const char* folder = getenv("SAMPLES"))
    for (const auto& entry : std::filesystem::directory_iterator(folder))
      files.push_back(Get(entry.path()).substr(0, 200'000));
  const char* const kPieces[] = {
      "{",        "}",           "\\",       "\\*",          "\\cell ",     "\\row ",
      "\\par ",   "\\footnote ", "\\field",  "\\bin9 ",      "-2147483648", "9999999999",
      "\\clvmrg", "\\clmrg",     "\\cellx",  "\\u",          "\\'",         "\\intbl",
      "\\header", "\\shptxt",    "\\result", "\\stylesheet", "\\fonttbl",   "\\super",
      "\\pict"};
  // Maps each opening code to the one that closes it. Three kinds of links share TF_END_LINK, so
  // their counts are kept together under that code.
  const std::map<TFCODE, TFCODE> ends = {{TF_BEGIN_TABLE, TF_END_TABLE},    {TF_POPUP_LINK, TF_END_LINK},
                                         {TF_JUMP_LINK, TF_END_LINK},       {TF_WWW_URL_LINK, TF_END_LINK},
                                         {TF_HEADER, TF_END_HEADER},        {TF_FOOTER, TF_END_FOOTER},
                                         {TF_CHAR_STYLE, TF_END_CHAR_STYLE}};
  std::map<TFCODE, int> open;
  // Replaces the callback of the fixture. Zero accepts each code, so the reader owes an end for
  // whatever it has begun.
  printer_.getResult = [&](const flt::Code& code) {
    if (ends.contains(code.code))
      ++open[ends.at(code.code)];
    else if (open.contains(code.code))
      --open[code.code];
    return 0;
  };
  for (int seed = 0, rounds = getenv("ROUNDS") ? atoi(getenv("ROUNDS")) : 300; seed < rounds; ++seed) {
    // std::mt19937 gives the same numbers on each platform, and the plain remainder avoids
    // distributions, which may differ. A seed therefore repeats a failure, provided that the files
    // are the same and in the same order.
    std::mt19937 random(seed);
    std::string file = files[random() % files.size()];
    for (int changes = 1 + random() % 20; changes > 0; --changes) {
      // The file can't become empty, because each replacement inserts at least one character;
      // otherwise the remainder would divide by zero.
      const size_t at = random() % file.size();
      if (random() % 4 == 0)
        file[at] = static_cast<char>(random());
      else
        file.replace(at, random() % 4, kPieces[random() % std::size(kPieces)]);
    }
    // Cuts a third of the files at a random place, to leave groups, tables and notes open at the
    // end.
    if (random() % 3 == 0) file.resize(1 + random() % file.size());
    Read<FromRTF>(file);
    // Damaged files may log anything. Emptying the log keeps messages from piling up over the
    // rounds.
    TakeLog();
    // The counts aren't reset between rounds, so the first imbalance must stop the test, or later
    // seeds would be blamed for it.
    ASSERT_THAT(open, testing::Each(testing::Pair(testing::_, 0))) << "seed " << seed;
  }
}

// Complete files contain combinations that the short bodies above don't. Formats and styles are
// hidden to keep the expected text readable.
TEST_F(ReaderTest, ReadsFilesFromLibreOffice) {
  HideDefinitions();
  Hide({TF_CHARFORMAT, TF_PARAFORMAT, TF_PARA_STYLE, TF_CHAR_STYLE, TF_END_CHAR_STYLE});
  // Reads the file directly and not through Codes, so the first RECORD_NEW stays in the result.
  const auto codes = [&](const char* file) { return WithoutNames(ReadFile<FromRTF>(file)); };
  EXPECT_EQ(
      codes(FIXTURES "roses.rtf"),
      R"(RECORD_NEW TITLE('Ros\xE9 garden', 3) AUTHOR 'Ann' END_RESOURCE(-, AUTHOR) HEADER 'Top' END_HEADER )"
      R"(APPLY_LEVEL('Heading 1') JUMPDEST('start') 'Roses' RECORD_NEW 'Caf\xE9s don\x92t' )"
      "POPUP_LINK({}) TAB 'Mostly.' START_LINK_TEXT '1' END_LINK ' sell ' "
      "WWW_URL_LINK('http://example.org/') 'them' END_LINK '.' POPUP_LINK({}) 'Why?' "
      "START_LINK_TEXT 'A1' END_LINK RECORD_NEW '1.' TAB 'Dig' RECORD_NEW '2.' TAB 'Plant'");
  EXPECT_EQ(codes(FIXTURES "tulips.rtf"),
            "RECORD_NEW APPLY_LEVEL('Heading 1') 'Tulips' RECORD_NEW BEGIN_TABLE(-, 0x1000) BEGIN_ROW "
            "BEGIN_CELL({}, 0x10000) 'Kind' BEGIN_CELL({}, 0x1000000) 'Size' BEGIN_ROW BEGIN_CELL({}) "
            "'low' BEGIN_CELL({}) 'high' END_TABLE({columns=[3213 3212 3213] alignment=0}) RECORD_NEW "
            "APPLY_LEVEL('Heading 2') 'Red ones' RECORD_NEW BRIXA_OBJECT({width=1440 height=720}) 'Look' "
            "RECORD_NEW 'Boxed' RECORD_NEW ' here'");
  EXPECT_THAT(TakeLog(), IsEmpty());
}

}  // namespace
}  // namespace rtf
