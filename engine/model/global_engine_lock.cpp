#include "engine/model/global_engine_lock.h"

#include "common/exception.h"

namespace engine {

namespace {

// How often this thread has temporarily released the lock without having taken it back yet.
thread_local uint32_t releaseDepth = 0;

}  // namespace

GlobalEngineLock& GlobalEngineLock::Get() {
  static auto* lock = new GlobalEngineLock;
  return *lock;
}

void GlobalEngineLock::Seize() {
  std::unique_lock guard(mutex_);
  Seize(guard);
}

void GlobalEngineLock::Release() {
  std::unique_lock guard(mutex_);
  Release(guard);
}

size_t GlobalEngineLock::CountWaitingThreads() {
  std::unique_lock guard(mutex_);
  return queue_.size();
}

void GlobalEngineLock::Seize(std::unique_lock<std::mutex>& guard) {
  const auto self = std::this_thread::get_id();
  if (owner_ == std::thread::id()) {
    owner_ = self;
  } else if (owner_ != self) {
    Waiter waiter{self, {}};
    queue_.push_back(&waiter);
    waiter.wake.wait(guard, [this, self] { return owner_ == self; });
  }
  ++depth_;
}

// Passes the lock directly to the thread that has been waiting longest. If the current thread requests the
// lock again immediately, it has to wait for its turn.
void GlobalEngineLock::Release(std::unique_lock<std::mutex>&) {
  if (--depth_ != 0) return;
  owner_ = {};
  if (queue_.empty()) return;
  owner_ = queue_.front()->thread;
  queue_.front()->wake.notify_one();
  queue_.pop_front();
}

void GlobalEngineLock::StampDateThrown() {
  std::unique_lock guard(mutex_);
  const uint32_t stamp = ++stamp_;
  if (owner_ == std::this_thread::get_id() || releaseDepth != 0) return;
  returned_.wait(guard, [this, stamp] { return lentStamps_.empty() || *lentStamps_.begin() >= stamp; });
}

ServerUnlock::ServerUnlock() {
  GlobalEngineLock& lock = GlobalEngineLock::Get();
  std::unique_lock guard(lock.mutex_);
  if (lock.owner_ != std::this_thread::get_id() || lock.depth_ != 1 || releaseDepth != 0) return;
  stamp_ = lock.stamp_;
  lock.lentStamps_.insert(stamp_);
  lock.Release(guard);
  ++releaseDepth;
  isLent_ = true;
}

ServerUnlock::~ServerUnlock() {
  Reacquire();
}

void ServerUnlock::Seize() {
  if (!Reacquire()) throw common::CException(TAV_CHANGED, "The query has to begin again.");
}

bool ServerUnlock::Reacquire() {
  if (!isLent_) return true;
  GlobalEngineLock& lock = GlobalEngineLock::Get();
  std::unique_lock guard(lock.mutex_);
  lock.Seize(guard);
  isLent_ = false;
  --releaseDepth;
  lock.lentStamps_.erase(lock.lentStamps_.find(stamp_));
  lock.returned_.notify_all();
  return lock.stamp_ == stamp_;
}

}  // namespace engine
