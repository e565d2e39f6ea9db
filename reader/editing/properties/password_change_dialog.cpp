/*
 * Collects the passwords in a modal dialog and copies them into the caller's buffers only once the
 * two new entries match. Until then they live in local strings that are erased on every way out of
 * the OK handler.
 */
#include "reader/editing/properties/password_change_dialog.h"

#include <cstring>

#include "reader/editing/properties/properties.enu.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

struct Secret {
  // Runs on each return from OnOK, including the one after a mismatch.
  ~Secret() { explicit_bzero(text.data(), text.size()); }

  std::string text;
};

class CChangePasswordDlg : public uikit::CZRDialog {
 public:
  CChangePasswordDlg(ZWND parent, char* oldPhrase, char* newPhrase, size_t size)
      : CZRDialog(186, parent), oldPhrase_(oldPhrase), newPhrase_(newPhrase), maxLength_(size - 1) {}

 private:
  enum { kOld = 100, kNew, kConfirmation };

  void OnInitDialog() override {
    for (const int field : {kOld, kNew, kConfirmation})
      Dlg_SetMaxLength(Window(), field, static_cast<int>(maxLength_));
  }

  void OnOK() override {
    const Secret current{Dlg_Text(Window(), kOld)}, replacement{Dlg_Text(Window(), kNew)},
        confirmed{Dlg_Text(Window(), kConfirmation)};
    if (replacement.text != confirmed.text) {
      ErrorMessageBox(msg::kPasswordsDiffer, kIconWarning);
      return Dlg_FocusControl(Window(), kNew);
    }
    // Removing a password requires the current one, so an empty form changes nothing.
    if (current.text.empty() && replacement.text.empty()) return EndDialog(kIdCancel);
    // `copy` returns the number of characters copied, so the terminator lands right behind them.
    // With a size of 64, a password of 5 characters ends at index 5, and the longest at index 63.
    oldPhrase_[current.text.copy(oldPhrase_, maxLength_)] = '\0';
    newPhrase_[replacement.text.copy(newPhrase_, maxLength_)] = '\0';
    EndDialog(kIdOk);
  }

  char *const oldPhrase_, *const newPhrase_;
  const size_t maxLength_;
};

}  // namespace

bool ChangePasswordDialog(ZWND parent, char* oldPhrase, char* newPhrase, size_t size) {
  // The size is tested first, because `size - 1` would wrap around for 0.
  return size > 0 && CChangePasswordDlg(parent, oldPhrase, newPhrase, size).DoModal() == kIdOk;
}

}  // namespace reader
