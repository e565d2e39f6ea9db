// What the code of all standard controls shares: finding one by number, and reporting to its dialog.
#pragma once

#include <QWidget>

#include "platform/desk/dialog_item.h"

namespace desk {

// The property of a widget with a number that only holds other controls.
constexpr char kContainerProperty[] = "deskBox";
// That of a stored item, whose siblings are not stacked in tab order.
constexpr char kTabNumberProperty[] = "deskTabNumber";

// The controls that have a number, in the order of their making.
std::vector<QWidget*> ListControls(QWidget* dialog);
// Null when there is none. The controls of a dialog within the dialog (a sheet's page) are not its own.
QWidget* FindControl(ZWND dialog, int id);
template <class Widget>
Widget* FindControl(ZWND dialog, int id) {
  return dynamic_cast<Widget*>(FindControl(dialog, id));
}

// While one exists, controls report nothing: the change is the program's.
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

// Reports with the item that `Dlg_NotifiedItem` then gives.
void NotifyAboutItem(QWidget* control, int code, int item);
// Makes the control report kGotFocus and kLostFocus.
void EnableFocusReports(QWidget* control);

// A control whose least size is also the one that it asks for. Lists and fields would ask for much more.
template <class Widget>
class CompactWidget : public Widget {
 public:
  using Widget::Widget;
  QSize sizeHint() const override { return Widget::minimumSizeHint().expandedTo(this->minimumSize()); }
};

}  // namespace desk
