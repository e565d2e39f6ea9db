// Threads that run a job, once or again and again.
#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

namespace common {

// Runs its job once on a thread of its own and waits for it when destroyed. Throws `kCannotStartThread` when
// no thread can be had.
class CThread {
 public:
  explicit CThread(std::function<void()> run) : run_(std::move(run)) {}
  ~CThread();

  void Start();
  // The job asks for this now and then and ends early when it is set.
  void SignalTerminate() { terminate_ = true; }
  bool IsTerminateRequested() const { return terminate_; }

 private:
  std::function<void()> run_;
  std::atomic<bool> terminate_ = false;
  std::thread thread_;
};

// Keeps its thread between jobs. A job that throws ends like any other: what it has to say it must keep
// itself.
class CThreadPoolThread {
 public:
  CThreadPoolThread() = default;
  ~CThreadPoolThread();  // waits until the current job has ended

  // Runs a job; one that was given before and still runs is finished first. Throws `kCannotStartThread` when
  // no thread can be had.
  void Start(std::function<void()> job);
  bool IsRunning() const;
  void Wait();  // until no job is left

 private:
  void RunJobs();

  mutable std::mutex mutex_;
  std::condition_variable wake_, idle_;
  std::deque<std::function<void()>> jobs_;
  bool running_ = false;
  bool stop_ = false;
  std::thread thread_;
};

// The idle threads. Any thread may take and release.
class CThreadPool {
 public:
  std::unique_ptr<CThreadPoolThread> GetThread();  // a new one when none is idle
  void ReleaseThread(std::unique_ptr<CThreadPoolThread> thread);

 private:
  std::mutex mutex_;
  std::deque<std::unique_ptr<CThreadPoolThread>> idle_;
};

}  // namespace common
