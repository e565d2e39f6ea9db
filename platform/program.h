// Other programs. They are started from a list of arguments, never through a shell, in a process group of
// their own.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct ProgramCall {
  std::vector<std::string> arguments;  // the program first; a name without a slash is sought on PATH
  std::string folder;                  // to work in; empty: the caller's
  std::vector<std::string> variables;  // "NAME=value", over those of the caller
  bool isQuiet = false;                // what it prints is dropped
  int watchMilliseconds = 0;           // for so many milliseconds a program that is left running may yet fail
};

struct ProgramResult {
  enum Kind { kRunning, kExited, kKilled, kNotStarted, kCancelled, kTimedOut };
  Kind kind = kNotStarted;
  int code = 0;       // the exit code, the signal, or the errno with which it was not started
  std::string error;  // when not started: the program's name and the reason

  bool HasSucceeded() const { return kind == kExited && code == 0; }
};

// Waits for the end. `goOn` is asked some twenty times a second; when it says no, or after the time-out in
// milliseconds (0: none), the program's whole group is ended, as it is when this process dies.
ProgramResult RunProgram(const ProgramCall& call, const std::function<bool()>& shouldContinue = {},
                         uint32_t timeoutMs = 0);

// A program that is left running, also when this object or the caller has gone.
class StartedProgram {
 public:
  explicit StartedProgram(const ProgramCall& call);
  ~StartedProgram();
  StartedProgram(const StartedProgram&) = delete;
  StartedProgram& operator=(const StartedProgram&) = delete;

  // kRunning unless it could not be started, or `WaitWhileWatched` has seen it fail.
  const ProgramResult& GetResult() const { return result_; }
  bool HasEnded() const;

  // For as long as it is watched; then -1. There is something to read when that is over.
  int GetWatchDescriptor() const { return watch_; }
  const ProgramResult& WaitWhileWatched();

 private:
  ProgramResult result_;
  int watch_ = -1, watcher_ = 0;  // the other end and its process
  static constexpr int kRecorded = -1, kEnded = -2;
  int processFolder_ = kRecorded;  // its folder in /proc, which never becomes that of a later process
};

// Starts a program and leaves it running. kRunning unless it failed, at once or while watched.
ProgramResult StartProgram(const ProgramCall& call);
// Lets the desktop open a file or an address. It is watched, and exits when no program takes that. A window
// does not wait for it: `desk::Desk_Open`.
ProgramCall MakeOpenCall(const std::string& fileOrAddress);
// Whether the call has failed because no program takes the file or address. A browser that was started and
// failed took it.
bool HasNoHandler(const ProgramResult& result);

// The file that a program's name stands for; empty when there is none that can be run. The working folder is
// never searched.
std::string FindProgram(const std::string& name);

// Cuts at blanks outside double quotes; the quotes go.
std::vector<std::string> SplitCommandLine(std::string_view line);

// While this variable names a file, programs that would be left running are only noted there
// (test_programs.h).
constexpr char kProgramRecordVariable[] = "BRIXA_RECORD_PROGRAMS";

}  // namespace platform
