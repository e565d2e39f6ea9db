// Tests dragging toolbars and their buttons, and the dialogs that customize toolbars, menus and keys.
#include <set>

#include "platform/desk/property_sheet.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/shell/app/reader_test_fixture.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

// Starts the reader for each test. The helpers work in screen coordinates, so a test can drag from
// one window to another or onto bare parts of the frame.
class Bars : public ReaderTest {
 protected:
  Bars() { Start(); }

  static ZRECT Client() { return Wnd_GetScreenRect(Mdi_ClientWindow(Frame_GetWindow())); }
  // Grabs the toolbar 3 pixels inside the corner of its window, so `to` is where the pointer ends
  // up, not the new corner of the toolbar.
  static void DragBar(CToolBar* bar, ZPOINT to, uint32_t modifiers = 0) {
    DragOnScreen(bar->Window(), Wnd_ToScreen(bar->Window(), ZPOINT{3, 3}), to, modifiers);
  }
  // `by` counts from the middle of the item. Small distances nudge a button and larger ones move
  // it, as `FrameBars::DropButton` decides.
  static void DragButton(CToolBar* bar, size_t index, ZPOINT by) {
    const ZPOINT from = bar->GetItemRect(index).Center();
    DragOnScreen(bar->GetCommandHwnd(index), from, from + by);
  }
  static std::vector<uint32_t> Commands(const char* name) { return FindToolBar(name)->Settings().commands; }

  // Opens the Customize dialog, selects a page and a category of commands, and calls `use` with this page.
  void Customize(int page, const char* category, const std::function<void(ZWND page)>& use) {
    bool used = false;
    // Posted before the command is sent, because sending it returns only after the dialog has
    // ended. Posted later, the callback would find no dialog, and nothing would end it.
    Loop_PostCallback([&] {
      const ZWND sheet = FindDialog();
      Sheet_SelectPage(sheet, page);
      Choose(Sheet_CurrentPage(sheet), 100, category);
      // An exception, such as one from `at()` in a test's lambda, stops here. The callback then
      // still reaches `Dlg_End`, and the test fails instead of waiting in an open dialog.
      EXPECT_NO_THROW(use(Sheet_CurrentPage(sheet)));
      used = true;
      Dlg_End(sheet, kIdOk);
    });
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, msg::kCmdCustomize);
    EXPECT_TRUE(used);
    RunIdleProcessing();
  }

  static void Choose(ZWND page, int list, const char* text) {
    List_Select(page, list, List_Find(page, list, text));
    // The page reacts to this message, so it's sent explicitly after the selection has been set.
    Wnd_Send(page, WM_COMMAND, MakeCommandParam(list, kSelectionChanged));
  }
};

TEST_F(Bars, DockAndFloatAndAreRestored) {
  const ZRECT before = Client();
  // This point lies 3 pixels inside the left edge of the client area, which is close enough to
  // dock there.
  DragBar(FindToolBar("Standard"), {before.left + 3, before.Center().y});
  EXPECT_EQ(FindToolBar("Standard")->side, kLeft);
  EXPECT_GT(Client().left, before.left);
  DragBar(FindToolBar("Query"), {before.right - 3, before.Center().y});
  EXPECT_TRUE(FindToolBar("Query")->IsFloating()) << "a control can't stand upright";
  // This point is near the bottom edge, where the toolbar could dock. With Alt, `FrameBars::Track`
  // lets it float wherever it's dropped.
  DragBar(FindToolBar("Navigation"), {before.Center().x, Client().bottom - 3}, kAltModifier);
  ASSERT_TRUE(FindToolBar("Navigation")->IsFloating());

  const ZWND floating = Wnd_GetTopLevel(FindToolBar("Navigation")->Window());
  const ZRECT wide = Wnd_GetScreenRect(floating);
  // One pixel inside the window is still on its left edge. Moving this edge 29 pixels to the right
  // leaves less width, so the buttons wrap into more rows and the window gets higher.
  // `FrameBars::TrackEdge` keeps the right edge in place.
  DragOnScreen(floating, {wide.left + 1, wide.Center().y}, {wide.left + 30, wide.Center().y});
  EXPECT_GT(Wnd_GetScreenRect(floating).Height(), wide.Height());
  EXPECT_EQ(Wnd_GetScreenRect(floating).right, wide.right);
  ClickControl(floating, msg::kCmdGoBack);
  EXPECT_THAT(TakeLog(), ElementsAre("Go Back"));

  const std::vector<ToolBarSettings> settings = GetFrameState().bars->Settings();
  const ZRECT client = Client(), narrow = Wnd_GetScreenRect(floating);
  Restart();
  EXPECT_EQ(GetFrameState().bars->Settings(), settings);
  EXPECT_EQ(Client(), client);
  // The window is looked up again, because `floating` belongs to the frame from before the
  // restart.
  EXPECT_EQ(Wnd_GetScreenRect(Wnd_GetTopLevel(FindToolBar("Navigation")->Window())), narrow);
}

TEST_F(Bars, KeepPositionsWhenAnotherIsShown) {
  DragBar(FindToolBar("Annotations"), {Client().Center().x, Client().top - 1});
  Restart();
  const auto places = [] {
    // The names are the keys because the toolbar objects don't outlive a restart.
    std::map<std::string, ZRECT> places;
    for (CToolBar* bar : GetFrameState().bars->GetToolBars())
      if (bar->visible) places[bar->GetDisplayName()] = Wnd_GetScreenRect(bar->Window());
    return places;
  };
  for (const char* name : {"Formatting", "Links", "Tables"}) {
    GetFrameState().bars->ShowControlBar(FindToolBar(name), true);
    // Taken after the toolbar is shown. So the test compares the places before and after a
    // restart, and others may move when a toolbar appears.
    const std::map<std::string, ZRECT> before = places();
    Restart();
    EXPECT_EQ(places(), before) << name;
  }
}

TEST_F(Bars, ShowMixedStateOfFormats) {
  CToolBar* const bar = FindToolBar("Formatting");
  GetFrameState().bars->ShowControlBar(bar, true);
  const std::vector<uint32_t> commands = Commands("Formatting");
  const ZWND button = bar->GetCommandHwnd(std::ranges::find(commands, msg::kCmdBold) - commands.begin());
  // Equal images fall together in the set. A size of 3 therefore means that the button looks
  // different for each of the three values.
  std::set<std::string> looks;
  for (const int32_t bold : {0, 1, 2}) {
    view_.bold = bold;
    RunIdleProcessing();
    looks.insert(CaptureWindow(button).ToPng());
  }
  EXPECT_EQ(looks.size(), 3u);
}

// The position is far outside the client area, so the toolbar is moved to its corner. The commands
// are tidied too, where 0 is a separator: those at the ends disappear, the double one becomes
// single, and one is added between `kCmdQueryTool` and `kCmdOpen`.
TEST_F(Bars, MoveToFrameIfTheirScreenIsMissing) {
  const CToolBar* bar = GetFrameState().bars->CreateToolBar(
      {.commands = {0, msg::kCmdNew, 0, 0, msg::kCmdQueryTool, msg::kCmdOpen, 0},
       .position = {9000, 40},
       .visible = true});
  EXPECT_EQ(bar->position, Client().TopLeft());
  EXPECT_THAT(Commands("Toolbar 1"), ElementsAre(msg::kCmdNew, 0, msg::kCmdQueryTool, 0, msg::kCmdOpen));
}

TEST_F(Bars, CanBeShownRenamedAndDeletedInDialog) {
  // Each expected dialog or message box is announced before the action that opens it, also within
  // the outer dialog.
  ExpectDialog(160, [](ZWND dialog) {
    Choose(dialog, 100, "Formatting");
    Dlg_FocusControl(dialog, 100);
    // The space bar shows the selected toolbar. `IsDocked` at the end depends on this, since it's
    // false for a hidden toolbar.
    PressAndReleaseKey(VK_SPACE);
    ExpectDialog(10003, [](ZWND rename) {
      TypeInto(rename, 100, "Mine");
      ClickControl(rename, kIdOk);
    });
    ClickControl(dialog, 104);
    ExpectDialog(10003, [](ZWND rename) {
      // Names are compared without regard to case. "Mine" is taken by now, so this toolbar becomes
      // "mine 2".
      TypeInto(rename, 100, "mine");
      ClickControl(rename, kIdOk);
    });
    Choose(dialog, 100, "Standard");
    ClickControl(dialog, 104);
    Choose(dialog, 100, "Query");
    ExpectMessageBox("Yes");
    ClickControl(dialog, 105);
    ClickControl(dialog, 101);
    // The changes take effect at once, so leaving the dialog with Cancel doesn't undo them.
    ClickControl(dialog, kIdCancel);
  });
  RunCommand(msg::kCmdToolBars);
  Restart();
  ASSERT_TRUE(FindToolBar("Mine"));
  EXPECT_TRUE(FindToolBar("Mine")->IsDocked() && FindToolBar("mine 2"));
  EXPECT_FALSE(FindToolBar("Query") || GetFrameState().settings.preferences.showToolTips);
}

TEST_F(Bars, ButtonsCanBeAddedMovedAndRemoved) {
  Customize(0, "Window", [](ZWND page) {
    const ZWND cells = Dlg_GetControl(page, 101);
    const ZPOINT first = Wnd_ToScreen(cells, ZPOINT{25, 25});
    DragOnScreen(cells, first, FindToolBar("Navigation")->GetItemRect(1).Center());
    EXPECT_THAT(Commands("Navigation"),
                ElementsAre(msg::kCmdGoBack, msg::kCmdArrangeIcons, msg::kCmdGoForward));
    // Six pixels are only a nudge: to the right, it puts a separator before the button, and to the
    // left, it removes this separator again.
    DragButton(FindToolBar("Navigation"), 1, {6, 0});
    EXPECT_THAT(Commands("Navigation"),
                ElementsAre(msg::kCmdGoBack, 0, msg::kCmdArrangeIcons, msg::kCmdGoForward));
    DragButton(FindToolBar("Navigation"), 2, {-6, 0});
    // If a unit is one pixel, 62 from the middle of the first button reaches 73.5, past three
    // buttons of 23. So the button goes to the end.
    DragButton(FindToolBar("Navigation"), 0, {62, 0});
    EXPECT_THAT(Commands("Navigation"),
                ElementsAre(msg::kCmdArrangeIcons, msg::kCmdGoForward, msg::kCmdGoBack));

    DragOnScreen(cells, first, {Client().left + 2, Client().top + 60});
    ASSERT_TRUE(FindToolBar("Toolbar 1"));
    EXPECT_EQ(FindToolBar("Toolbar 1")->side, kLeft);
    // The button is dropped outside any toolbar and is removed. It was the only one, so its
    // toolbar disappears with it.
    DragButton(FindToolBar("Toolbar 1"), 0, {90, 0});
    EXPECT_FALSE(FindToolBar("Toolbar 1"));
  });
  // Dragging buttons must not execute their commands.
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(Bars, CustomizedMenusAreSavedAndReset) {
  enum { kMenus = 110, kTree, kInsert, kDelete, kRename, kReset = 116 };
  Customize(1, "Window", [](ZWND page) {
    // `menu` and `item` count from 0. Without an item, the menu itself is selected, so `select(1,
    // {})` means the whole second menu and `select(0, 0)` the first item of the first menu.
    const auto select = [&](size_t menu, std::optional<size_t> item) {
      const TreeItem top = Tree_Children(page, kTree, 0).at(menu);
      Tree_Select(page, kTree, item ? Tree_Children(page, kTree, top).at(*item) : top);
      Wnd_Send(page, WM_COMMAND, MakeCommandParam(kTree, kSelectionChanged));
    };
    EXPECT_EQ(List_Text(page, kMenus, List_SelectedIndex(page, kMenus)), "Text") << "the one that shows";
    Choose(page, 101, "Cascade");
    select(1, {});
    EXPECT_FALSE(Dlg_IsEnabled(page, kInsert));
    // Deletes the whole Edit menu, because no item in it is selected.
    ClickControl(page, kDelete);
    select(0, 0);
    // The command goes before the selected item, so it's the first one in the File menu after the
    // restart.
    ClickControl(page, kInsert);
    ClickControl(page, kRename);
    TypeCharacters("One, on|another");
    PressAndReleaseKey(VK_RETURN);
  });
  Restart();
  EXPECT_EQ(GetMenuTexts("&File").at(0), "One, on another");
  // The new text belongs to the command, not to one menu item, so it also appears in the Window
  // menu.
  EXPECT_THAT(GetMenuTexts("&Window"), Contains("One, on another"));
  EXPECT_THAT(GetMenuTexts("&Edit"), IsEmpty());
  Customize(1, "File", [](ZWND page) { ClickControl(page, kReset); });
  EXPECT_THAT(GetMenuTexts("&Window"), Contains("&Cascade"));
  EXPECT_THAT(GetMenuTexts("&Edit"), testing::Not(IsEmpty()));
}

TEST_F(Bars, KeyIsReassignedToAnotherCommand) {
  enum { kNewKey = 111, kTaken, kAssign };
  Customize(2, "Stand-in", [](ZWND page) {
    Choose(page, 101, "Print");
    Dlg_FocusControl(page, kNewKey);
    PressAndReleaseKey(VK_F6, kCtrlModifier);
    EXPECT_FALSE(Dlg_IsEnabled(page, kAssign));
    // A letter without modifiers stands for the letter with Ctrl. So this key is the one for Save,
    // and after the assignment, Ctrl+S prints.
    PressAndReleaseKey('S');
    EXPECT_EQ(Dlg_Text(page, kTaken), uikit::FormatResourceString(msg::kKeyUsedFor, {"Save"}));
    ClickControl(page, kAssign);
    Dlg_FocusControl(page, kNewKey);
    TypeCharacters("ö");
    EXPECT_EQ(Dlg_Text(page, kNewKey), "Ctrl+\xD6");
  });
  Restart();
  PressAndReleaseKey('S', kCtrlModifier);
  EXPECT_THAT(TakeLog(), ElementsAre("Print"));
}

}  // namespace
}  // namespace reader::shell
