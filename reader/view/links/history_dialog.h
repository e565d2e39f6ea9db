// The dialog Show History, which lists the positions that were shown in a view.
#pragma once

#include "platform/desk/font.h"
#include "reader/view/history/navigation_history.h"

namespace reader {

// Returns the entry that the user chooses, or null if the user cancels. `font` may be null.
History::Entry ShowTrailDialog(ZWND owner, const desk::Font* font, const History& history);

}  // namespace reader
