// A modal dialog that is built in code, and the about box.
#pragma once

#include <QDialog>

#include "workbench/controls.h"
#include "workbench/program.h"
#include "workbench/strings.enu.h"

namespace workbench {

// The numbers of the usual buttons, and the results of `Dialog::Run`.
enum : int { kOk = 1, kCancel = 2, kHelp = 9 };

// The modal dialog that is up, else the main window; also in the moment when the desktop has activated none.
QWidget* GetFrontWindow();

class Dialog : public QDialog {
 public:
  // With a help topic (`ShowHelp`) it answers F1, and its usual buttons include Help. A null parent is the
  // window in front.
  Dialog(QWidget* parent, int id, const QString& caption, uint32_t helpTopic = 0);

  // What was given to `done`: kOk, kCancel or a number of the dialog's own.
  int Run();

  void accept() final { OnOK(); }
  // Escape and the close box too.
  void reject() final { OnCancel(); }

 protected:
  virtual void OnOK() { done(kOk); }
  virtual void OnCancel() { done(kCancel); }
  virtual uint32_t GetHelpTopic() const { return helpTopic_; }

  // Lays the dialog out, with a last row of buttons: OK, Cancel and Help unless others are given.
  void SetContent(QLayout* content);
  void SetContent(QLayout* content, std::vector<Cell> buttons);
  QPushButton* MakeOkButton(uint32_t textId = msg::kOk);  // the default one
  QPushButton* MakeCancelButton(uint32_t textId = msg::kCancel);
  QPushButton* MakeHelpButton();

  void keyPressEvent(QKeyEvent* event) override;

 private:
  uint32_t helpTopic_;
};

// The program's icon, title, version and legal notice.
void ShowAboutBox(QWidget* parent, const Program& program, int id, uint32_t captionId,
                  uint32_t helpTopic = 0);
// The same without buttons, for a program's splash window.
QLayout* MakeProgramBanner(const Program& program);

}  // namespace workbench
