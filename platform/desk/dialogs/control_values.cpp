// Gets and sets the texts, numbers and check marks of controls.
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QButtonGroup>
#include <QComboBox>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QSpinBox>

#include "platform/desk/dialogs/standard_controls.h"
#include "platform/desk/picture.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// Returns the single-line text field of a control; null if the control has none.
QLineEdit* FindLineEdit(ZWND dialog, int id) {
  // A combo box only has a text field if it is editable; otherwise this returns null, and callers
  // treat it as a list. The field of a spin box is an inner widget without an ID of its own, so it
  // is searched for as a child.
  QWidget* control = FindControl(dialog, id);
  if (auto* box = qobject_cast<QComboBox*>(control)) return box->lineEdit();
  if (qobject_cast<QAbstractSpinBox*>(control)) return control->findChild<QLineEdit*>();
  return qobject_cast<QLineEdit*>(control);
}

// Displays a picture in the colors of the palette, and updates it when the palette changes.
class PicturePainter : public QObject {
 public:
  // The label becomes the parent and deletes this object. The icon is kept, because the pixmap
  // must be made again from it later.
  PicturePainter(QLabel* label, QIcon icon) : QObject(label), label_(label), icon_(std::move(icon)) {
    label->installEventFilter(this);
    Show();
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::Show) Show();
    return false;
  }

 private:
  // The minimum size of the label determines the size of the picture. A change to it takes effect
  // at the next show or palette change.
  void Show() { label_->setPixmap(icon_.pixmap(label_->minimumSize(), label_->devicePixelRatioF())); }

  QLabel* label_;
  QIcon icon_;
};

}  // namespace

// The order of the tests matters. An editable combo box returns what is in its field, because it
// is caught as a text field first; any other combo box returns the text of its selected entry.
std::string Dlg_Text(ZWND dialog, int id) {
  QWidget* control = FindControl(dialog, id);
  if (auto* path = dynamic_cast<PathField*>(control)) return path->Path();
  if (auto* line = FindLineEdit(dialog, id)) return FromQt(line->text());
  if (auto* memo = qobject_cast<QPlainTextEdit*>(control)) {
    // `toPlainText` can't be used, because it replaces non-breaking spaces with ordinary ones.
    QString text = memo->document()->toRawText();
    // Raw text has U+2029 between paragraphs and U+2028 at line breaks within them. Both become a
    // plain newline, so line ends never come back as a carriage return and newline pair.
    return FromQt(text.replace(QChar::ParagraphSeparator, '\n').replace(QChar::LineSeparator, '\n'));
  }
  if (qobject_cast<QComboBox*>(control) || qobject_cast<QAbstractItemView*>(control))
    return List_Text(dialog, id, List_SelectedIndex(dialog, id));
  if (auto* label = qobject_cast<QLabel*>(control)) return FromQt(label->text());
  if (auto* button = qobject_cast<QAbstractButton*>(control)) return FromQt(button->text());
  if (auto* group = qobject_cast<QGroupBox*>(control)) return FromQt(group->title());
  // The casts above all give null for a null control, so an ID without a control also ends up
  // here.
  return Wnd_GetText(Wnd_FromWidget(control));
}

void Dlg_SetText(ZWND dialog, int id, std::string_view text) {
  QWidget* control = FindControl(dialog, id);
  if (!control) return;
  // Qt's setters emit the same change signals as typing does. This must stay alive until the
  // function returns, or the dialog would take the new text for user input.
  const NotificationBlocker quiet;
  // If the user can edit the text, it is converted from Windows-1252, so that `Dlg_Text` returns the same
  // bytes. If the text is only displayed, it can also contain file names in UTF-8.
  if (auto* path = dynamic_cast<PathField*>(control)) {
    path->SetPath(text);
  } else if (auto* line = FindLineEdit(dialog, id)) {
    line->setText(line->isReadOnly() ? DisplayedTextToQt(text) : ToQt(text));
    // `setText` leaves the cursor at the end, so a long text would be scrolled to its tail.
    if (line->isReadOnly()) line->setCursorPosition(0);
  } else if (auto* memo = qobject_cast<QPlainTextEdit*>(control)) {
    // "a\r\nb" becomes two paragraphs, and `Dlg_Text` later returns it as "a\nb".
    memo->setPlainText((memo->isReadOnly() ? DisplayedTextToQt(text) : ToQt(text)).replace("\r\n", "\n"));
  } else if (qobject_cast<QComboBox*>(control) || qobject_cast<QAbstractItemView*>(control)) {
    // For a list, the text chooses an existing entry and changes none. Editable combo boxes don't
    // get here, because their field was set above.
    List_Select(dialog, id, List_Find(dialog, id, text));
  } else if (auto* label = qobject_cast<QLabel*>(control)) {
    label->setText(DisplayedTextToQt(text).remove('\r'));
  } else if (auto* button = qobject_cast<QAbstractButton*>(control)) {
    button->setText(DisplayedTextToQt(text));
  } else if (auto* group = qobject_cast<QGroupBox*>(control)) {
    group->setTitle(DisplayedTextToQt(text));
  } else if (control->isWindow()) {
    control->setWindowTitle(DisplayedTextToQt(text));
  } else {
    Wnd_SetText(Wnd_FromWidget(control), text);
  }
}

void Dlg_SetPicture(ZWND dialog, int id, const Picture& picture) {
  if (auto* button = FindControl<QAbstractButton>(dialog, id)) button->setIcon(ToIcon(picture));
  if (QWidget* window = FindControl(dialog, id); window && window->isWindow())
    window->setWindowIcon(ToIcon(picture));
  if (auto* label = FindControl<QLabel>(dialog, id)) {
    // A painter left over from an earlier call would bring back its old picture at the next
    // palette change. The loop runs over a copy of the list, because each deletion removes a child
    // from the label. For other children the cast gives null, and deleting null does nothing.
    for (QObject* child : QObjectList(label->children())) delete dynamic_cast<PicturePainter*>(child);
    new PicturePainter(label, ToIcon(picture));
  }
}

void Dlg_SetMaxLength(ZWND dialog, int id, int characters) {
  const NotificationBlocker quiet;
  // Qt cuts off text that is already longer than the limit, which is a change that must not be
  // reported.
  if (auto* line = FindLineEdit(dialog, id)) line->setMaxLength(characters);
  // `QPlainTextEdit` has no length limit of its own, so the number is only stored with the widget
  // here. Text that it already contains stays as it is.
  if (auto* memo = FindControl<QPlainTextEdit>(dialog, id)) memo->setProperty(kLimitProperty, characters);
}

void Dlg_SetReadOnly(ZWND dialog, int id, bool readOnly) {
  // The spin box needs its own setting, because its arrows would otherwise still change the value.
  // The next line then also reaches its inner text field.
  if (auto* number = FindControl<QAbstractSpinBox>(dialog, id)) number->setReadOnly(readOnly);
  if (auto* line = FindLineEdit(dialog, id)) line->setReadOnly(readOnly);
  if (auto* memo = FindControl<QPlainTextEdit>(dialog, id)) memo->setReadOnly(readOnly);
}

bool Dlg_IsTextModified(ZWND dialog, int id) {
  // `setText` clears this flag in Qt, so a text set by `Dlg_SetText` counts as unmodified until
  // the user edits it.
  if (auto* line = FindLineEdit(dialog, id)) return line->isModified();
  auto* memo = FindControl<QPlainTextEdit>(dialog, id);
  return memo && memo->document()->isModified();
}

TextRange Dlg_TextSelection(ZWND dialog, int id) {
  if (auto* line = FindLineEdit(dialog, id)) {
    if (line->hasSelectedText()) return {line->selectionStart(), line->selectionEnd()};
    // Without a selection, `selectionStart` would be -1. Both ends are the cursor position
    // instead, as a text cursor in a memo reports it by itself.
    return {line->cursorPosition(), line->cursorPosition()};
  }
  auto* memo = FindControl<QPlainTextEdit>(dialog, id);
  return memo ? TextRange{memo->textCursor().selectionStart(), memo->textCursor().selectionEnd()}
              : TextRange{};
}

void Dlg_SelectText(ZWND dialog, int id, int start, int end) {
  // A negative position, or one past the end, means the end of the text. With 5 characters, 0 and
  // -1 become 0 and 5, which selects everything; -1 and -1 only put the cursor at the end.
  const auto within = [](int place, int length) { return place < 0 || place > length ? length : place; };
  if (auto* line = FindLineEdit(dialog, id)) {
    const int length = static_cast<int>(line->text().size());
    line->setCursorPosition(within(start, length));
    // The count is negative if the end comes before the start: 4 and 1 give -3, which selects
    // backward and leaves the cursor at 1.
    line->cursorForward(true, within(end, length) - within(start, length));
  } else if (auto* memo = FindControl<QPlainTextEdit>(dialog, id)) {
    // The count includes the final paragraph separator, so it is 1 for an empty memo.
    const int length = memo->document()->characterCount() - 1;
    QTextCursor cursor = memo->textCursor();
    cursor.setPosition(within(start, length));
    cursor.setPosition(within(end, length), QTextCursor::KeepAnchor);
    // `textCursor` returned a copy, so the selection only appears once it is set again.
    memo->setTextCursor(cursor);
  }
}

void Dlg_ReplaceSelection(ZWND dialog, int id, std::string_view text) {
  const NotificationBlocker quiet;
  // Replaces the selected text, or inserts at the cursor if nothing is selected.
  if (auto* line = FindLineEdit(dialog, id)) line->insert(ToQt(text));
  if (auto* memo = FindControl<QPlainTextEdit>(dialog, id)) memo->insertPlainText(ToQt(text));
}

std::optional<int> Dlg_GetInt(ZWND dialog, int id) {
  if (auto* slider = FindControl<QAbstractSlider>(dialog, id)) return slider->value();
  if (auto* bar = FindControl<QProgressBar>(dialog, id)) return bar->value();
  auto* number = FindControl<QSpinBox>(dialog, id);
  bool isNumber = false;
  // `cleanText` leaves out the prefix and suffix of a spin box. Its text is used instead of
  // `value`, so that a field the user has emptied gives no number. Text such as "12a", or a number
  // too large for an int, also gives none.
  const int value = (number ? number->cleanText() : ToQt(Dlg_Text(dialog, id))).toInt(&isNumber);
  return isNumber ? std::optional(value) : std::nullopt;
}

// Set the range before the value. Qt limits the value of a slider or spin box to its current
// range, and that of a new spin box is 0 to 99, so 500 would become 99.
void Dlg_SetInt(ZWND dialog, int id, int value) {
  const NotificationBlocker quiet;
  if (auto* slider = FindControl<QAbstractSlider>(dialog, id)) return slider->setValue(value);
  if (auto* bar = FindControl<QProgressBar>(dialog, id)) return bar->setValue(value);
  if (auto* number = FindControl<QSpinBox>(dialog, id)) return number->setValue(value);
  Dlg_SetText(dialog, id, std::to_string(value));
}

void Dlg_SetNumberRange(ZWND dialog, int id, int min, int max, int step) {
  const NotificationBlocker quiet;
  // The step has no meaning for a progress bar. If both limits are 0, Qt displays it as a busy
  // indicator.
  if (auto* bar = FindControl<QProgressBar>(dialog, id)) bar->setRange(min, max);
  if (auto* slider = FindControl<QAbstractSlider>(dialog, id)) {
    slider->setRange(min, max);
    slider->setSingleStep(step);
  }
  if (auto* number = FindControl<QSpinBox>(dialog, id)) {
    number->setRange(min, max);
    number->setSingleStep(step);
  }
}

// A partly checked box counts as not checked.
bool Dlg_IsChecked(ZWND dialog, int id) {
  return Dlg_CheckState(dialog, id) == Check::kOn;
}

void Dlg_SetChecked(ZWND dialog, int id, bool checked) {
  Dlg_SetCheckState(dialog, id, checked ? Check::kOn : Check::kOff);
}

Check Dlg_CheckState(ZWND dialog, int id) {
  auto* box = FindControl<QCheckBox>(dialog, id);
  // This must be tested first, because Qt's `isChecked` is also true for a partly checked box.
  if (box && box->checkState() == Qt::PartiallyChecked) return Check::kPartly;
  auto* button = FindControl<QAbstractButton>(dialog, id);
  return button && button->isChecked() ? Check::kOn : Check::kOff;
}

void Dlg_SetCheckState(ZWND dialog, int id, Check state) {
  if (auto* box = FindControl<QCheckBox>(dialog, id)) {
    box->setCheckState(state == Check::kOn    ? Qt::Checked
                       : state == Check::kOff ? Qt::Unchecked
                                              : Qt::PartiallyChecked);
  } else if (auto* button = FindControl<QAbstractButton>(dialog, id)) {
    // Qt always keeps one radio button in a group selected. To clear the selected one, allow any number of
    // selected buttons for a moment.
    QButtonGroup* group = state == Check::kOn ? nullptr : button->group();
    // The group is null when a button is being selected, because an exclusive group then clears
    // the others by itself.
    if (group) group->setExclusive(false);
    button->setChecked(state == Check::kOn);
    if (group) group->setExclusive(true);
  }
}

void Dlg_SetTristate(ZWND dialog, int id, bool tristate) {
  // Only affects boxes of the class `CheckBox`; a plain `QCheckBox` is left alone.
  if (auto* box = FindControl<CheckBox>(dialog, id)) box->SetCyclesThroughMixed(tristate);
}

// The IDs of the group must be consecutive. IDs without a control count as unchecked, and 0 means
// that none is selected.
int Dlg_CheckedRadio(ZWND dialog, int first, int last) {
  for (int id = first; id <= last; ++id) {
    if (Dlg_IsChecked(dialog, id)) return id;
  }
  return 0;
}

void Dlg_SetCheckedRadio(ZWND dialog, int first, int last, int checked) {
  // With 10, 12 and 11, this clears 10, selects 11 and clears 12. If `checked` is outside the
  // range, all buttons are cleared.
  for (int id = first; id <= last; ++id) Dlg_SetChecked(dialog, id, id == checked);
}

}  // namespace desk
