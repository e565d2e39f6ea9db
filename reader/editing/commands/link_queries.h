// The dialogs for the two types of links that contain a query. If the user changes the query, the component
// that interprets it stays the same.
#pragma once

#include "reader/editing/commands/link_editing.h"

namespace reader {

LinkDialogResult AskForQueryLink(const tagTAVVIEW& view, common::LinkData* data);
LinkDialogResult AskForEndNote(const tagTAVVIEW& view, common::LinkData* data);

}  // namespace reader
