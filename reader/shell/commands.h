// What all commands share. The number of each is that of its texts, beside which it has its name: kCmdUndo in
// reader/editing/commands/commands.enu.txt.
#pragma once

#include <cstdint>

namespace reader {

// The last commands of the ranges that these begin: kCmdFirstRecentFile, kCmdFirstQueryTemplate and
// kCmdObjectVerbs, whose verbs follow it.
constexpr uint32_t kCmdLastRecentFile = 1038, kCmdLastQueryTemplate = 1595, kCmdFirstVerb = 2093,
                   kCmdLastVerb = 2100;

// The code with which a command comes from a key: it then only beeps while it is greyed.
constexpr uint32_t kFromAccelerator = 1;

// The two sets of the reader's own command pictures.
constexpr uint32_t kSecondStrip = 501, kMainStrip = 502;

}  // namespace reader
