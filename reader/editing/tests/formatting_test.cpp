// Tests the commands without a dialog, and the controls on the toolbars.
#include <fstream>

#include "controls/ruler.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/property_sheet.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/highlighter_pen/highlighter_list.h"
#include "reader/editing/highlighter_pen/highlighter_pen.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/editing/tests/command_fixture.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/model/customizable_menu_builder.h"

namespace reader::test {
namespace {

// Shows the "Formatting" toolbar before each test, because the font, style and highlighter
// controls are looked up as windows of the frame.
class Formatting : public CommandTest {
 protected:
  static constexpr int kPenPart = 1, kArrowPart = 2;

  Formatting() {
    StartOnSample();
    for (shell::CToolBar* bar : shell::GetFrameState().bars->GetToolBars()) {
      if (bar->GetDisplayName() == "Formatting") shell::GetFrameState().bars->ShowControlBar(bar, true);
    }
    RunIdleProcessing();
  }

  static ZWND Control(uint32_t command) {
    // The toolbars are brought up to date during idle processing, so this lets a control show the
    // current selection before a test reads or clicks it.
    RunIdleProcessing();
    return Wnd_FindById(Frame_GetWindow(), static_cast<int32_t>(command));
  }
  // Return applies the value, and the focus must then be back in the text so that the user can go
  // on typing.
  static void Enter(uint32_t box, const char* text) {
    RunIdleProcessing();
    TypeInto(Frame_GetWindow(), static_cast<int32_t>(box), text);
    PressAndReleaseKey(VK_RETURN);
    EXPECT_EQ(Wnd_GetFocus(), Text());
  }
  static std::optional<int32_t> GetCheckState(const char* name) {
    // The state is 0 for off, 1 for on, and 2 if the selection is mixed.
    return uikit::CmdMgr_GetState(uikit::CmdMgr_GetCommandID(name)).check;
  }
  static void ClickPen(int part) { ClickControl(Control(msg::kCmdHighlighterControl), part); }
  static bool IsListOpen() { return !Wnd_FindByClass(nullptr, kHighlighterListClass).empty(); }
  // Selects the range as a side effect, and tests rely on this: a command that follows acts on the
  // same range.
  static tagTAVID GetHighlighter(uint32_t record, uint32_t from, uint32_t to) {
    Select(record, from, to);
    tagTAVID id{};
    EXPECT_NE(Document_GetHighlighter(Text(), &id), DOCUMENT_MIXED);
    return id;
  }
};

TEST_F(Formatting, TogglesAttributesAndUndoesThem) {
  const Texts before = GetStoredRecords();
  Select(kPlain, 0, 16);
  // The range 0 to 16 is "red apples and g". Bold starts at 11, so the state is mixed, and the
  // first command turns it off everywhere.
  EXPECT_EQ(GetCheckState("Bold"), 2);
  RunCommand("Bold");
  EXPECT_EQ(GetCheckState("Bold"), 0);
  // "Align Left" comes last because it is the initial alignment: it is only off after another
  // alignment has been chosen.
  for (const char* name : {"Bold", "Italic", "Underline", "Strikeout", "Align Center", "Align Right",
                           "Align Full", "Align Left"}) {
    EXPECT_EQ(GetCheckState(name), 0) << name;
    RunCommand(name);
    EXPECT_EQ(GetCheckState(name), 1) << name;
  }
  while (IsEnabled("Undo")) RunCommand("Undo");
  EXPECT_EQ(GetStoredRecords(), before);
}

TEST_F(Formatting, CtrlTabInsertsTabInCell) {
  // The same keys must leave ordinary text unchanged, so the text may differ only for the table.
  for (const uint32_t record : {kPlain, kTable}) {
    const std::string before = ReadStoredText(record);
    SetCaret(record, 0);
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    EXPECT_EQ(ReadStoredText(record) != before, record == kTable);
  }
}

TEST_F(Formatting, BreaksTablesAndTheClipboard) {
  // The steps build on each other, so their order matters. In the expected texts, "/" is a line
  // break, "|" ends a paragraph, and ";" separates cells. For example, Cut takes the four
  // characters "f/i|", and Paste at 4, after "rst|", puts them back as the second paragraph.
  const struct {
    const char* command;
    uint32_t record, from, to;
    const char* text;
  } steps[] = {
      {"Line Break", kParagraphs, 1, 1, "f/irst|second|third|"},
      {"Paragraph Break", kParagraphs, 3, 3, "f/i|rst|second|third|"},
      {"Cut", kParagraphs, 0, 4, "rst|second|third|"},
      {"Paste", kParagraphs, 4, 4, "rst|f/i|second|third|"},
      {"Insert Row", kTable, 0, 0, "[;;a;b;c;d]|"},
      {"Delete Row", kTable, 0, 0, "[a;b;c;d]|"},
      {"Insert Column", kTable, 0, 0, "[;a;b;;c;d]|"},
      {"Delete Column", kTable, 0, 0, "[a;b;c;d]|"},
      {"Merge Cells", kTable, 0, 3, "[a;c;d]|"},
      {"Split Cells", kTable, 0, 0, "[a;;c;d]|"},
      {"Record Break", kLast, 3, 3, "red|"},
      {"Page Break", kLast, 1, 1, "r|"},
  };
  for (const auto& step : steps) {
    Select(step.record, step.from, step.to);
    RunCommand(step.command);
    EXPECT_EQ(ReadStoredText(step.record), step.text) << step.command;
  }
  // The range is "ru" in "Fruit". Only this part becomes the heading, so the contents show it
  // directly before "Roots".
  Select(kHeading, 1, 3);
  RunCommand("Set Heading");
  EXPECT_THAT(GetShownText(GetViewData().contents), testing::StartsWith("ruRoots"));
}

TEST_F(Formatting, ClipboardCommandsHaveTheOlderKeysToo) {
  // Shift+Delete cuts "red " and Shift+Insert inserts it at 4, after the "red " of the last
  // record.
  Select(kPlain, 0, 4);
  PressAndReleaseKey(VK_DELETE, kShiftModifier);
  SetCaret(kLast, 4);
  PressAndReleaseKey(VK_INSERT, kShiftModifier);
  EXPECT_EQ(ReadStoredText(kPlain) + ReadStoredText(kLast), "apples and green pears|red red beets|");
  // The word "beets" is now at 8 to 13, after "red red ". Ctrl+Insert copies it, and Alt+Backspace
  // later undoes its insertion.
  Select(kLast, 8, 13);
  PressAndReleaseKey(VK_INSERT, kCtrlModifier);
  SetCaret(kLast, 0);
  PressAndReleaseKey(VK_INSERT, kShiftModifier);
  EXPECT_EQ(ReadStoredText(kLast), "beetsred red beets|");
  PressAndReleaseKey(VK_BACK, kAltModifier);
  EXPECT_EQ(ReadStoredText(kLast), "red red beets|");
}

TEST_F(Formatting, EditMenuWorksInSearchBox) {
  // Alt+E opens the Edit menu, and the letter is the mnemonic of an item. The character has no
  // terminating zero, so its length is passed as well.
  const auto choose = [](char item) {
    PressAndReleaseKey('E', kAltModifier);
    TypeCharacters({&item, 1});
  };
  SetCaret(kPlain, 0);
  // Gives the text an undo step of its own. Undo in the search box must not touch it, which the
  // check of the stored text shows.
  TypeCharacters("x");
  ClipOffer offer;
  offer.Add(CF_TEXT, "kiwi");
  offer.Commit();
  Wnd_SetFocus(QueryBox());
  choose('p');
  choose('p');
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "kiwikiwi");
  choose('u');
  EXPECT_NE(Dlg_Text(QueryBox(), kSelf), "kiwikiwi");
  EXPECT_EQ(ReadStoredText(kPlain), "xred apples and green pears|");

  ExpectDialog(127, [](ZWND dialog) { ClickControl(dialog, kIdCancel); });
  choose('r');  // this command acts on the text, so the text receives the focus
  EXPECT_EQ(Wnd_GetFocus(), Text());
  choose('p');
  // The first undo reverts the pasted word, and the second the "x" from the start of the test.
  choose('u');
  choose('u');
  EXPECT_EQ(ReadStoredText(kPlain), "red apples and green pears|");
}

TEST_F(Formatting, RulerShowsMergedColumns) {
  Select(kTable, 0, 3);
  RunCommand("Merge Cells");
  RunCommand("Ruler");
  RunIdleProcessing();
  int32_t merged[TAVTABLE_MAX_COLUMNS];
  // The call returns how many entries it has written, so the span ends there and excludes the
  // uninitialized rest of the array.
  EXPECT_THAT(std::span(merged, Ruler_GetTableMergedCols(GetViewData().ruler, merged)),
              testing::ElementsAre(0, 1));
}

TEST_F(Formatting, PastesAvailableFormatsAndEmbedsFiles) {
  // Selects "and", the first word of the bold part.
  Select(kPlain, 11, 14);
  RunCommand("Copy");
  SetCaret(kLast, 1);
  ExpectDialog(190, [](ZWND dialog) {
    // The text alone is on offer here, without its format, which is why the pasted word isn't
    // bold.
    EXPECT_EQ(List_Count(dialog, 186), 1);
    ClickControl(dialog, kIdOk);
  });
  RunCommand("Paste Special");
  EXPECT_FALSE(CharFormat().bold);
  // The temporary stream closes the file at the end of this statement, so it is complete before
  // the command reads it.
  std::ofstream("letter.txt") << "Dear all";
  ExpectFileDialog(currentFolder_ + "/letter.txt");
  RunCommand("Object");
  // "and" was inserted after the "r" of "red", and the object, shown as "@", at the caret behind
  // it.
  EXPECT_EQ(ReadStoredText(kLast), "rand@ed beets|");
}

TEST_F(Formatting, FontControlsApplyOnlyEnteredValues) {
  Select(kPlain, 11, 14);
  // The actual size is 210 twips, which is 10.5 points, but the box shows "10". Leaving the box
  // without typing must therefore not apply its text, or the size would become 200.
  EXPECT_EQ(Dlg_Text(Control(msg::kCmdFontSizeControl), kSelf), "10");
  for (const uint32_t box : {msg::kCmdFontControl, msg::kCmdFontSizeControl}) {
    Wnd_SetFocus(Control(box));
    PressAndReleaseKey(VK_TAB);
  }
  EXPECT_FALSE(Tav_IsModified(Infobase()) || IsEnabled("Undo"));
  // Invalid text and zero leave the 210 twips alone. The fraction of a point is dropped, so "14.5"
  // gives 14 * 20 = 280, and 2000 * 20 = 40000 is limited to 32767.
  for (const auto& [typed, twips] :
       {std::pair{"abc", 210}, {"0", 210}, {"10", 200}, {"14.5", 280}, {"2000", 32767}}) {
    Enter(msg::kCmdFontSizeControl, typed);
    EXPECT_EQ(CharFormat().fontSize, twips) << typed;
  }
  Enter(msg::kCmdFontControl, "symbol");
  EXPECT_EQ(CharFormat().charSet, kSymbolSet);
  Enter(msg::kCmdFontControl, "Not Installed");
  EXPECT_EQ(Dlg_Text(Control(msg::kCmdFontControl), kSelf), "Not Installed");
  // This range also contains text before the changed word. Fonts and sizes differ within it, so
  // both boxes are empty.
  Select(kPlain, 0, 14);
  EXPECT_EQ(
      Dlg_Text(Control(msg::kCmdFontControl), kSelf) + Dlg_Text(Control(msg::kCmdFontSizeControl), kSelf),
      "");
}

TEST_F(Formatting, StyleControlShowsAndAppliesStyles) {
  const auto shown = [] {
    tagTAVID id;
    std::string name;
    StyleList_GetCurSel(Control(msg::kCmdStyleControl), &id, nullptr, &name);
    return name;
  };
  SetCaret(kHeading, 0);
  EXPECT_EQ(shown(), "Part");
  Select(kPlain, 0, 3);
  EXPECT_EQ(shown(), "Normal Level");
  for (const char* name : {"Part", "Quote", "Stress"}) {  // each one is below the previous one in the list
    Click(Control(msg::kCmdStyleControl), {10, 10});
    PressAndReleaseKey(VK_DOWN);
    PressAndReleaseKey(VK_RETURN);
    EXPECT_EQ(Wnd_GetFocus(), Text());
    EXPECT_EQ(shown(), name);
    // Turning the wheel over the control must not change the style by accident.
    TurnWheel(Control(msg::kCmdStyleControl), {10, 10}, kWheelNotch);
    EXPECT_EQ(shown(), name);
  }
  // The sample has two records of the level "Part". The loop gave this level to kPlain too, so the
  // contents show three.
  EXPECT_EQ(GetCount(GetViewData().contentsPage).view, 3);
}

TEST_F(Formatting, HighlighterListAppliesOnlyChosenEntry) {
  Select(kMarked, 0, 6);
  ClickPen(kArrowPart);
  // Moving through the open list must not apply anything yet. Escape then has to leave the text,
  // the undo steps and the pen as they were.
  PressAndReleaseKey(VK_DOWN);
  PressAndReleaseKey(VK_UP);
  EXPECT_TRUE(IsListOpen());
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_FALSE(IsListOpen() || Tav_IsModified(Infobase()) || IsEnabled("Undo") || GetViewData().penFlags);

  ClickPen(kArrowPart);
  PressAndReleaseKey(VK_END);
  PressAndReleaseKey(VK_RETURN);
  // With a selection, the chosen highlighter is applied once and the selection disappears; the pen
  // isn't turned on.
  EXPECT_FALSE(IsListOpen() || Document_IsSelection(Text()) || GetViewData().penFlags);
  EXPECT_EQ(GetHighlighter(kMarked, 0, 6), names_["Yellow"]);
  // Acts on the range that GetHighlighter has just selected again.
  RunCommand("Remove Highlighter");
  EXPECT_TRUE(IsNone(GetHighlighter(kMarked, 0, 6)));
  // The pen part uses the highlighter that was last chosen from the list.
  ClickPen(kPenPart);
  EXPECT_EQ(GetHighlighter(kMarked, 0, 6), names_["Yellow"]);
}

TEST_F(Formatting, CanceledHighlightingKeepsSelection) {
  const Texts before = GetStoredRecords();
  Document_SetSelection(Text(), kPlain, 0, kParagraphs, 3);
  const auto cancel = [](void*, uint32_t event, uintptr_t, uintptr_t) -> int32_t {
    // A result of 1 for the work event asks the document to stop, as if the user had canceled. All
    // other events get 0.
    return event == DOCUMENT_EVENT_WORK;
  };
  Document_SetEventHandler(Text(), cancel, nullptr);
  ClickPen(kArrowPart);
  PressAndReleaseKey(VK_DOWN);
  PressAndReleaseKey(VK_RETURN);
  EXPECT_TRUE(Document_IsSelection(Text()));
  EXPECT_EQ(GetStoredRecords(), before);
}

TEST_F(Formatting, PenUsesFirstHighlighterUntilUserChoosesOne) {
  Select(kPlain, 0, 3);
  ClickPen(kPenPart);
  EXPECT_EQ(GetHighlighter(kPlain, 0, 3), names_["Green"]);

  ClickPen(kArrowPart);
  PressAndReleaseKey(VK_HOME);  // "No Highlighter"
  PressAndReleaseKey(VK_RETURN);
  Select(kMarked, 0, 6);
  ClickPen(kPenPart);
  // "Green" was here in the sample. "No Highlighter" counts as a choice, so the pen now removes
  // highlighters.
  EXPECT_TRUE(IsNone(GetHighlighter(kMarked, 0, 6)));

  // Without a selection there is nothing to highlight at once, so the click turns the pen on for
  // later use.
  SetCaret(kPlain, 0);
  ClickPen(kPenPart);
  EXPECT_TRUE(GetViewData().penFlags);
  tagTAVID blue{};
  {
    // This block ends the use of the new infobase before the view opens it. Only the ID is kept.
    document::SampleInfobase other("other.tav");
    other.AddHighlighter("Blue", "bold=1");
    other.SetRecords({"word"});
    blue = other.names["Blue"];
  }
  ASSERT_TRUE(TavView_Open(View(), "other.tav"));
  // Opening another infobase turns the pen off and forgets the earlier choice, so the next click
  // uses the first highlighter there.
  EXPECT_FALSE(GetViewData().penFlags);
  Select(0, 0, 4);
  ClickPen(kPenPart);
  EXPECT_EQ(GetHighlighter(0, 0, 4), blue);
}

TEST_F(Formatting, LatchedPenHighlightsSelectedText) {
  SetCaret(kPlain, 0);
  ClickPen(kPenPart);
  // "Web Link" is disabled while the pen is on, so its state shows whether the pen is on in the
  // steps below.
  EXPECT_FALSE(IsEnabled("Web Link"));
  ZRECT place;
  Document_GetRect(Text(), kPlain, 0, kPlain, 3, &place);
  // Starts one pixel inside the first character and ends at the right edge of the third, so that
  // the drag covers "red".
  Drag(Text(), {place.left + 1, place.Center().y}, {place.right, place.Center().y});
  EXPECT_EQ(GetHighlighter(kPlain, 0, 3), names_["Green"]);

  Document_Flush(Text());
  RequireSuccess(Tav_RemoveHighlighterA(Infobase(), "Green"));
  ProcessPendingEvents();
  // The pen's highlighter no longer exists. The view switches to a remaining one and turns the pen
  // off, so that the user doesn't mark text with another highlighter unawares.
  EXPECT_EQ(GetViewData().highlighter, names_["Yellow"]);
  EXPECT_TRUE(IsEnabled("Web Link"));
  SetCaret(kPlain, 0);
  ClickPen(kPenPart);
  EXPECT_FALSE(IsEnabled("Web Link"));
  ClickPen(kPenPart);
  EXPECT_TRUE(IsEnabled("Web Link"));
}

TEST_F(Formatting, PenAddsFirstHighlighterOfInfobase) {
  SetCaret(kPlain, 0);
  ClickPen(kArrowPart);
  PressAndReleaseKey(VK_HOME);
  PressAndReleaseKey(VK_RETURN);  // turns the pen on to remove highlighters
  EXPECT_TRUE(GetViewData().penFlags);
  // Now the infobase has no highlighter at all, which is the starting point for both parts of the
  // control.
  for (const char* name : {"Green", "Yellow"}) RequireSuccess(Tav_RemoveHighlighterA(Infobase(), name));
  ClickPen(kPenPart);
  EXPECT_FALSE(GetViewData().penFlags);

  constexpr int32_t kHighlighters = 135, kNewHighlighter = 136, kNew = 159;
  const Texts before = GetStoredRecords();
  for (const int part : {kPenPart, kArrowPart}) {
    Select(kPlain, 0, 3);
    // Another pane is active when the pen is clicked, but the command must still act on the
    // selection in the text.
    TavView_ActivateCtl(View(), GetViewData().contents);
    ClickInNextDialog(kHighlighters, kIdCancel);
    ClickPen(part);
    // Canceling the dialog must change neither the text nor the selection.
    EXPECT_TRUE(Document_IsSelection(Text()));
    EXPECT_EQ(GetStoredRecords(), before);

    // After adding a highlighter, the user can click OK to use it, or close the dialog and click the pen
    // again.
    const bool usesIt = part == kArrowPart;
    ExpectDialog(kHighlighters, [&](ZWND dialog) {
      // Creating a highlighter opens a second dialog from within the first, so its answer is
      // registered before the button is clicked.
      ClickInNextDialog(kNewHighlighter, kIdOk);
      ClickControl(dialog, kNew);
      ClickControl(dialog, usesIt ? kIdOk : kIdCancel);
    });
    ClickPen(part);
    // A selection that remains means that nothing has been highlighted yet. After Cancel, a second
    // click on the pen applies the new highlighter.
    EXPECT_EQ(Document_IsSelection(Text()), !usesIt);
    if (!usesIt) ClickPen(kPenPart);
    EXPECT_FALSE(IsNone(GetHighlighter(kPlain, 0, 3)));
    // Restores the state without highlighters for the next pass; the dialog gave the new one this
    // name by default.
    RequireSuccess(Tav_RemoveHighlighterA(Infobase(), "Highlighter 1"));
  }
}

TEST_F(Formatting, PenIsTurnedOffIfAnotherUserHasDeletedItsHighlighter) {
  SetCaret(kPlain, 0);
  ClickPen(kArrowPart);
  PressAndReleaseKey(VK_END);
  PressAndReleaseKey(VK_RETURN);
  ZRECT place;
  Document_GetRect(Text(), kMarked, 0, kMarked, 6, &place);
  const ZPOINT start{place.left + 1, place.Center().y}, end{place.right, place.Center().y};
  // The drag is done in separate steps, so that something can happen between pressing and
  // releasing the button.
  PressMouse(Text(), start);
  MoveMouse(Text(), end);
  // The toolbar is updated regularly, and would turn the pen off before it is used. So the highlighter is
  // deleted immediately before the mouse button is released.
  {
    // Opens the same file a second time, as another user would. The deletion has to be committed
    // to become visible to the first user.
    document::SampleInfobase theirs("book.tav", document::SampleInfobase::Existing{});
    RequireSuccess(Tav_RemoveHighlighterA(theirs.infobase, "Yellow"));
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  ExpectMessageBox();
  ReleaseMouse(Text(), end);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("deleted this highlighter")));
  EXPECT_FALSE(Tav_IsModified(Infobase())) << "other users can change the record";
  RunIdleProcessing();
  EXPECT_FALSE(GetViewData().penFlags);
  Drag(Text(), start, end);
  // The pen is off by now, so the second drag only selects text, and the highlighter from the
  // sample is still there.
  EXPECT_EQ(GetHighlighter(kMarked, 0, 6), names_["Green"]);
}

TEST_F(Formatting, MnemonicsAreUniqueInEachMenu) {
  // Calls itself for submenus. Each menu has its own map, since the same letter may be used again
  // at another level.
  const std::function<void(const Menu&)> check = [&](const Menu& items) {
    std::map<int, std::string> used;
    for (const MenuItem& item : items) {
      check(item.items);
      // The text of the command takes precedence over the text stored in the menu, which is used
      // only if the command has none.
      const std::string text = uikit::CmdMgr_GetMenuText(item.id).value_or(item.text);
      const size_t at = text.find('&');
      if (at == text.npos) continue;
      // Letters are compared without regard to case. The mask keeps the argument of tolower from
      // being negative, for example for umlauts. If the letter is taken, emplace returns the
      // earlier item, which the message then names.
      const auto [first, isNew] = used.emplace(std::tolower(text[at + 1] & 0xFF), text);
      EXPECT_TRUE(isNew) << first->second << " and " << text;
    }
  };
  // These are the locale numbers of English and German. The resources are loaded per language, so
  // the program is shut down and initialized again for each one.
  for (const char* language : {"-l1033", "-l1031"}) {
    shell::Brevio_CleanupInstance();
    ASSERT_TRUE(shell::Brevio_LoadResources({language}) &&
                shell::Brevio_InitializeInstance({language, "book.tav"}));
    for (uint32_t number = 103; number <= 117; ++number) {
      if (const tagPZRMENU* menu = TavView_GetMenu(number)) check(shell::MenuMgr_CreateMenu(*menu));
    }
  }
}

TEST_F(Formatting, OneUndoRevertsWholeCommand) {
  constexpr int kSize = 177, kLeftIndent = 100;
  const Texts before = GetStoredRecords();
  Select(kPlain, 0, 3);
  // Typing over a selection deletes and inserts, but one undo has to revert both.
  TypeCharacters("green");
  RunCommand("Undo");
  EXPECT_EQ(GetStoredRecords(), before);
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    TypeInto(sheet, kSize, "30");
    // Changes a paragraph setting on the second page too, so that OK applies character and
    // paragraph formats in one command.
    Sheet_SelectPage(sheet, 1);
    TypeInto(Sheet_CurrentPage(sheet), kLeftIndent, "1");
    ClickControl(sheet, kIdOk);
  });
  RunCommand("Font");
  RunCommand("Undo");
  EXPECT_EQ(GetStoredRecords(), before);
  EXPECT_FALSE(IsEnabled("Undo"));
}

TEST_F(Formatting, UndoRestoresLevelInContentsImmediately) {
  SetCaret(kPlain, 0);
  const tagTAVID level = names_["Part"];
  // Flushing stores the new level first, so the undo has something to revert in the infobase
  // itself.
  ASSERT_EQ(Document_SetLevel(Text(), &level) || Document_Flush(Text()), 0);
  RunCommand("Undo");
  // Reads without a flush: the contents take levels from the infobase, so the undo must have
  // written its result already.
  EXPECT_EQ(ReadRecordWithoutFlush(kPlain).level, tagTAVID());
}

TEST_F(Formatting, OneUndoRemovesInsertedTable) {
  SetCaret(kPlain, 3);
  const Texts before = GetStoredRecords();
  ExpectDialog(113, [](ZWND dialog) { ClickControl(dialog, kIdOk); });
  RunCommand("Insert Table");
  tagTAVTABLE format{.size = sizeof format};
  Document_GetTableFormat(Text(), &format);
  // Shows that the new table has got its borders. One undo still has to remove the table together
  // with this format.
  EXPECT_EQ(format.leftBorder.width, 30);
  RunCommand("Undo");
  EXPECT_EQ(GetStoredRecords(), before);
}

}  // namespace
}  // namespace reader::test
