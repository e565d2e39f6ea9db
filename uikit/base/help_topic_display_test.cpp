/*
 * Runs the help client against a test server in place of the real reader. The fixture registers
 * that server in the user's settings as the program that opens infobases, so the client starts it
 * by itself. The server logs its command line and the requests it receives in "heard", which the
 * tests compare with the expected lines. HELP_SERVER selects how the server misbehaves.
 */
#include "uikit/base/help_topic_display.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <fstream>

#include "platform/interprocess_commands.h"
#include "platform/test_folder.h"
#include "uikit/base/key.h"

namespace uikit {
namespace {

using testing::ElementsAre;

class HelpClientTest : public platform::TestFolder {
 protected:
  HelpClientTest() {
    Key(KeyRoot::kUser, kClassesPath)
        .GetSubkey("Infobase\\shell\\open\\command")
        .Write("", '"' + platform::GetBuildPath("tests/help_server") + '"');
    BrixaHelpInit("Software\\My Books", 1031);
  }
  ~HelpClientTest() override {
    KillServer();
    BrixaHelpExit();
    BrixaHelpSetPause(nullptr);
    unsetenv("HELP_SERVER");
  }

  static void KillServer() {
    // If the file is missing, the extraction fails and `kill` is skipped; process 0 would mean the
    // whole process group of the test.
    if (pid_t process = 0; std::ifstream("process") >> process) kill(process, SIGKILL);
    std::filesystem::remove("process");
    while (platform::ConversationClient().Connect(kHelpService, kHelpTopic)) usleep(1000);
  }

  // Waits until the test server has written `count` lines to the file "heard". The server writes a command
  // there only after receiving it.
  static std::vector<std::string> WaitForLines(size_t count) {
    std::vector<std::string> lines;
    // Gives up after 3000 waits of 10 ms, about 30 seconds, and returns the lines found so far.
    for (int tries = 0; lines.size() < count && tries < 3000; ++tries, usleep(10'000)) {
      lines.clear();
      std::ifstream file("heard");
      for (std::string line; std::getline(file, line);) lines.push_back(line);
    }
    return lines;
  }

  static constexpr char kStart[] = "-BrixaHelp -CSoftware\\My Books\\BrixaHelp -L1031";
};

TEST_F(HelpClientTest, StartsAnotherReaderIfTheFirstHasExited) {
  BrixaHelpSetPause([](int32_t milliseconds) {
    EXPECT_FALSE(HelpEx("impatient"));
    usleep(milliseconds * 1000);
  });
  EXPECT_TRUE(HelpEx("one"));
  BrixaHelp("other.tav", false, "two");
  // Both requests must be logged before the server is killed, or "two" could be missing from the
  // list below.
  WaitForLines(3);
  KillServer();
  EXPECT_TRUE(HelpEx("three"));
  EXPECT_THAT(WaitForLines(5),
              ElementsAre(kStart, "[Help(\"BrixaHlp.TAV|TRUE|one\")]", "[Help(\"other.tav|FALSE|two\")]",
                          kStart, "[Help(\"BrixaHlp.TAV|TRUE|three\")]"));
}

TEST_F(HelpClientTest, GivesUpIfTheReaderExitsOrDoesNotRespond) {
  EXPECT_FALSE(Help(kHelpForDialog, 4711));  // the resource module has no such topic, so no reader is started
  setenv("HELP_SERVER", "quits", 1);
  EXPECT_FALSE(HelpEx("one"));
  setenv("HELP_SERVER", "deaf", 1);
  EXPECT_TRUE(HelpEx("two"));
  // "three" fails and isn't logged, so the list has one start for each HELP_SERVER mode and only
  // "two" as a request.
  EXPECT_FALSE(HelpEx("three"));
  EXPECT_THAT(WaitForLines(3), ElementsAre(kStart, kStart, "[Help(\"BrixaHlp.TAV|TRUE|two\")]"));
}

}  // namespace
}  // namespace uikit
