// Tests where typed letters go: into the text or into the query box.
#include <QWindow>

#include "controls/document/testing/record_description.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"
#include "platform/desk/clipboard.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/view/tests/view_fixture.h"

namespace reader::test {
namespace {

// The tests type letters and then compare the query box and the stored text to see which of the
// two received them.
class QueryTypingTest : public ViewTest {
 protected:
  // Pending changes are flushed first, because the records are read from the page and not from the
  // window. Each record becomes one line, so texts taken at different times can be compared as a
  // whole.
  static std::string GetStoredText() {
    RequireSuccess(Document_Flush(Text()));
    document::TokenToRecordConverter builder(document::TokenOrder::kRange);
    RequireSuccess(Tav_ReadPageRecordsA(GetViewData().documentPage, 0,
                                        GetCount(GetViewData().documentPage).view,
                                        document::TokenToRecordConverter::OnToken, &builder));
    std::string all;
    const auto records = builder.FinishFragment();
    for (const document::Record& record : *records) all += DescribeText(record) + '\n';
    return all;
  }

  static void SelectWord() { Document_SetSelection(Text(), 1, 0, 1, 3); }

  // Types a note or a popup into its window and saves it.
  static void WritePopup(const char* command) {
    RunCommand(command);
    TypeCharacters("mine");
    // Escape closes the window and thereby asks whether to save, so the answer must be prepared
    // before the key.
    ExpectMessageBox("Yes");
    PressAndReleaseKey(VK_ESCAPE);
  }

  // Returns the state of the command's button after the toolbars have been updated.
  static bool IsButtonEnabled(uint32_t command) {
    shell::Frame_UpdateToolBars();
    return Wnd_IsEnabled(Wnd_FindById(Frame_GetWindow(), static_cast<int32_t>(command)));
  }
};

// Runs each event in three situations, types "ap" and checks where the letters arrive. The table
// below is the specification: a new command that moves the user between searching and writing
// belongs there.
TEST_F(QueryTypingTest, LastActionDecidesWhereTypedLettersGo) {
  // Declared outside the block, which ends the use of the sample book before the reader opens the
  // file.
  tagTAVID yellow{};
  {
    document::SampleInfobase book("book.tav");
    book.AddLevel("Part", "bold=1");
    for (const char* field : {"Author", "Note", "Popup"}) book.AddField(field, "");
    book.AddGroup("Kept");
    book.AddHighlighter("Yellow", "bold=1");
    book.AddParaStyle("Quote", "");
    book.AddPicture("Apple", 100, 100);
    book.SetRecords({"{level Part}{heading}Fruit{/heading}", "red apples", "green pears", "red beets"});
    yellow = book.names["Yellow"];
  }
  Start("book.tav");

  // `kBox` and `kText` hold whatever happened before. With `kTextOnlyIfWriting`, the letters reach
  // the text only if the user had already typed there. `kAsBefore` means that the event decides
  // nothing: after a search they go to the box, after an arrow or typing into the text.
  enum Goal { kBox, kText, kTextOnlyIfWriting, kAsBefore };
  struct Event {
    const char* name;
    Goal goal;
    std::function<void()> happens;
  };
  const auto press = [](uint32_t key, uint32_t modifiers = 0) {
    return [=] { PressAndReleaseKey(key, modifiers); };
  };
  const auto command = [](const char* name) { return [=] { RunCommand(name); }; };
  const auto choose = [&](const char* name, int32_t number, const char* item) {
    return [=] {
      SelectWord();
      ExpectDialog(number, [=](ZWND dialog) {
        // With an empty `item`, the dialog is confirmed just as it opens.
        if (*item) Dlg_FocusControl(dialog, 186), TypeCharacters(item);
        ClickControl(dialog, kIdOk);
      });
      RunCommand(name);
    };
  };
  const auto drag = [] {
    ZRECT word;
    Document_GetRect(Text(), 1, 0, 1, 3, &word);
    Drag(Text(), {word.left, word.Center().y}, {word.right, word.Center().y});
  };
  const auto click = [] { Click(Text(), {20, 40}); };
  const auto inPane = [](const char* pane) {
    return [=] { RunCommand(pane), PressAndReleaseKey(VK_RETURN); };
  };
  const Event events[] = {
      {"a search", kBox, [] { RunTypedQuery("apples"); }},
      {"one without hits", kBox, [] { ExpectMessageBox(), RunTypedQuery("nothing"); }},
      {"Next Hit", kBox, press(VK_F3)},
      {"Previous Hit", kBox, [] { PressAndReleaseKey(VK_F3), PressAndReleaseKey(VK_F3, kShiftModifier); }},
      {"the hit list", kBox, inPane("View HitList")},
      {"a click in the hit list", kBox,
       [] {
         Click(GetViewData().hitList, {20, 30});
       }},
      {"the pen", kBox, [=] { GetViewData().highlighter = yellow, GetViewData().penFlags = kPenOn, drag(); }},
      {"a click and a note", kBox, [=] { click(), WritePopup("Note"); }},

      {"a note", kTextOnlyIfWriting, [] { WritePopup("Note"); }},
      {"a note that was only read", kTextOnlyIfWriting, [] { RunCommand("Note"), Popup_CloseAll(); }},
      {"the button of the pen", kTextOnlyIfWriting,
       [=] {
         GetViewData().highlighter = yellow;
         // Idle processing comes between choosing the highlighter and the click, so that the
         // toolbar can take up the new state.
         RunIdleProcessing();
         SelectWord();
         ClickControl(Wnd_FindById(Frame_GetWindow(), msg::kCmdHighlighterControl), 1);
       }},
      {"Highlighter", kTextOnlyIfWriting, choose("Highlighter", 135, "Yellow")},
      {"Group", kTextOnlyIfWriting, choose("Group", 138, "Kept")},
      {"Bookmark", kTextOnlyIfWriting, choose("Bookmark", 125, "")},

      {"a click", kText, click},
      {"a selection", kText, drag},
      {"an arrow", kText, press(VK_LEFT)},
      {"Home", kText, press(VK_HOME)},
      {"End", kText, press(VK_END)},
      {"Delete", kText, press(VK_DELETE)},
      {"Cut", kText, [=] { SelectWord(), PressAndReleaseKey('X', kCtrlModifier); }},
      {"Paste", kText, press('V', kCtrlModifier)},
      {"a line break", kText, command("Line Break")},
      {"a table", kText, choose("Insert Table", 113, "")},
      {"a row", kText, [] { Document_InsertTable(Text(), 1, 1), RunCommand("Insert Row"); }},
      {"a column", kText, [] { Document_InsertTable(Text(), 1, 1), RunCommand("Insert Column"); }},
      {"a link", kText,
       [] {
         ExpectDialog(10024, [](ZWND dialog) {
           TypeInto(dialog, 100, "http://a.example");
           ClickControl(dialog, kIdOk);
         });
         RunCommand("Web Link");
       }},
      {"a popup", kText, [] { WritePopup("Popup Link"); }},
      {"Field", kText, choose("Field", 132, "Author")},
      {"Bold", kText, command("Bold")},
      {"Align Center", kText, command("Align Center")},
      {"Styles", kText, choose("Style", 10010, "Quote")},
      {"a picture", kText, choose("Picture", 10014, "Apple")},
      {"a note opened", kText, command("Note")},

      {"Page Down", kAsBefore, press(VK_NEXT)},
      {"Page Up", kAsBefore, press(VK_PRIOR)},
      {"Ctrl+Home", kAsBefore, press(VK_HOME, kCtrlModifier)},
      {"Ctrl+End", kAsBefore, press(VK_END, kCtrlModifier)},
      {"Save", kAsBefore, command("Save")},
      {"Select All and Copy", kAsBefore,
       [] { PressAndReleaseKey('A', kCtrlModifier), PressAndReleaseKey('C', kCtrlModifier); }},
      {"Undo", kAsBefore, [] { Document_InsertA(Text(), "x", 1), PressAndReleaseKey('Z', kCtrlModifier); }},
      {"Refresh", kAsBefore, command("Refresh")},
      {"Go Back", kAsBefore, command("Go Back")},
      {"the contents", kAsBefore, inPane("View Contents")},
      {"Escape in the box", kAsBefore, [] { Wnd_SetFocus(QueryBox()), PressAndReleaseKey(VK_ESCAPE); }},
      {"Highlighter, cancelled", kAsBefore,
       [] { ClickInNextDialog(135, kIdCancel), RunCommand("Highlighter"); }},
  };
  enum Situation { kSearching, kReading, kWriting };
  for (const Event& event : events) {
    for (const Situation before : {kSearching, kReading, kWriting}) {
      constexpr const char* kSituations[] = {" after a search", " after an arrow", " while one writes"};
      SCOPED_TRACE(std::string(event.name) + kSituations[before]);
      // The first query gives "Go Back" an earlier place to return to; the second sets the
      // situation after a search.
      RunTypedQuery("pears");
      RunTypedQuery("red");
      // End makes the user a reader of the text, and only real typing makes a writer. The third
      // situation therefore includes both steps.
      if (before != kSearching) PressAndReleaseKey(VK_END);
      if (before == kWriting) TypeCharacters(" x");
      event.happens();
      // Taken after the event, so that a change made by the event itself, such as "Delete", isn't
      // mistaken for the typed letters.
      const std::string text = GetStoredText();
      TypeCharacters("ap");
      // For example, Page Down after a search leaves the letters to the box, but after an arrow
      // they go into the text.
      const bool goesIntoText = event.goal == kText ||
                                (event.goal == kTextOnlyIfWriting && before == kWriting) ||
                                (event.goal == kAsBefore && before != kSearching);
      EXPECT_EQ(Dlg_Text(QueryBox(), kSelf) == "ap", !goesIntoText);
      // If a note or popup is open, the letters belong there. Its text isn't part of the stored
      // text yet, so its dirty flag is checked instead.
      EXPECT_EQ(Popup_GetHwnd() ? Document_IsRecordDirty(GetPopupDocument()) : GetStoredText() != text,
                goesIntoText);
      // Undo the effects of this round, since the next one uses the same window and expects the
      // original text.
      Popup_CloseAllWithoutSaving(View());
      GetViewData().penFlags = 0;
      Wnd_SetFocus(Text());
      while (Document_CanUndo(Text())) Document_Undo(Text());
    }
  }

  RunTypedQuery("red");
  const std::string text = GetStoredText();
  const int32_t beeps = CountBeeps();
  // After a search, Enter and Tab must not slip into the text. Each is refused with a beep, and
  // the comparison at the end shows that nothing was changed.
  for (const uint32_t key : {VK_RETURN, VK_TAB}) PressAndReleaseKey(key);
  EXPECT_EQ(CountBeeps() - beeps, 2);
  RunCommand("Clear Query");
  TypeCharacters("ap");
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "ap");
  EXPECT_EQ(GetStoredText(), text);
}

// After a search, Ctrl+A, Ctrl+V and Backspace act on the query, whichever pane is active and
// whether all records or only hits are shown. The later parts cover the exceptions, in which the
// same keys act on the text or on a note.
TEST_F(QueryTypingTest, KeysForCorrectingTextEditTheQueryAfterASearch) {
  StartOnBook();
  const std::string text = GetStoredText();
  const auto select = [] { PressAndReleaseKey('A', kCtrlModifier); };
  const auto paste = [] { PressAndReleaseKey('V', kCtrlModifier); };
  const auto search = [](const char* pane, const char* records) {
    RunTypedQuery("red");
    RunCommand(pane);
    RunCommand(records);
  };
  ClipOffer offer;
  offer.Add(CF_TEXT, "pears");
  offer.Commit();
  for (const char* pane : {"View Document", "View Contents", "View HitList"}) {
    for (const char* records : {"All Records", "Records with Hits"}) {
      SCOPED_TRACE(std::string(pane) + ", " + records);
      search(pane, records);
      select();
      paste();
      PressAndReleaseKey(VK_RETURN);
      EXPECT_EQ(GetQueryText(View()), "pears");
      search(pane, records);
      // Backspace takes the last letter from "red", and the typed letters complete "re" to
      // "ready".
      PressAndReleaseKey(VK_BACK);
      TypeCharacters("ady");
      EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "ready");
      PressAndReleaseKey(VK_ESCAPE);
      search(pane, records);
      select();
      PressAndReleaseKey(VK_BACK);
      EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "");
      PressAndReleaseKey(VK_ESCAPE);
    }
  }
  RunCommand("All Records");
  search("View Document", "All Records");
  RunCommand("Clear Query");
  select();
  TypeCharacters("pears");
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "pears");
  PressAndReleaseKey(VK_ESCAPE);
  // None of the corrections above may have touched the infobase.
  EXPECT_EQ(GetStoredText(), text);

  // If only some records are shown, Ctrl+A selects them, for example to copy them.
  search("View Document", "Records with Hits");
  select();
  EXPECT_TRUE(Document_IsSelection(Text()));
  // If nothing shows the query, the keys edit the text.
  RunCommand("All Records");
  Wnd_Show(QueryBox(), false);
  select();
  PressAndReleaseKey(VK_BACK);
  // Only an empty record is left, so Ctrl+A and Backspace have deleted the whole text. Undo
  // restores it for the parts that follow.
  EXPECT_EQ(GetStoredText(), "|\n");
  Document_Undo(Text());

  // In a note that the search has opened, Ctrl+A selects the note.
  Wnd_Show(QueryBox(), true);
  WritePopup("Note");
  // The word occurs only in the note, so the search has to open it.
  RunTypedQuery("mine");
  ASSERT_TRUE(Popup_GetHwnd());
  select();
  EXPECT_TRUE(Document_IsSelection(GetPopupDocument()));
  // Selecting acts on the note, but pasting still goes to the query box, because the user has only
  // searched so far.
  paste();
  EXPECT_FALSE(Document_IsRecordDirty(GetPopupDocument()));
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "pears");
  Popup_CloseAll();

  // After a click, the keys edit the text, too.
  Wnd_Show(QueryBox(), true);
  search("View Document", "All Records");
  Click(Text(), {20, 40});
  select();
  paste();
  EXPECT_EQ(GetStoredText(), "pears|\n");
}

// Clicking in the text normally directs the letters there, but a click that follows a link must
// not. The cases cover links that need one click, links that need two, and a double click where
// one would do.
TEST_F(QueryTypingTest, FollowingALinkIsReading) {
  { Book other("b.tav"); }
  {
    Book book("a.tav");
    book.AddLinks({{{.type = LinkType::kJump, .id = book.names["d2"]}}});
    book.AddLinks({{{.type = LinkType::kInterJump, .locator = "b.tav", .name = "d2"}}});
  }
  Start("a.tav");
  // The link to the other book then opens a window of its own and leaves the source window for the
  // next round, which activates it again.
  Frame_SetRecycleView(false);
  const ZWND source = View();
  constexpr uint32_t kLink = Book::kRecords, kLinkToOtherBook = kLink + 1;
  struct {
    uint32_t record;
    bool isSingleClick, clicksTwice;
  } cases[] = {
      {kLink, true, false}, {kLink, true, true}, {kLink, false, true}, {kLinkToOtherBook, true, false}};
  for (const auto& [record, isSingleClick, clicksTwice] : cases) {
    for (const char* before : {"search", "arrow key", "typing"}) {
      SCOPED_TRACE(testing::Message() << before << ", link in " << record << ", single click "
                                      << isSingleClick << ", clicks twice " << clicksTwice);
      Mdi_Activate(source);
      TavView_SetSingleClickLinks(source, isSingleClick);
      Wnd_SetFocus(Text());
      RunTypedQuery("everywhere");
      if (*before != 's') PressAndReleaseKey(VK_END);
      if (*before == 't') TypeCharacters("x");
      // Moving the cursor there first brings the link into view, so that its rectangle can be
      // clicked.
      Document_SetSelection(Text(), record, 1, record, 1);
      ZRECT place;
      Document_GetRect(Text(), record, 1, record, 2, &place);
      if (clicksTwice)
        DoubleClick(Text(), place.Center());
      else
        Click(Text(), place.Center());
      // The second click of a double click may land on the target of the link, where it must not
      // select a word.
      EXPECT_FALSE(Document_IsSelection(Text()));
      // The links stand behind the ordinary records, so a smaller number proves that the jump has
      // taken place.
      EXPECT_LT(GetCurrentRecord(View()), kLink);
      TypeCharacters("ap");
      // Following the link leads back to the query box even after an arrow key. Only someone who
      // has typed into the text continues there.
      EXPECT_EQ(Dlg_Text(QueryBox(), kSelf) == "ap", *before != 't');
      PressAndReleaseKey(VK_ESCAPE);
    }
  }
}

// In the contents, digits and letters set the depth of the headings. After a search they belong to
// the query, although the focus stays in the contents, until a click or an arrow shows that the
// user works there.
TEST_F(QueryTypingTest, KeysInTheContentsAreCommandsOnlyAfterAClickOrAnArrow) {
  StartOnBook();
  const ZWND contents = GetViewData().contents;
  Wnd_SetFocus(contents);
  for (const bool byMouse : {true, false}) {
    TypeCharacters("2");
    EXPECT_EQ(Contents_GetHeadingDepth(contents), 2);
    RunTypedQuery("red");
    EXPECT_EQ(Wnd_GetFocus(), contents);
    PressAndReleaseKey(VK_SPACE);
    // The space and the leading plus remain keys of the contents and don't reach the box. From "a"
    // on, the characters arrive there, including the plain minus at the end; "ä" is the single
    // byte E4.
    TypeCharacters("+a1 \"ä-");
    EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "a1 \"\xE4-");
    PressAndReleaseKey(VK_ESCAPE);
    byMouse ? Click(contents, {60, 10}) : PressAndReleaseKey(VK_DOWN);
    TypeCharacters("ab");
    EXPECT_EQ(Contents_GetHeadingDepth(contents), CONTENTS_ALL_LEVELS);
    EXPECT_EQ(Wnd_GetFocus(), contents);
  }

  // Letters still go into the query box after the query was cleared, until another book is opened.
  RunTypedQuery("pears");
  RunCommand("Clear Query");
  TypeCharacters("ab");
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "ab");
  PressAndReleaseKey(VK_ESCAPE);
  MakeBook("other.tav");
  // Opening a book in the same view ends the search, so digits are commands again.
  ASSERT_TRUE(TavView_Open(View(), "other.tav"));
  Wnd_SetFocus(contents);
  TypeCharacters("1");
  EXPECT_EQ(Contents_GetHeadingDepth(contents), 1);

  RunTypedQuery("pears");
  // A hidden box can't take letters, so the digit is a command in spite of the search.
  Wnd_Show(QueryBox(), false);
  TypeCharacters("3");
  EXPECT_EQ(Contents_GetHeadingDepth(contents), 3);
}

// Opening a menu and leaving it with Escape must not interrupt typing: "rs" completes "pea". A
// command chosen from a menu that works on the text moves the focus there instead.
TEST_F(QueryTypingTest, MenusLeaveTheFocusInTheQueryBoxUnlessACommandNeedsTheText) {
  StartOnBook();
  RunIdleProcessing();
  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "pea");
  PressAndReleaseKey('V', kAltModifier);
  PressAndReleaseKey(VK_ESCAPE);
  TypeCharacters("rs");
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "pears");
  EXPECT_TRUE(IsButtonEnabled(msg::kCmdNote));
  PressAndReleaseKey('O', kAltModifier);
  PressAndReleaseKey('B');
  EXPECT_EQ(Wnd_GetFocus(), Text());
}

TEST_F(QueryTypingTest, ButtonsStayEnabledWhileAnotherProgramIsActive) {
  StartOnBook();
  // A plain Qt window takes the activation, so none of the reader's own windows has the focus.
  // Commands must then not depend on the focused window.
  QWindow other;
  other.show();
  other.requestActivate();
  ProcessPendingEvents();
  ASSERT_EQ(Wnd_GetFocus(), nullptr);
  EXPECT_TRUE(IsButtonEnabled(msg::kCmdNote));
  Wnd_Send(Frame_GetWindow(), WM_COMMAND, msg::kCmdNote);
  EXPECT_TRUE(Popup_GetHwnd());
}

TEST_F(QueryTypingTest, MenusActOnTheOpenNote) {
  StartOnBook();
  RunCommand("Note");
  Wnd_SetFocus(Text());  // a click on the menu bar does this
  // With the focus in the text, the command must still find the open note as its target.
  EXPECT_TRUE(IsEnabled("Line Break"));
}

// Neither the closed menu nor the activation of the main window may redirect typing. The first
// letter already has to arrive in the note, not in the text or the query box.
TEST_F(QueryTypingTest, NoteReceivesTheFirstLetterAfterMenus) {
  StartOnBook();
  RunCommand("Note");
  PressAndReleaseKey('V', kAltModifier);
  PressAndReleaseKey(VK_ESCAPE);
  Wnd_Activate(Frame_GetWindow());  // a click on the menu bar does this
  ProcessPendingEvents();
  RunIdleProcessing();
  TypeCharacters("a");
  EXPECT_TRUE(Document_IsRecordDirty(GetPopupDocument()));
}

}  // namespace
}  // namespace reader::test
