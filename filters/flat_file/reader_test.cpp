/*
 * Runs `From_TMF31` on small inputs and compares two things with what is expected: the codes that
 * reach the receiving side, printed as text by `printer_`, and the numbers of the logged messages.
 * A run that fails ends in ` => ` and the error code. Tables of cases go through `Check`, which
 * reads each text and then empties the log, so that messages don't spill into the next case. The
 * reader's codes are answered from `results_` or by a test's own `getResult`, so a test sets these
 * up, and writes the files to be included, before it reads.
 */
#include "filters/flat_file/reading/import_filter.h"

#include <gmock/gmock.h>

#include "filters/kit/strings.enu.h"
#include "filters/kit/testing/filter_fixture.h"

namespace flat {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

class ReaderTest : public flt::FilterFixture {
 protected:
  // `codes` leaves out what the common beginning produces, but `messages` has to list everything
  // that is logged for the whole input. The default therefore demands an empty log.
  struct Case {
    std::string text, codes, messages = "";
  };

  ReaderTest() {
    printer_.hiddenCodes.insert(TF_OK_31_OBJECT);
    // `operator[]` adds a zero for a code that isn't in the map, so unlisted codes are answered
    // with 0. As `insert` doesn't replace existing keys, tests must add their results before the
    // first read.
    printer_.getResult = [this](const flt::Code& code) { return results_[code.code]; };
  }
  // Returns the numbers of the messages that were logged since the last call.
  std::string TakeMessages() {
    // In a line such as `Error FRTMF:2104 (100002, 6)`, the four characters after the first colon
    // are the number. Two such lines give "2104 2104".
    std::string numbers;
    for (const std::string& line : TakeLog())
      numbers += (numbers.empty() ? "" : " ") + line.substr(line.find(':') + 1, 4);
    return numbers;
  }
  // The space between `codesBefore` and `codes` is left out if either is empty, so a case that
  // adds no codes expects exactly `codesBefore`.
  void Check(const std::vector<Case>& cases, const std::string& before, const std::string& codesBefore,
             const char* options = "") {
    for (const auto& [text, codes, messages] : cases) {
      EXPECT_EQ(Read<From_TMF31>(before + text, options),
                codesBefore + (codes.empty() || codesBefore.empty() ? "" : " ") + codes)
          << text;
      EXPECT_EQ(TakeMessages(), messages) << text;
    }
  }

  std::map<TFCODE, int32_t> results_ = {{TF_OK_31_OBJECT, TFERR_NOT_HANDLED}};
};

// The writer never uses these forms of codes, but people do when they write flat files by hand.
TEST_F(ReaderTest, ReadsHandwrittenForms) {
  // Lengths without a unit are inches and arrive in twips: 1.5 becomes 1.5 * 1440 = 2160, 1.5 CM
  // becomes 850, and 10pt becomes 10 * 20 = 200. Fractions are cut off, so 100.9tw gives 100.
  // Colors keep red in the lowest byte: 1,2,3 becomes 0x30201. A doubled `<` stands for one
  // character, and line breaks and the tab after them add no text. Of the branches of an `<IF>`,
  // just the first one that applies is read.
  Check(
      {{"a<<b<<<BD+>c\r\n\td<CH:$41><CH:66>", "'a<b<' CHARFORMAT({bold=1}) 'cdAB'"},
       {"<UN:2+><PT:10.55><FC:255,0,0>a<UN:2><PT><FC:>b",
        "CHARFORMAT({underline=2 size=211 color=0xFF}) 'a' CHARFORMAT({}) 'b'"},
       {"<BP:1.5><AP:1.5 CM><LH:10pt><LW:100.9tw><KN>a<HR>",
        "'a' PARAFORMAT({lineHeight=200 width=100 spaceBefore=2160 spaceAfter=850 keepWithNext=1}) END_PARA"},
       {"<IN:1,0,-0.5><TS:right,RT,DO;1,NM,NO>",
        "PARAFORMAT({leftIndent=1440 rightIndent=0 firstIndent=-720 tabs=[{position=1440} {position=32767 "
        "kind=34}]})"},
       {"<CS:A>a<CS:B c ><PN:Y><RD,7:Top,CH>b<BH>c<EH>",
        "CHAR_STYLE('A') 'a' END_CHAR_STYLE('A') CHAR_STYLE('B c ') PEN('Y') CUSTOM_HEADING "
        "END_CHAR_STYLE('B c ') END_PEN('Y') "
        "RECORD_NEW('Top', #7) 'b' CUSTOM_HEADING(-, 1) 'c' CUSTOM_HEADING(-, 2)"},
       {"<PT:1><HR>a<PT><RD><TA><RO><CE><PT:2></CE></TA>",
        "CHARFORMAT({size=20}) END_PARA 'a' RECORD_NEW CHARFORMAT({}) BEGIN_TABLE({}) BEGIN_ROW "
        "BEGIN_CELL({}) "
        "CHARFORMAT({size=40}) END_TABLE"},
       {"<RD;ID:1.2><RD,12 Monkeys>", "RECORD_NEW(-, #2.1.0.0) RECORD_NEW('12 Monkeys')"},
       {"<IF:5>a<ei:4>b<EI:3>c</IF><IF:Law>d</IF><IF:Tax>e</if><CM>f</cm>", "'bd' COMMENT('f')"},
       {"<BD+><NT:\"T\",FD:F>a<CM>b</CM></NT>c",
        "NOTE({title='T' field='F'}) 'a' COMMENT('b') END_NOTE CHARFORMAT({bold=1}) 'c'"},
       {"<PW>a<LT>b</PW>", "POPUP_LINK 'a' START_LINK_TEXT 'b' END_LINK"},
       {"<OL:S,Map,ZM,ID:9,\"o.tav\"></OL>",
        "OBJECT_LINK({style='S' object='Map' fitsWindow=1 infobaseId=#9 locator='o.tav'}) END_LINK"},
       {"<UX:T,a<b>\">\"<<>", "EXTENSION('T', 'a<b>\">\"<<')"},
       {"<TA><RO:HE><CE:JU:RT>a</TA>",
        "BEGIN_TABLE({}) BEGIN_ROW(-, 1) BEGIN_CELL({}) 'a' PARAFORMAT({alignment=2}) END_TABLE"},
       {"<OB:Old,Bitmap,1;SD:1,2,3>", "BRIXA_OBJECT('Old', {width=1440 shade={pattern=1 color=0x30201}})"},
       {"<IX+>a<IX->b<IX><IX+>",
        "DEFINE_FIELD('Index All', {mode=3 char={} type=1 indexOptions=6}) FIELD('Index All') 'a' "
        "END_FIELD('Index All') "
        "DEFINE_FIELD('Index None', {mode=3 char={} type=1}) FIELD('Index None') 'b' END_FIELD('Index None') "
        "FIELD('Index All')"},
       {"<AU:\"A \"\"<B\"><SU:c>", "AUTHOR 'A \"<B' END_RESOURCE SUBJECT 'c' END_RESOURCE"}},
      "<RD>", "RECORD_NEW", "{Options:[IF]Law=1}");
  // With `StyleSheet=1`, definitions are read without any `<RD>` before them. The text of a
  // comment is dropped here, while the table above passes it on.
  Check({{"<LN:A;B><LE:A,B,BD+:IN:LF:1,RP-><RN:FD:a,b><XX:OD:n,c>",
          "ADD_LEVEL('A') ADD_LEVEL('B') END_LIST "
          "DEFINE_LEVEL_STYLE('A', {mode=3 char={bold=1} para={leftIndent=1440} nextKind=1 nextName='B'}) "
          "RENAME_FIELD('a', 'b') REMOVE_CLASS_OBJECT({className='c' name='n'})"},
         {"<FE:D,DT,IX:TF,DT,\"M/D\",IT+><FE:U,UR:9,EX>",
          "DEFINE_FIELD('D', {mode=1 char={italic=1} type=4 indexOptions=128 picture='M/D'}) "
          "DEFINE_FIELD('U', {mode=1 char={} type=9 indexOptions=1})"},
         {"<DF:FT:Arial><RC:AP><CM>no</CM>",
          "PROPERTY_TAV_FONT('Arial', 0x10100C8) RECONCILE_OPTION({kind=1 value=7}, 1)"}},
        "", "", "{Options:StyleSheet=1}");
}

TEST_F(ReaderTest, ReportsEachErrorOnceAndContinues) {
  // Reading goes on after each of these mistakes, except for the zero byte at the end, which stops
  // it with -903. Measurements out of range are limited: -1 becomes 0 and 40000t becomes 32767. A
  // first-line indent may be negative, but one that reaches beyond the left indent (1440 - 2880 =
  // -1440) is reported and still passed on. A new `<RD>` closes whatever is open and logs 2114 for
  // each code that it had to close.
  Check(
      {{"a<b<ABC", "'a<b<ABC'", "3120 3120"},
       {"<QQ:1></BD>", "':1>>'", "2103 2103"},
       {"<LN:\"a>\">b</NT></AU></TA>", "'b'", "2104 2104 2104 2104"},
       {"<JU:XY>a<JU>b<JL:S>c<CS:>d<CH:7><CH:A>", "'abcd'", "2105 2110 2111 2113 2118 2113"},
       {"<CS:\"open\nb\1", "'b'", "2123 2123"},
       {"<BP:-1><AP:40000t><IN:FI:-1>", "PARAFORMAT({spaceBefore=0 spaceAfter=32767 firstIndent=-1440})",
        "2118 2118"},
       {"<IN:LF:1,FI:-2>", "PARAFORMAT({leftIndent=1440 firstIndent=-2880})", "3125"},
       {"<NT><PW>a<RD>b", "NOTE POPUP_LINK 'a' START_LINK_TEXT END_NOTE RECORD_NEW 'b'", "2114 2114"},
       {"<NT>a<LT>b", "NOTE 'a' END_NOTE 'b'", "3119"},
       {"<TA>x<CM><RO></CM><RD></TA>", "BEGIN_TABLE({}) END_TABLE RECORD_NEW", "2102 2104 2114 2104"},
       {"<TA><RO><CE><NT>a<RD>b",
        "BEGIN_TABLE({}) BEGIN_ROW BEGIN_CELL({}) NOTE 'a' END_NOTE END_TABLE RECORD_NEW 'b'", "2114 2114"},
       {"<AU>a<RD><HE>b<RD>c", "AUTHOR 'a' END_RESOURCE RECORD_NEW HEADER 'b' END_HEADER RECORD_NEW 'c'",
        "2114 2114"},
       // In these names, quotation marks weren't typed twice.
       {"<JD:\"24\" flat\">a\" x<BD+>b<JD:\"c\">", "'a\" x' CHARFORMAT({bold=1}) 'b' JUMPDEST('c')", "2113"},
       {"<JD:\"24\"\">a<CS:\"x\">b", "'a' CHAR_STYLE('x') 'b'", "2113"},
       {"<JD:\"24>a 5\" b<JD:\"c\">", "'a 5\" b' JUMPDEST('c')", "2113"},
       {"<JD:\"24\" flat>a\nb", "'ab'", "2113"},
       {"<BH><RD:A><BH><EH><EH><RD,CH>", "RECORD_NEW('A') CUSTOM_HEADING(-, 2) RECORD_NEW",
        "2151 2150 3154 2153 2151"},
       {"<RD:A>a<EH>b", "RECORD_NEW('A') 'a' CUSTOM_HEADING(-, 2) 'b'", "3154"},
       {"<FD:F>a<FD:G></FD:f>b<RD>c</FD:G>",
        "FIELD('F') 'a' FIELD('G') END_FIELD('f') 'b' RECORD_NEW 'c' END_FIELD('G')", "2155"},
       {"<CM>a", "'a'", "2121"},
       {"<JD:a,ID:123456789><JD:", "", "2218 2113"},
       {"<JD", "", "2125 2110"},
       {"<JD:ch1.1><JL:S>a", "'a'", "2112 2111"},
       {"a\0b"s, "'a' => -903", "2123 1123"}},
      "<RD>", "RECORD_NEW");
  // The mark of UTF-16 counts only at the very start of a file, so this case can't share the
  // `<RD>` of the table above. The `s` suffix keeps the zero bytes, at which a plain literal would
  // end.
  Check({{"\xFF\xFE<\0R\0D\0>\0"s, " => -903", "1123"}}, "", "");
  // Faulty definitions are skipped one by one, but a record in a style sheet ends the run with
  // -905.
  Check({{"<PA:A;JU:XY;BD+><PA:A;TB><DF><FE:A,XY><UG:a,b><RC:SM><RN:OD:a,b><XX:RD,ID:1>", "",
          "2105 2105 2105 2142 3400 3401 2105 2140"},
         {"<FE:A,TX,IX:TF,PF>", "DEFINE_FIELD('A', {mode=1 char={} type=1 indexOptions=2})", "5000"},
         {"<RD>", " => -905", "1805"}},
        "", "", "{Options:StyleSheet=1}");
  // A file without any record fails. If a record follows later, the text before it is merely
  // dropped and reported once.
  Check({{"Dear <reader>,\n<HR>\n", " => -905", "1806"}, {"a<RD>b", "RECORD_NEW 'b'", "2102"}}, "", "");

  Read<From_TMF31>("<RD>" + std::string(100000, '\n') + "<CM>\n</CM> <PA:x>");
  EXPECT_THAT(TakeLog(), ElementsAre("Error FRTMF:2104 (100002, 6) Code '<PA>' is not valid here."));
}

TEST_F(ReaderTest, RespondsToResultsOfReceivingFilter) {
  // A result of 1 means something different for each code: the header's text is skipped along with
  // its end, the author's text is sent between DISABLE and ENABLE, and the hard space is followed
  // by an ordinary one.
  results_.insert({{TF_HEADER, 1},
                   {TF_AUTHOR, 1},
                   {TF_DEFINE_NAMED_POPUP, TFERR_KEPT},
                   {TF_NOTE, TFERR_REFUSED},
                   {TF_DATA_LINK, TFERR_NOT_DEFINED},
                   {TF_END_LINK, TFERR_REFUSED},
                   {TF_HARD_SPACE, 1}});
  Check({{"<HE>a</HE><AU>b</AU><HS>", "HEADER AUTHOR DISABLE 'b' ENABLE HARD_SPACE ' '"},
         {"<DP:\"P\">a</DP>", "DEFINE_NAMED_POPUP({title='P'}) DISABLE 'a' ENABLE"},
         {"<NT>a</NT>", "NOTE 'a' END_NOTE", "2150"},
         {"<DL:,Lost>a<EL>b<EL>", "DATA_LINK('Lost', '') 'a' END_LINK 'b' END_LINK", "2104"}},
        "<RD>", "RECORD_NEW");

  // Records the order of calls for saved text. From here on, `results_` is no longer consulted.
  std::vector<std::pair<TFCODE, uintptr_t>> received;
  printer_.getResult = [&](const flt::Code& code) {
    // The receiver hands its number back through the code's data. Deriving it from
    // `received.size()` makes the number show how many calls came before.
    if (code.code == TF_RESERVED_D1) *const_cast<uintptr_t*>(code.DataAs<uintptr_t>()) = received.size() + 1;
    if (code.code == TF_RESERVED_D3 || code.code == TF_RESERVED_D4)
      received.emplace_back(code.code, code.number);
    return 0;
  };
  Read<From_TMF31>("<RD><DW><DD>a</DD><DW><DD>b</DD>");
  // The last number is 3 because two entries had been received when the second text was saved, so
  // the first text's D4 came before the second D1. The outer parentheses keep the macro from
  // splitting the braces at their commas.
  EXPECT_EQ(received, (decltype(received){{TF_RESERVED_D3, 1}, {TF_RESERVED_D4, 1}, {TF_RESERVED_D4, 3}}));
}

TEST_F(ReaderTest, RepeatsSavedTextIfReceiverCannotStoreIt) {
  results_.insert({{TF_RESERVED_D1, TFERR_NOT_HANDLED}, {TF_DEFINE_NAMED_POPUP, TFERR_NOT_HANDLED}});
  // The two popups link to each other, and B spells the other name in lower case. Expanding them
  // must therefore notice the cycle regardless of case.
  const std::string a = "<DP:\"A\">a<PX:,B>x<EL></DP>", b = "<DP:\"B\">b<PX:,a>y<EL></DP>";
  // Text that the receiver can't store is read once with output disabled and then again at each
  // use. Its error is still logged only once. When A is expanded, the text of B follows inside it,
  // but B's link back to A leaves just its text, 'y'. In a header, and before the popup is
  // defined, the link stays a NAMED_POPUP_LINK.
  Check({{"<DD>a<JU:XY><DW>b</DD>c<DW><IT+>d<DW>e",
          "RESERVED_D1 DISABLE 'ab' ENABLE RESERVED_D2 'cab' CHARFORMAT({italic=1}) 'dab' "
          "CHARFORMAT({italic=1}) 'e'",
          "2105"},
         {a + b + "<PX:S,A>c<EL><HE><PX:,A>d<EL></HE>",
          "DEFINE_NAMED_POPUP({title='A'}) DISABLE 'a' NAMED_POPUP_LINK('B', '') 'x' END_LINK ENABLE "
          "DEFINE_NAMED_POPUP({title='B'}) DISABLE 'b' NAMED_POPUP_LINK('a', '') 'y' END_LINK ENABLE "
          "POPUP_LINK({style='S' title='A'}) 'a' POPUP_LINK({style='' title='B'}) 'by' END_LINK "
          "START_LINK_TEXT 'x' END_LINK START_LINK_TEXT 'c' END_LINK HEADER NAMED_POPUP_LINK('A', '') 'd' "
          "END_LINK END_HEADER"},
         {"<PX:,A>c<EL>" + a,
          "NAMED_POPUP_LINK('A', '') 'c' END_LINK DEFINE_NAMED_POPUP({title='A'}) NOTE({title='A'}) 'a' "
          "NAMED_POPUP_LINK('B', '') 'x' END_LINK END_NOTE"}},
        "<RD>", "RECORD_NEW");

  printer_.hiddenCodes.insert(TF_TEXT);
  // Six uses of 15 MB would repeat about 94 million characters. The reader has to report this, and
  // only once.
  Read<From_TMF31>("<RD><DD>" + std::string(15 << 20, 'a') + "</DD><DW><DW><DW><DW><DW><DW>");
  EXPECT_EQ(TakeMessages(), "2172");
}

TEST_F(ReaderTest, FindsFilesNextToIncludingFileAndPreventsCycles) {
  std::filesystem::create_directory("Bücher");
  // Names in this file are relative to its own folder, not to that of the input. It also includes
  // itself, which must not recurse.
  WriteTestFile("Bücher/law.def",
                "<OD:FO:Map,Bitmap,\"MAP.BMP\"><OD:IP:P,\"map.bmp\"><OD:IP:Q,none><DI:\"law.def\">");
  WriteTestFile("Bücher/map.bmp", "xy");
  WriteTestFile("Bücher/more.tmf", "<RD>b<FI:\"../input\">\0"s);
  const std::string object =
      "('Map', {file='" + folder_ + "/B\\xC3\\xBCcher/map.bmp' originalFile='MAP.BMP' handler='Bitmap'})";
  // The three messages 3106 come from the file that includes itself, from its second inclusion,
  // and from the way back to the input. A zero byte ends only the included file, so 'c' still
  // follows. Paths stay in UTF-8 (`\xC3\xBC`), while text becomes Windows-1252 (`\xE9`).
  Check(
      {{"\xEF\xBB\xBF<DI:\"bücher\\LAW.DEF\"><DI:\"Bücher/law.def\"><RD>é←<FI:\"Bücher/more.tmf\">c<FI:none>",
        "OK_BRIXA_OBJECT" + object + " DEFINE_BRIXA_OBJECT" + object +
            " DEFINE_PROPERTY('P', {data='xy'}) RECORD_NEW '\\xE9<-' RECORD_NEW 'bc'",
        "2500 3106 3106 3106 2123 1123 2107"}},
      "", "");
  // With this option a missing file ends the run, whereas above it was only reported as 2107.
  EXPECT_EQ(Read<From_TMF31>("<FI:none><RD>", "{Options:FailFNF=1}"), " => -902");
  EXPECT_EQ(Read<From_TMF31>("<FI:\"/dev/zero\"><RD>"), " => -903");
  // Neither file exists. With -1, inclusions are passed on as codes and nothing is opened.
  EXPECT_EQ(Read<From_TMF31>("<DI:a><FI:b>", "{Options:StyleSheet=-1}"), "INCLUDE_DEF('a') INCLUDE_TMF('b')");
  // Names that were copied from web pages often contain invisible characters.
  WriteTestFile("a\u200Bb", "<RD>c");
  // Inside quotation marks the invisible character belongs to the name and has to be kept to find
  // the file. Outside them it is ignored.
  EXPECT_EQ(Read<From_TMF31>("<FI:\"a\u200Bb\"\u200B><RD\uFEFF>d"), "RECORD_NEW 'c' RECORD_NEW 'd'");
}

TEST_F(ReaderTest, ReadsSharedDefinitionFileOnlyOnce) {
  // One reader parses both files, since the knowledge of what has been read lives in the reader.
  From_TMF31 reader(Start());
  WriteTestFile("law.def", "<PA:A>");
  WriteTestFile("first", "<DI:\"law.def\"><RD>"),
      WriteTestFile("second", "<DI:\"law.def\"><DI:\"./law.def\"><RD>");
  EXPECT_EQ(reader.Parse("first"), 0);
  EXPECT_EQ(printer_.TakeText(), "DEFINE_PARA_STYLE('A', {char={} para={}}) RECORD_NEW");
  EXPECT_EQ(TakeMessages(), "");
  // The style isn't defined again. Meeting the file for the first time in this run is silent; the
  // second mention, which reaches the same file through "./", is reported.
  EXPECT_EQ(reader.Parse("second"), 0);
  EXPECT_EQ(printer_.TakeText(), "RECORD_NEW");
  EXPECT_EQ(TakeMessages(), "3106");
}

TEST_F(ReaderTest, FindsUnicodeFileNamesInUtf8Files) {
  // "o?.png" is what the first name turns into in Windows-1252. If names were converted before the
  // search, the reader would find this file instead.
  WriteTestFile("ő日.png", "right"), WriteTestFile("o?.png", "wrong"), WriteTestFile("ő\"→.png", "quoted"),
      WriteTestFile("őe\u0301b", "bare");
  WriteTestFile("ő.def", "<CM>ő→</CM><OD:IP:A, \"ő日.png\"><OD:IP:B,\"ő\"\"→.png\" ><OD:IP:C,őe\u0301b>");
  // The combining accent is merged with its letter in text, giving `\xE9`, but must stay separate
  // in file names.
  EXPECT_EQ(Read<From_TMF31>("<DI:\"ő.def\"><RD>e\u0301<FI:\"ő日.png\">"),
            "DEFINE_PROPERTY('A', {data='right'}) DEFINE_PROPERTY('B', {data='quoted'}) "
            "DEFINE_PROPERTY('C', {data='bare'}) RECORD_NEW '\\xE9right'");
}

TEST_F(ReaderTest, ReportsFilesIncludedFromOtherFolders) {
  for (const char* folder : {"book", ".keys"}) std::filesystem::create_directory(folder);
  inputName_ = "book/input";
  for (const char* file : {"key", "letter", "words", "book/own", ".keys/private"}) WriteTestFile(file, "x");
  // The target is relative to the link's own folder. The link lies beside the input, but the file
  // behind it doesn't, so the warning must name "letter".
  std::filesystem::create_symlink("../letter", "book/link");
  WriteTestFile(
      "book/law.def",
      "<OD:FO:A,Bitmap,\"../key\"><OD:IP:B,\"../key\"><OD:FO:C,Bitmap,\"own\"><OD:FO:D,Bitmap,\"../none\">"
      "<OD:DL:E,txt,\"link\"><OD:DL:F,txt,\"../.keys/private\"><OD:IP:F,\"../.keys/private\">");
  // "key" is used twice but listed once, and "book/own" isn't listed at all. The file in the
  // hidden folder is left out of the codes and gets a message of its own.
  const std::string codes =
      Read<From_TMF31>("<DI:\"law.def\"><RD><FI:\"../words\"><FI:\"../.keys/private\">");
  EXPECT_EQ(codes.find("private"), codes.npos);
  const std::string files = folder_ + "/key, " + folder_ + "/letter, " + folder_ + "/words";
  EXPECT_THAT(
      TakeLog(),
      ElementsAre("Warning TavFlt:3927 " + flt::GetMessageText(msg::kTakenFromElsewhere, {files}),
                  testing::EndsWith(flt::GetMessageText(msg::kHiddenLeftOut, {folder_ + "/.keys/private"}))));
}

TEST_F(ReaderTest, LimitsNumberOfIncludedFiles) {
  // Each file includes the next one ten times, so "f9" would be read 10^10 times without there
  // being any cycle. Only a limit on the number of inclusions stops this.
  const auto ten = [](const std::string& name) {
    std::string text;
    for (int i = 0; i < 10; ++i) text += "<FI:" + name + ">";
    return text;
  };
  for (int i = 0; i < 9; ++i) WriteTestFile("f" + std::to_string(i), ten("f" + std::to_string(i + 1)));
  WriteTestFile("f9", "");
  EXPECT_EQ(Read<From_TMF31>("<RD>" + ten("f0")), "RECORD_NEW => -905");
  EXPECT_EQ(TakeMessages(), "1807");

  int updates = 0;
  printer_.getResult = [&](const flt::Code& code) {
    // Only status updates are counted, because `&&` skips the increment for other codes. The final
    // count of 100 proves that none follows the cancellation.
    return code.code == TF_STATUS_UPDATE && ++updates == 100 ? TFERR_CANCELLED : 0;
  };
  EXPECT_THAT(Read<From_TMF31>("<RD>" + ten("f0")),
              testing::EndsWith(" => " + std::to_string(TFERR_CANCELLED)));
  EXPECT_EQ(updates, 100);
}

TEST_F(ReaderTest, DetectsUtf8WithoutByteOrderMark) {
  // This is 65,531 characters. In the first text the euro sign starts at byte 4 + 2 + 65,531 =
  // 65,537, in the second block. In the second text "e" is the last byte of the first block and
  // its accent starts the next, so they can be combined only if the letter is held back.
  const std::string filling((64 << 10) - 5, 'x');
  EXPECT_EQ(Read<From_TMF31>("<RD>é" + filling + "€"), "RECORD_NEW '\\xE9" + filling + "\\x80'");
  EXPECT_EQ(Read<From_TMF31>("<RD>" + filling + "e\u0301"), "RECORD_NEW '" + filling + "\\xE9'");
  // One stray byte against one valid letter makes the file Windows-1252. In the next text valid
  // letters prevail, and the damaged bytes are read singly.
  EXPECT_EQ(Read<From_TMF31>("<RD>é\xE9"), "RECORD_NEW '\\xC3\\xA9\\xE9'");
  EXPECT_EQ(Read<From_TMF31>("<RD>éé\x96ü\xC3"), "RECORD_NEW '\\xE9\\xE9\\x96\\xFC\\xC3'");
  TakeLog();
}

TEST_F(ReaderTest, KeepsLettersAndExponentsThatWindows1252DoesNotHave) {
  // Letters of other alphabets switch the font's character set, and the previous format is
  // restored afterward. Names and titles can't carry a font, so they get question marks, reported
  // once per input. The exponent's size is three quarters of 160, which is 120.
  Check({{"é<<ЖЖ 2<BD+>Ж<BD>a<JD:\"Ж\">",
          "'\\xE9<' CHARFORMAT({font='Times New Roman' family=1 charSet=204}) '\\xC6\\xC6 2' "
          "CHARFORMAT({bold=1 font='Times New Roman' family=1 charSet=204}) '\\xC6' CHARFORMAT({}) 'a' "
          "JUMPDEST('?')",
          "3127"},
         {"<PT:8>5·10⁻³ mol",
          "CHARFORMAT({size=160}) '5\\xB710' CHARFORMAT({size=120 offset=-60}) '-3' CHARFORMAT({size=160}) "
          "' mol'"},
         {"<FT:Arial,SN>kΩ<HR>",
          "CHARFORMAT({font='Arial' family=2 charSet=1}) 'k' CHARFORMAT({font='Arial' family=2 charSet=161}) "
          "'\\xD9' CHARFORMAT({font='Arial' family=2 charSet=1}) END_PARA"},
         {"<TT:\"Ω\"><AU>Ж</AU>日", "TITLE('?') AUTHOR '?' END_RESOURCE '?'", "3127"}},
        "<RD>", "RECORD_NEW");
}

TEST_F(ReaderTest, RecognizesFlatFiles) {
  const std::pair<std::string, ISMYFILE> kCases[] = {{"\xEF\xBB\xBF\r\n <RD>", ISMYFILE_YES},
                                                     {"<BD+>", ISMYFILE_UNDECIDED},
                                                     {"<html>", ISMYFILE_NO},
                                                     {"ab\0"s, ISMYFILE_NO},
                                                     {"", ISMYFILE_UNDECIDED}};
  // Codes without a record, like an empty file, leave the answer open. A zero byte or a foreign
  // tag rules the format out.
  for (const auto& [bytes, answer] : kCases)
    EXPECT_EQ(IsFlatFile({&tool_, nullptr, WriteTestFile("file", bytes)}), answer) << bytes;
}

TEST_F(ReaderTest, ReadsDeeplyNestedAndUnclosedCodes) {
  // The last entry opens four codes per round, 20,000 in all. The text at the end must still come
  // through.
  for (const char* code : {"<PW>", "<CM>", "<IF:9>", "<TA><RO><CE><NT>"}) {
    std::string text = "<RD>";
    for (int i = 0; i < 5000; ++i) text += code;
    EXPECT_THAT(Read<From_TMF31>(text + "end"), HasSubstr("'end'")) << code;
  }
}

TEST_F(ReaderTest, FailsIfIncludedFileChangesWhileBeingRead) {
  WriteTestFile("inner", "<RD>old<RD>old");
  // Rewrites the included file at each piece of text. The reader must then fail instead of mixing
  // the old and the new content.
  printer_.getResult = [](const flt::Code& code) {
    if (code.code == TF_TEXT) WriteTestFile("inner", "<RD>new");
    return 0;
  };
  EXPECT_THAT(Read<From_TMF31>("<RD>a<FI:inner>b"), testing::EndsWith("=> -903"));
}

}  // namespace
}  // namespace flat
