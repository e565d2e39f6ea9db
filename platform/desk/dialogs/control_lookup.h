// Functions that all standard controls need: finding a control by its ID, and sending notifications to its
// dialog.
#pragma once

#include <QWidget>

#include "platform/desk/dialog_widgets.h"

namespace desk {

// The name of a property that marks widgets that have an ID, but only serve as containers for other controls.
constexpr char kContainerProperty[] = "deskBox";
// The name of a property that contains the position of a control in the tab order. Only dialogs that are
// created from a list of items need this, because they contain their widgets in reverse order.
constexpr char kTabNumberProperty[] = "deskTabNumber";

// Returns all controls that have an ID, in the order in which they were created.
std::vector<QWidget*> ListControls(QWidget* dialog);
// Returns null if there is no control with this ID. If the dialog contains another dialog, such as a page of
// a property sheet, the controls inside that one are not searched.
QWidget* FindControl(ZWND dialog, int id);
template <class Widget>
Widget* FindControl(ZWND dialog, int id) {
  return dynamic_cast<Widget*>(FindControl(dialog, id));
}

// While an object of this class exists, controls don't send notifications. It is used while the program
// changes a control, because only changes by the user should be reported.
class NotificationBlocker {
 public:
  NotificationBlocker() { ++depth_; }
  ~NotificationBlocker() { --depth_; }
  NotificationBlocker(const NotificationBlocker&) = delete;
  NotificationBlocker& operator=(const NotificationBlocker&) = delete;

  static bool IsActive() { return depth_ > 0; }

 private:
  static inline int depth_ = 0;
};

// Sends a notification about an item in a list or tree. `Dlg_GetNotifiedItem` then returns this item.
void NotifyDialogAboutItem(QWidget* control, int notificationCode, int item);
// Makes a control send the notifications kGotFocus and kLostFocus.
void EnableFocusNotifications(QWidget* control);

// A control that only requests its minimum size. Without this, Qt would make lists and text fields much
// larger.
template <class Widget>
class CompactWidget : public Widget {
 public:
  using Widget::Widget;
  QSize sizeHint() const override { return Widget::minimumSizeHint().expandedTo(this->minimumSize()); }
};

}  // namespace desk
