// Receives commands from other programs (see reader/shell/model/external_command.h). They send these commands
// to the service "Brevio" to reach the reader, or to "Brixa Help" to reach the help viewer.
#pragma once

#include "reader/shell/model/command_line.h"

namespace reader::shell {

// Passes the arguments to a reader that is already running, and returns true. If there is no such reader,
// acquires the service name and returns false. Also returns false if the other reader doesn't respond within
// ten seconds. Can be called before Qt is initialized.
bool ForwardArgumentsToRunningReader(const Arguments& arguments);

// Acquires the service name. If another reader already has this name, the current reader runs without
// receiving commands.
void AcquireServiceName();
// Starts executing the received commands. Call this as soon as the frame exists. From then on, the help
// viewer exits when the last program that uses it disconnects.
void StartServingCommands();
void ReleaseServiceName();

// Opens the infobases and runs their queries. If some infobases can't be opened, sets the current error to a
// list of all the reasons, and returns false.
bool OpenRequestedInfobases(const OpenRequests& requests);

}  // namespace reader::shell
