// Tests that existing files are protected when an output would replace them.
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <random>

#include "filters/framework/strings.enu.h"
#include "filters/kit/file_overwrite_protection.h"
#include "framework_fixture.h"
#include "platform/file.h"
#include "uikit/base/locale_resources.h"

namespace framework {
namespace {

namespace fs = std::filesystem;

class OutputTest : public FrameworkTest {
 protected:
  void SetUp() override {
    FrameworkTest::SetUp();
    ASSERT_EQ(TavFlt_RegisterLibraryA(platform::GetBuildPath("tests/linesfilter.so").c_str()), 0);
    ASSERT_EQ(TavFlt_RegisterLibraryA(platform::GetBuildPath("bin/flatio.so").c_str()), 0);
    // The default seed gives the same text in each run. Random letters, with a blank in about one
    // of nine places, hardly compress: 400000 of them need over 200000 bytes, so an output exceeds
    // the limit of 100000 bytes set below even if it is compressed.
    std::mt19937 random;
    std::string text(400000, ' ');
    for (char& c : text) c = static_cast<char>(random() % 9 ? 'a' + random() % 26 : ' ');
    WriteTestFile("good", "DEFINE_PROPERTY('P', {data='new'}) RECORD_NEW '" + text + "'");
    // The status update comes after a record, so a stop at 50 interrupts an output that already
    // has content.
    WriteTestFile("bad", "RECORD_NEW 'x' STATUS_UPDATE(-, 50) INCLUDE_FILE('Codes', 'good') WHAT");
    fs::create_directory("out");
  }
  // Maps each path to its bytes, and folders to an empty text. Comparing two such maps therefore
  // reveals changed, missing and additional entries at once, including temporary files that were
  // left behind.
  static std::map<std::string, std::string> Outputs() {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator("out"))
      files[entry.path()] = entry.is_regular_file() ? Get(entry.path()) : "";
    return files;
  }
};

TEST_F(OutputTest, KeepsOldFilesAfterFailureAndLeavesNoTemporaryFiles) {
  const struct {
    const char *tool, *file;
    std::set<std::string> made;
  } kOutputs[] = {
      {"Codes", "out/a.cod", {"out/a.cod"}},
      {"Lines", "out/a.lin", {"out/a.lin"}},
      {"Infobase", "out/a.tav", {"out/a.tav"}},
      {"BrixaFlatFile",
       "out/a.tmf",
       {"out/a.DEF", "out/a.OB", "out/a.OB/Property", "out/a.OB/Property/P.IP", "out/a.tmf"}},
  };
  // The property differs between old and new as well, because the flat file keeps it in a separate
  // file (P.IP), which must survive a failure together with the main file.
  WriteTestFile("old", "DEFINE_PROPERTY('P', {data='old'}) RECORD_NEW 'old'");
  for (const auto& [tool, file, made] : kOutputs) {
    SCOPED_TRACE(tool);
    const auto convert = [&](const char* source) {
      return RunStep("Convert", nullptr, {{source}}, {{file, tool}});
    };
    ASSERT_EQ(convert("old"), 0) << TavFlt_GetErrorA();
    const auto old = Outputs();
    EXPECT_THAT(old, testing::SizeIs(made.size()));

    // The failures come in stages: the source can't be opened, the user stops halfway, the disk
    // write fails, and the old file is in use. After each of them the folder must be exactly as
    // before.
    EXPECT_EQ(convert("missing"), TFERR_NOT_FOUND);
    EXPECT_EQ(Outputs(), old);
    shouldStop_ = [](uint32_t overall) { return overall == 50; };
    EXPECT_EQ(convert("bad"), TFERR_CANCELLED);
    shouldStop_ = nullptr;
    EXPECT_EQ(Outputs(), old);
    {
      // When a file grows past the limit, the system sends SIGXFSZ, which would end the test
      // process. With the signal ignored, the write fails with an error instead, much as on a full
      // disk.
      signal(SIGXFSZ, SIG_IGN);
      rlimit normalLimit, small;
      getrlimit(RLIMIT_FSIZE, &normalLimit);
      // Lowers just the soft limit. The hard limit keeps its value, because a process without
      // privileges couldn't raise it again afterwards.
      small = {100000, normalLimit.rlim_max};
      setrlimit(RLIMIT_FSIZE, &small);
      EXPECT_NE(convert("good"), 0);
      setrlimit(RLIMIT_FSIZE, &normalLimit);
    }
    EXPECT_EQ(Outputs(), old);
    {
      // Holds the old file open during the conversion, which must then refuse to replace it. The
      // block ends the reader before the successful run below.
      platform::CFile reader;
      ASSERT_EQ(reader.TryOpen(platform::kOpenShared, file), 0);
      EXPECT_NE(convert("good"), 0);
    }
    EXPECT_EQ(Outputs(), old);

    TakeProblems();
    EXPECT_EQ(convert("good"), 0);
    EXPECT_THAT(TakeProblems(), IsEmpty());
    EXPECT_NE(Get(file), old.at(file));
    std::set<std::string> names;
    for (const auto& [name, bytes] : Outputs()) names.insert(name);
    EXPECT_EQ(names, made);
    // The next tool starts with an empty folder, otherwise the count of its old files would
    // include those of this one.
    fs::remove_all("out");
    fs::create_directory("out");
  }
}

TEST_F(OutputTest, KeepsOldFileIfObjectsCannotBeExported) {
  // The object alone exceeds the file size limit, while the text of the record is tiny. So the
  // failure comes from exporting the object and not from writing the main file. The infobase is
  // created before the limit is set.
  WriteTestFile("film", std::string(200000, 'x'));
  WriteTestFile(
      "in",
      "DEFINE_CLASS_OBJECT({className='Data' name='f'}, {file='film'}) RECORD_NEW DATA_LINK('f') 'a' "
      "END_LINK");
  ASSERT_EQ(RunStep("Create", nullptr, {{"in"}}, {{"a.tav"}}), 0);
  WriteTestFile("out/a.tmf", "old");
  signal(SIGXFSZ, SIG_IGN);
  rlimit normalLimit;
  getrlimit(RLIMIT_FSIZE, &normalLimit);
  const rlimit small{100000, normalLimit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  TakeProblems();
  EXPECT_EQ(RunStep("Convert", nullptr, {{"a.tav", "Infobase"}}, {{"out/a.tmf", "BrixaFlatFile"}}),
            TFERR_FILE);
  setrlimit(RLIMIT_FSIZE, &normalLimit);
  // The message names the final place of the object. The folder a.OB itself must not exist
  // afterwards, as the next check shows.
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr('\'' + folder_ + "/out/a.OB/Data/film'")));
  EXPECT_EQ(Outputs(), (std::map<std::string, std::string>{{"out/a.tmf", "old"}}));
}

TEST_F(OutputTest, KeepsReadablePartOfDamagedInfobaseNextToOldFile) {
  std::string records;
  for (int i = 0; i < 400; ++i)
    records += "RECORD_NEW 'number" + std::to_string(i) + std::string(900, '.') + "' ";
  WriteTestFile("in", records);
  // Without compression the text stands in the file as it is, so the place to damage can be found
  // by searching for it.
  ASSERT_EQ(RunStep("Create", "{Options:Compress=0}", {{"in"}}, {{"a.tav"}}), 0);
  std::string bytes = Get("a.tav");
  const size_t place = bytes.find("number300.");
  ASSERT_NE(place, bytes.npos);
  // Flips the lowest bit of the n in "number300.", which turns it into an o. The file keeps its
  // length and the rest of its bytes.
  bytes[place] ^= 1;
  WriteTestFile("a.tav", bytes);
  WriteTestFile("out/a.b.tmf", "old");
  // The first run creates the folder without a number. The second finds it taken and appends 2, so
  // an earlier rescue isn't overwritten. Records on both sides of the damage, 290 and 310, must be
  // present, so reading has to go on behind it.
  for (const char* folder : {"out/a.b (incomplete)", "out/a.b (incomplete) 2"}) {
    EXPECT_NE(RunStep("Convert", nullptr, {{"a.tav", "Infobase"}}, {{"out/a.b.tmf", "BrixaFlatFile"}}), 0);
    EXPECT_THAT(TakeProblems(), Contains(HasSubstr(std::string(folder) + "'")));
    EXPECT_THAT(Get(std::string(folder) + "/a.b.tmf"),
                testing::AllOf(HasSubstr("number290."), HasSubstr("number310.")));
    EXPECT_THAT(Get(std::string(folder) + "/a.b.DEF"), HasSubstr("Normal Level"));
  }
  EXPECT_EQ(Get("out/a.b.tmf"), "old");
  // The old file and the two folders, with no temporary files beside them.
  EXPECT_EQ(std::distance(fs::directory_iterator("out"), {}), 3);

  constexpr uint32_t kGerman = 1031;
  // The word in the folder name comes from the resources of the session, so another language gives
  // another name.
  tool_->resources = uikit::LoadLocaleDLL(nullptr, kGerman, "Fxr%s%s");
  EXPECT_NE(RunStep("Convert", nullptr, {{"a.tav", "Infobase"}}, {{"out/a.b.tmf", "BrixaFlatFile"}}), 0);
  EXPECT_TRUE(fs::exists("out/a.b (unvollständig)/a.b.tmf"));
}

TEST_F(OutputTest, KeepsOldFileIfTransformFails) {
  WriteTestFile("out/final", "old");
  const auto run = [&](const char* options) {
    return RunStep("Transform", options, {{"good"}}, {{"out/final"}});
  };
  // Writes part of the output and then waits, so the stop reaches a command that is still running.
  // The half-written text must not end up in the chosen file.
  WriteTestFile("slow", "echo half > \"$1\"; sleep 200");
  shouldStop_ = [](uint32_t) { return true; };
  EXPECT_EQ(run("{Transform\\CmdLine:CmdLine=sh slow %O}"), TFERR_CANCELLED);
  EXPECT_EQ(Get("out/final"), "old");
  EXPECT_EQ(run("{Transform\\Append:}"), 0);
  EXPECT_EQ(Get("out/final"), Get("good") + " TAB");
  EXPECT_EQ(Outputs().size(), 1u);
}

// Each run begins with a file `foreign` that somebody else has made. If the user is asked whether files may
// be replaced or created, the answer is first No and later Yes.
TEST_F(OutputTest, NeverReplacesSourcesAndAsksBeforeReplacingForeignFiles) {
  // The option string is left open here. A run appends its own format and the closing brace.
  constexpr char kTwoParts[] = "{ChainFlt\\FileSplitter:Level=Part;Format=";
  const std::string parts = "RECORD_NEW 'a' RECORD_NEW('Part') 'b'";
  // In the fourth run the foreign file isn't in the way: the question is about creating out/.rc.
  // In the last two, the output would replace a file that the source includes, which is refused
  // without a question.
  const struct {
    std::string source, options;
    const char* foreign;
    std::string named;  // the file that the question or, if there is none, the error message must name
    bool isAsked = true;
  } kRuns[] = {
      {"DEFINE_PROPERTY('P', {data='new'})", "", "out/a.OB/Property/P.IP", "out/a.OB/Property/P.IP"},
      {"RECORD_NEW 'a'", "", "out/a.DEF", "out/a.DEF"},
      {parts, kTwoParts + std::string("%D%F%C.%X}"), "out/a1.tmf", "out/a1.tmf"},
      {parts, kTwoParts + std::string("%D.rc}"), "out/x", "out/.rc"},
      {"INCLUDE_FILE('Codes', 'out/a.tmf')", "", "out/a.tmf", "out/a.tmf", false},
      {"INCLUDE_FILE('Codes', 'out/a.DEF')", "", "out/a.DEF", "out/a.DEF", false},
  };
  for (const auto& [source, options, foreign, named, isAsked] : kRuns) {
    SCOPED_TRACE(source + options + foreign);
    fs::remove_all("out");
    fs::create_directories(fs::path(foreign).parent_path());
    WriteTestFile("in", source);
    WriteTestFile(foreign, "'mine'");
    const auto old = Outputs();
    std::vector<std::string> questions;
    bool agrees = false;
    const auto convert = [&] {
      // Assigning the whole object also resets its other members, so nothing remembered there from
      // the run before, such as an answer, can influence this one.
      flt::GetInputAndOutputFiles(tool_) = {.askUser = [&](const std::string& question) {
        questions.push_back(question);
        return agrees;
      }};
      return RunStep("Convert", nullptr, {{"in"}}, {{"out/a.tmf", "BrixaFlatFile", options.c_str()}});
    };
    TakeProblems();
    EXPECT_EQ(convert(), isAsked ? TFERR_CANCELLED : TFERR_FILE);
    EXPECT_EQ(Outputs(), old);
    if (!isAsked) {
      EXPECT_THAT(questions, IsEmpty());
      EXPECT_THAT(TakeProblems(),
                  ElementsAre(HasSubstr(GetMessageText(msg::kWouldReplaceSource, {folder_ + "/" + named}))));
      continue;
    }
    EXPECT_THAT(questions, ElementsAre(testing::EndsWith("\n" + folder_ + "/" + named)));
    agrees = true;
    // The first of these runs asks and gets Yes, the other two must not ask. With the earlier No
    // that makes two questions. As the object above is reset for each run, the files must be
    // recognized as the framework's own in some other way.
    for (int round = 0; round < 3; ++round) EXPECT_EQ(convert(), 0);
    EXPECT_EQ(questions.size(), 2u) << "it is ours now";
  }
}

TEST_F(OutputTest, AllowsLinkOnlyForChosenFile) {
  WriteTestFile("in", "DEFINE_PROPERTY('P', {data='new'}) RECORD_NEW 'a' RECORD_NEW('Part') 'b'");
  for (const char* name :
       {"out/a.DEF", "out/a1.tmf", "out/a.OB", "out/a.OB/Property", "out/a.OB/Property/P.IP"}) {
    SCOPED_TRACE(name);
    // The link leads to an existing file, to an existing folder or to nothing. The last case
    // matters because writing through such a link would create its target.
    for (const char* target : {"file", "folder", "new"}) {
      for (const char* folder : {"out", "else"}) fs::remove_all(folder);
      fs::create_directories(fs::path(name).parent_path());
      fs::create_directories("else/folder");
      WriteTestFile("else/file", "mine");
      fs::create_symlink(fs::absolute("else") / target, name);
      TakeProblems();
      EXPECT_NE(RunStep("Convert", nullptr, {{"in"}},
                        {{"out/a.tmf", "BrixaFlatFile", "{ChainFlt\\FileSplitter:Level=Part;ReDef=0}"}}),
                0);
      EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr(name)));
      // A refused run leaves the link as it was, writes no main file and puts nothing into the
      // folder that the link may point to.
      EXPECT_TRUE(fs::is_symlink(name) && !fs::exists("out/a.tmf") && fs::is_empty("else/folder"));
      EXPECT_EQ(Get("else/file") + Get("else/new"), "mine(no file)");
    }
  }
}

TEST_F(OutputTest, ReplacesTargetOfChosenLink) {
  fs::create_directory("real");
  WriteTestFile("real/book.tmf", "old");
  // A relative link target counts from the folder of the link, hence the step up from out to real.
  fs::create_symlink("../real/book.tmf", "out/link.tmf");
  ASSERT_EQ(RunStep("Convert", nullptr, {{"good"}}, {{"out/link.tmf", "BrixaFlatFile"}}), 0);
  EXPECT_TRUE(fs::is_symlink("out/link.tmf"));
  EXPECT_EQ(Outputs().size(), 1u);
  // The accompanying files are named after the target, book, and not after the link. They also lie
  // beside the target: real then has book.tmf, book.DEF and book.OB, and out still has just the
  // link.
  EXPECT_THAT(Get("real/book.tmf"), HasSubstr("<DI:\"book.DEF\">"));
  EXPECT_EQ(Get("real/book.OB/Property/P.IP"), "new");
  EXPECT_EQ(std::distance(fs::directory_iterator("real"), {}), 3);
}

}  // namespace
}  // namespace framework
