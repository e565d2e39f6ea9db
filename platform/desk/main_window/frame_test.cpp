/*
 * Drives a main window and its child windows with simulated keys and clicks, and checks
 * activation, arrangement, the window list, menus and key filters. The fixture builds a visible,
 * active frame with a menu bar before each test. Two window procedures and some menu hooks append
 * what they receive to one shared string, so a single comparison checks which notifications
 * arrived and in what order. Parts of the activation and removal of child windows are posted to
 * the event loop, so pending events have to be handled before such a result is read.
 */
#include "platform/desk/main_window.h"

#include <gmock/gmock.h>

#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

#include "platform/desk/loop.h"
#include "platform/desk/menu.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/dynamic_library_loading.h"

namespace desk {
namespace {

using namespace test;
using testing::ElementsAre;

// Entries end in a space and accumulate until `TakeEvents` empties the string.
std::string events;

intptr_t FrameProcedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == WM_COMMAND) events += "command " + std::to_string(wparam) + ' ';
  return Wnd_CallDefault(window, message, wparam, lparam);
}

intptr_t ChildProcedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  // The window gets this path while it is being created, so children have equal paths until a test
  // changes one.
  if (message == WM_CREATE) Mdi_SetFile(window, "/books/law.tav");
  // Both windows involved receive the message with the same lparam, the new window. The one that
  // finds itself there writes "+", the other "-".
  if (message == WM_MDIACTIVATE)
    events += (reinterpret_cast<ZWND>(lparam) == window ? '+' : '-') + Wnd_GetText(window) + ' ';
  return Wnd_CallDefault(window, message, wparam, lparam);
}

class FrameTest : public DeskTest {
 protected:
  void SetUp() override {
    Wnd_RegisterClass({"Child", ChildProcedure});
    frame_ = Mdi_CreateFrame("Frame", "Reader", FrameProcedure);
    menu_ = Menu_Load(platform::LoadModule("sampleenu4"), 102).value();
    // The second popup, which the tests open with Alt+W, lists the child windows.
    menu_[1].listsWindows = true;
    Menu_SetBar(frame_, menu_);
    Wnd_Show(frame_);
    Wnd_Activate(frame_);
    ProcessPendingEvents();
    // The string is global, so this drops entries from the setup and from an earlier test.
    events.clear();
  }

  ZWND Child(const char* title, bool maximized = false) {
    const ZWND child = Mdi_CreateChild(frame_, "Child", title, {10, 10, 310, 210}, maximized, nullptr);
    ProcessPendingEvents();
    return child;
  }
  // Handles pending events first, so that posted work still counts towards the step that caused
  // it.
  static std::string TakeEvents() {
    ProcessPendingEvents();
    return std::exchange(events, {});
  }

  ZWND frame_ = nullptr;
  Menu menu_;
};

TEST_F(FrameTest, NotifiesChildrenWhenTheActiveChildChanges) {
  const ZWND a = Child("a"), b = Child("b"), c = Child("c");
  EXPECT_EQ(TakeEvents(), "+a -a +b -b +c ");
  EXPECT_THAT(Mdi_Children(frame_), ElementsAre(c, b, a));
  // The order of creation wraps around. By the rule in `ActivateNeighbor`, c at index 2 of 3 leads
  // to (2 + 3 + 1) % 3 = 0, which is a.
  PressAndReleaseKey(VK_F6, kCtrlModifier);
  EXPECT_EQ(TakeEvents(), "-c +a ");
  EXPECT_EQ(Wnd_GetFocus(), a);
  // Qt would close the child window with this key, but `ChildFrame` removes the shortcut.
  PressAndReleaseKey('W', kCtrlModifier);
  EXPECT_EQ(TakeEvents(), "");
  PressAndReleaseKey(VK_F4, kCtrlModifier);
  // There is no "-a", because a is destroyed by the default handling of WM_CLOSE and no longer
  // exists when its frame activates the topmost remaining window.
  EXPECT_EQ(TakeEvents(), "+c ");
  Mdi_DestroyChild(c);
  Mdi_DestroyChild(b);
  // `Mdi_DestroyChild` deactivates the active window before destroying it, so here "-c" and "-b"
  // do appear.
  EXPECT_EQ(TakeEvents(), "-c +b -b ");
  EXPECT_EQ(Mdi_ActiveChild(frame_), nullptr);
}

// Otherwise, screen readers assume that the main window isn't active.
TEST_F(FrameTest, ShowsScreenReadersOnlyOneTopLevelWindow) {
  std::vector<QString> windows;
  // Climbs from the child to the application. A child frame with the Window role would add a
  // second name.
  for (const QAccessibleInterface* seen = QAccessible::queryAccessibleInterface(Wnd_Widget(Child("law")));
       seen && seen->role() != QAccessible::Application; seen = seen->parent())
    if (seen->role() == QAccessible::Window) windows.push_back(seen->text(QAccessible::Name));
  EXPECT_THAT(windows, ElementsAre("Reader"));
}

TEST_F(FrameTest, MaximizesTheNextChildWhenAMaximizedOneIsDestroyed) {
  const ZWND a = Child("a", true), b = Child("b", true);
  EXPECT_EQ(Wnd_GetRect(b).Size(), Mdi_AvailableArea(frame_).Size());
  // The normal rectangle isn't overwritten while the window is maximized.
  EXPECT_EQ(Mdi_NormalRect(b), (ZRECT{10, 10, 310, 210}));
  Mdi_DestroyChild(b);
  ProcessPendingEvents();
  EXPECT_EQ(Mdi_State(a), WindowState::kMaximized);
  EXPECT_EQ(Wnd_GetText(frame_), "Reader - [a]");
  Mdi_DestroyChild(a);
  ProcessPendingEvents();
  EXPECT_EQ(Wnd_GetText(frame_), "Reader");
}

TEST_F(FrameTest, ActivatesTheNextVisibleChildWhenTheActiveOneIsMinimized) {
  const ZWND a = Child("a"), b = Child("b"), c = Child("c");
  for (const ZWND child : {c, b, a}) {
    EXPECT_EQ(Mdi_ActiveChild(frame_), child);
    Mdi_SetState(child, WindowState::kMinimized);
    ProcessPendingEvents();
  }
  // After the last window is minimized, there is no visible one to switch to, so a stays active.
  EXPECT_EQ(Mdi_ActiveChild(frame_), a);
  PressAndReleaseKey('W', kAltModifier);
  TypeCharacters("2");
  ProcessPendingEvents();
  EXPECT_EQ(Mdi_State(b), WindowState::kNormal);
  // Activating a minimized window doesn't restore it. It stays active because `ChildFrame` moves
  // on only when a window becomes minimized, not while it already is.
  Mdi_Activate(c);
  ProcessPendingEvents();
  EXPECT_EQ(Mdi_ActiveChild(frame_), c);
}

TEST_F(FrameTest, RemovesTheFrameOfADestroyedMinimizedChild) {
  const ZWND a = Child("a"), b = Child("b");
  Mdi_SetState(b, WindowState::kMinimized);
  Wnd_Destroy(b);
  // `Wnd_Destroy` leaves the removal of the surrounding frame to a posted callback, so a may
  // become active later.
  EXPECT_TRUE(WaitUntil([&] { return Mdi_ActiveChild(frame_) == a; }));
}

TEST_F(FrameTest, DoesNotTakeTheFocusFromAnotherWindowWhenAChildChangesState) {
  const ZWND a = Child("a"), other = Mdi_CreateFrame("Other", "Other", Wnd_CallDefault);
  Wnd_Show(other);
  Wnd_Activate(other);
  // The child starts out normal, so both passes really change its state instead of taking the
  // early return in `Mdi_SetState`.
  for (const WindowState state : {WindowState::kMaximized, WindowState::kNormal}) {
    Mdi_SetState(a, state);
    ProcessPendingEvents();
    EXPECT_EQ(Mdi_State(a), state);
    EXPECT_EQ(Wnd_GetActive(), other);
  }
  Wnd_Destroy(other);
}

TEST_F(FrameTest, HidesTheSplashScreenWhenTheMainWindowAppears) {
  const ZWND splash = Wnd_Create({.className = "Child", .style = 0, .kind = WindowKind::kSplash});
  Wnd_Show(splash);
  const ZWND late = Mdi_CreateFrame("Late", "Late", Wnd_CallDefault);
  // Creating the main window isn't enough; the splash screen is hidden when `Mdi_SetState` first
  // shows the window.
  EXPECT_TRUE(Wnd_IsVisible(splash));
  Mdi_SetState(late, WindowState::kNormal);
  EXPECT_FALSE(Wnd_IsVisible(splash));
}

TEST_F(FrameTest, OpensEachChildAtTheRequestedPosition) {
  const ZWND a = Child("a"), b = Child("b");
  for (const ZWND child : {a, b}) EXPECT_EQ(Mdi_NormalRect(child), (ZRECT{10, 10, 310, 210}));
}

TEST_F(FrameTest, TilesChildrenAndActivatesThemByClick) {
  const ZWND a = Child("a"), b = Child("b", true);
  const int whole = Mdi_AvailableArea(frame_).Height();
  Status_Show(frame_, true);
  const auto [width, height] = Mdi_AvailableArea(frame_).Size();
  EXPECT_EQ(height, whole - Wnd_GetRect(Status_Window(frame_)).Height());
  Mdi_Arrange(frame_, Arrangement::kStacked);
  // The topmost window, b, comes first, so a gets the lower part. With a height of 501, it reaches
  // from 250 to 501 and no pixel row is lost.
  EXPECT_EQ(Mdi_NormalRect(a), (ZRECT{0, height / 2, width, height}));
  Mdi_Arrange(frame_, Arrangement::kSideBySide);
  EXPECT_EQ(Mdi_NormalRect(b), (ZRECT{0, 0, width / 2, height}));
  TakeEvents();
  // Side by side, b doesn't cover a, so the click reaches it.
  Click(a, {20, 20});
  EXPECT_EQ(TakeEvents(), "-b +a ");
}

TEST_F(FrameTest, CreatesMenusOnDemandAndKeepsTheFocus) {
  const ZWND a = Child("a");
  Child("b");
  bool canOpen = false;
  Menu_SetBar(frame_, menu_,
              {.prepareItems = [&](Menu* items) { items->front().enabled = canOpen; },
               .onClosed = [] { events += "closed "; },
               .onHelp = [](uint32_t id) { events += "help " + std::to_string(id) + ' '; }});
  TakeEvents();
  PressAndReleaseKey('W', kAltModifier);
  TypeCharacters("1");
  EXPECT_EQ(TakeEvents(), "closed -b +a ");

  // The hook captured this variable by reference and runs again when the menu opens, so the first
  // item is now enabled.
  canOpen = true;
  PressAndReleaseKey('F', kAltModifier);
  EXPECT_EQ(Wnd_GetFocus(), a);
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(TakeEvents(), "closed command 1002 ");
  PressAndReleaseKey('F', kAltModifier);
  // Moves from the first item around to the last one, 1006.
  PressAndReleaseKey(VK_UP);
  PressAndReleaseKey(VK_F1);
  EXPECT_EQ(TakeEvents(), "closed help 1006 ");
  EXPECT_EQ(Wnd_GetFocus(), a);
}

TEST_F(FrameTest, OpensTheFirstMenuWithF10) {
  const ZWND child = Child("a");
  // A tool window is outside the frame, yet F10 pressed there has to open the frame's menu.
  const ZWND tool =
      Wnd_Create({.className = "Child", .style = 0, .parent = frame_, .kind = WindowKind::kTool});
  for (const ZWND window : {child, tool}) {
    Wnd_Show(window);
    Wnd_SetFocus(window);
    TakeEvents();
    PressAndReleaseKey(VK_F10);
    ASSERT_TRUE(QApplication::activePopupWidget());
    TypeCharacters("x");
    EXPECT_EQ(TakeEvents(), "command 1006 ");
  }
}

TEST_F(FrameTest, ListsWindowsWithEqualTitlesByTheirFiles) {
  const auto listed = [&] {
    PressAndReleaseKey('W', kAltModifier);
    std::vector<std::string> texts;
    for (const QAction* action : QApplication::activePopupWidget()->actions()) {
      // Entries look like "&1 Law". Skipping three characters leaves the title.
      if (action->text().startsWith('&') && action->text()[1].isDigit())
        texts.push_back(action->text().mid(3).toStdString());
    }
    PressAndReleaseKey(VK_ESCAPE);
    return texts;
  };
  const ZWND one = Child(""), other = Child("Law"), bible = Child("Bible");
  EXPECT_EQ(listed()[0], "");
  Wnd_SetText(one, "Law");
  Mdi_SetFile(other, "/books/law 2.tav");
  Mdi_SetFile(bible, "/books/bible.tav");
  // A file name is added only where titles are equal; one still has the path from its creation.
  EXPECT_THAT(listed(), ElementsAre("Law (law.tav)", "Law (law 2.tav)", "Bible"));
  Mdi_SetFile(other, "/old/law.tav");
  // The file names are now equal too, so full paths tell the windows apart.
  EXPECT_THAT(listed(), ElementsAre("Law (/books/law.tav)", "Law (/old/law.tav)", "Bible"));
  Mdi_SetFile(other, "/books/law.tav");
  // Equal paths would distinguish nothing, so they are left out.
  EXPECT_THAT(listed(), ElementsAre("Law", "Law", "Bible"));
}

TEST_F(FrameTest, HandlesShortcutsAfterAMenuWasCanceled) {
  std::string keys;
  // Declared after `keys`, so the filter ends before the string it writes to is destroyed.
  const Subscription filter = Loop_FilterKeys([&](ZWND, Keystroke stroke) {
    keys += static_cast<char>(stroke.key);
    // Lets F through to open the menu and consumes other keys. Escape is missing from the result
    // because filters aren't called while a menu is open.
    return stroke.key != 'F';
  });
  for (const bool withChild : {false, true}) {
    if (withChild) Child("a");
    PressAndReleaseKey('F', kAltModifier);
    PressAndReleaseKey(VK_ESCAPE);
    PressAndReleaseKey('P', kCtrlModifier);
    PressAndReleaseKey('F');  // doesn't open the menu again
    EXPECT_EQ(std::exchange(keys, {}), "FPF");
  }
}

// While a screen reader is running, Qt delays every key. When the user presses Alt+F, the Alt key therefore
// arrives after the menu has already opened.
TEST_F(FrameTest, KeepsTheMenuOpenWhenAltArrivesLate) {
  const auto isOpenAfterAlt = [] {
    QKeyEvent alt(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
    QApplication::sendEvent(QApplication::activePopupWidget(), &alt);
    ProcessPendingEvents();
    return QApplication::activePopupWidget() != nullptr;
  };
  PressAndReleaseKey(VK_MENU);
  PressAndReleaseKey(VK_ESCAPE);
  PressAndReleaseKey('F', kAltModifier);
  ASSERT_TRUE(isOpenAfterAlt());
  // A further press of Alt does close the menu; just the late one is ignored.
  PressAndReleaseKey(VK_MENU);
  EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(FrameTest, ReturnsTheChoiceOfAContextMenu) {
  uint32_t choice = 1;
  // The call returns after the menu has closed, so the keys have to come from the next step while
  // it is still running.
  const auto track = [&] { choice = Menu_ShowContextMenu(frame_, menu_[0].items, {100, 100}); };
  RunSteps({track, [] { TypeCharacters("x"); }});
  EXPECT_EQ(choice, 1006u);
  RunSteps({track, [] { PressAndReleaseKey(VK_RETURN); }});  // the first command is selected
  EXPECT_EQ(choice, 1002u);
  RunSteps({track, [] { PressAndReleaseKey(VK_ESCAPE); }});
  // Canceling yields 0, which replaces the 1002 from the step before.
  EXPECT_EQ(choice, 0u);
}

}  // namespace
}  // namespace desk
