// Starts and shuts down the reader.
#pragma once

#include "reader/shell/model/command_line.h"

namespace reader::shell {

// Runs the whole program, and returns its exit status.
int WinMain(const Arguments& arguments);

// The steps of `WinMain`, for tests that handle events themselves. If a step fails, it sets the current error
// and undoes everything that it has done.
bool Brevio_LoadResources(const Arguments& arguments);
bool Brevio_InitializeApplication();
// Creates the frame and everything that it needs, and opens the infobases from the command line.
bool Brevio_InitializeInstance(const Arguments& arguments);
// Saves the settings and shuts down the reader. If any of the settings can't be saved, none are. Calling this
// function again has no effect.
void Brevio_CleanupInstance();

}  // namespace reader::shell
