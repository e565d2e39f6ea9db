// Command IDs and related constants. A command's ID is also the string ID of its menu text and tool tip. The
// resource texts (*.enu.txt) define a name for each ID. For example, kCmdUndo is defined in
// reader/editing/commands/commands.enu.txt.
#pragma once

#include <cstdint>

namespace reader {

// Some menus contain a list whose entries have consecutive command IDs: the recent files, starting with
// kCmdFirstRecentFile, the query templates, starting with kCmdFirstQueryTemplate, and the verbs of the
// selected object, such as Open, starting with kCmdFirstVerb. kCmdObjectVerbs is the submenu that contains
// these verbs.
constexpr uint32_t kCmdLastRecentFile = 1038, kCmdLastQueryTemplate = 1595, kCmdFirstVerb = 2093,
                   kCmdLastVerb = 2100;

// The notification code in a WM_COMMAND message that a keyboard shortcut has caused. If the user presses the
// shortcut of a disabled command, the reader beeps.
constexpr uint32_t kFromAccelerator = 1;

// The values of `strip` in `uikit::CommandPicture` for the reader's own commands. A strip is a picture that
// contains the images for several buttons in a row.
constexpr uint32_t kSecondStrip = 501, kMainStrip = 502;

}  // namespace reader
