// Command tables from other folders that the view registers together with its own.
#pragma once

#include <span>

#include "uikit/commands/command_manager.h"

namespace reader {

// Commands for editing, formatting and annotating text, and for choosing what the text pane shows
// (reader/editing/).
std::span<const uikit::CommandRow> Doc_GetCommands();

}  // namespace reader
