// A field of several lines, for source files that work with Qt themselves.
#pragma once

#include <QPlainTextEdit>

namespace desk {

// The toolkit's crashes when there is nothing on the clipboard, as after a login.
class Memo : public QPlainTextEdit {
 public:
  using QPlainTextEdit::QPlainTextEdit;

 protected:
  void insertFromMimeData(const QMimeData* data) override {
    if (canInsertFromMimeData(data)) QPlainTextEdit::insertFromMimeData(data);
  }
};

}  // namespace desk
