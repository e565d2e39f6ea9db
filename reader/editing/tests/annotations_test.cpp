/*
 * Runs the commands that attach notes, highlighters, fields, groups and bookmarks to text, and
 * checks the result by searching for it or by opening it again. Each test starts on the sample
 * infobase, places a selection or caret, and issues commands by name while dialogs are answered by
 * handlers registered beforehand. Hit counts of queries such as "[Group Kept]" serve as proof that
 * an annotation was added or removed. Notes are typed into a popup and have to be saved before
 * they can be read back.
 */
#include "reader/editing/tests/command_fixture.h"

namespace reader::test {
namespace {

class Annotations : public CommandTest {
 protected:
  Annotations() { StartOnSample(); }

  static void Pick(const char* command, int32_t number, const char* name) {
    // The handler has to be registered before the command runs, because it answers the dialog that
    // the command opens.
    ExpectDialog(number, [name](ZWND dialog) {
      Dlg_FocusControl(dialog, 186);
      TypeCharacters(name);
      ClickControl(dialog, kIdOk);
    });
    RunCommand(command);
  }

  // Returns the notes of the three paragraphs in the record kParagraphs.
  static Texts Notes() {
    Texts notes;
    // These are the starts of the paragraphs in "first", "second", "third": 5 characters and a
    // break give 6, and 6 more and a break give 13.
    for (const uint32_t offset : {0, 6, 13}) {
      SetCaret(kParagraphs, offset);
      RunCommand("Note");
      notes.push_back(GetShownText(GetPopupDocument()));
      Popup_CloseAll();
    }
    return notes;
  }
};

TEST_F(Annotations, NoteBelongsToOneParagraph) {
  SetCaret(kParagraphs, 0);
  RunCommand("Note");
  TypeCharacters("one");
  SavePopup();
  // The selection covers all three paragraphs, but its caret end, 15, is in the third one (13 to
  // 18), and that paragraph gets the note.
  Select(kParagraphs, 0, 15);
  RunCommand("Note");
  TypeCharacters("three");
  SavePopup();
  EXPECT_THAT(Notes(), ElementsAre("one", "", "three"));

  ZRECT paragraph;
  Document_GetRect(Text(), kParagraphs, 0, kParagraphs, 0, &paragraph);
  Select(kParagraphs, 0, 15);
  // A click in the margin beside the first paragraph opens that paragraph's note, although the
  // selection ends in the third. The caret is at the start of the note, so "just " comes before
  // "one".
  Click(Text(), {paragraph.left - Document_GetMargin(Text()) / 2, paragraph.Center().y});
  ASSERT_TRUE(Popup_GetHwnd());
  TypeCharacters("just ");
  SavePopup();
  EXPECT_THAT(Notes(), ElementsAre("just one", "", "three"));
  EXPECT_EQ(GetHitCount("[Note:just]"), 1);

  SetCaret(kParagraphs, 0);
  RunCommand("Remove Note");
  EXPECT_THAT(Notes(), ElementsAre("", "", "three"));
}

TEST_F(Annotations, NoteGetsFocusBackAfterMenuWasClosed) {
  SetCaret(kParagraphs, 0);
  RunCommand("Note");
  Wnd_Activate(Frame_GetWindow());  // a click on a menu does this
  // The focus returns to the note during idle processing; without this call, the typed text
  // wouldn't arrive there.
  RunIdleProcessing();
  TypeCharacters("one");
  SavePopup();
  EXPECT_THAT(Notes(), ElementsAre("one", "", ""));
}

TEST_F(Annotations, UnchangedNoteClosesWithoutQuestion) {
  SetCaret(kParagraphs, 0);
  RunCommand("Note");
  TypeCharacters("one");
  SavePopup();
  RunCommand("Note");
  TypeCharacters("x");
  // The text is now the same as the stored one, although it was edited in between. Closing must
  // succeed without a message box.
  PressAndReleaseKey(VK_BACK);
  EXPECT_TRUE(Popup_CloseAll());
  EXPECT_THAT(Notes(), ElementsAre("one", "", ""));
}

TEST_F(Annotations, NextHitFollowsHitWithNewNote) {
  ASSERT_TRUE(TavView_RunQuery(View(), "red or apples or pears", kAdvancedQuery));
  PressAndReleaseKey(VK_F3);
  const uint32_t hit = Document_GetCaretPos(Text());
  RunCommand("Note");
  TypeCharacters("mine");
  SavePopup();
  // Adding the note changes the record that contains the hit, but the caret must stay so that F3
  // continues from here.
  EXPECT_EQ(Document_GetCaretPos(Text()), hit);
  PressAndReleaseKey(VK_F3);
  EXPECT_GT(Document_GetCaretPos(Text()), hit);
}

TEST_F(Annotations, CanBeSearchedAndRemoved) {
  Select(kPlain, 4, 10);
  Pick("Highlighter", 135, "Yellow");
  Pick("Field", 132, "Author");
  EXPECT_EQ(GetHitCount("[Highlighter Yellow:apples] [Field Author:apples]"), 1);
  Select(kPlain, 4, 10);
  RunCommand("Remove Highlighter");
  ClickInNextDialog(134, 159);  // Remove All
  RunCommand("Remove Field");
  EXPECT_EQ(GetHitCount("[Highlighter Yellow:apples] or [Field Author:apples]"), 0);
}

TEST_F(Annotations, RemovesWholeFieldAndKeepsUndoSteps) {
  // This makes "Milxler" from "Miller", and leaves an undo step that the canceled dialog must not
  // discard.
  SetCaret(kMarked, 3);
  TypeCharacters("x");
  ClickInNextDialog(134, kIdCancel);
  RunCommand("Remove Field");
  EXPECT_TRUE(IsEnabled("Undo"));
  // Nothing is selected, only a caret inside the field, so the command has to find the field's
  // extent itself. The caret must not move.
  const auto remove = [] {
    SetCaret(kMarked, 4);
    ClickInNextDialog(134, kIdOk);
    RunCommand("Remove Field");
    EXPECT_EQ(Document_GetCaretPos(Text()), 4);
  };
  remove();
  RunCommand("Undo");
  // The query still finds "Milxler", so this undo reverted the removal and not the typing before
  // it.
  EXPECT_EQ(GetHitCount("[Field Author:Milxler]"), 1);
  remove();
  EXPECT_EQ(GetHitCount("[Field Author:Milxler]"), 0);
}

TEST_F(Annotations, AddsTaggedRecordsToGroupAndKeepsView) {
  for (const uint32_t record : {kPlain, kLast}) {
    SetCaret(record, 0);
    RunCommand("Tag");
  }
  Select(kParagraphs, 1, 3);
  Pick("Group", 138, "Kept");
  EXPECT_EQ(Document_GetViewRecords(Text()), DOCUMENT_VIEW_ALL);
  // The plus sign turns the enumerator into a plain uint32_t, so that both pairs have the same
  // type.
  EXPECT_EQ(std::pair(GetCurrentRecord(View()), Document_GetAnchorPos(Text())), std::pair(+kParagraphs, 1u));
  // These are the two tagged records and kMarked, which is in this group from the start. The
  // record with the caret isn't added, because tagged records take precedence.
  EXPECT_EQ(GetHitCount("[Group Kept]"), 3);
  ClickInNextDialog(140, kIdOk);
  RunCommand("Remove Group");
  EXPECT_EQ(GetHitCount("[Group Kept]"), 1);

  RunCommand("Clear All Tags");
  SetCaret(kPlain, 0);
  // Without tags, the command depends on the record at the caret, and kPlain has just left the
  // group.
  EXPECT_FALSE(IsEnabled("Remove Group"));
  Pick("Group", 138, "Kept");
  EXPECT_TRUE(IsEnabled("Remove Group"));
  EXPECT_EQ(GetHitCount("[Group Kept] apples"), 1);
}

TEST_F(Annotations, GoingToBookmarkShowsAllRecords) {
  const auto enter = [](const char* name) {
    ExpectDialog(125, [name](ZWND dialog) {
      PressAndReleaseKey('A', kCtrlModifier);
      TypeCharacters(name);
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Bookmark");
  };
  SetCaret(kParagraphs, 6);
  enter("Second");
  ASSERT_TRUE(TavView_Query(View(), "beets", kAdvancedQuery));
  // The word "beets" occurs in kLast but not in kParagraphs, so the bookmark's record is now
  // outside the view. Entering the existing name goes to the bookmark and has to bring all records
  // back.
  RunCommand("Records with Hits");
  enter("Second");
  EXPECT_EQ(Document_GetViewRecords(Text()), DOCUMENT_VIEW_ALL);
  EXPECT_EQ(std::pair(GetCurrentRecord(View()), Document_GetCaretPos(Text())), std::pair(+kParagraphs, 6u));
}

}  // namespace
}  // namespace reader::test
