// The text fields of this program's dialogs. If the user doesn't change a text, it keeps every byte, even
// characters that the field can't display.
#pragma once

#include "app_framework/dialog_controls.h"
#include "platform/desk/multiline_text_field.h"

namespace template_editor {

class CaptionField {
 public:
  CaptionField(int id, std::string text);

  QLineEdit* GetWidget() const { return field_; }
  std::string GetText() const;

 private:
  QLineEdit* field_;
  std::string originalText_;
  QString displayedText_;
};

// A field for a query with several lines. The Enter and Tab keys don't insert characters, but work as in the
// rest of the dialog.
class QueryField : public desk::MultilineTextField {
 public:
  QueryField(int id, std::string text);

  std::string GetText() const;
  QSize sizeHint() const override;

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void CutToMaxLength();

  std::string originalText_;
};

QLineEdit* MakeNumberField(int id, int value);
// Returns 0 if the text isn't a number.
int GetNumber(const QLineEdit* field);

}  // namespace template_editor
