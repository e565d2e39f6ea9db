// Tests how the validator's writer and the filter DropLinks handle sequences of codes.
#include "filters/kit/testing/filter_fixture.h"
#include "fixture.h"
#include "validate/document_scan/document_checker.h"

namespace validate {
namespace {

TEST_F(ValidateTest, LogsSyntaxProblems) {
  const auto text = [](size_t size) { return "'" + std::string(size, 'x') + "'"; };
  // The blanks at both ends let these pieces be joined to other codes without a separator.
  const std::string style = " PARA_STYLE('s') ", otherStyle = " PARA_STYLE('t') ",
                    note = " NOTE 'n' END_NOTE ", jump = " JUMP_LINK({destination='d'}) ";
  // The long texts lie on both sides of a limit: under Rules31=1, 3901 characters in a note and
  // 4001 in AUTHOR give 2107 and 3108, while 3900 in a popup and 4000 in a header give nothing.
  // Without the option, 3901 and 4001 pass too.
  const struct {
    std::string codes, options, numbers;
  } cases[] = {
      {"POPUP_LINK START_LINK_TEXT 'a' END_LINK NOTE END_NOTE END_NOTE", "", "3107 3107 "},
      {"POPUP_LINK 'p' START_LINK_TEXT END_LINK" + jump + note + "END_LINK END_LINK", "", "3102 3102 "},
      {"WWW_URL_LINK('u') END_LINK COMMAND_LINK('c') TAB END_LINK", "", "3102 "},
      {jump + "END_LINK", "RptErrLev=2", ""},
      {style + otherStyle + note + note + "END_PARA" + style + style + note, "", "3105 3104 "},
      {style + "POPUP_LINK" + style + "'a' RECORD_NEW" + style + "START_LINK_TEXT 'b'", "", ""},
      {"HEADER" + style + "'h' END_HEADER FOOTER" + style + "'f' END_FOOTER" + style, "", ""},
      {"HEADER" + style + otherStyle + "END_HEADER", "", "3105 "},
      {"'a' BEGIN_TABLE BEGIN_CELL 'b' END_TABLE BEGIN_TABLE END_TABLE", "", "2120 "},
      {note + "BEGIN_TABLE END_TABLE DEFINE_NAMED_POPUP({title='p'}) 'p' END_NAMED_POPUP BEGIN_TABLE", "",
       ""},
      {"DISABLE DISABLE ENABLE NOTE END_NOTE ENABLE NOTE END_NOTE", "", "3107 "},
      {text(1024) + " HEADER 'h' END_HEADER RECORD_NEW " + text(1000) +
           " NOTE 'n' RECORD_NEW TABS(-, 24) END_NOTE",
       "MaxRecordKB=1", "3101 "},
      {"NOTE " + text(3901) + " END_NOTE AUTHOR " + text(4001) + " END_RESOURCE", "", ""},
      {"NOTE " + text(3901) + " END_NOTE AUTHOR " + text(4001) + " END_RESOURCE", "Rules31=1", "2107 3108 "},
      {"POPUP_LINK " + text(3900) + " START_LINK_TEXT 'a' HEADER " + text(4000) + " END_HEADER", "Rules31=1",
       ""},
      {"JUMPDEST('')", "", "3106 "},
  };
  // Only the first step runs here, so names are not checked: the link to 'd' has no destination,
  // yet no case expects a message about that.
  for (const auto& [codes, options, numbers] : cases) {
    WriteTestFile("in.cod", "RECORD_NEW " + codes);
    ASSERT_EQ(RunValidation("ValToVDB", options, {"in.cod"}), 0) << GetLog();
    std::string found;
    for (const std::string& problem : TakeProblems()) {
      // Five characters take the blank after the four digits along. Two messages 3107 thus add up
      // to "3107 3107 ", so the comparison covers their order and their count.
      const std::string number = problem.substr(problem.find(':') + 1, 5);
      if (number != "3926 ") found += number;  // 3926: the file has no text
    }
    EXPECT_EQ(found, numbers) << codes.substr(0, 200);
  }
}

// Object a is asked for and then defined, which must not count as a double definition. Object b is
// really defined twice and gets 3414.
TEST_F(ValidateTest, CountsQuestionAndDefinitionOfObjectOnce) {
  WriteTestFile("in.cod",
                "OK_BRIXA_OBJECT('a', {handler='Picture'}) DEFINE_BRIXA_OBJECT('a', {handler='Picture'}) "
                "DEFINE_BRIXA_OBJECT('b', {handler='Picture'}) DEFINE_BRIXA_OBJECT('b', {handler='Picture'}) "
                "DEFINE_LEVEL_STYLE(-, {mode=1}) RECORD_NEW BRIXA_OBJECT('a') BRIXA_OBJECT('b')");
  ASSERT_EQ(Validate("ValToVDB", "", {"in.cod"}), 0);
  EXPECT_THAT(GetFindings(FLTLOG_WARNING), ElementsAre("b: 3414"));
}

TEST_F(ValidateTest, DropLinksRemovesOnlyBadLinks) {
  const std::string good = "JUMP_LINK({destination='good'})", bad = "JUMP_LINK({destination='bad'})";
  WriteTestFile("in.cod", "RECORD_NEW JUMPDEST('GOOD') " + bad);
  // The conversions below depend on this run: it leaves 'bad' marked in the directory, while
  // 'good' is matched by GOOD in spite of the case.
  ASSERT_EQ(Validate("ValToVDB::Links", "", {"in.cod"}), 0);
  // The destination alone doesn't decide. 'unknown' was not in the validated file, an infobaseId
  // or a locator leads to another infobase, and a link between DISABLE and ENABLE is left alone.
  const std::string kept[] = {"JUMP_LINK({destination='unknown'}) 'a' END_LINK",
                              "JUMP_LINK({destination='bad', infobaseId=#1}) 'a' END_LINK",
                              "JUMP_LINK({destination='bad', locator='other'}) 'a' END_LINK",
                              "DISABLE " + bad + " 'a' ENABLE 'b'"};
  for (const std::string& codes : kept)
    EXPECT_EQ(ConvertCodes(codes, nullptr, "{ChainFlt\\DropLinks::DropLinkText:}"), ConvertCodes(codes));

  // Text, tabs and paragraph ends go with the link, but a field code or a whole note inside it
  // stays. A link that is still open ends at RECORD_NEW or at the next link.
  const std::pair<std::string, std::string> cases[] = {
      {bad + " 'a' TAB END_PARA FIELD('f') END_LINK 'b'", "FIELD('f') 'b'"},
      {"JUMP_LINK({destination='BAD', locator=''}) 'a' RECORD_NEW 'b'", "RECORD_NEW 'b'"},
      {good + " 'a' " + bad + " 'b' END_LINK 'c'", good + " 'a' END_LINK 'c'"},
      {bad + " 'a' " + good + " 'b' END_LINK", good + " 'b' END_LINK"},
      {bad + " 'a' NOTE 'n' END_NOTE 'b' END_LINK 'c'", "NOTE 'n' END_NOTE 'c'"},
      {"NOTE " + bad + " 'n' END_NOTE 'a'", "NOTE END_NOTE 'a'"},
      {"POPUP_LINK " + bad + " 'p' START_LINK_TEXT 'a' END_LINK", "POPUP_LINK START_LINK_TEXT 'a' END_LINK"},
      {"FOOTER " + bad + " 'f' END_FOOTER 'a'", "FOOTER END_FOOTER 'a'"},
  };
  for (const auto& [codes, rest] : cases)
    EXPECT_EQ(ConvertCodes(codes, nullptr, "{ChainFlt\\DropLinks::DropLinkText:}"), ConvertCodes(rest))
        << codes;
  // Without DropLinkText only the codes of the link go, and its text 'a' stays.
  EXPECT_EQ(ConvertCodes(bad + " 'a' END_LINK", nullptr, "{ChainFlt\\DropLinks:}"), ConvertCodes("'a'"));
}

class AnswersTest : public flt::FilterFixture, CLogMessage {
 protected:
  // Sends the codes to the validator's writer, and returns the result for the last one.
  int32_t Answer(std::string_view codes, std::string_view options) {
    const flt::FilterStartInfo start = Start(options);
    tool_.logObject = this;
    tool_.stepOptions = start.options;
    // Each code that reaches the framework's side is answered as not handled, so no result from
    // there can pass for success.
    frameworkCodes_.getResult = [](const flt::Code&) { return TFERR_NOT_HANDLED; };
    ToCheckLks writer(start);
    int32_t last = 0;
    // `last` is overwritten by each code, so only the final result survives. The lambda refers to
    // locals of this call, so every call must set it anew before it sends codes.
    printer_.getResult = [&](const flt::Code& code) { return last = writer.WriteCode(code); };
    flt::SendPrintedCodes(codes, printer_.GetSink());
    return last;
  }

 private:
  uint32_t GetCount(FLTLOGTYPE) const override { return 0; }
  void ResetCounts() override {}
  uint32_t GetHighestClass() const override { return FLTLOG_ALL; }
  void SetHighestClass(uint32_t) override {}
  void SetPreMessageTfCode(TFCODE) override {}
};

TEST_F(AnswersTest, ReturnsResultsThatReadersExpect) {
  // The columns are the results without options, with Rules31=1 and with SyntaxOnly=1.
  // OK_BRIXA_OBJECT, for example, gives 116, 0 and 116, while OLE_OBJECT gives 0, 107 and 0.
  const struct {
    const char* codes;
    int32_t expected, older, syntaxOnly;
  } cases[] = {
      {"GENERATE(-, 1)", 101, 101, 101},       {"END_HEADER", 101, 101, 101},
      {"HEADER GENERATE(-, 1)", 0, 0, 0},      {"FOOTER END_FOOTER", 0, 0, 0},
      {"HEADER JUMPDEST('a')", 101, 101, 101}, {"JUMP_LINK", 104, 104, 104},
      {"DEFINE_FIELD('f')", 105, 105, 105},    {"BEGIN_TABLE", 0, 0, 0},
      {"RENAME_LEVEL('a', 'b')", 0, 0, 0},     {"OK_BRIXA_OBJECT('o', {mode=1})", 116, 0, 116},
      {"OK_31_OBJECT", 107, 0, 107},           {"OK_31_OBJECT('o', {mode=1})", 107, 116, 107},
      {"OLE_OBJECT('o')", 0, 107, 0},          {"1154", 107, 107, 107},
  };
  // Each call of Answer makes a new writer, so an open HEADER or table of one row can't change the
  // result of the next.
  for (const auto& [codes, expected, older, syntaxOnly] : cases) {
    EXPECT_EQ(Answer(codes, ""), expected) << codes;
    EXPECT_EQ(Answer(codes, "{Options:Rules31=1}"), older) << codes;
    EXPECT_EQ(Answer(codes, "{Options:SyntaxOnly=1}"), syntaxOnly) << codes;
  }
}

}  // namespace
}  // namespace validate
