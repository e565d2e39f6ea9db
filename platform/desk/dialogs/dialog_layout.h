// Creates the controls of a dialog resource, and arranges them in rows, columns and groups.
#pragma once

#include <QWidget>

#include "platform/desk/dialogs/dialog_resource_format.h"

namespace desk {

// Creates the controls inside `parent`. Returns false if the class of a control is not registered.
bool BuildForm(const FormNode& form, QWidget* parent, void* module);
// If the dialog is taller than `maxHeight`, reduces the height of some controls: first of previews, and then
// of lists.
DESK_EXPORT void FitHeight(QWidget* dialog, int maxHeight);
// Reports whether the node, or anything inside it, has the option "grow".
bool HasExpandingContent(const FormNode& node);

}  // namespace desk
