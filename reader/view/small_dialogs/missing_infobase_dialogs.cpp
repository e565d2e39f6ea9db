/*
 * Asks for the path of a missing infobase, or just for consent to continue. In the first case,
 * `path` goes in as the old locator and comes out as the user's entry, which is read after the
 * dialog has closed with OK.
 */
#include "reader/view/small_dialogs/missing_infobase_dialogs.h"

#include "dialogs/file_types.enu.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

class CLocateDlg : public uikit::CZRDialog {
 public:
  CLocateDlg(ZWND owner, std::string_view title, std::string_view locator)
      : CZRDialog(158, owner), path(locator), title_(title) {}

  std::string path;

 private:
  enum { kTitle = 100, kLocator, kPath, kBrowse = 159 };

  void OnInitDialog() override {
    Dlg_SetText(Window(), kTitle, title_);
    // `path` still holds the locator here. Browsing and typing change only the kPath control, so
    // the old location stays visible for comparison.
    Dlg_SetText(Window(), kLocator, path);
    CZRDialog::OnInitDialog();
  }

  bool UpdateData(bool save) override {
    ShowOrSaveValue(save, kPath, &path);
    return true;
  }

  void OnCommand(int id, int code) override {
    if (id != kBrowse || code != kClicked) return;
    FileDialog request{.filters = uikit::ParseFileFilters(GetString(msg::kFilesToOpen))};
    // The file goes only into the control; `path` receives it when UpdateData saves.
    if (Dlg_ChooseFileToOpen(Window(), &request)) Dlg_SetText(Window(), kPath, request.path);
  }

  std::string title_;
};

}  // namespace

std::optional<std::string> LocateTavDialog(ZWND owner, std::string_view title, std::string_view locator) {
  CLocateDlg dialog(owner, title, locator);
  if (dialog.DoModal() != kIdOk) return std::nullopt;
  return dialog.path;
}

bool SelectInfobaseDialog(ZWND owner, std::string_view, std::string_view) {
  return uikit::CZRDialog(10017, owner).DoModal() == kIdOk;
}

}  // namespace reader
