// Show History: the list of the places at which a view has been.
#pragma once

#include "platform/desk/font.h"
#include "reader/view/trail/trail.h"

namespace reader {

// The entry that the user chooses; null when cancelled. `font` may be null.
History::Entry ShowTrailDialog(ZWND owner, const desk::Font* font, const History& history);

}  // namespace reader
