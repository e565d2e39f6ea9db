// Receives commands from other programs (see reader/shell/model/external_command.h). They reach the reader
// under the service name "Brevio", and the help viewer under "Brixa Help".
#pragma once

#include "reader/shell/model/command_line.h"

namespace reader::shell {

// Passes the arguments to a reader that is already running. Returns false if there is none, and acquires the
// service name in this case. Also returns false if the other reader doesn't respond within ten seconds. Can
// be called before Qt is initialized.
bool ForwardArgumentsToRunningReader(const Arguments& arguments);

// Acquires the service name. If another reader already has it, this one runs without receiving commands.
void AcquireServiceName();
// Starts to carry out commands. Call this once the frame exists. From then on, the help viewer ends when the
// last program that uses it disconnects.
void StartServingCommands();
void ReleaseServiceName();

// Opens the infobases and runs their queries. If some of them can't be opened, sets the current error to all
// reasons and returns false.
bool OpenRequestedInfobases(const OpenRequests& requests);

}  // namespace reader::shell
