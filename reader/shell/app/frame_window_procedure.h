// The frame's window procedure, and the last step of the reader's startup.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader::shell {

intptr_t Frame_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

// Call this if no infobase is open after startup. Half a second later, the frame accepts input, notifies the
// extensions that it has loaded, and displays the Welcome dialog. Before that, the frame ignores input,
// because another program may have started the reader and be about to send a command.
void Frame_ScheduleWelcomeDialog();
void Frame_CancelScheduledWelcomeDialog();

}  // namespace reader::shell
