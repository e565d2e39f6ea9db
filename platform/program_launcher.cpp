#include "platform/program_launcher.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <utility>

#include "platform/clock.h"

namespace platform {
namespace {

constexpr int kPollMilliseconds = 50;

bool CanRun(const std::string& path) {
  struct stat file;
  return stat(path.c_str(), &file) == 0 && S_ISREG(file.st_mode) && access(path.c_str(), X_OK) == 0;
}

ProgramResult MakeStartError(const ProgramCall& call, int error) {
  const std::string name = call.arguments.empty() ? "" : call.arguments[0];
  return {ProgramResult::kNotStarted, error, name + ": " + strerrordesc_np(error)};
}

// Prepares everything that is needed to start a program, because no memory may be allocated between fork and
// exec.
class Launch {
 public:
  // `input` is the descriptor that becomes the program's standard input; -1 for none. `group` is the process
  // group that the program joins; 0 for a new one.
  explicit Launch(const ProgramCall& call, int input = -1, pid_t group = 0) : folder_(call.folder) {
    if (call.arguments.empty()) return;
    const std::string& name = call.arguments[0];
    std::error_code ignored;
    path_ = name.find('/') == std::string::npos ? FindProgram(name)
                                                : std::filesystem::absolute(name, ignored).string();
    for (const std::string& argument : call.arguments)
      arguments_.push_back(const_cast<char*>(argument.c_str()));
    arguments_.push_back(nullptr);
    SetVariables(call.variables);

    posix_spawn_file_actions_init(&actions_);
    if (input >= 0) {
      posix_spawn_file_actions_adddup2(&actions_, input, STDIN_FILENO);
    } else {
      posix_spawn_file_actions_addopen(&actions_, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    }
    if (call.isQuiet) {
      for (const int output : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&actions_, output, "/dev/null", O_WRONLY, 0);
    }
    posix_spawn_file_actions_addclosefrom_np(&actions_, STDERR_FILENO + 1);
    if (!folder_.empty()) posix_spawn_file_actions_addchdir_np(&actions_, folder_.c_str());
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_init(&attributes_);
    posix_spawnattr_setpgroup(&attributes_, group);
    posix_spawnattr_setsigmask(&attributes_, &none);
    posix_spawnattr_setsigdefault(&attributes_, &all);
    posix_spawnattr_setflags(&attributes_,
                             POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
  }
  ~Launch() {
    if (arguments_.empty()) return;
    posix_spawn_file_actions_destroy(&actions_);
    posix_spawnattr_destroy(&attributes_);
  }

  int Spawn(pid_t* process) {
    if (path_.empty()) return ENOENT;
    return posix_spawn(process, path_.c_str(), &actions_, &attributes_, arguments_.data(), variables_.data());
  }

 private:
  void SetVariables(const std::vector<std::string>& variables) {
    for (const std::string& variable : variables) variables_.push_back(const_cast<char*>(variable.c_str()));
    for (char** inherited = environ; inherited && *inherited; ++inherited) {
      const std::string_view variable = *inherited, name = variable.substr(0, variable.find('=') + 1);
      if (std::ranges::none_of(variables, [&](const std::string& other) { return other.starts_with(name); }))
        variables_.push_back(*inherited);
    }
    variables_.push_back(nullptr);
  }

  std::string path_, folder_;
  std::vector<char*> arguments_, variables_;
  posix_spawn_file_actions_t actions_;
  posix_spawnattr_t attributes_;
};

// Returns whether the process ends within this time. Its exit status can still be read afterward.
bool WaitForEnd(pid_t process, int milliseconds) {
  for (int pause = 1;; pause = std::min(2 * pause, 10)) {
    siginfo_t info{};
    if (waitid(P_PID, process, &info, WEXITED | WNOHANG | WNOWAIT) != 0 ? errno != EINTR : info.si_pid != 0)
      return true;
    if (milliseconds <= 0) return false;
    poll(nullptr, 0, pause);
    milliseconds -= pause;
  }
}

ProgramResult MakeResult(int status) {
  if (WIFEXITED(status)) return {ProgramResult::kExited, WEXITSTATUS(status)};
  return {ProgramResult::kKilled, WTERMSIG(status)};
}

ProgramResult ReadExitStatus(pid_t process) {
  int status = 0;
  while (waitpid(process, &status, 0) < 0)
    if (errno != EINTR) return {ProgramResult::kKilled};
  return MakeResult(status);
}

// A process that leads the process group of a program, and ends the whole group if the calling process exits
// or crashes. It runs longer than the program, so that the system can't reuse the group's number for other
// processes.
class Guard {
 public:
  Guard() {
    int channel[2];
    if (pipe2(channel, O_CLOEXEC) != 0) {
      error_ = errno;
      return;
    }
    const ProgramCall call{
        .arguments = {"/bin/sh", "-c", kScript}, .variables = {"PATH=/usr/bin:/bin"}, .isQuiet = true};
    error_ = Launch(call, channel[0]).Spawn(&process_);
    close(channel[0]);
    pipe_ = channel[1];
  }
  ~Guard() {
    if (error_ == 0) {
      kill(process_, SIGKILL);
      ReadExitStatus(process_);
    }
    if (pipe_ >= 0) close(pipe_);
  }
  Guard(const Guard&) = delete;
  Guard& operator=(const Guard&) = delete;

  int GetError() const { return error_; }
  pid_t GetGroup() const { return process_; }
  void End(pid_t program) const {
    kill(-process_, SIGTERM);
    WaitForEnd(program, 500);
    kill(-process_, SIGKILL);
    ReadExitStatus(program);
  }

 private:
  // The script waits for input, but nothing is ever written. When the calling process ends, the pipe is
  // closed, and the script ends the whole group.
  static constexpr char kScript[] =
      "trap '' HUP INT TERM; read end || { kill -TERM 0; sleep 1; kill -KILL 0; }";

  int error_ = 0, pipe_ = -1;
  pid_t process_ = 0;
};

bool ReadAll(int channel, void* bytes, ssize_t size) {
  ssize_t count;
  while ((count = read(channel, bytes, size)) < 0 && errno == EINTR) {
  }
  return count == size;
}

bool RecordCall(const ProgramCall& call) {
  const char* file = getenv(kProgramRecordVariable);
  if (!file || !*file) return false;
  std::ofstream record(file, std::ios::app);
  for (size_t i = 0; i < call.arguments.size(); ++i) record << (i ? "|" : "") << call.arguments[i];
  record << '\n';
  return true;
}

// Returns the browsers to try, in this order and separated by colons. Without this list, the desktop might
// start a text browser without a terminal, which would be invisible.
std::string GetWebBrowsers() {
  const char* browsers = getenv("BROWSER");
  return browsers ? browsers : "x-www-browser:firefox:firefox-esr:chromium:google-chrome:konqueror:epiphany";
}

}  // namespace

ProgramResult RunProgram(const ProgramCall& call, const std::function<bool()>& shouldContinue,
                         uint32_t timeoutMs) {
  const Guard guard;
  pid_t process;
  if (const int error =
          guard.GetError() ? guard.GetError() : Launch(call, -1, guard.GetGroup()).Spawn(&process))
    return MakeStartError(call, error);
  const uint64_t start = GetMonotonicMilliseconds();
  try {
    while (!WaitForEnd(process, kPollMilliseconds)) {
      const bool isLate = timeoutMs && GetMonotonicMilliseconds() - start >= timeoutMs;
      if (!isLate && (!shouldContinue || shouldContinue())) continue;
      guard.End(process);
      return {isLate ? ProgramResult::kTimedOut : ProgramResult::kCancelled};
    }
  } catch (...) {
    guard.End(process);
    throw;
  }
  return ReadExitStatus(process);
}

// An intermediate process starts the program, watches it for `watchMilliseconds`, and then exits. From then
// on, the system is responsible for the program, so the caller's process doesn't have to wait for its exit
// status.
StartedProgram::StartedProgram(const ProgramCall& call) : result_{ProgramResult::kRunning} {
  if (RecordCall(call)) return;
  Launch launch(call);
  int channel[2];
  if (pipe2(channel, O_CLOEXEC) != 0) {
    result_ = MakeStartError(call, errno);
    return;
  }
  struct {
    int error;
    pid_t process;
  } startReport{EAGAIN, 0};
  const pid_t intermediateProcess = fork();
  if (intermediateProcess == 0) {
    // Closes all inherited files. Otherwise, this process would keep the caller's file locks after the caller
    // has closed the files.
    const auto reportDescriptor = static_cast<unsigned>(channel[1]);
    close_range(STDERR_FILENO + 1, reportDescriptor - 1, 0);
    close_range(reportDescriptor + 1, ~0U, 0);
    startReport.error = launch.Spawn(&startReport.process);
    int status = 0;
    bool isReported = write(channel[1], &startReport, sizeof startReport) == sizeof startReport;
    pollfd callerPipe{channel[1], 0, 0};  // reports when the caller has closed its end of the pipe
    for (int waited = 0; !startReport.error && waited < call.watchMilliseconds; waited += kPollMilliseconds)
      if (waitpid(startReport.process, &status, WNOHANG) != 0 || poll(&callerPipe, 1, kPollMilliseconds) > 0)
        break;
    if (call.watchMilliseconds) isReported &= write(channel[1], &status, sizeof status) == sizeof status;
    _exit(!isReported);
  }
  close(channel[1]);
  watch_ = channel[0];
  if (intermediateProcess > 0) {
    watcher_ = intermediateProcess;
    ReadAll(watch_, &startReport, sizeof startReport);
  }
  if (startReport.error) {
    result_ = MakeStartError(call, startReport.error);
  } else {
    processFolder_ =
        open(("/proc/" + std::to_string(startReport.process)).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (processFolder_ < 0) processFolder_ = kEnded;
  }
  if (startReport.error || !call.watchMilliseconds) WaitWhileWatched();
}

const ProgramResult& StartedProgram::WaitWhileWatched() {
  if (watch_ < 0) return result_;
  int status = 0;
  if (ReadAll(watch_, &status, sizeof status) && status != 0) result_ = MakeResult(status);
  close(std::exchange(watch_, -1));
  if (watcher_ > 0) ReadExitStatus(watcher_);
  return result_;
}

StartedProgram::~StartedProgram() {
  if (watch_ >= 0) close(watch_);
  if (processFolder_ >= 0) close(processFolder_);
}

bool StartedProgram::HasEnded() const {
  if (processFolder_ < 0) return processFolder_ == kEnded || result_.kind != ProgramResult::kRunning;
  char target;
  return readlinkat(processFolder_, "exe", &target, 1) < 0 && errno != EACCES;
}

ProgramResult StartProgram(const ProgramCall& call) {
  return StartedProgram(call).WaitWhileWatched();
}

ProgramCall MakeOpenCall(const std::string& fileOrAddress) {
  constexpr int kMaxWaitMilliseconds = 30000;
  ProgramCall call{{"xdg-open", fileOrAddress.starts_with('-') ? "./" + fileOrAddress : fileOrAddress}};
  call.watchMilliseconds = kMaxWaitMilliseconds;
  call.variables = {"BROWSER=" + GetWebBrowsers()};
  return call;
}

bool HasNoHandler(const ProgramResult& result) {
  constexpr int kAllProgramsFailed = 3;
  if (result.kind == ProgramResult::kRunning) return false;
  if (result.kind != ProgramResult::kExited || result.code != kAllProgramsFailed) return true;
  std::istringstream browsers(GetWebBrowsers());
  for (std::string browser; std::getline(browsers, browser, ':');) {
    const std::vector<std::string> words = SplitCommandLine(browser);
    if (!words.empty() && !FindProgram(words[0]).empty()) return false;
  }
  return true;
}

std::string FindProgram(const std::string& name) {
  if (name.find('/') != std::string::npos) return CanRun(name) ? name : "";
  const char* variable = getenv("PATH");
  for (std::string_view folders = variable ? variable : "/usr/local/bin:/usr/bin:/bin"; !folders.empty();) {
    const std::string_view folder = folders.substr(0, folders.find(':'));
    folders.remove_prefix(std::min(folder.size() + 1, folders.size()));
    if (std::string path = std::string(folder) + '/' + name; folder.starts_with('/') && CanRun(path))
      return path;
  }
  return "";
}

std::vector<std::string> SplitCommandLine(std::string_view line) {
  std::vector<std::string> arguments;
  bool isQuoted = false, isOpen = false;
  for (const char c : line) {
    if (!isQuoted && (c == ' ' || c == '\t')) {
      isOpen = false;
      continue;
    }
    if (!std::exchange(isOpen, true)) arguments.emplace_back();
    if (c == '"') {
      isQuoted = !isQuoted;
    } else {
      arguments.back() += c;
    }
  }
  return arguments;
}

}  // namespace platform
