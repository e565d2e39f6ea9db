// The one lock under which a process works in its infobases.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <set>
#include <thread>

namespace engine {

// Whoever waits gets the lock in the order of asking. A thread may enter again, so that a callback can call
// back into the engine.
class ServerLock {
 public:
  static ServerLock& Get();

  void Seize();
  void Release();

  size_t CountWaitingThreads();

  // What a thread relied on is out of date (TAV_CHANGED), and it has left the lock to begin again: everyone
  // who has lent the lock gets TAV_CHANGED when he takes it back. Waits until they have. A thread that is
  // itself further out in an entry point, or lends the lock there, would wait for itself and returns at once.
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
  std::thread::id owner_;  // none: free
  uint32_t depth_ = 0;
  std::list<Waiter*> queue_;

  uint32_t stamp_ = 0;                  // counts calls of StampDateThrown
  std::multiset<uint32_t> lentStamps_;  // the stamps at which the lock was lent
  std::condition_variable returned_;
};

// Holds the lock for its lifetime.
class ServerScope {
 public:
  ServerScope() { ServerLock::Get().Seize(); }
  ~ServerScope() { ServerLock::Get().Release(); }
  ServerScope(const ServerScope&) = delete;
  ServerScope& operator=(const ServerScope&) = delete;
};

// Lends the lock to others for its lifetime, in the middle of a long query. Does nothing in an entry point
// that was called from another's callback, since the outer one is in the middle of its work.
class ServerUnlock {
 public:
  ServerUnlock();
  ~ServerUnlock();
  // Takes the lock back before the end. Throws TAV_CHANGED when the query has to begin again.
  void Seize();
  ServerUnlock(const ServerUnlock&) = delete;
  ServerUnlock& operator=(const ServerUnlock&) = delete;

 private:
  bool Reacquire();  // false: what the query has read is out of date

  bool isLent_ = false;
  uint32_t stamp_ = 0;
};

}  // namespace engine
