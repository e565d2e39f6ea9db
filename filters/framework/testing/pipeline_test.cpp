/*
 * Runs whole conversions through the scripted Codes filter, whose sources and outputs are readable
 * lists of codes, and compares the text that comes out. A source passes its transforms and chain
 * filters, is merged with the other sources, and then passes the chain filters and transforms of
 * the output. The tests cover the order of these stages, the adaptation of later documents to
 * earlier ones, and what remains after failures, cancellation or old intermediate files. Several
 * tests depend on file times or on files from a run before, so their steps can't be reordered.
 */
#include "filters/framework/strings.enu.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/strings.enu.h"
#include "framework_fixture.h"

namespace framework {
namespace {

class PipelineTest : public FrameworkTest {};

// The filter of the source adds 1 first. For the output, A is listed before B, but the result is
// BA, since the last one listed gets the codes first. The marks stand at the end of the text, so
// they are added when the filters are flushed. The blank before the second Mark is ignored.
TEST_F(PipelineTest, RunsChainFiltersInReverseOrderAndFlushesThem) {
  EXPECT_EQ(ConvertCodes("'x'", "{ChainFlt\\Mark: Mark=1}", "{ChainFlt\\Mark::A:}{ChainFlt\\ Mark::B:}"),
            "'x1BA'");
  // Here the order comes from the settings: B has 0 and A has 5, and again the higher one acts
  // first, which gives Ab. The entry with 32 leaves no mark. The small b comes from the options
  // stored for Mark::B.
  tool_->tools.GetSubkey("ToFlt\\Codes\\ChainFlt\\Mark::A").Write("", "5");
  tool_->tools.GetSubkey("ToFlt\\Codes\\ChainFlt\\Mark::B").Write("", "0");
  tool_->tools.GetSubkey("ToFlt\\Codes\\ChainFlt\\Mark").Write("", "32");
  tool_->tools.GetSubkey("ChainFlt\\Mark::B\\Options").Write("Mark", "b");
  EXPECT_EQ(ConvertCodes("'x'", nullptr, "{Options:Any=1}"), "'xAb'");
  // An empty chain entry in the option string switches off the chain filters of the settings.
  EXPECT_EQ(ConvertCodes("'x'", nullptr, "{ChainFlt:}"), "'x'");
}

TEST_F(PipelineTest, ContinuesWithNextFileAfterFailure) {
  // One unreadable source among good ones is logged, and the step still returns 0. The name of a
  // tool may be written in any case, as CODES shows. If no source succeeds, as in the second step,
  // the step returns an error and both sources are logged.
  WriteTestFile("a", "'a'");
  EXPECT_EQ(RunStep("Convert", nullptr, {{"a"}, {"a", "CODES", ""}, {"missing"}, {"a"}}, {{"out"}}), 0);
  EXPECT_EQ(Get("out"), "'aaa'");
  EXPECT_EQ(script_->started, 3);
  EXPECT_THAT(
      TakeProblems(),
      ElementsAre("Failure TavFlt:1920 Cannot Parse File 'missing' because The file does not exist."));
  EXPECT_EQ(RunStep("Convert", nullptr, {{"a", "Unknown"}, {"missing"}}, {{"out"}}), TFERR_NOT_FOUND);
  EXPECT_EQ(TakeProblems().size(), 2u);
}

TEST_F(PipelineTest, EndsOpenElementsOfFailedSource) {
  // Each case has the codes before the failure and the end codes that must be added, innermost
  // element first. In the fifth, END_FIELD('A') closes the outer field a, so the pen and field b
  // remain. In the sixth, the new record has already ended everything, so nothing is added.
  const struct {
    std::string codes, ends;
  } cases[] = {
      {"RECORD_NEW NOTE BEGIN_TABLE 'x'", " END_TABLE END_NOTE"},
      {"POPUP_LINK POPUP_LINK START_LINK_TEXT 'x'", " END_LINK START_LINK_TEXT END_LINK"},
      {"HEADER 'x'", " END_HEADER"},
      {"SUBJECT 'x'", " END_RESOURCE(-, SUBJECT)"},
      {"FIELD('a') FIELD('b') PEN('c') END_FIELD('A') 'x'", " END_PEN('c') END_FIELD('b')"},
      {"NOTE FIELD('a') END_NOTE PEN('c') RECORD_NEW 'x'", ""},
      {"NOTE INCLUDE_FILE('Codes', 'inner') 'x'", " END_NOTE"},
  };
  WriteTestFile("inner", "PEN('p') !");
  WriteTestFile("next", "'next'");
  for (const auto& [codes, ends] : cases) {
    // The exclamation mark makes the source fail while output is disabled twice. The text y must
    // not appear, and the disabling must not extend to the next source.
    WriteTestFile("broken", codes + " DISABLE DISABLE 'y' !");
    EXPECT_EQ(RunStep("Convert", nullptr, {{"broken"}, {"next"}}, {{"out"}}), 0);
    std::string output = Get("out"), written = codes;
    // Each of several sources has a destination before its first text.
    const std::string start = "JUMPDEST('#broken') ";
    // The destination is removed before comparing, so that the table needn't say where it stands.
    if (const size_t found = output.find(start); found != output.npos) output.erase(found, start.size());
    // The include is replaced by what it leaves in the output: the pen of the inner file, the end
    // code added for it, and TABS(-, 901) in the place where the include failed. The outer note is
    // still open then and is ended separately.
    if (const size_t include = codes.find("INCLUDE"); include != codes.npos)
      written.replace(include, codes.rfind(')') + 1 - include, "PEN('p') END_PEN('p') TABS(-, 901)");
    // Without end codes in between, the texts of both sources join into one: the closing quote is
    // cut off and next follows directly, as in 'xnext'.
    EXPECT_EQ(output,
              ends.empty() ? written.substr(0, written.size() - 1) + "next'" : written + ends + " 'next'");
  }
}

// The first document keeps its levels (the ranks of its headings), and these levels replace the levels of
// later documents. Levels that are defined by ADD_LEVEL aren't replaced, because this code specifies their
// order.
TEST_F(PipelineTest, MapsLevelsOfLaterDocumentsToExistingOnes) {
  constexpr char kDocument[] = "{Options:MergeLevels=1}";
  WriteTestFile("manual",
                "DEFINE_LEVEL_STYLE('Title', {}) DEFINE_LEVEL_STYLE('H1', {}) HEADER END_HEADER "
                "RECORD_NEW('Title') ");
  WriteTestFile("letter",
                "DEFINE_LEVEL_STYLE(-, {}) DEFINE_LEVEL_STYLE('One', {}) "
                "DEFINE_LEVEL_STYLE('Two', {char={bold=1}}) "
                "DEFINE_LEVEL_STYLE('Three', {}) HEADER RECORD_NEW('two') APPLY_LEVEL('Three') ");
  WriteTestFile(
      "memo",
      "DEFINE_LEVEL_STYLE('Title', {}) DEFINE_LEVEL_STYLE('Own', {}) DEFINE_LEVEL_STYLE('Deep', {}) "
      "RECORD_NEW('Own') ");
  WriteTestFile(
      "late", "DEFINE_LEVEL_STYLE('X0', {char={bold=1}}) RENAME_LEVEL('X0', 'First') APPLY_LEVEL('First') ");
  WriteTestFile(
      "listed",
      "ADD_LEVEL('First') DEFINE_LEVEL_STYLE('X0', {}) RENAME_LEVEL('X0', 'first') APPLY_LEVEL('first') ");
  WriteTestFile("book", "ADD_LEVEL('Part') RECORD_NEW('Part') ");
  // Gives the written codes, or "failed", so that a case is a single comparison.
  const auto build = [&](const std::vector<File>& sources) {
    return RunStep("Convert", nullptr, sources, {{"out"}}) ? "failed" : Get("out");
  };
  const std::string manual =
      "GET_BUILD_TO_TAV DEFINE_LEVEL_STYLE('Title', {}) DEFINE_LEVEL_STYLE('H1', {}) HEADER END_HEADER "
      "RECORD_NEW('Title')";
  // The ranks decide: One becomes Title and vanishes, because it has no formatting. Two becomes
  // H1, and its bold type survives as a paragraph style. Three has no counterpart among the two
  // levels of the manual and stays a level. The second HEADER is dropped.
  EXPECT_EQ(build({{"manual", "Codes", kDocument}, {"letter", "Codes", kDocument}}),
            manual +
                " DEFINE_LEVEL_STYLE(-, {}) DEFINE_PARA_STYLE('Two', {char={bold=1}}) "
                "DEFINE_LEVEL_STYLE('Three', {}) RECORD_NEW('H1') PARA_STYLE('two') APPLY_LEVEL('Three')");
  // A document with the same level names keeps them. X0 is the first level of late, so it becomes
  // Title. Its bold type moves to a paragraph style, and after the renaming the text gets Title
  // together with the style First.
  EXPECT_EQ(
      build({{"manual", "Codes", kDocument}, {"manual", "Codes", kDocument}, {"late", "Codes", kDocument}}),
      manual +
          " DEFINE_LEVEL_STYLE('Title', {}) DEFINE_LEVEL_STYLE('H1', {}) END_HEADER "
          "RECORD_NEW('Title') DEFINE_PARA_STYLE('X0', {char={bold=1}}) REMOVE_PARA_STYLE('X0') "
          "APPLY_LEVEL('Title') PARA_STYLE('First')");
  // Title exists under the same name and stays. Own is the second level and becomes H1, while
  // Deep, the third, has no counterpart and is defined.
  EXPECT_EQ(build({{"manual", "Codes", kDocument}, {"memo", "Codes", kDocument}}),
            manual + " DEFINE_LEVEL_STYLE('Title', {}) DEFINE_LEVEL_STYLE('Deep', {}) RECORD_NEW('H1')");
  // Renaming X0 to a level that is already listed removes X0 instead of creating a duplicate.
  // Names are compared without regard to case.
  EXPECT_EQ(build({{"listed"}}),
            "GET_BUILD_TO_TAV ADD_LEVEL('First') DEFINE_LEVEL_STYLE('X0', {}) REMOVE_LEVEL('X0') "
            "APPLY_LEVEL('first')");
  // Part comes from ADD_LEVEL and is kept. The letter is read without the option here, so its
  // codes pass unchanged. Its last character, a blank, is cut off because the output doesn't end
  // with one.
  EXPECT_EQ(
      build({{"manual", "Codes", kDocument}, {"book", "Codes", kDocument}, {"letter"}}),
      manual + " ADD_LEVEL('Part') RECORD_NEW('Part') " + Get("letter").substr(0, Get("letter").size() - 1));
}

TEST_F(PipelineTest, DocumentsKeepLevelsOfEarlierSources) {
  constexpr char kDocument[] = "{Options:MergeLevels=1}";
  const std::string listed = "ADD_LEVEL('H1') ", big = "DEFINE_LEVEL_STYLE('H1', {char={size=300}}) ",
                    small = "DEFINE_LEVEL_STYLE('h1', {char={size=100}}) ";
  WriteTestFile("listed", listed);
  WriteTestFile("big", big);
  // The level has the same name in another case. It is defined twice and then removed, so the test
  // shows whether a document can redefine or delete a level of an earlier source.
  WriteTestFile("small", small + small + "REMOVE_LEVEL('H1') ");
  // A definition by an earlier source wins over that of a document, whose removal is dropped too.
  // In the third case the later source isn't a document, so its codes pass unchanged. In the
  // fourth, ADD_LEVEL has merely listed the level, so the first document may still define it, and
  // the second may not.
  const struct {
    std::vector<File> sources;
    std::string codes;
  } cases[] = {
      {{{"big", "Codes", kDocument}, {"small", "Codes", kDocument}}, big},
      {{{"big"}, {"small", "Codes", kDocument}}, big},
      {{{"big", "Codes", kDocument}, {"small"}}, big + small + small + "REMOVE_LEVEL('H1') "},
      {{{"listed"}, {"small", "Codes", kDocument}, {"big", "Codes", kDocument}}, listed + small + small},
  };
  for (const auto& [sources, codes] : cases) {
    ASSERT_EQ(RunStep("Convert", nullptr, sources, {{"out"}}), 0);
    EXPECT_EQ(Get("out") + ' ', "GET_BUILD_TO_TAV " + codes);
  }
}

TEST_F(PipelineTest, ReportsSourcesWithoutHeadings) {
  // The letter has text at the normal level only and is reported. The file styles defines a level
  // but has no records, and whole gets its heading through the include, so neither is.
  WriteTestFile("letter", "RECORD_NEW 'x' APPLY_LEVEL('Normal Level') ");
  WriteTestFile("styles", "DEFINE_LEVEL_STYLE('Part', {}) ");
  WriteTestFile("book", "RECORD_NEW('Part') RECORD_NEW 'x' ");
  WriteTestFile("whole", "INCLUDE_FILE('Codes', 'book') RECORD_NEW ");
  EXPECT_EQ(RunStep("Convert", nullptr, {{"letter"}, {"styles"}, {"book"}, {"whole"}}, {{"out"}}), 0);
  // Other messages are removed first, so that the check also fails if a further source is
  // reported.
  std::erase_if(log_, [](const auto& line) { return line.second.find("no headings") == std::string::npos; });
  EXPECT_THAT(log_, ElementsAre(testing::Pair(FLTLOG_NOTICE, HasSubstr("'letter' has no headings"))));
}

// End exists in both documents, so the second one becomes End (2). The link to it comes earlier in
// the file and must still get the new name. The destination id#x isn't defined in b, so that link
// keeps leading to a. Without the option, b passes unchanged.
TEST_F(PipelineTest, KeepsLinksWithinTheirDocument) {
  constexpr char kDocument[] = "{Options:MergeLevels=1}";
  WriteTestFile("a", "JUMP_LINK({destination='End'}) JUMPDEST('End') JUMPDEST('id#x') ");
  WriteTestFile(
      "b", "JUMP_LINK({destination='end'}) JUMP_LINK({destination='id#x'}) JUMPDEST('End') JUMPDEST('New') ");
  ASSERT_EQ(
      RunStep("Convert", nullptr, {{"a", "Codes", kDocument}, {"b", "Codes", kDocument}, {"b"}}, {{"out"}}),
      0);
  EXPECT_EQ(Get("out"), Get("a") +
                            "JUMP_LINK({destination='end (2)'}) JUMP_LINK({destination='id#x'}) "
                            "JUMPDEST('End (2)') JUMPDEST('New') " +
                            Get("b").substr(0, Get("b").size() - 1));
}

TEST_F(PipelineTest, LinksBetweenDocumentsBecomeJumps) {
  constexpr char kDocument[] = "{Options:MergeLevels=1}";
  // The destination for the whole document stands before its first text, not in the header or the
  // empty first record. The link in a leads to a place in b that hasn't been read yet, so it uses
  // the name '#b#End', which b then defines next to its renamed End. The link in b can use End
  // directly, because a has kept that name.
  WriteTestFile("a",
                "HEADER 'h' END_HEADER RECORD_NEW RECORD_NEW WWW_URL_LINK('b#End', 'Web') 'x' END_LINK "
                "JUMPDEST('End') ");
  WriteTestFile("b", "RECORD_NEW 'y' JUMPDEST('End') PROGRAM_LINK({command='a#end'}) 'z' END_LINK ");
  ASSERT_EQ(RunStep("Convert", nullptr, {{"a", "Codes", kDocument}, {"b", "Codes", kDocument}}, {{"out"}}),
            0);
  EXPECT_EQ(Get("out"),
            "HEADER 'h' END_HEADER RECORD_NEW RECORD_NEW JUMPDEST('#a') JUMP_LINK({style='Web' "
            "destination='#b#End'}) 'x' END_LINK JUMPDEST('End') RECORD_NEW JUMPDEST('#b') 'y' JUMPDEST('End "
            "(2)') JUMPDEST('#b#End') JUMP_LINK({destination='End'}) 'z' END_LINK");
}

TEST_F(PipelineTest, ContinuesAfterFailedIncludeButNotAfterCancel) {
  WriteTestFile("inner", "'b' STATUS_UPDATE(-, 50) 'c'");
  // A missing include leaves TABS(-, 902) in its place and the outer file goes on. Texts of the
  // inner and outer file join, which gives 'abc'.
  EXPECT_EQ(ConvertCodes("'a' INCLUDE_FILE('Codes', 'inner') INCLUDE_FILE('Codes', 'missing') 'd'"),
            "'abc' TABS(-, 902) 'd'");
  TakeProblems();
  // A stop within the include must end the whole conversion with one message, and not be treated
  // like a failed include.
  shouldStop_ = [](uint32_t overall) { return overall == 50; };
  EXPECT_EQ(ConvertCodes("INCLUDE_FILE('Codes', 'inner')"), "-906");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("because User canceled")));
}

TEST_F(PipelineTest, LogsEachFailureOnceAndCleansUp) {
  const char* tools =
      "{ChainFlt\\Mark:}{Transform\\Append:FltOpt_DeleteOutput=1}{Transform\\Append::Again:FltOpt_"
      "DeleteOutput=1}";
  // The undisturbed run shows what is in use and counts the calls. Mark adds one k on each side,
  // and two transforms on each side give the four TABs.
  ASSERT_EQ(ConvertCodes("RECORD_NEW 'x'", tools, tools), "RECORD_NEW 'xkk' TAB TAB TAB TAB");
  const int calls = script_->calls;
  // Lets the calls fail one after the other, the first in the first round and so on. Wherever the
  // failure occurs, the same error must come back, one message must be logged, and no scripted
  // object or intermediate file may remain.
  for (int call = 1; call <= calls; ++call) {
    *script_ = {.failingCall = call};
    // Removes results of the round before, so that the file list below shows what this round has
    // left.
    for (const char* file : {"out.cod", "out.TR0"}) std::filesystem::remove(file);
    EXPECT_EQ(ConvertCodes("RECORD_NEW 'x'", tools, tools), "-903") << call;
    EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("because General file error"))) << call;
    EXPECT_EQ(script_->alive, 0) << call;
    EXPECT_THAT(ListFiles(), testing::IsSubsetOf({"in.cod", "out.cod"})) << call;
  }
}

TEST_F(PipelineTest, NamesAndDeletesIntermediateFiles) {
  const char* two = "{Transform\\Append:}{Transform\\Append::Again:}";
  EXPECT_EQ(ConvertCodes("'x'", two), "'x' TAB TAB");
  // Intermediate files are named after the source and numbered in the order of the transforms.
  // They stay unless deletion is switched on.
  EXPECT_THAT(ListFiles(), ElementsAre("in.TR1", "in.TR2", "in.cod", "out.cod"));
  TavFlt_SetAutoFileDeleteOptionA(tool_, FLTDELETE_ALWAYS);
  // The value 3 doesn't take effect: the call returns the current setting, and the next run still
  // deletes the intermediate files.
  EXPECT_EQ(TavFlt_SetAutoFileDeleteOptionA(tool_, 3), FLTDELETE_ALWAYS);
  EXPECT_EQ(ConvertCodes("'x'", two), "'x' TAB TAB");
  EXPECT_THAT(ListFiles(), ElementsAre("in.cod", "out.cod"));
  // The path ./in.cod is another spelling of the source. It must be recognized as the same file,
  // otherwise the transform would overwrite what it reads.
  EXPECT_EQ(ConvertCodes("'x'", "{Transform\\Append:}{Transform\\Append::Again:Output=./in.cod}"), "-901");
  EXPECT_EQ(Get("in.cod"), "'x'");

  // This file is written after in.cod, so the first transform counts as up to date and is skipped.
  // Its existing output goes to the second one, hence a single TAB.
  WriteTestFile("in.new", "'newer'");
  EXPECT_EQ(
      RunStep("Transform", "{Transform\\Append:Ext=new;FltOpt_SkipUpToDate=1}{Transform\\Append::Again:}",
              {{"in.cod"}}, {{"final"}}),
      0);
  EXPECT_EQ(Get("final"), "'newer' TAB");
}

TEST_F(PipelineTest, PassesPathsToCommandAsSingleArguments) {
  // The name has a leading hyphen, a blank, a semicolon and a dollar sign. It would be split,
  // expanded or taken for an option if it were put into the command line as it is.
  WriteTestFile("-a b;$c.cod", "'x'");
  const auto run = [&](const std::string& line) {
    return RunStep("Convert", nullptr,
                   {{"-a b;$c.cod", "Codes", ("{Transform\\CmdLine:CmdLine=" + line + "}").c_str()}},
                   {{"out"}});
  };
  EXPECT_EQ(run("cp %i %O"), 0);
  EXPECT_EQ(Get("out"), "'x'");
  EXPECT_EQ(run("sh -c \"exit 3\""), TFERR_GENERAL) << "the output of the run before must not be read";
  EXPECT_THAT(log_,
              Contains(testing::Pair(FLTLOG_NOTICE, HasSubstr("Command Line Transform command returned 3"))));
  EXPECT_EQ(run(""), TFERR_NO_OPTION);
  TakeProblems();
  EXPECT_EQ(run("/no/program"), TFERR_GENERAL);
  EXPECT_THAT(
      TakeProblems(),
      ElementsAre(HasSubstr(
          "Command '/no/program' failed (CreateProcess GetLastError = 2): The program '/no/program' or ")));

  WriteTestFile("slow", "echo begun > \"$1\"; sleep 200");
  // Taken after the script has been written, so one more file means that the command has begun its
  // output. The stop comes at that moment, and the partial output must be gone afterwards.
  const auto before = ListFiles();
  shouldStop_ = [&](uint32_t) { return ListFiles().size() > before.size(); };
  EXPECT_EQ(run("sh slow %O"), TFERR_CANCELLED);
  EXPECT_EQ(ListFiles(), before);
}

TEST_F(PipelineTest, DetectsOldOrEmptyOutputOfCommand) {
  const auto convert = [](const std::string& command, const std::string& options) {
    return "{Transform\\CmdLine:CmdLine=" + command + ";" + options + "}";
  };
  WriteTestFile("fail", "exit 3");
  WriteTestFile("empty", ": > $1; exit 3");
  WriteTestFile("late", "cat $2 > $1; exit 3");
  // The three targets name the output of the command in different ways: by extension, by a fixed
  // name, and as a file that is deleted later. An output left from an earlier run must be detected
  // with each of them.
  for (const std::string target : {"Ext=new", "Output=out.new", "FltOpt_DeleteOutput=1"}) {
    SCOPED_TRACE(target);
    // This successful run leaves an old output behind, which the failing commands below must not
    // pass off as their own.
    EXPECT_EQ(ConvertCodes("'old'", convert("cp %I %O", target).c_str()), "'old'");
    TakeProblems();
    const std::string failed = GetMessageText(msg::kCommandWroteNothing, {3}),
                      succeeded = GetMessageText(msg::kNothingWritten);
    // The first command writes nothing, the second empties its output, and both return 3, so the
    // message gives that code. The third returns 0 without writing, and the message just says that
    // nothing was written.
    for (const auto& [command, reason] :
         {std::pair("sh fail", failed), {"sh empty %O", failed}, {"true", succeeded}}) {
      EXPECT_THAT(ConvertCodes("'new'", convert(command, target).c_str()), testing::StartsWith("-90"))
          << command;
      EXPECT_THAT(TakeProblems(), ElementsAre(testing::EndsWith(reason))) << command;
    }
    // An exit code alone isn't a failure if the command has written its output. On the output side
    // a command that writes nothing does fail, and the output of the run before stays in place.
    EXPECT_EQ(ConvertCodes("'new'", convert("sh late %O %I", target).c_str()), "'new'");
    EXPECT_EQ(ConvertCodes("'new'", nullptr, convert("sh fail", target).c_str()), "-901");
    EXPECT_EQ(Get("out.cod"), "'new'");
  }
  // Here the existing file is newer than its source, so it is accepted although the command does
  // nothing. In the loop above, in.cod was rewritten before each run, which made the old output
  // the older one.
  WriteTestFile("in.new", "'up to date'");
  EXPECT_EQ(RunStep("Convert", nullptr, {{"in.cod", "Codes", convert("true", "Ext=new").c_str()}}, {{"out"}}),
            0);
  EXPECT_EQ(Get("out"), "'up to date'");
}

TEST_F(PipelineTest, ReportsCrashedCommandsAndWarnsOfErrorCodes) {
  // The copy is complete before the script kills itself, so the contents of the output don't
  // reveal the crash. With the wrapper, the outer shell usually reports it as exit code 128 + 9 =
  // 137, and the message must name signal 9 in both cases.
  WriteTestFile("die", "cat $2 > $1; kill -9 $$");
  // Runs the script that crashes, like the start script of a real converter.
  WriteTestFile("wrap", "sh die $1 $2");
  WriteTestFile("half", "cat $2 > $1; exit 3");
  WriteTestFile("in.cod", "'x'");
  for (const std::string target : {"", "Ext=new;", "Output=out.new;", "FltOpt_DeleteOutput=1;"}) {
    SCOPED_TRACE(target);
    const auto convert = [&](const std::string& script) {
      const std::string options =
          "{Transform\\CmdLine:CmdLine=sh " + script + " %O %I;" + target + "FltOpt_SkipUpToDate=1}";
      return RunStep("Convert", nullptr, {{"in.cod", "Codes", options.c_str()}}, {{"out"}});
    };
    for (const char* script : {"die", "wrap"}) {
      EXPECT_EQ(convert(script), TFERR_GENERAL);
      EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr(GetMessageText(msg::kCommandCrashed, {9}))));
    }
    // The second round must warn again. An output that may be incomplete must not count as up to
    // date, although FltOpt_SkipUpToDate is set.
    for (int round = 0; round < 2; ++round) {
      EXPECT_EQ(convert("half"), 0);
      EXPECT_THAT(TakeProblems(),
                  ElementsAre(HasSubstr(GetMessageText(msg::kCommandMayBeIncomplete, {"Command Line", 3}))));
    }
    EXPECT_EQ(Get("out"), "'x'");
  }
  // The source named in the log must be the user's file and not the intermediate file that the
  // command has written.
  WriteTestFile("other", "'x'");
  RunStep("Convert", nullptr, {{"other", "Codes", "{Transform\\CmdLine:CmdLine=sh half %O %I}"}}, {{"out"}});
  EXPECT_THAT(log_, Contains(testing::Pair(FLTLOG_SOURCE, "other")));
}

TEST_F(PipelineTest, FailsIfSourceChangesWhileBeingRead) {
  WriteTestFile("in", "'a' STATUS_UPDATE(-, 50) 'b'");
  // Rewrites the source between its two texts, after reading has begun. The output would otherwise
  // mix two states of the file, so the run must fail and leave no output.
  shouldStop_ = [](uint32_t overall) {
    if (overall == 50) WriteTestFile("in", "'half'");
    return false;
  };
  EXPECT_EQ(RunStep("Convert", nullptr, {{"in"}}, {{"out"}}), TFERR_FILE);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr(GetMessageText(msg::kChangedWhileRead, {"in"}))));
  EXPECT_FALSE(ListFiles().contains("out"));
  // The file now holds 'half' and has no status update, so it stays unchanged while being read.
  EXPECT_EQ(RunStep("Convert", nullptr, {{"in"}}, {{"out"}}), 0);
}

TEST_F(PipelineTest, WarnsOfSourcesWithoutText) {
  WriteTestFile("empty", "");
  WriteTestFile("blank", "DEFINE_LEVEL_STYLE('Part', {}) RECORD_NEW ");
  // Has nothing but a definition and isn't reported, whereas blank also begins a record and is.
  // The file whole has no text of its own but gets some through the include.
  WriteTestFile("forms.def", "DEFINE_LEVEL_STYLE('Part', {}) ");
  WriteTestFile("whole", "INCLUDE_FILE('Codes', 'text') ");
  WriteTestFile("text", "'x' ");
  EXPECT_EQ(
      RunStep("Convert", nullptr, {{"empty"}, {"blank"}, {"forms.def"}, {"whole"}, {"text"}}, {{"out"}}), 0);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr(GetMessageText(msg::kNoText, {"empty"})),
                                          HasSubstr(GetMessageText(msg::kNoText, {"blank"}))));
  EXPECT_EQ(RunStep("Convert", nullptr, {{"empty"}}, {{"out"}}), 0);
  EXPECT_EQ(TakeProblems().size(), 1u);
}

TEST_F(PipelineTest, SkipsTransformOnlyIfItsOwnOutputIsUpToDate) {
  // Both sources have the base name a, and with a fixed output name they even share one file. In
  // the second round, neither source may take the output of the other for its own.
  for (const std::string target : {"", "Ext=new;", "Output=out.new;"}) {
    const std::string options = "{Transform\\Append:" + target + "FltOpt_SkipUpToDate=1}";
    const auto build = [&](std::initializer_list<const char*> names) {
      std::vector<File> files;
      for (const char* name : names) files.push_back({name, "Codes", options.c_str()});
      return RunStep("Convert", nullptr, files, {{"out"}}) ? "failed" : Get("out");
    };
    WriteTestFile("a.one", "'1'");
    WriteTestFile("a.two", "'2'");
    for (int round = 0; round < 2; ++round) EXPECT_EQ(build({"a.one", "a.two"}), "'1' TAB '2' TAB") << target;
  }
  // As a.new or a.TR1 would fit both sources, the extension is added to the full name here, unlike
  // in.cod, which gives in.TR1.
  EXPECT_THAT(ListFiles(), testing::IsSupersetOf({"a.one.TR1", "a.two.TR1", "a.one.new", "a.two.new"}));
}

TEST_F(PipelineTest, TransformsDoNotDisturbForeignFilesOrOtherRuns) {
  std::string question;
  for (const char* target : {"Ext=txt", "Output=in.txt"}) {
    WriteTestFile("in.txt", "mine");
    WriteTestFile("in.cod", "'x'");
    flt::GetInputAndOutputFiles(tool_).askUser = [&](const std::string& asked) {
      // Keeps the question and answers No. The transform must then leave in.txt alone and write
      // elsewhere, and the conversion still succeeds.
      return question = asked, false;
    };
    const std::string options = std::string("{Transform\\Append:") + target + "}";
    EXPECT_EQ(RunStep("Convert", nullptr, {{"in.cod", "Codes", options.c_str()}}, {{"out"}}), 0);
    EXPECT_EQ(Get("in.txt") + Get("out"), "mine'x' TAB");
    EXPECT_THAT(question, testing::EndsWith(folder_ + "/in.txt"));
  }
  // If a transform would replace several files, the user is asked only once, and the answer applies to all of
  // them.
  for (const bool agrees : {false, true}) {
    int questionCount = 0;
    for (const char* name : {"one.txt", "two.txt", "one.TR1"}) WriteTestFile(name, "mine");
    for (const char* name : {"one.cod", "two.cod"}) WriteTestFile(name, "'x'");
    // Replacing the whole object also drops the answer of the previous pass, so the question is
    // asked again in each pass.
    flt::GetInputAndOutputFiles(tool_) = {
        .askUser = [&](const std::string&) { return ++questionCount, agrees; }};
    constexpr char kNamed[] = "{Transform\\Append:Ext=txt}";
    EXPECT_EQ(
        RunStep("Convert", nullptr, {{"one.cod", "Codes", kNamed}, {"two.cod", "Codes", kNamed}}, {{"out"}}),
        0);
    EXPECT_EQ(questionCount, 1);
    EXPECT_EQ(Get("one.txt") + Get("two.txt"), agrees ? "'x' TAB'x' TAB" : "minemine");
    // Files with the extension TR1 are always written by transforms, so they are replaced without a question.
    EXPECT_EQ(RunStep("Convert", nullptr, {{"one.cod", "Codes", "{Transform\\Append:}"}}, {{"out"}}), 0);
    EXPECT_EQ(Get("one.TR1") + std::to_string(questionCount), "'x' TAB1");
  }
  // Removes the callback, which refers to the counter of a loop pass that has ended.
  flt::GetInputAndOutputFiles(tool_) = {};

  // While the transforms run, another process may convert the same source and write its own in.TR1. To
  // simulate this, the first transform overwrites this file before the second one starts.
  WriteTestFile("other", "cp $1 $2; echo \"'wrong'\" > in.TR1");
  EXPECT_EQ(ConvertCodes("'x'", "{Transform\\CmdLine:CmdLine=sh other %I %O}{Transform\\Append:}"),
            "'x' TAB");
}

TEST_F(PipelineTest, NamesAndTransformsEachSplitOutput) {
  // A new output begins at the chosen level, whose name is compared without regard to case. The
  // record without a level stays in the first part, and CUSTOM_HEADING moves to the second part,
  // with the record that it precedes. Each part gets its own TAB from the transform.
  const char* codes = "'0' RECORD_NEW('a/b') '1' RECORD_NEW 'x' CUSTOM_HEADING RECORD_NEW('A/B') '2'";
  EXPECT_EQ(ConvertCodes(codes, nullptr, "{ChainFlt\\FileSplitter:Level=a/b}{Transform\\Append:}"),
            "'0' GET_BUILD_TO_TAV TAB");
  EXPECT_EQ(Get("out1.cod"), "RECORD_NEW('a/b') '1' RECORD_NEW 'x' TAB");
  EXPECT_EQ(Get("out2.cod"), "CUSTOM_HEADING RECORD_NEW('A/B') '2' TAB");

  // The format has no counter, so both parts would be called a_b%Q.cod: the slash becomes an
  // underscore and the unknown %Q stays. The second part must not replace the first, and the
  // failed run leaves neither.
  EXPECT_EQ(ConvertCodes("RECORD_NEW('a/b') '1' RECORD_NEW('a/b')", nullptr,
                         "{ChainFlt\\FileSplitter:Level=a/b;Format=%D%s%Q.%E}"),
            "-903");
  EXPECT_FALSE(ListFiles().contains("a_b%Q.cod"));
  EXPECT_THAT(TakeProblems(),
              ElementsAre(HasSubstr("'a_b%Q.cod' because " + GetMessageText(msg::kOutputNameTaken))));
  EXPECT_EQ(ConvertCodes("", nullptr, "{ChainFlt\\FileSplitter:}"), "-914");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("Must specify level name")));
}

TEST_F(PipelineTest, WritesToStreamOfCaller) {
  ASSERT_EQ(TavFlt_RegisterLibraryA(platform::GetBuildPath("tests/linesfilter.so").c_str()), 0);
  WriteTestFile("in", "'a' RECORD_NEW 'b'");
  const uikit::StreamPtr stream = uikit::ZRCreateMStream();
  tagFLTSESSION* session;
  tagFLTLINK* link;
  // The session is begun with the output filter, then gets its stream, and only then loads the
  // input filter. The link is deliberately not unloaded before the session ends, which is what the
  // expected message reports.
  ASSERT_EQ(TavFlt_BeginConversionSessionA(tool_, "Lines", nullptr, &session), 0);
  EXPECT_EQ(TavFlt_BeginOutputStream(session, stream.get()), 0);
  ASSERT_EQ(TavFlt_LoadFromFilterA(session, "Codes", nullptr, &link), 0);
  EXPECT_EQ(TavFlt_ParseFileA(link, "in"), 0);
  EXPECT_EQ(TavFlt_CloseOutputFile(session), 0);
  EXPECT_EQ(stream->GetSize(), 4u);
  TavFlt_EndFilterSession(session);
  EXPECT_THAT(TakeProblems(), ElementsAre("Error TavFlt:2905 FromFlt 'Codes' filter not unloaded."));
}

TEST_F(PipelineTest, RemapperConvertsStylesToOtherItems) {
  // Options, source and expected codes. The first case shows that the first of two equal names
  // counts and that fields of the same name aren't touched. In the second, the unknown <XY> is
  // skipped and a doubled quote stands for one. In the fifth, the level numbers decide the order,
  // so Book (0) comes before Chapter (1), although it is written later.
  const struct {
    std::string options, codes, remapped;
  } cases[] = {
      {"[Paragraph Styles]H 1=Chapter;h 1=Second", "PARA_STYLE('h 1') PARA_STYLE('x') FIELD('h 1')",
       "PARA_STYLE('Chapter') PARA_STYLE('x') FIELD('h 1')"},
      {R"([Special Styles]T=<PB> <XY><GR:"a"">b">)",
       "DEFINE_CHAR_STYLE('T', {}) CHAR_STYLE('T') END_CHAR_STYLE('T')",
       R"(REMAP_RECORD_NEW(-, PAGE_BREAK) GROUP('a">b') REMAP_RECORD_NEW)"},
      {"[Field Styles]C=", "DEFINE_CHAR_STYLE('c', {mode=1}) CHAR_STYLE('C') END_CHAR_STYLE('C')",
       "DEFINE_FIELD('C', {mode=1 type=1 indexOptions=5}) FIELD('C') END_FIELD('C')"},
      {"[Highlighters]C=<gr:a b>", "CHAR_STYLE('C') END_CHAR_STYLE('C')",
       "GROUP('a b') PEN('C') END_PEN('C')"},
      {"[Level Styles\\1]H2=Chapter;[Level Styles\\0]H1=Book", "RECORD_NEW PARA_STYLE('H2')",
       "ADD_LEVEL('Book') ADD_LEVEL('Chapter') RECORD_NEW APPLY_LEVEL('Chapter')"},
      {"Use Level Styles=0;[Level Styles\\0]H1=Book", "PARA_STYLE('H1')", "PARA_STYLE('H1')"},
  };
  for (const auto& one : cases)
    EXPECT_EQ(ConvertCodes(one.codes, nullptr, ("{ChainFlt\\Remapper:" + one.options + "}").c_str()),
              one.remapped);

  WriteTestFile("a", "PARA_STYLE('Rule') RECORD_NEW");
  WriteTestFile("b", "RECORD_NEW 'b'");
  const char* remapper = "{ChainFlt\\Remapper:[Paragraph Styles]Rule=<HR>}";
  // The remapping is still open when file a ends. Its closing code must come before the record of
  // b, whether the remapper belongs to the first source or to the output.
  for (const bool isForAll : {false, true}) {
    const File a{"a", "Codes", isForAll ? nullptr : remapper},
        out{"out", "Codes", isForAll ? remapper : nullptr};
    EXPECT_EQ(RunStep("Convert", nullptr, {a, {"b"}}, {out}), 0);
    EXPECT_EQ(Get("out"),
              "REMAP_RECORD_NEW(-, END_PARA) PARA_STYLE('Rule') RECORD_NEW REMAP_RECORD_NEW RECORD_NEW "
              "JUMPDEST('#b') 'b'");
  }
}

}  // namespace
}  // namespace framework
