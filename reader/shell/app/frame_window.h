// The frame's window procedure, and the end of the start.
#pragma once

#include <cstdint>

#include "platform/desk/types.h"

namespace reader::shell {

intptr_t Frame_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

// With nothing open the frame stays deaf for a moment, in case another program has started it and is about to
// say what for. Then it tells the extensions, and offers the Welcome dialog.
void Frame_BeginWaitForWelcome();
void Frame_CancelWaitForWelcome();

}  // namespace reader::shell
