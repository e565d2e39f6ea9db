// Shows a topic of a help infobase in the reader that serves help, and starts that reader when none answers.
// A topic is a query. For one thread; every library has a client of its own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace uikit {

constexpr char kHelpService[] = "Brixa HELP";
constexpr char kHelpTopic[] = "System";

// Counted. The first start names the key below which a reader that is started keeps its settings, and its
// locale; an empty key and 0 leave them to the reader, as does a client that was never started. The last end
// hangs up.
void BrixaHelpInit(std::string_view key, uint32_t locale);
void BrixaHelpExit();

// How the client lets time pass while a reader starts. A program with windows shows the wait cursor and lets
// them paint; null only sleeps.
using HelpPause = void (*)(int32_t milliseconds);
void BrixaHelpSetPause(HelpPause pause);

// Whether there is a reader to talk to. It waits at most 30 seconds for one that it has started, and no
// longer than that runs. A call from within the pause answers false.
bool BrixaHelpConnect();
// Whether the reader took the request. With `hitsOnly` it shows nothing but the records found.
bool BrixaHelp(std::string_view infobase, bool hitsOnly, std::string_view query);

// What a number stands for: its topic's query is the text of the resource module with that number, plus 25000
// for a dialog and 15000 for a command.
enum HelpKind : int32_t { kHelpForDialog = 0, kHelpForText = 1, kHelpForCommand = 2 };
// False too when the module has no such text.
bool Help(int32_t kind, uint32_t id);
bool HelpEx(std::string_view query, std::string_view infobase = {});

// Text 15001 of the resource module, else "Help.TVL" when that lies beside the program, else "BrixaHlp.TAV".
std::string BrixaHelpFindInfobase();
// The program that is registered for opening infobases, else the reader beside this library.
std::string BrixaHelpFindExecutable();

}  // namespace uikit
