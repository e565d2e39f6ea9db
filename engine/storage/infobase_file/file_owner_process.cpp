#include "engine/storage/infobase_file/file_owner_process.h"

#include <poll.h>
#include <sys/syscall.h>

#include <cerrno>
#include <csignal>
#include <utility>

namespace storage {
namespace {

// Waits up to the given time for a process to exit. Returns true if it has exited, even if its parent hasn't
// been notified yet.
bool HasExited(int process, int milliseconds) {
  const auto descriptor = static_cast<int>(syscall(SYS_pidfd_open, process, 0));
  if (descriptor < 0) return kill(process, 0) != 0 && errno == ESRCH;
  pollfd exit{.fd = descriptor, .events = POLLIN, .revents = 0};
  const bool hasExited = poll(&exit, 1, milliseconds) == 1;
  close(descriptor);
  return hasExited;
}

}  // namespace

bool FileOwnerProcess::TakeOver() const {
  // The function `daemon` can return before the process that called it has exited, so wait for a moment, but
  // only once.
  constexpr int kMaxWait = 100;
  static int waitingProcess = 0;  // the last process that has waited
  if (!HasExited(id_, std::exchange(waitingProcess, getpid()) == getpid() ? 0 : kMaxWait)) return false;
  id_ = getpid();
  return true;
}

}  // namespace storage
