/*
 * Fields that give back the text they were filled with unless the user has changed it.
 * CaptionField compares what its line edit shows now with what it showed right after filling,
 * while QueryField relies on the modified flag of its document. Both constructors therefore fill
 * the widget first and take this reference point afterwards.
 */
#include "stencil/dialogs/fields.h"

#include <algorithm>
#include <cstdlib>

#include "platform/desk/desktop.h"
#include "platform/desk/toolkit.h"

namespace stencil {

CaptionField::CaptionField(int number, std::string text)
    : field_(workbench::Edit(number, INT16_MAX)), given_(std::move(text)) {
  workbench::SetText(field_, given_);
  // Read back from the widget instead of converted from `given_`, because the line edit may show
  // the text differently.
  shown_ = field_->text();
}

std::string CaptionField::GetText() const {
  return field_->text() == shown_ ? given_ : workbench::TextOf(field_);
}

QueryField::QueryField(int number, std::string text) : given_(std::move(text)) {
  workbench::Numbered(number, this)->setPlainText(desk::ToQt(given_));
  document()->setModified(false);
  moveCursor(QTextCursor::End);
  setTabChangesFocus(true);
  desk::Wnd_KeepToCodePage(this);
  // Connected last, so that filling the field doesn't run the length check.
  connect(this, &QPlainTextEdit::textChanged, this, &QueryField::KeepToLimit);
}

std::string QueryField::GetText() const {
  return document()->isModified() ? desk::FromQt(toPlainText()) : given_;
}

QSize QueryField::sizeHint() const {
  constexpr int kCharacters = 50, kLines = 5;
  return {kCharacters * fontMetrics().averageCharWidth(), kLines * fontMetrics().lineSpacing()};
}

void QueryField::keyPressEvent(QKeyEvent* event) {
  // An ignored key event goes on to the parent widget, so the dialog can handle Enter.
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return event->ignore();
  Memo::keyPressEvent(event);
}

// What is too much is taken out again, just before the caret. A longer query that came from a file may stay.
void QueryField::KeepToLimit() {
  constexpr int kMostCharacters = 16384;
  // The document counts its final paragraph separator as a character, hence the -1.
  const int excess =
      document()->characterCount() - 1 - std::max(kMostCharacters, static_cast<int>(given_.size()));
  if (excess <= 0) return;
  QTextCursor cursor = textCursor();
  // Joins the removal to the edit that caused it, so that one undo step reverts both.
  cursor.joinPreviousEditBlock();
  cursor.setPosition(std::max(0, cursor.position() - excess), QTextCursor::KeepAnchor);
  cursor.removeSelectedText();
  cursor.endEditBlock();
  desk::Desk_Beep();
}

QLineEdit* NumberField(int number, int value) {
  constexpr int kDigits = 7;  // beyond any size, and far from overflowing
  QLineEdit* field = workbench::Edit(number, kDigits);
  field->setText(QString::number(value));
  field->setFixedWidth((kDigits + 2) * field->fontMetrics().horizontalAdvance('0'));
  return field;
}

int NumberOf(const QLineEdit* field) {
  return std::atoi(workbench::TextOf(field).c_str());
}

}  // namespace stencil
