/*
 * Starts real programs, many of them short shell scripts, and checks what RunProgram and
 * StartProgram report about them. Scripts and tests signal each other through files in the current
 * directory, and Eventually polls for effects that come with a delay. Results are compared by
 * kind, by a code whose meaning depends on the kind, and by text.
 */
#include "platform/program_launcher.h"

#include <gmock/gmock.h>
#include <sys/wait.h>

#include <thread>

#include "platform/file.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"
#include "platform/test_program_recorder.h"

namespace platform {
namespace {

using testing::ElementsAre;
using ProgramTest = TestFolder;

// Polls every 10 ms for about 30 s at most. The condition is called once more for the result, so
// it must give the same answer when asked again.
template <class Condition>
bool Eventually(Condition condition) {
  for (int i = 0; i < 3000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return condition();
}

TEST_F(ProgramTest, ReportsHowProgramEnded) {
  std::filesystem::create_directory("inner");
  EXPECT_TRUE(RunProgram({{"touch", "a; $b"}, "inner"}).HasSucceeded());
  EXPECT_TRUE(std::filesystem::exists("inner/a; $b"));
  EXPECT_THAT(RunProgram({{"sh", "-c", "exit 3"}}), testing::FieldsAre(ProgramResult::kExited, 3, ""));
  EXPECT_THAT(RunProgram({{"sh", "-c", "kill -9 $$"}}), testing::FieldsAre(ProgramResult::kKilled, 9, ""));
  for (const ProgramResult& result : {RunProgram({{"no such"}}), StartProgram({{"no such"}})})
    EXPECT_THAT(result,
                testing::FieldsAre(ProgramResult::kNotStarted, ENOENT, "no such: No such file or directory"));
}

// Renaming the file makes "child" appear only when the whole process number is in it.
const ProgramCall kLeavesChild{{"sh", "-c", "sleep 100 & echo $! > new; mv new child; wait"}};
bool HasChildEnded() {
  std::string child;
  std::ifstream("child") >> child;
  std::error_code ignored;
  // A process that has ended but hasn't been waited for keeps its folder in /proc, but "exe" no
  // longer leads anywhere.
  return !child.empty() && !std::filesystem::exists("/proc/" + child + "/exe", ignored);
}

TEST_F(ProgramTest, EndsWhenCallerIsKilled) {
  TestProcess process({[] { return RunProgram(kLeavesChild).code; }});
  process.StartStep(0);
  EXPECT_TRUE(Eventually([] { return std::filesystem::exists("child"); }));
  process.Kill();
  EXPECT_TRUE(Eventually([] { return HasChildEnded(); }));
}

TEST_F(ProgramTest, CancelingEndsWholeGroup) {
  EXPECT_EQ(RunProgram(kLeavesChild, [] { return !std::filesystem::exists("child"); }).kind,
            ProgramResult::kCancelled);
  EXPECT_TRUE(Eventually([] { return HasChildEnded(); }));
  EXPECT_EQ(RunProgram({{"sleep", "100"}}, {}, 1).kind, ProgramResult::kTimedOut);
}

TEST_F(ProgramTest, KeepsRunningOrIsOnlyRecorded) {
  const StartedProgram program({{"sh", "-c", "until [ -e go ]; do sleep 0.01; done"}});
  EXPECT_FALSE(program.HasEnded());
  std::ofstream("go") << "";
  EXPECT_TRUE(Eventually([&] { return program.HasEnded(); }));

  ProgramCall failing{{"sh", "-c", "exit 3"}};
  failing.watchMilliseconds = 10000;
  EXPECT_THAT(StartProgram(failing), testing::FieldsAre(ProgramResult::kExited, 3, ""));

  ProgramCall lasting{{"sleep", "1"}};
  lasting.watchMilliseconds = 1000;
  CFile file;
  // The file is open while the program starts. Opening it again must work right after Close, so
  // the program must not hold on to it.
  ASSERT_EQ(file.TryOpen(kOpenWrite | kOpenReplace, "locked"), 0);
  const StartedProgram watched(lasting);
  file.Close();
  EXPECT_EQ(file.TryOpen(kOpenWrite, "locked"), 0);

  ProgramRecorder recorder;
  // The "./" keeps xdg-open from taking a name with a leading "-" for an option.
  EXPECT_EQ(StartProgram(MakeOpenCall("-a file")).kind, ProgramResult::kRunning);
  EXPECT_THAT(recorder.TakeCalls(), ElementsAre("xdg-open|./-a file"));
}

TEST_F(ProgramTest, FailedBrowserCountsAsHandler) {
  const std::string path = getenv("PATH");
  setenv("PATH", std::filesystem::current_path().c_str(), 1);
  unsetenv("BROWSER");
  EXPECT_TRUE(HasNoHandler({ProgramResult::kExited, 3}));
  std::ofstream("chromium") << "";
  std::filesystem::permissions("chromium", std::filesystem::perms::owner_all);
  EXPECT_FALSE(HasNoHandler({ProgramResult::kExited, 3}));
  EXPECT_TRUE(HasNoHandler({ProgramResult::kExited, 4}));
  setenv("PATH", path.c_str(), 1);
}

TEST_F(ProgramTest, StopsWatchingWithoutCaller) {
  std::ofstream("wait") << "";
  ProgramCall lasting{{"sh", "-c", "while [ -e wait ]; do sleep 0.01; done"}};
  // Far longer than Eventually waits, so a watcher that merely runs out of time can't pass the
  // test.
  lasting.watchMilliseconds = 100000;
  // Collects children that ended earlier, which the check below would take for the watcher.
  while (waitpid(-1, nullptr, WNOHANG) > 0) {
  }
  { const StartedProgram program(lasting); }
  EXPECT_TRUE(Eventually([] {
    // WNOWAIT leaves the child to be found again, since Eventually asks twice. Without an ended
    // child waitid returns 0 as well, and only si_pid tells the difference.
    siginfo_t watcher{};
    return waitid(P_ALL, 0, &watcher, WEXITED | WNOHANG | WNOWAIT) == 0 && watcher.si_pid != 0;
  }));
}

TEST(CommandLine, IsSplitAtSpacesOutsideQuotes) {
  EXPECT_THAT(SplitCommandLine(R"( "my tool"  -o"a b"c "" last "open end)"),
              ElementsAre("my tool", "-oa bc", "", "last", "open end"));
}

}  // namespace
}  // namespace platform
