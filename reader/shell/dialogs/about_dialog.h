// The About dialog, and the System Information dialog, which lists the files of the installation.
#pragma once

#include "reader/shell/dialogs/strings.enu.h"
#include "uikit/dialog/common_dialogs.h"

namespace reader::shell {

void SysInfoDialog(ZWND parent);

class CBrevioAboutDlg : public uikit::CAboutDlg {
 public:
  explicit CBrevioAboutDlg(ZWND owner) : CAboutDlg(owner, 178, kProgramPicture) {}

 private:
  enum { kProgramPicture = 1, kSlogan = 139, kSystemInformation = 159 };

  void OnInitDialog() override {
    CAboutDlg::OnInitDialog();
    desk::Dlg_SetText(Window(), kSlogan, GetString(msg::kSlogan));
  }

  void OnCommand(int id, int code) override {
    if (id == kSystemInformation && code == desk::kClicked) SysInfoDialog(Window());
  }
};

}  // namespace reader::shell
