// The dialogs of the two links whose data is a query. An edited query keeps the component that understands
// it.
#pragma once

#include "reader/editing/commands/link_editing.h"

namespace reader {

LinkDialogResult AskForQueryLink(const tagTAVVIEW& view, common::LinkData* data);
LinkDialogResult AskForEndNote(const tagTAVVIEW& view, common::LinkData* data);

}  // namespace reader
