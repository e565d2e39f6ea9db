#include "reader/shell/dialogs/toolbars_dialog.h"

#include "dialogs/rename_dialog.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/frame/main_window_state.h"
#include "uikit/dialog/base_dialog.h"

namespace reader::shell {
namespace {

using namespace desk;

class CNameDlg : public uikit::CZRDialog {
 public:
  explicit CNameDlg(ZWND parent) : CZRDialog(174, parent) {}

  std::string name;

 private:
  bool UpdateData(bool save) override {
    constexpr int kName = 100;
    ShowOrSaveValue(save, kName, &name);
    return true;
  }
};

class CToolBarsDlg : public uikit::CZRDialog {
 public:
  enum { kBars = 100, kToolTips, kShortCuts, kNew, kRename, kDelete, kCustomize };

  explicit CToolBarsDlg(ZWND parent) : CZRDialog(160, parent) {}

 private:
  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    Fill(nullptr);
  }

  // Changes are also kept if the user cancels the dialog.
  void OnDestroy() override { UpdateData(true); }

  bool UpdateData(bool save) override {
    ShowOrSaveValue(save, kToolTips, &GetFrameState().settings.preferences.showToolTips);
    ShowOrSaveValue(save, kShortCuts, &GetFrameState().settings.preferences.showShortCuts);
    return true;
  }

  void OnCommand(int id, int code) override {
    if (id == kBars && code == kItemChecked) {
      const int index = Dlg_GetNotifiedItem(Window(), kBars);
      bars_.ShowControlBar(BarAt(index), List_IsChecked(Window(), kBars, index));
    }
    CToolBar* selected = BarAt(List_SelectedIndex(Window(), kBars));
    if (id == kNew && code == kClicked) OnNew();
    if (id == kRename && code == kClicked && selected) OnRename(selected);
    if (((id == kDelete && code == kClicked) || code == kDeletePressed) && selected) OnDelete(selected);
    if (id == kCustomize && code == kClicked) EndDialog(kCustomize);
  }

  void OnNew() {
    CNameDlg dialog(Window());
    if (dialog.DoModal() != kIdOk) return;
    const ZPOINT corner = Wnd_ToScreen(Mdi_ClientWindow(Frame_GetWindow()), ZPOINT{});
    bars_.CreateToolBar(
        {.name = dialog.name, .position = {std::max(corner.x, 0), std::max(corner.y, 0)}, .visible = true});
    EndDialog(kCustomize);
  }

  void OnRename(CToolBar* bar) {
    const auto name = dialogs::RenameDialog(Window(), nullptr, GetString(msg::kRenameToolBar),
                                            bar->GetDisplayName(), kMaxToolBarNameLength);
    if (name && *name != bar->GetDisplayName()) bars_.RenameToolBar(bar, *name);
    Fill(bar);
  }

  void OnDelete(CToolBar* bar) {
    if (uikit::SMessageBox(Window(), GetString(msg::kDeleteThisToolBar), GetString(msg::kDeleteToolBar),
                           kBoxYesNo | kIconWarning, {bar->GetDisplayName()}) != kIdYes)
      return;
    bars_.DestroyToolBar(bar);
    Fill(nullptr);
  }

  void Fill(CToolBar* selected) {
    List_Clear(Window(), kBars);
    for (CToolBar* bar : bars_.GetToolBars()) {
      List_SetChecked(Window(), kBars,
                      List_Add(Window(), kBars, bar->GetDisplayName(), reinterpret_cast<intptr_t>(bar)),
                      bar->visible);
    }
    if (!List_SelectData(Window(), kBars, reinterpret_cast<intptr_t>(selected)))
      List_Select(Window(), kBars, 0);
    for (const int id : {kRename, kDelete}) Dlg_Enable(Window(), id, List_Count(Window(), kBars) > 0);
  }

  CToolBar* BarAt(int index) const { return reinterpret_cast<CToolBar*>(List_Data(Window(), kBars, index)); }

  ToolbarManager& bars_ = *GetFrameState().bars;
};

}  // namespace

bool ToolBarDialog(ZWND parent) {
  return CToolBarsDlg(parent).DoModal() == CToolBarsDlg::kCustomize;
}

}  // namespace reader::shell
