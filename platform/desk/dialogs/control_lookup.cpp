/*
 * Finds the controls of a dialog by walking its tree of Qt widgets, and passes their notifications
 * to the dialog. The ID of a control is its object name in decimal digits, so the functions here
 * find a control by comparing names. Those that change a control do nothing if the ID has no
 * match. Notifications about focus and items go through `Dlg_NotifyDialog`, which drops them while
 * a `NotificationBlocker` exists.
 */
#include "platform/desk/dialogs/control_lookup.h"

#include <QApplication>
#include <QFocusEvent>
#include <QLabel>
#include <QPushButton>

#include "platform/desk/window.h"

namespace desk {
namespace {

constexpr char kItemProperty[] = "deskNotifiedItem";

// Checks only the first character, after ruling out an empty name. Names such as Qt's own
// "qt_scrollarea_viewport" therefore don't count as IDs.
bool HasId(const QWidget* widget) {
  const QString name = widget->objectName();
  return !name.isEmpty() && name[0].isDigit();
}

// Calls `visit` for each control that has an ID. As soon as `visit` returns true, stops and returns this
// control. Widgets inside a control are skipped, unless the control is only a container. This also applies to
// the pages of a property sheet: each page has an ID and counts as a control.
template <class Visit>
QWidget* VisitControls(QWidget* parent, const Visit& visit) {
  for (QObject* child : parent->children()) {
    auto* widget = qobject_cast<QWidget*>(child);
    // Dialogs and popups opened from this one can be its children in Qt, but they are windows with
    // controls of their own.
    if (!widget || widget->isWindow()) continue;
    const bool hasId = HasId(widget);
    if (hasId && visit(widget)) return widget;
    if (hasId && !widget->property(kContainerProperty).toBool()) continue;
    // Reached by containers and by widgets without an ID, whose children still belong to this
    // dialog.
    if (QWidget* found = VisitControls(widget, visit)) return found;
  }
  return nullptr;
}

// Returns the label whose buddy is this control. It must have the same parent as the control.
QLabel* FindLabel(QWidget* control) {
  if (!control->parentWidget() || control->isWindow()) return nullptr;
  for (QLabel* label : control->parentWidget()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly)) {
    if (label != control && label->buddy() == control) return label;
  }
  return nullptr;
}

// Remembers the last known focus state, so that each change is reported once.
class FocusReporter : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* control, QEvent* event) override {
    if (event->type() != QEvent::FocusIn && event->type() != QEvent::FocusOut) return false;
    const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
    // A drop-down list, menu or message box only takes the focus for a moment. So when a control loses the
    // focus to one of them, this isn't reported.
    const bool gains = event->type() == QEvent::FocusIn;
    const bool borrowed = reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason;
    // Example: opening a menu takes the focus with `PopupFocusReason`, so `hasFocus_` stays true.
    // When the focus returns, `gains` equals `hasFocus_`, and neither event is reported.
    if (gains != hasFocus_ && (gains || !borrowed)) {
      // Set before notifying, so that focus events caused by the dialog's reaction are compared
      // with the new state.
      hasFocus_ = gains;
      Dlg_NotifyDialog(static_cast<QWidget*>(control), gains ? kGotFocus : kLostFocus);
    }
    return false;
  }

 private:
  bool hasFocus_ = false;
};

}  // namespace

std::vector<QWidget*> ListControls(QWidget* dialog) {
  std::vector<QWidget*> controls;
  if (!dialog) return controls;
  VisitControls(dialog, [&](QWidget* control) {
    controls.push_back(control);
    return false;
  });
  // Controls without the property count as 0. The sort must be stable to keep those in the order
  // of the tree.
  std::ranges::stable_sort(controls, {},
                           [](QWidget* one) { return one->property(kTabNumberProperty).toInt(); });
  return controls;
}

QWidget* FindControl(ZWND dialog, int id) {
  QWidget* widget = Wnd_Widget(dialog);
  if (!widget || id == kSelf) return widget;
  const QString name = QString::number(id);
  return VisitControls(widget, [&](QWidget* control) { return control->objectName() == name; });
}

void Dlg_NotifyDialog(QWidget* control, int code) {
  if (!NotificationBlocker::IsActive() && HasId(control)) Wnd_NotifyParent(Wnd_FromWidget(control), code);
}

void NotifyDialogAboutItem(QWidget* control, int notificationCode, int item) {
  if (NotificationBlocker::IsActive()) return;
  // Stored before the notification goes out, so that the dialog can ask for the item while
  // handling it.
  control->setProperty(kItemProperty, item);
  Dlg_NotifyDialog(control, notificationCode);
}

int Dlg_GetNotifiedItem(ZWND dialog, int id) {
  const QWidget* control = FindControl(dialog, id);
  return control ? control->property(kItemProperty).toInt() : 0;
}

void EnableFocusNotifications(QWidget* control) {
  // The control owns the filter and deletes it. Call this once per control, because a second
  // filter would report every change again.
  control->installEventFilter(new FocusReporter(control));
}

ZWND Dlg_GetControl(ZWND dialog, int id) {
  return Wnd_FromWidget(FindControl(dialog, id));
}

std::vector<int> Dlg_ControlIds(ZWND dialog) {
  std::vector<int> ids;
  for (const QWidget* control : ListControls(Wnd_Widget(dialog)))
    ids.push_back(control->objectName().toInt());
  return ids;
}

void Dlg_Enable(ZWND dialog, int id, bool enabled) {
  QWidget* control = FindControl(dialog, id);
  if (!control) return;
  if (QLabel* label = FindLabel(control)) label->setEnabled(enabled);
  control->setEnabled(enabled);
}

void Dlg_Show(ZWND dialog, int id, bool shown) {
  QWidget* control = FindControl(dialog, id);
  if (!control) return;
  if (QLabel* label = FindLabel(control)) label->setVisible(shown);
  control->setVisible(shown);
}

bool Dlg_IsEnabled(ZWND dialog, int id) {
  const QWidget* control = FindControl(dialog, id);
  return control && control->isEnabled();
}

bool Dlg_IsShown(ZWND dialog, int id) {
  const QWidget* control = FindControl(dialog, id);
  // `isVisibleTo` ignores whether the dialog itself is on screen, so this also works before it is
  // opened.
  return control && (id == kSelf ? !control->isHidden() : control->isVisibleTo(Wnd_Widget(dialog)));
}

void Dlg_FocusControl(ZWND dialog, int id) {
  const ZWND control = Dlg_GetControl(dialog, id);
  if (!control) return;
  // The control's own handle is then passed as the dialog, with `kSelf` selecting the control
  // itself.
  Wnd_Widget(control)->setFocus(Qt::OtherFocusReason);
  Dlg_SelectText(control, kSelf);
}

int Dlg_FocusedControlId(ZWND dialog) {
  QWidget* widget = Wnd_Widget(dialog);
  // If the dialog is a page, the focus can be elsewhere in the window. Then no control matches,
  // and the result is 0.
  QWidget* focus = widget ? widget->window()->focusWidget() : nullptr;
  if (!focus) return 0;
  int id = 0;  // an outer control comes before the controls inside it, so the last match is the innermost one
  for (const QWidget* control : ListControls(widget)) {
    if (control == focus || control->isAncestorOf(focus)) id = control->objectName().toInt();
  }
  return id;
}

void Dlg_SetDefaultButton(ZWND dialog, int id) {
  if (auto* button = FindControl<QPushButton>(dialog, id)) button->setDefault(true);
}

void Dlg_SetTip(ZWND dialog, int id, std::string_view text) {
  if (QWidget* control = FindControl(dialog, id))
    control->setToolTip(text.empty() ? QString() : EscapeTipText(DisplayedTextToQt(text)));
}

}  // namespace desk
