// Lets the user choose the target of an area's link, using the dialogs of the reader.
#pragma once

#include "handlers/hypergraphic/links/edited_picture.h"

namespace handlers::hgx {

// Returns the same area with a new link of this type, or of the corresponding type for targets in other
// infobases. Returns nullopt if the user cancels or an error occurs. Errors are displayed.
std::optional<Link> AskForLink(ZWND owner, const EditedPicture& picture, common::LinkType type, Link link);

}  // namespace handlers::hgx
