/*
 * Runs the Customize dialog and implements what its pages have in common. CustomUIDialog creates
 * the three pages, puts those chosen by the mask into a property sheet and runs it while two
 * filters hold back input to the frame and the floating toolbars. When a category is chosen,
 * CustomizePage collects its commands and hands them to the ShowCommands of the derived page.
 * After the sheet closes, the frame's menu and the controls in toolbars are updated.
 */
#include "reader/shell/dialogs/customize_dialog.h"

#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/dialogs/draggable_command_list.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using namespace desk;

// Describes a text that belongs to a command and that the user can edit, such as a tool tip.
struct TextEditor {
  uint32_t dialog;
  size_t maxLength;
  std::optional<std::string> (*get)(uint32_t);
  bool (*set)(uint32_t, std::string_view);
};

class CCommandTextDlg : public uikit::CZRDialog {
 public:
  CCommandTextDlg(ZWND parent, const TextEditor& editor, uint32_t command)
      : CZRDialog(editor.dialog, parent), editor_(editor), command_(command) {}

 private:
  enum { kText = 100, kName };

  bool UpdateData(bool save) override {
    if (save) return editor_.set(command_, Dlg_Text(Window(), kText));
    const std::string text = editor_.get(command_).value_or("");
    Dlg_SetText(Window(), kName, uikit::CmdMgr_GetCommandName(command_));
    // The old text will be replaced, so its length counts as available. With a limit of 79, an old
    // text of 20 characters and 30 remaining, the user can type 50.
    Dlg_SetMaxLength(Window(), kText,
                     static_cast<int>(std::min(
                         editor_.maxLength, text.size() + uikit::CmdMgr_GetRemainingTextLength(command_))));
    Dlg_SetText(Window(), kText, text);
    Dlg_FocusControl(Window(), kText);
    return true;
  }

  TextEditor editor_;
  uint32_t command_;
};

// Reports whether the window belongs to the frame or to a floating toolbar. The Customize dialog doesn't
// block these windows, so their input must be filtered.
bool IsOutsideSheet(ZWND window) {
  const ZWND top = Wnd_GetTopLevel(window);
  return top == Frame_GetWindow() ||
         std::ranges::any_of(GetFrameState().bars->GetToolBars(),
                             [&](CToolBar* bar) { return Wnd_GetTopLevel(bar->Window()) == top; });
}

// While the Customize dialog is open, the user can move toolbars but not use their buttons or anything else
// in the frame. Returns true if a mouse event must be ignored.
bool MustIgnoreMouse(ZWND target, uint32_t message, ZPOINT point) {
  // Moves and button releases pass everywhere; other mouse messages are checked only outside the
  // sheet.
  if (message == WM_MOUSEMOVE || message == WM_LBUTTONUP || !IsOutsideSheet(target)) return false;
  const CToolBar* bar = GetFrameState().bars->FindToolBarAt(point);
  // A press beside the buttons passes, so that a toolbar can be dragged. HitTest returns an
  // optional, so a hit on button 0 also counts as true.
  return !bar || bar->HitTest(point);
}

}  // namespace

void CustomizePage::OnInitDialog() {
  CZRPage::OnInitDialog();
  // Changes take effect without a confirmation, so there is nothing to cancel and OK only closes
  // the dialog.
  Dlg_Show(Sheet_GetFromPage(Window()), kIdCancel, false);
  Dlg_SetText(Sheet_GetFromPage(Window()), kIdOk, GetString(msg::kCloseCustomize));
  for (const std::string& category : uikit::CmdMgr_EnumCategories())
    List_Add(Window(), kCategories, category);
  List_Select(Window(), kCategories, 0);
  // The qualified call skips the derived OnCommand but still reaches the derived ShowCommands. A
  // derived page must therefore prepare whatever its ShowCommands uses before it calls this
  // method.
  CustomizePage::OnCommand(kCategories, kSelectionChanged);
}

void CustomizePage::OnCommand(int id, int code) {
  if (id != kCategories || code != kSelectionChanged) return;
  std::vector<uint32_t> commands;
  for (const tagZRCMDINFOA* command :
       uikit::CmdMgr_EnumCommands(List_Text(Window(), id, List_SelectedIndex(Window(), id)))) {
    if (!(command->dwFlags & excludedFlag_)) commands.push_back(command->uCommandID);
  }
  ShowCommands(commands);
}

void CustomizePage::AddCommands(const std::vector<uint32_t>& commands) {
  // Appends without clearing, so the caller empties the list first.
  for (const uint32_t command : commands) List_Add(Window(), kCommands, GetCommandLabel(command), command);
  List_Select(Window(), kCommands, 0);
}

std::string CustomizePage::GetCommandLabel(uint32_t command) {
  const std::string tip = uikit::CmdMgr_GetToolTip(command).value_or("");
  const char* name = uikit::CmdMgr_GetCommandName(command);
  // If the command has neither a tool tip nor a name, the result is an empty string.
  return tip.empty() && name ? name : tip;
}

void CustomizePage::EditToolTip(uint32_t command) {
  if (!uikit::CmdMgr_GetCommandName(command)) return;
  CCommandTextDlg(Window(), {145, 79, uikit::CmdMgr_GetToolTip, uikit::CmdMgr_SetToolTip}, command).DoModal();
}

void CustomizePage::EditQuickHelp(uint32_t command) {
  if (!uikit::CmdMgr_GetCommandName(command)) return;
  CCommandTextDlg(Window(), {146, 255, uikit::CmdMgr_GetQuickHelp, uikit::CmdMgr_SetQuickHelp}, command)
      .DoModal();
}

void CustomUIDialog(ZWND parent, const std::vector<tagMENUINFO>& menus, uint32_t mask) {
  CommandCells_Register();
  // The order must match the bits of `mask`. The array owns the pages and keeps them alive until
  // the sheet has closed.
  const std::unique_ptr<uikit::CZRPage> pages[] = {MakeToolBarsPage(), MakeMenusPage(menus),
                                                   MakeKeyboardPage()};
  PropertySheet sheet{
      .caption = uikit::FastString(msg::kCustomizeCaption), .hasApply = false, .blocksOtherWindows = false};
  // With a mask of 5, bits 0 and 2 are set, so the sheet gets the toolbars page and the keyboard
  // page.
  for (size_t bit = 0; bit < std::size(pages); ++bit) {
    if (mask >> bit & 1) sheet.pages.push_back(pages[bit]->Page());
  }
  {
    // The sheet doesn't block other windows, so these filters do it. They end with this block,
    // before the frame is updated.
    const Subscription mouse = Loop_FilterMouse(MustIgnoreMouse);
    const Subscription keys = Loop_FilterKeys([](ZWND target, Keystroke) { return IsOutsideSheet(target); });
    Sheet_Run(&sheet, parent);
  }
  Frame_UpdateMenu();
  Frame_ResetToolBarControls(GetActiveInfobaseView() ? TavView_GetTav(GetActiveInfobaseView()) : nullptr);
}

}  // namespace reader::shell
