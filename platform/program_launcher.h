// Starts other programs. They get a list of arguments, are never started through a shell, and run in their
// own process group.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct ProgramCall {
  std::vector<std::string> arguments;  // the program first; without a slash in its name, PATH is searched
  std::string folder;                  // working folder; empty for the caller's
  std::vector<std::string> variables;  // "NAME=value"; they take precedence over the caller's variables
  bool isQuiet = false;                // discards the program's output
  int watchMilliseconds = 0;           // how long a program that is left running is watched for a failure
};

struct ProgramResult {
  enum Kind { kRunning, kExited, kKilled, kNotStarted, kCancelled, kTimedOut };
  Kind kind = kNotStarted;
  int code = 0;       // exit code, signal, or the `errno` value if the program was not started
  std::string error;  // the program's name and the reason if it was not started

  bool HasSucceeded() const { return kind == kExited && code == 0; }
};

// Runs a program and waits until it ends. Calls `shouldContinue` about 20 times per second. If it returns
// false, or after `timeoutMs` milliseconds (0: no limit), ends the program's whole process group. The group
// is also ended if the calling process exits or crashes.
ProgramResult RunProgram(const ProgramCall& call, const std::function<bool()>& shouldContinue = {},
                         uint32_t timeoutMs = 0);

// A program that is left running, even after this object or the calling process has ended.
class StartedProgram {
 public:
  explicit StartedProgram(const ProgramCall& call);
  ~StartedProgram();
  StartedProgram(const StartedProgram&) = delete;
  StartedProgram& operator=(const StartedProgram&) = delete;

  // Returns kRunning, unless the program could not be started or `WaitWhileWatched` has detected a failure.
  const ProgramResult& GetResult() const { return result_; }
  bool HasEnded() const;

  // Returns a descriptor that becomes readable when the program is no longer watched. Returns -1 after
  // `WaitWhileWatched`.
  int GetWatchDescriptor() const { return watch_; }
  // Waits until the program ends, or until the time for which it is watched is over.
  const ProgramResult& WaitWhileWatched();

 private:
  ProgramResult result_;
  int watch_ = -1, watcher_ = 0;  // the pipe from the process that watches the program, and the ID of the
                                  // watching process
  static constexpr int kRecorded = -1, kEnded = -2;
  // The program's folder in /proc. An open folder never refers to a later process with the same ID.
  int processFolder_ = kRecorded;
};

// Starts a program and leaves it running. The result is kRunning, unless the program failed immediately or
// while it was watched.
ProgramResult StartProgram(const ProgramCall& call);
// Returns a call that opens a file or address with the user's default program. The call is watched for some
// time after its start, because only then can it report that there is no such program. Code with a user
// interface should use `desk::Desk_OpenFileOrAddress` instead, which doesn't wait for the result.
ProgramCall MakeOpenCall(const std::string& fileOrAddress);
// Returns whether a call from `MakeOpenCall` failed because no program can open the file or address. Returns
// false if a browser was started but failed.
bool HasNoHandler(const ProgramResult& result);

// Returns the path of a program, or an empty string if there is no executable file with this name. Never
// searches the working folder.
std::string FindProgram(const std::string& name);

// Splits a command line at spaces and tabs that are not in double quotes. Removes the quotes.
std::vector<std::string> SplitCommandLine(std::string_view line);

// If this environment variable is set to a file name, programs that would be left running are not started,
// but only recorded in this file (see test_program_recorder.h).
constexpr char kProgramRecordVariable[] = "BRIXA_RECORD_PROGRAMS";

}  // namespace platform
