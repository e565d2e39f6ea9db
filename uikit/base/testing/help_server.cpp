// For tests: replaces the reader process that shows the help. Writes its command line and each command that
// it receives to the file "heard". If the environment variable HELP_SERVER is "quits", the process exits
// immediately; if it is "deaf", the process stops responding after its first command. It exits after a minute
// in any case.
#include <poll.h>
#include <unistd.h>

#include <fstream>

#include "platform/interprocess_commands.h"
#include "uikit/base/help_topic_display.h"

int main(int argc, char** argv) {
  alarm(60);
  const std::string manner = getenv("HELP_SERVER") ? getenv("HELP_SERVER") : "";
  std::ofstream heard("heard", std::ios::app);
  std::ofstream("process") << getpid();
  for (int i = 1; i < argc; ++i) heard << argv[i] << (i + 1 < argc ? ' ' : '\n') << std::flush;
  if (manner == "quits") return 1;
  usleep(250'000);

  platform::ConversationServer server;
  if (server.Listen(uikit::kHelpService, uikit::kHelpTopic) !=
      platform::ConversationServer::ListenResult::kYes)
    return 1;
  for (pollfd ready = {server.GetPollDescriptor(), POLLIN, 0}; poll(&ready, 1, -1) > 0;) {
    for (const auto& event : server.TakeEvents()) {
      if (event.kind != event.kCommand) continue;
      heard << event.command << std::endl;
      if (manner == "deaf") pause();
    }
  }
}
