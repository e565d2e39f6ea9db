/*
 * The tests drive dialogs with simulated keys and clicks, and compare what the dialog functions
 * return and which messages the dialog procedure receives. The Controls tests share a fixture that
 * opens dialog 1 of the sample module without blocking and records its messages until a test takes
 * them. Most of the Dialogs tests run modal dialogs instead. There, ExpectDialog must come before
 * the call that runs the dialog, because that call returns only after the dialog has ended, and
 * the function given to ExpectDialog acts as the user in the meantime.
 */
#include "platform/desk/dialog.h"

#include <gmock/gmock.h>

#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QMimeData>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/dialog_layout.h"
#include "platform/desk/menu.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/resources.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/dynamic_library_loading.h"

namespace desk {
namespace {

using namespace test;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// Entries without a number continue from the one before, so kComments is 109, kFiles is 187 and
// kRight is 220. An entry inserted in the middle would shift those after it, and they would no
// longer match the controls in the sample module.
enum : int {
  kName = 100,
  kPhrase,
  kFolder,
  kZoom,
  kUnderline,
  kFont,
  kKey,
  kQuality,
  kLocation,
  kComments,
  kStyles = 186,
  kFiles,
  kSections,
  kKeep = 197,
  kLeft = 218,
  kCenter,
  kRight,
  kTop = 230,
  kBottom,
  kOdd
};

void* Sample() {
  return platform::LoadModule("sampleenu4");
}

class Controls : public DeskTest {
 protected:
  void SetUp() override {
    // The procedure writes to a member of the fixture, so the dialog must not outlive it. TearDown
    // destroys the dialog while the fixture still exists.
    dialog_ = Dlg_Create(Sample(), 1, nullptr, [this](ZWND, uint32_t message, uintptr_t wparam, intptr_t) {
      const int code = CommandCode(wparam);
      // Focus changes are left out, because nearly any key or click causes some, and the tests
      // would have to list them all.
      if (message == WM_COMMAND && code != kGotFocus && code != kLostFocus)
        notifications_.emplace_back(CommandId(wparam), code);
      // The second value is the message parameter here, not a notification code. F1 in kZoom
      // therefore gives the pair (kIdHelp, kZoom).
      if (message == WM_HELP) notifications_.emplace_back(kIdHelp, wparam);
      return 0;
    });
    // After a fatal failure in SetUp, GoogleTest skips the body of the test, so no test body works
    // with a null dialog.
    ASSERT_TRUE(dialog_);
    Wnd_Show(dialog_);
    Wnd_Activate(dialog_);
    ProcessPendingEvents();
  }
  void TearDown() override { Wnd_Destroy(dialog_); }

  // Taking the notifications also empties the record, so a second call returns only what has
  // arrived since the first.
  std::vector<std::pair<int, int>> TakeNotifications() { return std::exchange(notifications_, {}); }
  // A simulated key names no control and goes to the one that has the focus, so the focus must be
  // set first.
  void PressIn(int id, uint32_t key) {
    Dlg_FocusControl(dialog_, id);
    PressAndReleaseKey(key);
  }

  ZWND dialog_ = nullptr;
  std::vector<std::pair<int, int>> notifications_;
};

TEST_F(Controls, ReturnsWhatTheProgramHasSetWithoutNotifications) {
  const std::string path = "/tmp/caf\xE9/\xC3\xBC";  // not valid UTF-8
  // The single byte \x80 makes the name invalid as UTF-8, although \xC3\xA4 alone would be valid.
  // The last literal is split after \xA0, because the letter "b" is a hexadecimal digit and would
  // become part of the escape sequence.
  for (const auto& [id, text] : std::map<int, std::string>{{kName, "\xC3\xA4 \x80"},
                                                           {kFolder, path},
                                                           {kFont, "Typed"},
                                                           {kUnderline, "Double"},
                                                           {kComments,
                                                            "a\xA0"
                                                            "b\nc"}}) {
    Dlg_SetText(dialog_, id, text);
    EXPECT_EQ(Dlg_Text(dialog_, id), text);
    EXPECT_FALSE(Dlg_IsTextModified(dialog_, id));
  }
  for (const int id : {kZoom, kQuality, kName}) {
    Dlg_SetInt(dialog_, id, 10);
    EXPECT_EQ(Dlg_GetInt(dialog_, id), 10);
  }
  // kFont still contains "Typed" from the loop above. Text that isn't a number must give no value,
  // not 0.
  EXPECT_EQ(Dlg_GetInt(dialog_, kFont), std::nullopt);
  Dlg_SetCheckState(dialog_, kKeep, Check::kPartly);
  EXPECT_EQ(Dlg_CheckState(dialog_, kKeep), Check::kPartly);
  List_Select(dialog_, kStyles, List_Add(dialog_, kStyles, "one"));
  List_Clear(dialog_, kStyles);
  EXPECT_EQ(Dlg_Text(dialog_, 999), "");
  // This covers all the calls above, including the selection in kStyles that was made and then
  // cleared.
  EXPECT_THAT(TakeNotifications(), IsEmpty());
}

TEST_F(Controls, ReachesAllControlsByKeyInTabOrder) {
  std::vector<int> order;
  // The focus is recorded before Tab is pressed, so the first entry is the control that has the
  // focus when the dialog opens.
  for (int i = 0; i < 10; ++i, PressAndReleaseKey(VK_TAB)) order.push_back(Dlg_FocusedControlId(dialog_));
  EXPECT_THAT(order,
              ElementsAre(kName, kPhrase, kFolder, 159, kZoom, kUnderline, kFont, kKey, kQuality, kKeep));

  PressAndReleaseKey('Z', kAltModifier);
  EXPECT_EQ(Dlg_FocusedControlId(dialog_), kZoom);
  // F1 must report the control with the focus, which is kZoom after Alt+Z. Enter and Escape arrive
  // as clicks on OK and Cancel, but the dialog stays open, because the procedure of the fixture
  // only records them.
  PressAndReleaseKey(VK_F1);
  PressAndReleaseKey(VK_RETURN);
  PressAndReleaseKey(VK_ESCAPE);
  ClickControl(dialog_, kIdHelp);
  EXPECT_THAT(TakeNotifications(), ElementsAre(Pair(kIdHelp, kZoom), Pair(kIdOk, kClicked),
                                               Pair(kIdCancel, kClicked), Pair(kIdHelp, kIdHelp)));
  EXPECT_TRUE(Wnd_IsVisible(dialog_));
}

TEST_F(Controls, LimitsTheLengthAndCharactersOfFields) {
  // Ten characters are typed and eight remain: "Ж" is refused and takes up no space, then "9"
  // exceeds the limit. Only the accepted characters send a notification, hence eight below.
  TypeInto(dialog_, kName, "äЖ23456789");
  EXPECT_EQ(Dlg_Text(dialog_, kName),
            "\xE4"
            "2345678");
  EXPECT_TRUE(Dlg_IsTextModified(dialog_, kName));
  EXPECT_EQ(TakeNotifications().size(), 8u);
  TypeInto(dialog_, kFolder, "Ж");
  EXPECT_EQ(Dlg_Text(dialog_, kFolder), "Ж");

  Dlg_SetText(dialog_, kSelf, "B\xC3\xA4ume");
  EXPECT_EQ(Dlg_Text(dialog_, kSelf), "B\xE4ume") << "the name of a file";
  Dlg_SetText(dialog_, kComments, "123456789");
  Dlg_FocusControl(dialog_, kComments);
  // An empty selection puts the cursor after "12". The field has room for one more character, so
  // "a" is inserted there and "b" is refused, while the "9" at the end must not be pushed out.
  Dlg_SelectText(dialog_, kComments, 2, 2);
  TypeCharacters("ab");
  EXPECT_EQ(Dlg_Text(dialog_, kComments), "12a3456789");
}

TEST_F(Controls, PastesNothingWhenTheClipboardIsEmpty) {
  // The clipboard takes ownership of the object, which offers no data in any format.
  QApplication::clipboard()->setMimeData(new QMimeData);
  TypeInto(dialog_, kComments, "text");
  PressAndReleaseKey('V', kCtrlModifier);
  EXPECT_EQ(Dlg_Text(dialog_, kComments), "text");
}

TEST_F(Controls, GivesListsTheNamesOfTheirLabels) {
  for (const auto& [list, label] :
       {std::pair(kStyles, "Styles:"), {kFiles, "Files:"}, {kSections, "Sections:"}})
    EXPECT_EQ(QAccessible::queryAccessibleInterface(Wnd_Widget(Dlg_GetControl(dialog_, list)))
                  ->text(QAccessible::Name),
              label);
}

TEST_F(Controls, GroupsRadioButtonsAndClearsThem) {
  // kRight replaces kLeft, but kTop stays checked after the click on kOdd. So kOdd is in a
  // different group, although its number follows that of kBottom.
  for (const int id : {kLeft, kRight, kTop, kOdd}) ClickControl(dialog_, id);
  EXPECT_EQ(Dlg_CheckedRadio(dialog_, kLeft, kRight), kRight);
  EXPECT_TRUE(Dlg_IsChecked(dialog_, kTop) && Dlg_IsChecked(dialog_, kOdd));
  // The id 0 stands for no button, both when setting and in the result.
  Dlg_SetCheckedRadio(dialog_, kLeft, kRight, 0);
  EXPECT_EQ(Dlg_CheckedRadio(dialog_, kLeft, kRight), 0);

  std::vector<Check> states;
  for (int i = 0; i < 5; ++i) {
    // The third click has just turned the check box off. From here on, clicks only switch between
    // on and off, and kPartly is skipped.
    if (i == 3) Dlg_SetTristate(dialog_, kKeep, false);
    ClickControl(dialog_, kKeep);
    states.push_back(Dlg_CheckState(dialog_, kKeep));
  }
  EXPECT_THAT(states, ElementsAre(Check::kOn, Check::kPartly, Check::kOff, Check::kOn, Check::kOff));
}

TEST_F(Controls, KeepsOrderDataAndSelectionOfLists) {
  for (const int id : {kStyles, kFont}) {
    SCOPED_TRACE(id);
    // The data of an item is its first letter. The lists sort without regard to case: Apple, pear,
    // quince.
    for (const char* name : {"pear", "Apple", "quince"}) List_Add(dialog_, id, name, name[0]);
    EXPECT_EQ(List_SelectedIndex(dialog_, id), kNoItem);
    EXPECT_TRUE(List_SelectData(dialog_, id, 'p'));
    // "Banana" is inserted before "pear", whose index changes from 1 to 2. The selection must
    // follow the item, not stay at the index.
    EXPECT_EQ(List_Add(dialog_, id, "Banana"), 1);
    EXPECT_EQ(List_SelectedIndex(dialog_, id), List_Find(dialog_, id, "PEAR"));
    PressIn(id, VK_DOWN);
    // Only the Down key is reported; the selection made by List_SelectData is not.
    EXPECT_THAT(TakeNotifications(), ElementsAre(Pair(id, kSelectionChanged)));
    EXPECT_EQ(List_SelectedData(dialog_, id), 'q');
    List_Remove(dialog_, id, List_FindPrefix(dialog_, id, "Q"));
    EXPECT_EQ(List_SelectedIndex(dialog_, id), kNoItem);
    EXPECT_EQ(List_Count(dialog_, id), 3);
  }
  List_Select(dialog_, kFont, 0);
  // kFont still has the focus from the loop. Even so, turning the wheel over it must not change
  // the selection.
  TurnWheel(Wnd_FindById(dialog_, kFont), {5, 5}, -kWheelNotch);
  EXPECT_EQ(List_SelectedIndex(dialog_, kFont), 0);
  // "App" is only the beginning of "Apple", so no item counts as selected.
  TypeInto(dialog_, kFont, "App");
  EXPECT_EQ(List_SelectedIndex(dialog_, kFont), kNoItem);
  EXPECT_EQ(List_Text(dialog_, kFiles, List_AddRow(dialog_, kFiles, {"a.tav", "12"}), 1), "12");
}

TEST_F(Controls, ChecksBranchesAndRenamesItemsOfTrees) {
  const TreeItem top = Tree_Add(dialog_, kSections, 0, "Top");
  const TreeItem second = Tree_Add(dialog_, kSections, top, "Second", 2);
  // The last argument is the item before which the new one is inserted, so "First" comes before
  // "Second" although it is added later.
  const TreeItem first = Tree_Add(dialog_, kSections, top, "First", 1, second);
  EXPECT_THAT(Tree_Children(dialog_, kSections, top), ElementsAre(first, second));
  Tree_Select(dialog_, kSections, second);
  PressIn(kSections, VK_SPACE);
  EXPECT_THAT(TakeNotifications(), ElementsAre(Pair(kSections, kItemChecked)));
  // The notification contains only the id of the tree, so the item must be requested separately.
  // Its parent is now partly checked, because "First" is still unchecked.
  EXPECT_EQ(Dlg_GetNotifiedItem(dialog_, kSections), second);
  EXPECT_EQ(Tree_CheckState(dialog_, kSections, top), Check::kPartly);

  // The new name may have at most 3 characters, so "Newer" is cut to "New".
  Tree_BeginRename(dialog_, kSections, second, 3);
  TypeCharacters("Newer");
  PressAndReleaseKey(VK_RETURN);
  EXPECT_THAT(TakeNotifications(), ElementsAre(Pair(kSections, kItemRenamed)));
  EXPECT_EQ(Tree_Text(dialog_, kSections, second), "New");

  // Removing an item also removes its children. Asking for the data of the removed "Second" gives
  // 0 instead of the earlier 2.
  Tree_Remove(dialog_, kSections, top);
  EXPECT_EQ(Tree_Data(dialog_, kSections, second), 0);
}

TEST_F(Controls, DisablesLabelsWithTheirControlsAndResizesLists) {
  Dlg_Enable(dialog_, kName, false);
  EXPECT_FALSE(Dlg_IsEnabled(dialog_, 11));
  // The sizes must be measured before the long text is set, because the test checks that 500
  // characters don't make the dialog wider. The 100 additional pixels of height must all go to the
  // list.
  const ZSIZE before = Wnd_GetRect(dialog_).Size();
  const int listHeight = Wnd_GetRect(Dlg_GetControl(dialog_, kStyles)).Height();
  Dlg_SetText(dialog_, kLocation, std::string(500, 'x'));
  Dlg_Resize(dialog_, {1, before.height + 100});
  ProcessPendingEvents();
  EXPECT_LE(Wnd_GetRect(dialog_).Width(), before.width);
  EXPECT_EQ(Wnd_GetRect(Dlg_GetControl(dialog_, kStyles)).Height(), listHeight + 100);
}

using Dialogs = DeskTest;

TEST_F(Dialogs, EndsModalDialogsByTheirProcedureOrWithTheirOwner) {
  std::string answer;
  // Adding 40 distinguishes a result set by this procedure from a plain button id: OK gives 41.
  // The text is read in WM_DESTROY, when the controls still exist.
  const DialogProc procedure = [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_COMMAND && CommandCode(wparam) == kClicked) Dlg_End(dialog, CommandId(wparam) + 40);
    if (message == WM_DESTROY) answer = Dlg_Text(dialog, 100);
    return 0;
  };
  ExpectDialog(2, [](ZWND) {
    TypeCharacters("yes");
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Dlg_Run(Sample(), 2, nullptr, procedure), 41);
  EXPECT_EQ(answer, "yes");

  const ZWND owner = Dlg_Create(Sample(), 4, nullptr, nullptr);
  // The result is kIdCancel without the added 40, so it comes from the loss of the owner and not
  // from the procedure.
  ExpectDialog(2, [&](ZWND) { Wnd_Destroy(owner); });
  EXPECT_EQ(Dlg_Run(Sample(), 2, owner, procedure), kIdCancel);

  // This procedure ends the dialog at the first message it receives, so no user action is needed.
  EXPECT_EQ(Dlg_Run(Sample(), 2, nullptr,
                    [](ZWND dialog, uint32_t, uintptr_t, intptr_t) { return Dlg_End(dialog, 7), 0; }),
            7);
  EXPECT_EQ(Dlg_Run(Sample(), 3, nullptr, procedure), kDialogFailed);
  EXPECT_EQ(Dlg_Run(Sample(), 99, nullptr, procedure), kDialogFailed);
}

TEST_F(Dialogs, ReducesTheHeightOfListsOnLowScreens) {
  const ZWND dialog = Dlg_Create(Sample(), 1, nullptr, nullptr);
  QWidget* widget = Wnd_Widget(dialog);
  const int usual = widget->sizeHint().height();
  // The reductions all count from the height measured at the start. At 5000 the lists can't shrink
  // far enough, so the dialog must remain higher than requested.
  for (const int less : {0, 20, 5000}) {
    FitHeight(widget, usual - less);
    EXPECT_EQ(widget->sizeHint().height() <= usual - less, less < 5000) << less;
  }
  Wnd_Destroy(dialog);
}

TEST_F(Dialogs, FindsControlsOnTabs) {
  std::vector<int> heard;
  ExpectDialog(5, [](ZWND dialog) {
    ClickControl(dialog, 197);
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    // The tab control is queried like a list: index 1 is the second page, reached with Ctrl+Tab.
    EXPECT_EQ(List_SelectedIndex(dialog, 250), 1);
    TypeInto(dialog, 100, "a");
    // Disabling 300 must also disable the field 100, which was enabled enough to accept text just
    // before.
    Dlg_Enable(dialog, 300, false);
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 100));
    Dlg_End(dialog, kIdOk);
  });
  Dlg_Run(Sample(), 5, nullptr, [&](ZWND, uint32_t message, uintptr_t wparam, intptr_t) {
    const int code = CommandCode(wparam);
    if (message == WM_COMMAND && code != kGotFocus && code != kLostFocus) heard.push_back(CommandId(wparam));
    return 0;
  });
  EXPECT_THAT(heard, ElementsAre(197, 250, 100));
}

TEST_F(Dialogs, CreatesControlsFromStoredItems) {
  const uint32_t radio = 0x50010009;
  // The four numbers of an item are the left, top, right and bottom edges. The field 100 reaches
  // from 44 to 144, which is half of the dialog's width of 200. The item of an unknown class must
  // not produce a control.
  const StoredDialog stored{"Find",
                            {200, 100},
                            {{"Static", "&Word", 0xFFFF, 0x50020000, {4, 4, 40, 14}},
                             {"EDIT", "", 100, 0x500301C4, {44, 4, 144, 26}},
                             {"Static", "Over all", 0xFFFF, 0x50020000, {44, 4, 144, 26}},
                             {"Button", "A", 300, radio, {8, 40, 48, 52}},
                             {"Button", "B", 301, radio, {8, 54, 48, 66}},
                             {"Button", "&Group", 0xFFFF, 0x50020007, {4, 28, 100, 90}},
                             {"Button", "C", 302, radio, {8, 68, 48, 80}},
                             {"Unknown", "", 5, 0, {}}}};
  ExpectDialog(kStoredDialog, [](ZWND dialog) {
    // B replaces A, but C is in another group, because the group box stands between them in the
    // list. So 301 and 302 are both checked.
    for (const int id : {300, 301, 302}) ClickControl(dialog, id);
    EXPECT_EQ(Dlg_CheckedRadio(dialog, 300, 301), 301);
    EXPECT_TRUE(Dlg_IsChecked(dialog, 302));
    const ZSIZE whole = Wnd_GetRect(dialog).Size();
    EXPECT_EQ(Wnd_GetRect(Dlg_GetControl(dialog, 100)).Width(), whole.width / 2);
    EXPECT_EQ(Dlg_ControlIds(dialog), (std::vector{100, 300, 301, 302}));
    // The text "Over all" has the same rectangle as the field and comes later in the list. The
    // field must still be on top at this point, which is (100, 10) in the units of the stored
    // dialog.
    EXPECT_TRUE(Wnd_Widget(Dlg_GetControl(dialog, 100))
                    ->isAncestorOf(Wnd_Widget(dialog)->childAt(whole.width / 2, whole.height / 10)));
    // The shortcut key of the group box leads to the checked button B, not to the first button A.
    PressAndReleaseKey('G', kAltModifier);
    EXPECT_EQ(Dlg_FocusedControlId(dialog), 301);
    PressAndReleaseKey('W', kAltModifier);
    EXPECT_EQ(Dlg_FocusedControlId(dialog), 100);
    // Enter must press the default button even in a text field with two lines.
    PressAndReleaseKey(VK_RETURN);
  });
  const ZWND dialog =
      Dlg_CreateStored(stored, nullptr, [](ZWND self, uint32_t message, uintptr_t wparam, intptr_t) {
        // None of the stored items has the id kIdOk, yet Enter must send this command.
        if (message == WM_COMMAND && wparam == kIdOk) Dlg_End(self, 5);
        return 0;
      });
  EXPECT_EQ(Dlg_RunModal(dialog), 5);
}

TEST_F(Dialogs, ScrollsStoredDialogsThatAreTooHigh) {
  const StoredDialog stored{"Find",
                            {200, 4000},
                            {{"EDIT", "", 100, 0x50010000, {4, 4, 144, 26}},
                             {"Static", "7 hits", 50, 0x50020000, {4, 30, 40, 40}},
                             {"Button", "Previous", 51, 0x50010000, {44, 30, 90, 44}},
                             {"Static", "9 hits", 52, 0x50020000, {4, 50, 40, 60}},
                             {"Button", "Checked Branches", 53, 0x50010003, {44, 50, 90, 60}},
                             {"Static", "Notes", 54, 0x50020000, {4, 70, 40, 80}},
                             {"Button", "", 55, 0x50010003, {44, 70, 90, 80}},
                             {"Button", "OK", kIdOk, 0x50010001, {4, 3980, 44, 3994}}}};
  ExpectDialog(kStoredDialog, [](ZWND dialog) {
    // The button counts as reached only if it is completely visible; a part of it is not enough.
    const auto isReached = [&] {
      const QWidget* ok = Wnd_Widget(Dlg_GetControl(dialog, kIdOk));
      return ok->visibleRegion().boundingRect() == ok->rect();
    };
    EXPECT_EQ(Dlg_FocusedControlId(dialog), 100);
    EXPECT_LT(Wnd_GetScreenRect(dialog).Height(), Desk_WorkAreaOf(dialog).Height())
        << "there must be space for the title bar";
    EXPECT_FALSE(isReached());
    // This serves two checks: OK becomes the next control after the field for the Tab key, and the
    // texts beside the disabled buttons show whether they are treated as labels.
    for (const int button : {51, 53, 55}) Dlg_Enable(dialog, button, false);
    PressAndReleaseKey(VK_TAB);
    EXPECT_TRUE(isReached());
    for (const int text : {50, 52})
      EXPECT_TRUE(Wnd_Widget(Dlg_GetControl(dialog, text))->isEnabled())
          << "this text is not the label of the disabled button";
    EXPECT_FALSE(Wnd_Widget(Dlg_GetControl(dialog, 54))->isEnabled())
        << "this text is the label, because the check box has no caption";
    ClickControl(dialog, kIdOk);
  });
  const ZWND dialog =
      Dlg_CreateStored(stored, nullptr, [](ZWND self, uint32_t message, uintptr_t wparam, intptr_t) {
        if (message == WM_COMMAND && wparam == kIdOk) Dlg_End(self, 5);
        return 0;
      });
  EXPECT_EQ(Dlg_RunModal(dialog), 5);
}

TEST_F(Dialogs, LoadsMenusAndKeysInTheLanguageOfTheModule) {
  const Menu menu = Menu_Load(platform::LoadModule("sampledeu4"), 102).value();
  EXPECT_EQ(menu[0].text, "&Datei");
  EXPECT_EQ(menu[0].items[0].text, "\xD6&ffnen...");
  EXPECT_FALSE(menu[0].items[1].items[0].enabled);
  // The entry is copied, so it doesn't depend on how long the loaded table exists.
  const KeyEntry key = Res_Keys(Sample(), 101).value()[1];
  EXPECT_EQ(std::tuple(key.flags, key.key, key.command),
            std::tuple(KeyEntry::kVirtualKey | kShiftModifier, VK_F3, 1541));
}

}  // namespace
}  // namespace desk
