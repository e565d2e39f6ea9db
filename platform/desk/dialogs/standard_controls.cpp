/*
 * Creates the widget for each kind of control that a form can contain. MakeControl looks up a
 * maker function for the kind, which creates the widget, sets its options and connects its signals
 * to the notifications of the dialog. MakeControl then applies what many kinds have in common,
 * such as the number, length limit, initial text and picture. Notifications are blocked meanwhile,
 * so that setting up a control doesn't look like input. The end of the file implements a label
 * that shortens its text, a check box with its own order of states, and a field for paths.
 */
#include "platform/desk/dialogs/standard_controls.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QStyle>

#include "platform/desk/dialogs/list_and_tree_widgets.h"
#include "platform/desk/keys.h"
#include "platform/desk/multiline_text_field.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

constexpr int kDefaultMaximum = 32767;
constexpr int kPictureSize = 32;

// The control is the context of the connection, so Qt removes the connection when the control is
// destroyed, even if another object sends the signal.
template <class Sender, class Signal>
void Report(QWidget* control, Sender* sender, Signal signal, int code) {
  QObject::connect(sender, signal, control, [=] { Dlg_NotifyDialog(control, code); });
}

QWidget* MakeText(const FormNode& node, QWidget* parent) {
  // Only a text with a given width and without wrapping is shortened if it is too long. A label
  // never is.
  const bool shortens = node.kind == "text" && node.HasOption("width") && !node.HasOption("wrap");
  auto* label = new TextLabel(parent, shortens);
  label->setText(ToQt(node.text));
  label->setWordWrap(node.HasOption("wrap"));
  const Qt::Alignment across = node.HasOption("right")    ? Qt::AlignRight
                               : node.HasOption("center") ? Qt::AlignHCenter
                                                          : Qt::AlignLeft;
  // Wrapped text starts at the top, as it can have several lines; a single line is centered
  // vertically.
  label->setAlignment(across | (node.HasOption("wrap") ? Qt::AlignTop : Qt::AlignVCenter));
  if (node.HasOption("sunken")) {
    label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    label->setMargin(3);
  }
  if (node.HasOption("bold") || node.HasOption("size")) {
    QFont font = label->font();
    font.setBold(node.HasOption("bold"));
    // Qt returns -1 if the size of the font is given in pixels, and there is nothing to scale
    // then. The option is a percentage: 150 turns 10 points into 15, and without the option the
    // size stays the same.
    if (font.pointSizeF() > 0)
      font.setPointSizeF(font.pointSizeF() * node.GetOptionNumber("size", 100) / 100);
    label->setFont(font);
  }
  return label;
}

QWidget* MakeTextField(const FormNode& node, QWidget* parent) {
  QLineEdit* field = node.kind == "path" ? new PathField(parent) : new CompactWidget<QLineEdit>(parent);
  // A path field accepts characters outside the code page, as the names of files may contain them.
  if (node.kind != "path") Wnd_RestrictToCodePage(field);
  if (node.kind == "password") field->setEchoMode(QLineEdit::Password);
  if (node.HasOption("right")) field->setAlignment(Qt::AlignRight);
  Report(field, field, &QLineEdit::textChanged, kChanged);
  return field;
}

// If the text is longer than the limit, removes the excess characters before the caret. These are the
// characters that the user just typed or pasted.
void EnforceLimit(QPlainTextEdit* memo) {
  const int limit = memo->property(kLimitProperty).toInt();
  // Qt counts the paragraph separator at the end of the document as a character, hence the
  // subtraction of 1.
  const int excess = memo->document()->characterCount() - 1 - limit;
  // Without a limit, the property is missing and reads as 0, so nothing is removed.
  if (limit <= 0 || excess <= 0) return;
  // Removing text sends textChanged again. The handler in MakeMemo returns at once while the
  // blocker exists, so there is no recursion.
  const NotificationBlocker quiet;
  QTextCursor cursor = memo->textCursor();
  // Joins the removal to the user's input, so that one undo step reverts both.
  cursor.joinPreviousEditBlock();
  // With a limit of 10, a text of 12 characters and the caret at 7, this selects the characters
  // from 5 to 7. Close to the start of the text, the selection ends at 0.
  cursor.setPosition(std::max(0, cursor.position() - excess), QTextCursor::KeepAnchor);
  cursor.removeSelectedText();
  cursor.endEditBlock();
  QApplication::beep();
}

class SubmittingMemo : public CompactWidget<MultilineTextField> {
 public:
  using CompactWidget::CompactWidget;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    // An ignored key event goes on to the parent widget, so Enter reaches the dialog instead of
    // starting a new line.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return event->ignore();
    CompactWidget::keyPressEvent(event);
  }
};

QWidget* MakeMemo(const FormNode& node, QWidget* parent) {
  QPlainTextEdit* memo =
      node.HasOption("submits") ? new SubmittingMemo(parent) : new CompactWidget<MultilineTextField>(parent);
  // Tab moves to the next control, as in the other fields, instead of inserting a tab character.
  memo->setTabChangesFocus(true);
  Wnd_RestrictToCodePage(memo);
  // Report isn't used here because the limit must be enforced before the dialog is notified. So
  // the dialog sees the shortened text, and is notified once per change.
  QObject::connect(memo, &QPlainTextEdit::textChanged, memo, [memo] {
    if (NotificationBlocker::IsActive()) return;
    EnforceLimit(memo);
    Dlg_NotifyDialog(memo, kChanged);
  });
  return memo;
}

// A number field. If the user types a number that is too large, it is replaced with the maximum. Qt would
// only ignore the last digit, so that a much smaller number would remain.
class NumberField : public QSpinBox {
 public:
  using QSpinBox::QSpinBox;

 private:
  QValidator::State validate(QString& text, int& caret) const override {
    // With a maximum of 100, typing 250 results in 100. The 64-bit conversion also covers numbers
    // that don't fit into an int. Text that is not a number converts to 0, and so does an empty
    // field; comparing with at least 0 keeps a negative maximum from replacing it.
    if (QString(text).remove(suffix()).toLongLong() > std::max(maximum(), 0)) {
      text = textFromValue(maximum());
      // The caret is placed after the digits and before the suffix, where the user continues
      // typing.
      caret = static_cast<int>(text.size());
      text += suffix();
    }
    return QSpinBox::validate(text, caret);
  }
};

QWidget* MakeNumber(const FormNode& node, QWidget* parent) {
  auto* number = new NumberField(parent);
  number->setRange(node.GetOptionNumber("min"), node.GetOptionNumber("max", kDefaultMaximum));
  number->setSingleStep(node.GetOptionNumber("step", 1));
  number->setSuffix(ToQt(node.Text("suffix")));
  // When the user finishes editing, a number that is too small becomes the minimum. Qt would
  // otherwise return to the previous value.
  number->setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue);
  // Notifies the dialog if the text has changed. Qt's signal isn't sufficient: it is not sent while the text
  // is outside the valid range, but it is sent if the user presses Enter without having changed anything.
  const auto report = [number, reported = std::make_shared<QString>(number->text())] {
    // Both connections below copy this function, but share the string. So if one edit triggers
    // both signals, the second finds the text already stored and doesn't notify the dialog again.
    if (std::exchange(*reported, number->text()) != number->text()) Dlg_NotifyDialog(number, kChanged);
  };
  QObject::connect(number, &QSpinBox::valueChanged, number, report);
  // This is the text field inside the spin box. Its signal also covers intermediate text that is
  // not yet a valid number.
  QObject::connect(number->findChild<QLineEdit*>(), &QLineEdit::textEdited, number, report);
  return number;
}

QWidget* MakeButton(const FormNode& node, QWidget* parent) {
  QAbstractButton* button = nullptr;
  if (node.kind == "check") {
    auto* box = new CheckBox(parent);
    box->SetCyclesThroughMixed(node.HasOption("tristate"));
    button = box;
  } else if (node.kind == "radio") {
    button = new QRadioButton(parent);
  } else {
    auto* push = new QPushButton(parent);
    push->setDefault(node.kind == "default");
    button = push;
  }
  button->setText(ToQt(node.text));
  // Without the option the size is 0, and the icon size of the style remains.
  if (const int size = node.GetOptionNumber("size")) button->setIconSize({size, size});
  // Qt sends clicked if the button is operated, but not if code merely changes whether it is
  // checked.
  Report(button, button, &QAbstractButton::clicked, kClicked);
  return button;
}

QWidget* MakeSlider(const FormNode& node, QWidget* parent) {
  auto* slider = new QSlider(Qt::Horizontal, parent);
  slider->setRange(node.GetOptionNumber("min"), node.GetOptionNumber("max", 100));
  slider->setSingleStep(node.GetOptionNumber("step", 1));
  // A page is a tenth of the range, but at least one step: 10 for a range from 0 to 100, and 1 for
  // a range from 0 to 5, where the division yields 0.
  slider->setPageStep(std::max(slider->singleStep(), (slider->maximum() - slider->minimum()) / 10));
  slider->setTickPosition(QSlider::TicksBelow);
  Report(slider, slider, &QSlider::valueChanged, kChanged);
  return slider;
}

QWidget* MakeProgress(const FormNode& node, QWidget* parent) {
  auto* bar = new QProgressBar(parent);
  const bool busy = node.kind == "busy";
  // If both ends of the range are 0, Qt displays a moving indicator instead of a percentage.
  bar->setRange(node.GetOptionNumber("min"), busy ? 0 : node.GetOptionNumber("max", 100));
  bar->setValue(bar->minimum());
  bar->setTextVisible(!busy);
  if (busy) bar->setFixedHeight(bar->fontMetrics().height() / 2 + 2);
  QSizePolicy policy = bar->sizePolicy();
  // The dialog must not change its size when the bar appears.
  policy.setRetainSizeWhenHidden(true);
  bar->setSizePolicy(policy);
  return bar;
}

QWidget* MakeSeparatorLine(const FormNode&, QWidget* parent) {
  auto* line = new QFrame(parent);
  line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
  return line;
}

QWidget* MakeHotKey(const FormNode& node, QWidget* parent) {
  return Wnd_Widget(
      Wnd_Create({.className = kKeyFieldClass, .parent = Wnd_FromWidget(parent), .id = node.id}));
}

QWidget* MakePictureLabel(const FormNode& node, QWidget* parent) {
  auto* label = new QLabel(parent);
  label->setAlignment(Qt::AlignCenter);
  const int size = node.GetOptionNumber("size", kPictureSize);
  // The size is fixed, so a picture that is set later doesn't change the layout.
  label->setFixedSize(size, size);
  return label;
}

QWidget* MakeCustom(const FormNode& node, QWidget* parent) {
  const std::string className = node.Text("class");
  const ZWND window = Wnd_Create({.className = className,
                                  .text = node.text,
                                  .style = static_cast<uint32_t>(node.GetOptionNumber("style")) | WS_CHILD |
                                           WS_VISIBLE | (node.HasOption("nofocus") ? 0 : WS_TABSTOP) |
                                           (node.HasOption("sunken") ? WS_BORDER : 0),
                                  .parent = Wnd_FromWidget(parent),
                                  .id = node.id});
  QWidget* widget = Wnd_Widget(window);
  // There may be no widget if the window could not be created. MakeControl then returns null to
  // its caller as well.
  if (widget && node.HasOption("nofocus")) {
    widget->setFocusPolicy(Qt::NoFocus);
  } else if (widget && !(widget->focusPolicy() & Qt::TabFocus)) {
    // Unless the form excludes the control from the focus, it must be reachable with the Tab key,
    // even if its class doesn't provide for that.
    widget->setFocusPolicy(Qt::StrongFocus);
  }
  return widget;
}

QWidget* MakeBareControl(const FormNode& node, QWidget* parent) {
  static const std::map<std::string_view, QWidget* (*)(const FormNode&, QWidget*)> kMakers = {
      {"label", MakeText},      {"text", MakeText},
      {"edit", MakeTextField},  {"password", MakeTextField},
      {"path", MakeTextField},  {"memo", MakeMemo},
      {"number", MakeNumber},   {"check", MakeButton},
      {"radio", MakeButton},    {"button", MakeButton},
      {"default", MakeButton},  {"list", MakeItemView},
      {"tree", MakeItemView},   {"columns", MakeItemView},
      {"choice", MakeComboBox}, {"combo", MakeComboBox},
      {"slider", MakeSlider},   {"progress", MakeProgress},
      {"busy", MakeProgress},   {"picture", MakePictureLabel},
      {"hotkey", MakeHotKey},   {"line", MakeSeparatorLine},
      {"custom", MakeCustom}};
  const auto maker = kMakers.find(node.kind);
  // An unknown kind yields null rather than an error, so callers must check the result.
  return maker == kMakers.end() ? nullptr : maker->second(node, parent);
}

}  // namespace

QWidget* MakeControl(const FormNode& node, QWidget* parent, void* module) {
  const NotificationBlocker quiet;
  QWidget* control = MakeBareControl(node, parent);
  if (!control) return nullptr;
  const ZWND window = Wnd_FromWidget(control);
  if (node.id != FormNode::kNoId) Wnd_SetId(window, node.id);
  // Such a control is left to its own class, and gets only its number here. With the option
  // "field", it is treated like the standard controls.
  if (node.kind == "custom" && !node.HasOption("field")) return control;

  if (control->focusPolicy() != Qt::NoFocus) EnableFocusNotifications(control);
  // The limit is set before the text, and the blocker at the top is still active, so the dialog
  // isn't notified of the initial text.
  if (node.HasOption("limit")) Dlg_SetMaxLength(window, kSelf, node.GetOptionNumber("limit"));
  if (node.HasOption("readonly")) Dlg_SetReadOnly(window, kSelf, true);
  // The makers of these kinds don't set the text themselves. A password field is not included, so
  // it remains empty.
  if (node.kind == "edit" || node.kind == "memo" || node.kind == "path")
    Dlg_SetText(window, kSelf, node.text);
  if (node.HasOption("resource"))
    Dlg_SetPicture(window, kSelf, Res_Picture(module, node.GetOptionNumber("resource")));
  if (node.HasOption("theme")) Dlg_SetPicture(window, kSelf, Picture::FromTheme(node.Text("theme")));
  return control;
}

TextLabel::TextLabel(QWidget* parent, bool shortens) : QLabel(parent), shortens_(shortens) {
  // Otherwise, QLabel would guess the format and could interpret a text with angle brackets as
  // HTML.
  setTextFormat(Qt::PlainText);
}

QSize TextLabel::sizeHint() const {
  const QSize whole = QLabel::sizeHint();
  // The width doesn't depend on the text, so a long text can't widen the dialog; paintEvent
  // shortens it instead.
  if (shortens_) return {minimumWidth(), whole.height()};
  // A wrapped text gets the height that it needs at its minimum width. So this width must be set
  // before the layout asks for the size.
  return wordWrap() ? QSize(minimumWidth(), heightForWidth(minimumWidth())) : whole;
}

// Without this, Qt would derive a minimum of its own from the text, and the layout would respect
// that instead.
QSize TextLabel::minimumSizeHint() const {
  return sizeHint();
}

void TextLabel::paintEvent(QPaintEvent* event) {
  const QRect room = contentsRect().adjusted(margin(), margin(), -margin(), -margin());
  // QLabel paints everything that fits or has several lines. Only a single line that is too long
  // is painted below.
  if (!shortens_ || text().contains('\n') || fontMetrics().horizontalAdvance(text()) <= room.width())
    return QLabel::paintEvent(event);
  QPainter painter(this);
  drawFrame(&painter);
  // The middle is left out, so the beginning and the end remain readable.
  style()->drawItemText(&painter, room, alignment(), palette(), isEnabled(),
                        fontMetrics().elidedText(text(), Qt::ElideMiddle, room.width()), foregroundRole());
}

// With three states, the order is unchecked, checked, mixed, and then unchecked again, whereas Qt
// would go from unchecked to mixed. With two states, a click on a mixed box, which only code can
// have set, checks it, and the mixed state doesn't return.
void CheckBox::nextCheckState() {
  const Qt::CheckState afterChecked = cycles_ ? Qt::PartiallyChecked : Qt::Unchecked;
  const Qt::CheckState afterMixed = cycles_ ? Qt::Unchecked : Qt::Checked;
  setCheckState(checkState() == Qt::Unchecked ? Qt::Checked
                : checkState() == Qt::Checked ? afterChecked
                                              : afterMixed);
}

void PathField::SetPath(std::string_view path) {
  // The original bytes are kept because the displayed text may not represent them exactly, for
  // example if a file name is not valid UTF-8.
  bytes_ = path;
  setText(DisplayedTextToQt(path));
}

std::string PathField::Path() const {
  // As long as the text is the one that SetPath displayed, the original bytes are returned, so an
  // unedited path still refers to the same file. After an edit, the result is the text as UTF-8.
  return text() == DisplayedTextToQt(bytes_) ? bytes_ : text().toStdString();
}

}  // namespace desk
