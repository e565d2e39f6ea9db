// Tests that one Undo reverts a whole command, however many steps it consists of.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

// Runs commands in a document window, undoes them and compares the stored text, and in some tests
// the caret, with what was there before. Some tests use one window alone; others let a second
// `SampleInfobase` on the same file, or a second window, change text between a command and its
// undo. Such a commit reaches the window through `Tav_RefreshInfobase`, around its own save, or
// only when Undo locks the records. A step has to survive changes elsewhere, but is dropped or
// refused when its own records have changed, so that nobody's text is overwritten.
class UndoTest : public EditingTest {
 protected:
  // With a single level, a command that took up two would already have lost its first part, and
  // nothing may be left after one undo. Tests that need several commands raise the number to 10.
  UndoTest() { Document_SetUndoLevels(window_, 1); }
};

// A command on a selection can take several steps, such as deleting and then inserting. The
// selection starts at 0:1 and ends either at 0:3, inside one paragraph, or at 2:3, with the whole
// table in between.
TEST_F(UndoTest, RestoresReplacedSelection) {
  Sample().AddPicture("Sun", 100, 100);
  Sample().AddCharStyle("Loud", "bold=1");
  ShowRecords({"{style Loud}one{/style} two", "three{table}a{c}b{r}c{c}d{/table}", "four"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  const Texts first = DescribeStoredRecords();
  const std::function<void()> commands[] = {
      [&] { TypeCharacters("new text"); },
      [&] { PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier); },
      [&] { Document_Paste(window_, 0, 1); },
      [&] { Document_InsertPicture(window_, &Sample().names.at("Sun"), nullptr); },
      [&] { Document_InsertTable(window_, 2, 2); },
      [&] { Document_Delete(window_, 3, 1); }};
  for (size_t i = 0; i < std::size(commands); ++i) {
    for (const uint32_t last : {0, 2}) {
      Document_SetSelection(window_, last, 3, 0, 1);
      commands[i]();
      // Without this check, a command that does nothing would pass, because the text would equal
      // `first` anyway.
      EXPECT_NE(DescribeStoredRecords(), first) << i;
      ASSERT_DONE(Document_UndoCommand(window_));
      EXPECT_EQ(DescribeStoredRecords(), first) << i;
      EXPECT_EQ(DescribeCaret(), "0:1") << i;
      EXPECT_FALSE(Document_CanUndo(window_));
    }
  }
}

// The four backspaces from 1:2 remove "w", "t", the record end and "e"; the three forward deletes
// remove "o", the next record end and "t". That leaves "on" and "hree". The run crosses records in
// both directions and changes keys, but is still one command.
TEST_F(UndoTest, RepeatedDeleteKeyIsOneCommand) {
  ShowRecords({"one", "two", "three"});
  SetCaret(1, 2);
  for (int i = 0; i < 4; ++i) PressAndReleaseKey(VK_BACK);
  for (int i = 0; i < 3; ++i) PressAndReleaseKey(VK_DELETE);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("onhree|"));
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_EQ(DescribeCaret(), "1:2");
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "two|", "three|"));

  // Moving the caret ends a run of deletions. The second one is a command of its own, so the undo
  // restores "three" and leaves "oe" alone.
  SetCaret(0, 1);
  PressAndReleaseKey(VK_DELETE);
  SetCaret(2, 1);
  PressAndReleaseKey(VK_DELETE);
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("oe|", "two|", "three|"));
}

// When the first step is undone, the records are sorted again.
TEST_F(UndoTest, RestoresAllStepsInTextSortedByRelevance) {
  ShowRecords({"one cat", "two cat cat", "three cat cat cat"});
  const Texts first = DescribeStoredRecords();
  Sample().RunQuery("[rank,10:[sum:cat]]");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS_SORTED));
  // The position counts in the view's order, where "three" comes before "two". Deleting three
  // characters backwards takes the "t" of "two", the record end and the last "t" of "three cat cat
  // cat", and so joins the two records.
  SetCaret(1, 1);
  ASSERT_DONE(Document_Delete(window_, 3, 0));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one cat|", "three cat cat cawo cat cat|"));
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_EQ(DescribeStoredRecords(), first);
}

// Typed text is undone in parts. A part ends with its paragraph or record, or when the user pauses.
TEST_F(UndoTest, UndoesTypingInPartsThatCountAsOneLevel) {
  // The order matters: `kind < kParagraph` picks the input that always begins a part of its own,
  // and `kCharacter` has to be last because larger random numbers are cut down to it.
  enum Kind { kPause, kRecord, kTwoParagraphs, kParagraph, kCharacter };
  ShowRecords({"one", "two"});
  for (uint32_t seed = 0; seed < 30 * GetRoundCount(); ++seed) {
    std::mt19937 random(seed);
    std::string trace = "seed " + std::to_string(seed);
    SetCaret(0, 2);
    std::vector<Texts> runs;  // text before each part
    for (bool goesOn = false; trace.size() < 50;) {
      const auto kind = std::min<uint32_t>(random() % 8, kCharacter);
      trace += ' ' + std::to_string(kind);
      // A pause changes no text and so gets no entry. A character or paragraph end right after a
      // character continues the part. With the kinds 4 4 3 4, entries are made before the first
      // and the last: "xx" and the paragraph end are undone together, the last "x" alone.
      if (kind != kPause && (!goesOn || kind < kParagraph)) runs.push_back(DescribeStoredRecords());
      if (kind == kPause) simulated.secondsPassed += 5;
      if (kind == kRecord) PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
      if (kind == kTwoParagraphs) Document_InsertA(window_, "p\x0Eq", 0);
      if (kind == kParagraph) PressAndReleaseKey(VK_RETURN);
      if (kind == kCharacter) TypeCharacters("x");
      goesOn = kind == kCharacter;
    }
    for (; !runs.empty(); runs.pop_back()) {
      ASSERT_DONE(Document_UndoCommand(window_));
      ASSERT_EQ(DescribeStoredRecords(), runs.back()) << trace;
    }
    ASSERT_FALSE(Document_CanUndo(window_)) << trace;
  }
}

TEST_F(UndoTest, KeepsLinkWhenTypingAfterItIsUndone) {
  ShowRecords({"one."});
  SetCaret(0, 4);
  const tagTAVLINKA link{sizeof link, "Jump", 1, "j"};
  // The second round turns the link off again. That change separates the two typed texts, although
  // the simulated clock isn't advanced between them, so each has its own undo.
  for (const auto& [linkSet, text] : {std::pair{&link, "two"}, {nullptr, " three"}}) {
    ASSERT_DONE(Document_SetLink(window_, linkSet, nullptr));
    TypeCharacters(text);
  }
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one.two|"));
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one.|"));
}

TEST_F(UndoTest, UndoesJoinedCommandsTogether) {
  ShowRecords({"one", "two"});
  const Texts first = DescribeStoredRecords();
  TypeCharacters("x");
  ASSERT_DONE(Document_Undo(window_));
  SelectAll();
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  const tagTAVPARA centered{.size = sizeof centered, .mask = TAVPARA_ALIGNMENT, .alignment = 2};
  // Everything up to the call with 0 counts as one command, so a single undo has to take back both
  // the bold text and the alignment.
  ASSERT_DONE(Document_JoinCommands(window_, 1));
  ASSERT_DONE(Document_SetCharFormat(window_, &bold));
  ASSERT_DONE(Document_SetParaFormat(window_, &centered));
  ASSERT_DONE(Document_JoinCommands(window_, 0));
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_EQ(DescribeStoredRecords(), first);
  EXPECT_FALSE(Document_CanUndo(window_));
}

TEST_F(UndoTest, KeepsStepsUntilOthersChangeTheirRecords) {
  // `isFree` below compares with `kAbove`, so the changes that leave the steps usable have to come
  // first in this list.
  enum { kNothing, kElsewhere, kAbove, kChanged, kBetween };
  for (const int others : {kNothing, kElsewhere, kAbove, kChanged, kBetween}) {
    SCOPED_TRACE(others);
    StartOver();
    ShowRecords({"zero", "one", "two", "three", "red"});
    Reopen();
    Document_SetUndoLevels(window_, 10);
    SetCaret(3, 0);
    TypeCharacters("x");
    SetCaret(1, 1);
    ASSERT_DONE(Document_InsertA(window_, "a\fb", 0));
    Sample().RunQuery("red");
    EXPECT_TRUE(Document_CanUndo(window_));
    Save();
    EXPECT_TRUE(Document_CanUndo(window_));
    EXPECT_THAT(GetStoredTexts(), ElementsAre("zero|", "oa|", "bne|", "two|", "xthree|", "red|"));
    {
      SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
      // By now there are six records. Index 3 is "two", which no step has touched, while 2 is
      // "bne", and a record inserted after 1 separates the two halves of the split.
      if (others == kElsewhere) theirs.ReplaceRecord(3, "2");
      if (others == kAbove) theirs.InsertRecordAfter(0, "new");
      if (others == kChanged) theirs.ReplaceRecord(2, "bn");
      if (others == kBetween) theirs.InsertRecordAfter(1, "new");
      RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    }
    RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
    const bool isFree = others <= kAbove;
    EXPECT_EQ(Document_CanUndo(window_) != 0, isFree);
    if (!isFree) continue;
    ASSERT_DONE(Document_UndoCommand(window_));
    Save();
    ASSERT_DONE(Document_UndoCommand(window_));
    EXPECT_FALSE(Document_CanUndo(window_));
    Texts outcome = {"zero|", "one|", "two|", "three|", "red|"};
    if (others == kElsewhere) outcome[2] = "2|";
    if (others == kAbove) outcome.insert(outcome.begin() + 1, "new|");
    EXPECT_EQ(GetStoredTexts(), outcome);
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), outcome);
  }
}

TEST_F(UndoTest, KeepsStepsUntilAnotherWindowChangesTheirRecords) {
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  const auto select = [](ZWND window, Position from, Position to) {
    Document_SetSelection(window, to.record, to.offset, from.record, from.offset);
  };
  const struct {
    std::function<int32_t(ZWND other)> change;
    bool canUndo;
    Texts undone;
  } cases[] = {{[&](ZWND w) {
                  return select(w, {2, 0}, {2, 0}), Document_InsertA(w, "x", 0);
                },
                true,
                {"one|", "two|", "three|", "xfour|"}},
               {[&](ZWND w) {
                  return select(w, {0, 0}, {0, 0}), Document_InsertA(w, "new\f", 0);
                },
                true,
                {"new|", "one|", "two|", "three|", "four|"}},
               // Undo would also restore the old format.
               {[&](ZWND w) {
                  // Record 1 is "three" here, because "two" has been cut. The cut selection
                  // reached the start of "three", so the step covers that record too.
                  return select(w, {1, 0}, {1, 2}), Document_SetCharFormat(w, &bold);
                },
                false,
                {"one|", "three|", "four|"}},
               // The text would exist twice.
               {[&](ZWND w) {
                  return select(w, {2, 4}, {2, 4}), Document_Paste(w, 0, 1);
                },
                false,
                {"one|", "three|", "fourtwo|", "|"}}};
  for (const auto& [change, canUndo, undone] : cases) {
    SCOPED_TRACE(undone[0] + undone[2]);
    StartOver();
    ShowRecords({"one", "two", "three", "four"});
    Document_SetUndoLevels(window_, 10);
    select(window_, {1, 0}, {2, 0});
    ASSERT_DONE(Document_Cut(window_));
    // The cut has to be written before the other window opens: the positions in `cases` count the
    // three records that remain.
    ASSERT_DONE(Document_Flush(window_));
    const ZWND other = OpenDocument();
    ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
    ASSERT_DONE(change(other));
    ASSERT_DONE(Document_Flush(other));
    Wnd_Destroy(other);
    EXPECT_EQ(Document_CanUndo(window_) != 0, canUndo);
    UndoAll();
    EXPECT_EQ(GetStoredTexts(), undone);
  }
}

TEST_F(UndoTest, KeepsStepsIfOthersHaveSavedOtherRecords) {
  ShowRecords({"one", "two", "three"});
  Reopen();
  Document_SetUndoLevels(window_, 10);
  for (const uint32_t index : {0u, 1u}) {
    SetCaret(index, 0);
    TypeCharacters("x");
    // The typing is flushed but not saved when the others commit, so `Save` has to bring both sets
    // of changes together without dropping the steps.
    ASSERT_DONE(Document_Flush(window_));
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.InsertRecordAfter(2, "theirs");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  Save();
  ASSERT_DONE(Document_InsertA(window_, "y", 0));
  UndoAll();
  RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "two|", "three|", "theirs|", "theirs|"));
}

TEST_F(UndoTest, KeepsStepAfterOlderStepWasUndone) {
  ShowRecords({"one", "two"});
  Reopen();
  SetCaret(0, 0);
  TypeCharacters("x");
  ASSERT_DONE(Document_Flush(window_));
  // The first typing is undone and flushed, so it leaves no step behind. The later step must be
  // judged by its own records alone, and the others change only "two".
  UndoAll();
  ASSERT_DONE(Document_Flush(window_));
  EXPECT_FALSE(Document_CanUndo(window_));
  {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.ReplaceRecord(1, "theirs");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  SetCaret(0, 0);
  ASSERT_DONE(Document_InsertA(window_, "new\f", 0));
  Save();
  EXPECT_TRUE(Document_CanUndo(window_));
  UndoAll();
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "theirs|"));
}

TEST_F(UndoTest, KeepsTextThatOthersSaveRightAfterOwnSave) {
  ShowRecords({"one", "two"});
  Reopen();
  // Detaching the window here and attaching it again after the registration is what puts the
  // handler first in the order of notification.
  Document_SetBinderPage(window_, nullptr);
  // The callback can't capture anything, so it opens the second infobase by name. Its commit lands
  // after the window's infobase has saved, but before the window has heard of that save.
  const auto saveToo = [](void*, uint32_t, uintptr_t, uintptr_t) {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.ReplaceRecord(0, "theirs");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  };
  tagTAVEVENT* handler = nullptr;  // this handler is notified of the save before the window is
  RequireSuccess(
      Tav_RegisterEventHandler(Sample().infobase, TAV_EVENT_COMMITTED, saveToo, nullptr, &handler));
  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  SetCaret(0, 0);
  TypeCharacters("x");
  ASSERT_DONE(Document_Flush(window_));
  Save();
  Tav_UnregisterEventHandler(handler);
  RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
  // Writing back the old "one" here would destroy the text that the others saved over the "x".
  UndoAll();
  EXPECT_THAT(GetStoredTexts(), ElementsAre("theirs|", "two|"));
}

TEST_F(UndoTest, KeepsTextThatOthersTypeAboveNewRecord) {
  ShowRecords({"one", "two"});
  Reopen();
  Document_SetUndoLevels(window_, 10);
  // The break at the end of "one" moves no text. Still, undoing it would join the empty record to
  // the one above, which the others have changed by then.
  SetCaret(0, DOCUMENT_END);
  ASSERT_DONE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD));
  Save();
  {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.ReplaceRecord(0, "one and more");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
  EXPECT_FALSE(Document_CanUndo(window_));
  Document_UndoCommand(window_);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one and more|", "|", "two|"));
}

// Reconciling rearranges the text of the record, so the positions in earlier undo steps are no longer valid.
TEST_F(UndoTest, DoesNotDamageReconciledText) {
  constexpr uint32_t kAllVersions = 7;
  ShowRecords({"one", "two"});
  MakeShadow();
  Sample().ReplaceRecord(0, "master");
  Save();
  // `emplace` destroys the infobase that the window's page belongs to, so the window has to let go
  // of the page first.
  Document_SetBinderPage(window_, nullptr);
  sample_.emplace(kShadow, SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  const auto typeAndReconcile = [&](uint32_t offset, const char* text) {
    SetCaret(0, offset);
    TypeCharacters(text);
    ASSERT_DONE(Document_Flush(window_));
    RequireSuccess(Tav_ReconcileRecordA(Sample().otherPage, 1, kAllVersions, 0, 0, 0, 0));
    ProcessPendingEvents();
  };
  typeAndReconcile(0, "x");
  typeAndReconcile(DOCUMENT_END, "end");
  const Texts reconciled = GetStoredTexts();
  EXPECT_FALSE(Document_CanUndo(window_));
  UndoAll();
  EXPECT_EQ(GetStoredTexts(), reconciled);
}

TEST_F(UndoTest, IgnoresChangesOfOthersInUnchangedRecords) {
  Sample().AddGroup("Old");
  const tagTAVID old = Sample().names.at("Old");
  ShowRecords({"one", "{group Old}two", "three"});
  Reopen();
  SelectAll();
  // Record 1 is in the group already, so the command changes only records 0 and 2. The others'
  // edit of record 1 therefore doesn't stand in the way of the undo.
  ASSERT_DONE(Document_AddGroups(window_, &old, 1));
  ASSERT_DONE(Document_Flush(window_));
  Save();
  {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.ReplaceRecord(1, "two and more");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "two and more|", "three|"));
  // Records 0 and 2 lose the group through the undo. Record 1 lost it when the others replaced its
  // text, and the undo mustn't give it back.
  for (const Record& record : FlushAndReadRecords()) EXPECT_THAT(record.groups, IsEmpty());
}

// The window isn't notified of the new record until Undo locks the records of the step.
TEST_F(UndoTest, FailsIfOthersHaveInsertedRecordBetween) {
  ShowRecords({"one", "two"});
  Reopen();
  SetCaret(0, 1);
  ASSERT_DONE(Document_InsertA(window_, "a\fb", 0));
  Save();
  {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.InsertRecordAfter(0, "new");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  // There was no refresh, so the window still offers the undo. The attempt finds "new" between the
  // two halves, fails, and drops the step.
  EXPECT_TRUE(Document_CanUndo(window_));
  EXPECT_EQ(Document_UndoCommand(window_), ZRCTRL_REFUSED);
  EXPECT_FALSE(Document_CanUndo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("oa|", "new|", "bne|", "two|"));
}

TEST_F(UndoTest, RestoresJoinedRecordsBelowNewRecordOfOthers) {
  for (const uint32_t first : {1u, 0u}) {
    // When the records are joined, the first or the second one is kept, depending on the selection.
    for (const uint32_t selectedTo : {4u, 9u}) {
      StartOver();
      Texts records{"L tree 244", "M tree 245"};
      if (first > 0) records.insert(records.begin(), "first");
      ShowRecords(records);
      Reopen();
      // Both texts have 10 characters. A `selectedTo` of 4 leaves "L tr5", and 9 leaves "L tree
      // 24ee 245".
      Document_SetSelection(window_, first, selectedTo, first + 1, 13 - selectedTo);
      ASSERT_DONE(Document_Delete(window_, 1, 1));
      Save();
      {
        SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
        const tagTAVID above = theirs.GetRecordId(0);
        tagTAVRECORD* record = nullptr;
        RequireSuccess(
            Tav_CreatePageRecord(theirs.page, first > 0 ? &above : nullptr, nullptr, &record, nullptr));
        theirs.Write(record, "theirs");
        RequireSuccess(Tav_CloseRecord(record, nullptr));
        RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
      }
      ASSERT_DONE(Document_Undo(window_));
      Document_Refresh(window_);
      Texts stored = GetStoredTexts();
      if (first > 0) stored.erase(stored.begin());
      EXPECT_THAT(stored, ElementsAre("theirs|", "L tree 244|", "M tree 245|"));
    }
  }
}

// The window hasn't loaded the record, so it doesn't notice the change until Undo locks the record.
TEST_F(UndoTest, KeepsChangesOfOthersInRecordsOutOfView) {
  const std::function<void()> changes[] = {[&] { TypeCharacters("x"); },
                                           [&] { Document_InsertA(window_, "a\fb\fc\fd", 0); },
                                           [&] {
                                             const tagTAVCHARA bold = ParseCharFormat("bold=1");
                                             Document_SetSelection(window_, 1, 0, 1, 1);
                                             Document_SetCharFormat(window_, &bold);
                                           }};
  for (size_t i = 0; i < std::size(changes); ++i) {
    SCOPED_TRACE(i);
    StartOver();
    ShowRecords(MakeNumberedRecords(300));
    Reopen();
    Document_SetUndoLevels(window_, 10);
    SetCaret(1, 0);
    changes[i]();
    ASSERT_DONE(Document_Flush(window_));
    Save();
    SetCaret(299, 0);
    // Runs when the undo is about to lock its records, so the others' commit comes after the
    // window's last chance to notice it by itself.
    simulated.beforeLock = [&] {
      SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
      theirs.ReplaceRecord(1, "theirs");
      RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    };
    EXPECT_EQ(Document_UndoCommand(window_), ZRCTRL_REFUSED);
    EXPECT_EQ(GetStoredTexts()[1], "theirs|");
    EXPECT_FALSE(Document_CanUndo(window_));
  }
}

TEST_F(UndoTest, MarksHitAgainAfterUndoneTyping) {
  ShowRecords({"a cat", "dog"});
  Sample().RunQuery("cat");
  // Offset 4 is inside "cat", so the "x" makes it "caxt", which the query no longer finds.
  SetCaret(0, 4);
  const Texts before = GetPaintedLines(window_);
  TypeCharacters("x");
  EXPECT_NE(GetPaintedLines(window_), before);
  ASSERT_DONE(Document_Undo(window_));
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  // Nothing is selected, so the format waits for the next character and changes no painted text.
  ASSERT_DONE(Document_SetCharFormat(window_, &bold));
  Document_Idle(window_, 6);
  ProcessPendingEvents();
  EXPECT_EQ(GetPaintedLines(window_), before);
  // The selected format still applies to the next typed character.
  TypeCharacters("y");
  EXPECT_THAT(DescribeStoredRecords()[0], HasSubstr("{char"));
}

// Updating the index can take a long time in a large infobase.
TEST_F(UndoTest, RestoringFirstRecordsDoesNotUpdateIndex) {
  ShowRecords(MakeNumberedRecords(9));
  // This change is made outside the window and left unindexed. An index update during the undo
  // would take it up too early, and the count at the end would be lower.
  Sample().ReplaceRecord(8, "waits");
  Document_SetSelection(window_, 2, 1, 0, 0);
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  ASSERT_DONE(Document_Undo(window_));
  Texts indexed;
  const auto note = [](void* indexed, uint32_t, const char* step) -> int32_t {
    if (std::string_view(step).starts_with("PA-01-")) static_cast<Texts*>(indexed)->push_back(step);
    return 1;
  };
  RequireSuccess(Tav_UpdateIndexA(Sample().infobase, note, &indexed));
  EXPECT_EQ(indexed.size(), 4u);
}

TEST_F(UndoTest, KeepsCaretInCellAfterTableCommand) {
  ShowRecords({"{table}a{c}b{r}c{c}dog{/table}"});
  for (const auto change : {Document_DeleteRows, Document_DeleteCols}) {
    // Each cell's text ends with a mark, so "dog" starts at offset 6, and 8 is before its "g".
    // Both commands remove that cell, and the undo has to put the caret back inside it.
    SetCaret(0, 8);
    ASSERT_DONE(change(window_));
    ASSERT_DONE(Document_UndoCommand(window_));
    EXPECT_EQ(DescribeCaret(), "0:8");
  }
}

}  // namespace
}  // namespace document
