// The base class for modal dialogs that are built in code.
#pragma once

#include <QDialog>

#include "app_framework/dialog_controls.h"
#include "app_framework/strings.enu.h"

namespace app_framework {

// The numbers of the standard buttons, which are also the results of `Dialog::Run`.
enum : int { kOk = 1, kCancel = 2, kHelp = 9 };

// Returns the open modal dialog, or the main window if there is none. Also works while no window is active.
QWidget* GetFrontWindow();

class Dialog : public QDialog {
 public:
  // If there is a help topic, F1 opens it (see `ShowHelp`), and the standard buttons include Help. If
  // `parent` is null, the dialog belongs to the window that GetFrontWindow returns.
  Dialog(QWidget* parent, int id, const QString& caption, uint32_t helpTopic = 0);

  // Returns the value that was passed to `done`: kOk, kCancel or a result that the dialog defines.
  int Run();

  void accept() final { OnOK(); }
  // Also called for the Escape key and the close button of the window.
  void reject() final { OnCancel(); }

 protected:
  virtual void OnOK() { done(kOk); }
  virtual void OnCancel() { done(kCancel); }
  virtual uint32_t GetHelpTopic() const { return helpTopic_; }

  // Arranges the content, with a row of buttons below it. By default, these are OK, Cancel and, if there is a
  // help topic, Help.
  void SetContent(QLayout* content);
  void SetContent(QLayout* content, std::vector<Cell> buttons);
  QPushButton* MakeOkButton(uint32_t textId = msg::kOk);  // the default button
  QPushButton* MakeCancelButton(uint32_t textId = msg::kCancel);
  QPushButton* MakeHelpButton();

  void keyPressEvent(QKeyEvent* event) override;

 private:
  uint32_t helpTopic_;
};

}  // namespace app_framework
