// Access to the Qt widgets of a dialog's controls, for anything that dialog.h doesn't offer. These are the
// widgets for each kind of control in a dialog resource:
//
//   label, text, picture   QLabel             edit, password, path           QLineEdit
//   memo                   QPlainTextEdit     number                         QSpinBox
//   check, radio, button   QCheckBox, QRadioButton, QPushButton
//   choice, combo          QComboBox          list, columns, tree            QTreeWidget
//   slider                 QSlider            progress, busy                 QProgressBar
//   group, tabs            QGroupBox, QTabWidget
#pragma once

#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"

namespace desk {

// Returns null if the dialog has no control with this ID, or if its widget is of another type.
template <class Widget>
Widget* Dlg_GetControlAs(ZWND dialog, int id) {
  return Wnd_GetWidgetAs<Widget>(Dlg_GetControl(dialog, id));
}

// Sends a notification to the dialog that contains the control. For custom widgets that work like standard
// controls.
DESK_EXPORT void Dlg_NotifyDialog(QWidget* control, int notificationCode);

}  // namespace desk
