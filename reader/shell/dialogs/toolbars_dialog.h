// The dialog that shows, hides, creates, renames and deletes toolbars. All changes take effect immediately.
#pragma once

#include "platform/desk/types.h"

namespace reader::shell {

// Returns true if the Customize dialog should open next.
bool ToolBarDialog(ZWND parent);

}  // namespace reader::shell
