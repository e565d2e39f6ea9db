#include "engine/model/global_engine_lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <vector>

#include "common/exception.h"

namespace engine {
namespace {

void Pause() {
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

TEST(ServerLockTest, GoesToThreadThatWaitedLongest) {
  std::vector<int> order;
  std::vector<std::thread> threads;
  {
    const ServerScope outer;
    const ServerScope again;  // a thread can take the lock more than once
    for (int i = 0; i < 4; ++i) {
      threads.emplace_back([i, &order] {
        const ServerScope lock;
        order.push_back(i);
      });
      while (GlobalEngineLock::Get().CountWaitingThreads() < threads.size()) std::this_thread::yield();
    }
    EXPECT_TRUE(order.empty());
  }
  {
    const ServerScope late;  // gets the lock after the four threads
    EXPECT_EQ(order, (std::vector{0, 1, 2, 3}));
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(ServerLockTest, OnlyOutermostEntryPointCanReleaseIt) {
  const ServerScope query;
  bool entered = false;
  const auto enter = [&entered] {
    std::thread([&entered] {
      const ServerScope lock;
      entered = true;
    }).join();
  };
  {
    const ServerUnlock lent;
    enter();
  }
  EXPECT_TRUE(entered);

  entered = false;
  std::thread other;
  {
    const ServerScope callback;
    const ServerUnlock notLent;
    other = std::thread([&entered] {
      const ServerScope lock;
      entered = true;
    });
    Pause();
    EXPECT_FALSE(entered);
  }
  {
    const ServerUnlock lent;
    other.join();
  }
}

// After TAV_CHANGED, a thread waits until all queries that had temporarily released the lock have been
// notified. It doesn't wait for itself.
TEST(ServerLockTest, QueriesThatReleasedItAreRestarted) {
  std::atomic<bool> isLent = false, hasWaited = false;
  std::thread query([&] {
    int32_t code = 0;
    try {
      const ServerScope lock;
      ServerUnlock lent;
      GlobalEngineLock::Get()
          .StampDateThrown();  // returns immediately, because this thread would wait for itself
      isLent = true;
      Pause();
      EXPECT_FALSE(hasWaited);
      lent.Seize();
    } catch (const common::CException& error) {
      code = error.GetCode();
    }
    EXPECT_EQ(code, 7);
  });
  while (!isLent) std::this_thread::yield();
  GlobalEngineLock::Get().StampDateThrown();
  hasWaited = true;
  query.join();
}

}  // namespace
}  // namespace engine
