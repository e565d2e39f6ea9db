// For tests: no library of the process, and no program that it starts, leaves a program running or lets the
// desktop open anything while this lives. Their calls are noted instead.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/program.h"

namespace platform {

class ProgramRecorder {
 public:
  ProgramRecorder() { setenv(kProgramRecordVariable, file_.c_str(), 1); }
  ~ProgramRecorder() {
    unsetenv(kProgramRecordVariable);
    std::filesystem::remove(file_);
  }

  // Those since the last time, each as its arguments with "|" between them.
  std::vector<std::string> TakeCalls() {
    std::vector<std::string> calls;
    std::ifstream in(file_);
    for (std::string line; std::getline(in, line);) calls.push_back(line);
    std::filesystem::remove(file_);
    return calls;
  }

 private:
  const std::string file_ = std::filesystem::absolute("recorded programs");  // in the test's folder
};

}  // namespace platform
