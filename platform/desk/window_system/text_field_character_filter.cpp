// Makes sure that text fields only contain characters in Windows-1252. Other characters that the user types
// or pastes are replaced with similar ones. If there is no similar one, the character is left out, with a
// single beep for the whole text.
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

bool IsUnsupported(char32_t code) {
  // `FromUnicode` returns the fallback 0 for characters outside the code page, so the null
  // character itself has to be excluded first.
  return code != 0 && platform::FromUnicode(code, 0) == 0;
}

bool IsSupported(const QString& text) {
  return std::ranges::none_of(text.toUcs4(), IsUnsupported);
}

// Composes characters first, so that "e" followed by a combining acute accent becomes the single
// character "é", which the code page contains. `lost` is only ever set, not cleared, so callers
// must initialize it and can share it between calls.
QString ConvertToCodePage(const QString& text, bool* lost) {
  std::string narrow;
  for (const char32_t code : text.normalized(QString::NormalizationForm_C).toUcs4())
    *lost |= !platform::AppendTransliterated(code, &narrow);
  return ToQt(narrow);
}

// Corrects typed text before the field receives it. Pasted text doesn't arrive as such an event
// and is corrected afterwards by `FixPastedText`. The field owns the filter as its child object.
class InputFilter : public QObject {
 public:
  explicit InputFilter(QWidget* field) : QObject(field) { field->installEventFilter(this); }

  bool eventFilter(QObject* field, QEvent* event) override {
    if (event->type() == QEvent::InputMethod) {
      auto* composed = static_cast<QInputMethodEvent*>(event);
      if (IsSupported(composed->commitString())) return false;
      bool lost = false;
      composed->setCommitString(ConvertToCodePage(composed->commitString(), &lost));
      if (lost) Desk_Beep();
    } else if (event->type() == QEvent::KeyPress) {
      const auto* key = static_cast<QKeyEvent*>(event);
      // Shortcuts with Ctrl or Alt pass unchanged, because they are commands and not text to
      // insert.
      if (IsSupported(key->text()) || key->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return false;
      bool lost = false;
      const QString text = ConvertToCodePage(key->text(), &lost);
      if (lost) return Desk_Beep(), true;
      QKeyEvent fitting(key->type(), key->key(), key->modifiers(), text, key->isAutoRepeat());
      // The text of a key event can't be changed, so the field gets a new event. Calling `event`
      // directly bypasses event filters, so this filter doesn't see the new event.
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
  int before = 0, after = 0;
  while (before < shorter && old[before] == text[before]) ++before;
  while (after < shorter - before && old[oldSize - 1 - after] == text[size - 1 - after]) ++after;
  // For example, changing "abcd" to "abXd" gives `before` = 2 and `after` = 1, so only "c" is
  // selected and replaced with "X".
  line->setSelection(before, oldSize - before - after);
  line->insert(text.mid(before, size - before - after));
}

void FixPastedText(QLineEdit* line) {
  const QString text = line->text();
  if (IsSupported(text)) return;
  bool lost = false;
  // Converts the text on each side of the cursor separately, because the length of the converted
  // first part is the new cursor position, even if characters were dropped.
  const QString before = ConvertToCodePage(text.left(line->cursorPosition()), &lost);
  const QString fixed = before + ConvertToCodePage(text.mid(line->cursorPosition()), &lost);
  {
    // Hides the intermediate text from listeners while the paste is undone.
    const QSignalBlocker quiet(line);
    // Undo the paste before inserting the corrected text. Otherwise, Ctrl+Z would restore the unsupported
    // characters, and they would be replaced again.
    line->undo();
  }
  Replace(line, fixed);
  line->setCursorPosition(static_cast<int>(before.size()));
  if (lost) Desk_Beep();
}

// The correction triggers `textChanged` and so calls this function again. That call ends at the
// `IsSupported` check, because converted text contains only supported characters.
void FixPastedText(QTextDocument* document) {
  const QString text = document->toPlainText();
  if (IsSupported(text)) return;
  const auto isUnsupported = [](QChar unit) { return IsUnsupported(unit.unicode()); };
  const auto first = std::ranges::find_if(text, isUnsupported) - text.begin();
  // The range reaches from the first unsupported unit to just after the last one. In "a☃b☃c",
  // `first` is 1 and `end` is 4, so "☃b☃" is replaced.
  const auto end = text.rend() - std::find_if(text.rbegin(), text.rend(), isUnsupported);
  bool lost = false;
  QTextCursor cursor(document);
  // Joins the correction to the paste, so that a single Ctrl+Z undoes both.
  cursor.joinPreviousEditBlock();
  cursor.setPosition(static_cast<int>(first));
  cursor.setPosition(static_cast<int>(end), QTextCursor::KeepAnchor);
  cursor.insertText(ConvertToCodePage(text.mid(first, end - first), &lost));
  cursor.endEditBlock();
  if (lost) Desk_Beep();
}

template <class Edit>
void FixTextWhenChanged(Edit* edit) {
  if (!edit) return;
  QObject::connect(edit, &Edit::textChanged, edit, [edit] {
    if (!edit->isReadOnly()) FixPastedText(edit->document());
  });
}

}  // namespace

void Wnd_RestrictToCodePage(QWidget* field) {
  if (!field) return;
  new InputFilter(field);
  // A combo box that isn't editable has no line edit, and the null check above ends the recursive
  // call.
  if (auto* combo = qobject_cast<QComboBox*>(field)) Wnd_RestrictToCodePage(combo->lineEdit());
  // `textEdited` is emitted for the user's edits but not for `setText`, whereas `textChanged` of
  // the multi-line fields also reports changes by the program.
  if (auto* line = qobject_cast<QLineEdit*>(field))
    QObject::connect(line, &QLineEdit::textEdited, line, [line] { FixPastedText(line); });
  FixTextWhenChanged(qobject_cast<QPlainTextEdit*>(field));
  FixTextWhenChanged(qobject_cast<QTextEdit*>(field));
}

}  // namespace desk
