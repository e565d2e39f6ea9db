// Checks that programs can continue to run while the suite is updated.
#include <gmock/gmock.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <fstream>
#include <set>
#include <sstream>

#include "platform/embedded_resource.h"
#include "platform/test_folder.h"

namespace system_test {
namespace {

std::string ReadFile(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

class RunningProgram : public platform::TestFolder, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Each, RunningProgram, testing::Values("brevio", "atelier", "stencil"));

// Otherwise, the program would later load libraries of the new version and crash.
TEST_P(RunningProgram, HasLoadedAllLibrariesOfSuite) {
  // Starts with the files in bin that export kModuleVersion and shrinks as the program maps them,
  // so what is left at the end names the libraries that it did not load.
  std::set<std::string> missing;
  for (const auto& file :
       std::filesystem::directory_iterator(std::filesystem::canonical(platform::GetBuildPath("bin")))) {
    if (platform::FileExports(file.path(), platform::kModuleVersion)) missing.insert(file.path());
  }
  // With an empty set the loop below would end at once and the test would pass without having
  // checked a library.
  EXPECT_GT(missing.size(), 20u);

  std::string program = platform::GetBuildPath(std::string("bin/") + GetParam());
  char* arguments[] = {program.data(), nullptr};
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  pid_t process;
  ASSERT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
  // 600 tries with pauses of 50 ms give the program about 30 seconds.
  for (int tries = 0; tries < 600 && !missing.empty(); ++tries, usleep(50'000)) {
    const std::string loaded = ReadFile("/proc/" + std::to_string(process) + "/maps");
    // A mapped file's path ends its line in maps, so the line break keeps a path from matching a
    // longer one that starts with it.
    std::erase_if(missing, [&](const std::string& path) { return loaded.find(path + '\n') != loaded.npos; });
  }
  EXPECT_THAT(missing, testing::IsEmpty());
  // A failed expectation above doesn't end the test, so the program is stopped and reaped in
  // either case.
  kill(process, SIGKILL);
  waitpid(process, nullptr, 0);
}

}  // namespace
}  // namespace system_test
