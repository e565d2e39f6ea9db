// What a user's process is told when it begins.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace long_run {

// In memory that all processes see.
struct Shared {
  std::atomic<int> editsLeft;      // in this round
  std::atomic<bool> isOptimizing;  // the others are asked to close the infobase
  std::atomic<int> starting;       // users who have not opened the infobase yet
  std::atomic<bool> isRenamed;     // the infobase has another name for a moment: nobody may optimize it
};

struct UserProcess {
  std::string name;  // "ann12", which begins its marks
  std::string infobase, journal;
  uint32_t seed = 0;
  int edits = 0;  // where nobody else counts them
  Shared* shared = nullptr;
};
inline UserProcess thisProcess;

}  // namespace long_run
