// For tests: while a `ProgramRecorder` exists, this process and the programs that it starts can't leave
// programs running or open anything on the desktop. Their attempts are recorded instead.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/program_launcher.h"

namespace platform {

class ProgramRecorder {
 public:
  ProgramRecorder() { setenv(kProgramRecordVariable, file_.c_str(), 1); }
  ~ProgramRecorder() {
    unsetenv(kProgramRecordVariable);
    std::filesystem::remove(file_);
  }

  // Returns the calls that were recorded since the last time this function was called. Each string contains
  // the arguments of a call, separated by "|".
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
