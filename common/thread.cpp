/*
 * Runs jobs in threads of their own and lets idle threads be used again.
 * `CThreadPoolThread::Start` puts jobs into a queue that `RunJobs` empties in the thread; `mutex_`
 * guards the queue and the flags, `wake_` announces work or the end, and `idle_` announces that
 * nothing is left to do.
 */
#include "common/thread.h"

#include <system_error>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/error_text.h"

namespace common {
namespace {

std::thread StartThread(std::function<void()> run) {
  try {
    return std::thread(std::move(run));
  } catch (const std::system_error& e) {
    CException::ThrowSystem(TAV_FAILED, platform::ErrorFromErrno(e.code().value()), msg::kCannotStartThread);
  }
}

void RunIgnoringExceptions(const std::function<void()>& job) {
  try {
    job();
  } catch (...) {
    // Ignore the exception, because this thread has no caller that could handle it.
  }
}

}  // namespace

CThread::~CThread() {
  if (thread_.joinable()) thread_.join();
}

// Call this only once: assigning to a `std::thread` that is still joinable ends the program.
void CThread::Start() {
  thread_ = StartThread([this] { RunIgnoringExceptions(run_); });
}

CThreadPoolThread::~CThreadPoolThread() {
  {
    // Without the lock, the thread could miss the notification between checking `stop_` and going
    // to sleep, and `join` would never return.
    std::lock_guard lock(mutex_);
    stop_ = true;
  }
  wake_.notify_one();
  if (thread_.joinable()) thread_.join();
}

void CThreadPoolThread::Start(std::function<void()> job) {
  std::lock_guard lock(mutex_);
  // The thread is created before the job is queued, so a failure leaves no job behind.
  if (!thread_.joinable()) thread_ = StartThread([this] { RunJobs(); });
  jobs_.push_back(std::move(job));
  wake_.notify_one();
}

bool CThreadPoolThread::IsRunning() const {
  std::lock_guard lock(mutex_);
  return running_ || !jobs_.empty();
}

void CThreadPoolThread::WaitForJobs() {
  std::unique_lock lock(mutex_);
  idle_.wait(lock, [this] { return !running_ && jobs_.empty(); });
}

void CThreadPoolThread::RunJobs() {
  std::unique_lock lock(mutex_);
  for (;;) {
    wake_.wait(lock, [this] { return stop_ || !jobs_.empty(); });
    // `stop_` alone doesn't end the loop; jobs that are still queued run first.
    if (jobs_.empty()) return;
    {
      const std::function<void()> job = std::move(jobs_.front());
      jobs_.pop_front();
      running_ = true;
      lock.unlock();
      RunIgnoringExceptions(job);
    }  // destroys the job with everything that it has captured; `WaitForJobs` can only return after that
    lock.lock();
    running_ = false;
    if (jobs_.empty()) idle_.notify_all();
  }
}

std::unique_ptr<CThreadPoolThread> CThreadPool::GetThread() {
  std::lock_guard lock(mutex_);
  if (idle_.empty()) return std::make_unique<CThreadPoolThread>();
  std::unique_ptr<CThreadPoolThread> thread = std::move(idle_.front());
  idle_.pop_front();
  return thread;
}

void CThreadPool::ReleaseThread(std::unique_ptr<CThreadPoolThread> thread) {
  std::lock_guard lock(mutex_);
  idle_.push_back(std::move(thread));
}

}  // namespace common
