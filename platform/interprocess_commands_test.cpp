/*
 * Tests the server and client over real sockets, with forked child processes as the programs that
 * crash. The children end with SIGKILL, so no destructor runs in them. This matters because a
 * child has a copy of the parent's objects, and destroying a copied server would delete the socket
 * and lock file of the real one.
 */
#include "platform/interprocess_commands.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>

#include "platform/test_folder.h"

namespace platform {
namespace {

using Event = ConversationServer::Event;
using Listening = ConversationServer::ListenResult;
using ConversationTest = TestFolder;

TEST_F(ConversationTest, DeliversLongCommandsAndReportsKilledClient) {
  ConversationServer server, second;
  ASSERT_EQ(server.Listen("Brevio", "system"), Listening::kYes);
  EXPECT_EQ(second.Listen("BREVIO", "System"), Listening::kNameTaken);
  const std::string large(3000000, 'x');
  const pid_t child = fork();
  if (child == 0) {
    ConversationClient client;
    // The empty command checks that a length of 0 without any content is still delivered and
    // confirmed.
    if (client.Connect("brevio", "SYSTEM") && client.Execute(large, 60000)) client.Execute("", 60000);
    raise(SIGKILL);
  }
  std::vector<std::pair<Event::Kind, size_t>> received;
  // Commands arrive in many pieces, so a wakeup may bring no event. The loop ends after four
  // events or a minute of silence.
  for (pollfd state{server.GetPollDescriptor(), POLLIN}; received.size() < 4 && poll(&state, 1, 60000) > 0;)
    for (const Event& event : server.TakeEvents()) received.emplace_back(event.kind, event.command.size());
  waitpid(child, nullptr, 0);
  EXPECT_EQ(
      received,
      (decltype(received){
          {Event::kBegan, 0}, {Event::kCommand, large.size()}, {Event::kCommand, 0}, {Event::kEnded, 0}}));
}

TEST_F(ConversationTest, ReleasesNameOfKilledServerAndTimesOut) {
  const pid_t child = fork();
  if (child == 0) {
    (new ConversationServer)->Listen("Help", "system");
    raise(SIGKILL);
  }
  waitpid(child, nullptr, 0);
  ConversationClient client;
  // The killed server left its socket file behind, but nobody listens on it.
  EXPECT_FALSE(client.Connect("Help", "system"));
  ConversationServer server;
  ASSERT_EQ(server.Listen("Help", "system"), Listening::kYes);
  ASSERT_TRUE(client.Connect("Help", "system"));
  // Connecting works before the server accepts the client, but only `TakeEvents` confirms
  // commands, so this times out.
  EXPECT_FALSE(client.Execute("anybody?", 1));
  EXPECT_TRUE(std::ranges::none_of(server.TakeEvents(),
                                   [](const Event& event) { return event.kind == Event::kCommand; }));
  ASSERT_TRUE(client.Connect("Help", "system"));
  EXPECT_TRUE(client.IsConnected());
  // The server has not accepted the second connection yet, and closing must end it as well.
  server.Close();
  EXPECT_FALSE(client.IsConnected());
}

TEST_F(ConversationTest, UsesSeparateServerForEachDisplay) {
  const char* before = getenv("DISPLAY");
  // Copied, because `setenv` may invalidate the pointer from `getenv`.
  const std::string display = before ? before : "";
  ConversationServer first, second, third;
  setenv("DISPLAY", ":7", 1);
  EXPECT_EQ(first.Listen("Brevio", "system"), Listening::kYes);
  setenv("DISPLAY", ":7.0", 1);
  EXPECT_EQ(second.Listen("Brevio", "system"), Listening::kNameTaken);
  setenv("DISPLAY", ":8", 1);
  EXPECT_EQ(third.Listen("Brevio", "system"), Listening::kYes);
  if (before)
    setenv("DISPLAY", display.c_str(), 1);
  else
    unsetenv("DISPLAY");
}

}  // namespace
}  // namespace platform
