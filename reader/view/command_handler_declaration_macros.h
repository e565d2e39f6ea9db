// Macros that declare the procedures in command tables.
#pragma once

#include "uikit/extension/command.h"

// Executes a command. Returns 1 if the command succeeded or had nothing to do. If it fails, sets the current
// error and returns 0.
#define EXECUTE_PROC(name)                                                                   \
  int32_t name([[maybe_unused]] const tagZRCMDINFOA* command, [[maybe_unused]] ZWND control, \
               [[maybe_unused]] uint32_t code)
// Returns whether the command can be used now. Called during every idle pass, so it must be fast and must not
// run queries.
#define UPDATE_PROC(name)                                                                    \
  int32_t name([[maybe_unused]] const tagZRCMDINFOA* command, [[maybe_unused]] ZWND control, \
               [[maybe_unused]] tagCMDUI* ui)
