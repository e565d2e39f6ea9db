// Bringing the infobase to the screen that a link, or the way back, leads into. What answers null has set the
// current error, which is empty when the user has cancelled.
#pragma once

#include <string>

#include "reader/view/view.h"

namespace reader {

// Takes a view that shows it, or opens it: in place of what `view` shows when that is to be recycled. When
// the file is not found it asks for its disc, and then for the file. The view that it answers has no query.
ZWND OpenDestinationTav(ZWND view, const std::string& locator, const tagTAVID& id, bool recycle);
// The same for an infobase that was open before. Another of the same name will not do.
ZWND ReopenInfobase(ZWND view, const std::string& locator, const tagTAVID& id);
// Whether it is that very infobase, or its file.
bool ShowsInfobase(ZWND view, const tagTAVID& id, const std::string& locator);

// The topmost view with that ID, else with that title or that file name in any folder; null when there is
// none.
ZWND FindTavView(const tagTAVID& id, const std::string& locator);

// Of the view's infobase, without a separator at its end.
std::string GetInfobaseFolder(ZWND view);

}  // namespace reader
