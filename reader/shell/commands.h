// IDs of commands, and related constants for all code that deals with commands. The ID of a command is also
// the number of its menu text and tool tip. The text files define a name for each ID. For example, kCmdUndo
// is defined in reader/editing/commands/commands.enu.txt.
#pragma once

#include <cstdint>

namespace reader {

// Some commands appear in menus as lists, with one ID for each entry: the recent files from
// kCmdFirstRecentFile on, the query templates from kCmdFirstQueryTemplate on, and the verbs of the selected
// object, such as Open, from kCmdFirstVerb on. kCmdObjectVerbs is the submenu that contains these verbs.
constexpr uint32_t kCmdLastRecentFile = 1038, kCmdLastQueryTemplate = 1595, kCmdFirstVerb = 2093,
                   kCmdLastVerb = 2100;

// The notification code of WM_COMMAND if a keyboard shortcut has started the command. In this case, the
// reader beeps if the command is disabled.
constexpr uint32_t kFromAccelerator = 1;

// Numbers that identify the pictures of the reader's own commands (`strip` in `uikit::CommandPicture`).
constexpr uint32_t kSecondStrip = 501, kMainStrip = 502;

}  // namespace reader
