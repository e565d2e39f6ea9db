/*
 * Checks opening, sharing, locking, resizing and deleting files through `CFile` and the functions
 * around it. Conflicts are produced by handles in one process, by threads and by separate
 * processes whose steps the test starts one at a time. A journal that can report errors shows
 * which changes are announced before they happen. Some tests mount a folder that imitates the
 * quirks of network folders; they change files through the mount and check them in the real
 * folder, and are skipped if the user can't mount.
 */
#include "platform/file.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/test_folder.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

class FileTest : public TestFolder {
 protected:
  // Writes directly, without `CFile`, so its sharing rules don't apply. An existing file is
  // overwritten, so the tests can call this again to get a known state.
  void Make(size_t size = 8192) { std::ofstream(path_) << std::string(size, 'x'); }

  const std::string path_ = folder_ + "/law.tav";
};

// Opens for writing and lets others write at the same time.
constexpr uint32_t kShareWrite = kOpenShared | kOpenWrite;

// Each process that uses a file locks one byte, its slot. The locks must show which of these processes are
// still running.
TEST_F(FileTest, LocksDisappearWithTheirProcess) {
  Make();
  constexpr uint64_t kMine = 3842, kLive = 3843, kDead = 3844, kReaders = 3845, kFree = 3846;
  auto opensAndLocks = [this](uint32_t flags, uint64_t slot) {
    return [this, flags, slot] {
      // Being static, the file stays open after the step has returned. The lock therefore lasts
      // until the process ends.
      static CFile file;
      return file.TryOpen(flags, path_) == 0 && file.Lock(slot, 1);
    };
  };
  TestProcess live({opensAndLocks(kShareWrite, kLive)});
  TestProcess crashing({opensAndLocks(kShareWrite, kDead)});
  // This process opens the file only for reading and must still be able to lock its slot.
  TestProcess reader({opensAndLocks(kOpenShared, kReaders)});
  ASSERT_TRUE(live.RunStep(0) && crashing.RunStep(0) && reader.RunStep(0));

  CFile mine, second;
  ASSERT_EQ(mine.TryOpen(kShareWrite, path_), 0);
  ASSERT_TRUE(mine.Lock(kMine, 1));
  {
    CFile temporary;  // closing this handle must not release the locks of `mine`
    ASSERT_EQ(temporary.TryOpen(kShareWrite, path_), 0);
    EXPECT_TRUE(temporary.IsLock(kMine, 1));
  }
  EXPECT_TRUE(mine.IsLock(kMine, 1));
  EXPECT_TRUE(mine.HoldsLock(kMine, 1));
  EXPECT_FALSE(mine.Lock(kMine, 1)) << "a second lock of its own is refused";
  EXPECT_EQ(mine.SystemError(), kLockViolation);
  EXPECT_TRUE(mine.IsLock(kLive, 1));
  EXPECT_TRUE(mine.IsLock(kDead, 1));
  EXPECT_TRUE(mine.IsLock(kReaders, 1));
  EXPECT_FALSE(mine.IsLock(kFree, 1));
  EXPECT_FALSE(mine.Lock(kLive, 1));

  crashing.Kill();
  // The lock must be gone as soon as the process has been killed, without any cleanup by that
  // process.
  EXPECT_FALSE(mine.IsLock(kDead, 1));
  EXPECT_TRUE(mine.IsLock(kLive, 1));
  ASSERT_EQ(second.TryOpen(kOpenShared, path_), 0);
  EXPECT_TRUE(second.IsLock(kMine, 1)) << "asking must not have taken the lock away";
  EXPECT_FALSE(second.Lock(kMine, 1));
  EXPECT_TRUE(second.Lock(kDead, 1));

  EXPECT_FALSE(mine.Unlock(kMine, 2)) << "only exact ranges";
  // This succeeds only if the refused call above has left the lock in place.
  EXPECT_TRUE(mine.Unlock(kMine, 1));
  EXPECT_FALSE(second.IsLock(kMine, 1));
}

TEST_F(FileTest, SharedLocksKeepWritersOut) {
  Make();
  CFile a, b, writer;
  ASSERT_EQ(a.TryOpen(kOpenShared, path_), 0);
  ASSERT_EQ(b.TryOpen(kShareWrite, path_), 0);
  ASSERT_EQ(writer.TryOpen(kShareWrite, path_), 0);
  EXPECT_TRUE(a.LockShared(0, 4096));
  EXPECT_TRUE(b.LockShared(0, 4096));
  // Covers the bytes 4095 and 4096. The first of them is the last byte of the shared range, so one
  // common byte is enough for a refusal.
  EXPECT_FALSE(writer.Lock(4095, 2));
  EXPECT_TRUE(writer.Lock(4096, 4096));
  // Byte 8000 is in the range from 4096 to 8191, which the writer has just locked.
  EXPECT_FALSE(a.LockShared(8000, 1));
  // Closing the file releases one shared lock and `Unlock` the other. Only when both are gone can
  // the writer lock the range.
  a.Close();
  EXPECT_TRUE(b.Unlock(0, 4096));
  EXPECT_TRUE(writer.Lock(0, 4096));
  // Nobody has locked anything at this offset, so only the length can be the reason for the
  // refusal: it is empty, or the end of the range overflows.
  for (uint64_t length : {uint64_t{0}, UINT64_MAX}) EXPECT_FALSE(writer.Lock(1 << 20, length));
}

TEST_F(FileTest, ShareModesHoldBetweenProcesses) {
  Make();
  // The rule behind the cases: whoever opens a file without `kOpenShared` accepts other readers
  // but no other writer, no matter who comes first. `kOpenReplace` tolerates nobody. The fallback
  // flags first allow sharing and then give up writing, until the file can be opened. `granted`
  // contains the flags that remain, or 0 after a failure.
  const struct {
    uint32_t first, second;
    int error;
    uint32_t granted;
  } cases[] = {
      {kShareWrite, kShareWrite, 0, kShareWrite},
      {0, 0, 0, 0},
      {0, kOpenShared, 0, kOpenShared},
      {0, kShareWrite, kSharingViolation, 0},
      {kShareWrite, 0, kSharingViolation, 0},
      {kOpenWrite, kOpenWrite, kSharingViolation, 0},
      {kOpenWrite, kOpenShared, 0, kOpenShared},
      {kShareWrite, kOpenWrite | kOpenFallBackToShared, 0, kShareWrite},
      {0, kShareWrite | kOpenFallBackToRead, 0, kOpenShared},
      {kOpenWrite, kOpenWrite | kOpenFallBackToShared | kOpenFallBackToRead, 0, kOpenShared},
      {kOpenShared, kOpenReplace, kSharingViolation, 0},
  };
  TestProcess::Steps steps;
  for (const auto& c : cases) {
    steps.push_back([this, flags = c.first] {
      // All steps run the same lambda, so they share this one file. Each step opens it again with
      // other flags, which ends the access from the step before.
      static CFile file;
      return file.TryOpen(flags, path_);
    });
  }
  TestProcess other(steps);
  for (size_t i = 0; i < std::size(cases); ++i) {
    ASSERT_EQ(other.RunStep(static_cast<int>(i)), 0);
    CFile file;
    EXPECT_EQ(file.TryOpen(cases[i].second, path_), cases[i].error) << i;
    EXPECT_EQ(file.GetOpenFlags(), cases[i].granted) << i;
  }
  EXPECT_EQ(DeleteFile(path_), kSharingViolation);
  // Neither the refused `kOpenReplace` in the last case nor the refused deletion may have changed
  // the content.
  EXPECT_EQ(fs::file_size(path_), 8192u);
  other.Kill();
  EXPECT_EQ(DeleteFile(path_), 0);
  EXPECT_EQ(DeleteFile(path_), kFileNotFound);
}

TEST_F(FileTest, OnlyOneThreadCanReplaceFile) {
  Make();
  std::atomic<int> inside = 0, entered = 0;
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&] {
      for (int i = 0; i < 200; ++i) {
        CFile file;
        if (i % 10 == 9) {
          // Even if the file is deleted and created again, two threads must never have exclusive access.
          DeleteFile(path_);
        }
        if (file.TryOpen(kOpenReplace, path_) != 0) continue;
        // The counter is 1 only if no other thread is between this line and the decrement.
        EXPECT_EQ(++inside, 1);
        ++entered;
        // The file is closed at the end of the round, after the decrement. In the opposite order,
        // the next thread could enter early and count 2.
        --inside;
      }
    });
  }
  for (auto& thread : threads) thread.join();
  // Without this check, the test would also pass if no thread had ever opened the file.
  EXPECT_GT(entered, 0);
}

TEST_F(FileTest, OnlyOneThreadCanLockRange) {
  Make();
  std::atomic<int> inside = 0, entered = 0;
  std::vector<std::thread> threads;
  // Each thread has its own handle, three for reading and one for writing. The locks must
  // therefore also work between handles of the same process.
  for (uint32_t flags : std::initializer_list<uint32_t>{kOpenShared, kOpenShared, kOpenShared, kShareWrite}) {
    threads.emplace_back([&, flags] {
      CFile file;
      ASSERT_EQ(file.TryOpen(flags, path_), 0);
      for (int i = 0; i < 5000; ++i) {
        if (!file.Lock(100, 10)) continue;
        EXPECT_EQ(++inside, 1);
        ++entered;
        --inside;
        // Must come after the decrement, because another thread can enter as soon as the range is
        // free.
        EXPECT_TRUE(file.Unlock(100, 10));
      }
    });
  }
  for (auto& thread : threads) thread.join();
  EXPECT_GT(entered, 0);
}

TEST_F(FileTest, ReportsWhyFileCannotBeOpened) {
  Make();
  CFile file;
  EXPECT_EQ(file.TryOpen(0, folder_ + "/none"), kFileNotFound);
  // Here a file is used as if it were a folder. This is a different error than a missing name in
  // an existing folder.
  EXPECT_EQ(file.TryOpen(0, path_ + "/x"), kPathNotFound);
  EXPECT_EQ(file.TryOpen(kOpenCreateNew | kOpenWrite, folder_ + "/none/x"), kPathNotFound);
  EXPECT_EQ(file.TryOpen(0, folder_), kAccessDenied);
  EXPECT_EQ(file.TryOpen(kOpenCreateNew | kOpenWrite, path_), kFileExists);
  EXPECT_FALSE(file.IsOpen());
  // Backslashes are accepted as separators, and `GetPath` returns the path with slashes.
  EXPECT_EQ(file.TryOpen(kOpenCreateNew | kOpenWrite, folder_ + "\\new.tav"), 0);
  EXPECT_EQ(file.GetPath(), folder_ + "/new.tav");
}

TEST_F(FileTest, ReadsWritesAndResizes) {
  Make(10);
  CFile file;
  ASSERT_EQ(file.TryOpen(kOpenWrite, path_), 0);
  // The file has 10 bytes. Writing 4 bytes at offset 8 overwrites two of them and adds two, which
  // makes 12.
  EXPECT_TRUE(file.WriteAt(8, "abcd", 4));
  char buffer[20] = {};
  // Only the bytes 7 to 11 exist, so 5 bytes are read although there is room for 20. The rest of
  // the buffer stays zero and ends the string.
  EXPECT_EQ(file.ReadAt(7, buffer, sizeof buffer), 5u);
  EXPECT_STREQ(buffer, "xabcd");
  EXPECT_TRUE(file.SetSize(100));
  // `SetSize` has succeeded but doesn't enlarge a file. That takes `ExpandSize`.
  EXPECT_EQ(file.GetSize(), 12u);
  EXPECT_TRUE(file.ExpandSize(1 << 20));
  EXPECT_EQ(file.GetSize(), 1u << 20);
  struct stat status;
  ASSERT_EQ(stat(path_.c_str(), &status), 0);
  // `st_blocks` counts units of 512 bytes that are really allocated. A file with a hole would have
  // the right size but too few blocks.
  EXPECT_GE(status.st_blocks * 512, 1 << 20) << "the space is there, not only the size";
  EXPECT_TRUE(file.SetSize(9));
  EXPECT_EQ(file.GetSize(), 9u);
  EXPECT_EQ(file.Flush(), 0);
  // Gives up write access while the file stays open, so the next write must fail.
  EXPECT_EQ(file.ChangeOpenType(kOpenShared), 0);
  EXPECT_FALSE(file.WriteAt(0, "a", 1));
  EXPECT_NE(file.SystemError(), 0);
}

TEST_F(FileTest, TemporaryFilesNeverChangeExistingFiles) {
  std::ofstream(folder_ + "/precious") << "keep";
  for (char digit = '0'; digit <= '9'; ++digit) {
    // Each link takes a possible name and leads to a file with content. Opening one of them
    // instead of creating a new file would damage "precious".
    fs::create_symlink(folder_ + "/precious", folder_ + "/n" + digit + ".spi");
  }
  CFile file, fixed;
  // All names with one digit exist, so the new name gets more digits.
  ASSERT_EQ(file.CreateTemp(0, folder_ + "/n?.spi"), 0);
  // The path is needed after `Close`, which deletes the file.
  const std::string made = file.GetPath();
  EXPECT_THAT(fs::path(made).filename().string(), testing::MatchesRegex("n[0-9][0-9]+\\.spi"));
  EXPECT_TRUE(file.WriteAt(0, "secret", 6));
  struct stat status;
  ASSERT_EQ(stat(made.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  file.Close();
  EXPECT_FALSE(fs::exists(made));
  EXPECT_EQ(fs::file_size(folder_ + "/precious"), 4u);

  ASSERT_EQ(file.CreateTemp(0, folder_ + "/same.tmp"), 0);
  // The first file is still open and has the name, so the second one must get another name.
  ASSERT_EQ(fixed.CreateTemp(0, folder_ + "/same.tmp"), 0);
  EXPECT_NE(file.GetPath(), fixed.GetPath());

  const auto before = std::distance(fs::directory_iterator(folder_), {});
  ASSERT_EQ(file.CreateTemp(kOpenUnnamed, folder_ + "/???.swp"), 0);
  // Creating the new file first closes "same.tmp" or its variant, which deletes it. The unnamed
  // file adds no entry, so there is one less than before.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), before - 1);
  EXPECT_TRUE(file.WriteAt(0, "x", 1));
  EXPECT_EQ(file.CreateTemp(0, folder_ + "/none/???.swp"), kFileNotFound);
  setenv("TEMP", "/tmp", 1);  // /tmp is often in memory, so /var/tmp must be used instead
  ASSERT_EQ(file.CreateTemp(0, "???????.swp"), 0);
  unsetenv("TEMP");
  EXPECT_EQ(fs::path(file.GetPath()).parent_path(), "/var/tmp");
}

// This file must be on a disk, because file systems in memory reserve nothing if there is too little space.
TEST_F(FileTest, ReservesNothingIfDiskIsTooSmall) {
  // The process number keeps test programs that run at the same time from using the same file.
  const std::string path = testing::TempDir() + "room." + std::to_string(getpid());
  CFile file;
  ASSERT_EQ(file.TryOpen(kOpenReplace, path), 0);
  // Asks for 16 GiB more than there is, so that the request still fails if some space becomes free
  // in the meantime.
  EXPECT_FALSE(file.ExpandSize(fs::space(path).available + (1ull << 34)));
  EXPECT_EQ(file.SystemError(), kDiskFull);
  struct stat status;
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  // What was reserved before the disk was full must have been given back.
  EXPECT_EQ(status.st_blocks, 0);
  file.Close();
  fs::remove(path);
}

// Notes each change as a line of text and can make later changes fail. An error returned from here
// must prevent the change.
class FailingJournal : public FileJournal {
 public:
  int OnCreate(const std::string& path) override { return Note("create " + path); }
  int OnWrite(const std::string&, uint64_t offset, const void*, size_t count) override {
    return Note("write " + std::to_string(offset) + ' ' + std::to_string(count));
  }
  int OnResize(const std::string&, uint64_t size) override { return Note("resize " + std::to_string(size)); }
  int OnFlush(const std::string&) override { return Note("flush"); }
  int OnFlushDirectory(const std::string&) override { return Note("flush directory"); }
  int OnDelete(const std::string&) override { return Note("delete"); }

  std::vector<std::string> events;
  // The number of events that succeed before all further ones fail. By default, none fails.
  size_t failAt = SIZE_MAX;

 private:
  int Note(std::string event) {
    events.push_back(std::move(event));
    // The current event is already counted. If `failAt` is 5, the fifth event gives 5 > 5 and
    // succeeds, and the sixth one fails.
    return events.size() > failAt ? kDiskFull : 0;
  }
};

TEST_F(FileTest, JournalRecordsAndPreventsEveryChange) {
  FailingJournal journal;
  SetFileJournal(&journal);
  CFile file;
  ASSERT_EQ(file.TryOpen(kOpenReplace, path_), 0);
  EXPECT_TRUE(file.WriteAt(5, "abc", 3));
  EXPECT_TRUE(file.ExpandSize(20));
  EXPECT_EQ(file.Flush(), 0);
  EXPECT_EQ(FlushDirectoryOf(path_), 0);
  // Exactly five events have been recorded so far, from "create" to "flush directory", so every
  // change from here on is refused.
  journal.failAt = 5;
  EXPECT_FALSE(file.WriteAt(0, "abc", 3));
  EXPECT_EQ(file.Flush(), kDiskFull);
  EXPECT_FALSE(file.SetSize(0));
  file.Close();
  EXPECT_EQ(DeleteFile(path_), kDiskFull);
  // Detaches the journal before it is destroyed.
  SetFileJournal(nullptr);
  EXPECT_THAT(journal.events,
              testing::ElementsAre("create " + path_, "write 5 3", "resize 20", "flush", "flush directory",
                                   "write 0 3", "flush", "resize 0", "delete"));
  // The size is still the one from `ExpandSize`, so neither `SetSize` nor `DeleteFile` has had an
  // effect.
  EXPECT_EQ(fs::file_size(path_), 20u);
}

TEST_F(FileTest, WaitsUntilLeaseEnds) {
  Make();
  // When the file is opened, the system signals the process that holds the lease. The signal ends that
  // process.
  TestProcess leaseHolder({[this] { return fcntl(open(path_.c_str(), O_RDWR), F_SETLEASE, F_WRLCK); }});
  // `fcntl` returns 0 if the lease was granted. The step doesn't close the file, so the lease is
  // still held when the test opens it.
  ASSERT_EQ(leaseHolder.RunStep(0), 0);
  CFile file;
  EXPECT_EQ(file.TryOpen(kShareWrite, path_), 0);
}

// In some network folders, open files can't be deleted. As soon as a file is closed, another program may
// create a file with the same name, which must not be deleted.
TEST_F(FileTest, DeletesOnlyOwnFileIfOpenFilesCannotBeDeleted) {
  TestNetworkFolder network(folder_, folder_ + ".far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  // The same file as `path_`, seen through the mounted folder.
  const std::string far = folder_ + ".far/law.tav";
  for (const bool isTaken : {false, true}) {
    network.DenyDeletingOpenFiles(isTaken);
    // Lists the real folder and then removes the file, so that each check starts without leftovers
    // from the one before.
    const auto names = [this] {
      std::vector<std::string> all;
      for (const auto& file : fs::directory_iterator(folder_)) all.push_back(file.path().filename());
      fs::remove_all(path_);
      return all;
    };
    // If another program has taken the name, its file must still be there. Otherwise, nothing may
    // be left.
    const auto left = isTaken ? std::vector<std::string>{"law.tav"} : std::vector<std::string>();
    CFile file;
    ASSERT_EQ(file.TryOpen(kOpenReplace, far), 0);
    EXPECT_EQ(file.Delete(), 0);
    EXPECT_EQ(names(), left);
    Make();
    EXPECT_EQ(DeleteFile(far), 0);
    EXPECT_EQ(names(), left);
    for (const uint32_t flags : {0u, uint32_t{kOpenUnnamed}}) {
      ASSERT_EQ(file.CreateTemp(flags, far), 0);
      file.Close();
      EXPECT_EQ(names(), left);
    }
  }
}

TEST_F(FileTest, DeletesRemainingFileWithNextOne) {
  TestNetworkFolder network(folder_, folder_ + ".far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  network.DenyDeletingOpenFiles();
  const std::string far = folder_ + ".far/law.tav";
  Make();
  {
    // Keeps the file open in the mounted folder, so that it can't be deleted completely yet.
    const std::ifstream backup(far);
    EXPECT_EQ(DeleteFile(far), 0);
    // Checks only that the name is free again. Something may still remain in the folder under
    // another name.
    EXPECT_FALSE(fs::exists(path_));
  }
  Make();
  EXPECT_EQ(DeleteFile(far), 0);
  // The second deletion must also have removed whatever was left of the first file.
  EXPECT_TRUE(fs::is_empty(folder_));
}

TEST_F(FileTest, FlushesFolderThatSeemsMissingAtFirst) {
  fs::create_directory("server");
  fs::create_directory("server/pictures");
  TestNetworkFolder network("server", "far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  network.HideNextName();
  // The folder exists, but the first lookup claims that it doesn't, so one failure must not be
  // taken as final. The picture itself isn't needed, because only its folder is flushed.
  EXPECT_EQ(FlushDirectoryOf("far/pictures/1.png"), 0);
  // A folder that is really missing must still be reported.
  EXPECT_EQ(FlushDirectoryOf("far/none/1.png"), kFileNotFound);
}

TEST_F(FileTest, FallsBackToReadingInReadOnlyFolder) {
  Make();
  TestNetworkFolder network(folder_, folder_ + ".far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  network.DenyOpeningForWrite();
  CFile file;
  EXPECT_EQ(file.TryOpen(kShareWrite, folder_ + ".far/law.tav"), kAccessDenied);
  // The fallback to reading also applies if writing is forbidden, not only if somebody else is
  // using the file.
  EXPECT_EQ(file.TryOpen(kShareWrite | kOpenFallBackToRead, folder_ + ".far/law.tav"), 0);
}

TEST_F(FileTest, EnlargesFileIfOnlyOwnerMaySetSize) {
  Make(5000);
  TestNetworkFolder network(folder_, folder_ + ".far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  network.DenyResizing();
  CFile file;
  ASSERT_EQ(file.TryOpen(kShareWrite, folder_ + ".far/law.tav"), 0);
  // Setting the size is refused here, so the file has to reach 9000 bytes in another way.
  EXPECT_TRUE(file.ExpandSize(9000));
  file.Close();
  EXPECT_EQ(fs::file_size(path_), 9000u);
}

TEST_F(FileTest, ReadsDataThatOthersAppendInNetworkFolder) {
  Make(5000);
  const TestNetworkFolder network(folder_, folder_ + ".far");
  if (!network.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  CFile file;
  ASSERT_EQ(file.TryOpen(kOpenShared, folder_ + ".far/law.tav"), 0);
  std::string text(9000, ' ');
  // The buffer is larger than the file, so the read reaches the end and returns only what exists.
  ASSERT_EQ(file.ReadAt(0, text.data(), text.size()), 5000u);
  // Changes the file in the real folder, behind the back of the mounted one.
  Make(9000);
  // Without this, the next read could still be answered from the data and size that were cached
  // before.
  file.DropCache();
  EXPECT_EQ(file.ReadAt(0, text.data(), text.size()), 9000u);
}

}  // namespace
}  // namespace platform
