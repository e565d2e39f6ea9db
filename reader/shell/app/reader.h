// The reader's start and end.
#pragma once

#include "reader/shell/model/command_line.h"

namespace reader::shell {

// The whole program; answers its exit status.
int WinMain(const Arguments& arguments);

// Its steps, for tests that drive the windows themselves. What fails has set the current error and has left
// nothing behind.
bool Brevio_LoadResources(const Arguments& arguments);
bool Brevio_InitializeApplication();
// Up to the frame, with the infobases that the arguments name.
bool Brevio_InitializeInstance(const Arguments& arguments);
// Saves the settings, all or none, and takes everything down. A second call does nothing.
void Brevio_CleanupInstance();

}  // namespace reader::shell
