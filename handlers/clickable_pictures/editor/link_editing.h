// Lets the user choose where the link in a clickable area leads. Uses the reader's dialogs.
#pragma once

#include "handlers/clickable_pictures/links/link_editor_parameters.h"

namespace handlers::hgx {

// Opens the dialog for this link type, and returns a copy of `link` with the target that the user has chosen.
// If this target is in another infobase, the type of the link changes accordingly, for example from kJump to
// kInterJump. Returns nullopt if the user cancels or an error occurs. Errors are displayed.
std::optional<Link> AskForLink(ZWND owner, const LinkEditorParameters& picture, common::LinkType type,
                               Link link);

}  // namespace handlers::hgx
