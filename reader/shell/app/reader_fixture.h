// For the shell's tests: the reader with the stand-in view, in this process.
#pragma once

#include <gmock/gmock.h>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/frame.h"
#include "platform/desk/loop.h"
#include "platform/desk/menu.h"
#include "platform/desk/testing/driver.h"
#include "reader/shell/app/frame_window.h"
#include "reader/shell/app/reader.h"
#include "reader/shell/frame/dispatch.h"
#include "reader/shell/frame/frame_state.h"
#include "reader/shell/testing/stand_in_view.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader::shell {

using namespace desk;
using namespace desk::test;
using namespace reader::test;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class ReaderTest : public DeskTest {
 protected:
  ReaderTest() {
    view_ = {};
    uikit::Key(uikit::KeyRoot::kMachine, kReaderKey).Delete("Extensions");  // those that have been built
  }
  ~ReaderTest() override { Brevio_CleanupInstance(); }

  bool TryStart(Arguments arguments) {
    arguments.insert(arguments.begin(), "-l1033");
    return Brevio_LoadResources(arguments) && Brevio_InitializeApplication() &&
           Brevio_InitializeInstance(arguments);
  }

  // Without the Welcome dialog, and with an empty log.
  void Start(const Arguments& arguments = {"a.tav"}) {
    ASSERT_TRUE(TryStart(arguments)) << uikit::Brevio_GetError();
    Frame_CancelWaitForWelcome();
    Wnd_Activate(Frame_GetWindow());
    Idle();
    TakeLog();
  }

  void Restart() {
    Brevio_CleanupInstance();
    Start();
  }

  // What the main loop does when it has nothing else to do.
  static void Idle() {
    do ProcessPendingEvents();
    while (Frame_IdleProc());
    Frame_UpdateToolBars();
  }

  static void RunCommand(uint32_t id) {
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, id);
    Idle();
  }

  std::vector<std::string> TakeLog() { return std::exchange(view_.log, {}); }

  // A dialog that is not modal: a window of its own, or else one that lies in the frame.
  static ZWND FindDialog() {
    for (const ZWND window : Wnd_Children(nullptr)) {
      if (Wnd_IsVisible(window) && Wnd_IsClass(window, kDialogClass)) return window;
    }
    const std::vector<ZWND> inside = Wnd_FindByClass(Frame_GetWindow(), kDialogClass);
    return inside.empty() ? nullptr : inside.front();
  }

  static CToolBar* FindToolBar(std::string_view name) {
    for (CToolBar* bar : TheFrame().bars->ToolBars()) {
      if (bar->GetDisplayName() == name) return bar;
    }
    return nullptr;
  }

  // A submenu of the menu bar: "&Open...\tCtrl+O", "(&Greyed)", "-", "Submenu {...}".
  static std::vector<std::string> GetMenuTexts(std::string_view title) {
    const Menu bar = Menu_PreparedBar(Frame_GetWindow());
    const auto found = std::ranges::find(bar, title, &MenuItem::text);
    return found == bar.end() ? std::vector<std::string>() : GetItemTexts(found->items);
  }

  static std::vector<std::string> GetItemTexts(const Menu& items) {
    std::vector<std::string> texts;
    for (const MenuItem& item : items) {
      std::string text =
          item.kind == MenuItem::kSeparator ? "-" : item.text + (item.key.empty() ? "" : '\t' + item.key);
      for (const std::string& inner : GetItemTexts(item.items)) text += " {" + inner + '}';
      texts.push_back(item.enabled ? text : '(' + text + ')');
    }
    return texts;
  }

  // From one point of the screen to another, beginning on the window that lies there.
  static void DragOnScreen(ZWND window, ZPOINT from, ZPOINT to, uint32_t modifiers = 0) {
    Drag(window, Wnd_FromScreen(window, from), Wnd_FromScreen(window, to), modifiers);
  }

  StandIn& view_ = TheStandIn();
  const uikit::Key key_{uikit::KeyRoot::kUser, kReaderKey};
};

}  // namespace reader::shell
