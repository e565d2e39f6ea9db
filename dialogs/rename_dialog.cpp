/*
 * Asks for a name and closes with OK only if the name is usable and the optional callback has
 * accepted it. RenameDialog reads the result only after DoModal has returned kIdOk, so a refused
 * name never reaches the caller.
 */
#include "dialogs/rename_dialog.h"

#include "dialogs/rename_dialog.enu.h"
#include "platform/code_page.h"
#include "platform/desk/window.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;

class CRenameDlg : public uikit::CZRDialog {
 public:
  // An existing name may exceed the limit and must still fit: with a limit of 10 and a name of 14
  // characters, the limit becomes 14.
  CRenameDlg(ZWND parent, const Font* font, std::string_view caption, std::string_view name, size_t maxLength,
             const RenameCallback& rename)
      : CZRDialog(10003, parent),
        font_(font),
        caption_(caption),
        oldName_(name),
        name_(name),
        maxLength_(std::max(maxLength, name.size())),
        rename_(rename) {}

  const std::string& Name() const { return name_; }

 private:
  enum { kNewName = 100, kOldName };

  void OnInitDialog() override {
    if (font_) {
      for (const int id : {kNewName, kOldName}) Wnd_SetFont(GetControl(id), *font_);
    }
    Dlg_SetText(Window(), kSelf, caption_);
    Dlg_SetText(Window(), kOldName, name_);
    Dlg_SetMaxLength(Window(), kNewName, static_cast<int>(maxLength_));
    CZRDialog::OnInitDialog();
    Dlg_FocusControl(Window(), kNewName);
    // Sets the initial state of the OK button.
    OnCommand(kNewName, kChanged);
  }

  void OnCommand(int, int) override {
    Dlg_Enable(Window(), kIdOk, IsNonSpaceString(Dlg_Text(Window(), kNewName)));
  }

  bool UpdateData(bool save) override {
    // When saving, this overwrites `name_` even if the name is then refused. OnOK therefore
    // compares with `oldName_`.
    ShowOrSaveValue(save, kNewName, &name_);
    if (!save || (!name_.empty() && !platform::EqualNoCase(name_, "(None)"))) return true;
    Dlg_MessageBox(Window(), GetString(msg::kUnusableName), uikit::Brevio_GetTitle(), kIconWarning);
    return false;
  }

  void OnOK() override {
    if (rename_ && Dlg_Text(Window(), kNewName) == oldName_) return OnCancel();
    // The order matters: the callback never receives an empty name or "(None)".
    if (UpdateData(true) && (!rename_ || rename_(Window(), name_))) return EndDialog(kIdOk);
    Dlg_FocusControl(Window(), kNewName);
  }

  const Font* font_;
  std::string caption_, oldName_, name_;
  size_t maxLength_;
  // Only a reference, which suffices because the dialog ends before RenameDialog returns.
  const RenameCallback& rename_;
};

}  // namespace

std::optional<std::string> RenameDialog(ZWND parent, const Font* font, std::string_view caption,
                                        std::string_view oldName, size_t maxLength,
                                        const RenameCallback& rename) {
  CRenameDlg dialog(parent, font, caption, oldName, maxLength, rename);
  return dialog.DoModal() == kIdOk ? std::optional(dialog.Name()) : std::nullopt;
}

}  // namespace dialogs
