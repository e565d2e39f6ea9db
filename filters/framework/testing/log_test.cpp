/*
 * Checks what becomes of a message on its way from a filter or a direct call to the log callback,
 * the error text or the report infobase. Tests either call Log with a text whose leading number
 * selects the class, or run a conversion and inspect what the fixture's callbacks have collected.
 * The severity limit, the callback and the settings belong to the tool session, so the order of
 * the calls within a test matters.
 */
#include "filters/kit/filter.h"
#include "framework_fixture.h"

namespace framework {
namespace {

using testing::Pair;

class LogTest : public FrameworkTest {
 protected:
  void Log(const char* text, const tagFLTPOSINFO* position = nullptr) {
    TavFlt_LogMessageA(tool_, position, text, 0, 0);
  }
};

TEST_F(LogTest, AddsInputPositionToFilterMessages) {
  ConvertCodes("EXTENSION('X') 'x'");
  EXPECT_THAT(log_, Contains(Pair(FLTLOG_SOURCE, "source")));
  EXPECT_THAT(
      TakeProblems(),
      ElementsAre("Error ToTav:2502 (12, 5) TFX_EXTENSION (type X) must be converted via Chain filter."));
}

TEST_F(LogTest, WarningWithoutPositionNamesItsFile) {
  WriteTestFile("a.cod", "TEXT('x')");
  // The limit of 3 belongs to the step and lets warnings through, while Warn belongs to the
  // source. The warning carries no position, so the source entry before it is what names the file.
  EXPECT_EQ(RunStep("Convert", "{Options:FltOpt_LogMesType=3}", {{"a.cod", "Codes", "{Options:Warn=1}"}},
                    {{"out"}}),
            0);
  ASSERT_EQ(log_.size(), 3u);
  EXPECT_EQ(log_[1], std::pair(FLTLOG_SOURCE, std::string("a.cod")));
  EXPECT_EQ(log_[2].second, "Warning Test:3000 odd");
}

TEST_F(LogTest, CountsMessagesAndHidesHigherClasses) {
  const tagFLTPOSINFO position{.column = 3};
  // This text is still unfinished when the next message arrives. It must be delivered first, as a
  // line of its own with type 0.
  tool_->report.Text("pending");
  Log("@6000,;line", &position);
  TavFlt_RegisterLogSeverity(tool_, FLTLOG_FAILURE, FLTLOG_TELL_SUPPRESSED);
  // The thousands digit gives the class: 2000 is an error (2) and 4000 a notice (4). Above the
  // limit, the error arrives as a null text and the notice not at all, though it is still counted.
  // For column 3, the marker line has two blanks before the caret and type 100 + 6.
  for (const char* text : {"@A:2000,;error", "@A:4000,;notice", "plain"}) Log(text);
  EXPECT_THAT(log_, ElementsAre(Pair(0, "pending"), Pair(6, "line"), Pair(106, "  ^"), Pair(2, "(null)"),
                                Pair(0, "plain")));
  EXPECT_EQ(TavFltX_GetLogMessageClass(tool_)->GetCount(FLTLOG_NOTICE), 1u);

  // Without a callback, the failure text is still kept for TavFlt_GetErrorA. Its line break
  // becomes a blank, and the later warning doesn't replace it.
  TavFlt_RegisterLogCallBackA(tool_, nullptr, nullptr);
  Log("@A:1000,;it\nfailed");
  Log("@A:3000,;a warning");
  EXPECT_STREQ(TavFlt_GetErrorA(), "it failed");
}

TEST_F(LogTest, NamesOnlyFilesWithVisibleMessages) {
  TavFlt_RegisterLogSeverity(tool_, FLTLOG_FAILURE, 0);
  // A file is named just before its first visible message. The empty call for c shows nothing, so
  // b isn't named again after it, and d is named once although its first call has no text.
  for (const auto& [file, text] : {std::pair("a", "@A:3000,;hidden"),
                                   {"b", "@A:1000,;one"},
                                   {"c", nullptr},
                                   {"b", "@A:1000,;two"},
                                   {"d", nullptr},
                                   {"d", "@A:1000,;three"}}) {
    const tagFLTPOSINFO position{.file = file};
    Log(text, &position);
  }
  EXPECT_THAT(log_,
              ElementsAre(Pair(FLTLOG_SOURCE, "b"), Pair(1, HasSubstr("one")), Pair(1, HasSubstr("two")),
                          Pair(FLTLOG_SOURCE, "d"), Pair(1, HasSubstr("three"))));
}

TEST_F(LogTest, RestoresHighestClassAfterStep) {
  WriteTestFile("in.cod", "EXTENSION('X')");
  // The limit of 1 hides the error of this step and must not outlast it: afterwards the highest
  // class is 9 again.
  EXPECT_EQ(RunStep("Convert", "{Options:FltOpt_LogMesType=1}", {{"in.cod"}}, {{"out"}}), 0);
  EXPECT_THAT(TakeProblems(), IsEmpty());
  EXPECT_EQ(tool_->logObject->GetHighestClass(), 9u);
}

TEST_F(LogTest, LimitsProgressUpdatesAndCombinesFiles) {
  tool_->tools.Write("mSecMin", "1000000");
  // Each file covers half of the range. In the first, 36 arrives as 18 and 200 is capped to 100,
  // which gives 50. With the large mSecMin, 38 (19 overall) and the second file's 36 (50 + 18 =
  // 68) are left out.
  WriteTestFile("a", "STATUS_UPDATE(-, 36) STATUS_UPDATE(-, 38) STATUS_UPDATE(-, 200)");
  EXPECT_EQ(RunStep("Convert", nullptr, {{"a"}, {"a"}}, {{"out"}}), 0);
  EXPECT_THAT(progress_, ElementsAre(0, 18, 50, 50, 50, 100, 100));
}

TEST_F(LogTest, WritesMessagesToReportInfobase) {
  ASSERT_EQ(TavFlt_RegisterLogReportTavA(tool_, "report.tav"), 0) << TavFlt_GetErrorA();
  const tagFLTPOSINFO position{
      .kind = FLTPOS_LINE, .file = "ä.txt", .line = 1, .column = 2, .programLink = "edit %F"};
  Log("@A:2000,;wrong", &position);
  EXPECT_EQ(TavFlt_RegisterLogReportTavA(tool_, ""), 0);
  ASSERT_EQ(RunStep("Extract", nullptr, {{"report.tav", "Infobase", "{Options:}"}}, {{"out"}}), 0);
  // The source name holds the umlaut as the single byte E4, while the command, where %F has been
  // replaced, keeps the two UTF-8 bytes C3 A4.
  for (const char* piece : {"RECORD_NEW('Source')", "'\\xE4.txt'",
                            "FIELD('Error') 'Error' CHAR_STYLE('Filter Message ID') ' A:2000'",
                            "command='edit \\xC3\\xA4.txt'}) '(1, 2)' END_LINK ' wrong' END_FIELD"}) {
    EXPECT_THAT(Get("out"), HasSubstr(piece));
  }
  EXPECT_EQ(TavFlt_RegisterLogReportTavA(tool_, "no/folder.tav"), TFERR_GENERAL);
  EXPECT_THAT(TavFlt_GetErrorA(), HasSubstr("Cannot create Report Infobase because"));

  // Without this entry the style sheet of the report can't be read. The call must fail without
  // leaving bare.tav behind, which the file list below confirms.
  tool_->tools.Delete("FromFlt\\BrixaStyleSheet");
  EXPECT_EQ(TavFlt_RegisterLogReportTavA(tool_, "bare.tav"), TFERR_NO_TOOL);
  EXPECT_THAT(TavFlt_GetErrorA(), HasSubstr("ValRpt.STY' not found"));
  EXPECT_THAT(ListFiles(), ElementsAre("out", "report.tav"));
}

TEST_F(LogTest, ReadsReportStylesWithoutProblems) {
  const std::string styles = platform::GetBuildPath("bin/ValRpt.STY");
  EXPECT_EQ(RunStep("Create", nullptr, {{styles.c_str(), "BrixaStyleSheet"}}, {{"a.tav"}}), 0);
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

}  // namespace
}  // namespace framework
