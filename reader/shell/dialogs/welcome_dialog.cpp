#include "reader/shell/dialogs/welcome_dialog.h"

#include "platform/code_page.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "uikit/base/infobase_title_and_path.h"

namespace reader::shell {
namespace {

using namespace desk;

constexpr int kFiles = 100, kNeverAgain = 101, kFindPicture = 102;
constexpr int kBeforeChoices = 200;  // the IDs of the radio buttons follow this one
constexpr int kFirstChoice = kBeforeChoices + WelcomeDialog::kExplore,
              kLastChoice = kBeforeChoices + WelcomeDialog::kFind;

}  // namespace

bool WelcomeDialog::UpdateData(bool save) {
  if (!save) {
    for (const std::string& path : recentFiles_) List_Add(Window(), kFiles, uikit::Tav_SplitUIL(path).name);
    List_Add(Window(), kFiles, GetString(msg::kAnotherInfobase));
    List_Select(Window(), kFiles, 0);
    Dlg_Show(Window(), kFiles, !recentFiles_.empty());
    Dlg_SetChecked(Window(), kNeverAgain, !showAgain);
    for (const int id : {kFindPicture, kBeforeChoices + kFind}) Dlg_Show(Window(), id, canFind_);
    Dlg_SetCheckedRadio(Window(), kFirstChoice, kLastChoice, kBeforeChoices + kOpen);
    Dlg_FocusControl(Window(), kBeforeChoices + kOpen);
    return true;
  }
  showAgain = !Dlg_IsChecked(Window(), kNeverAgain);
  choice = static_cast<Choice>(
      std::max(0, Dlg_CheckedRadio(Window(), kFirstChoice, kLastChoice) - kBeforeChoices));
  const int selected = List_SelectedIndex(Window(), kFiles);
  if (selected == kNoItem) file = platform::ToUtf8(Dlg_Text(Window(), kFiles));
  if (selected != kNoItem && selected < std::ssize(recentFiles_)) file = recentFiles_[selected];
  return true;
}

void WelcomeDialog::OnCommand(int id, int code) {
  if (id == kFiles && (code == kSelectionChanged || code == kChanged)) {
    Dlg_SetCheckedRadio(Window(), kFirstChoice, kLastChoice, kBeforeChoices + kOpen);
  }
  if (id == kNeverAgain && code == kClicked && Dlg_IsChecked(Window(), kBeforeChoices + kOpen)) {
    Dlg_SetCheckedRadio(Window(), kFirstChoice, kLastChoice, 0);
  }
}

void WelcomeDialog::OnCancel() {
  showAgain = !Dlg_IsChecked(Window(), kNeverAgain);
  CZRDialog::OnCancel();
}

}  // namespace reader::shell
