// Asks where an area is to lead, with the dialogs of the reader.
#pragma once

#include "handlers/hypergraphic/links/edited_picture.h"

namespace handlers::hgx {

// The same area with a link of this type, or of its kin that leads into another infobase. None when the user
// cancels; failures are shown.
std::optional<Link> AskForLink(ZWND owner, const EditedPicture& picture, common::LinkType type, Link link);

}  // namespace handlers::hgx
