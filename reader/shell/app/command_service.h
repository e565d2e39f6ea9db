// Other programs' commands (reader/shell/model/external_command.h), under the service "Brevio" or "Brixa
// Help".
#pragma once

#include "reader/shell/model/command_line.h"

namespace reader::shell {

// False when no reader runs, and then this one has the name, or when the other does not answer for ten
// seconds. It needs no toolkit.
bool ForwardToRunningReader(const Arguments& arguments);

// A reader that finds the name taken runs without it.
void AcquireServiceName();
// From when the frame exists. A help reader ends with its last client.
void StartServingCommands();
void ReleaseServiceName();

// Up to the first that fails, which sets the current error.
bool OpenInfobases(const OpenRequests& requests);

}  // namespace reader::shell
