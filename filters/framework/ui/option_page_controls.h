// The controls of an option page that is displayed in a window.
#pragma once

#include <map>

#include "filters/kit/option_pages.h"
#include "platform/desk/dialog.h"

namespace framework {

class OptionPageControls final : public flt::PageControls {
 public:
  explicit OptionPageControls(ZWND page) : page_(page) {}

  std::string GetText(int control) override { return desk::Dlg_Text(page_, control); }
  void SetText(int control, std::string_view text) override { desk::Dlg_SetText(page_, control, text); }
  bool IsChecked(int control) override { return desk::Dlg_IsChecked(page_, control); }
  void SetChecked(int control, bool checked) override { desk::Dlg_SetChecked(page_, control, checked); }
  int GetNumber(int control) override { return desk::Dlg_GetInt(page_, control).value_or(0); }
  void SetNumber(int control, int number) override { desk::Dlg_SetInt(page_, control, number); }
  void SetRange(int control, int min, int max, int step) override {
    desk::Dlg_SetNumberRange(page_, control, min, max, step);
  }
  void SetRows(int control, const std::vector<std::vector<std::string>>& rows) override;
  int GetSelection(int control) override { return desk::List_SelectedIndex(page_, control); }
  void SetSelection(int control, int row) override { desk::List_Select(page_, control, row); }
  void SetTree(int control, const std::vector<flt::RowItem>& boxes) override;
  bool IsBoxChecked(int control, size_t boxIndex) override;
  void Enable(int control, bool enabled) override { desk::Dlg_Enable(page_, control, enabled); }
  void Show(int control, bool shown) override { desk::Dlg_Show(page_, control, shown); }
  void Focus(int control) override { desk::Dlg_FocusControl(page_, control); }
  bool ShowMessage(std::string_view text, std::string_view caption, MessageKind question) override;
  std::optional<std::string> ChooseFile(std::string_view title, std::string_view fileTypes,
                                        const std::string& initialPath) override;
  std::optional<std::string> ChooseFolder(std::string_view title, const std::string& initialPath) override;
  std::optional<flt::PageFont> ChooseFont(const flt::PageFont& initialFont) override;
  void* Window() override;

 private:
  void AddCheckBoxes(int treeControl, desk::TreeItem parent, const std::vector<flt::RowItem>& boxes);
  ZWND GetSheet() const;

  ZWND page_;
  std::map<int, std::vector<desk::TreeItem>> leaves_;
};

}  // namespace framework
