// The fields of this program's dialogs. A text that the user leaves alone comes back byte for byte, also when
// the field can't show all of it.
#pragma once

#include "platform/desk/memo.h"
#include "workbench/controls.h"

namespace stencil {

class CaptionField {
 public:
  CaptionField(int id, std::string text);

  QLineEdit* Widget() const { return field_; }
  std::string GetText() const;

 private:
  QLineEdit* field_;
  std::string originalText_;
  QString displayedText_;
};

// A query over several lines. Enter and Tab are the dialog's.
class QueryField : public desk::Memo {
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
// 0 when it is not a number.
int GetNumber(const QLineEdit* field);

}  // namespace stencil
