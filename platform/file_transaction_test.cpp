#include "platform/file_transaction.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <thread>

#include "platform/file.h"
#include "platform/file_replacement.h"
#include "platform/test_folder.h"
#include "platform/test_network_folder.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

class DraftTest : public TestFolder {
 protected:
  static void Put(const std::string& path, const std::string& word) { std::ofstream(path) << word; }
  static void Write(FileTransaction& draft, const std::string& path) {
    std::string place;
    ASSERT_EQ(draft.AddFile(path, &place), 0);
    ASSERT_NE(place, path);
    Put(place, "new");
  }
  static std::string Everything() {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(".")) {
      std::string word;
      std::ifstream(entry.path()) >> word;
      files[entry.path().string().substr(2)] = word;
    }
    std::string text;
    for (const auto& [name, word] : files) text += name + (word.empty() ? "" : '=' + word) + ' ';
    return text;
  }
};

TEST_F(DraftTest, AllFilesTakeTheirPlacesOrNone) {
  fs::create_directory("pictures");
  for (const char* old : {"book", "notes", "pictures/1", "pictures/2"}) Put(old, "old");
  fs::permissions("notes", fs::perms(0640));
  const std::string before = Everything();
  const auto write = [&](FileTransaction& draft) {
    for (const char* file : {"book", "notes", "pictures/1", "pictures/3"}) Write(draft, file);
    std::string place;
    ASSERT_EQ(draft.AddFile("book", &place), 0);
    fs::create_directories(fs::path(place).parent_path() / "more/data");
    Put(fs::path(place).parent_path() / "more/data/x", "new");
  };
  for (const char* busy : {"book", "notes"}) {
    FileTransaction draft;
    write(draft);
    CFile reader;
    ASSERT_EQ(reader.TryOpen(kOpenShared, busy), 0);
    EXPECT_EQ(draft.Commit(), kSharingViolation);
    EXPECT_EQ(Everything(), before);
    std::string place;
    EXPECT_EQ(draft.AddFile(busy, &place), kSharingViolation);
  }
  FileTransaction draft;
  write(draft);
  EXPECT_EQ(draft.Commit(), 0);
  EXPECT_EQ(Everything(),
            "book=new more more/data more/data/x=new notes=new pictures pictures/1=new pictures/2=old "
            "pictures/3=new ");
  EXPECT_EQ(fs::status("notes").permissions(), fs::perms(0640));
}

TEST_F(DraftTest, WhatAKilledProgramHasLeftGoesAfterADayButNoOldFile) {
  const auto leave = [](const std::string& folder, const char* file, int hours) {
    fs::create_directory(folder);
    fs::permissions(folder, fs::perms::owner_all);
    Put(folder + "/" + file, "x");
    for (const std::string& path : {folder + "/" + file, folder})
      fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  leave("~brixa-draft-1", "book", 48);
  leave("~brixa-draft-2", "book", 12);
  leave("~brixa-draft-3", "book~old", 48);
  leave("~newspaper", "book", 48);
  for (const int hours : {12, 48}) {
    const std::string name = FileTransaction::MakeTempPathFor("book.TR1");
    EXPECT_TRUE(name.ends_with(".TR1")) << name;
    Put(hours < 24 ? "~brixa-draft-4.TR1" : name, "x");
    fs::last_write_time(hours < 24 ? "~brixa-draft-4.TR1" : name,
                        fs::file_time_type::clock::now() - std::chrono::hours(hours));
  }
  FileTransaction draft;
  Write(draft, "book");
  EXPECT_EQ(draft.Commit(), 0);
  EXPECT_EQ(Everything(),
            "book=new ~brixa-draft-2 ~brixa-draft-2/book=x ~brixa-draft-3 ~brixa-draft-3/book~old=x "
            "~brixa-draft-4.TR1=x ~newspaper ~newspaper/book=x ");
}

TEST_F(DraftTest, WhatIsKeptTakesNothingsPlace) {
  Put("book", "old");
  Put("rest", "old");
  FileTransaction draft;
  Write(draft, "book");
  EXPECT_EQ(draft.KeepInFolder("rest"), folder_ + "/rest 2");
  EXPECT_EQ(Everything(), "book=old rest=old rest 2 rest 2/book=new ");
  EXPECT_EQ(draft.KeepInFolder("rest"), "");
  std::string place;
  EXPECT_EQ(draft.AddFile("missing/book", &place), kFileNotFound);
}

TEST_F(DraftTest, AFileIsOursUntilSomebodyTouchesIt) {
  Put("own", "new");
  EXPECT_FALSE(FileTransaction::IsCommittedFile("own") || FileTransaction::IsCommittedFile("missing"));
  const auto make = [] {
    FileTransaction draft;
    Write(draft, "book");
    EXPECT_EQ(draft.Commit(), 0);
    EXPECT_TRUE(FileTransaction::IsCommittedFile("book"));
  };
  make();
  make();
  Put("book", "old");  // same length as before
  EXPECT_FALSE(FileTransaction::IsCommittedFile("book"));
  make();
  ASSERT_EQ(std::system("cp -a book copy"), 0);
  EXPECT_FALSE(FileTransaction::IsCommittedFile("copy"));
  fs::rename("book", "other");
  EXPECT_FALSE(FileTransaction::IsCommittedFile("other"));
}

TEST_F(DraftTest, AFileIsOursAlsoWhereNoMarksAreKept) {
  fs::create_directory("plain");
  const bool isPossible = unshare(CLONE_NEWNS) == 0 &&
                          mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                          mount("plain", "plain", "ramfs", 0, nullptr) == 0;
  if (!isPossible) GTEST_SKIP() << "this user cannot mount";
  Put("plain/other", "new");
  for (const char* name : {"plain/book", "plain/notes"}) {
    FileTransaction draft;
    Write(draft, name);
    EXPECT_EQ(draft.Commit(), 0);
  }
  EXPECT_TRUE(FileTransaction::IsCommittedFile("plain/book") &&
              FileTransaction::IsCommittedFile("plain/notes"));
  fs::rename("plain/notes", "plain/other");
  Put("plain/book", "longer");
  EXPECT_FALSE(FileTransaction::IsCommittedFile("plain/book") ||
               FileTransaction::IsCommittedFile("plain/other"));
  umount2("plain", MNT_DETACH);
}

TEST_F(DraftTest, FilesAreReplacedWhereAllHaveTheSameRights) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  disk.DenyPermissionChanges();
  for (int round = 0; round < 2; ++round) {
    FileTransaction draft;
    for (const char* file : {"disk/book", "disk/notes"}) Write(draft, file);
    EXPECT_EQ(draft.Commit(), 0);
    FileReplacement replacement;
    EXPECT_EQ(replacement.Begin("disk/list"), 0);
    EXPECT_EQ(replacement.Commit(), 0);
  }
}

TEST_F(DraftTest, NewFilesAreMadeWhereNoneCanBeChanged) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  disk.DenyOpeningForWrite();
  for (const int error : {0, int{kAccessDenied}}) {  // the second time, the file already exists
    FileTransaction draft;
    std::string place;
    EXPECT_EQ(draft.AddFile("disk/book", &place), error);
    if (error) continue;
    Put(place, "new");
    EXPECT_EQ(draft.Commit(), 0);
  }
  EXPECT_EQ(Everything(), "disk disk/book=new server server/book=new ");
}

TEST_F(DraftTest, ALostConnectionIsNoSuccess) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  FileTransaction draft;
  Write(draft, "disk/book");
  disk.SetReachable(false);
  EXPECT_NE(draft.Commit(), 0);
}

TEST_F(DraftTest, OnlyTheFirstFileMayBeALinkOrLieBehindOne) {
  fs::create_directory("real");
  fs::create_directory("private");
  fs::create_directory_symlink("real", "way");
  fs::create_symlink("../private", "real/pictures");
  fs::create_symlink("../private/new", "real/notes");
  const std::string before = Everything();
  FileTransaction draft;
  std::string place;
  Write(draft, "way/book");
  Write(draft, "way/part");
  for (const char* path : {"way/notes", "way/pictures/1", "real/notes", "private/../real/pictures/1"})
    EXPECT_EQ(draft.AddFile(path, &place), kIsLink) << path;
  ASSERT_EQ(draft.AddFile("way/book", &place), 0);
  fs::create_directory(fs::path(place).parent_path() / "pictures");
  Put(fs::path(place).parent_path() / "pictures/1", "new");
  EXPECT_EQ(draft.Commit(), kIsLink);
  EXPECT_EQ(Everything(), before);
}

// Other users with write access can see when the first file or the temporary folder appears. They could then
// replace a folder with a link, to redirect the remaining files.
TEST_F(DraftTest, NobodyTurnsTheFilesElsewhereMeanwhile) {
  constexpr int kFiles = 400;
  fs::create_directories("real/pictures");
  fs::create_directory("private");
  fs::create_directory_symlink("../private", "real/link");
  FileTransaction draft;
  std::string place;
  Write(draft, "real/book");
  ASSERT_EQ(draft.AddFile("real/book", &place), 0);
  for (const auto& entry : fs::directory_iterator("real")) {
    if (!entry.path().filename().native().starts_with('~')) continue;
    fs::rename(entry, "real/moved");
    fs::create_directory_symlink("../private", entry);
    break;
  }
  const fs::path pictures = fs::path(place).replace_filename("pictures");
  fs::create_directory(pictures);
  for (int i = 0; i < kFiles; ++i) Put(pictures / std::to_string(i), "new");
  EXPECT_TRUE(fs::is_empty("private"));

  std::atomic<bool> isOver = false;
  std::thread colleague([&] {
    while (!isOver && fs::is_empty("real/pictures")) continue;
    renameat2(AT_FDCWD, "real/pictures", AT_FDCWD, "real/link", RENAME_EXCHANGE);
  });
  EXPECT_EQ(draft.Commit(), kIsLink);
  isOver = true;
  colleague.join();
  EXPECT_TRUE(fs::is_empty("private"));
  EXPECT_FALSE(fs::exists("real/book"));
}

TEST_F(DraftTest, WhereFilesCannotBeReplacedTheyGetTheNewContent) {
  fs::permissions(folder_, fs::perms(0755));
  fs::create_directory("locked");
  for (const char* file : {"locked/book", "locked/notes"}) {
    Put(file, "old");
    fs::permissions(file, fs::perms(0666));
  }
  fs::permissions("locked", fs::perms(0555));
  fs::create_directory("temp");  // on the same disk, where hard links are possible
  fs::permissions("temp", fs::perms(0777));
  const pid_t somebody = fork();
  if (somebody == 0) {
    constexpr uid_t kNobody = 65534;
    if (geteuid() == 0 && setuid(kNobody) != 0) _exit(1);
    setenv("TEMP", (folder_ + "/temp").c_str(), 1);
    FileTransaction draft;
    std::string place;
    if (draft.AddFile("locked/new", &place) != kAccessDenied) _exit(2);
    draft.Discard();
    for (const char* file : {"locked/book", "locked/notes"}) {
      if (draft.AddFile(file, &place) != 0) _exit(3);
      Put(place, "new");
    }
    if (!Everything().starts_with("locked locked/book=old locked/notes=old temp ")) _exit(4);
    // Writing the last file fails halfway. Afterwards, both files must have their old content.
    Put(fs::path(place).replace_filename("book"), std::string(100, 'x'));
    signal(SIGXFSZ, SIG_IGN);
    const rlimit small{50, RLIM_INFINITY}, usual{RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &small);
    if (draft.Commit() == 0 || Everything() != "locked locked/book=old locked/notes=old temp ") _exit(5);
    setrlimit(RLIMIT_FSIZE, &usual);
    for (const char* file : {"locked/book", "locked/notes"}) {
      if (draft.AddFile(file, &place) != 0) _exit(6);
      Put(place, "new");
    }
    _exit(draft.Commit() ? 7 : 0);
  }
  int status = -1;
  waitpid(somebody, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(Everything(), "locked locked/book=new locked/notes=new temp ");
  fs::permissions("locked", fs::perms(0755));  // so that the test folder can be deleted
}

}  // namespace
}  // namespace platform
