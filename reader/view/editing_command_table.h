// Declares the command table from reader/editing/. The view registers it together with its own tables.
#pragma once

#include <span>

#include "uikit/commands/command_manager.h"

namespace reader {

// Commands for editing, formatting and annotating text, and for choosing what the text pane shows
// (reader/editing/).
std::span<const uikit::CommandRow> Doc_GetCommands();

}  // namespace reader
