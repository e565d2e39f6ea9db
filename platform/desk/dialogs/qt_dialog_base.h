#pragma once

#include "platform/desk/dialogs/top_level_and_embedded_dialogs.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"

namespace desk {

// Creates one of Qt's own dialogs, and destroys it at the end of the scope. The dialog is destroyed earlier
// if its owner is destroyed while the dialog is open.
template <class Dialog>
class QtDialogBase {
 public:
  template <class... Arguments>
  explicit QtDialogBase(ZWND owner, Arguments... arguments)
      : dialog_(new Dialog(OwnerWidget(owner), arguments...)), handle_(Wnd_FromWidget(dialog_)) {}
  ~QtDialogBase() { Wnd_Destroy(handle_); }
  QtDialogBase(const QtDialogBase&) = delete;
  QtDialogBase& operator=(const QtDialogBase&) = delete;

  Dialog* operator->() const { return dialog_; }

  // Displays the dialog until it is closed. Returns false if the dialog was destroyed and must no longer be
  // accessed.
  bool Run() {
    Loop_RunModal(handle_);
    return Wnd_Exists(handle_);
  }
  bool RunUntilAccepted() { return Run() && dialog_->result() == QDialog::Accepted; }

 private:
  Dialog* dialog_;
  ZWND handle_;
};

}  // namespace desk
