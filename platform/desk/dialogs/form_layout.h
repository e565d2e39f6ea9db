// Makes the controls of a dialog's resource, and lays them out by its rows, columns and groups.
#pragma once

#include <QWidget>

#include "platform/desk/dialogs/form.h"

namespace desk {

// False when a control's class is not registered.
bool BuildForm(const FormNode& form, QWidget* parent, void* module);
// Makes samples, and then lists, as low as they can be when the dialog is higher than `most`.
DESK_EXPORT void FitHeight(QWidget* dialog, int maxHeight);
// Whether anything in it takes the room that is left.
bool HasExpandingContent(const FormNode& node);

}  // namespace desk
