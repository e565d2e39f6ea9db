// For tests: a second process that runs steps when the test requests them, and that can be killed.
#pragma once

#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <stdexcept>
#include <vector>

namespace platform {

// The steps run in a copy of this process, which the constructor creates. They must not use files that are
// already open, because the copy would share the locks on these files. Variables that the steps change are
// only changed in the copy.
class TestProcess {
 public:
  using Steps = std::vector<std::function<int()>>;

  explicit TestProcess(const Steps& steps) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
      throw std::runtime_error("socketpair");
    process_ = fork();
    if (process_ < 0) throw std::runtime_error("fork");
    if (process_ == 0) {
      close(ends[0]);
      for (int step; read(ends[1], &step, sizeof step) == sizeof step;) {
        const int result = steps.at(static_cast<size_t>(step))();
        if (write(ends[1], &result, sizeof result) != sizeof result) break;
      }
      _exit(0);
    }
    close(ends[1]);
    channel_ = ends[0];
  }
  ~TestProcess() { Kill(); }
  TestProcess(const TestProcess&) = delete;
  TestProcess& operator=(const TestProcess&) = delete;

  void StartStep(int step) {
    if (write(channel_, &step, sizeof step) != sizeof step) throw std::runtime_error("the process is gone");
  }
  int WaitForResult() {
    int result = 0;
    if (read(channel_, &result, sizeof result) != sizeof result) throw std::runtime_error("the process died");
    return result;
  }
  int RunStep(int step) {
    StartStep(step);
    return WaitForResult();
  }

  // Suspends the process, as if its computer had gone to sleep. Returns when the process has stopped.
  void Stop() const {
    kill(process_, SIGSTOP);
    waitpid(process_, nullptr, WUNTRACED);
  }
  void Resume() const { kill(process_, SIGCONT); }

  // Kills the process without any cleanup, as in a power failure. Returns when the process has ended.
  void Kill() {
    if (process_ <= 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    close(channel_);
    process_ = 0;
  }

 private:
  pid_t process_ = 0;
  int channel_ = -1;
};

}  // namespace platform
