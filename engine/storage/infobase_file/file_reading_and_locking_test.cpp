/*
 * Tests reading, writing and locking on a real file of ten bytes. The file is opened twice, so
 * that two `CEZFile` objects compete for locks like two programs. Failures are checked by their
 * message text, in which split offsets and sizes are hexadecimal.
 */
#include "engine/storage/infobase_file/file_reading_and_locking.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>

#include <chrono>
#include <fstream>

#include "common/exception.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

class StorageFileTest : public platform::TestFolder {
 protected:
  StorageFileTest() {
    std::ofstream("a") << "0123456789";
    for (CEZFile* file : {&mine_, &other_}) {
      EXPECT_EQ(file->TryOpen(platform::kOpenShared | platform::kOpenWrite, "a"), 0);
    }
  }
  template <typename F>
  static std::string GetError(F&& run) {
    // Without an exception the result is empty, so a `HasSubstr` check on it fails.
    try {
      run();
      return "";
    } catch (const common::CException& error) {
      return error.GetText();
    }
  }
  CEZFile mine_, other_;
};

TEST_F(StorageFileTest, LocksWaitUntilTimeout) {
  CAFileLock lock(mine_, 100, 10);
  CAFileLock inside(mine_, 102, 3);  // has no effect, because `lock` already covers these bytes
  inside.Release();
  const auto start = std::chrono::steady_clock::now();
  CAFileLock second;
  // Bytes 105 to 114 overlap the locked bytes 100 to 109. In the message, length 10 is 0:a and
  // offset 105 is 0:69.
  EXPECT_THAT(GetError([&] { second.Acquire(other_, 105, 10, CAFileLock::kShared, 60); }),
              testing::HasSubstr("Unable to lock 0:a bytes at offset 0:69 in the file"));
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(60));
  lock.Release();
  // A repeated release must have no effect and must not throw.
  lock.Release();
  second.Acquire(other_, 105, 10, CAFileLock::kShared, 0);
  CAFileLock third(mine_, 105, 10, CAFileLock::kShared);
  EXPECT_TRUE(mine_.IsLock(110, 1));

  mine_.Close();
  EXPECT_THAT(GetError([&] { CAFileLock(mine_, 0, 1); }), testing::HasSubstr("Unable to lock"));
  // A full wait would take 30 seconds by default, so 20 seconds are enough to detect it.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20))
      << "a closed file must fail without waiting";
}

TEST_F(StorageFileTest, ForkedProcessKeepsLocksOfFirstOne) {
  // The temporary lock is released as soon as the expression ends. Neither step may affect the
  // lock of the first process.
  platform::TestProcess forked({[this] { return CAFileLock(mine_, 0, 10, CAFileLock::kShared), true; }});
  const CAFileLock lock(mine_, 0, 10);
  EXPECT_TRUE(forked.RunStep(0));
  // The exclusive lock must still be in force, so even a shared one is refused.
  EXPECT_FALSE(other_.TryLockShared(0, 10));
}

TEST_F(StorageFileTest, ErrorsNameOffsetAndFile) {
  char buffer[20];
  EXPECT_THAT(GetError([&] { mine_.ReadAt(0x500000003, buffer, sizeof buffer); }),
              testing::HasSubstr("reading 20 bytes at 5:3 in '"));
  CEZFile reader;
  ASSERT_EQ(reader.TryOpen(platform::kOpenShared, "a"), 0);
  EXPECT_THAT(GetError([&] { reader.WriteAt(3, "x", 1); }),
              testing::HasSubstr("writing 1 bytes at 0:3 in '"));
  EXPECT_THAT(GetError([&] { reader.SetSize(100); }), testing::HasSubstr("to 0:64 bytes"));
  EXPECT_EQ(reader.GetSize(), 10u);

  // If a file may not get any larger, the error is the same as on a full disk.
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit is lowered, because a process may raise it again up to the hard limit.
  const rlimit small{10, before.rlim_max};
  // By default, this signal would end the process instead of letting the write fail.
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_THAT(GetError([&] { mine_.WriteAt(10, "x", 1); }), testing::HasSubstr("Delete some files"));
  setrlimit(RLIMIT_FSIZE, &before);
}

}  // namespace
}  // namespace storage
