// Shows, hides, makes, renames and deletes toolbars. All of it takes effect at once.
#pragma once

#include "platform/desk/types.h"

namespace reader::shell {

// True when the user wants to go on to customizing.
bool ToolBarDialog(ZWND parent);

}  // namespace reader::shell
