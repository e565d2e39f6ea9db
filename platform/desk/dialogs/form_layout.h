// Makes the controls of a dialog's resource, and lays them out by its rows, columns and groups.
#pragma once

#include <QWidget>

#include "platform/desk/dialogs/form.h"

namespace desk {

// False when a control's class is not registered.
bool BuildForm(const FormNode& form, QWidget* into, void* module);
// Of a dialog that is higher than this, samples and then lists become lower, as far as they can.
DESK_EXPORT void FitHeight(QWidget* dialog, int most);
// Whether anything in it takes the room that is left.
bool Grows(const FormNode& node);

}  // namespace desk
