// IDs that all code dealing with commands needs. The ID of a command is also the number of its menu text and
// tool tip. The text files define a name for each ID. For example, kCmdUndo is defined in
// reader/editing/commands/commands.enu.txt.
#pragma once

#include <cstdint>

namespace reader {

// Some commands are ranges of IDs, with one ID for each entry of a list. The recent files begin with
// kCmdFirstRecentFile, and the query templates with kCmdFirstQueryTemplate. kCmdObjectVerbs is the submenu
// with the verbs of an object, such as Open, and the IDs of the verbs follow it.
constexpr uint32_t kCmdLastRecentFile = 1038, kCmdLastQueryTemplate = 1595, kCmdFirstVerb = 2093,
                   kCmdLastVerb = 2100;

// The code in WM_COMMAND if a keyboard shortcut has started the command. If the command is disabled, the
// reader beeps.
constexpr uint32_t kFromAccelerator = 1;

// The IDs of the two picture sets for the reader's own commands (`strip` in `uikit::CommandPicture`).
constexpr uint32_t kSecondStrip = 501, kMainStrip = 502;

}  // namespace reader
