// Shows topics from a help infobase. The topics appear in a separate reader process, which is started with
// "-BrixaHelp" if none is running. A topic is selected by a query. All functions must be called from the same
// thread. Each library has its own help client.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace uikit {

constexpr char kHelpService[] = "Brixa HELP";
constexpr char kHelpTopic[] = "System";

// Calls are counted: each BrixaHelpInit needs a BrixaHelpExit, and the last BrixaHelpExit closes the
// connection to the reader. Only the first BrixaHelpInit sets `key` and `locale`, which are passed to the
// reader if it has to be started. The reader keeps its settings under `key`, or under "Software\Brixa\4" if
// `key` is empty. If `locale` is 0, the reader chooses its language itself.
void BrixaHelpInit(std::string_view key, uint32_t locale);
void BrixaHelpExit();

// Called repeatedly while the client waits for a reader to start. Programs with windows set a function that
// shows the wait cursor and lets their windows repaint. If the function is null, the client only sleeps.
using HelpPause = void (*)(int32_t milliseconds);
void BrixaHelpSetPause(HelpPause pause);

// Connects to a running reader, or starts one and waits up to 30 seconds until it accepts the connection.
// Returns false if that fails or if the reader exits. Also returns false if it is called from the pause
// function.
bool BrixaHelpConnect();
// Asks the reader to run a query in a help infobase, and starts the reader if necessary. Returns whether the
// reader accepted the request. If `hitsOnly` is true, the reader shows only the records that match the query.
bool BrixaHelp(std::string_view infobase, bool hitsOnly, std::string_view query);

// Specifies whether the ID that is passed to `Help` belongs to a dialog, a text or a command. The resource
// module contains a query for each help topic. The query is the text with the number ID + 25000 for a dialog,
// ID + 15000 for a command, and the ID itself for a text.
enum HelpKind : int32_t { kHelpForDialog = 0, kHelpForText = 1, kHelpForCommand = 2 };
// Shows the help topic for a dialog, text or command. Returns false if that fails, or if the resource module
// contains no query for this topic.
bool Help(int32_t kind, uint32_t id);
bool HelpEx(std::string_view query, std::string_view infobase = {});

// Returns the file name or path of the help infobase: text 15001 in the resource module if it exists,
// otherwise "Help.TVL" if that file is in the program's folder, otherwise "BrixaHlp.TAV".
std::string BrixaHelpFindInfobase();
// Returns the program that is registered for opening infobases. If there is none, returns the reader in the
// folder of this library.
std::string BrixaHelpFindExecutable();

}  // namespace uikit
