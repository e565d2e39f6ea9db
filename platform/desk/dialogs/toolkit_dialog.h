#pragma once

#include "platform/desk/dialogs/host.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"

namespace desk {

// One of the toolkit's own dialogs, for the length of a call. Its owner may be destroyed while it runs.
template <class Dialog>
class ToolkitDialog {
 public:
  template <class... Arguments>
  explicit ToolkitDialog(ZWND owner, Arguments... arguments)
      : dialog_(new Dialog(OwnerWidget(owner), arguments...)), handle_(Wnd_FromWidget(dialog_)) {}
  ~ToolkitDialog() { Wnd_Destroy(handle_); }
  ToolkitDialog(const ToolkitDialog&) = delete;
  ToolkitDialog& operator=(const ToolkitDialog&) = delete;

  Dialog* operator->() const { return dialog_; }

  // False when it is gone, and must not be asked any more.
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
