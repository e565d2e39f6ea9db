// The widgets that hold a dialog's controls and its procedure.
#pragma once

#include <QDialog>
#include <memory>

#include "platform/desk/dialog_item.h"
#include "platform/desk/dialogs/form.h"

namespace desk {

// The procedure hears nothing before WM_INITDIALOG and nothing after WM_DESTROY.
class DialogHost {
 public:
  virtual ~DialogHost() = default;

  // Gives the widget, which is this very object, its handle and number.
  ZWND Attach(QWidget* widget, int id, DialogProc procedure);
  void Initialize();
  bool IsInitialized() const { return isInitialized_; }
  ZWND Handle() const { return handle_; }

 private:
  static intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

  ZWND handle_ = nullptr;
  std::shared_ptr<DialogProc> procedure_;
  bool isInitialized_ = false;
};

class DialogWindow : public QDialog, public DialogHost {
 public:
  explicit DialogWindow(ZWND owner);

  void SetResizable(bool resizable);
  bool IsResizable() const { return resizable_; }
  // Sends WM_INITDIALOG and settles size, place and focus. False when the procedure ended the dialog.
  bool Prepare();
  // Until `End`; then it destroys itself.
  int Run(bool blocksOtherWindows = true);
  void End(int result);

  void reject() override;

 protected:
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void SendCommand(int id);

  bool resizable_ = false;
  bool modeless_ = false;
  // Outlives the widget, which its owner may destroy while it runs.
  std::shared_ptr<std::optional<int>> result_ = std::make_shared<std::optional<int>>();
};

// A dialog's resource as a child, which has not heard WM_INITDIALOG yet.
class ChildForm : public QWidget, public DialogHost {
 public:
  // Null when it can't be built.
  static ChildForm* Create(const FormNode& form, void* module, QWidget* parent, DialogProc procedure);

 private:
  using QWidget::QWidget;
};

// The top-level widget that a dialog belongs to: the owner's, else the active one.
QWidget* OwnerWidget(ZWND owner);
// Sends WM_HELP about the control that has the focus.
void SendHelp(ZWND dialog);
// Focuses the first control inside that Tab reaches; where nothing can be entered or chosen, the default
// button. False when there is none.
bool FocusFirstControl(QWidget* parent);

}  // namespace desk
