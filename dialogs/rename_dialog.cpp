#include "dialogs/rename_dialog.h"

#include "platform/code_page.h"
#include "platform/desk/window.h"
#include "uikit/dialog/zr_dialog.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;

class CRenameDlg : public uikit::CZRDialog {
 public:
  CRenameDlg(ZWND parent, const Font* font, std::string_view caption, std::string_view name, size_t longest)
      : CZRDialog(10003, parent), font_(font), caption_(caption), name_(name), longest_(longest) {}

  const std::string& Name() const { return name_; }

 private:
  enum { kNewName = 100, kOldName };

  void OnInitDialog() override {
    if (font_) {
      for (const int id : {kNewName, kOldName}) Wnd_SetFont(Item(id), *font_);
    }
    Dlg_SetText(Window(), kSelf, caption_);
    Dlg_SetText(Window(), kOldName, name_);
    Dlg_SetLimit(Window(), kNewName, static_cast<int>(longest_));
    CZRDialog::OnInitDialog();
    Dlg_Focus(Window(), kNewName);
    OnCommand(kNewName, kChanged);
  }

  void OnCommand(int, int) override {
    Dlg_Enable(Window(), kIdOk, IsNonSpaceString(Dlg_Text(Window(), kNewName)));
  }

  bool UpdateData(bool save) override {
    Exchange(save, kNewName, &name_);
    if (!save || (!name_.empty() && !platform::EqualNoCase(name_, "(None)"))) return true;
    Dlg_MessageBox(Window(), String(12591), uikit::Brevio_GetTitle(), kIconWarning);
    return false;
  }

  const Font* font_;
  std::string caption_, name_;
  size_t longest_;
};

}  // namespace

std::optional<std::string> RenameDialog(ZWND parent, const Font* font, std::string_view caption,
                                        std::string_view oldName, size_t longest) {
  CRenameDlg dialog(parent, font, caption, oldName, longest);
  return dialog.DoModal() == kIdOk ? std::optional(dialog.Name()) : std::nullopt;
}

}  // namespace dialogs
