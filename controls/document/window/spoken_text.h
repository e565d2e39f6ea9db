// What screen readers are told.
#pragma once

#include "controls/document/view/view.h"
#include "platform/desk/accessible.h"

namespace document {

// The text in view, with the ends of the selection as near as they come to it.
desk::AccessInfo SpokenText(View& view, bool is_read_only);

}  // namespace document
