/*
 * Tests the threads, the combination of progress from several steps, and the error messages for
 * shared libraries. The thread tests share plain local variables with their jobs without a lock.
 * This works because they read them only after `WaitForJobs` or a destructor has waited for the
 * job.
 */
#include "common/thread.h"

#include <gtest/gtest.h>

#include <set>

#include "common/exception.h"
#include "common/progress_callbacks.h"
#include "common/shared_library_loader.h"

namespace common {
namespace {

TEST(Thread, PoolReusesThreads) {
  CThreadPool pool;
  std::set<std::thread::id> threads;
  int runs = 0;
  for (int i = 0; i < 3; ++i) {
    std::unique_ptr<CThreadPoolThread> thread = pool.GetThread();
    thread->Start([&] {
      threads.insert(std::this_thread::get_id());
      ++runs;
      throw 1;  // must end only the job, not the program
    });
    thread->WaitForJobs();
    EXPECT_FALSE(thread->IsRunning());
    pool.ReleaseThread(std::move(thread));
  }
  EXPECT_EQ(runs, 3);
  EXPECT_EQ(threads.size(), 1u);
}

TEST(Thread, DestructorWaitsForJob) {
  // Repeated because the destructor may run before or after the new thread takes the job, and the
  // job must be done in both cases.
  for (int i = 0; i < 100; ++i) {
    bool done = false;
    {
      CThreadPoolThread thread;
      thread.Start([&] { done = true; });
    }
    EXPECT_TRUE(done);
  }
  std::atomic<bool> wasRequested = false;
  {
    CThread* self = nullptr;
    CThread thread([&] {
      while (!self->IsTerminateRequested()) std::this_thread::yield();
      wasRequested = true;
    });
    // Must be set before `Start`, because the job uses the pointer at once.
    self = &thread;
    thread.Start();
    thread.SignalTerminate();
  }
  EXPECT_TRUE(wasRequested);
}

TEST(Progress, CombinedPercentageNeverDecreases) {
  std::vector<uint32_t> reported;
  MultiCompletion job;
  job.proc = [](void* user, uint32_t percent, const char*) {
    static_cast<std::vector<uint32_t>*>(user)->push_back(percent);
    return 7;
  };
  job.user = &reported;
  EXPECT_EQ(MultiCompletionProc(&job, 50, ""), 7);  // reports 0 percent, because the weights of the steps
                                                    // haven't been set yet
  job.totalWeight = 4;
  job.weightDone = 1;
  job.stepWeight = 2;
  // Half of weight 2 plus the finished weight 1 is 2 of 4, so 50 percent. The next call would give
  // 1.2 of 4, or 30 percent, but 50 is reported again.
  MultiCompletionProc(&job, 50, "");
  MultiCompletionProc(&job, 10, "");
  // With such weights, 99 times the weight doesn't fit into 32 bits.
  job.totalWeight = job.stepWeight = 1'000'000'000;
  job.weightDone = 0;
  MultiCompletionProc(&job, 99, "");
  EXPECT_EQ(reported, (std::vector<uint32_t>{0, 50, 50, 99}));
}

TEST(SharedLibrary, ErrorsNameWhatIsMissing) {
  const CSharedLibrary library("TavEnu4.dll");
  EXPECT_TRUE(library.FindProcedure<void()>("Module_FindResource"));
  EXPECT_FALSE(library.TryFindProcedure<void()>("Nothing"));
  try {
    library.FindProcedure<void()>("Nothing");
    FAIL();
  } catch (const CException& e) {
    // The message has the library's name in lower case and with the ending `.so`, unlike the name
    // passed above.
    EXPECT_TRUE(e.GetText().starts_with("Nothing was not found in tavenu4.so."));
  }
  try {
    CSharedLibrary missing("tavxyz4.dll");
    FAIL();
  } catch (const CException& e) {
    EXPECT_TRUE(e.GetText().starts_with("tavxyz4.dll could not be loaded."));
  }
}

}  // namespace
}  // namespace common
