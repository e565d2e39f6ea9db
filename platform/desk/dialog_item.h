// A dialog's controls as the toolkit's widgets, for what dialog.h does not offer.
//
//   label, text, picture   QLabel             edit, password, path           QLineEdit
//   memo                   QPlainTextEdit     number                         QSpinBox
//   check, radio, button   QCheckBox, QRadioButton, QPushButton
//   choice, combo          QComboBox          list, columns, tree            QTreeWidget
//   slider                 QSlider            progress, busy                 QProgressBar
//   group, tabs            QGroupBox, QTabWidget
#pragma once

#include "platform/desk/dialog.h"
#include "platform/desk/toolkit.h"

namespace desk {

// Null when there is none of this number and type.
template <class Widget>
Widget* Dlg_GetControlAs(ZWND dialog, int id) {
  return Wnd_GetWidgetAs<Widget>(Dlg_GetControl(dialog, id));
}

// Lets a widget class of one's own report to its dialog as the standard controls do.
DESK_EXPORT void Dlg_Notify(QWidget* control, int code);

}  // namespace desk
