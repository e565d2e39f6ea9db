/*
 * Runs whole builds and single steps against a small project in a test folder and checks the
 * status, the log, the files left behind and the hits that searches find. The fixture is its own
 * run watcher: a run calls back into it for questions, message lines and progress, so a test
 * scripts the user's answers beforehand and reads the recorded questions afterwards. Execute
 * replaces the previous run with a new one, and the status it returns belongs to that run. A
 * second fixture adds scripted tools, whose results, stops and warnings are set through step
 * options.
 */
#include "infobase_builder/builds/build_run.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <algorithm>
#include <csignal>
#include <cstring>

#include "fixture.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "platform/program_launcher.h"

namespace infobase_builder {
namespace {

using testing::EndsWith;

class Runs : public ProductionTest, protected RunWatcher {
 protected:
  // The word "red" occurs once in each of the two sources, which is why most searches below expect
  // 2 hits. The title "Sales" gives the default outputs their names, such as Sales.tav, Sales.log
  // and Sales.tmf.
  void SetUp() override {
    ProductionTest::SetUp();
    document_.SetTitle("Sales");
    WriteFile("a.tmf", "<RD>roses are red<RD>violets are blue");
    WriteFile("b.txt", "red wine");
    document_.InsertFiles({"a.tmf"}, kFlatFileFilter);
    document_.InsertFiles({"b.txt"}, "Text");
  }

  // The answer comes from user_.answersYes, and the question stays recorded until TakeMessages
  // fetches it. Tests that count questions therefore empty the record first if earlier runs may
  // have asked something.
  bool Confirm(const std::string& question) override { return user_.ShowMessage(kQuestion, question); }
  void AddMessage(const std::string& line) override { lines_.push_back(line); }
  // Stops the run from inside its own callback, as a user would during a step. Scripted steps
  // trigger it with the option "Say=stop"; the text must match exactly.
  void OnProgress() override {
    if (run_->GetStatus().text == "stop") run_->Stop();
  }

  // Accepts a build or a single step, whichever BuildRun can be constructed from. The returned
  // reference points into run_, so the next call invalidates it; copy the status if it has to
  // outlive another run.
  template <class What>
  const RunStatus& Execute(const What& what) {
    lines_.clear();
    run_.emplace(project_, what).Execute(*this);
    return run_->GetStatus();
  }
  // The name must belong to an existing build, because the result of the lookup is dereferenced
  // unchecked.
  const RunStatus& Build(const char* name) { return Execute(*builds_.GetBuild(name)); }
  // Works on a copy, so one step can be sent to several outputs without changing the caller's
  // step.
  static CStep Into(CStep step, const std::string& path, const std::string& filter = {}) {
    step.outputPath = path;
    step.outputFilter = filter;
    return step;
  }

  // Creates shadow files for the infobase, as if readers had written notes.
  static void CreateNotes(const char* path, const std::vector<std::string>& notesFiles,
                          const char* passPhrase = "") {
    tagTAVSESSION* const manager = GetToolSession()->manager;
    tagTAVOPENOPTIONSA options{.size = sizeof options};
    std::strcpy(options.passPhrase, passPhrase);
    tagTAV* infobase = nullptr;
    // A failed assertion leaves only this helper, not the calling test. ASSERT_EQ also requires
    // that the function returns void.
    ASSERT_EQ(Tav_OpenInfobaseA(manager, path, &options, &infobase), 0);
    // Each notes file is created with the open infobase as its master, so the infobase has to stay
    // open until the loop has finished.
    const tagTAVCREATEOPTIONSA shadow{.size = sizeof shadow, .flags = TAVCREATE_SHADOW, .master = infobase};
    for (const std::string& file : notesFiles) {
      tagTAV* notes = nullptr;
      ASSERT_EQ(Tav_CreateInfobaseA(manager, file.c_str(), &shadow, &notes), 0) << Tav_GetErrorA();
      ASSERT_EQ(Tav_CommitA(notes, nullptr, nullptr), 0);
      Tav_CloseInfobase(notes);
    }
    Tav_CloseInfobase(infobase);
  }

  static uint32_t CountHits(const char* path, const char* query, const char* passPhrase = "") {
    tagTAVOPENOPTIONSA options{.size = sizeof options};
    std::strcpy(options.passPhrase, passPhrase);
    tagTAV* infobase = nullptr;
    // An infobase that is missing or rejects the passphrase counts as 0 hits. Tests use this to
    // show that a passphrase is needed, but a bare 0 doesn't tell "no hits" from "not opened".
    if (Tav_OpenInfobaseA(GetToolSession()->manager, path, &options, &infobase) != TAV_OK) return 0;
    const char* hits = "[include:[hitrecords]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    tagTAVCOUNT count{.size = sizeof count};
    EXPECT_EQ(Tav_CreateBinderA(infobase, query, 1, &hits, &page, &binder), 0) << Tav_GetErrorA();
    Tav_GetCount(page, &count);
    // The binder was created on this infobase, so it goes first.
    Tav_DestroyBinder(binder);
    Tav_CloseInfobase(infobase);
    return count.hits;
  }

  // The order of these members matters: project_ refers to data inside document_, and run_ is
  // constructed from project_. Members are destroyed in reverse, so the run goes before the
  // document it works on.
  CAtelierDoc document_{builds_};
  tagATPROJECT& project_ = document_.GetProject();
  std::optional<infobase_builder::BuildRun> run_;
  // Messages of the latest run only, since Execute clears them before it starts.
  std::vector<std::string> lines_;
};

TEST_F(Runs, DefaultBuildsCreateSearchableInfobase) {
  for (const char* name : {"Initial Build", "Conversion Build", "Final Build"}) {
    // Without this, hits could come from the infobase that the previous build left.
    std::filesystem::remove("Sales.tav");
    EXPECT_EQ(Build(name).closingLine,
              "--- '" + std::string(name) + "' was successful in building '" + folder_ + "/Sales.tav' ---");
    EXPECT_EQ(CountHits("Sales.tav", "red"), 2u) << name;
  }
  EXPECT_THAT(Get("Sales.log"),
              testing::MatchesRegex("Start date: .*\r\nStart time: .* ---\r\nEnd time: [0-9:]*\r\n"
                                    "Elapsed time:  .*\r\nFailures: 0\r\nErrors: 0\r\nWarnings: 0\r\n"));
  // 86400 seconds are the day; 3725 = 3600 + 2 * 60 + 5 gives the rest. Values of one take the
  // singular.
  EXPECT_EQ(GetElapsedTimeFormat(86400 + 3725), "Elapsed time:  1 Day, 1 Hour, 2 Minutes, 5 Seconds");

  // Sales.tav still exists from the loop, so the build has to ask. Declining must leave no trace:
  // no message line and no new log, which means that the question comes before the log is created.
  std::filesystem::remove("Sales.log");
  user_.answersYes = false;
  EXPECT_EQ(Build("Final Build").outcome, RunStatus::kDeclined);
  EXPECT_TRUE(lines_.empty() && !PathExists("Sales.log"));
}

TEST_F(Runs, DeletesIntermediateFileAndItsParts) {
  // Lists everything whose path begins with "Sales", including the contents of directories,
  // without the leading "./". The set sorts by byte value, so "Sales.OB" comes before "Sales.log"
  // in the expectations below.
  const auto files = [] {
    std::set<std::string> names;
    for (const auto& file : std::filesystem::recursive_directory_iterator("."))
      if (file.path().string().starts_with("./Sales")) names.insert(file.path().string().substr(2));
    return names;
  };
  WriteFile("form.pdf", "form");
  WriteFile("a.def", "<OD:DL:Form,pdf,\"form.pdf\">");
  WriteFile("a.tmf", "<DI:\"a.def\"><RD><DL:,Form>form<EL>");
  CBuild build = *builds_.GetBuild("Conversion Build");
  ASSERT_EQ(Execute(Step("Create", kCreate)).result, 0);
  // The infobase holding the form becomes a source, while a.tmf is rewritten without it. The
  // form.pdf expected below Sales.OB can then only have been unpacked from old.tav.
  std::filesystem::rename("Sales.tav", "old.tav");
  WriteFile("a.tmf", "<RD>red");
  document_.InsertFiles({"old.tav"}, "Infobase");
  EXPECT_EQ(Execute(build).result, 0);
  EXPECT_THAT(files(), testing::IsSupersetOf({"Sales.tmf", "Sales.DEF", "Sales.OB/Data/form.pdf"}));
  // With the flag set, the definition file and the object directory have to vanish together with
  // Sales.tmf.
  build.SetFlag(kDeleteIntermediate, true);
  EXPECT_EQ(Execute(build).result, 0);
  EXPECT_THAT(files(), ElementsAre("Sales.log", "Sales.tav"));

  // A file that no run has written must survive, and so must the directory around it, although the
  // rest of the intermediate output is deleted.
  WriteFile("Sales.OB/own", "");
  EXPECT_EQ(Execute(build).result, 0);
  EXPECT_THAT(files(), ElementsAre("Sales.OB", "Sales.OB/own", "Sales.log", "Sales.tav"));
}

TEST_F(Runs, RunsToolsOnTheInfobase) {
  ASSERT_EQ(Execute(Step("Create", kCreate)).result, 0);
  const char* protect = "{Options:ChangeSecurity=1;Security=2;Changepass=1;Passphrase=new}";
  // The output is the infobase itself in a different spelling, so this step optimizes it in place.
  EXPECT_EQ(Execute(Into(Step("Optimize", kOptimize, protect), "./Sales.tav")).closingLine,
            "--- Step 'Optimize' was successful ---");
  // Checks two counts in one number: 0 hits without the passphrase plus 10 * 2 with it make 20. An
  // infobase left unprotected would fail to give 20, as its first count would be 2.
  EXPECT_EQ(CountHits("Sales.tav", "red") + 10 * CountHits("Sales.tav", "red", "new"), 20u);
  // The test hasn't set a password in the document, so this succeeds only if the new passphrase
  // from the optimize step is used for later steps.
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).result, 0);
  // The directory "new" doesn't exist yet. The run asks about it, and the default answer of yes
  // lets the extraction go on.
  EXPECT_EQ(Execute(Into(Step("Extract", kExtract), "new/out.txt", "Text")).result, 0);
  EXPECT_THAT(Get("new/out.txt"), HasSubstr("violets"));
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("/new' does not exist")));
  document_.SetPassword("wrong");
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).outcome, RunStatus::kUnsuccessful);
  // An empty password gets its own message, which says that the infobase is protected, whereas a
  // wrong one merely makes the step unsuccessful.
  document_.SetPassword("");
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).closingLine,
            GetMessageText(msg::kInfobaseIsProtected, {folder_ + "/Sales.tav"}));
}

TEST_F(Runs, OpensInfobasesWhosePasswordWasStoredInUtf8) {
  // These two bytes are "ä" in UTF-8; the single byte \xE4 set below is the same letter in
  // Windows-1252. Each tool that opens the infobase has to accept the second form for a passphrase
  // stored in the first.
  document_.SetPassword("\xC3\xA4");
  ASSERT_EQ(Execute(Step("Create", kCreate, "{Options:Security=1}")).result, 0);
  document_.SetPassword("\xE4");
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).result, 0);
  EXPECT_EQ(Execute(Into(Step("Extract", kExtract), "out.txt", "Text")).result, 0);
  // Securing the infobase again stores the passphrase in the single-byte form. CountHits passes
  // its bytes on unchanged, so its 2 hits prove the change.
  EXPECT_EQ(Execute(Step("Optimize", kOptimize, "{Options:ChangeSecurity=1;Security=1}")).result, 0);
  EXPECT_EQ(CountHits("Sales.tav", "red", "\xE4"), 2u);
}

TEST_F(Runs, NeverOverwritesFilesThatTheProjectNeeds) {
  // Every refusal must come before a log is opened, because the log itself could be one of the
  // files at risk.
  const auto refused = [&](const RunStatus& status) {
    EXPECT_FALSE(status.hasLog);
    return status.closingLine;
  };
  const auto needs = [&](const std::string& name) {
    return GetMessageText(msg::kFileIsNeeded, {folder_ + '/' + name});
  };
  // The intermediate file is a link to a source. Comparing names alone would miss this, and
  // writing through the link would destroy a.tmf.
  std::filesystem::create_symlink("a.tmf", "Sales.tmf");
  EXPECT_EQ(refused(Build("Conversion Build")), needs("Sales.tmf"));
  project_.file = folder_ + "/p.atp";
  // Given without an extension, yet the refusal below has to protect master.tav.
  project_.buildInfo.master = "master";
  document_.InsertFiles({"x.DEF"}, "BrixaStyleSheet");
  // Covers a source, the infobase, the master, the project file and the log. In "missing/../b.txt"
  // the directory doesn't exist, so the path must be simplified without asking the file system,
  // while the message still shows it as entered.
  for (const std::string path :
       {"b.txt", "missing/../b.txt", "Sales.tav", "master.tav", "p.atp", "Sales.log", "y.DEF"})
    EXPECT_EQ(refused(Execute(Into(Step("Extract", kExtract), path, kFlatFileFilter))), needs(path));
  // The output x.tmf is free, but its definition file would be x.DEF, which the project uses as a
  // style sheet.
  EXPECT_EQ(refused(Execute(Into(Step("Convert", kConvert), "x.tmf", kFlatFileFilter))), needs("x.DEF"));
  project_.infobase = "master.tav";
  EXPECT_EQ(refused(Build("Initial Build")), needs("master.tav"));
  project_.infobase = "b.txt";
  // An infobase that is also a source has a message of its own instead of the general one.
  EXPECT_EQ(refused(Execute(Step("Create", kCreate))), GetMessageText(msg::kInfobaseIsSource));
  EXPECT_EQ(Get("b.txt"), "red wine");
}

TEST_F(Runs, NeverReplacesOrDeletesFilesThatARunReads) {
  CBuild build = *builds_.GetBuild("Conversion Build");
  build.SetFlag(kDeleteIntermediate, true);
  // The project doesn't list Sales.tmf; only the text of a.tmf includes it. The conflict shows up
  // while the sources are read, so it is reported as a failure of the run and not as a refusal
  // beforehand.
  WriteFile("a.tmf", "<RD>red<FI:\"Sales.tmf\">");
  WriteFile("Sales.tmf", "<RD>the producer's own text");
  EXPECT_THAT(Execute(build).firstFailure, HasSubstr("'" + folder_ + "/Sales.tmf'"));
  EXPECT_EQ(Get("Sales.tmf"), "<RD>the producer's own text");

  WriteFile("a.def", "<LN:Part>");
  WriteFile("a.tmf", "<DI:\"a.def\"><RD:Part>one<RD:Part>two");
  WriteFile("book1.tmf", "<RD>a source");
  document_.InsertFiles({"book1.tmf"}, kFlatFileFilter);
  ASSERT_EQ(Execute(Step("Create", kCreate)).result, 0);
  CStep extract = Into(Step("Extract", kExtract), "book.tmf", kFlatFileFilter);
  // Splitting by Part writes further files with numbered names. The output book.tmf is harmless
  // itself, but the split reaches book1.tmf, which is a source.
  extract.outputOptions = "{ChainFlt\\FileSplitter:Level=Part}";
  EXPECT_THAT(Execute(extract).firstFailure, HasSubstr("'" + folder_ + "/book1.tmf'"));
  EXPECT_EQ(Get("book1.tmf"), "<RD>a source");

  WriteFile("report.tav", "attached");
  // The report would replace a file that the definitions attach as an object. a.tmf still includes
  // a.def, so the validation reads report.tav.
  WriteFile("a.def", "<LN:Part><OD:DL:Old,tav,\"report.tav\">");
  EXPECT_NE(Execute(Into(Step("ValToVDB", kValidate), "report.tav")).result, 0);
  EXPECT_EQ(Get("report.tav"), "attached");
}

TEST_F(Runs, AsksAllQuestionsBeforeTheFirstStep) {
  WriteFile("part", "new");
  WriteFile("a.def", "<OD:IP:\"P\",\"part\">");
  WriteFile("a.tmf", "<DI:\"a.def\"><RD>red");
  ASSERT_EQ(Build("Conversion Build").result, 0);
  ASSERT_TRUE(PathExists("Sales.OB/Property/P.IP"));
  // Simulate copied files. Copying loses this attribute, which marks files that the program has created.
  for (const auto& file : std::filesystem::recursive_directory_iterator("."))
    removexattr(file.path().c_str(), "user.brixa.made");
  // Drops the questions of the first build, so that the counts below start at zero.
  user_.TakeMessages();
  // Without the attribute the run asks about three existing outputs. It writes them anew and
  // marked, so the second round has only one question left.
  for (const size_t questions : {3, 1}) {
    EXPECT_EQ(Build("Conversion Build").result, 0);
    EXPECT_EQ(user_.messages.size(), questions);
    EXPECT_THAT(user_.TakeMessages(), testing::Each(HasSubstr("already exists")));
  }
}

TEST_F(Runs, FailsIfIntermediateFileIsSplit) {
  WriteFile("a.tmf", "<RD:Part>red<RD:Part>two");
  ASSERT_EQ(Build(kInitialBuild).result, 0);
  project_.sources.front().options = "{ChainFlt\\FileSplitter:Level=Part}";
  // A split leaves no single intermediate file to build from, so the build has to fail.
  EXPECT_EQ(Build("Conversion Build").closingLine, GetMessageText(msg::kOutputIsSplit, {3}));
  // The infobase of the earlier build has to remain usable.
  EXPECT_EQ(CountHits("Sales.tav", "red"), 2u);
}

TEST_F(Runs, AsksAndWarnsIfBuildIgnoresTheMaster) {
  Build(kInitialBuild);
  std::filesystem::rename("Sales.tav", "master.tav");
  project_.buildInfo.master = "master.tav";
  // The create step of this build doesn't use the master that the project names. The default
  // answer of yes lets it run, but a warning remains in the log.
  EXPECT_EQ(Build(kInitialBuild).warnings, 1u);
  EXPECT_THAT(Get("Sales.log"), HasSubstr("Warning Atelier:3001 "));
  user_.TakeMessages();
  user_.answersYes = false;
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kDeclined);
  EXPECT_THAT(user_.TakeMessages(),
              ElementsAre(GetMessageText(msg::kLeaveMasterOut, {folder_ + "/master.tav"})));
  user_.answersYes = true;
  CBuild build = *builds_.GetBuild(kInitialBuild);
  // With Master=1 the master is used, so there is nothing left to warn about.
  build.AddStep(Step("Create", kCreate, "{Options:Master=1}"));
  EXPECT_EQ(Execute(build).warnings, 0u);
  // A step that creates no infobase can't leave the master out, so it must not warn either.
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).warnings, 0u);
}

TEST_F(Runs, AsksBeforeNotesLoseTheirInfobase) {
  CBuild edition = *builds_.GetBuild(kInitialBuild);
  edition.AddStep(Step("Create", kCreate, "{Options:Master=1}"));
  std::vector<std::string> notesFiles;
  // Twelve names, A.sdw to L.sdw, exceed the ten that a question lists: it ends with J.sdw and
  // sums up K and L as "2 more".
  for (char reader = 'A'; reader < 'A' + 12; ++reader) notesFiles.push_back(std::string(1, reader) + ".sdw");
  // Turns off the ordinary question about replacing files, so that any question left concerns the
  // notes.
  GetProgramKey().GetSubkey("Settings").Write("FileOverwrite", "0");
  ASSERT_EQ(Build(kInitialBuild).result, 0);
  CreateNotes("Sales.tav", notesFiles);
  user_.answersYes = false;
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kDeclined);
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(testing::AllOf(HasSubstr("\nJ.sdw"), HasSubstr("2 more"),
                                                               testing::Not(HasSubstr("K.sdw")))));

  // A master copied from the current infobase makes the next build a new edition of it, to which
  // the notes still belong. The answer is still no here, so success means that nothing was asked.
  std::filesystem::copy("Sales.tav", "master.tav");
  project_.buildInfo.master = "master.tav";
  EXPECT_EQ(Execute(edition).outcome, RunStatus::kSuccessful);
  project_.buildInfo.master.clear();
  // Now the build starts from scratch without a master, and the notes stop fitting. This is asked
  // once; the following build finds no notes that fit any longer.
  user_.answersYes = true;
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kSuccessful);
  EXPECT_EQ(user_.TakeMessages().size(), 1u) << "the notes also fit the new edition";
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kSuccessful);
  EXPECT_THAT(user_.TakeMessages(), IsEmpty()) << "the notes have already lost their infobase";
}

TEST_F(Runs, AsksBeforeProtectedNotesLoseTheirInfobase) {
  GetProgramKey().GetSubkey("Settings").Write("FileOverwrite", "0");
  document_.SetPassword("secret");
  ASSERT_EQ(Execute(Step("Create", kCreate, "{Options:Security=1}")).result, 0);
  CreateNotes("Sales.tav", {"my notes.sdw"}, "secret");
  user_.answersYes = false;
  // The question has to appear even if the password is missing or wrong, when the existing
  // infobase can't be opened with it.
  for (const char* password : {"secret", "", "wrong"}) {
    document_.SetPassword(password);
    EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kDeclined) << password;
    EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("\nmy notes.sdw\n")));
  }
}

TEST_F(Runs, WarnsIfInfobaseLosesItsPassword) {
  EXPECT_EQ(Build(kInitialBuild).warnings, 0u);
  document_.SetPassword("secret");
  // A password is set, but the create step has no Security option, so the new infobase would come
  // out unprotected.
  EXPECT_EQ(Build(kInitialBuild).warnings, 1u);
  EXPECT_THAT(Get("Sales.log"), HasSubstr("Warning Atelier:3002 "));
  EXPECT_EQ(Execute(Step("Create", kCreate, "{Options:Security=1}")).warnings, 0u);
  // Passwords aren't saved, so this is the state after the project was closed and opened again.
  document_.SetPassword("");
  // The project no longer has a password, so the warning has to come from the protected infobase
  // that is about to be replaced.
  EXPECT_EQ(Build(kInitialBuild).warnings, 1u);
}

TEST_F(Runs, ReportsErrorsInTransformedTextForTheirSource) {
  WriteFile("bad.txt", "<RD>red<ZZ:1>");
  document_.InsertFiles({"bad.txt"}, kFlatFileFilter);
  // The command copies the source, %I, to a temporary output, %O, and the text is read from there.
  // The log must still name bad.txt, the file that the user can correct.
  project_.sources.back().options = "{Transform\\CmdLine: CmdLine=cp %I %O; FltOpt_DeleteOutput=1; }";
  Build(kInitialBuild);
  const std::string log = Get("Sales.log");
  const size_t fault = log.find("<ZZ>");
  ASSERT_NE(fault, log.npos) << log;
  // Goes back from the fault to the nearest line that starts with an absolute path; that line has
  // to name the source.
  const size_t source = log.rfind("\n/", fault);
  EXPECT_THAT(log.substr(source, fault - source), HasSubstr("/bad.txt"));
}

TEST_F(Runs, ReportsOpenOutputFilesBeforeTheFirstStep) {
  Build(kInitialBuild);
  std::filesystem::copy("Sales.tav", "report.tav");
  const CStep validate = Into(Step("ValToVDB", kValidate), "report.tav");
  for (const char* name : {"Sales.tav", "report.tav"}) {
    tagTAV* open = nullptr;
    ASSERT_EQ(Tav_OpenInfobaseA(GetToolSession()->manager, name, nullptr, &open), 0);
    // The lambda has no declared return type, so it returns a copy of the status rather than a
    // reference into run_.
    const auto run = [&] { return *name == 'S' ? Build("Conversion Build") : Execute(validate); };
    const std::string refusal = GetMessageText(msg::kOutputIsOpen, {folder_ + '/' + name});
    EXPECT_EQ(run().closingLine, refusal);
    // A log from an earlier run may be replaced with the refusal, but it must not look like a run
    // that ended without failures.
    EXPECT_THAT(Get("Sales.log"), testing::AllOf(HasSubstr(refusal), testing::Not(HasSubstr("Failures: 0"))));
    // This text isn't a log of the program, so the same refusal has to leave it alone.
    WriteFile("Sales.log", "a diary");
    EXPECT_EQ(run().closingLine, refusal);
    EXPECT_EQ(Get("Sales.log"), "a diary");
    // Makes room for a real log in the next round.
    std::filesystem::remove("Sales.log");
    Tav_CloseInfobase(open);
  }
  // The conversion would have written this file first, so its absence shows that no step ran.
  EXPECT_FALSE(PathExists("Sales.tmf"));
}

TEST_F(Runs, UnreadableSourcesAreFailures) {
  document_.InsertFiles({"missing.tmf"}, kFlatFileFilter);
  // A missing source counts as one failure but doesn't end the build; the two readable sources
  // still give their 2 hits.
  EXPECT_EQ(Build("Final Build").closingLine, GetMessageText(msg::kRunHadFailures, {"Final Build", 1}));
  EXPECT_EQ(run_->GetStatus().failedFile, folder_ + "/missing.tmf");
  EXPECT_THAT(run_->GetStatus().firstFailure, testing::StartsWith("Failure "));
  EXPECT_EQ(CountHits("Sales.tav", "red"), 2u);

  const CStep validate = Into(Step("ValToVDB", kValidate), "report.tav");
  const std::string same = GetMessageText(msg::kRunHadFailures, {"Full Validation", 1});
  EXPECT_EQ(Execute(validate).closingLine, same);
  // A broken link belongs in the report and isn't a failure, so the count stays at 1 for the
  // missing file.
  WriteFile("a.tmf", "<RD>See the <JL:Jump,Tulips>flowers<EL>.");
  EXPECT_EQ(Execute(validate).closingLine, same);
}

TEST_F(Runs, MissingPartsOfSourcesAreErrors) {
  const struct {
    const char *name, *filter, *text, *error;
  } kCases[] = {{"chapters.tmf", kFlatFileFilter, "<RD>roses<FI:\"missing.tmf\"><RD>tulips", "(missing.tmf)"},
                {"cut.rtf", "RTF", "{\\rtf1 roses\\par tul", "ends unexpectedly"},
                {"whole.rtf", "RTF", "{\\rtf1 roses\\unknowncommand\\par tulips}", nullptr},
                {"links.tmf", kFlatFileFilter, "<RD>See the <JL:Jump,Tulips>flowers<EL>.", nullptr}};
  for (const auto& [name, filter, text, error] : kCases) {
    SCOPED_TRACE(name);
    WriteFile(name, text);
    document_.InsertFiles({name}, filter);
    CBuild build = *builds_.GetBuild(kInitialBuild);
    // Stop=0 lets the build continue after broken links, which links.tmf needs in order to
    // succeed.
    build.AddStep(Step("ValToVDB", kValidate, "{Options:Stop=0}"));
    // At severity 1 the error text isn't kept, but the outcome and the incomplete file must be the
    // same as at 9. Only the pair of an expected error and severity 9 checks the text.
    for (const char* logged : {"9", "1"}) {
      build.SetOptionString(kLogSeverity, logged);
      const RunStatus& status = Execute(build);
      EXPECT_EQ(status.outcome, error ? RunStatus::kFinishedWithErrors : RunStatus::kSuccessful);
      EXPECT_THAT(status.firstError, HasSubstr(error && *logged == '9' ? error : ""));
      // Names the source that includes the missing part, not the part itself.
      EXPECT_EQ(status.incompleteFile, error ? folder_ + '/' + name : "");
    }
    // Removes the source again, so that each case is judged alone.
    project_.sources.pop_back();
  }
}

TEST_F(Runs, BrokenLinksStopABuildOrAppearInTheReport) {
  WriteFile("a.tmf", "<RD>See the <JL:Jump,Tulips>flowers<EL>.");
  CBuild build = *builds_.GetBuild(kInitialBuild);
  // Validation comes before the create step and ends the build by default, so no infobase appears.
  build.AddStep(Step("ValToVDB", kValidate));
  EXPECT_EQ(Execute(build).result, TFERR_STEP_TEST);
  EXPECT_FALSE(PathExists("Sales.tav"));
  ASSERT_EQ(Execute(Step("Create", kCreate)).result, 0);
  // Validating a finished infobase into a report succeeds in spite of the broken link, which can
  // be found in the report instead.
  EXPECT_EQ(Execute(Into(Step("ValTavToVDB", kValidateInfobase), "report.tav")).outcome,
            RunStatus::kSuccessful);
  EXPECT_GT(CountHits("report.tav", "tulips"), 0u);
}

TEST_F(Runs, AsksBeforeReplacingFilesThatNoRunHasWritten) {
  const CStep confirm = Step("Confirm", kConfirm);
  // Begins like a real log, so recognizing a log by its first words alone wouldn't be enough.
  WriteFile("Sales.log", "Start date: a diary");
  user_.answersYes = false;
  EXPECT_EQ(Execute(confirm).outcome, RunStatus::kDeclined);
  EXPECT_EQ(Get("Sales.log"), "Start date: a diary");
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("/Sales.log' already exists")));
  // Locale 1031 is German and 1033 English. The log is written in one of them and then met by an
  // English run, which has to recognize it as its own; the answer is still no, so a question would
  // end in kDeclined.
  for (const uint32_t locale : {1031, 1033}) {
    std::filesystem::remove("Sales.log");
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, locale, kResourcePattern);
    Execute(confirm);
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kResourcePattern);
    EXPECT_NE(Execute(confirm).outcome, RunStatus::kDeclined) << Get("Sales.log");
  }

  WriteFile("diary.txt", "Dear diary");
  document_.SetFlatfile("diary.txt");
  EXPECT_EQ(Build("Conversion Build").outcome, RunStatus::kDeclined);
  document_.SetFlatfile("between.tmf");
  // The second round meets the between.tmf that the first one wrote and replaces it without
  // asking. Sales.tav is removed each time because its own question would be declined.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(Build("Conversion Build").outcome, RunStatus::kSuccessful);
    std::filesystem::remove("Sales.tav");
  }
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("/diary.txt' already exists")));
}

TEST_F(Runs, UnwritableLogIsAFailure) {
  GetProgramKey().GetSubkey("Settings").Write("ShowMessages", "0");
  // A directory in place of the log is the first of three obstacles. Each has to end the run
  // before an infobase is built.
  std::filesystem::create_directory("Sales.log");
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kUnsuccessful);
  EXPECT_THAT(lines_, ElementsAre(HasSubstr("Unable to create log file")));
  EXPECT_FALSE(PathExists("Sales.tav"));
  std::filesystem::remove("Sales.log");
  // Opening a pipe for writing normally waits for a reader, so the run has to reject it instead of
  // hanging.
  ASSERT_EQ(mkfifo("Sales.log", 0600), 0);
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kUnsuccessful);
  std::filesystem::remove("Sales.log");
  // Writing the log through this link would overwrite a source.
  std::filesystem::create_symlink("b.txt", "Sales.log");
  EXPECT_EQ(Build(kInitialBuild).outcome, RunStatus::kUnsuccessful);
  EXPECT_EQ(Get("b.txt"), "red wine");
  std::filesystem::remove("Sales.log");

  ASSERT_EQ(Execute(Step("Create", kCreate)).result, 0);
  // Exceeding the file size limit raises this signal, which by default ends the process. Ignored,
  // it lets the write fail with an error that the run can report.
  signal(SIGXFSZ, SIG_IGN);
  rlimit usual, none;
  getrlimit(RLIMIT_FSIZE, &usual);
  // Only the soft limit drops to zero. The hard limit stays, because an unprivileged process
  // couldn't raise it again afterwards.
  none = {0, usual.rlim_max};
  setrlimit(RLIMIT_FSIZE, &none);
  EXPECT_EQ(Execute(Step("Confirm", kConfirm)).outcome, RunStatus::kFinishedWithFailures);
  setrlimit(RLIMIT_FSIZE, &usual);
}

TEST_F(Runs, EditionsUseTheirOwnFilesAndReplaceNoOthers) {
  constexpr char kThroughProgram[] = "{Transform\\CmdLine: CmdLine=cp %I %O; }";
  const auto write = [](const std::string& folder, const std::string& word) {
    WriteFile(folder + "/texts/a.tmf", "<RD>" + word);
  };
  // Builds a document other than document_, so it fills run_ itself instead of calling Execute.
  // Questions are allowed only about files in the given folder: one that names another edition's
  // folder fails the test.
  const auto build = [&](CAtelierDoc& document, const std::string& folder) {
    user_.TakeMessages();
    document.ChooseFreeInfobaseName();
    run_.emplace(document.GetProject(), *builds_.GetBuild("Conversion Build")).Execute(*this);
    EXPECT_EQ(run_->GetStatus().outcome, RunStatus::kSuccessful) << run_->GetStatus().closingLine;
    for (const std::string& question : user_.TakeMessages())
      EXPECT_THAT(question, testing::AllOf(HasSubstr("'" + folder), HasSubstr("already exists")));
  };
  // Opens the project as a user would after copying or moving its folder. Adapting the paths must
  // not mark the document as modified.
  const auto reopen = [&](const std::string& folder) {
    CAtelierDoc document(builds_);
    EXPECT_TRUE(document.OnOpenDocument(folder + "/book.atp"));
    document.SetPathName(folder + "/book.atp");
    EXPECT_FALSE(document.IsModified());
    build(document, folder);
  };
  // Combines two ways to name the infobase with two orders of work. A project titled by the wizard
  // builds Garden.tav, a plain one takes the name of its project file, book.tav.
  for (const bool byWizard : {true, false}) {
    for (const bool builtFirst : {true, false}) {
      const std::string root = folder_ + (byWizard ? "/wizard" : "/plain") + (builtFirst ? "1" : "2"),
                        infobase = byWizard ? "/Garden.tav" : "/book.tav";
      const std::string first = root + "/2026", second = root + "/2027", moved = root + "/Jahrgang \xC3\xA4";
      SCOPED_TRACE(root);
      write(first, "tulips");
      CAtelierDoc document(builds_);
      if (byWizard) document.SetProjectTitle("Garden", true);
      document.SetTitle("Atelier1");
      document.OnNewDocument();
      document.InsertFiles({first + "/texts/a.tmf"}, kFlatFileFilter);
      document.SetOptions(0, kThroughProgram);
      // Built before it is saved, the project puts its output into the test folder. Saving then
      // has to bring the infobase along, which the check after the save confirms.
      if (builtFirst) build(document, folder_);
      ASSERT_TRUE(document.OnSaveDocument(first + "/book.atp"));
      EXPECT_EQ(PathExists(first + infobase), builtFirst);
      build(document, first);

      std::filesystem::copy(first, second, std::filesystem::copy_options::recursive);
      // Each copy gets its own word, so a project that still read the texts of the first edition
      // would be caught by the counts at the end.
      write(second, "roses");
      reopen(second);
      std::filesystem::rename(second, moved);
      // Simulate a different user, whose settings don't contain these entries.
      for (const char* known : {"Infobases", "Commands"}) GetProgramKey().Delete(known);
      write(moved, "violets");
      reopen(moved);
      // The first edition must be untouched by the later builds, while the renamed one, with a
      // non-ASCII folder name, contains its latest text.
      EXPECT_EQ(CountHits((first + infobase).c_str(), "tulips"), 1u);
      EXPECT_EQ(CountHits((moved + infobase).c_str(), "violets"), 1u);
    }
  }
}

TEST_F(Runs, AsksBeforeReplacingInfobaseOfAnotherProject) {
  GetProgramKey().GetSubkey("Settings").Write("FileOverwrite", "0");
  // Makes the project file exist under the given name and builds as that project, always to the
  // same Sales.tav.
  const auto build = [&](const std::string& file) {
    project_.file = folder_ + file;
    WriteFile(project_.file, "");
    return Build(kInitialBuild).outcome;
  };
  user_.answersYes = false;
  EXPECT_EQ(build("/garden.atp"), RunStatus::kSuccessful);
  // Building again from the same project needs no question, even though the answer would be no.
  EXPECT_EQ(build("/garden.atp"), RunStatus::kSuccessful);
  EXPECT_EQ(build("/recipes.atp"), RunStatus::kDeclined);
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr(folder_ + "/garden.atp")));
  user_.answersYes = true;
  // After consent the infobase belongs to the second project, which can then replace it without
  // being asked.
  EXPECT_EQ(build("/recipes.atp"), RunStatus::kSuccessful);
  user_.answersYes = false;
  EXPECT_EQ(build("/recipes.atp"), RunStatus::kSuccessful);
}

TEST_F(Runs, ReportsThatNoSourceWasFound) {
  for (const char* name : {"a.tmf", "b.txt"}) std::filesystem::remove(name);
  EXPECT_EQ(Build(kInitialBuild).closingLine, GetMessageText(msg::kNoSourceFound));
}

TEST_F(Runs, DoesNotRunIfAStepIsMissing) {
  CBuild build = *builds_.GetBuild(kInitialBuild);
  build.AddStep({.type = kValidate, .key = "Gone"});
  // The missing step is found before any other step runs, so no infobase is created.
  EXPECT_EQ(Execute(build).closingLine, GetMessageText(msg::kStepIsMissing, {kInitialBuild, "Gone"}));
  EXPECT_FALSE(PathExists("Sales.tav"));
}

TEST_F(Runs, CommandLineProgramReportsResult) {
  // Runs the real program as a separate process and returns its exit code, 0 for success.
  const auto status = [](const char* build) {
    return platform::RunProgram({{platform::GetBuildPath("benchmarks/project_build"), "p/book.atp", build}})
        .code;
  };
  // Paths in this text form of a project are relative to its folder p: the source is a.tmf one
  // level up, the output p/out/book.tav. With a single source, one hit is expected.
  WriteFile("p/book.atp", "/N out/book\n/F BrixaFlatFile\n../a.tmf\n");
  EXPECT_EQ(status("Final Build"), 0);
  EXPECT_EQ(CountHits("p/out/book.tav", "red"), 1u);
  CreateNotes("p/out/book.tav", {"p/out/my notes.sdw"});
  const std::string infobase = Get("p/out/book.tav");
  // Existing notes make the program give up instead of replacing their infobase, which has to stay
  // identical byte for byte.
  EXPECT_EQ(status("Final Build"), 1);
  EXPECT_TRUE(Get("p/out/book.tav") == infobase);
  // With the notes gone, the next exit code of 1 can only come from the missing source.
  std::filesystem::remove("p/out/my notes.sdw");
  WriteFile("p/book.atp", Get("p/book.atp") + "missing.tmf\n");
  EXPECT_EQ(status("Final Build"), 1);
  // A shell is needed here to set the language and redirect the error output. The quotes protect a
  // path with spaces.
  const std::string program =
      "LC_ALL=de_DE.UTF-8 '" + platform::GetBuildPath("benchmarks/project_build") + "' ";
  EXPECT_NE(std::system((program + "p/book.atp Müll 2> errors").c_str()), 0);
  EXPECT_EQ(Get("errors"), "project_build: Der Build ist ungültig. (Müll)\n");
  // The project itself now names a build that doesn't exist. No build is given on the command
  // line, so this name is used and has to appear in the message.
  WriteFile("p/book.atp", "/B New edition\n" + Get("p/book.atp"));
  EXPECT_NE(std::system((program + "p/book.atp 2> errors").c_str()), 0);
  EXPECT_THAT(Get("errors"), HasSubstr("den Build „New edition“, den es"));
}

// Replaces the real tools with scripted ones, which record their calls in steps.txt and behave as
// the step options say. This makes results testable that real tools give only rarely.
class ScriptedRuns : public Runs {
 protected:
  void SetUp() override {
    Runs::SetUp();
    AddScriptedTools();
  }

  // Gives each kind of step a one-letter name and passes the options only to the step at the given
  // place. With place 1, for example, step C gets them and the other four run normally.
  CBuild FiveSteps(size_t place, const std::string& options) {
    CBuild build = *builds_.GetBuild("Initial Build");
    build.name = "Five";
    build.SetFlag(kDeleteIntermediate, true);
    for (size_t i = 0; i < std::size(kBuildSteps); ++i)
      build.AddStep(
          Step(std::string(1, "VCNIF"[i]), kBuildSteps[i], i == place ? "{Options:" + options + "}" : ""));
    return build;
  }
};

TEST_F(ScriptedRuns, FailedOrStoppedStepEndsTheBuild) {
  // Entry i is the expected record when the build ends at step i. Likewise, files holds the
  // contents of Sales.tmf and Sales.tav: the intermediate file remains if N fails and is deleted
  // once N has succeeded.
  const char* const steps[] = {"V", "VrC", "VrCN", "VrCNI", "VrCNIrF"};
  const char* const files[] = {"(none) (none)", "C (none)", "C N", "(none) N", "(none) N"};
  for (size_t place = 0; place < std::size(steps); ++place) {
    for (const std::string options : {"Result=-901", "Say=stop", "Say=stop;Result=-906", "Failure=1"}) {
      SCOPED_TRACE(options + " at " + steps[place]);
      for (const char* name : {"steps.txt", "Sales.tmf", "Sales.tav"}) std::filesystem::remove(name);
      const RunStatus& status = Execute(FiveSteps(place, options));
      // A failure that a step merely reports doesn't end the build. At place 1, "Result=-901"
      // leaves "VrC" in the record, while "Failure=1" leads to the full "VrCNIrF".
      const size_t last = options == "Failure=1" ? std::size(steps) - 1 : place;
      EXPECT_EQ(Get("steps.txt"), steps[last]);
      EXPECT_EQ(Get("Sales.tmf") + " " + Get("Sales.tav"), files[last]);
      EXPECT_THAT(
          status.closingLine,
          EndsWith(options == "Failure=1" ? GetMessageText(msg::kRunHadFailures, {"Five", 1})
                   : options.starts_with("Say=stop") && place < 2 ? "Aborting build 'Five' ---"
                   : options.starts_with("Say=stop") ? "'Five' --- " + GetMessageText(msg::kInfobaseIsNew)
                                                     : "step failed because General error."));
      EXPECT_EQ(status.result == 0, options == "Failure=1");
    }
  }
  // The last round left an infobase behind. Stopping at the first step keeps it, and the message
  // has to say that it is the old one.
  EXPECT_THAT(Execute(FiveSteps(0, "Say=stop")).closingLine, EndsWith(GetMessageText(msg::kInfobaseIsOld)));
}

TEST_F(ScriptedRuns, LimitsOnlyTheListOfMessages) {
  CBuild build = FiveSteps(1, "Warnings=1500");
  EXPECT_EQ(Execute(build).warnings, 1500u);
  // The list shown to the user is capped, while the counter and the log take in all 1500 warnings.
  EXPECT_EQ(lines_.size(), 1003u);
  EXPECT_THAT(lines_.back(), HasSubstr("Too Many Messages"));
  EXPECT_GT(std::ranges::count(Get("Sales.log"), '\n'), 1500);
  Execute(FiveSteps(1, "Warnings=1500;Failure=1"));
  // A failure still gets through after the cap, as one line more than before: 1003 + 1.
  EXPECT_EQ(lines_.size(), 1004u);
  EXPECT_THAT(lines_.back(), HasSubstr("a failure"));
  // A low severity keeps the warnings out of the log but must not change their number.
  build.SetOptionString(kLogSeverity, "1");
  EXPECT_EQ(Execute(build).warnings, 1500u);
  EXPECT_THAT(Get("Sales.log"), testing::Not(HasSubstr("a warning")));
}

TEST_F(ScriptedRuns, EmptiesOnlyRealValidatorDirectories) {
  // The validator's default directory is a real one here, so its old contents are cleared.
  WriteFile("Sales/~VDB/old", "");
  WriteFile("letters/dear", "kept");
  EXPECT_EQ(Execute(Step("V", kValidate)).result, 0);
  EXPECT_FALSE(PathExists("Sales/~VDB/old"));

  // Emptying this link would delete the files in letters. The second path can't be created at all,
  // because b.txt is a file and not a directory.
  std::filesystem::create_directory_symlink("letters", "~VDB");
  for (const std::string& directory : {folder_ + "/~VDB", folder_ + "/b.txt/~VDB"}) {
    project_.buildInfo.validatorDirectory = directory;
    EXPECT_EQ(Execute(Into(Step("V", kValidate), "report.tav")).closingLine,
              "Unable to create the directory '" + directory + "'!");
  }
  EXPECT_EQ(Get("letters/dear"), "kept");
}

TEST_F(ScriptedRuns, ValidationWithReportSucceeds) {
  // The same result code counts as success if a report receives the warnings, and as unsuccessful
  // without one. The code -901 remains an error even with a report.
  const CStep step = Step("V", kValidate, "{Options:Warnings=1;Result=-912}");
  EXPECT_EQ(Execute(Into(step, "report.tav")).outcome, RunStatus::kSuccessful);
  EXPECT_GT(CountHits("report.tav", "warning"), 0u);
  EXPECT_EQ(Execute(step).outcome, RunStatus::kUnsuccessful);
  EXPECT_EQ(Execute(Into(Step("V", kValidate, "{Options:Result=-901}"), "report.tav")).result, -901);
}

}  // namespace
}  // namespace infobase_builder
