/*
 * Implements the life of a modal dialog. The constructor of a derived class creates the controls
 * and passes them to SetContent, and Run then assigns the mnemonics and blocks until the dialog is
 * closed. Buttons and keys lead to OnOK and OnCancel, which a derived class can override to check
 * input or to stay open.
 */
#include "app_framework/dialog.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMainWindow>

#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"

namespace app_framework {

QWidget* GetFrontWindow() {
  // A modal dialog comes first, so that a dialog opened from another dialog belongs to that one.
  if (QWidget* modal = QApplication::activeModalWidget()) return modal;
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (window->isVisible() && qobject_cast<QMainWindow*>(window)) return window;
  }
  return QApplication::activeWindow();
}

// The parent must be a top-level window. If it were a child window of the main window, pressing Ctrl+Tab in
// the dialog would switch to another document.
Dialog::Dialog(QWidget* parent, int id, const QString& caption, uint32_t helpTopic)
    : QDialog(parent ? parent->window() : GetFrontWindow()), helpTopic_(helpTopic) {
  WithId(id, this)->setWindowTitle(caption);
}

int Dialog::Run() {
  // This can't happen in the constructor, because the controls don't exist until the derived class
  // has created them.
  AssignMnemonics(this);
  const int result = exec();
  // Qt's Rejected is 0, which is not one of this program's button numbers, so it is reported as
  // Cancel.
  return result == Rejected ? kCancel : result;
}

void Dialog::SetContent(QLayout* content) {
  std::vector<Cell> buttons = {MakeOkButton(), MakeCancelButton()};
  if (GetHelpTopic() != 0) buttons.push_back(MakeHelpButton());
  SetContent(content, buttons);
}

void Dialog::SetContent(QLayout* content, std::vector<Cell> buttons) {
  constexpr int kAboveButtons = 6;
  buttons.insert(buttons.begin(), kStretch);
  QBoxLayout* all = Column({content, Row(buttons)});
  all->setStretch(0, 1);
  all->insertSpacing(1, kAboveButtons);
  setLayout(all);
  // The search works only after setLayout, which makes the buttons children of the dialog.
  if (auto* ok = findChild<QPushButton*>(QString::number(kOk))) ok->setDefault(true);
}

QPushButton* Dialog::MakeOkButton(uint32_t textId) {
  return Button(kOk, textId, [this] { OnOK(); });
}

QPushButton* Dialog::MakeCancelButton(uint32_t textId) {
  return Button(kCancel, textId, [this] { OnCancel(); });
}

QPushButton* Dialog::MakeHelpButton() {
  return Button(kHelp, msg::kHelpMenu, [this] { ShowHelp(GetHelpTopic()); });
}

void Dialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_F1 && GetHelpTopic() != 0) return ShowHelp(GetHelpTopic());
  QDialog::keyPressEvent(event);
}

}  // namespace app_framework
