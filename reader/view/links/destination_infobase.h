// Opens the infobase to which a link leads, or to which the user goes back. Functions that return null have
// set the current error, which is empty if the user has canceled.
#pragma once

#include <string>

#include "reader/view/infobase_view.h"

namespace reader {

// Shows the infobase to which a link leads. Looks for the file at the locator's path. Relative paths start in
// the folders that `dialogs::ListLinkFolders` returns for the infobase in `view`. If a view shows this file
// or a shadow of it, uses the topmost of these views. If the file doesn't exist, uses an open infobase with
// this ID, or else one with the title or file name in `locator`. If no view shows the infobase yet, opens it,
// in `view` if `reuseView` is true. If it can't be found, asks the user for the disc and then for the file.
// The query in the returned view is cleared.
//
// If an earlier link has replaced a shadow of the infobase in its view, opens this shadow again, even if
// another view shows the infobase itself. If no view shows the infobase and the locator has no extension,
// prefers a shadow with the same name.
ZWND OpenDestinationTav(ZWND view, const std::string& locator, const tagTAVID& id, bool reuseView);
// Shows an infobase that was open before. Unlike OpenDestinationTav, doesn't accept another infobase with the
// same name.
ZWND ReopenInfobase(ZWND view, const std::string& locator, const tagTAVID& id);
// Returns whether the view shows exactly this file. If the file no longer exists, compares only the IDs.
bool IsShowingInfobase(ZWND view, const tagTAVID& id, const std::string& locator);

}  // namespace reader
