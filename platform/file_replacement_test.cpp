/*
 * Checks how a replacement goes from Begin over writing to Commit, and what stays on the disk when
 * it is dropped, refused or kept instead. Further tests cover hidden files, temporary folders and
 * paths written on other systems. Most tests use relative names and count the entries of the
 * working folder, so they rely on the fixture to start each one in an empty folder, which is also
 * `folder_`. Exact counts reveal temporary files that were left behind.
 */
#include "platform/file_replacement.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "platform/folder_handle.h"
#include "platform/paths_from_other_systems.h"
#include "platform/temp_folder.h"
#include "platform/test_folder.h"

namespace platform {
namespace {

namespace fs = std::filesystem;
using FileReplacementTest = TestFolder;

// Reads only up to the first white space, which is enough for the one-word contents used here. A
// missing or empty file gives an empty string.
std::string Content(const char* file) {
  std::string word;
  std::ifstream(file) >> word;
  return word;
}

TEST_F(FileReplacementTest, DoesNotHideFoldersOfDocument) {
  fs::create_directory("law");
  std::ofstream("law/tax.tmf") << "x";
  // Tries the document's own folder, the folder above it and the root, since a document may refer
  // to any folder that contains it.
  for (const char* folder : {"law", "law/..", "/"})
    EXPECT_FALSE(IsFileHiddenFromDocument("law/tax.tmf", folder)) << folder;
}

TEST_F(FileReplacementTest, DoesNotHideGitAnnexObjects) {
  // Only objects of an annex directly in the document tree are visible. The last case has the same
  // path inside another hidden folder and must stay hidden.
  const std::pair<const char*, bool> kCases[] = {{".git/annex/objects/Xq/8K/SHA256E-s5--ab.jpg", false},
                                                 {".git/annex/creds/server", true},
                                                 {".git/config", true},
                                                 {".store/.git/annex/objects/key", true}};
  fs::create_directory("docs");
  for (const auto& [path, isHidden] : kCases) {
    fs::create_directories(fs::path(path).parent_path());
    std::ofstream(path) << "x";
    // The link from the previous round must go first, because `create_symlink` fails if the name
    // exists. In the first round, this does nothing.
    fs::remove("docs/flower.jpg");
    // A relative link is resolved from the folder that contains it, so it needs ".." to get out of
    // "docs".
    fs::create_symlink(fs::path("..") / path, "docs/flower.jpg");
    EXPECT_EQ(IsFileHiddenFromDocument("docs/a.tmf", "docs/flower.jpg"), isHidden) << path;
  }
}

TEST_F(FileReplacementTest, ReplacesTargetOnlyWhenComplete) {
  std::ofstream("book") << "old";
  fs::permissions("book", fs::perms(0640));
  fs::create_symlink("book", "link");
  const auto begin = [](FileReplacement& replacement) {
    ASSERT_EQ(replacement.Begin("link"), 0);
    ASSERT_TRUE(replacement.GetFile().WriteAt(0, "new", 3));
  };
  {
    // One replacement is never committed and the other one fails to commit. Both destructors run
    // at the end of this block and must delete the new files.
    FileReplacement dropped, refused;
    begin(dropped);
    begin(refused);
    CFile reader;
    ASSERT_EQ(reader.TryOpen(kOpenShared, "book"), 0);
    EXPECT_EQ(refused.Commit(), kSharingViolation);
  }
  EXPECT_EQ(Content("book"), "old");
  // Only "book" and "link" may be left.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 2);
  FileReplacement replacement;
  begin(replacement);
  EXPECT_EQ(replacement.Commit(), 0);
  EXPECT_EQ(Content("book"), "new");
  EXPECT_EQ(fs::status("book").permissions(), fs::perms(0640));
  // Still two entries: the link has survived, because the file behind it was replaced and not the
  // link itself.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 2);
}

// A second thread keeps looking for a file that the group or others can access, even for a moment.
// Since "book" has the permissions 0600, only a new file could be caught.
TEST_F(FileReplacementTest, NeverGrantsMoreAccessThanTarget) {
  std::ofstream("book") << "old";
  fs::permissions("book", fs::perms(0600));
  std::atomic<bool> isFinished = false, wasOpen = false;
  std::thread observer([&] {
    // Files vanish while the folder is being listed. With an error code, this ends the listing
    // instead of throwing an exception, which would terminate the program in this thread.
    std::error_code gone;
    struct stat status;
    while (!isFinished)
      for (fs::directory_iterator entry(".", gone), end; !gone && entry != end; entry.increment(gone))
        if (stat(entry->path().c_str(), &status) == 0 && status.st_mode & 0077) wasOpen = true;
  });
  // The temporary object is destroyed at the end of each round, so every round creates and deletes
  // a new file and gives the observer another chance.
  for (int i = 0; i < 1000 && !wasOpen; ++i) EXPECT_EQ(FileReplacement().Begin("book"), 0);
  isFinished = true;
  observer.join();
  EXPECT_FALSE(wasOpen);
}

TEST_F(FileReplacementTest, RejectsLinksCreatedAfterBegin) {
  // The first round swaps the new file for a link, the second one the target.
  for (const bool isNewFile : {true, false}) {
    std::ofstream("book") << "old";
    std::ofstream("precious") << "keep";
    fs::permissions("precious", fs::perms(0600));
    FileReplacement replacement;
    ASSERT_EQ(replacement.Begin("book"), 0);
    replacement.GetFile().Close();
    const std::string replaced = isNewFile ? replacement.GetPath() : "book";
    fs::remove(replaced);
    fs::create_symlink(folder_ + "/precious", replaced);
    EXPECT_EQ(replacement.Commit(), kIsLink);
    EXPECT_EQ(Content("precious"), "keep");
    EXPECT_EQ(fs::status("precious").permissions(), fs::perms(0600));
    fs::remove("book");
  }
}

TEST_F(FileReplacementTest, ReplacesLinkToMissingFile) {
  fs::create_symlink("missing", "book");
  FileReplacement replacement;
  ASSERT_EQ(replacement.Begin("book"), 0);
  EXPECT_EQ(replacement.Commit(), 0);
  // `symlink_status` doesn't follow links, so this proves that the link itself has become a file.
  EXPECT_TRUE(fs::is_regular_file(fs::symlink_status("book")));
}

// In this test, the target can't be reached because the links lead to each other.
TEST_F(FileReplacementTest, KeepsLinkToUnreachableFile) {
  fs::create_symlink("other", "book");
  fs::create_symlink("book", "other");
  FileReplacement replacement;
  // `Begin` accepts the unreachable target. The refusal comes only from `Commit`.
  ASSERT_EQ(replacement.Begin("book"), 0);
  EXPECT_EQ(replacement.Commit(), kIsLink);
  EXPECT_TRUE(fs::is_symlink("book"));
}

TEST_F(FileReplacementTest, KeepsNewFileIfTargetIsInUse) {
  for (const char* file : {"book.tav", "book (new).tav"}) std::ofstream(file) << "old";
  // "book (new).tav" is taken from the start, so the first round gets number 2. That file stays,
  // so the second round gets number 3.
  for (const char* kept : {"/book (new 2).tav", "/book (new 3).tav"}) {
    FileReplacement refused;
    ASSERT_EQ(refused.Begin("book.tav"), 0);
    ASSERT_TRUE(refused.GetFile().WriteAt(0, "new", 3));
    CFile reader;
    ASSERT_EQ(reader.TryOpen(kOpenShared, "book.tav"), 0);
    ASSERT_EQ(refused.Commit(), kSharingViolation);
    EXPECT_EQ(refused.KeepNextToTarget("new"), folder_ + kept);
  }
  // The file that already had the name is unchanged, and the kept one has the new content.
  EXPECT_EQ(Content("book (new).tav") + Content("book (new 2).tav"), "oldnew");
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 4);
}

TEST_F(FileReplacementTest, LocksTargetUntilItIsReplaced) {
  std::ofstream("book") << "old";
  struct : FileJournal {
    int OnFlush(const std::string&) override {
      // Runs in the middle of `Commit` and tries to open the target as another writer would. The
      // comma operator stores the result and then returns 0, so that the flush continues.
      return tried = CFile().TryOpen(kOpenWrite | kOpenShared, "book"), 0;
    }
    int OnCreate(const std::string&) override { return 0; }
    int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return 0; }
    int OnResize(const std::string&, uint64_t) override { return 0; }
    int OnFlushDirectory(const std::string&) override { return 0; }
    int OnDelete(const std::string&) override { return 0; }
    // Starts as 0, so the test also fails if `Commit` never flushes.
    int tried = 0;
  } writer;
  CFile held;
  ASSERT_EQ(held.TryOpen(kOpenWrite, "book"), 0);
  FileReplacement replacement;
  ASSERT_EQ(replacement.Begin("book"), 0);
  ASSERT_TRUE(replacement.GetFile().WriteAt(0, "new", 3));
  SetFileJournal(&writer);
  EXPECT_EQ(replacement.Commit(held), 0);
  // The journal is a local object, so it must be detached before it goes out of scope.
  SetFileJournal(nullptr);
  EXPECT_EQ(writer.tried, kSharingViolation);
  EXPECT_EQ(Content("book"), "new");
  EXPECT_EQ(CFile().TryOpen(kOpenWrite | kOpenShared, "book"), 0);
}

TEST_F(FileReplacementTest, RemovesAbandonedFilesAfterOneDay) {
  constexpr auto kDay = std::chrono::hours(24);
  const auto put = [](const char* name, auto age) {
    std::ofstream(name) << "x";
    fs::last_write_time(name, fs::file_time_type::clock::now() - age);
  };
  put("~new17.tmp", 2 * kDay);
  put("~new18.tmp", kDay / 2);
  // These names differ from "~new", digits and ".tmp" in one respect each, such as missing digits
  // or a second extension. They must stay although they are old enough.
  for (const char* unrelated : {"~new.tmp", "~newer.tmp", "~new1.tmp.tmp", "new17.tmp", "book"})
    put(unrelated, 2 * kDay);
  put("~new19.tmp", 2 * kDay);
  CFile open;
  // This file has a matching name and is two days old, but it is in use.
  ASSERT_EQ(open.TryOpen(kOpenWrite, "~new19.tmp"), 0);
  FileReplacement::RemoveAbandonedFiles("book");
  EXPECT_FALSE(fs::exists("~new17.tmp"));
  // Eight files were created, and only "~new17.tmp" may be gone.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 7);
}

TEST_F(FileReplacementTest, TemporaryFolderIsPrivateAndDeletedAfterUse) {
  std::string path;
  {
    TempFolder folder;
    ASSERT_EQ(folder.Create(), 0);
    path = folder.GetPath();
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_all);
    std::ofstream(path + "/file") << "x";
  }
  EXPECT_FALSE(fs::exists(path));
}

TEST_F(FileReplacementTest, RemovesOnlyAbandonedTemporaryFolders) {
  // Lets `TempFolder` work inside the test's folder, where the entries can be counted.
  setenv("TEMP", folder_.c_str(), 1);
  fs::create_directory("brixa_temporary_backup");  // looks like a temporary folder, but isn't private, so it
                                                   // must not be deleted
  fs::permissions("brixa_temporary_backup", fs::perms(0755));
  TempFolder usedFolder;
  ASSERT_EQ(usedFolder.Create(), 0);
  const auto abandonedFolder = std::make_unique<TempFolder>();
  // The child creates the folder through its own copy of the object. The parent's copy never
  // creates anything, so its destructor doesn't delete the child's folder.
  const pid_t program = fork();
  if (program == 0) {
    const int error = abandonedFolder->Create();
    std::ofstream(abandonedFolder->GetPath() + "/file") << "x";
    // `_exit` skips all destructors, so the folder stays behind as after a crash. The exit status
    // tells the parent whether `Create` succeeded.
    _exit(error);
  }
  int result = -1;
  ASSERT_TRUE(waitpid(program, &result, 0) == program && result == 0);
  const auto count = [] { return std::distance(fs::directory_iterator("."), {}); };
  // The public folder, the used one and the abandoned one.
  ASSERT_EQ(count(), 3);
  TempFolder::RemoveAbandonedFolders();
  EXPECT_EQ(count(), 2);
  EXPECT_TRUE(fs::exists(usedFolder.GetPath()));
  unsetenv("TEMP");
}

TEST_F(FileReplacementTest, FindsPathsOfOtherSystems) {
  fs::create_directories("law/Bücher");
  std::ofstream("law/Bücher/tax.tmf") << "x";
  // The bytes DC and FC are "Ü" and "ü" in Latin-1. The literal is split after them because the
  // following "C" or "c" would otherwise count as another hexadecimal digit. Upper and lower case
  // may differ, and ".." is kept in the result.
  EXPECT_EQ(FindForeignPath("law",
                            "B\xDC"
                            "CHER\\..\\B\xFC"
                            "cher\\TAX.TMF"),
            "law/Bücher/../Bücher/tax.tmf");
  std::ofstream("law/Łódź.tmf") << "x";
  // The name matches although "L" and "z" have lost their marks. The "d" is written as a number
  // because it would otherwise extend the escape before it.
  EXPECT_EQ(FindForeignPath("law", "L\xF3\x64z.TMF"), "law/Łódź.tmf");
  EXPECT_EQ(FindForeignPath("elsewhere", folder_ + "\\LAW"), folder_ + "/law");
  EXPECT_EQ(FindForeignPath("", "C:\\law"), "");
  fs::create_directory("100% law");
  // The first percent sign doesn't start a valid escape and stays as it is. Then "%20" becomes a
  // space, which gives "100% law".
  EXPECT_EQ(FindForeignPath("elsewhere", "file://" + folder_ + "/100%%20law"), folder_ + "/100% law");
  EXPECT_EQ(FindForeignPath("elsewhere", "file://localhost" + folder_ + "/l%61w"), folder_ + "/law");
  // After two slashes comes a host name, so "law" is a computer here and not the folder, although
  // that folder exists.
  EXPECT_EQ(FindForeignPath(folder_, "file://law"), "");
}

}  // namespace
}  // namespace platform
