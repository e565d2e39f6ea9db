// Tests when changed records are written to the infobase, and what happens if that fails.
#include "common/test_message_matching.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/tests/editing_test.h"
#include "platform/desk/loop.h"
#include "platform/test_process.h"

namespace document {
namespace {

using common::HasMessage;

// Edits records through a document window and checks what reaches the infobase. Typing locks a
// record at once, but its text stays in the window until idle time, a flush, a change of page or
// destruction. `simulated` makes writes fail or runs code at a chosen moment, and a second
// process, window or infobase object plays the other user. Conflicts become possible once Save()
// has given up the lock while text is still waiting. A window must be given another page, or none,
// before the infobase object behind its current page is destroyed.
class WritingBackTest : public EditingTest {
 protected:
  static constexpr uint32_t kAllVersions = 7;

  // Reads through the second page without flushing the window, so text that is still waiting there
  // is missing. GetStoredTexts() does include such text, which makes the two unsuitable as
  // replacements for each other.
  Texts Written() { return DescribeTexts(ReadPageRecords(Sample().otherPage)); }

  // Returns the start of the text that couldn't be written, or nothing if the window has no
  // conflict. The buffer holds five characters and the terminating null, which is why tests that
  // type "mine " in front of "b" expect "mine " and not "mine b".
  std::optional<std::string> Conflict() {
    char words[6];
    return Document_GetConflictA(window_, words, sizeof words) ? std::optional(words) : std::nullopt;
  }
};

// The caret decides which record may be written. Idle time writes the records that the caret has
// left and spares the one being edited, which has to wait for the loss of focus or the destruction
// of the window.
TEST_F(WritingBackTest, IdleTimeWritesOtherRecordsAndReportsFailureOnce) {
  ShowRecords({"one", "two"});
  TypeCharacters("a");
  SetCaret(1, 0);
  TypeCharacters("b");
  // Zero lets no write succeed before the failure. The failure is used up by one write, so the
  // later passes would succeed if the window tried again. It must not do so until the user types
  // again, hence one error event and unchanged records.
  simulated.writesBeforeFailure = 0;
  for (int pass = 0; pass < 3; ++pass) Document_Idle(window_, 6), ProcessPendingEvents();
  EXPECT_EQ(TakeEvents(DOCUMENT_EVENT_ERROR).size(), 1u);
  EXPECT_THAT(Written(), ElementsAre("one|", "two|"));
  SetCaret(0, 0);
  TypeCharacters("c");
  // An idle count of 5 is still too low to write anything, and 6 is enough. The failed "btwo" is
  // then written because the caret is now in the first record, whose "caone" stays in the window.
  Document_Idle(window_, 5);
  EXPECT_THAT(Written(), ElementsAre("one|", "two|"));
  Document_Idle(window_, 6);
  EXPECT_THAT(Written(), ElementsAre("one|", "btwo|"));

  // One write fails somewhere between the loss of focus and the destruction. The text must arrive
  // all the same, so an earlier failure may not keep the window from writing when it is destroyed.
  simulated.writesBeforeFailure = 0;
  Wnd_Send(window_, WM_KILLFOCUS);
  Wnd_Destroy(window_);
  EXPECT_THAT(Written(), ElementsAre("caone|", "btwo|"));
}

// Taking back the only change must also release the lock that typing took. This is checked for the
// Backspace key and for undo, in the master and in a shadow, which makes four combinations.
TEST_F(WritingBackTest, UndoneTypingLeavesNoLock) {
  const std::function<void()> ways[] = {[&] { PressAndReleaseKey(VK_BACK); },
                                        [&] { ASSERT_DONE(Document_Undo(window_)); }};
  const char* const paths[] = {"sample.tav", kShadow};
  const auto rewrite = [](const char* path) {
    // The infobase is opened anew for every attempt and closed when the step returns. A lock
    // gained in one round therefore can't get in the way of typing in the next.
    return [path] {
      SampleInfobase theirs(path, SampleInfobase::Existing{});
      return Tav_LockPageRecords(theirs.page, 0, 1);
    };
  };
  platform::TestProcess other({rewrite(paths[0]), rewrite(paths[1])});
  ShowRecords({"one"});
  Reopen();
  MakeShadow();
  for (const int which : {0, 1}) {
    SampleInfobase mine(paths[which], SampleInfobase::Existing{});
    ASSERT_DONE(Document_SetBinderPage(window_, mine.page));
    for (const auto& takeBack : ways) {
      TypeCharacters("x");
      // The typed character hasn't been written yet, but the other process is already refused the
      // lock.
      EXPECT_NE(other.RunStep(which), TAV_OK);
      takeBack();
      // The lock is given up only in idle time, so the check below needs this call after the
      // change has been taken back.
      Document_Idle(window_, 6);
      EXPECT_FALSE(Tav_IsModified(mine.infobase) || Document_IsRecordDirty(window_));
      EXPECT_EQ(other.RunStep(which), TAV_OK) << paths[which];
    }
    // `mine` is destroyed at the end of this iteration, so the window has to let go of its page
    // first.
    ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  }
}

// A split or join writes several records. If one of these writes fails, those before it have to be
// reversed, so that neither half of a record is lost or stored twice.
TEST_F(WritingBackTest, FailedSplitJoinOrUndoChangesNothing) {
  ShowRecords({"one", "two"});
  // Repeats a change with 0, 1, 2 and more writes allowed before the failure, until it succeeds
  // because it needs no more than that. This puts the failure at each write in turn. After each
  // failed attempt the stored text must equal the text from before the change.
  const auto despiteFailures = [&](const std::function<int32_t()>& change) {
    const Texts before = DescribeTexts(ReadWindowRecords(window_));
    for (int writes = 0;; ++writes) {
      simulated.writesBeforeFailure = writes;
      if (change() == 0) break;
      EXPECT_EQ(GetStoredTexts(), before) << writes;
    }
    // The successful attempt may not have used up its failure, which would then hit the next write
    // of the test.
    simulated = {};
  };
  SetCaret(0, 1);
  // A form feed separates records. With the caret behind "o", the text "a\fb\fc" turns "one" into
  // "oa", "b" and "cne".
  despiteFailures([&] { return Document_InsertA(window_, "a\fb\fc", 0); });
  EXPECT_THAT(Written(), ElementsAre("oa|", "b|", "cne|", "two|"));
  SetCaret(3, 0);
  // With the caret at the start of "two", deleting backwards joins the record with "cne". The undo
  // below has to split them again under the same series of failures.
  despiteFailures([&] { return Document_Delete(window_, 1, 0); });
  despiteFailures([&] { return Document_Undo(window_); });
  EXPECT_THAT(Written(), ElementsAre("oa|", "b|", "cne|", "two|"));

  // The window must not mistake the record that it has restored for a change by another user.
  SetCaret(3, 0);
  // One write succeeds and the next fails, so there is a changed record to restore. With 0, the
  // join would stop before it had changed anything and the case wouldn't arise.
  simulated.writesBeforeFailure = 1;
  EXPECT_NE(Document_Delete(window_, 1, 0), 0);
  Save();
  ASSERT_DONE(Document_InsertA(window_, "x", 0));
}

// Compares whole stored records, not just their texts, because a deletion across records also
// removes tags, which undo has to bring back.
TEST_F(WritingBackTest, FailedDeletionChangesNothingAndUndoRestoresTags) {
  ShowRecords({"one", "two", "three", "four"});
  SetCaret(1, 0);
  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  SetCaret(0, 0);
  TypeCharacters("x");
  const Texts before = DescribeStoredRecords();
  int writes = 0;
  for (;; ++writes) {
    // The selection is set again in each round, so that every attempt deletes the same text
    // whatever a failed one leaves selected. It runs from behind "xo" to behind "fo" and leaves
    // "xour".
    Document_SetSelection(window_, 3, 2, 0, 2);
    simulated.writesBeforeFailure = writes;
    if (Document_Delete(window_, 1, 1) == 0) break;
    EXPECT_EQ(DescribeStoredRecords(), before) << writes;
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), GetStoredTexts());
  }
  // Four records become one, which takes four writes: as many as one changed and three removed
  // records. The attempts with 0 to 3 permitted writes have therefore all failed.
  EXPECT_EQ(writes, 4);
  simulated = {};
  EXPECT_THAT(GetStoredTexts(), ElementsAre("xour|"));
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_EQ(DescribeStoredRecords(), before);
  for (const uint32_t index : {0u, 1u, 2u}) {
    SetCaret(index, 0);
    EXPECT_EQ(Document_GetTagRecordState(window_), index == 1);
  }
  // The typed "x" is an undo step of its own, so a second undo is needed to get back to "one".
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "two|", "three|", "four|"));
}

// The "x" is never flushed by the test, so it can appear on paper only if printing takes the
// window's unwritten text into account.
TEST_F(WritingBackTest, PrintingNeedsRightAndIncludesUnwrittenText) {
  ShowRecords({"one"});
  TypeCharacters("x");
  DrawingRecorder paper({600, 600});
  const auto print = [&] {
    return Document_Print(window_, paper.GetSurface(), 1, 0, 0, DOCUMENT_END, 0, nullptr, nullptr);
  };
  // Grants every right except printing. The refusal must come before anything is drawn, as the
  // recorder has to be empty afterwards.
  simulated.rights = ~uint32_t{TAV_RIGHT_PRINT};
  EXPECT_NE(print(), 0);
  EXPECT_THAT(paper.Lines(), IsEmpty());
  simulated = {};
  ASSERT_DONE(print());
  EXPECT_THAT(paper.Lines(), Contains(HasSubstr("xone")));
}

// Covers three ways to lose access to a record with waiting text, each with both answers. Kept
// text goes into a new record below the other user's version, or takes the place of the record if
// it was removed. Discarded text leaves just what the other user has stored.
TEST_F(WritingBackTest, ConflictIsResolvedByKeepingOrDiscardingText) {
  const std::function<void()> change = [&] { Sample().ReplaceRecord(1, "theirs"); };
  const std::function<void()> remove = [&] { Sample().Remove(1); };
  const std::function<void()> lock = [&] { RequireSuccess(Tav_LockPageRecords(Sample().otherPage, 1, 1)); };
  const std::tuple<std::function<void()>, bool, Texts> cases[] = {
      {change, true, {"a|", "theirs|", "mine b|", "c|"}},
      {change, false, {"a|", "theirs|", "c|"}},
      {remove, true, {"a|", "mine b|", "c|"}},
      {remove, false, {"a|", "c|"}},
      {lock, true, {"a|", "b|", "mine b|", "c|"}},
      {lock, false, {"a|", "b|", "c|"}}};
  for (const auto& [take, keep, outcome] : cases) {
    StartOver();
    ShowRecords({"a", "b", "c"});
    SetCaret(1, 0);
    TypeCharacters("mine ");
    // Saving releases the lock without writing "mine ". Before it, `take` couldn't get hold of the
    // record, and there would be no conflict.
    Save();
    take();
    EXPECT_NE(Document_Flush(window_), 0);
    // A window with an unsettled conflict refuses to change its infobase, because that would drop
    // the text without asking.
    EXPECT_NE(Document_SetInfobase(window_, Sample().infobase), 0);
    EXPECT_EQ(Conflict(), "mine ");
    ASSERT_DONE(Document_SettleConflict(window_, keep));
    EXPECT_EQ(Conflict(), std::nullopt);
    EXPECT_EQ(GetStoredTexts(), outcome);
    EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), outcome);
    // Lets the window handle pending notifications, which must not report the settled conflict
    // once more.
    ProcessPendingEvents();
    EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_ERROR), IsEmpty());
  }
}

// First checks that a refused edit leaves no lock behind, then that kept text finds a place
// although the record above it is locked too.
TEST_F(WritingBackTest, FailedEditLocksNothingAndTextIsSavedNextToLockedRecord) {
  std::optional<SampleInfobase> theirs;
  // The first step opens the infobase and later steps use the same one. It has to stay open,
  // because the lock of the second step must last while the window tries to write.
  const auto open = [&]() -> SampleInfobase& {
    return theirs ? *theirs : theirs.emplace("sample.tav", SampleInfobase::Existing{});
  };
  enum { kRewrite, kLock };
  platform::TestProcess other(
      {[&] { return open().ReplaceRecord(0, "theirs"), Tav_CommitA(open().infobase, nullptr, nullptr); },
       [&] { return Tav_LockPageRecords(open().page, 0, 2); }});
  ShowRecords({"a", "b", "c"});
  Reopen();
  // Makes the window load the records before the other process changes them. The window then edits
  // an outdated version, which is the reason for the refusal below.
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("a", "b", "c"));
  ASSERT_EQ(other.RunStep(kRewrite), TAV_OK);
  EXPECT_EQ(Document_InsertA(window_, "x", 0), ZRCTRL_REFUSED);
  EXPECT_FALSE(Tav_IsModified(Sample().infobase));
  // The other process can change the same record again, which it couldn't if the refused edit had
  // kept its lock.
  ASSERT_EQ(other.RunStep(kRewrite), TAV_OK);

  SetCaret(1, 0);
  TypeCharacters("mine ");
  Save();
  ASSERT_EQ(other.RunStep(kLock), TAV_OK);
  EXPECT_NE(Document_Flush(window_), 0);
  ASSERT_DONE(Document_SettleConflict(window_, 1));
  // Records 0 and 1 are both locked, and the kept text ends up above the two of them, not between
  // them.
  EXPECT_THAT(GetStoredTexts(), ElementsAre("mine b|", "theirs|", "b|", "c|"));
}

// A refusal brings in everything that the other user has saved, including a record that is new to
// the window, but must not overwrite the unwritten "my " in another record.
TEST_F(WritingBackTest, FailedEditLoadsAllChangesAndKeepsTypedText) {
  std::optional<SampleInfobase> theirs;
  platform::TestProcess other({[&] {
    theirs.emplace("sample.tav", SampleInfobase::Existing{}).ReplaceRecord(1, "two pears");
    theirs->InsertRecordAfter(1, "and plums");
    return Tav_CommitA(theirs->infobase, nullptr, nullptr);
  }});
  ShowRecords({"one", "two pears and plums"});
  Reopen();
  TypeCharacters("my ");
  SetCaret(1, 0);
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  EXPECT_EQ(Document_InsertA(window_, "x", 0), ZRCTRL_REFUSED);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("my one", "two pears", "and plums"));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("my one|", "two pears|", "and plums|"));
  // The refused "x" has left no undo step, so this undo takes back "my " and leaves the loaded
  // changes alone.
  EXPECT_EQ(Document_Undo(window_), ZRCTRL_OK);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("one", "two pears", "and plums"));
}

// The command is tried again after it has loaded the new heading, which the user hasn't seen yet.
TEST_F(WritingBackTest, BackspaceAndDeleteDontJoinRecordThatOthersHaveJustInserted) {
  enum { kAbove, kBetween };
  for (const bool forward : {false, true}) {
    // The value is also the index of the record below which the heading is inserted: 0 puts it
    // above "one", and 1 puts it between "one" and "two", the records to be joined.
    for (const int where : {kAbove, kBetween}) {
      StartOver();
      ShowRecords({"zero", "one", "two"});
      Reopen();
      // The window has to know the old order of the records, or it would see the heading from the
      // start and have nothing to retry.
      GetVisibleTexts();
      {
        SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
        theirs.InsertRecordAfter(where, "heading");
        RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
      }
      // Both positions are at the same boundary: behind the last letter of "one" for Delete, and
      // in front of "two" for Backspace.
      SetCaret(forward ? 1 : 2, forward ? 3 : 0);
      PressAndReleaseKey(forward ? VK_DELETE : VK_BACK);
      // A heading above both records only moves them, so the second attempt joins them without a
      // message. A heading between them makes the join wrong, so the user gets one error and the
      // infobase stays unmodified.
      EXPECT_EQ(TakeEvents(DOCUMENT_EVENT_ERROR).size(), where == kBetween ? 1u : 0u);
      EXPECT_EQ(Tav_IsModified(Sample().infobase) != 0, where == kAbove);
      Save();
      Reopen();
      EXPECT_EQ(GetStoredTexts(), where == kAbove ? Texts({"zero|", "heading|", "onetwo|"})
                                                  : Texts({"zero|", "one|", "heading|", "two|"}));
    }
  }
}

// The window hasn't loaded the deleted record yet. If it loaded the record now, it would show an error
// message.
TEST_F(WritingBackTest, FailedEditRemovesDeletedRecordFromWindow) {
  constexpr uint32_t kDeleted = 90;
  ShowRecords(MakeNumberedRecords(100));
  Reopen();
  GetVisibleTexts();
  {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.Remove(kDeleted);
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  SetCaret(kDeleted, 0);
  // The refusal takes the deleted record out of the window. Index 90 then belongs to "r91", which
  // is where the second insertion puts its "x".
  EXPECT_EQ(Document_InsertA(window_, "x", 0), ZRCTRL_REFUSED);
  ASSERT_DONE(Document_InsertA(window_, "x", 0));
  EXPECT_THAT(GetStoredTexts(), testing::AllOf(testing::SizeIs(99), Contains("xr91|")));
}

// Damages the pages of the file that contain a part of a certain record, one at a time. Another user has
// already read the record, and can therefore still change or delete it. This may make the record readable
// again.
TEST_F(WritingBackTest, EditOfUnreadableRecordBlamesOtherUserOnlyAfterChange) {
  constexpr int64_t kPageSize = 4096;
  constexpr uint32_t kRecord = 250;
  ShowRecords(Texts(300, std::string(150, 'x')));
  // The file can be renamed and replaced only after the window has let go of the page and the
  // infobase has been closed.
  Document_SetBinderPage(window_, nullptr);
  sample_.reset();
  std::filesystem::rename("sample.tav", "whole.tav");
  const auto restore = [] {
    std::filesystem::remove("sample.tav");
    std::filesystem::copy("whole.tav", "sample.tav");
  };
  // Overwrites one byte without truncating the file, for example byte 5096 for page 1. The stream
  // is a temporary object that is closed at the end of the statement, so the damage is in the file
  // when this returns.
  const auto damage = [](int64_t page) {
    std::fstream("sample.tav", std::ios::in | std::ios::out | std::ios::binary).seekp(page * kPageSize + 1000)
        << '!';
  };
  const auto read = [](const SampleInfobase& book) {
    const auto ignore = [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; };
    return Tav_ReadPageRecordsA(book.page, kRecord, 1, ignore, nullptr);
  };
  // Opens the file anew each time, so that it judges the file itself and not what an open infobase
  // remembers. Pages without which the infobase can't be opened count as readable here and are
  // thereby left out by the loop.
  const auto isUnreadable = [&] {
    try {
      return read(SampleInfobase("sample.tav", SampleInfobase::Existing{})) != TAV_OK;
    } catch (const std::exception&) {
      return false;  // this page is needed to open the infobase
    }
  };
  enum { kRead, kWait, kReplace, kRemove, kReplaceOther };
  std::set<int32_t> results;
  const auto pages = static_cast<int64_t>(std::filesystem::file_size("whole.tav")) / kPageSize;
  for (int64_t page = 1; page < pages; ++page) {
    restore();
    damage(page);
    if (!isUnreadable()) continue;
    for (const int change : {kWait, kReplace, kRemove, kReplaceOther}) {
      SCOPED_TRACE(testing::Message() << "page " << page << ", change " << change);
      // The order matters: the other process reads the record from the intact file, then the page
      // is damaged, and only then does the window's infobase open the file. Just the other user
      // knows the record's text.
      restore();
      std::optional<SampleInfobase> theirs;
      const auto save = [&] { return Tav_CommitA(theirs->infobase, nullptr, nullptr); };
      platform::TestProcess other(
          {[&] { return read(theirs.emplace("sample.tav", SampleInfobase::Existing{})); }, [] { return 0; },
           [&] { return theirs->ReplaceRecord(kRecord, "theirs"), save(); },
           [&] { return theirs->Remove(kRecord), save(); },
           [&] { return theirs->ReplaceRecord(kRecord + 1, "theirs"), save(); }});
      other.RunStep(kRead);
      damage(page);
      sample_.emplace("sample.tav", SampleInfobase::Existing{});
      ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
      SetCaret(kRecord, 0);
      GetVisibleTexts();
      // Has to be found out before the other process saves, since saving may repair the page. If
      // only the neighbouring record is replaced and the ID can still be read, the window can tell
      // that its own record is the same version as before.
      tagTAVID id;
      const bool isSameVersion =
          change == kReplaceOther && Tav_GetRecordID(Sample().page, kRecord, &id) == TAV_OK;
      ASSERT_EQ(other.RunStep(change), TAV_OK);
      const bool isReadableNow = !isUnreadable();
      const int32_t result = Document_InsertA(window_, "x", 0);
      // There are three outcomes. A record that is still unreadable is a plain failure. If it has
      // become readable in the same version, the edit is cancelled without blaming anybody.
      // Otherwise, it counts as changed by another user and the edit is refused.
      EXPECT_EQ(result, !isReadableNow ? ZRCTRL_FAILED : isSameVersion ? ZRCTRL_CANCELLED : ZRCTRL_REFUSED);
      // The first attempt has loaded whatever can now be read, so a second one succeeds exactly
      // when the record is readable.
      EXPECT_EQ(Document_InsertA(window_, "x", 0), isReadableNow ? ZRCTRL_OK : ZRCTRL_FAILED);
      results.insert(result);
      Document_SetBinderPage(window_, nullptr);
      sample_.reset();
    }
  }
  // Guards against a test that passes without testing: if no page had contained a part of the
  // record, the loop would have skipped them all and this set would be empty.
  EXPECT_THAT(results, testing::AllOf(Contains(ZRCTRL_FAILED), Contains(ZRCTRL_CANCELLED)));
}

// Among the hits, "red one" follows "red" directly, but in the infobase "a" and "b" lie between
// them. Kept text has to be placed by the real neighbours, not by those in the window.
TEST_F(WritingBackTest, SavesTextNearLockedRecordWhileOnlyHitsAreShown) {
  std::optional<SampleInfobase> theirs;
  platform::TestProcess other({[&] {
    return Tav_LockPageRecords(theirs.emplace("sample.tav", SampleInfobase::Existing{}).page, 3, 1);
  }});
  ShowRecords({"red", "a", "b", "red one", "c"});
  Reopen();
  Sample().RunQuery("red");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // Index 1 among the hits is record 3 of the infobase, the one that the other process locks.
  SetCaret(1, 0);
  TypeCharacters("my ");
  Save();
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  EXPECT_NE(Document_Flush(window_), 0);
  ASSERT_DONE(Document_SettleConflict(window_, 1));
  // The new record is directly above the locked one and below the hidden "b". Placed by the
  // window's order alone, it could have landed below "red".
  EXPECT_THAT(GetStoredTexts(), ElementsAre("red|", "a|", "b|", "my red one|", "red one|", "c|"));
}

// The other user's new record moves the joined ones down by one between the join and its undo.
// Undo must find the place by the records themselves, because the old index now points to a
// different one.
TEST_F(WritingBackTest, UndoneJoinIsBelowRecordThatOthersSplitOff) {
  std::optional<SampleInfobase> theirs;
  enum { kSplit, kSave };
  platform::TestProcess other({[&] {
                                 theirs.emplace("sample.tav", SampleInfobase::Existing{});
                                 theirs->ReplaceRecord(0, "one");
                                 theirs->InsertRecordAfter(0, "two");
                                 return TAV_OK;
                               },
                               [&] { return Tav_CommitA(theirs->infobase, nullptr, nullptr); }});
  ShowRecords({"one two", "three", "four"});
  Reopen();
  // The split is made before the join but saved after it, so the window still has three records
  // when it joins "three" and "four".
  ASSERT_EQ(other.RunStep(kSplit), TAV_OK);
  Document_SetSelection(window_, 1, 5, 2, 0);
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  ASSERT_EQ(other.RunStep(kSave), TAV_OK);
  ASSERT_DONE(Document_Undo(window_));
  Save();
  Reopen();
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one|", "two|", "three|", "four|"));
}

// Undo can't rely on the record above still being there. "red two", the hit directly above the
// joined records, is deleted by the other process before the join is undone.
TEST_F(WritingBackTest, UndoneJoinWorksIfOthersDeletedRecordAbove) {
  std::optional<SampleInfobase> theirs;
  platform::TestProcess other({[&] {
    theirs.emplace("sample.tav", SampleInfobase::Existing{}).Remove(1);
    return Tav_CommitA(theirs->infobase, nullptr, nullptr);
  }});
  ShowRecords({"red one", "red two", "a", "red three", "red four"});
  Reopen();
  Sample().RunQuery("red");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // Index 2 is "red three", with nine characters, and index 3 is "red four", so the selection
  // contains nothing but the boundary between them.
  Document_SetSelection(window_, 2, 9, 3, 0);
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  SetCaret(0, 0);
  TypeCharacters("x");
  ASSERT_DONE(Document_Undo(window_));
  // The first undo takes back the "x" and this one the join. "red three" has to return below "a",
  // which isn't shown among the hits.
  ASSERT_DONE(Document_Undo(window_));
  Save();
  Reopen();
  EXPECT_THAT(GetStoredTexts(), ElementsAre("red one|", "a|", "red three|", "red four|"));
}

// The window may lose its page or get new text in the middle of a flush, because messages are
// processed while the picture's handler saves. The flush must cope with both and still report
// success.
TEST_F(WritingBackTest, HandlerCanProcessMessagesWhileSaving) {
  Sample().AddPicture("Sun", 150, 150);
  ShowRecords({"{picture Sun}a", "{picture Sun}b", "c"});
  for (const bool leaves : {true, false}) {
    ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
    SetCaret(1, 1);
    TypeCharacters("x");
    Select(0, 1);
    ASSERT_DONE(Document_ExecuteVerb(window_, 0));
    // The callback is only queued here and runs once messages are processed, which happens inside
    // the flush below. Calling it directly would test an ordinary edit.
    Loop_PostCallback([&, leaves] {
      if (leaves)
        Document_SetBinderPage(window_, nullptr);
      else
        Document_InsertA(window_, "y\f", 0);
    });
    EXPECT_EQ(Document_Flush(window_), 0);
  }
  // Each round has added an "x" behind the second picture, shown as "@". In the last round, the
  // selected first picture was replaced by "y" and a record break, which splits off "a".
  EXPECT_THAT(Written(), ElementsAre("y|", "a|", "@xxb|", "c|"));
}

// Uses two windows on two pages of the same infobase. They must respect each other's locks just
// like separate users.
TEST_F(WritingBackTest, RecordIsLockedUntilSaveAndConflictIsReportedOnce) {
  ShowRecords({"one"});
  const ZWND other = OpenDocument();
  ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
  ASSERT_DONE(Document_InsertA(window_, "a", 0));
  EXPECT_NE(Document_InsertA(other, "b", 0), 0);
  Save();
  ASSERT_DONE(Document_InsertA(other, "c", 0));
  ASSERT_DONE(Document_Flush(other));
  // The window learns here that its waiting "aone" conflicts with "cone". It reports this once and
  // goes on showing the user's own text.
  ProcessPendingEvents();
  EXPECT_EQ(TakeEvents(DOCUMENT_EVENT_ERROR).size(), 1u);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("aone"));
  // Unlike a change to an infobase, removing the page is allowed despite the conflict. It gives up
  // the unwritten "a", so the other window's text remains.
  ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  EXPECT_THAT(Written(), ElementsAre("cone|"));
}

// The window's infobase can still have an item in memory after another user has deleted it.
// Assigning such an item has to fail with an explanation, or the text would refer to something
// that no longer exists.
TEST_F(WritingBackTest, DoesNotAssignItemsThatOthersHaveDeleted) {
  Sample().AddHighlighter("Pen", "underline=1");
  Sample().AddCharStyle("Strong", "bold=1");
  Sample().AddParaStyle("Quote", "italic=1");
  Sample().AddField("Law", "");
  Sample().AddGroup("Urgent");
  ShowRecords({"one"});
  Reopen();
  const struct {
    const char* item;
    int32_t (*remove)(tagTAV* infobase, const char* name);
    int32_t (*assign)(ZWND window, const tagTAVID* id);
  } cases[] = {
      {"Pen", Tav_RemoveHighlighterA, Document_SetHighlighter},
      {"Strong", Tav_RemoveCharStyleA, Document_SetCharStyle},
      {"Quote", Tav_RemoveParaStyleA, Document_SetParaStyle},
      {"Law", Tav_RemoveFieldA, [](ZWND w, const tagTAVID* id) { return Document_AddFields(w, id, 1); }},
      {"Urgent", Tav_RemoveGroupA, [](ZWND w, const tagTAVID* id) { return Document_AddGroups(w, id, 1); }}};
  SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
  for (const auto& [item, remove, assign] : cases) {
    SCOPED_TRACE(item);
    const tagTAVID* const id = &Sample().names.at(item);
    Select(0, 3);
    ASSERT_DONE(assign(window_, id));
    // The assignment above proves that the item was usable before its deletion. Undoing it leaves
    // the text plain, so the comparison at the end would show any trace of a refused assignment.
    ASSERT_DONE(Document_Undo(window_));
    RequireSuccess(remove(theirs.infobase, item));
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    Select(0, 3);
    EXPECT_NE(assign(window_, id), 0);
    EXPECT_THAT(ZrCtrl_GetErrorA(), HasSubstr("Another user has deleted this"));
  }
  EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), "one|\n");
}

// Here, the item is chosen for text yet to be typed and deleted before the typing. The first
// attempt reports the deletion and drops the choice, so the second one types plain text instead of
// failing forever.
TEST_F(WritingBackTest, DoesNotTypeWithItemsThatOthersHaveDeleted) {
  Sample().AddHighlighter("Pen", "underline=1");
  Sample().AddCharStyle("Strong", "bold=1");
  Sample().AddField("Law", "");
  const struct {
    const char* item;
    int32_t (*remove)(tagTAV* infobase, const char* name);
    int32_t (*choose)(ZWND window, const tagTAVID* id);
  } cases[] = {
      {"Pen", Tav_RemoveHighlighterA, Document_SetHighlighter},
      {"Strong", Tav_RemoveCharStyleA, Document_SetCharStyle},
      {"Law", Tav_RemoveFieldA, [](ZWND w, const tagTAVID* id) { return Document_AddFields(w, id, 1); }}};
  ShowRecords({"one", "two", "three"});
  Reopen();
  SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
  TypeCharacters("x");  // locks the first record
  for (uint32_t record = 0; const auto& [item, remove, choose] : cases) {
    SCOPED_TRACE(item);
    // Each case gets a record of its own. The first is already locked by the "x" above, and the
    // other two are locked only by the insertion, so both situations are covered.
    SetCaret(record++, 0);
    ASSERT_DONE(choose(window_, &Sample().names.at(item)));
    RequireSuccess(remove(theirs.infobase, item));
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    EXPECT_NE(Document_InsertA(window_, "a", 0), 0);
    EXPECT_THAT(ZrCtrl_GetErrorA(), HasSubstr("Another user has deleted this"));
    ASSERT_DONE(Document_InsertA(window_, "b", 0));
  }
  std::string all;
  for (const Record& record : FlushAndReadRecords()) all += DescribeRecord(record);
  EXPECT_EQ(all, "bxone|\nbtwo|\nbthree|\n");
}

// Loading another user's changes must not make the window forget the format chosen at the caret.
// In the first pass, the changes are still unknown when the user types. In the second, a refresh
// announces them first.
TEST_F(WritingBackTest, TypesWithChosenFormatAfterOthersHaveSaved) {
  ShowRecords({"one", "two"});
  Reopen();
  SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  for (const char* const text : {"2", "zwei"}) {
    SetCaret(0, 0);
    ASSERT_DONE(Document_SetCharFormat(window_, &bold));
    theirs.ReplaceRecord(1, text);
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    if (text[0] == 'z') RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
    TypeCharacters("x");
    EXPECT_TRUE(FlushAndReadRecords()[0].Locate(0).run->attributes->local.bold) << text;
    Save();
    // Removes the "x" again and saves, so that the second pass starts with "one". A bold character
    // left over from the first pass would make its check meaningless.
    SetCaret(0, 0);
    PressAndReleaseKey(VK_DELETE);
    Save();
  }
}

// Typing above a record's text and then breaking the record could leave the ID and the note with
// the new text. They have to stay with "laws", whichever way the text above it is inserted.
TEST_F(WritingBackTest, TextKeepsIdAndNoteIfOtherTextIsInsertedAbove) {
  const auto breakRecord = [&] { PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier); };
  const std::function<void()> cases[] = {
      [&] { TypeCharacters("new"), breakRecord(); },
      [&] { TypeCharacters("new"), Wnd_Send(window_, WM_KILLFOCUS), breakRecord(); },
      [&] { Document_InsertA(window_, "new\f", 0); },
      [&] {
        SetCaret(1, 5);
        PressAndReleaseKey(VK_BACK), TypeCharacters("d");
        SetCaret(1, 0);
        TypeCharacters("new"), breakRecord();
      },
      [&] {
        // Copies the whole record "new" together with its end, so pasting it at the start of
        // "laws" adds a complete record.
        Document_SetSelection(window_, 3, 0, 2, 0);
        Document_Copy(window_);
        SetCaret(1, 0);
        Document_Paste(window_, 0, 1);
      },
      [&] { TypeCharacters("new"), PressAndReleaseKey(VK_RETURN); }};
  for (size_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(i);
    StartOver();
    ShowRecords({"a", "{note N}{link Jump j}l{/link}aws", "new", "c"});
    const tagTAVID laws = Sample().GetRecordId(1);
    SetCaret(1, 0);
    cases[i]();
    const Fragment records = FlushAndReadRecords();
    // Looks for the record by its ID, not its index, because most of the cases move it down by
    // one.
    const auto record = std::ranges::find(records, laws, &Record::id);
    ASSERT_NE(record, records.end());
    EXPECT_THAT(DescribeText(*record), testing::AnyOf("laws|", "lawsd|", "lawd|", "new|laws|"));
    for (const Record& each : records)
      each.ForEachParagraph(0, each.Length(), [](const TextLocation& place) {
        EXPECT_EQ(place.paragraph->note != nullptr, place.paragraph->text.starts_with("law"));
        return true;
      });
    EXPECT_EQ(DescribeText(records[1]).substr(0, 4), "new|");
  }
}

// A lock on the record above must not prevent an insertion below it. Other failures must still be
// reported, so the test starts with one while no record is locked.
TEST_F(WritingBackTest, InsertsRecordBelowRecordLockedByOthers) {
  std::optional<SampleInfobase> theirs;
  platform::TestProcess other({[&] {
    return Tav_LockPageRecords(theirs.emplace("sample.tav", SampleInfobase::Existing{}).page, 0, 1);
  }});
  ShowRecords({"a", "b", "c"});
  Reopen();
  SetCaret(1, 0);
  simulated.writesBeforeFailure = 0;  // simulates a failure that isn't caused by another user's lock
  EXPECT_NE(Document_InsertA(window_, "new\f", 0), 0);
  // A negative value switches the simulated failure off.
  simulated.writesBeforeFailure = -1;
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "b|", "c|"));
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  ASSERT_DONE(Document_InsertA(window_, "new\f", 0));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "new|", "b|", "c|"));
  EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), GetStoredTexts());
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "b|", "c|"));
}

// The window isn't notified of the other user's record, because it has already locked the record below.
TEST_F(WritingBackTest, InsertsRecordBelowNewRecordOfOthers) {
  platform::TestProcess other({[] {
    SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
    theirs.InsertRecordAfter(0, "theirs");
    return Tav_CommitA(theirs.infobase, nullptr, nullptr);
  }});
  for (const uint32_t mode : {DOCUMENT_VIEW_ALL, DOCUMENT_VIEW_HITS, DOCUMENT_VIEW_HITS_SORTED}) {
    SCOPED_TRACE(mode);
    StartOver();
    ShowRecords({"a", "red"});
    Reopen();
    Sample().RunQuery("red");
    ASSERT_DONE(Document_SetViewRecords(window_, mode));
    // "red" is the second of all records but the only hit, so its index depends on the view.
    const uint32_t red = mode == DOCUMENT_VIEW_ALL ? 1 : 0;
    SetCaret(red, 3);
    // Locks "red" before the other process saves. The order of these two steps creates the
    // situation in which the window isn't told about the new record.
    TypeCharacters("x");
    ASSERT_EQ(other.RunStep(0), TAV_OK);
    SetCaret(red, 0);
    ASSERT_DONE(Document_InsertA(window_, "new\f", 0));
    Save();
    Document_Refresh(window_);
    EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "theirs|", "new|", "redx|"));
  }
}

// The window's indexes count just the records shown. Each edit in a filtered view must reach the
// right record and leave hidden ones, including one with waiting text, as they are.
TEST_F(WritingBackTest, EditingFilteredViewDoesNotChangeOtherRecords) {
  for (const uint32_t mode : {DOCUMENT_VIEW_HITS, DOCUMENT_VIEW_HITS_SORTED, DOCUMENT_VIEW_TAGGED}) {
    SCOPED_TRACE(mode);
    StartOver();
    ShowRecords({"x", "red one", "y", "red two", "z"});
    Sample().RunQuery("red");
    // Tags the same two records that the query finds, so all three views show the same texts and
    // can share the expectations below.
    for (const uint32_t index : {1u, 3u}) {
      SetCaret(index, 0);
      ASSERT_DONE(Document_SetTagRecord(window_, 1));
    }
    SetCaret(0, 1);
    TypeCharacters("x");  // after changing the view mode, the page doesn't contain this record
    ASSERT_DONE(Document_SetViewRecords(window_, mode));
    ASSERT_THAT(GetVisibleTexts(), Not(Contains("xx")));
    SetCaret(0, 4);
    ASSERT_DONE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD));
    TypeCharacters("a");
    EXPECT_THAT(GetStoredTexts(), ElementsAre("xx|", "red |", "aone|", "y|", "red two|", "z|"));
    // The order isn't compared, because it may differ in the sorted view.
    EXPECT_THAT(DescribeTexts(ReadWindowRecords(window_)),
                testing::UnorderedElementsAre("red |", "aone|", "red two|"));
    // The join below depends on "aone" being directly above "red two", which the sorted view
    // doesn't promise.
    if (mode == DOCUMENT_VIEW_HITS_SORTED) continue;
    SetCaret(2, 0);
    PressAndReleaseKey(VK_BACK);
    // The hidden "y" lies between the joined records. The result stays in the lower one's place,
    // so "aone" disappears from above "y", and undo has to put it back there.
    EXPECT_THAT(GetStoredTexts(), ElementsAre("xx|", "red |", "y|", "aonered two|", "z|"));
    ASSERT_DONE(Document_Undo(window_));
    EXPECT_THAT(GetStoredTexts(), ElementsAre("xx|", "red |", "aone|", "y|", "red two|", "z|"));
    EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_ERROR), IsEmpty());
  }
}

// Undo steps belong to the set of records shown. Switching views puts them aside instead of
// deleting them, and switching back makes them usable again.
TEST_F(WritingBackTest, UndoStepsAreKeptWhileOtherRecordsAreShown) {
  ShowRecords({"a", "b", "c"});
  SetCaret(2, 0);
  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  SetCaret(1, 1);
  const auto typeAndShowTagged = [&] {
    TypeCharacters("x");
    ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED));
    EXPECT_THAT(GetVisibleTexts(), ElementsAre("c"));
    EXPECT_FALSE(Document_CanUndo(window_));
  };
  typeAndShowTagged();
  // Moves "b" down by one while it is hidden, so the kept step must find its record again without
  // relying on the index.
  Sample().InsertRecordAfter(0, "another window's");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "another window's|", "b|", "c|"));

  typeAndShowTagged();
  // An edit made in the other view ends the kept steps. Even after switching back, neither the "x"
  // nor this "y" can be undone.
  TypeCharacters("y");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
  EXPECT_FALSE(Document_CanUndo(window_));
}

// Kept steps must be dropped if their text has changed in the meantime. Undoing the three
// characters "xyz" by position would now take "new" away from "new text b".
TEST_F(WritingBackTest, UndoKeepsTextThatAnotherWindowChangedWhileItWasHidden) {
  ShowRecords({"a", "b"});
  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  SetCaret(1, 0);
  TypeCharacters("xyz");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED));
  const ZWND other = OpenDocument();
  ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
  // The switch of views above has written "xyzb", so the other window finds it in record 1 and can
  // replace its first three characters.
  Document_SetSelection(other, 1, 3, 1, 0);
  ASSERT_DONE(Document_InsertA(other, "new text ", 0));
  ASSERT_DONE(Document_Flush(other));
  ASSERT_DONE(Document_SetBinderPage(other, nullptr));
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
  EXPECT_FALSE(Document_CanUndo(window_));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a|", "new text b|"));
}

TEST_F(WritingBackTest, UndoListCanBeClearedWhileOtherRecordsAreShown) {
  ShowRecords({"a", "b"});
  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  TypeCharacters("x");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED));
  // The inner call runs first, clears the list by allowing 0 steps and returns the previous limit,
  // which the outer call sets again. The steps put aside for the other view must be cleared as
  // well.
  Document_SetUndoLevels(window_, Document_SetUndoLevels(window_, 0));
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
  EXPECT_FALSE(Document_CanUndo(window_));
}

// Deletes across three records that have hidden ones between them. Undo must return each to its
// own gap, not put them all in one place.
TEST_F(WritingBackTest, UndoRestoresRecordsBetweenThoseOutsideOfPage) {
  for (const uint32_t mode : {DOCUMENT_VIEW_HITS, DOCUMENT_VIEW_HITS_SORTED, DOCUMENT_VIEW_TAGGED}) {
    SCOPED_TRACE(mode);
    StartOver();
    ShowRecords({"red 1", "2", "3", "red 4", "5", "6", "red 7", "8", "9"});
    Sample().RunQuery("red");
    for (const uint32_t index : {0u, 3u, 6u}) {
      SetCaret(index, 0);
      ASSERT_DONE(Document_SetTagRecord(window_, 1));
    }
    ASSERT_DONE(Document_SetViewRecords(window_, mode));
    const Texts before = DescribeStoredRecords();
    Document_SetSelection(window_, 0, 2, 2, 2);
    ASSERT_DONE(Document_Delete(window_, 1, 1));
    // Three of the nine records are joined into one, which leaves seven.
    EXPECT_EQ(DescribeStoredRecords().size(), 7u);
    // Inserts a hidden record and removes it again. The number of records is as before, but the
    // window has had to follow both changes between the deletion and its undo.
    Sample().InsertRecordAfter(0, "another window's");
    Sample().Remove(1);
    ASSERT_DONE(Document_Undo(window_));
    EXPECT_EQ(DescribeStoredRecords(), before);
  }
}

// The second deletion starts where the first one ended, so its undo data refers to places that the
// first had already changed. The steps have to be undone from last to first to restore the order.
TEST_F(WritingBackTest, UndoingSeveralDeletionsOfHitsRestoresTheirOrder) {
  ShowRecords({"red 1", "red 2", "3", "red 4", "red 5", "6", "red 7"});
  const Texts before = DescribeStoredRecords();
  Sample().RunQuery("red");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // The first selection ends at the start of "red 5" and removes "red 2" and "red 4". After that,
  // index 2 is "red 7", and the second selection reaches to its end.
  for (const Position& end : {Position{3, 0}, Position{2, 5}}) {
    Document_SetSelection(window_, end.record, end.offset, 1, 0);
    ASSERT_DONE(Document_Delete(window_, 1, 1));
  }
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), before);
}

// Replaces text from behind "re" in "red 1" to behind "re" in "red 5". Both new records end up
// where "red 5" was, below the hidden "4", so undo also has to move "red 1" back to the top.
TEST_F(WritingBackTest, UndoRestoresHitsWhereTheyWereBeforeNewRecordsReplacedThem) {
  ShowRecords({"red 1", "2", "red 3", "4", "red 5", "6"});
  const Texts before = DescribeStoredRecords();
  Sample().RunQuery("red");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  Document_SetSelection(window_, 2, 2, 0, 2);
  ASSERT_DONE(Document_InsertA(window_, "new\ftext", 0));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("2|", "4|", "renew|", "textd 5|", "6|"));
  // One call takes back the whole replacement, that is both the deletion and the insertion.
  ASSERT_DONE(Document_UndoCommand(window_));
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(WritingBackTest, RecordStaysInItsPlaceIfHitsBelowItAreDeleted) {
  ShowRecords({"red 1", "2", "red 3", "4", "red 5", "6"});
  const Texts before = DescribeStoredRecords();
  Sample().RunQuery("red");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // The selection starts behind the last character of "red 1" and ends behind that of "red 5", so
  // the text of the first record doesn't change. It therefore stays above "2" instead of moving
  // down to the last selected hit.
  Document_SetSelection(window_, 2, 5, 0, 5);
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("red 1|", "2|", "4|", "6|"));
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_EQ(DescribeStoredRecords(), before);
}

// With nothing tagged, the view is empty, and typing has to create a record. It goes to the top of
// the infobase.
TEST_F(WritingBackTest, EmptyPageGetsFirstRecordAndCheckedBranchesAreNotJoined) {
  ShowRecords({"x"});
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED));
  TypeCharacters("new");
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("new"));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("new|", "x|"));

  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_CHECKED));
  ASSERT_DONE(Document_InsertA(window_, "a\fb", 0));
  SetCaret(1, 0);
  // Joining across hidden records is refused in the checked branches, although it works among hits
  // and tagged records.
  EXPECT_NE(Document_Delete(window_, 1, 0), 0);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kHiddenRecordsBetween, "zrcenu4"));
}

// Tags are no part of the text, so they can be set in a read-only window. Clearing them must
// neither lose the unwritten "x" nor change the view while all records are shown.
TEST_F(WritingBackTest, TagsNeedNoRightAndClearingThemKeepsViewAndText) {
  ShowRecords({"a", "b", "c"});
  ASSERT_DONE(Document_ClearAllTagRecords(window_));
  TypeCharacters("x");
  Document_SetReadOnly(window_, 1);
  Document_SetSelection(window_, 1, 0, 0, 0);
  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  EXPECT_EQ(Document_GetTagRecordState(window_), 1);
  ASSERT_DONE(Document_ClearAllTagRecords(window_));
  EXPECT_EQ(Document_GetTagRecordState(window_), 0);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("xa", "b", "c"));

  ASSERT_DONE(Document_SetTagRecord(window_, 1));
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED));
  SetCaret(0, 0);
  // Untagging a record while only tagged ones are shown must leave the window and its page with
  // the same list of records. Clearing all tags then empties the view.
  ASSERT_DONE(Document_SetTagRecord(window_, 0));
  EXPECT_EQ(DescribeTexts(ReadWindowRecords(window_)), DescribeTexts(ReadPageRecords(Sample().page)));
  ASSERT_DONE(Document_ClearAllTagRecords(window_));
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
}

// Every edit made through the shadow's page has to stay in the shadow, even after it has been
// saved, while the master's records remain identical.
TEST_F(WritingBackTest, ChangesInShadowDoNotChangeMaster) {
  ShowRecords({"one", "two", "three"});
  Reopen();
  const Texts first = DescribeStoredRecords();
  MakeShadow();
  SampleInfobase shadow("mine.sdw", SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, shadow.page));
  TypeCharacters("x");
  SetCaret(2, 0);
  PressAndReleaseKey(VK_BACK);
  EXPECT_EQ(Document_Undo(window_), 0);
  // The join has been undone, and the restored record must have its old ID. With a new one, it
  // would no longer correspond to the master's record.
  EXPECT_EQ(shadow.GetRecordId(1), Sample().GetRecordId(1));
  SetCaret(2, 2);
  PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  EXPECT_EQ(Document_SetBinderPage(window_, Sample().page), 0);
  RequireSuccess(Tav_CommitA(shadow.infobase, nullptr, nullptr));
  EXPECT_THAT(DescribeTexts(ReadPageRecords(shadow.page)), ElementsAre("xone|", "two|", "th|", "ree|"));
  EXPECT_EQ(DescribeStoredRecords(), first);
}

// Users who share a shadow need the same protection as users of a master: an outdated record can't
// be deleted, and a conflict keeps both texts.
TEST_F(WritingBackTest, UsersOfShadowDoNotOverwriteEachOther) {
  std::optional<SampleInfobase> theirs;
  const auto rewrite = [&](uint32_t index) {
    return [&, index] {
      if (!theirs) theirs.emplace("mine.sdw", SampleInfobase::Existing{});
      theirs->ReplaceRecord(index, "theirs");
      return Tav_CommitA(theirs->infobase, nullptr, nullptr);
    };
  };
  platform::TestProcess other({rewrite(0), rewrite(1)});
  ShowRecords({"a", "b"});
  Reopen();
  MakeShadow();
  SampleInfobase shadow("mine.sdw", SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, shadow.page));
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("a", "b"));
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  EXPECT_EQ(Document_Delete(window_, 1, 1), ZRCTRL_REFUSED);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("theirs", "b"));

  SetCaret(1, 0);
  TypeCharacters("mine ");
  // Gives up the lock on "b" while "mine " is still waiting, so that the other process can replace
  // the record.
  RequireSuccess(Tav_CommitA(shadow.infobase, nullptr, nullptr));
  ASSERT_EQ(other.RunStep(1), TAV_OK);
  EXPECT_NE(Document_Flush(window_), 0);
  ASSERT_DONE(Document_SettleConflict(window_, 1));
  EXPECT_THAT(DescribeTexts(ReadWindowRecords(window_)), ElementsAre("theirs|", "theirs|", "mine b|"));
  ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
}

// Changes that were undone must not count as the reader's own. Otherwise, reconciling would keep
// the old text next to the new edition, as it does for edited records. Only the added record "my
// own" may survive. The formats, the group and the table make the restoration harder than plain
// text would.
TEST_F(WritingBackTest, NextEditionReplacesTextWithUndoneChanges) {
  Sample().AddGroup("Old");
  ShowRecords(
      {"{heading}{char bold=1}one{/heading}{group Old}", "two", "{table cols=1440,1440}a{c}b{/table}three"});
  Reopen();
  MakeShadow();
  std::optional<SampleInfobase> shadow(std::in_place, "mine.sdw", SampleInfobase::Existing{});
  shadow->InsertRecordAfter(1, "my own");
  ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
  SelectAll();
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  ASSERT_DONE(Document_Undo(window_));
  TypeCharacters("x");
  ASSERT_DONE(Document_Undo(window_));
  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
  // The shadow is closed while the master gets its new edition and is opened again afterwards for
  // reconciling.
  shadow.reset();

  for (const uint32_t index : {0u, 1u, 2u}) Sample().ReplaceRecord(index, "new " + std::to_string(index));
  Save();
  shadow.emplace("mine.sdw", SampleInfobase::Existing{});
  RequireSuccess(Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
  EXPECT_THAT(DescribeTexts(ReadPageRecords(shadow->page)),
              ElementsAre("new 0|", "new 1|", "my own|", "new 2|"));
}

// The reader's waiting text has no record left to go to, because the master's deletion shows
// through in the shadow. Keeping it creates a new record in the same place.
TEST_F(WritingBackTest, KeepsTextTypedInRecordDeletedByMaster) {
  ShowRecords({"a", "b", "c"});
  Reopen();
  MakeShadow();
  SampleInfobase shadow("mine.sdw", SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, shadow.page));
  SetCaret(1, 0);
  TypeCharacters("mine ");
  Sample().Remove(1);
  Save();
  EXPECT_NE(Document_Flush(window_), 0);
  EXPECT_EQ(Conflict(), "mine ");
  ASSERT_DONE(Document_SettleConflict(window_, 1));
  RequireSuccess(Tav_RefreshInfobase(shadow.infobase));
  EXPECT_THAT(DescribeTexts(ReadPageRecords(shadow.page)), ElementsAre("a|", "mine b|", "c|"));
  ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
}

// Locking a record in a shadow doesn't prevent changes to this record in the master.
TEST_F(WritingBackTest, ReconcilingReportsChangesThatReaderHasNotSeen) {
  const std::function<void()> type = [&] { TypeCharacters("mine "); };
  const std::function<void()> remove = [&] {
    Document_SetSelection(window_, 1, 0, 0, 0);
    ASSERT_DONE(Document_Delete(window_, 1, 1));
  };
  const std::function<void()> split = [&] {
    ASSERT_DONE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD));
  };
  const std::function<void()> undo = [&] { UndoAll(); };
  const std::tuple<std::function<void()>, std::function<void()>, const char*> cases[] = {
      {type, type, "mine mine one|one|new|"},
      {type, split, "new|"},
      {type, undo, "new|"},
      {remove, undo, "new|"}};
  for (const auto& [before, after, outcome] : cases) {
    StartOver();
    ShowRecords({"one", "two"});
    Reopen();
    MakeShadow();
    std::optional<SampleInfobase> shadow(std::in_place, "mine.sdw", SampleInfobase::Existing{});
    ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
    before();
    Sample().ReplaceRecord(0, "new");
    Save();
    after();
    ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
    RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
    shadow.emplace("mine.sdw", SampleInfobase::Existing{});
    RequireSuccess(Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
    EXPECT_THAT(DescribeTexts(ReadPageRecords(shadow->page)), Contains(outcome));
  }
}

// Items used in the shadow must remain usable after the master has deleted them, and they get a
// name that says so. Unused ones disappear with the master's.
TEST_F(WritingBackTest, KeepsUsedHighlightersAndGroupsMissingInNextEdition) {
  for (const char* name : {"Pen", "Unused"}) Sample().AddHighlighter(name, "underline=1");
  Sample().AddGroup("Urgent");
  const tagTAVID pen = Sample().names["Pen"], urgent = Sample().names["Urgent"];
  ShowRecords({"one", "two"});
  Reopen();
  MakeShadow();
  std::optional<SampleInfobase> shadow(std::in_place, "mine.sdw", SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
  Select(0, 3);
  ASSERT_DONE(Document_SetHighlighter(window_, &pen));
  ASSERT_DONE(Document_AddGroups(window_, &urgent, 1));
  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
  for (const char* name : {"Pen", "Unused"}) RequireSuccess(Tav_RemoveHighlighterA(Sample().infobase, name));
  RequireSuccess(Tav_RemoveGroupA(Sample().infobase, "Urgent"));

  // The second edition checks that a kept item survives again and that the addition to its name
  // isn't appended twice.
  for (int edition = 0; edition < 2; ++edition) {
    Sample().ReplaceRecord(1, "edition " + std::to_string(edition));
    Save();
    // The old object is destroyed before the new one opens the file. This is possible because the
    // window has already been moved to the master's page.
    shadow.emplace("mine.sdw", SampleInfobase::Existing{});
    RequireSuccess(Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
    RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
    char name[TAV_NAME_SIZE];
    tagTAVCHARA format{sizeof format};
    RequireSuccess(Tav_GetHighlighterNameA(shadow->infobase, &pen, name));
    RequireSuccess(Tav_ReadHighlighterA(shadow->infobase, &pen, &format));
    EXPECT_STREQ(name, "Pen (Deleted in Master)");
    EXPECT_TRUE(format.underline);
    // The asterisk lets the queries match the extended names. One hit each shows that the record
    // still uses the highlighter and the group.
    for (const char* query : {"[highlighter,Pen*]", "[group,Urgent*]"}) {
      shadow->RunQuery(query);
      tagTAVCOUNT count{sizeof count};
      RequireSuccess(Tav_GetCount(shadow->page, &count));
      EXPECT_EQ(count.hits, 1u) << query;
    }
    EXPECT_NE(Tav_GetHighlighterIDA(shadow->infobase, "Unused (Deleted in Master)", nullptr), TAV_OK);
  }
}

// Each version of the text keeps its own formats, even if another version ends without closing its formats.
TEST_F(WritingBackTest, ReconciledVersionsKeepTheirOwnFormats) {
  Sample().AddHighlighter("Pen", "underline=1");
  Sample().AddField("Law", "");
  Sample().AddCharStyle("Strong", "bold=1");
  const tagTAVID pen = Sample().names["Pen"], law = Sample().names["Law"], strong = Sample().names["Strong"];
  ShowRecords({"one two"});
  Reopen();
  MakeShadow();
  std::optional<SampleInfobase> shadow(std::in_place, "mine.sdw", SampleInfobase::Existing{});
  ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
  SelectAll();
  ASSERT_DONE(Document_SetHighlighter(window_, &pen));
  ASSERT_DONE(Document_AddFields(window_, &law, 1));
  ASSERT_DONE(Document_SetCharStyle(window_, &strong));
  SetCaret(0, 3);
  // The end of the record now has the same formats as its text.
  ASSERT_DONE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD));
  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
  Sample().ReplaceRecord(0, "{highlighter Pen}new{/highlighter Pen}");
  Save();
  shadow.emplace("mine.sdw", SampleInfobase::Existing{});
  RequireSuccess(Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
  const Record merged = ReadPageRecords(shadow->page).front();
  ASSERT_EQ(DescribeText(merged), "one|one two|new|");
  // Each offset is the start of a version: "one|" takes up 0 to 3 and "one two|" 4 to 11, so "new"
  // starts at 12. The first has all three formats, the second has none, and the third has just the
  // master's highlighter.
  for (const uint32_t offset : {0u, 4u, 12u}) {
    const CharAttributes& attributes = *merged.Locate(offset).run->attributes;
    EXPECT_EQ(attributes.highlighter, offset == 4 ? tagTAVID{} : pen);
    EXPECT_EQ(attributes.style, offset == 0 ? strong : tagTAVID{});
    EXPECT_EQ(std::ranges::count(attributes.fields, law), offset == 0);
  }
}

// When records are joined, one of them is deleted, but its text is still displayed.
TEST_F(WritingBackTest, ReconcilingShowsChangesOfJoinedAndMovedText) {
  const std::function<void()> join = [&] {
    SetCaret(1, 0);
    ASSERT_DONE(Document_Delete(window_, 1, 0));
  };
  const std::function<void()> move = [&] {
    Document_SetSelection(window_, 1, 0, 0, 0);
    ASSERT_DONE(Document_Cut(window_));
    SetCaret(1, 0);
    ASSERT_DONE(Document_Paste(window_, 0, 0));
  };
  const std::function<void()> remove = [&] {
    Document_SetSelection(window_, 1, 0, 0, 0);
    ASSERT_DONE(Document_Delete(window_, 1, 1));
  };
  const std::function<void()> change = [&] { Sample().ReplaceRecord(0, "Dogs on a lead."); };
  const std::function<void()> repeal = [&] { Sample().Remove(0); };
  const std::function<void()> changeOther = [&] { Sample().ReplaceRecord(2, "closed"); };
  const std::string joined = "No dogs in the park.No fires at night.|";
  // The joined text is in the second record. Below it are the old and the new version of that
  // record, which are equal because the master changed only the first one.
  const std::string merged = joined + "No fires at night.|No fires at night.|";
  const std::tuple<std::function<void()>, std::function<void()>, Texts> cases[] = {
      {join, change, {"Dogs on a lead.|", merged, "end|"}},
      {join, repeal, {merged, "end|"}},
      {join, changeOther, {joined, "closed|"}},
      {move, change, {"Dogs on a lead.|", "No fires at night.|", "No dogs in the park.|", "end|"}},
      {remove, change, {"No fires at night.|", "end|"}}};
  for (const auto& [read, edit, outcome] : cases) {
    // `read` stands for what the reader does in the shadow, and `edit` for what happens in the
    // master afterwards. The shadow is saved and closed in between, so the edit can't affect the
    // reader's work.
    StartOver();
    ShowRecords({"No dogs in the park.", "No fires at night.", "end"});
    Reopen();
    MakeShadow();
    std::optional<SampleInfobase> shadow(std::in_place, "mine.sdw", SampleInfobase::Existing{});
    ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
    read();
    ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
    RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
    edit();
    Save();
    shadow.emplace("mine.sdw", SampleInfobase::Existing{});
    RequireSuccess(Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
    EXPECT_EQ(DescribeTexts(ReadPageRecords(shadow->page)), outcome);
  }
}

// The window is told about "theirs" at a moment when it can neither write its own text nor find
// the record. It must try again later instead of keeping the outdated "two" on the screen.
TEST_F(WritingBackTest, ShowsTextWrittenAfterTemporaryFailure) {
  ShowRecords({"one", "two"});
  TypeCharacters("my ");
  Sample().ReplaceRecord(1, "theirs");
  ReadPageRecords(Sample().page);  // makes the manager keep the records in memory
  simulated = {.writesBeforeFailure = 0, .findsNoRecord = true};
  ProcessPendingEvents();
  simulated = {};
  EXPECT_THAT(GetStoredTexts(), ElementsAre("my one|", "theirs|"));
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("my one", "theirs"));
}

// While an infobase is being saved, it can't be read.
TEST_F(WritingBackTest, ShowsStoredTextAfterPaintingDuringSave) {
  ShowRecords(MakeNumberedRecords(20));
  Reopen();
  MakeShadow();
  SampleInfobase shadow("mine.sdw", SampleInfobase::Existing{});
  // Called while the infobase is being saved. Each call makes the window 40 units higher, from 160
  // to at most 280, so it has to paint rows that it hasn't loaded. The lambda captures nothing
  // because it must convert to a function pointer, so the window is passed as user data.
  const TavProgressProc paintAndGrow = [](void* user, uint32_t, const char*) {
    constexpr int32_t kHighest = 280;
    const ZWND window = static_cast<ZWND>(user);
    const ZSIZE size{348, std::min(Wnd_GetClientRect(window).bottom + 40, kHighest)};
    Wnd_Move(window, ZRECT::FromPositionAndSize({0, 0}, size));
    GetVisibleTexts(window);
    return 1;
  };
  const std::pair<SampleInfobase*, bool> cases[] = {
      {&shadow, false}, {&shadow, true}, {&Sample(), false}, {&Sample(), true}};
  for (const auto& [saved, isKnown] : cases) {
    Wnd_Move(window_, ZRECT::FromPositionAndSize({0, 0}, {348, 160}));
    ASSERT_DONE(Document_SetBinderPage(window_, saved->page));
    SetCaret(0, 0);
    TypeCharacters("mine");
    saved->ReplaceRecord(1, "theirs");
    // If the records are in the manager's memory, they can be read during the save.
    if (isKnown) ReadPageRecords(saved->page);
    RequireSuccess(Tav_CommitA(saved->infobase, paintAndGrow, window_));
    ProcessPendingEvents();
    ASSERT_DONE(Document_Flush(window_));
    Texts stored = DescribeTexts(ReadPageRecords(saved->otherPage));
    // Stored texts end with a paragraph mark that the visible ones lack.
    for (std::string& text : stored) text.pop_back();
    const Texts shown = GetVisibleTexts();
    // There are 20 records, so the window shows only the first of them. Requiring more than ten
    // makes sure that rows uncovered during the save are among those compared.
    EXPECT_GT(shown.size(), 10u);
    stored.resize(shown.size());
    EXPECT_EQ(shown, stored);
    EXPECT_THAT(stored.front(), StartsWith("mine"));
    EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_ERROR), IsEmpty());
  }
  // The shadow is destroyed when the test ends, before the fixture could take the page from the
  // window.
  Document_SetBinderPage(window_, nullptr);
}

// Another user edits while the window is working on a deletion of many records. A record that the
// user hasn't seen must never be deleted, and the selection must stay on the same text if records
// are inserted above it.
TEST_F(WritingBackTest, DeletesOnlySelectedTextWhileOthersEdit) {
  constexpr uint32_t kLast = 40;
  const auto select = [&] { Document_SetSelection(window_, kLast, 1, 1, 1); };
  ShowRecords(MakeNumberedRecords(kLast + 2));

  select();
  // The new record is inside the selection, from record 1 to record 40. The deletion is refused
  // and all 43 records remain.
  simulated.beforeReading = [&] { Sample().InsertRecordAfter(kLast / 2, "between"); };
  EXPECT_EQ(Document_Delete(window_, 1, 1), ZRCTRL_REFUSED);
  EXPECT_THAT(GetStoredTexts(), testing::SizeIs(kLast + 3));

  select();
  // The change comes just before the locks are taken, so what is cut must be the text as it is
  // once locked. Pasting it back has to produce "changed", not "r20".
  simulated.beforeLock = [&] { Sample().ReplaceRecord(kLast / 2, "changed"); };
  ASSERT_DONE(Document_Cut(window_));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts(),
              testing::AllOf(testing::SizeIs(kLast + 3), Contains("changed|"), Contains("between|")));

  select();
  simulated.beforeReading = [&] { Sample().InsertRecordAfter(0, "before"); };
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  // With "between" in the list, index 40 is "r39". The "r" left of "r1" is joined with "39", and
  // "before" is spared, because it was inserted above the selection and only shifted it.
  EXPECT_THAT(GetStoredTexts(), ElementsAre("r0|", "before|", "r39|", "r40|", "r41|"));
}

}  // namespace
}  // namespace document
