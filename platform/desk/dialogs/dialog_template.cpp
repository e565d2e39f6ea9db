// Creates dialogs from a list of items instead of a dialog resource. The class of an item and the low bits of
// its style determine which control is created for it.
#include <QButtonGroup>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScrollArea>
#include <cmath>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/standard_controls.h"
#include "platform/desk/dialogs/top_level_and_embedded_dialogs.h"
#include "platform/desk/font.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

constexpr int kNoNumber = 0xFFFF;
constexpr uint32_t kKindBits = 0x0F;
enum ButtonKind : uint32_t {
  kDefaultPush = 1,
  kCheck,
  kAutoCheck,
  kRadio,
  kThreeState,
  kAutoThreeState,
  kGroupBox,
  kAutoRadio = 9
};
enum StaticKind : uint32_t { kCentered = 1, kRight, kFirstFrame = 4, kLastFrame = 9, kNoWrap = 12 };
constexpr uint32_t kStaticNoPrefix = 0x80;
constexpr uint32_t kEditMultiLine = 0x04, kEditPassword = 0x20, kEditReadOnly = 0x800,
                   kEditWantsEnter = 0x1000;
constexpr uint32_t kListSorted = 0x02;
constexpr int kTwoLines = 20;  // the minimum height of a field with two lines, in dialog units

Font StoredFont() {
  return Font({.face = "Helv", .size = 8.0 * kPixelsPerInch / 72});
}

QRect ToPixels(const ZRECT& units) {
  const ZSIZE base = Font_DialogBaseUnits(StoredFont());
  const auto across = [&](double value) { return static_cast<int>(std::lround(value * base.width / 4)); };
  const auto down = [&](double value) { return static_cast<int>(std::lround(value * base.height / 8)); };
  return {across(units.left), down(units.top), std::max(0, across(units.Width())),
          std::max(0, down(units.Height()))};
}

bool IsClass(const StoredItem& item, const char* name) {
  return ToQt(item.className).compare(name, Qt::CaseInsensitive) == 0;
}

const char* GetButtonKind(uint32_t kind) {
  switch (kind) {
    case kDefaultPush:
      return "default";
    case kCheck:
    case kAutoCheck:
    case kThreeState:
    case kAutoThreeState:
      return "check";
    case kRadio:
    case kAutoRadio:
      return "radio";
    case kGroupBox:
      return "group";
    default:
      return "button";
  }
}

FormNode Describe(const StoredItem& item) {
  FormNode node{"custom", item.id == kNoNumber ? FormNode::kNoId : item.id, item.text};
  const uint32_t kind = item.style & kKindBits;
  const auto flag = [&](const char* option, bool set) {
    if (set) node.options[option] = "";
  };
  if (IsClass(item, "Button")) {
    node.kind = GetButtonKind(kind);
    flag("tristate", kind == kThreeState || kind == kAutoThreeState);
  } else if (IsClass(item, "Static")) {
    node.kind = item.style & kStaticNoPrefix ? "text" : "label";
    flag("center", kind == kCentered);
    flag("right", kind == kRight);
    flag("sunken", kind >= kFirstFrame && kind <= kLastFrame);
    flag("wrap", kind != kNoWrap);
  } else if (IsClass(item, "Edit")) {
    const bool hasLines = (item.style & kEditMultiLine) && item.rect.Height() >= kTwoLines;
    node.kind = hasLines ? "memo" : item.style & kEditPassword ? "password" : "edit";
    flag("submits", !(item.style & kEditWantsEnter));
    flag("readonly", item.style & kEditReadOnly);
  } else if (IsClass(item, "ListBox")) {
    node.kind = "list";
    flag("sorted", item.style & kListSorted);
  } else if (IsClass(item, "SysAnimate32")) {
    node.kind = "busy";
  } else {
    node.options = {{"class", item.className}, {"style", std::to_string(item.style)}};
    flag("nofocus", !(item.style & WS_TABSTOP));
  }
  return node;
}

// In stored dialogs, group boxes don't contain the controls that they surround. When the user presses the
// mnemonic of a group box, Qt therefore can't find the control that should receive the focus.
class StoredGroupBox : public QGroupBox {
 public:
  using QGroupBox::QGroupBox;

 protected:
  // The mnemonic sets the focus to the first control that this box surrounds.
  bool event(QEvent* event) override {
    if (event->type() != QEvent::Shortcut) return QGroupBox::event(event);
    QWidget* const dialog = parentWidget();
    for (QWidget* next = dialog->nextInFocusChain(); next != dialog; next = next->nextInFocusChain()) {
      if (next->parentWidget() != dialog || !geometry().contains(next->geometry().center()) ||
          !(next->focusPolicy() & Qt::TabFocus) || !next->isEnabled() || !next->isVisible())
        continue;
      next->setFocus(Qt::ShortcutFocusReason);
      break;
    }
    return true;
  }
};

void AlignField(QWidget* field, uint32_t style) {
  if (!(style & (kCentered | kRight))) return;
  const Qt::Alignment across = style & kCentered ? Qt::AlignHCenter : Qt::AlignRight;
  if (auto* line = qobject_cast<QLineEdit*>(field)) line->setAlignment(across | Qt::AlignVCenter);
  if (auto* memo = qobject_cast<QPlainTextEdit*>(field)) {
    QTextOption option = memo->document()->defaultTextOption();
    option.setAlignment(across);
    memo->document()->setDefaultTextOption(option);
  }
}

QWidget* MakeItem(const StoredItem& item, QWidget* parent) {
  const FormNode node = Describe(item);
  QWidget* widget =
      node.kind == "group" ? new StoredGroupBox(ToQt(item.text), parent) : MakeControl(node, parent, nullptr);
  if (!widget) return nullptr;
  Wnd_SetFont(Wnd_FromWidget(widget), StoredFont());
  QRect place = ToPixels(item.rect);
  if (node.kind == "busy") place.moveTop(place.center().y() - widget->maximumHeight() / 2);
  widget->setGeometry(place);
  if (auto* label = qobject_cast<QLabel*>(widget); label && node.kind == "label") label->setBuddy(label);
  if (IsClass(item, "Edit")) AlignField(widget, item.style);
  if (item.style & WS_DISABLED) widget->setEnabled(false);
  return widget;
}

void MakeItems(const std::vector<StoredItem>& items, QWidget* dialog) {
  QButtonGroup* radios = nullptr;
  QLabel* pendingLabel = nullptr;
  int tabNumber = 0;
  for (const StoredItem& item : items) {
    QWidget* widget = MakeItem(item, dialog);
    if (!widget) continue;
    widget->setProperty(kTabNumberProperty, ++tabNumber);
    widget->lower();  // the first control in the tab order is in front of all others
    if (auto* radio = qobject_cast<QRadioButton*>(widget)) {
      if (!radios) radios = new QButtonGroup(dialog);
      radios->addButton(radio);
    } else {
      radios = nullptr;
    }
    if (auto* label = qobject_cast<QLabel*>(widget); label && label->buddy()) {
      pendingLabel = label;
    } else if (pendingLabel && (widget->focusPolicy() & Qt::TabFocus)) {
      // Buttons and check boxes usually have their own captions. In this case, the preceding text is only
      // their label if it contains a mnemonic.
      const auto* button = qobject_cast<QAbstractButton*>(widget);
      const bool isLabel = !button || button->text().isEmpty() || pendingLabel->text().contains('&');
      QLabel* const text = std::exchange(pendingLabel, nullptr);
      if (isLabel) Wnd_LinkLabel(text, widget);
    }
  }
  // Group boxes are placed behind the controls that they surround, so that they don't receive the clicks.
  const QList<QGroupBox*> groups = dialog->findChildren<QGroupBox*>();
  std::for_each(groups.rbegin(), groups.rend(), [](QGroupBox* group) { group->lower(); });
}

// Returns the widget that will contain the controls. This is the dialog itself or, if the dialog is too large
// for the screen, a scrollable widget inside it.
QWidget* MakeSurface(QSize size, QSize screen, QDialog* dialog) {
  if (size.width() <= screen.width() && size.height() <= screen.height()) {
    dialog->setFixedSize(size.expandedTo({1, 1}));
    return dialog;
  }
  auto* area = new QScrollArea(dialog);
  auto* surface = new QWidget;
  surface->setFixedSize(size);
  area->setFrameShape(QFrame::NoFrame);
  area->setFocusPolicy(Qt::NoFocus);
  area->setWidget(surface);
  const int bar = area->style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, area);
  dialog->setFixedSize((size + QSize(bar, bar)).boundedTo(screen));
  area->resize(dialog->size());
  return surface;
}

}  // namespace

ZWND Dlg_CreateStored(const StoredDialog& stored, ZWND owner, DialogProc procedure) {
  if (!Desk_HasDisplay()) return nullptr;
  auto* dialog = new DialogWindow(owner);
  const ZWND handle = dialog->Attach(dialog, kStoredDialog, std::move(procedure));
  dialog->setWindowTitle(ToQt(stored.caption));
  ZRECT screen = Desk_WorkAreaOf(owner);
  screen.top += dialog->style()->pixelMetric(QStyle::PM_TitleBarHeight);
  const QSize size = ToPixels(ZRECT::FromPositionAndSize({}, stored.size)).size();
  MakeItems(stored.items, MakeSurface(size, ToQt(screen.Size()), dialog));
  if (dialog->PrepareToShow()) return handle;
  Wnd_Destroy(handle);
  return nullptr;
}

ZWND Dlg_CreateStoredItem(const StoredItem& item, ZWND parent) {
  QWidget* widget = Wnd_Exists(parent) ? MakeItem(item, Wnd_Widget(parent)) : nullptr;
  if (widget) widget->show();
  return Wnd_FromWidget(widget);
}

}  // namespace desk
