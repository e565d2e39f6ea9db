// For declaring the procedures that stand in the command tables.
#pragma once

#include "uikit/extension/command.h"

// Answers 1 when done or when there is nothing to do, and 0 with the current error set.
#define EXECUTE_PROC(name)                                                                   \
  int32_t name([[maybe_unused]] const tagZRCMDINFOA* command, [[maybe_unused]] ZWND control, \
               [[maybe_unused]] uint32_t code)
// Answers whether the command can be used. It runs in every idle pass, and so evaluates nothing.
#define UPDATE_PROC(name)                                                                    \
  int32_t name([[maybe_unused]] const tagZRCMDINFOA* command, [[maybe_unused]] ZWND control, \
               [[maybe_unused]] tagCMDUI* ui)
