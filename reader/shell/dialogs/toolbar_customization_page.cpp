#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/dialogs/customize_dialog.h"
#include "reader/shell/dialogs/draggable_command_list.h"
#include "reader/shell/frame/main_window_state.h"

namespace reader::shell {
namespace {

using namespace desk;

class ToolBarsPage : public CustomizePage {
 public:
  ToolBarsPage() : CustomizePage(106, CMDFLAG_NO_TOOLBAR) {}

 private:
  void OnEnter() override {
    EnableAllButtons();
    mouse_ = Loop_FilterMouse(
        [this](ZWND target, uint32_t message, ZPOINT at) { return OnMouse(target, message, at); });
  }

  bool OnLeave() override {
    mouse_ = {};
    return true;
  }

  void OnDestroy() override { mouse_ = {}; }

  void ShowCommands(const std::vector<uint32_t>& commands) override {
    const auto describe = [this](uint32_t command) {
      Dlg_SetText(Window(), kDescription, GetCommandLabel(command));
    };
    const auto edit = [this, describe](uint32_t command) {
      const ZPOINT position = Desk_PointerPosition();
      editing_ = true;
      EditToolTip(command);
      // Move the pointer back to the command. Otherwise, the pointer could be over a different command, whose
      // tool tip would be displayed instead of the new one.
      Desk_SetPointerPosition(position);
      editing_ = false;
      describe(command);
    };
    CommandCells_SetCells(
        GetControl(kCommands),
        {commands, describe, edit, [this](uint32_t command, ZPOINT at) { OnDrop(command, at); }});
  }

  void OnDrop(uint32_t command, ZPOINT at) {
    if (Wnd_GetScreenRect(Sheet_GetFromPage(Window())).Contains(at)) return;
    bars_.AddCommandAt(command, at);
    EnableAllButtons();
  }

  bool OnMouse(ZWND target, uint32_t message, ZPOINT at) {
    CToolBar* bar = message == WM_LBUTTONDOWN && !editing_ ? bars_.FindToolBarAt(at) : nullptr;
    if (!bar || !Wnd_IsWithin(target, bar->Window()) || !bar->HitTest(at)) return false;
    bars_.DragToolBarButton(bar, at);
    EnableAllButtons();
    return true;
  }

  // The user can also move the buttons of commands that are disabled at the moment.
  void EnableAllButtons() {
    for (CToolBar* bar : bars_.GetToolBars()) bar->EnableAllItems();
  }

  ToolbarManager& bars_ = *GetFrameState().bars;
  Subscription mouse_;
  bool editing_ = false;
};

}  // namespace

std::unique_ptr<uikit::CZRPage> MakeToolBarsPage() {
  return std::make_unique<ToolBarsPage>();
}

}  // namespace reader::shell
