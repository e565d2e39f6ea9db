// The window procedure of the frame, and the last step when the reader starts.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader::shell {

intptr_t Frame_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

// Call this if no infobase is open after the reader has started. Another program may have started the reader
// and be about to send a command. So the frame ignores input for half a second. Then it notifies the
// extensions that it has loaded, and displays the Welcome dialog.
void Frame_ScheduleWelcomeDialog();
void Frame_CancelScheduledWelcomeDialog();

}  // namespace reader::shell
