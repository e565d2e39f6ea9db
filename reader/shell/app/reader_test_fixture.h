// For tests of the shell: runs the reader in the test process, with the mock view from reader/shell/testing/
// instead of the real one.
#pragma once

#include <gmock/gmock.h>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/menu.h"
#include "platform/desk/testing/ui_driver.h"
#include "reader/shell/app/frame_window_procedure.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/testing/mock_view.h"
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
    // Prevents the reader from loading the extensions that were built with it.
    uikit::Key(uikit::KeyRoot::kMachine, kReaderKey).Delete("Extensions");
  }
  ~ReaderTest() override { Brevio_CleanupInstance(); }

  bool TryStart(Arguments arguments) {
    arguments.insert(arguments.begin(), "-l1033");
    return Brevio_LoadResources(arguments) && Brevio_InitializeApplication() &&
           Brevio_InitializeInstance(arguments);
  }

  // Starts the reader without the Welcome dialog, and clears the log.
  void Start(const Arguments& arguments = {"a.tav"}) {
    ASSERT_TRUE(TryStart(arguments)) << uikit::Brevio_GetError();
    Frame_CancelScheduledWelcomeDialog();
    Wnd_Activate(Frame_GetWindow());
    RunIdleProcessing();
    TakeLog();
  }

  void Restart() {
    Brevio_CleanupInstance();
    Start();
  }

  // Does what the main loop does when it is idle.
  static void RunIdleProcessing() {
    do ProcessPendingEvents();
    while (Frame_IdleProc());
    Frame_UpdateToolBars();
  }

  static void RunCommand(uint32_t id) {
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, id);
    RunIdleProcessing();
  }

  std::vector<std::string> TakeLog() { return std::exchange(view_.log, {}); }

  // Returns an open modeless dialog, which is either a separate window or inside the frame.
  static ZWND FindDialog() {
    for (const ZWND window : Wnd_Children(nullptr)) {
      if (Wnd_IsVisible(window) && Wnd_IsClass(window, kDialogClass)) return window;
    }
    const std::vector<ZWND> inside = Wnd_FindByClass(Frame_GetWindow(), kDialogClass);
    return inside.empty() ? nullptr : inside.front();
  }

  static CToolBar* FindToolBar(std::string_view name) {
    for (CToolBar* bar : GetFrameState().bars->GetToolBars()) {
      if (bar->GetDisplayName() == name) return bar;
    }
    return nullptr;
  }

  // Returns the items of a submenu in the menu bar, such as "&Open...\tCtrl+O" or "Submenu {...}". Disabled
  // items are in parentheses, and "-" is a separator.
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

  // Drags the mouse from one point on the screen to another. `window` is the window at the first point.
  static void DragOnScreen(ZWND window, ZPOINT from, ZPOINT to, uint32_t modifiers = 0) {
    Drag(window, Wnd_FromScreen(window, from), Wnd_FromScreen(window, to), modifiers);
  }

  MockView& view_ = GetMockView();
  const uikit::Key key_{uikit::KeyRoot::kUser, kReaderKey};
};

}  // namespace reader::shell
