/*
 * Runs the steps "Create", "Confirm", "Optimize" and "Extract" on real files and checks their
 * results, the logged problems and the files left in the folder. Tests typically build a.tav with
 * Create(), run a step on it and then open the infobase through the manager's functions to see
 * what was stored. The callback shouldStop_ gets the progress while a step runs, so tests use it
 * to cancel the step or to interfere with its files at that moment. It stays set until a test
 * replaces it.
 */
#include <algorithm>
#include <utility>

#include "common/test_message_matching.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "framework_fixture.h"
#include "language/enu/strings.h"
#include "platform/test_process.h"

namespace framework {
namespace {

using common::HasMessage;

// With this option, the step "Optimize" replaces the infobase with its compact copy even if the copy is
// larger.
constexpr char kAlwaysReplace[] = "{Options:Compression=1}";

class StepsTest : public FrameworkTest {
 protected:
  // Builds the infobase `name` and returns the step's result unchecked. The first and third
  // records have the level 'Part' and the second has none, which matters wherever the output is
  // split by level.
  int32_t Create(const char* options = nullptr, const char* name = "a.tav") {
    WriteTestFile("in",
                  "ADD_LEVEL('Part') RECORD_NEW('Part') 'one' RECORD_NEW 'two' RECORD_NEW('Part') 'three'");
    return RunStep("Create", options, {{"in"}}, {{name}});
  }
  // Returns the options with which the infobase was created, or an empty structure if it can't be opened.
  tagTAVCREATEOPTIONSA ReadOptions(const char* name, const char* passPhrase = "") {
    auto open = flt::NewRecord<tagTAVOPENOPTIONSA>();
    auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
    flt::FltStrNCopy(open.passPhrase, passPhrase, sizeof open.passPhrase);
    tagTAV* infobase;
    // The structure returned here has size 0, which lets a test tell a rejected password from
    // stored options.
    if (Tav_OpenInfobaseA(manager_, name, &open, &infobase) != 0) return {};
    Tav_GetOptionsA(infobase, &options, nullptr);
    // An infobase left open here would make a later step that replaces the file fail with
    // TFERR_FILE.
    Tav_CloseInfobase(infobase);
    return options;
  }
};

TEST_F(StepsTest, CreatesConfirmsOptimizesAndExtracts) {
  build_.passPhrase = "secret";
  // The ChainFlt block attaches Mark::A, which appends the last letter of its name to each text,
  // so 'one' is stored as 'oneA'.
  ASSERT_EQ(Create("{Options:Compress=3;Security=2;FastPhrase=1}{ChainFlt\\Mark::A:}"), 0)
      << TavFlt_GetErrorA();
  EXPECT_TRUE(std::ranges::is_sorted(progress_));
  EXPECT_THAT(ListFiles(), ElementsAre("a.tav", "in"));
  const auto options = ReadOptions("a.tav", "secret");
  // Compress=3 is stored as compression 2, Security=2 as encryption 2, and FastPhrase=1 as the
  // flag for phrases.
  EXPECT_EQ(std::tuple(options.compression, options.encryption, options.flags),
            std::tuple(2u, 2u, TAVCREATE_PHRASES));
  EXPECT_EQ(RunStep("Confirm", nullptr, {{"a.tav"}}), 0);
  EXPECT_EQ(RunStep("Optimize", "{Options:Compression=0}", {{"a.tav"}}, {{"b.tav"}}), 0);
  EXPECT_EQ(ReadOptions("b.tav", "secret").compression, 0u);

  // The record 'twoA' has no level, so it stays in the file that 'oneA' began, and 'threeA' starts
  // out2.cod.
  EXPECT_EQ(RunStep("Extract", "{ChainFlt\\FileSplitter:Level=Part}", {{"b.tav", ""}}, {{"out.cod"}}), 0);
  EXPECT_THAT(Get("out1.cod"),
              testing::AllOf(HasSubstr("ADD_LEVEL('Part')"), HasSubstr("RECORD_NEW('Part', #"),
                             HasSubstr("'oneA'"), HasSubstr("'twoA'")));
  EXPECT_THAT(Get("out2.cod"), HasSubstr("'threeA'"));
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(StepsTest, CreateIncludesNotesAndPopupsInQueriesByDefault) {
  constexpr uint32_t kOnlyInField = TAVFIELD_WORDS, kEverywhere = TAVFIELD_WORDS | TAVFIELD_OUTSIDE;
  // The first options mention neither notes nor popups and so show the defaults. In the second,
  // IndexNotes=0 takes TAVFIELD_OUTSIDE away from the field "Note" but leaves TAVFIELD_WORDS.
  for (const auto& [options, note, popup] :
       {std::tuple("{Options:Compress=1}", kEverywhere, kEverywhere),
        {"{Options:IndexNotes=0;IndexPopups=1}", kOnlyInField, kEverywhere}}) {
    ASSERT_EQ(Create(options), 0) << TavFlt_GetErrorA();
    auto open = flt::NewRecord<tagTAVOPENOPTIONSA>();
    tagTAV* infobase;
    ASSERT_EQ(Tav_OpenInfobaseA(manager_, "a.tav", &open, &infobase), 0);
    for (const auto& [name, expected] : {std::pair("Note", note), {"Popup", popup}}) {
      tagTAVID field;
      uint32_t index = 0;
      EXPECT_EQ(Tav_GetFieldIDA(infobase, name, &field), 0);
      EXPECT_EQ(Tav_GetFieldIndexOptions(infobase, &field, &index), 0);
      EXPECT_EQ(index, expected) << options << ' ' << name;
    }
    Tav_CloseInfobase(infobase);
  }
}

TEST_F(StepsTest, CreateRequiresPasswordsButNoMaster) {
  // Security=1 without a password must fail and leave no output file, whereas Master=1 without a
  // master is logged as a problem but the step still succeeds.
  EXPECT_EQ(Create("{Options:Security=1}"), TFERR_NO_OPTION);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("1803")));
  EXPECT_THAT(ListFiles(), ElementsAre("in"));
  EXPECT_EQ(Create("{Options:Master=1;Compress=0}", "master.tav"), 0);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("No master infobase specified")));
  build_.master = "master.tav";
  EXPECT_EQ(Create("{Options:Master=1;Compress=1}"), 0);
  // The master was built with Compress=0, and its compression wins over the Compress=1 of this
  // step.
  EXPECT_EQ(ReadOptions("a.tav").compression, 0u);

  build_.passPhrase = "secret";
  ASSERT_EQ(Create("{Options:Security=1}", "locked.tav"), 0);
  build_.master = "locked.tav";
  // build_.passPhrase is set, but it belongs to the new infobase and doesn't count as the password
  // of the master.
  EXPECT_EQ(Create("{Options:Master=1}"), TFERR_NO_OPTION);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("Must enter password for master")));

  const std::string published = Get("a.tav");
  // This differs from the right password just in the case of one letter and must be rejected.
  // Neither this failure nor a missing master may change the a.tav that was created earlier.
  build_.masterPassPhrase = "Secret";
  EXPECT_EQ(Create("{Options:Master=1}"), TFERR_GENERAL);
  build_.master = "missing.tav";
  EXPECT_EQ(Create("{Options:Master=1}"), TFERR_GENERAL);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("Cannot open master: Invalid Password"),
                                          HasSubstr("Cannot open master: 'missing.tav'")));
  EXPECT_EQ(Get("a.tav"), published);
}

TEST_F(StepsTest, CreateWarnsIfFewRecordsMatchMaster) {
  ASSERT_EQ(Create(nullptr, "first.tav"), 0);
  build_.master = "first.tav";
  EXPECT_EQ(Create("{Options:Master=1}"), 0);
  EXPECT_THAT(TakeProblems(), IsEmpty());
  WriteTestFile("other", "RECORD_NEW 'two' RECORD_NEW 'four' RECORD_NEW 'five'");
  // Of the three records in "other", just 'two' also occurs in the master, which contains 'one',
  // 'two' and 'three'. That causes a warning, but the step still returns 0.
  EXPECT_EQ(RunStep("Create", "{Options:Master=1}", {{"other"}}, {{"a.tav"}}), 0);
  EXPECT_THAT(TakeProblems(), testing::Contains(HasMessage(msg::kFewRecordsContinue)));
}

TEST_F(StepsTest, ConfirmsShadowTogetherWithMaster) {
  ASSERT_EQ(Create(), 0);
  auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
  options.flags = TAVCREATE_SHADOW;
  tagTAV* shadow;
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "a.tav", nullptr, &options.master), 0);
  ASSERT_EQ(Tav_CreateInfobaseA(manager_, "mine.sdw", &options, &shadow), 0) << Tav_GetErrorA();
  ASSERT_EQ(Tav_CommitA(shadow, nullptr, nullptr), 0) << Tav_GetErrorA();
  Tav_CloseInfobase(shadow);
  Tav_CloseInfobase(options.master);
  // The step gets just the name of the shadow, after both handles are closed, so it has to open
  // the master by itself.
  EXPECT_EQ(RunStep("Confirm", nullptr, {{"mine.sdw"}}), 0);
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(StepsTest, LogsManagerErrorOnce) {
  for (const char* options : {"", "{Options:FltOpt_LogMesType=1}"}) {
    EXPECT_EQ(RunStep("Optimize", options, {{"no/a.tav"}}, {{"b.tav"}}), TFERR_GENERAL);
    // A single matcher also fails if the same error is logged a second time.
    EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("'no/a.tav' could not be opened.")));
  }
}

TEST_F(StepsTest, KeepsOldEditionWhenCanceledAtAnyTime) {
  // Cancels Create as soon as the overall progress reaches `percent`; 0 cancels at the first
  // report. The callback holds a copy of `percent` because it stays in shouldStop_ after this
  // lambda has returned.
  const auto stopAt = [&](uint32_t percent, const char* options) {
    SCOPED_TRACE(options + std::to_string(percent));
    shouldStop_ = [percent](uint32_t overall) { return overall >= percent; };
    EXPECT_EQ(Create(options), TFERR_CANCELLED);
    EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("User canceled")));
  };
  // No a.tav exists yet in these rounds, so a file other than "in" would be a remnant of the
  // canceled step.
  for (const uint32_t percent : {0, 50, 51, 75}) {
    stopAt(percent, "{Options:Compress=3}");
    EXPECT_THAT(ListFiles(), ElementsAre("in")) << percent;
  }
  // Without this, the last callback would also cancel the Create that makes the old edition.
  shouldStop_ = nullptr;
  ASSERT_EQ(Create(), 0);
  const std::string old = Get("a.tav");
  for (const char* options : {"{Options:Compress=3}", "{Options:Compress=1}"}) {
    stopAt(50, options);
    EXPECT_EQ(Get("a.tav"), old);
    EXPECT_THAT(ListFiles(), ElementsAre("a.tav", "in"));
  }
  shouldStop_ = nullptr;
  // The same options must succeed after the cancellations, so nothing that those left behind may
  // get in the way.
  for (const char* options : {"{Options:Compress=3}", "{Options:Compress=1}"}) EXPECT_EQ(Create(options), 0);
  EXPECT_THAT(ListFiles(), ElementsAre("a.tav", "in"));
  EXPECT_NE(Get("a.tav"), old);
}

TEST_F(StepsTest, CreatesFileOnlyWhenInfobaseIsComplete) {
  // This runs at each progress report, so a.tav may get its name only after the last one.
  shouldStop_ = [](uint32_t) {
    EXPECT_FALSE(std::filesystem::exists("a.tav"));
    return false;
  };
  for (const char* options : {"{Options:Compress=3}", "{Options:Compress=1}"}) {
    EXPECT_EQ(Create(options), 0);
    // Removing the file also prepares the next round, whose callback again expects that there is
    // no a.tav.
    EXPECT_TRUE(std::filesystem::remove("a.tav"));
  }
}

TEST_F(StepsTest, VariantOfConfirmFindsDamage) {
  ASSERT_EQ(Create(), 0);
  const tagFLTREGISTERTOOL variant{FLTTYPE_STEP, "Confirm::Mine"};
  TavFlt_RegisterToolsA(tool_, nullptr, nullptr, FLT_VERSION, 1, &variant);
  // Create may have reported progress too, so the list is emptied to see that the variant reports
  // its own.
  progress_.clear();
  EXPECT_EQ(RunStep("Confirm::Mine", nullptr, {{"a.tav"}}), 0);
  EXPECT_FALSE(progress_.empty());
  std::string bytes = Get("a.tav");
  // Flips one bit of the 100th byte from the end, which requires a file of at least 100 bytes.
  // Even with Fast=1, the step has to notice this.
  bytes[bytes.size() - 100] ^= 1;
  WriteTestFile("a.tav", bytes);
  EXPECT_EQ(RunStep("Confirm::Mine", "{Options:Fast=1}", {{"a.tav"}}), TFERR_GENERAL);
  EXPECT_EQ(TakeProblems().size(), 1u);
  WriteTestFile("earlier", "kept");
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}, {{"earlier"}}), TFERR_GENERAL);
  // Optimize fails because of its damaged input and must leave the existing output file alone.
  // Comparing 100 characters keeps the message short if an infobase has replaced the text.
  EXPECT_EQ(Get("earlier").substr(0, 100), "kept");
}

TEST_F(StepsTest, DoesNotReplaceOpenInfobase) {
  ASSERT_EQ(Create(), 0);
  tagTAV* infobase;
  // The infobase is open before the steps begin, so both are refused with kInfobaseIsOpen. The
  // next test opens it while a step is running, which has a different outcome.
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "a.tav", nullptr, &infobase), 0);
  EXPECT_EQ(Create(), TFERR_FILE);
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}), TFERR_FILE);
  Tav_CloseInfobase(infobase);
  const auto says = HasSubstr(GetMessageText(msg::kInfobaseIsOpen, {"a.tav"}));
  EXPECT_THAT(TakeProblems(), ElementsAre(says, says));
}

TEST_F(StepsTest, KeepsNewEditionIfOldOneIsOpenedDuringStep) {
  ASSERT_EQ(Create(), 0);
  tagTAVSESSION* other;
  ASSERT_EQ(Tav_CreateSession(&other), 0);
  tagTAV* infobase = nullptr;
  shouldStop_ = [&](uint32_t) {
    // Opens a.tav at the first report of a run and keeps it open until the step has ended, so that
    // the finished file can't take its place.
    if (!infobase) Tav_OpenInfobaseA(other, "a.tav", nullptr, &infobase);
    return false;
  };
  for (const char* options : {"{Options:Compress=3}", "{Options:Compress=1}"}) {
    EXPECT_EQ(Create(options), TFERR_FILE);
    // Resetting the handle to null makes the callback open the file again in the next run.
    Tav_CloseInfobase(std::exchange(infobase, nullptr));
  }
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a (new).tav"}}, {{"a.tav"}}), TFERR_FILE);
  Tav_CloseInfobase(infobase);
  const auto tells = [&](const char* name) {
    return HasSubstr(GetMessageText(msg::kOpenedMeanwhile, {"a.tav", folder_ + '/' + name}));
  };
  // Each run keeps its result under the next free name, first "a (new).tav", then "a (new 2).tav",
  // and its message has to contain that name.
  EXPECT_THAT(TakeProblems(),
              ElementsAre(tells("a (new).tav"), tells("a (new 2).tav"), tells("a (new 3).tav")));
  Tav_DestroySession(other);
  EXPECT_THAT(ListFiles(), ElementsAre("a (new 2).tav", "a (new 3).tav", "a (new).tav", "a.tav", "in"));
  // The first run had Compress=3, which is stored as 2, so the later runs haven't overwritten its
  // file.
  EXPECT_EQ(ReadOptions("a (new).tav").compression, 2u);
}

TEST_F(StepsTest, ShowsCurrentTaskAsText) {
  ASSERT_EQ(Create(), 0);
  statusTexts_.clear();
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}), 0);
  EXPECT_EQ(RunStep("Confirm", nullptr, {{"a.tav"}}), 0);
  EXPECT_THAT(statusTexts_, ElementsAre("Checking Infobase", "Optimizing Infobase"));
}

TEST_F(StepsTest, ProtectsWithNewPasswordAndRemembersIt) {
  ASSERT_EQ(Create(), 0);
  // With ChangeSecurity=1, the password in the options isn't adopted: build_ keeps its empty one,
  // and the next run works without a password.
  EXPECT_EQ(RunStep("Optimize", "{Options:ChangeSecurity=1;Changepass=1;Passphrase=unused}", {{"a.tav"}}), 0)
      << TavFlt_GetErrorA();
  EXPECT_EQ(build_.passPhrase, "");
  EXPECT_EQ(RunStep("Optimize", "{Options:Changepass=1;Passphrase=first}", {{"a.tav"}}), 0);
  EXPECT_EQ(ReadOptions("a.tav", "first").encryption, 1u);
  // The options contain just the new password. The old one, "first", comes from build_, where the
  // previous run stored it. The output "./a.tav" is the input file under another spelling.
  EXPECT_EQ(RunStep("Optimize", "{Options:Changepass=1;Passphrase=second}", {{"a.tav"}}, {{"./a.tav"}}), 0);
  EXPECT_EQ(std::tuple(build_.passPhrase, build_.changes), std::tuple("second", FLTBUILD_PASSPHRASE));
  EXPECT_EQ(ReadOptions("a.tav", "second").encryption, 1u);
  // Size 0 is the empty result of ReadOptions: the old password no longer opens the file.
  EXPECT_EQ(ReadOptions("a.tav", "first").size, 0u);
}

TEST_F(StepsTest, OptimizeInPlaceReplacesFileOnlyIfSmaller) {
  ASSERT_EQ(Create(), 0);
  const std::string before = Get("a.tav");
  log_.clear();
  // The compact copy of a new infobase isn't smaller, so the file must stay the same byte for
  // byte, the log must give the reason and the copy must be gone.
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}), 0);
  EXPECT_EQ(Get("a.tav"), before);
  EXPECT_THAT(log_, Contains(testing::Pair(FLTLOG_NOTICE, HasSubstr(GetMessageText(msg::kNotSmaller)))));
  EXPECT_THAT(ListFiles(), ElementsAre("a.tav", "in"));

  log_.clear();
  EXPECT_EQ(RunStep("Optimize", kAlwaysReplace, {{"a.tav"}}), 0);
  EXPECT_NE(Get("a.tav"), before);
  // With a separate output file, the size of the copy doesn't matter, so kNotSmaller may not
  // appear in the log.
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}, {{"b.tav"}}), 0);
  EXPECT_THAT(log_, testing::Not(
                        Contains(testing::Pair(FLTLOG_NOTICE, HasSubstr(GetMessageText(msg::kNotSmaller))))));

  // A picture from a deleted document must not remain, even if the copy isn't smaller without it.
  tagTAV* infobase;
  tagTAVID id;
  tagTAVOBJECT* picture;
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "b.tav", nullptr, &infobase), 0);
  const char* const name = "_0cc175b9-c0f1-b6a8-31c3-99e269772661";
  ASSERT_EQ(Tav_CreateObjectA(infobase, "Brixa Objects", name, TAVOBJECT_WRITE, nullptr, &id, &picture), 0);
  ASSERT_EQ(Tav_CloseObject(picture), 0);
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"b.tav"}}), 0);
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "b.tav", nullptr, &infobase), 0);
  // The object is gone although this run didn't have the option kAlwaysReplace.
  EXPECT_EQ(Tav_GetObjectIDA(infobase, "Brixa Objects", name, &id), TAV_NOT_FOUND);
  Tav_CloseInfobase(infobase);

  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "a.tav", nullptr, &infobase), 0);
  for (int group = 0; group < 3000; ++group)
    ASSERT_EQ(Tav_AddGroupA(infobase, ("Group " + std::to_string(group)).c_str(), nullptr, &id), 0);
  // Committing before the groups are removed writes all 3000 to the file. After their removal, the
  // compact copy must be smaller than `grown`, so the file is replaced without a special option.
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  for (int group = 0; group < 3000; ++group)
    ASSERT_EQ(Tav_RemoveGroupA(infobase, ("Group " + std::to_string(group)).c_str()), 0);
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  const size_t grown = Get("a.tav").size();
  EXPECT_EQ(RunStep("Optimize", nullptr, {{"a.tav"}}), 0);
  EXPECT_LT(Get("a.tav").size(), grown);
}

TEST_F(StepsTest, KeepsChangesSavedDuringOptimization) {
  tagTAVSESSION* other;
  ASSERT_EQ(Tav_CreateSession(&other), 0);
  ASSERT_EQ(Create(), 0);
  std::vector<std::string> saved;
  tagTAV* infobase;
  tagTAVID id;
  shouldStop_ = [&](uint32_t) {
    // At each report, the other session saves one group. Its name is noted only after the commit
    // has succeeded, since just those changes have to survive. If the file can't be opened, this
    // report is passed over.
    if (Tav_OpenInfobaseA(other, "a.tav", nullptr, &infobase) != 0) return false;
    const std::string name = "Group " + std::to_string(saved.size());
    if (Tav_AddGroupA(infobase, name.c_str(), nullptr, &id) == 0 &&
        Tav_CommitA(infobase, nullptr, nullptr) == 0)
      saved.push_back(name);
    Tav_CloseInfobase(infobase);
    return false;
  };
  // The result isn't checked, because the step may either replace the file or give up, as long as
  // no saved group is missing afterwards.
  RunStep("Optimize", kAlwaysReplace, {{"a.tav"}});
  ASSERT_EQ(Tav_OpenInfobaseA(other, "a.tav", nullptr, &infobase), 0);
  for (const std::string& name : saved) EXPECT_EQ(Tav_GetGroupIDA(infobase, name.c_str(), &id), 0) << name;
  EXPECT_EQ(Tav_AddGroupA(infobase, "Later", nullptr, &id), 0);
  EXPECT_THAT(ListFiles(), testing::Not(Contains(HasSubstr("~new"))));
}

// For one second, the infobase is repeatedly optimized while another process saves changes. None of the
// changes may be lost, even if they are saved just before the compact copy replaces the infobase.
TEST_F(StepsTest, KeepsChangesSavedBetweenOptimizations) {
  using std::chrono::steady_clock;
  const auto nameOf = [](int group) { return "Group " + std::to_string(group); };
  // Set before the other process starts, so that both loops end at the same moment.
  const auto end = steady_clock::now() + std::chrono::seconds(1);
  tagTAV* infobase;
  tagTAVID id;
  ASSERT_EQ(Create(), 0);
  platform::TestProcess other({[&] {
    int saved = 0;
    tagTAVSESSION* session;
    Tav_CreateSession(&session);
    while (steady_clock::now() < end) {
      // Opening may fail while the file is being replaced; the loop then tries again.
      if (Tav_OpenInfobaseA(session, "a.tav", nullptr, &infobase) != 0) continue;
      // `saved` grows only if both the group and the commit succeed, and it also numbers the next
      // group. After 3 successes, the names are "Group 0" to "Group 2" without gaps, so the loop
      // below can find them by counting.
      saved += Tav_AddGroupA(infobase, nameOf(saved).c_str(), nullptr, &id) == 0 &&
               Tav_CommitA(infobase, nullptr, nullptr) == 0;
      Tav_CloseInfobase(infobase);
    }
    return saved;
  }});
  other.StartStep(0);
  while (steady_clock::now() < end) RunStep("Optimize", kAlwaysReplace, {{"a.tav"}});
  const int saved = other.WaitForResult();
  ASSERT_EQ(Tav_OpenInfobaseA(manager_, "a.tav", nullptr, &infobase), 0);
  // Counting the missing groups gives one total instead of a failure for each group.
  int lost = 0;
  for (int group = 0; group < saved; ++group)
    lost += Tav_GetGroupIDA(infobase, nameOf(group).c_str(), &id) != 0;
  EXPECT_EQ(lost, 0) << "of " << saved;
}

TEST_F(StepsTest, OptimizeInPlaceRejectsOpenInfobase) {
  ASSERT_EQ(Create(), 0);
  const std::string before = Get("a.tav");
  tagTAVSESSION* other;
  ASSERT_EQ(Tav_CreateSession(&other), 0);
  tagTAV* infobase = nullptr;
  shouldStop_ = [&](uint32_t) {
    // If a.tav can't be opened, this returns true and cancels the step, so the test fails with
    // TFERR_CANCELLED instead of passing by accident. The handle stays open, so the second run
    // finds the file open from the start.
    return !infobase && Tav_OpenInfobaseA(other, "a.tav", nullptr, &infobase) != 0;
  };
  EXPECT_EQ(RunStep("Optimize", kAlwaysReplace, {{"a.tav"}}), TFERR_FILE) << "opened meanwhile";
  EXPECT_EQ(RunStep("Optimize", kAlwaysReplace, {{"a.tav"}}), TFERR_FILE) << "open before";
  // Ends the session that has a.tav open, so that the third run gets far enough to be canceled.
  Tav_DestroySession(other);
  shouldStop_ = [](uint32_t) { return true; };
  EXPECT_EQ(RunStep("Optimize", kAlwaysReplace, {{"a.tav"}}), TFERR_CANCELLED);
  EXPECT_EQ(TakeProblems().size(), 3u);
  EXPECT_EQ(Get("a.tav"), before);
  EXPECT_THAT(ListFiles(), ElementsAre("a.tav", "in"));
}

}  // namespace
}  // namespace framework
