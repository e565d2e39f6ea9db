#include "template_editor/dialogs/text_input_widgets.h"

#include <algorithm>
#include <cstdlib>

#include "platform/desk/desktop.h"
#include "platform/desk/qt_interop.h"

namespace template_editor {

CaptionField::CaptionField(int id, std::string text)
    : field_(app_framework::Edit(id, INT16_MAX)), originalText_(std::move(text)) {
  app_framework::SetText(field_, originalText_);
  displayedText_ = field_->text();
}

std::string CaptionField::GetText() const {
  return field_->text() == displayedText_ ? originalText_ : app_framework::GetFieldText(field_);
}

QueryField::QueryField(int id, std::string text) : originalText_(std::move(text)) {
  app_framework::WithId(id, this)->setPlainText(desk::ToQt(originalText_));
  document()->setModified(false);
  moveCursor(QTextCursor::End);
  setTabChangesFocus(true);
  desk::Wnd_RestrictToCodePage(this);
  connect(this, &QPlainTextEdit::textChanged, this, &QueryField::CutToMaxLength);
}

std::string QueryField::GetText() const {
  return document()->isModified() ? desk::FromQt(toPlainText()) : originalText_;
}

QSize QueryField::sizeHint() const {
  constexpr int kCharacters = 50, kLines = 5;
  return {kCharacters * fontMetrics().averageCharWidth(), kLines * fontMetrics().lineSpacing()};
}

void QueryField::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return event->ignore();
  MultilineTextField::keyPressEvent(event);
}

// Shortens a text that exceeds the maximum length, by removing the characters before the caret, which were
// inserted last. The maximum is `kMaxCharacters`, or the length of the query in the file if that was already
// longer.
void QueryField::CutToMaxLength() {
  constexpr int kMaxCharacters = 16384;
  const int excess =
      document()->characterCount() - 1 - std::max(kMaxCharacters, static_cast<int>(originalText_.size()));
  if (excess <= 0) return;
  QTextCursor cursor = textCursor();
  cursor.joinPreviousEditBlock();
  cursor.setPosition(std::max(0, cursor.position() - excess), QTextCursor::KeepAnchor);
  cursor.removeSelectedText();
  cursor.endEditBlock();
  desk::Desk_Beep();
}

QLineEdit* MakeNumberField(int id, int value) {
  constexpr int kDigits = 7;  // enough for any size, and too few for an overflow
  QLineEdit* field = app_framework::Edit(id, kDigits);
  field->setText(QString::number(value));
  field->setFixedWidth((kDigits + 2) * field->fontMetrics().horizontalAdvance('0'));
  return field;
}

int GetNumber(const QLineEdit* field) {
  return std::atoi(app_framework::GetFieldText(field).c_str());
}

}  // namespace template_editor
