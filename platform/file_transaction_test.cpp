/*
 * Checks on a real file system that a transaction either replaces its files completely or leaves
 * the old ones as they were. A typical test puts old files in place, stages new content through
 * `Write`, disturbs something, and then compares the result of `Commit` and the text from
 * `ListFiles` with what is expected. The paths are relative, so the tests need the fixture's
 * folder as their working directory. Tests that need a mount are skipped if the user may not
 * mount.
 */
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

class FileTransactionTest : public TestFolder {
 protected:
  static void Put(const std::string& path, const std::string& word) { std::ofstream(path) << word; }
  // A failed ASSERT only leaves this helper, and the calling test goes on. The second check keeps
  // `Put` from overwriting the final file directly.
  static void Write(FileTransaction& transaction, const std::string& path) {
    std::string tempPath;
    ASSERT_EQ(transaction.AddFile(path, &tempPath), 0);
    ASSERT_NE(tempPath, path);
    Put(tempPath, "new");
  }
  // Describes the whole test folder as one line, such as "book=new pictures pictures/1=old ".
  // Folders and empty files appear without "=", and only the first word of a file is read. The map
  // sorts the names, because the order of directory iteration is unspecified. Links to folders are
  // listed but not entered.
  static std::string ListFiles() {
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

TEST_F(FileTransactionTest, ReplacesAllFilesOrNone) {
  fs::create_directory("pictures");
  for (const char* old : {"book", "notes", "pictures/1", "pictures/2"}) Put(old, "old");
  fs::permissions("notes", fs::perms(0640));
  const std::string before = ListFiles();
  // Adding "book" again only asks for its temporary path. The file more/data/x is then written
  // next to it without `AddFile`, because `Commit` must also move whatever else it finds in the
  // temporary folder.
  const auto write = [&](FileTransaction& transaction) {
    for (const char* file : {"book", "notes", "pictures/1", "pictures/3"}) Write(transaction, file);
    std::string tempPath;
    ASSERT_EQ(transaction.AddFile("book", &tempPath), 0);
    fs::create_directories(fs::path(tempPath).parent_path() / "more/data");
    Put(fs::path(tempPath).parent_path() / "more/data/x", "new");
  };
  // The file is opened after `AddFile` has accepted it, so `Commit` itself must notice this.
  // Testing the first file and a later one shows that neither position leads to a partial
  // replacement.
  for (const char* openFile : {"book", "notes"}) {
    FileTransaction transaction;
    write(transaction);
    CFile reader;
    ASSERT_EQ(reader.TryOpen(kOpenShared, openFile), 0);
    EXPECT_EQ(transaction.Commit(), kSharingViolation);
    EXPECT_EQ(ListFiles(), before);
    std::string tempPath;
    EXPECT_EQ(transaction.AddFile(openFile, &tempPath), kSharingViolation);
  }
  FileTransaction transaction;
  write(transaction);
  EXPECT_EQ(transaction.Commit(), 0);
  EXPECT_EQ(ListFiles(),
            "book=new more more/data more/data/x=new notes=new pictures pictures/1=new pictures/2=old "
            "pictures/3=new ");
  EXPECT_EQ(fs::status("notes").permissions(), fs::perms(0640));
}

TEST_F(FileTransactionTest, RemovesAbandonedFoldersWithoutOldFiles) {
  // The times are set last, because creating the file would give the folder a new modification
  // time.
  const auto leave = [](const std::string& folder, const char* file, int hours) {
    fs::create_directory(folder);
    fs::permissions(folder, fs::perms::owner_all);
    Put(folder + "/" + file, "x");
    for (const std::string& path : {folder + "/" + file, folder})
      fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  // Only the first folder may disappear. The second is too recent, the third holds an old file
  // that may be the user's only copy, and the fourth merely has a similar name.
  leave("~brixa-draft-1", "book", 48);
  leave("~brixa-draft-2", "book", 12);
  leave("~brixa-draft-3", "book~old", 48);
  leave("~newspaper", "book", 48);
  for (const int hours : {12, 48}) {
    const std::string name = FileTransaction::MakeTempPathFor("book.TR1");
    EXPECT_TRUE(name.ends_with(".TR1")) << name;
    // The file that is 12 hours old gets a fixed name, so that the expected list can contain it.
    // The one that is 48 hours old has a generated name and must be deleted.
    Put(hours < 24 ? "~brixa-draft-4.TR1" : name, "x");
    fs::last_write_time(hours < 24 ? "~brixa-draft-4.TR1" : name,
                        fs::file_time_type::clock::now() - std::chrono::hours(hours));
  }
  FileTransaction transaction;
  Write(transaction, "book");
  EXPECT_EQ(transaction.Commit(), 0);
  EXPECT_EQ(ListFiles(),
            "book=new ~brixa-draft-2 ~brixa-draft-2/book=x ~brixa-draft-3 ~brixa-draft-3/book~old=x "
            "~brixa-draft-4.TR1=x ~newspaper ~newspaper/book=x ");
}

TEST_F(FileTransactionTest, KeepsFilesWithoutReplacingOthers) {
  Put("book", "old");
  Put("rest", "old");
  FileTransaction transaction;
  Write(transaction, "book");
  // A file, not a folder, has taken the name "rest", and this must also lead to the number 2.
  EXPECT_EQ(transaction.KeepInFolder("rest"), folder_ + "/rest 2");
  EXPECT_EQ(ListFiles(), "book=old rest=old rest 2 rest 2/book=new ");
  // The transaction is empty after the files have been kept, so there is nothing to keep a second
  // time.
  EXPECT_EQ(transaction.KeepInFolder("rest"), "");
  std::string tempPath;
  EXPECT_EQ(transaction.AddFile("missing/book", &tempPath), kPathNotFound);
}

TEST_F(FileTransactionTest, RecognizesCommittedFilesUntilTheyChange) {
  Put("own", "new");
  // The content equals that of a committed file, so content alone must not be enough. A missing
  // file counts as not committed.
  EXPECT_FALSE(FileTransaction::IsCommittedFile("own") || FileTransaction::IsCommittedFile("missing"));
  const auto make = [] {
    FileTransaction transaction;
    Write(transaction, "book");
    EXPECT_EQ(transaction.Commit(), 0);
    EXPECT_TRUE(FileTransaction::IsCommittedFile("book"));
  };
  make();
  make();
  Put("book", "old");  // same length as before
  EXPECT_FALSE(FileTransaction::IsCommittedFile("book"));
  make();
  // The option -a also preserves times and, where possible, extended attributes. A mark that is
  // copied along with the file must therefore not make the copy count as committed.
  ASSERT_EQ(std::system("cp -a book copy"), 0);
  EXPECT_FALSE(FileTransaction::IsCommittedFile("copy"));
  fs::rename("book", "other");
  EXPECT_FALSE(FileTransaction::IsCommittedFile("other"));
}

TEST_F(FileTransactionTest, RecognizesCommittedFilesWithoutExtendedAttributes) {
  fs::create_directory("plain");
  // The order matters: the process first gets its own mount namespace, then stops mounts from
  // spreading to other namespaces, and only then mounts. The ramfs provides a folder where files
  // can't have user extended attributes.
  const bool isPossible = unshare(CLONE_NEWNS) == 0 &&
                          mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                          mount("plain", "plain", "ramfs", 0, nullptr) == 0;
  if (!isPossible) GTEST_SKIP() << "this user cannot mount";
  Put("plain/other", "new");
  for (const char* name : {"plain/book", "plain/notes"}) {
    FileTransaction transaction;
    Write(transaction, name);
    EXPECT_EQ(transaction.Commit(), 0);
  }
  // Both files must be recognized, so remembering only the latest commit would not be enough.
  EXPECT_TRUE(FileTransaction::IsCommittedFile("plain/book") &&
              FileTransaction::IsCommittedFile("plain/notes"));
  fs::rename("plain/notes", "plain/other");
  Put("plain/book", "longer");
  EXPECT_FALSE(FileTransaction::IsCommittedFile("plain/book") ||
               FileTransaction::IsCommittedFile("plain/other"));
  // Without this, the mount point would be busy, and the test folder could not be deleted.
  umount2("plain", MNT_DETACH);
}

TEST_F(FileTransactionTest, ReplacesFilesWithFixedPermissions) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  disk.DenyPermissionChanges();
  // The first round creates the files. The second replaces them, so there are old permissions to
  // carry over, and the refusal to set them must not make `Commit` fail.
  for (int round = 0; round < 2; ++round) {
    FileTransaction transaction;
    for (const char* file : {"disk/book", "disk/notes"}) Write(transaction, file);
    EXPECT_EQ(transaction.Commit(), 0);
    FileReplacement replacement;
    EXPECT_EQ(replacement.Begin("disk/list"), 0);
    EXPECT_EQ(replacement.Commit(), 0);
  }
}

TEST_F(FileTransactionTest, CreatesFilesWhereExistingOnesAreReadOnly) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  disk.DenyOpeningForWrite();
  for (const int error : {0, int{kAccessDenied}}) {  // the second time, the file already exists
    FileTransaction transaction;
    std::string tempPath;
    EXPECT_EQ(transaction.AddFile("disk/book", &tempPath), error);
    if (error) continue;
    Put(tempPath, "new");
    EXPECT_EQ(transaction.Commit(), 0);
  }
  // The file is listed twice because "disk" shows the content of "server". No temporary folder may
  // remain in either.
  EXPECT_EQ(ListFiles(), "disk disk/book=new server server/book=new ");
}

TEST_F(FileTransactionTest, FailsIfConnectionIsLost) {
  fs::create_directory("server");
  TestNetworkFolder disk("server", "disk");
  if (!disk.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  FileTransaction transaction;
  Write(transaction, "disk/book");
  disk.SetReachable(false);
  EXPECT_NE(transaction.Commit(), 0);
}

TEST_F(FileTransactionTest, AllowsLinksOnlyForFirstFile) {
  fs::create_directory("real");
  fs::create_directory("private");
  fs::create_directory_symlink("real", "way");
  fs::create_symlink("../private", "real/pictures");
  fs::create_symlink("../private/new", "real/notes");
  const std::string before = ListFiles();
  FileTransaction transaction;
  std::string tempPath;
  // The first file may pass through the link "way", and "way/part" is accepted because it shares
  // that part of the path. The paths below contain a further link, either as a folder or as the
  // file itself.
  Write(transaction, "way/book");
  Write(transaction, "way/part");
  for (const char* path : {"way/notes", "way/pictures/1", "real/notes", "private/../real/pictures/1"})
    EXPECT_EQ(transaction.AddFile(path, &tempPath), kIsLink) << path;
  ASSERT_EQ(transaction.AddFile("way/book", &tempPath), 0);
  // Writing straight into the temporary folder bypasses the check in `AddFile`, so `Commit` has to
  // find the link "real/pictures" itself.
  fs::create_directory(fs::path(tempPath).parent_path() / "pictures");
  Put(fs::path(tempPath).parent_path() / "pictures/1", "new");
  EXPECT_EQ(transaction.Commit(), kIsLink);
  EXPECT_EQ(ListFiles(), before);
}

// Other users with write access can see when the first file or the temporary folder appears. They could then
// replace a folder with a link, to redirect the remaining files.
TEST_F(FileTransactionTest, DetectsFoldersReplacedByLinks) {
  constexpr int kFiles = 400;
  fs::create_directories("real/pictures");
  fs::create_directory("private");
  fs::create_directory_symlink("../private", "real/link");
  FileTransaction transaction;
  std::string tempPath;
  Write(transaction, "real/book");
  ASSERT_EQ(transaction.AddFile("real/book", &tempPath), 0);
  // Puts a link to "private" in the place of the temporary folder. `tempPath` must still lead to
  // the original folder, now "real/moved". The loop ends here because the new link also starts
  // with "~".
  for (const auto& entry : fs::directory_iterator("real")) {
    if (!entry.path().filename().native().starts_with('~')) continue;
    fs::rename(entry, "real/moved");
    fs::create_directory_symlink("../private", entry);
    break;
  }
  const fs::path pictures = fs::path(tempPath).replace_filename("pictures");
  fs::create_directory(pictures);
  for (int i = 0; i < kFiles; ++i) Put(pictures / std::to_string(i), "new");
  EXPECT_TRUE(fs::is_empty("private"));

  std::atomic<bool> isFinished = false;
  // Waits for the first moved picture, then swaps folder and link in one step, so that
  // "real/pictures" exists at every moment. The many files give this thread time to act while
  // `Commit` is still moving.
  std::thread attacker([&] {
    while (!isFinished && fs::is_empty("real/pictures")) continue;
    renameat2(AT_FDCWD, "real/pictures", AT_FDCWD, "real/link", RENAME_EXCHANGE);
  });
  EXPECT_EQ(transaction.Commit(), kIsLink);
  // Ends the wait even if no picture ever arrived; otherwise `join` could block forever.
  isFinished = true;
  attacker.join();
  EXPECT_TRUE(fs::is_empty("private"));
  EXPECT_FALSE(fs::exists("real/book"));
}

TEST_F(FileTransactionTest, ChangesContentIfFilesCannotBeReplaced) {
  fs::permissions(folder_, fs::perms(0755));
  fs::create_directory("locked");
  for (const char* file : {"locked/book", "locked/notes"}) {
    Put(file, "old");
    fs::permissions(file, fs::perms(0666));
  }
  fs::permissions("locked", fs::perms(0555));
  // This folder is on the same disk, so hard links to the old files would be possible. But the content of
  // these files is overwritten, so hard links must not be used to keep the old content.
  fs::create_directory("temp");
  fs::permissions("temp", fs::perms(0777));
  // A child process can give up root rights, which would override the permissions, while the
  // parent keeps them for the cleanup. The child reports failures by exit code, since the parent
  // would not see its failed assertions.
  const pid_t otherUser = fork();
  if (otherUser == 0) {
    constexpr uid_t kNobody = 65534;
    if (geteuid() == 0 && setuid(kNobody) != 0) _exit(1);
    setenv("TEMP", (folder_ + "/temp").c_str(), 1);
    FileTransaction transaction;
    std::string tempPath;
    // A new file needs write access to the folder, whereas the existing ones can still be
    // overwritten in place.
    if (transaction.AddFile("locked/new", &tempPath) != kAccessDenied) _exit(2);
    transaction.Discard();
    for (const char* file : {"locked/book", "locked/notes"}) {
      if (transaction.AddFile(file, &tempPath) != 0) _exit(3);
      Put(tempPath, "new");
    }
    if (!ListFiles().starts_with("locked locked/book=old locked/notes=old temp ")) _exit(4);
    // Writing the last file fails halfway. After that, both files must have their old content.
    Put(fs::path(tempPath).replace_filename("book"), std::string(100, 'x'));
    // By default, this signal would end the process. When it is ignored, the write fails with an
    // error that `Commit` can handle.
    signal(SIGXFSZ, SIG_IGN);
    // The 3 bytes of "notes" fit into the limit of 50, but the 100 bytes of "book", which is
    // written last, do not. Only the soft limit is lowered, so that it can be raised again without
    // root rights.
    const rlimit small{50, RLIM_INFINITY}, usual{RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &small);
    if (transaction.Commit() == 0 || ListFiles() != "locked locked/book=old locked/notes=old temp ") _exit(5);
    setrlimit(RLIMIT_FSIZE, &usual);
    for (const char* file : {"locked/book", "locked/notes"}) {
      if (transaction.AddFile(file, &tempPath) != 0) _exit(6);
      Put(tempPath, "new");
    }
    // `_exit` runs no destructors, so the empty "temp" expected below shows that `Commit` itself
    // cleaned up.
    _exit(transaction.Commit() ? 7 : 0);
  }
  int status = -1;
  waitpid(otherUser, &status, 0);
  // This is the raw wait status: exit code 3 would appear as 768, and death by a signal is also
  // nonzero.
  EXPECT_EQ(status, 0);
  EXPECT_EQ(ListFiles(), "locked locked/book=new locked/notes=new temp ");
  fs::permissions("locked", fs::perms(0755));  // so that the test folder can be deleted
}

}  // namespace
}  // namespace platform
