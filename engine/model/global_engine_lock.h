// The lock that protects all infobases of the process. Only one thread at a time can use them.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <set>
#include <thread>

namespace engine {

// Threads get the lock in the order in which they have requested it. A thread that already holds the lock can
// take it again, so callbacks can call functions of the engine.
class GlobalEngineLock {
 public:
  static GlobalEngineLock& Get();

  void Seize();
  void Release();

  size_t CountWaitingThreads();

  // Must be called after an operation has failed with TAV_CHANGED because its data was outdated. The thread
  // must have released the lock, and can start the operation again afterwards.
  //
  // Queries that have temporarily released the lock (`ServerUnlock`) use outdated data, too. They get the
  // error TAV_CHANGED when they take the lock back. This function waits until this has happened to all of
  // them. It doesn't wait if the operation was started in a callback of another operation. In this case, the
  // thread still needs the lock for the outer operation, and could wait for itself.
  void StampDateThrown();

 private:
  friend class ServerUnlock;
  struct Waiter {
    std::thread::id thread;
    std::condition_variable wake;
  };

  void Seize(std::unique_lock<std::mutex>& guard);
  void Release(std::unique_lock<std::mutex>& guard);

  std::mutex mutex_;
  std::thread::id owner_;  // the thread that holds the lock, if any
  uint32_t depth_ = 0;
  std::list<Waiter*> queue_;

  uint32_t stamp_ = 0;  // number of calls to `StampDateThrown`
  // For each query that has temporarily released the lock, the value of `stamp_` at that time.
  std::multiset<uint32_t> lentStamps_;
  std::condition_variable returned_;
};

// Holds the lock until this object is destroyed.
class ServerScope {
 public:
  ServerScope() { GlobalEngineLock::Get().Seize(); }
  ~ServerScope() { GlobalEngineLock::Get().Release(); }
  ServerScope(const ServerScope&) = delete;
  ServerScope& operator=(const ServerScope&) = delete;
};

// Temporarily releases the lock in the middle of a long query, so that other threads can use the engine. The
// lock is taken back when this object is destroyed. If the query was started in a callback of another entry
// point, the lock is not released, because the outer entry point is in the middle of its work.
class ServerUnlock {
 public:
  ServerUnlock();
  ~ServerUnlock();
  // Takes the lock back early. Throws TAV_CHANGED if the query must be started again because its data is
  // outdated.
  void Seize();
  ServerUnlock(const ServerUnlock&) = delete;
  ServerUnlock& operator=(const ServerUnlock&) = delete;

 private:
  bool Reacquire();  // returns false if the data that the query has read is outdated

  bool isLent_ = false;
  uint32_t stamp_ = 0;
};

}  // namespace engine
