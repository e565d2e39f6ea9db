/*
 * Exposes a single-line text field, or a spin box with its inner line edit, to screen readers.
 * Text, caret and selection requests go to the QLineEdit, so offsets count characters of the
 * displayed text, while numeric values are properties of the outer widget. Word and sentence
 * queries first build a list of unit starts and then pick the unit before, at or after an offset.
 * Other kinds of unit fall back to Qt's own search.
 */
#include "platform/desk/system_integration/accessible_text.h"

#include <QAbstractSpinBox>
#include <QAccessibleWidget>
#include <QLineEdit>
#include <QTextBoundaryFinder>
#include <algorithm>

namespace desk {
namespace {

class AccessibleField : public QAccessibleWidget,
                        public AccessibleText,
                        public QAccessibleEditableTextInterface,
                        public QAccessibleValueInterface {
 public:
  // `line` equals `field` for a plain text field and is a child of it for a spin box. The role
  // derived from this comparison later decides whether `interface_cast` offers the value
  // interface.
  AccessibleField(QWidget* field, QLineEdit* line)
      : QAccessibleWidget(field, line == field ? QAccessible::EditableText : QAccessible::SpinBox),
        line_(line) {}

  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Value) return line_->displayText();
    const QString text = QAccessibleWidget::text(kind);
    // The placeholder only stands in when the widget has no description of its own.
    return kind == QAccessible::Description && text.isEmpty() ? line_->placeholderText() : text;
  }
  void setText(QAccessible::Text kind, const QString& text) override {
    // Goes through `replaceText`, so setting the value of a read-only field has no effect.
    if (kind == QAccessible::Value)
      replaceText(0, characterCount(), text);
    else
      QAccessibleWidget::setText(kind, text);
  }

  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.selectableText = true;
    state.readOnly = line_->isReadOnly();
    state.editable = !line_->isReadOnly();
    // Every echo mode except Normal counts as a password, including the one that shows nothing at
    // all.
    state.passwordEdit = line_->echoMode() != QLineEdit::Normal;
    return state;
  }

  void* interface_cast(QAccessible::InterfaceType type) override {
    // The result is a void pointer, so the cast must select the right base class first. With
    // several base classes, their addresses within the object differ.
    if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
    if (type == QAccessible::EditableTextInterface)
      return static_cast<QAccessibleEditableTextInterface*>(this);
    if (type == QAccessible::ValueInterface && role() == QAccessible::SpinBox)
      return static_cast<QAccessibleValueInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
  }

  // Screen readers receive the text as it is displayed. A password is therefore only a series of dots.
  int characterCount() const override { return static_cast<int>(line_->displayText().size()); }
  QString text(int start, int end) const override { return line_->displayText().mid(start, end - start); }
  int cursorPosition() const override { return line_->cursorPosition(); }
  void setCursorPosition(int offset) override { line_->setCursorPosition(offset); }
  // A line edit has at most one selection, so this is 0 or 1, and the functions below ignore the
  // selection index.
  int selectionCount() const override { return line_->hasSelectedText(); }
  // Without a selection, QLineEdit reports -1 for both ends, which becomes the empty range 0 to 0.
  void selection(int, int* start, int* end) const override {
    *start = std::max(line_->selectionStart(), 0);
    *end = std::max(line_->selectionEnd(), 0);
  }
  void setSelection(int, int start, int end) override { line_->setSelection(start, end - start); }
  void addSelection(int start, int end) override { setSelection(0, start, end); }
  void removeSelection(int) override { line_->deselect(); }
  // Qt only reports the position of the caret. The positions of other characters are calculated from it.
  QRect characterRect(int offset) const override {
    const auto before = [&](int end) { return line_->fontMetrics().horizontalAdvance(text(0, end)); };
    QRect place = line_->inputMethodQuery(Qt::ImCursorRectangle).toRect();
    // With a caret at 3, an offset of 1 and characters 8 pixels wide, the rectangle moves by 8 -
    // 24 = -16 pixels and becomes 16 - 8 = 8 wide. At the end of the text the width is 0.
    place.moveLeft(place.left() + before(offset) - before(cursorPosition()));
    place.setWidth(before(offset + 1) - before(offset));
    return place.translated(line_->mapToGlobal(QPoint()));
  }
  int offsetAtPoint(const QPoint& point) const override {
    return line_->cursorPositionAt(line_->mapFromGlobal(point));
  }
  QString attributes(int, int* start, int* end) const override {
    *start = 0;
    *end = characterCount();
    // The text has no formatting to report, so the whole of it is a single run.
    return {};
  }
  void scrollToSubstring(int start, int end) override {
    // A line edit scrolls to keep its caret visible, so moving the caret does the scrolling. It
    // stays at `start`, because that call comes last.
    setCursorPosition(end);
    setCursorPosition(start);
  }

  void deleteText(int start, int end) override { replaceText(start, end, {}); }
  void insertText(int offset, const QString& text) override { replaceText(offset, offset, text); }
  void replaceText(int start, int end, const QString& text) override {
    // `insert` would change even a read-only field, since that setting only blocks typing.
    if (line_->isReadOnly()) return;
    // `insert` replaces the selection. If `start` equals `end`, this only moves the caret to the
    // place of insertion.
    line_->setSelection(start, end - start);
    line_->insert(text);
  }

  // The properties are looked up by name because QAbstractSpinBox doesn't declare them; its
  // subclasses for integers and decimals do, with different types.
  QVariant currentValue() const override { return widget()->property("value"); }
  void setCurrentValue(const QVariant& value) override { widget()->setProperty("value", value); }
  QVariant maximumValue() const override { return widget()->property("maximum"); }
  QVariant minimumValue() const override { return widget()->property("minimum"); }
  QVariant minimumStepSize() const override { return widget()->property("singleStep"); }

 private:
  // Not owned. Either the widget itself or a child of it.
  QLineEdit* line_;
};

}  // namespace

std::vector<int32_t> AccessibleText::FindUnitStarts(Unit unit) const {
  if (unit != QAccessible::WordBoundary && unit != QAccessible::SentenceBoundary) return {};
  const QString all = text(0, characterCount());
  QTextBoundaryFinder finder(
      unit == QAccessible::WordBoundary ? QTextBoundaryFinder::Word : QTextBoundaryFinder::Sentence, all);
  // 0 is always a start, so that leading spaces belong to a unit too. "one two, six" gives 0, 4
  // and 9.
  std::vector<int32_t> unitStarts{0};
  // A word extends to the start of the next word, because that is where the caret stops when the user moves
  // it by one word. Screen readers read out the text between the old and the new position of the caret.
  while (finder.toNextBoundary() >= 0 && finder.position() < all.size()) {
    // Boundaries that only end a word are skipped, which leaves spaces and punctuation with the
    // word before them.
    if (finder.boundaryReasons() & QTextBoundaryFinder::StartOfItem)
      unitStarts.push_back(static_cast<int32_t>(finder.position()));
  }
  return unitStarts;
}

QString AccessibleText::GetUnitNear(int offset, int distance, const std::vector<int32_t>& unitStarts,
                                    int* start, int* end) const {
  // `upper_bound` finds the first start after `offset`, so the unit before that one contains it.
  // For starts 0, 4, 9 and offset 5, it finds index 2, and the unit is 1. A distance of 1 leads to
  // unit 2, which extends from 9 to the end of the text.
  const auto unit = std::ranges::upper_bound(unitStarts, offset) - unitStarts.begin() - 1 + distance;
  *start = *end = -1;
  if (unit < 0 || unit >= std::ssize(unitStarts)) return {};
  *start = unitStarts[unit];
  *end = unit + 1 < std::ssize(unitStarts) ? unitStarts[unit + 1] : characterCount();
  return text(*start, *end);
}

QString AccessibleText::textBeforeOffset(int offset, Unit unit, int* start, int* end) const {
  const std::vector<int32_t> unitStarts = FindUnitStarts(unit);
  return unitStarts.empty() ? QAccessibleTextInterface::textBeforeOffset(offset, unit, start, end)
                            : GetUnitNear(offset, -1, unitStarts, start, end);
}

QString AccessibleText::textAtOffset(int offset, Unit unit, int* start, int* end) const {
  const std::vector<int32_t> unitStarts = FindUnitStarts(unit);
  return unitStarts.empty() ? QAccessibleTextInterface::textAtOffset(offset, unit, start, end)
                            : GetUnitNear(offset, 0, unitStarts, start, end);
}

QString AccessibleText::textAfterOffset(int offset, Unit unit, int* start, int* end) const {
  const std::vector<int32_t> unitStarts = FindUnitStarts(unit);
  return unitStarts.empty() ? QAccessibleTextInterface::textAfterOffset(offset, unit, start, end)
                            : GetUnitNear(offset, 1, unitStarts, start, end);
}

QAccessibleInterface* MakeAccessibleField(QObject* object) {
  auto* line = qobject_cast<QLineEdit*>(object);
  // A spin box isn't a QLineEdit, so `line` is still null here and is replaced by the editor
  // inside it.
  if (auto* numbers = qobject_cast<QAbstractSpinBox*>(object)) line = numbers->findChild<QLineEdit*>();
  return line ? new AccessibleField(static_cast<QWidget*>(object), line) : nullptr;
}

}  // namespace desk
