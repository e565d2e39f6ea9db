// Message boxes, and the dialogs in which the user chooses a font or a color.
#include "platform/desk/common_dialogs.h"

#include <QApplication>
#include <QColorDialog>
#include <QElapsedTimer>
#include <QFontDialog>
#include <QFontInfo>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <cstdio>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/current_ui_language.h"
#include "platform/desk/dialogs/qt_dialog_base.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/mixed_text.h"
#include "platform/path.h"

namespace desk {
namespace {

constexpr uint32_t kButtonBits = 0x0F, kIconBits = 0xF0, kDefaultBits = 0xF00;

std::vector<int> GetButtons(uint32_t style) {
  switch (style & kButtonBits) {
    case kBoxOkCancel:
      return {kIdOk, kIdCancel};
    case kBoxAbortRetryIgnore:
      return {kIdAbort, kIdRetry, kIdIgnore};
    case kBoxYesNoCancel:
      return {kIdYes, kIdNo, kIdCancel};
    case kBoxYesNo:
      return {kIdYes, kIdNo};
    case kBoxRetryCancel:
      return {kIdRetry, kIdCancel};
    default:
      return {kIdOk};
  }
}

// Returns the safest button, such as Cancel or No. This is the result if the user presses Escape, or if there
// is no display for the message box.
int SafeAnswer(const std::vector<int>& buttons) {
  return buttons[0] == kIdAbort ? kIdAbort : buttons.back();
}

QMessageBox::StandardButton StandardButton(int id) {
  constexpr QMessageBox::StandardButton kByNumber[] = {
      QMessageBox::Ok,     QMessageBox::Cancel, QMessageBox::Abort, QMessageBox::Retry,
      QMessageBox::Ignore, QMessageBox::Yes,    QMessageBox::No};
  return kByNumber[id - kIdOk];
}

QMessageBox::Icon GetIcon(uint32_t style) {
  switch (style & kIconBits) {
    case kIconStop:
      return QMessageBox::Critical;
    case kIconQuestion:
      return QMessageBox::Question;
    case kIconWarning:
      return QMessageBox::Warning;
    case kIconInformation:
      return QMessageBox::Information;
    default:
      return QMessageBox::NoIcon;
  }
}

// If a message box appears while the user is typing, the next space or letter would answer it before the user
// has read it. So typed characters are ignored until the user pauses.
class TypingGuard : public QObject {
 public:
  explicit TypingGuard(QMessageBox* box) : QObject(box) {
    lastKey_.start();
    for (QAbstractButton* button : box->buttons()) button->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    constexpr qint64 kMilliseconds = 600;
    if (event->type() != QEvent::KeyPress || lastKey_.hasExpired(kMilliseconds)) return false;
    const auto* key = static_cast<const QKeyEvent*>(event);
    const bool isCommand = key->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const bool isTyped = !isCommand && !key->text().isEmpty() && key->text().front().isPrint();
    if (isTyped) lastKey_.restart();
    return isTyped;
  }

  QElapsedTimer lastKey_;
};

// Displays the text of a message. Messages of `common::CException` end with numbers in parentheses, such as
// "(215,1)": the line of source code that reported the error, and the error code. Only developers need them,
// so they are displayed in a tool tip instead. Long names without spaces can be wrapped, because the message
// box must not be wider than the screen.
void ShowText(QMessageBox* box, QString text) {
  static const QRegularExpression kPlace(R"(\s*\n\((\d+,-?\d+(/\d+)?)\))"),
      kTooLong(R"(([^\s/]{80})(?=[^\s/]))");
  box->setToolTip(kPlace.match(text).captured(1));
  box->setText(text.remove(kPlace).replace(kTooLong, "\\1\u200B"));
}

}  // namespace

int Dlg_MessageBox(ZWND owner, std::string_view text, std::string_view caption, uint32_t style) {
  const std::vector<int> buttons = GetButtons(style);
  if (!Desk_HasDisplay()) {
    fprintf(stderr, "%s\n", qUtf8Printable(DisplayedTextToQt(text)));
    return SafeAnswer(buttons);
  }
  QtDialogBase<QMessageBox> box(owner);
  box->setWindowTitle(caption.empty() ? GetProgramTitle() : DisplayedTextToQt(caption));
  box->setTextFormat(Qt::PlainText);
  ShowText(box.operator->(), DisplayedTextToQt(text).remove('\r'));
  box->setTextInteractionFlags(Qt::TextSelectableByMouse);
  box->setIcon(GetIcon(style));
  for (const int id : buttons) Wnd_SetId(Wnd_FromWidget(box->addButton(StandardButton(id))), id);
  const size_t preferred = (style & kDefaultBits) / kDefaultSecond;
  box->setDefaultButton(StandardButton(buttons[preferred < buttons.size() ? preferred : 0]));
  box->setEscapeButton(StandardButton(SafeAnswer(buttons)));
  new TypingGuard(box.operator->());
  const QAbstractButton* clicked = box.Run() ? box->clickedButton() : nullptr;
  return clicked ? clicked->objectName().toInt() : SafeAnswer(buttons);
}

void Dlg_HandleDroppedFiles(
    const std::vector<std::string>& paths,
    const std::function<std::vector<std::string>(const std::string& path)>& handleFile) {
  struct Report {
    std::string text, withoutName;
    std::vector<std::string> others;  // the names of other files with the same message
  };
  std::vector<Report> all;
  for (const std::string& path : paths) {
    const std::string name = platform::GetFileName(path);
    for (std::string text : handleFile(path)) {
      if (text.find(name) == std::string::npos) text = name + ": " + text;
      const std::string withoutName = std::string(text).erase(text.find(name), name.size());
      const auto similar = std::ranges::find(all, withoutName, &Report::withoutName);
      if (similar == all.end()) {
        all.push_back({text, withoutName, {}});
      } else {
        similar->others.push_back(name);
      }
    }
  }
  if (all.empty()) return;
  std::vector<std::string> texts;
  for (const auto& [text, _, others] : all) {
    texts.push_back(text);
    if (!others.empty())
      texts.back() += (IsToolkitGerman() ? "\nEbenso:\n" : "\nLikewise:\n") + Dlg_JoinLines(others);
  }
  Dlg_MessageBox(nullptr, Dlg_JoinLines(texts), {}, kIconWarning);
}

std::string Dlg_JoinLines(const std::vector<std::string>& lines) {
  return platform::JoinFirstLines(lines, IsToolkitGerman() ? "... und %d weitere" : "... and %d more");
}

bool Dlg_ChooseFont(ZWND owner, FontChoice* choice) {
  if (!Desk_HasDisplay()) return false;
  // If the font is not installed, the dialog displays the font that replaces it.
  const QString shown = QFontInfo(QFont(ToQt(choice->face))).family();
  QFont font(shown);
  if (choice->points > 0) font.setPointSizeF(choice->points);
  font.setBold(choice->bold);
  font.setItalic(choice->italic);
  font.setUnderline(choice->underline);
  font.setStrikeOut(choice->strikeout);
  QtDialogBase<QFontDialog> dialog(owner);
  dialog->setOption(QFontDialog::DontUseNativeDialog);
  dialog->setOption(QFontDialog::MonospacedFonts, choice->fixedPitchOnly);
  dialog->setCurrentFont(font);
  if (!dialog.RunUntilAccepted()) return false;
  font = dialog->selectedFont();
  *choice = {font.family() == shown && !choice->face.empty() ? choice->face : FromQt(font.family()),
             font.pointSizeF(),
             font.bold(),
             font.italic(),
             font.underline(),
             font.strikeOut()};
  return true;
}

bool Dlg_ChooseColor(ZWND owner, ZCOLOR* color) {
  if (!Desk_HasDisplay()) return false;
  QtDialogBase<QColorDialog> dialog(owner);
  dialog->setOption(QColorDialog::DontUseNativeDialog);
  dialog->setCurrentColor(ToQColor(WithOpacity(*color, 255)));
  if (!dialog.RunUntilAccepted()) return false;
  *color = FromQt(dialog->selectedColor());
  return true;
}

}  // namespace desk
