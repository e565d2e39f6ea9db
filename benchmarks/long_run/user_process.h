// Data that each user process gets when it starts
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace long_run {

// This structure is in memory that all processes share.
struct Shared {
  std::atomic<int> editsLeft;      // remaining edits in this round
  std::atomic<bool> isOptimizing;  // a user optimizes the infobase, so the others must close it
  std::atomic<int> starting;       // number of users who haven't opened the infobase yet
  std::atomic<bool> isRenamed;  // the infobase has a different name for a moment, so nobody may optimize it
};

struct UserProcess {
  std::string name;  // for example "ann12"; all marks of this process start with it
  std::string infobase, journal;
  uint32_t seed = 0;
  int edits = 0;  // number of edits in tests that run in a single process; all others use `editsLeft`
  Shared* shared = nullptr;
};
inline UserProcess thisProcess;

}  // namespace long_run
