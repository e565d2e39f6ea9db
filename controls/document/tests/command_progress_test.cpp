// Tests commands that change many records, and cancels them at every possible step.
#include <sys/resource.h>
#include <unistd.h>

#include <QAccessible>
#include <filesystem>
#include <fstream>

#include "common/test_message_matching.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/tests/editing_test.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/qt_interop.h"
#include "platform/test_process.h"

namespace document {
namespace {

using common::HasMessage;

// Tests set onWork_, which is called with the state of the running command and cancels it by
// returning true. Random choices come from random_, which is seeded again for each seed, so the
// seed in a failure message is enough to repeat a case.
class LongWorkTest : public EditingTest {
 protected:
  // The other user's deletion removes record kRecords - 1, so tests that use OtherUserActions must
  // show exactly this many records. Otherwise the wrong record would be missing from the expected
  // text.
  static constexpr uint32_t kRecords = 10;

  // Creates a new infobase with random records, which several users can edit.
  void ShowRandomRecords(uint32_t seed) {
    constexpr const char* kTexts[] = {
        "{level Chapter}{heading}Title{/heading}{p}{note N}first {char bold=1}{comment c}bold{char} text",
        "{group Some}be{char hidden=1}f{char}ore{p}{table}a{c}b{c}{cell rows=2}c{r}{cell cols=2}d{/table}on",
        "{table cols=900,-5000}x{c}y{/table}{dest Here}{link Jump j}link{/link} {script s}end{pagebreak}",
        "plain text",
        "",
        "{para align=2}{char italic=1}some{p}{parastyle Quote}more"};
    // Seeding comes first, so that the same seed gives the same texts, the same selection and the
    // same later results of Below. OthersCanSaveAtAnyStep relies on this when it shows the same
    // records twice.
    random_.seed(seed);
    StartOver();
    Sample().AddLevel("Chapter", "bold=1");
    Sample().AddParaStyle("Quote", "italic=1");
    Sample().AddGroup("Some");
    Sample().AddDestination("Here");
    Texts records;
    while (records.size() < kRecords) records.push_back(kTexts[Below(std::size(kTexts))]);
    ShowRecords(records);
    Reopen();
    Document_SetSelection(window_, 5, 2, 2, 1);
    ASSERT_DONE(Document_Copy(window_));
    // Don't select the first or the last record, because the simulated other user changes those.
    const uint32_t first = 1 + Below(3);
    Document_SetSelection(window_, first + 3 + Below(2), Below(5), first, Below(5));
  }

  // Returns commands that change all selected records.
  std::vector<std::function<int32_t()>> Commands() {
    static const tagTAVCHARA bold = ParseCharFormat("bold=1 size=300");
    const ZWND w = window_;
    return {[=] { return Document_Delete(w, 1, 1); },
            [=] { return Document_Cut(w); },
            [=] { return Document_InsertA(w, "two\fnew\frecords", 0); },
            [=] { return Document_Paste(w, 0, 1); },
            [=] { return Document_SetCharFormat(w, &bold); },
            [=, this] { return Document_SetParaStyle(w, &Sample().names.at("Quote")); },
            [=] { return Document_SetLevel(w, nullptr); },
            [=, this] { return Document_AddGroups(w, &Sample().names.at("Some"), 1); },
            [=, this] { return Document_RemoveGroups(w, &Sample().names.at("Some"), 1); }};
  }

  // Actions of another user, who adds a record, changes the first one or deletes the last one, and then
  // saves.
  static platform::TestProcess::Steps OtherUserActions() {
    const std::function<void(SampleInfobase&)> actions[] = {
        [](SampleInfobase& theirs) { theirs.InsertRecordAfter(0, "theirs"); },
        [](SampleInfobase& theirs) { theirs.ReplaceRecord(0, "theirs"); },
        [](SampleInfobase& theirs) { theirs.Remove(kRecords - 1); }};
    platform::TestProcess::Steps steps;
    for (const auto& action : actions) {
      steps.push_back([action]() -> int32_t {
        SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
        try {
          action(theirs);
        } catch (const std::runtime_error&) {
          return TAV_IN_USE;
        }
        return Tav_CommitA(theirs.infobase, nullptr, nullptr);
      });
    }
    return steps;
  }

  uint32_t Below(size_t end) { return static_cast<uint32_t>(random_() % end); }

  std::mt19937 random_;
};

TEST_F(LongWorkTest, CancelingAtAnyStepRestoresText) {
  QAccessibleTextInterface* const screenReader =
      QAccessible::queryAccessibleInterface(Wnd_Widget(window_))->textInterface();
  // Runs the work again and again and cancels it one step later each time, until it gets through.
  // Work with five steps that can be canceled is stopped at steps 0 to 4 and succeeds when steps
  // is 5. Its change then stays in place.
  const auto cancelledEverywhere = [&](const std::function<int32_t()>& work) {
    const Texts before = DescribeStoredRecords();
    const std::string selection = DescribeCaret();
    const bool couldUndo = Document_CanUndo(window_);
    // Without unsaved changes at the start, Tav_IsModified shows below whether a canceled command
    // left something behind.
    Save();
    for (int steps = 0;; ++steps) {
      int left = steps;
      screenReader->text(0, 1);
      onWork_ = [&](uint32_t state) {
        screenReader->setCursorPosition(0);
        // From DOCUMENT_WORK_BACK on, the command can't be canceled any more, so such calls are
        // neither counted nor answered with true.
        return state < DOCUMENT_WORK_BACK && left-- == 0;
      };
      const int32_t code = work();
      onWork_ = nullptr;
      if (code == 0) {
        EXPECT_GT(steps, 2);
        return;
      }
      ASSERT_EQ(code, ZRCTRL_CANCELLED) << steps << ZrCtrl_GetErrorA();
      ASSERT_STREQ(ZrCtrl_GetErrorA(), "");
      ASSERT_EQ(DescribeTexts(ReadWindowRecords(window_)), GetStoredTexts()) << steps;
      ASSERT_EQ(DescribeStoredRecords(), before) << steps;
      ASSERT_EQ(DescribeCaret(), selection) << steps;
      ASSERT_EQ(Document_CanUndo(window_), couldUndo) << steps;
      ASSERT_FALSE(Tav_IsModified(Sample().infobase)) << steps;
    }
  };
  // A failed ASSERT only leaves the lambda, so the loops ask HasFailure to stop. With nine
  // commands, seeds 3 and 12 run the same one, but because 9 is odd, the first undoes it with
  // Document_UndoCommand and the second with Document_Undo.
  for (uint32_t seed = 0; seed < 40 * GetRoundCount() && !HasFailure(); ++seed) {
    ShowRandomRecords(seed);
    const size_t kind = seed % Commands().size();
    SCOPED_TRACE("seed " + std::to_string(seed) + ", command " + std::to_string(kind));
    Document_SetUndoLevels(window_, Below(3));
    cancelledEverywhere(Commands()[kind]);
    const auto undo = seed % 2 == 0 ? Document_Undo : Document_UndoCommand;
    while (Document_CanUndo(window_) && !HasFailure()) cancelledEverywhere([&] { return undo(window_); });
  }
}

TEST_F(LongWorkTest, StopsAndRestoresTextIfMemoryGetsLow) {
  ShowRandomRecords(0);
  const Texts before = DescribeStoredRecords();
  rlimit usual{};
  getrlimit(RLIMIT_DATA, &usual);
  uint64_t used = 0;  // in kilobytes
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;)
    if (word == "VmData:") status >> used;
  // VmData is in kilobytes and the limit in bytes: with 100,000 kB in use, the limit is
  // 102,400,000 + 33,554,432 bytes. The hard limit is kept, so that the soft limit can be raised
  // again.
  const rlimit small{(used << 10) + (32 << 20), usual.rlim_max};
  onWork_ = [&](uint32_t state) {
    usleep(110'000);  // the memory is checked every 100 ms
    // Memory is short only while the records are changed. In the other states the usual limit is
    // back, so that restoring the text has enough memory.
    setrlimit(RLIMIT_DATA, state == DOCUMENT_WORK_CHANGING ? &small : &usual);
    return false;
  };
  EXPECT_EQ(Document_Delete(window_, 1, 1), ZRCTRL_FAILED);
  EXPECT_STREQ(ZrCtrl_GetErrorA(), "There is not enough memory.");
  onWork_ = nullptr;
  setrlimit(RLIMIT_DATA, &usual);
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(LongWorkTest, CancelingKeepsOtherChanges) {
  ShowRecords(MakeNumberedRecords(9));
  Reopen();
  Document_SetSelection(window_, 5, 0, 2, 0);
  onWork_ = [&](uint32_t state) {
    // Record 8 lies outside the selection and is changed in the same infobase without saving, so
    // canceling must take back only what the command did instead of dropping everything unsaved.
    // The condition prevents a second change while the text is restored.
    if (state < DOCUMENT_WORK_BACK) Sample().ReplaceRecord(8, "kept");
    return true;
  };
  EXPECT_EQ(Document_Delete(window_, 1, 1), ZRCTRL_CANCELLED);
  onWork_ = nullptr;
  EXPECT_EQ(GetStoredTexts().back(), "kept|");
}

TEST_F(LongWorkTest, HostCanCallUndoFunctionsDuringWork) {
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  for (const bool deletes : {true, false}) {
    StartOver();
    ShowRecords(MakeNumberedRecords(9));
    Reopen();
    const Texts before = DescribeStoredRecords();
    Document_SetSelection(window_, 5, 0, 2, 0);
    ASSERT_DONE(deletes ? Document_Delete(window_, 1, 1) : Document_SetCharFormat(window_, &bold));
    int left = 1;
    onWork_ = [&](uint32_t) {
      // The second call inserts a record above the text being undone, which moves the records
      // after it down by one. Undo must still find them.
      if (left-- == 0) {
        Sample().InsertRecordAfter(0, "new");
        Document_CanUndo(window_);
        // The inner call sets 0 and returns the former number of levels, which the outer call sets
        // again. Having no levels for a moment must not disturb the undo that is running.
        Document_SetUndoLevels(window_, Document_SetUndoLevels(window_, 0));
      }
      return false;
    };
    ASSERT_DONE(Document_UndoCommand(window_));
    onWork_ = nullptr;
    Texts after = DescribeStoredRecords();
    EXPECT_THAT(after[1], HasSubstr("new"));
    after.erase(after.begin() + 1);
    EXPECT_EQ(after, before);
  }
}

TEST_F(LongWorkTest, ScreenReadersGetOldTextDuringWork) {
  ShowRecords(MakeNumberedRecords(1000));
  Reopen();
  QAccessibleTextInterface* const screenReader =
      QAccessible::queryAccessibleInterface(Wnd_Widget(window_))->textInterface();
  const QString before = screenReader->text(0, 20);
  Document_SetSelection(window_, 0, 0, 300, 0);
  int questions = 0;
  onWork_ = [&](uint32_t) {
    ProcessPendingEvents();  // screen readers then request the text from the window again
    EXPECT_EQ(screenReader->text(0, 20), before) << questions;
    screenReader->characterRect(9);
    return ++questions == 0;
  };
  // Qt writes its warnings to stderr by default, so the empty output shows that the questions
  // asked in the middle of the change caused none.
  testing::internal::CaptureStderr();
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  onWork_ = nullptr;
  EXPECT_GT(questions, 0);
}

// More than 100,000 records are locked in several parts, and the command can be canceled between two parts.
TEST_F(LongWorkTest, CanBeCanceledWhileLockingManyRecords) {
  constexpr uint32_t kLast = 100'001;
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  std::optional<SampleInfobase> theirs;
  // Tries to lock one record as another user and closes the infobase at once, so that the attempt
  // itself doesn't keep the record from the command.
  const auto lock = [&](uint32_t index) {
    theirs.emplace("sample.tav", SampleInfobase::Existing{});
    const int32_t code = Tav_LockPageRecords(theirs->page, index, 1);
    theirs.reset();
    return code;
  };
  platform::TestProcess other({[&] { return lock(kLast); }, [&] { return lock(0); }});
  ShowRecords(Texts(kLast + 1, "x"));
  Reopen();
  SelectAll();
  // The reported states, and whether another user could lock the first record at that time.
  std::vector<std::pair<uint32_t, bool>> heard;
  bool isLastFree = false;
  onWork_ = [&](uint32_t state) {
    if (state != DOCUMENT_WORK_DONE) heard.emplace_back(state, other.RunStep(1) == TAV_OK);
    // The comma makes the result true, so each call asks to cancel. Once the last record could be
    // locked, isLastFree stays true and step 0 isn't run again.
    return isLastFree = isLastFree || other.RunStep(0) == TAV_OK, true;
  };
  EXPECT_EQ(Document_SetCharFormat(window_, &bold), ZRCTRL_CANCELLED);
  EXPECT_TRUE(isLastFree);
  EXPECT_THAT(heard,
              ElementsAre(std::pair(DOCUMENT_WORK_CHANGING, false), std::pair(DOCUMENT_WORK_BACK, false)));
  EXPECT_FALSE(Tav_IsModified(Sample().infobase));
  onWork_ = nullptr;

  // Another user's record gets between records 100,000 and 100,001 before a lock is taken. The
  // selected range then holds more records than at the start, and the command must refuse to work
  // without changing any of them.
  simulated.beforeLock = [&] {
    theirs.emplace("sample.tav", SampleInfobase::Existing{})
        .InsertRecordAfter(kLast - 1, "between two parts");
    RequireSuccess(Tav_CommitA(theirs->infobase, nullptr, nullptr));
    theirs.reset();
  };
  EXPECT_EQ(Document_SetCharFormat(window_, &bold), ZRCTRL_REFUSED);
  EXPECT_FALSE(Tav_IsModified(Sample().infobase));
}

TEST_F(LongWorkTest, OthersCanSaveAtAnyStep) {
  platform::TestProcess otherUser(OtherUserActions());
  const auto described = [this] {
    Texts texts;
    for (const Record& record : FlushAndReadRecords()) texts.push_back(DescribeRecord(record));
    return texts;
  };
  const ZWND second = OpenDocument();
  const auto show = [&](uint32_t seed) {
    Document_SetBinderPage(second, nullptr);
    ShowRandomRecords(seed);
    ASSERT_DONE(Document_SetBinderPage(second, Sample().otherPage));
  };
  int done = 0;
  for (uint32_t seed = 0; seed < 60 * GetRoundCount() && !HasFailure(); ++seed) {
    const size_t kind = seed % Commands().size();
    show(seed);
    // A first run without the other user finds out which text to expect. Showing the same seed
    // again then brings back the same records and selection for the real run.
    Texts before = described();
    const uint32_t action = Below(3);
    ASSERT_DONE(Commands()[kind]());
    Texts after = described();

    show(seed);
    // Seeds 0 to 8 run the nine commands, seeds 9 to 17 undo them, seeds 18 to 26 run them again,
    // and so on.
    const bool undoes = seed / Commands().size() % 2 == 1;
    if (undoes) {
      ASSERT_DONE(Commands()[kind]());
      if (!Document_CanUndo(window_)) continue;
      std::swap(before, after);
    }
    // Canceling can't come before the attempt to save: if both numbers are 3, the fourth call
    // saves first and then cancels. As show has seeded again, untilSave is made from the same
    // random number as action, but 3 and 8 have no common factor, so each action can still meet
    // each of the eight steps.
    int untilSave = static_cast<int>(Below(8)), untilCancel = untilSave + static_cast<int>(Below(20));
    // After the other user has saved, untilSave is negative. If the record was locked, INT_MAX
    // keeps the step from being tried again, and the checks below then expect no change by the
    // other user.
    onWork_ = [&](uint32_t state) {
      // If the text is pasted after the first record, that record is locked, and the other user can't change
      // it.
      if (untilSave-- == 0 && otherUser.RunStep(static_cast<int>(action)) == TAV_IN_USE) untilSave = INT_MAX;
      GetPaintedLines(second);
      GetPaintedLines(window_);
      return state < DOCUMENT_WORK_BACK && untilCancel-- == 0;
    };
    const int32_t code = undoes ? Document_UndoCommand(window_) : Commands()[kind]();
    onWork_ = nullptr;
    // After a canceled undo, the infobase still holds the unsaved change that was to be undone, so
    // this is checked for commands only.
    if (!undoes && code == ZRCTRL_CANCELLED) {
      EXPECT_FALSE(Tav_IsModified(Sample().infobase)) << seed << " action " << action;
    }
    Document_Refresh(window_);
    done += code == ZRCTRL_OK;
    Texts expected = code == ZRCTRL_OK ? after : before;
    const std::string theirs = DescribeRecord(ParseRecord("theirs"));
    if (untilSave >= 0) {
    } else if (action == 0) {
      expected.insert(expected.begin() + 1, theirs);
    } else if (action == 1) {
      expected[0] = theirs;
    } else {
      expected.pop_back();
    }
    const std::string trace = "seed " + std::to_string(seed) + ", command " + std::to_string(kind) +
                              ", action " + std::to_string(action) + ", code " + std::to_string(code);
    EXPECT_EQ(described(), expected) << trace << ZrCtrl_GetErrorA();
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), GetStoredTexts()) << trace;
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(second)), GetStoredTexts()) << trace;
    Document_SetBinderPage(second, nullptr);
    Save();
    Reopen();
    EXPECT_EQ(described(), expected) << trace;
  }
  EXPECT_GT(done, 10);
}

TEST_F(LongWorkTest, HitsStayMarkedIfDeletionIsCanceled) {
  ShowRecords(Texts(5, "a cat"));
  Sample().RunQuery("cat");
  SelectAll();
  const Texts before = GetPaintedLines(window_);
  int left = 9;  // at this step, all records have been read and most of them are deleted
  onWork_ = [&](uint32_t state) { return state < DOCUMENT_WORK_BACK && left-- == 0; };
  ASSERT_EQ(Document_Delete(window_, 1, 1), ZRCTRL_CANCELLED);
  EXPECT_EQ(GetPaintedLines(window_), before);
}

TEST_F(LongWorkTest, UndoWithDamagedTemporaryFileChangesNothing) {
  // This makes 2,400,000 characters of deleted text, enough for a temporary file to be in use,
  // which the check of files below confirms.
  ShowRecords(Texts(60, std::string(40000, 'x')));
  SelectAll();
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  const Texts before = DescribeStoredRecords();
  int files = 0;
  // Each entry is named after the number of a descriptor and links to its open file, so the file
  // can be cut to length 0 through that number, even if it no longer has a name in its directory.
  for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const std::string file = std::filesystem::read_symlink(open, gone);
    if (file.find("/TavUnd") != std::string::npos)
      files += ftruncate(std::stoi(open.path().filename()), 0) == 0;
  }
  ASSERT_GT(files, 0);
  EXPECT_EQ(Document_Undo(window_), ZRCTRL_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kCannotReadKeptText, "zrcenu4"));
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(LongWorkTest, StoppedReplaceAllReplacesNothing) {
  ShowRecords({"one", "two one", "three", "one and one", "five"});
  Reopen();
  const Texts before = DescribeStoredRecords();
  // Stops the search one call later in each round, until it reaches the end and returns
  // ZRCTRL_NO_DATA. Until then, no round may leave a replacement behind.
  for (int steps = 0;; ++steps) {
    int left = steps;
    const tagDOCUMENTFINDA request{
        .find = "one",
        .replacement = "another",
        .mode = DOCUMENT_REPLACE_ALL,
        .stop = [](void* left) -> int32_t { return (*static_cast<int*>(left))-- == 0; },
        .user = &left};
    SetCaret(0, 0);
    if (Document_FindReplaceA(window_, &request, nullptr) == ZRCTRL_NO_DATA) break;
    ASSERT_EQ(DescribeStoredRecords(), before) << steps;
    ASSERT_EQ(Document_GetReplacements(window_), 0u);
    ASSERT_FALSE(Tav_IsModified(Sample().infobase)) << steps;
  }
  EXPECT_EQ(Document_GetReplacements(window_), 4u);
  EXPECT_THAT(GetStoredTexts(),
              ElementsAre("another|", "two another|", "three|", "another and another|", "five|"));
}

TEST_F(LongWorkTest, ReplaceAllCanBeStoppedWhileOthersSave) {
  platform::TestProcess otherUser(OtherUserActions());
  for (uint32_t seed = 0; seed < 20 * GetRoundCount() && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    random_.seed(seed);
    StartOver();
    // The first and the last record contain no hit, so the other user's change of them must
    // succeed at any step, and RunStep has to return TAV_OK.
    Texts records{"first"};
    while (records.size() + 1 < kRecords) records.push_back(Below(4) ? "one and {char bold=1}one" : "two");
    records.push_back("last");
    ShowRecords(records);
    Reopen();
    if (seed % 2) Sample().RunQuery("one");
    Texts expected = GetStoredTexts();
    const uint32_t action = Below(3);
    int untilSave = static_cast<int>(Below(8)), untilStop = static_cast<int>(1 + Below(7));
    uint32_t progress = 0;
    std::function<bool()> next = [&] {
      const uint32_t before = std::exchange(progress, Document_GetSearchProgress(window_));
      // Progress grows until the stop and falls while the replacements are taken back. If
      // untilStop starts at 1, the first two calls must see it grow, the second one returns true,
      // and from the third call on it must fall.
      EXPECT_TRUE(untilStop < 0 ? progress < before : progress > before) << before << ' ' << progress;
      if (untilSave-- == 0) {
        EXPECT_EQ(otherUser.RunStep(static_cast<int>(action)), TAV_OK);
      }
      return untilStop-- == 0;
    };
    const tagDOCUMENTFINDA request{
        .find = "one",
        .replacement = "another",
        .mode = DOCUMENT_REPLACE_ALL,
        .stop = [](void* next) -> int32_t { return (*static_cast<std::function<bool()>*>(next))(); },
        .user = &next};
    SetCaret(0, 0);
    ASSERT_DONE(Document_FindReplaceA(window_, &request, nullptr));
    Document_Refresh(window_);
    // The expected texts are those from before the search, as the stop takes back the
    // replacements. The other user's change is added only if its step was reached, which makes
    // untilSave negative.
    if (untilSave < 0 && action == 0) expected.insert(expected.begin() + 1, "theirs|");
    if (untilSave < 0 && action == 1) expected[0] = "theirs|";
    if (untilSave < 0 && action == 2) expected.pop_back();
    EXPECT_EQ(GetStoredTexts(), expected);
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), expected);
    Save();
    Reopen();
    EXPECT_EQ(GetStoredTexts(), expected);
  }
}

}  // namespace
}  // namespace document
