// For tests: each test runs in its own empty folder. It also has its own settings, which initially contain
// the modules of this build.
#pragma once

#include <gtest/gtest.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/dynamic_library_loading.h"

namespace platform {

// Returns the full path of a file in the build folder, such as "bin/wordbook" or "tests/torture".
inline std::string GetBuildPath(const std::string& name) {
  return std::filesystem::path(GetProgramPath()).parent_path().parent_path() / name;
}

class TestFolder : public testing::Test {
 protected:
  TestFolder() {
    // The tests flush files thousands of times, so a folder in memory is preferred. It is only suitable if
    // programs in it can be started, which most containers prevent, and if files can have extended
    // attributes.
    for (const std::string& parent : {std::string("/dev/shm/"), testing::TempDir()}) {
      std::string pattern = parent + "infobase_XXXXXX";
      if (!mkdtemp(pattern.data())) continue;
      folder_ = std::filesystem::canonical(pattern);
      struct statvfs system {};
      const bool canRun = statvfs(folder_.c_str(), &system) == 0 && !(system.f_flag & ST_NOEXEC);
      if (canRun && setxattr(folder_.c_str(), "user.test", "", 0, 0) == 0) break;
      if (parent.starts_with("/dev")) std::filesystem::remove(folder_);
    }
    if (folder_.empty()) abort();
    previousFolder_ = std::filesystem::current_path();
    std::filesystem::current_path(folder_);
    settings_ = folder_ + ".settings";
    std::filesystem::create_directory(settings_);
    const std::string built = GetBuildPath("bin/settings/machine.txt");
    if (std::filesystem::exists(built)) std::filesystem::copy_file(built, settings_ + "/machine.txt");
    setenv("BRIXA_SETTINGS", settings_.c_str(), 1);
  }
  ~TestFolder() override {
    unsetenv("BRIXA_SETTINGS");
    std::filesystem::current_path(previousFolder_);
    std::filesystem::remove_all(folder_);
    std::filesystem::remove_all(settings_);
  }

  std::string folder_;

 private:
  std::string settings_;
  std::filesystem::path previousFolder_;
};

}  // namespace platform
