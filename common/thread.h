// Threads that run a single job or several jobs one after another.
#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

namespace common {

// Runs a job once in its own thread. The destructor waits until the job has finished. `Start` throws
// `kCannotStartThread` if the system can't create a thread.
class CThread {
 public:
  explicit CThread(std::function<void()> run) : run_(std::move(run)) {}
  ~CThread();

  void Start();
  // Requests that the job ends early. The job must call `IsTerminateRequested` from time to time.
  void SignalTerminate() { terminate_ = true; }
  bool IsTerminateRequested() const { return terminate_; }

 private:
  std::function<void()> run_;
  std::atomic<bool> terminate_ = false;
  std::thread thread_;
};

// A thread that runs jobs one after another, and waits when there are none. Exceptions from jobs are ignored,
// so a job must store its errors itself.
class CThreadPoolThread {
 public:
  CThreadPoolThread() = default;
  ~CThreadPoolThread();  // waits until all jobs have finished

  // Runs a job as soon as all previous ones have finished. Throws `kCannotStartThread` if the system can't
  // create a thread.
  void Start(std::function<void()> job);
  bool IsRunning() const;
  void WaitForJobs();  // waits until all jobs have finished

 private:
  void RunJobs();

  mutable std::mutex mutex_;
  std::condition_variable wake_, idle_;
  std::deque<std::function<void()>> jobs_;
  bool running_ = false;
  bool stop_ = false;
  std::thread thread_;
};

// Threads that are currently idle and can be used again. All functions can be called from any thread.
class CThreadPool {
 public:
  std::unique_ptr<CThreadPoolThread> GetThread();  // creates a thread if none is idle
  void ReleaseThread(std::unique_ptr<CThreadPoolThread> thread);

 private:
  std::mutex mutex_;
  std::deque<std::unique_ptr<CThreadPoolThread>> idle_;
};

}  // namespace common
