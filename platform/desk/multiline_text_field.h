// A text field with several lines, for source files that use Qt directly.
#pragma once

#include <QPlainTextEdit>

namespace desk {

// `QPlainTextEdit` crashes if the user pastes while the clipboard is empty, for example after logging in.
// This class doesn't.
class MultilineTextField : public QPlainTextEdit {
 public:
  using QPlainTextEdit::QPlainTextEdit;

 protected:
  void insertFromMimeData(const QMimeData* data) override {
    if (canInsertFromMimeData(data)) QPlainTextEdit::insertFromMimeData(data);
  }
};

}  // namespace desk
