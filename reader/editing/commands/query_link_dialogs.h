// The dialogs for links that run a query, and for end notes, which also contain a query. If the user edits
// the query, it is still interpreted by the same component.
#pragma once

#include "reader/editing/commands/link_editing.h"

namespace reader {

LinkDialogResult AskForQueryLink(const tagTAVVIEW& view, common::LinkData* data);
LinkDialogResult AskForEndNote(const tagTAVVIEW& view, common::LinkData* data);

}  // namespace reader
