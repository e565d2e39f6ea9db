// Bringing the infobase to the screen that a link, or the way back, leads into. What answers null has set the
// current error, which is empty when the user has cancelled.
#pragma once

#include <string>

#include "reader/view/view.h"

namespace reader {

// The file at the locator's path, which may begin at the folder of what `view` shows. When there is none, an
// open infobase with that ID, or else one with that title or file name. Takes a view that shows it, or opens
// it: in place of what `view` shows when that is to be recycled. When nothing is found it asks for the disc,
// and then for the file. The view that it answers has no query.
ZWND OpenDestinationTav(ZWND view, const std::string& locator, const tagTAVID& id, bool recycle);
// The same for an infobase that was open before. Another of the same name will not do.
ZWND ReopenInfobase(ZWND view, const std::string& locator, const tagTAVID& id);
// Whether it is that very file, or one with that ID when the file is gone.
bool ShowsInfobase(ZWND view, const tagTAVID& id, const std::string& locator);

// Of the view's infobase, without a separator at its end.
std::string GetInfobaseFolder(ZWND view);

}  // namespace reader
