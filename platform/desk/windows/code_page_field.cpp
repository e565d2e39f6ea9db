// Makes sure that text fields only contain characters of Windows-1252. If the user types another character,
// it is rejected with a beep. In pasted text, such characters are replaced with similar ones. Those for which
// there is no similar one are removed, with a single beep for the whole text.
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/toolkit.h"
#include "platform/desk/windows/input.h"

namespace desk {
namespace {

bool IsLacking(char32_t code) {
  return code != 0 && platform::FromUnicode(code, 0) == 0;
}

bool Fits(const QString& text) {
  return std::ranges::none_of(text.toUcs4(), IsLacking);
}

QString Fitted(const QString& text, bool* lost) {
  std::string narrow;
  for (const char32_t code : text.normalized(QString::NormalizationForm_C).toUcs4())
    *lost |= !platform::AppendTransliterated(code, &narrow);
  return ToQt(narrow);
}

class Refuser : public QObject {
 public:
  explicit Refuser(QWidget* field) : QObject(field) { field->installEventFilter(this); }

  bool eventFilter(QObject* field, QEvent* event) override {
    if (event->type() == QEvent::InputMethod) {
      auto* composed = static_cast<QInputMethodEvent*>(event);
      if (Fits(composed->commitString())) return false;
      const QString text = ConvertTypedText(composed->commitString());
      composed->setCommitString(Fits(text) ? text : QString());
      if (!Fits(text)) Desk_Beep();
    } else if (event->type() == QEvent::KeyPress) {
      const auto* key = static_cast<QKeyEvent*>(event);
      if (Fits(key->text()) || key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) return false;
      const QString text = ConvertTypedText(key->text());
      if (!Fits(text)) return Desk_Beep(), true;
      QKeyEvent fitting(key->type(), key->key(), key->modifiers(), text, key->isAutoRepeat());
      return field->event(&fitting);
    }
    return false;
  }
};

// Replaces only the part of the text that has changed, because Ctrl+Z selects whatever was replaced.
void Replace(QLineEdit* line, const QString& text) {
  const QString old = line->text();
  const int size = static_cast<int>(text.size()), oldSize = static_cast<int>(old.size());
  const int shorter = std::min(size, oldSize);
  int before = 0, behind = 0;
  while (before < shorter && old[before] == text[before]) ++before;
  while (behind < shorter - before && old[oldSize - 1 - behind] == text[size - 1 - behind]) ++behind;
  line->setSelection(before, oldSize - before - behind);
  line->insert(text.mid(before, size - before - behind));
}

void MendPasted(QLineEdit* line) {
  const QString text = line->text();
  if (Fits(text)) return;
  bool lost = false;
  const QString before = Fitted(text.left(line->cursorPosition()), &lost);
  const QString mended = before + Fitted(text.mid(line->cursorPosition()), &lost);
  {
    const QSignalBlocker quiet(line);
    // Otherwise, Ctrl+Z would restore the unsupported characters, and they would be replaced again.
    line->undo();
  }
  Replace(line, mended);
  line->setCursorPosition(static_cast<int>(before.size()));
  if (lost) Desk_Beep();
}

void MendPasted(QTextDocument* document) {
  const QString text = document->toPlainText();
  if (Fits(text)) return;
  const auto lacks = [](QChar unit) { return IsLacking(unit.unicode()); };
  const auto first = std::ranges::find_if(text, lacks) - text.begin();
  const auto end = text.rend() - std::find_if(text.rbegin(), text.rend(), lacks);
  bool lost = false;
  QTextCursor cursor(document);
  cursor.joinPreviousEditBlock();
  cursor.setPosition(static_cast<int>(first));
  cursor.setPosition(static_cast<int>(end), QTextCursor::KeepAnchor);
  cursor.insertText(Fitted(text.mid(first, end - first), &lost));
  cursor.endEditBlock();
  if (lost) Desk_Beep();
}

template <class Edit>
void Watch(Edit* edit) {
  if (!edit) return;
  QObject::connect(edit, &Edit::textChanged, edit, [edit] {
    if (!edit->isReadOnly()) MendPasted(edit->document());
  });
}

}  // namespace

void Wnd_RestrictToCodePage(QWidget* field) {
  if (!field) return;
  new Refuser(field);
  if (auto* combo = qobject_cast<QComboBox*>(field)) Wnd_RestrictToCodePage(combo->lineEdit());
  if (auto* line = qobject_cast<QLineEdit*>(field))
    QObject::connect(line, &QLineEdit::textEdited, line, [line] { MendPasted(line); });
  Watch(qobject_cast<QPlainTextEdit*>(field));
  Watch(qobject_cast<QTextEdit*>(field));
}

}  // namespace desk
