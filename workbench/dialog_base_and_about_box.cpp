/*
 * Implements the modal dialog base and the about box built on it. A dialog's constructor passes
 * its controls to `SetContent`, which adds the button row; `Run` then shows the dialog and returns
 * its result. Buttons and keys lead to the virtual `OnOK` and `OnCancel`, so a derived class can
 * check its fields before it closes.
 */
#include "workbench/dialog_base_and_about_box.h"

#include <QApplication>
#include <QKeyEvent>

#include "workbench/commands.h"
#include "workbench/keyboard_mnemonics.h"
#include "workbench/main_window.h"
#include "workbench/program_texts_and_help.h"
#include "workbench/strings.enu.h"

namespace workbench {
namespace {

class AboutBox : public Dialog {
 public:
  AboutBox(QWidget* parent, const ProgramDescription& program, int number, uint32_t caption, uint32_t help)
      : Dialog(parent, number, Text(caption), help) {
    std::vector<Cell> buttons = {MakeOkButton()};
    // There is no Cancel button, but Escape still closes the box through `reject`.
    if (help != 0) buttons.push_back(MakeHelpButton());
    SetContent(MakeProgramBanner(program), buttons);
  }
};

}  // namespace

QWidget* GetFrontWindow() {
  if (QWidget* modal = QApplication::activeModalWidget()) return modal;
  // This search doesn't depend on which window is active. Without a visible main window the result
  // may be null.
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
  // The controls must all exist by now.
  AssignMnemonics(this);
  const int result = exec();
  // `Rejected` is 0, so a dialog can't use 0 as a number of its own: it would come back as
  // `kCancel`.
  return result == Rejected ? kCancel : result;
}

void Dialog::SetContent(QLayout* content) {
  std::vector<Cell> buttons = {MakeOkButton(), MakeCancelButton()};
  // During construction this calls the `GetHelpTopic` of the class whose constructor is running,
  // not an override further down.
  if (GetHelpTopic() != 0) buttons.push_back(MakeHelpButton());
  SetContent(content, buttons);
}

void Dialog::SetContent(QLayout* content, std::vector<Cell> buttons) {
  constexpr int kAboveButtons = 6;
  // The stretch pushes the buttons to the right.
  buttons.insert(buttons.begin(), kStretch);
  QBoxLayout* all = Column({content, Row(buttons)});
  all->setStretch(0, 1);
  all->insertSpacing(1, kAboveButtons);
  setLayout(all);
  // The buttons become children of the dialog only through `setLayout`, so the search has to
  // follow it. A row without OK gets no default here.
  if (auto* ok = findChild<QPushButton*>(QString::number(kOk))) ok->setDefault(true);
}

QPushButton* Dialog::MakeOkButton(uint32_t textId) {
  return Button(kOk, textId, [this] { OnOK(); });
}

QPushButton* Dialog::MakeCancelButton(uint32_t textId) {
  return Button(kCancel, textId, [this] { OnCancel(); });
}

QPushButton* Dialog::MakeHelpButton() {
  // The topic is asked for at each click, so an override may change it while the dialog is open.
  return Button(kHelp, msg::kHelpMenu, [this] { ShowHelp(GetHelpTopic()); });
}

void Dialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_F1 && GetHelpTopic() != 0) return ShowHelp(GetHelpTopic());
  QDialog::keyPressEvent(event);
}

QLayout* MakeProgramBanner(const ProgramDescription& program) {
  constexpr int kIconSize = 96, kGap = 18;
  constexpr int kPicture = 1000, kVersion = 1206, kNotice = 1208;
  constexpr double kTitleScale = 1.8;
  QLabel* picture = Static(kPicture);
  picture->setPixmap(LoadResourceIcon(program.iconId).pixmap(kIconSize));
  QLabel* title = Heading(program.titleId, kTitleScale);
  QLabel* version = Static(kVersion);
  version->setText(Text(msg::kVersion, {PRODUCT_VERSION}));
  QLabel* notice = Static(kNotice);
  notice->setText(PRODUCT_COPYRIGHT);
  // The stretches above and below center the texts beside the icon, and the last one takes the
  // spare width.
  QBoxLayout* plate = Row({picture, Column({kStretch, title, version, notice, kStretch}), kStretch});
  plate->insertSpacing(1, kGap);
  plate->setContentsMargins(kGap, kGap, kGap, kGap);
  return plate;
}

void ShowAboutBox(QWidget* parent, const ProgramDescription& program, int id, uint32_t captionId,
                  uint32_t helpTopic) {
  // The temporary box lives until `Run` returns.
  AboutBox(parent, program, id, captionId, helpTopic).Run();
}

}  // namespace workbench
