// The command tables that the view registers beside its own.
#pragma once

#include <span>

#include "uikit/commands/command_manager.h"

namespace reader {

// Editing, formatting, annotating, and what the text pane shows (reader/editing/).
std::span<const uikit::CommandRow> Doc_GetCommands();

}  // namespace reader
