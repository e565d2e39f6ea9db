// The widgets that contain the controls of a dialog, and call the dialog's procedure.
#pragma once

#include <QDialog>
#include <memory>

#include "platform/desk/dialog_widgets.h"
#include "platform/desk/dialogs/dialog_resource_format.h"

namespace desk {

// Passes messages to the procedure of a dialog. The first message that the procedure receives is
// WM_INITDIALOG, and the last one is WM_DESTROY.
class DialogHost {
 public:
  virtual ~DialogHost() = default;

  // Assigns a handle and an ID to the dialog. Each derived class is also a widget; pass `this` as `widget`.
  ZWND Attach(QWidget* widget, int controlId, DialogProc procedure);
  void Initialize();
  bool IsInitialized() const { return isInitialized_; }
  ZWND Handle() const { return handle_; }

 private:
  static intptr_t HandleMessage(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

  ZWND handle_ = nullptr;
  std::shared_ptr<DialogProc> procedure_;
  bool isInitialized_ = false;
};

class DialogWindow : public QDialog, public DialogHost {
 public:
  explicit DialogWindow(ZWND owner);

  void SetResizable(bool resizable);
  bool IsResizable() const { return resizable_; }
  // Sends WM_INITDIALOG, and then determines the dialog's size, position and focus. Returns false if the
  // procedure has already ended the dialog.
  bool PrepareToShow();
  // Runs the dialog until `End` is called, and then destroys it. Returns the result.
  int Run(bool blocksOtherWindows = true);
  void End(int result);

  void reject() override;

 protected:
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void SendCommand(int commandId);

  bool resizable_ = false;
  bool modeless_ = false;
  // A shared pointer, because `Run` still needs the result after the owner has destroyed the dialog.
  std::shared_ptr<std::optional<int>> result_ = std::make_shared<std::optional<int>>();
};

// A dialog resource that is displayed inside another window. Its procedure receives WM_INITDIALOG only when
// `Initialize` is called.
class ChildForm : public QWidget, public DialogHost {
 public:
  // Returns null if a control can't be created.
  static ChildForm* Create(const FormNode& form, void* module, QWidget* parent, DialogProc procedure);

 private:
  using QWidget::QWidget;
};

// Returns the top-level widget that becomes the owner of a dialog: the one that contains `owner`. If `owner`
// is null, this is the active modal dialog, or the active window if there is none.
QWidget* OwnerWidget(ZWND owner);
// Sends WM_HELP to the dialog, together with the control that has the focus.
void SendHelpRequest(ZWND dialog);
// Sets the focus to the first control inside `parent` that the user can reach with the Tab key. If there is
// nothing to enter or select, sets the focus to the default button instead. Returns false if there is no such
// control.
bool FocusFirstControl(QWidget* parent);

}  // namespace desk
