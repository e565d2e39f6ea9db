// Tests how the document window follows changes that are made outside of it.
#include "common/test_message_matching.h"
#include "controls/document/tests/editing_test.h"
#include "controls/document/view/strings.enu.h"

namespace document {
namespace {

using common::HasMessage;

using PageChanges = DocumentTest;

constexpr uint32_t kSharedWriting = 2;

// Repeats random changes on a plain list and predicts from it what the window shows. The fixed
// seed makes a failing step repeatable.
TEST_F(PageChanges, WindowMatchesPlainListAfterRandomChanges) {
  Texts list = MakeNumberedRecords(30);
  ShowRecords(list);
  std::mt19937 random(1);
  for (int step = 0; step < 300; ++step) {
    SCOPED_TRACE("step " + std::to_string(step));
    const auto any = [&] { return static_cast<uint32_t>(random() % list.size()); };
    if (step % 3 == 0) SetCaret(any(), 1);
    if (step % 4 == 0) ScrollToThumb(static_cast<int32_t>(random() % DOCUMENT_SCROLL_RANGE));
    // Read after the caret and the scroll position were moved, because the predictions below start
    // from here.
    uint32_t top = Document_GetTopVisibleRecord(window_), caret = Document_GetCaretRecord(window_);
    for (uint32_t changes = 1 + random() % 3; changes > 0; --changes) {
      const uint32_t index = any(), kind = random() % 3;
      const std::string text = "n" + std::to_string(step);
      if (kind == 0) {
        Sample().InsertRecordAfter(index, text);
        list.insert(list.begin() + index + 1, text);
        // The new record comes after `index`, so only later records move. With index 4, a caret in
        // record 4 stays and one in record 5 goes to 6.
        for (uint32_t* kept : {&top, &caret}) *kept += *kept > index;
      } else if (kind == 1 && list.size() > 1) {
        Sample().Remove(index);
        list.erase(list.begin() + index);
        // If the kept record itself is removed, its index stays and now means the record that
        // followed. With a caret in record 5, removing 3 gives 4, but removing 5 gives 5.
        for (uint32_t* kept : {&top, &caret}) *kept -= *kept > index;
      } else {
        // Also reached when the last remaining record was chosen for removal. The list thus never
        // becomes empty, which `any` needs for its division.
        Sample().ReplaceRecord(index, list[index] = text);
      }
    }
    // Commits now and then, so that changes are followed both before and after a commit.
    if (step % 50 == 49) RequireSuccess(Tav_CommitA(Sample().infobase, nullptr, nullptr));
    const auto count = static_cast<uint32_t>(list.size());
    // Ten records fit in the window, and it doesn't scroll past the end. With 25 records the top
    // is at most 15, with 6 it is 0.
    top = std::min(top, count - std::min(count, 10u));
    ASSERT_EQ(GetVisibleTexts(), Texts(list.begin() + top, list.begin() + std::min(top + 10, count)));
    ASSERT_EQ(Document_GetRecordCount(window_), count);
    ASSERT_EQ(Document_GetCaretRecord(window_), std::min(caret, count - 1));
  }
}

TEST_F(PageChanges, AreAppliedAfterManagerHasReturned) {
  ShowRecords(MakeNumberedRecords(30));
  Sample().Remove(0);
  // The removal alone must not cause the event yet. It arrives when pending events are processed.
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_VPOSITION), IsEmpty());
  ProcessPendingEvents();
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_VPOSITION), ElementsAre("0 0"));
}

TEST_F(PageChanges, ViewModesKeepPosition) {
  Texts records = MakeNumberedRecords(200);
  // Makes 50 of the 200 records hits. Record 100 becomes number 25 among the hits, which is the
  // caret expected below.
  for (size_t i = 0; i < records.size(); i += 4) records[i] += " cat";
  ShowRecords(records);
  Sample().RunQuery("cat");
  SetCaret(100, 2);
  // The thumb range covers indexes 0 to 199, so this brings record 96 to the top. It is a hit
  // itself and can stay there in the other view.
  ScrollToThumb(96 * DOCUMENT_SCROLL_RANGE / 199);
  ASSERT_EQ(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS), 0);
  EXPECT_EQ(Document_GetRecordCount(window_), 50u);
  EXPECT_EQ(GetVisibleTexts().front(), "r96 ");
  EXPECT_EQ(DescribeCaret(), "25:2");
  ASSERT_EQ(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL), 0);
  EXPECT_EQ(DescribeCaret(), "100:2");

  // Pairs of a view mode and its record count. The last one returns to all 200 records.
  for (const auto& [mode, count] : {std::pair(3u, 1u), {4, 50}, {5, 1}, {6, 1}, {7, 50}, {8, 50}, {1, 200}}) {
    ASSERT_EQ(Document_SetViewRecords(window_, mode), 0) << ZrCtrl_GetErrorA();
    EXPECT_EQ(Document_GetRecordCount(window_), count) << "mode " << mode;
  }
  Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS_SORTED);
  char description[128];
  const uint32_t size = Document_GetBinderPageDescriptionA(window_, sizeof description, description);
  // The returned size includes the terminating null.
  EXPECT_EQ(size, strlen(description) + 1);
  EXPECT_STREQ(
      description,
      "[sort,1000:[relevance]][include:[partition][hitrecords][fulltext][highlight][tag][isreconciled]]");
}

TEST_F(PageChanges, EmptyPageShowsOneEmptyRecord) {
  ShowRecords(MakeNumberedRecords(2));
  Sample().Remove(1);
  Sample().Remove(0);
  // An empty page invites the user to type, but not without the right to edit or in a read-only
  // window. The record count is 1 nevertheless.
  EXPECT_THAT(GetVisibleTexts(), ElementsAre(HasMessage(msg::kTypeHere, "zrcenu4")));
  simulated.rights = TAV_RIGHT_COPY;
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
  simulated = {};
  Document_SetReadOnly(window_, 1);
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
  EXPECT_EQ(Document_GetRecordCount(window_), 1u);
  EXPECT_EQ(Document_NextHit(window_), 1);
  tagTAVRECORD* record = nullptr;
  RequireSuccess(Tav_CreatePageRecord(Sample().otherPage, nullptr, nullptr, &record, nullptr));
  Sample().Write(record, "new");
  RequireSuccess(Tav_CloseRecord(record, nullptr));
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("new"));
}

TEST_F(PageChanges, RemovedPageIsUnbound) {
  ShowRecords(MakeNumberedRecords(3));
  RequireSuccess(Tav_RemovePage(Sample().page));
  // Drops the sample after its page was removed, so that the window has to have let go of both by
  // itself.
  sample_.reset();
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
  EXPECT_EQ(Document_GetBinderPage(window_), nullptr);
  EXPECT_EQ(Document_GetInfobase(window_), nullptr);
}

TEST_F(PageChanges, ClosedInfobaseIsUnbound) {
  ShowRecords(MakeNumberedRecords(3));
  sample_.reset();
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
  // Unbinding again after the infobase was closed still has to succeed.
  EXPECT_EQ(Document_SetBinderPage(window_, nullptr), 0);
}

TEST_F(PageChanges, SavedPositionMovesIfRecordsAreDeleted) {
  ShowRecords(MakeNumberedRecords(100));
  // The caret comes first in this call and the anchor second, so the selection runs upwards from
  // 54:2 to 52:1.
  Document_SetSelection(window_, 52, 1, 54, 2);
  ScrollToThumb(50 * DOCUMENT_SCROLL_RANGE / 99);
  tagDOCUMENTVIEWPOS place;
  Document_GetViewPos(window_, &place);
  const auto afterRemoving = [&](uint32_t index) {
    Sample().Remove(index);
    // Moves the caret away first, so that the expected position can only come from `place`, which
    // was saved before the first removal.
    SetCaret(0, 0);
    EXPECT_EQ(Document_SetViewPos(window_, &place), 0);
    return GetVisibleTexts().front() + " " + DescribeCaret();
  };
  // The removals add up. Without record 54 the anchor is lost and only the caret remains. Without
  // r50, the top falls back to the caret's record r52, now at index 51. Once that is gone too, the
  // view starts at the beginning.
  EXPECT_EQ(afterRemoving(99), "r50 54:2-52:1");
  EXPECT_EQ(afterRemoving(54), "r50 52:1");
  EXPECT_EQ(afterRemoving(50), "r52 51:1");
  EXPECT_EQ(afterRemoving(51), "r0 0:0");
}

TEST_F(PageChanges, SelectionFollowsTextWhenOthersEdit) {
  const std::string before = "one two three four";
  ShowRecords({before});
  struct Case {
    const char* now;
    std::string selected;  // expected selection; at first, "two three" is selected
  };
  const Case cases[] = {{"one two three four", "two three"},
                        {"zero one two three four", "two three"},
                        {"one two three and four", "two three"},
                        {"zero one two three four five", "two three"},
                        {"one two and three four", "two and three"},
                        {"1 two 3 four", "two 3"},
                        {"one four", ""},
                        {"", ""}};
  for (const auto& [now, selected] : cases) {
    Sample().ReplaceRecord(0, before);
    // The window must show the old text again before it is selected, or the offsets would refer to
    // the previous case.
    ProcessPendingEvents();
    Document_SetSelection(window_, 0, 13, 0, 4);
    Sample().ReplaceRecord(0, now);
    const uint32_t anchor = Document_GetAnchorPos(window_), caret = Document_GetCaretPos(window_);
    // Checked before the subtraction, which would wrap around for unsigned offsets. For "1 two 3
    // four", 2 and 7 give "two 3".
    ASSERT_LE(anchor, caret) << now;
    EXPECT_EQ(std::string(now).substr(anchor, caret - anchor), selected) << now;
  }
}

TEST_F(PageChanges, ChangedDefinitionsAreDisplayed) {
  Sample().AddLevel("Chapter", "");
  Sample().AddCharStyle("S", "bold=1");
  Sample().AddField("F", "");
  ShowRecords({"{level Chapter}{para left=300}{char bold=1}a", "{style S}{field F}b"});
  const tagTAVCHARA italic = ParseCharFormat("italic=1");
  RequireSuccess(Tav_WriteCharStyleA(Sample().infobase, &Sample().names["S"], &italic));
  // An indent of 300 twips is 20 pixels, so "a" stays at 24 + 20 = 44. The new 600 would put it at
  // 64.
  Sample().SetLevel(Sample().names["Chapter"], "italic=1", "left=600");
  // The heading keeps its own formats, which are bold and an indent of 300 twips.
  EXPECT_THAT(GetPaintedLines(window_),
              testing::IsSupersetOf({"text 44,12 a [bold italic]", "text 24,28 b [italic]"}));

  // Removed definitions must also disappear from what is reported at the caret, not just from the
  // painted text.
  SetCaret(1, 1);
  RequireSuccess(Tav_RemoveCharStyleA(Sample().infobase, "S"));
  RequireSuccess(Tav_RemoveFieldA(Sample().infobase, "F"));
  EXPECT_THAT(GetPaintedLines(window_), Contains("text 24,28 b"));
  tagTAVID style;
  EXPECT_EQ(Document_GetCharStyle(window_, &style), 0);
  EXPECT_EQ(Document_GetCaretFieldCount(window_), 0u);
}

TEST_F(PageChanges, RefreshLoadsChangesOfOtherUsers) {
  Sample().SetRecords(MakeNumberedRecords(3));
  // Closes the infobase, so that two sessions can open the same file with shared access.
  sample_.reset();
  tagTAVSESSION* sessions[2];
  tagTAV* infobases[2];
  for (int i = 0; i < 2; ++i) {
    const tagTAVOPENOPTIONSA options{.size = sizeof options, .access = kSharedWriting};
    RequireSuccess(Tav_CreateSession(&sessions[i]));
    RequireSuccess(Tav_OpenInfobaseA(sessions[i], "sample.tav", &options, &infobases[i]));
  }
  const char* const all = "[include:[universe][fulltext]]";
  tagTAVPAGE* page;
  tagTAVBINDER* binder;
  RequireSuccess(Tav_CreateBinderA(infobases[0], "", 1, &all, &page, &binder));
  Document_SetBinderPage(window_, page);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("r0", "r1", "r2"));
  tagTAVID id;
  ASSERT_EQ(Document_GetRecordID(window_, 1, &id), 0);
  RequireSuccess(Tav_DestroyRecord(infobases[1], &id));
  RequireSuccess(Tav_CommitA(infobases[1], nullptr, nullptr));
  // The window belongs to the first session, while the record was destroyed and committed in the
  // second. Refreshing has to bring that change over.
  ASSERT_EQ(Document_Refresh(window_), 0);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("r0", "r2"));
}

}  // namespace
}  // namespace document
