// An infobase contains the names of its lock file and its undo files. These tests check that an infobase from
// an untrusted source can't cause any other files to be changed or deleted.
#include <fstream>
#include <iterator>
#include <map>

#include "common/registry_options.h"
#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_model.h"
#include "engine/storage/database_items/item_lock_scope.h"
#include "language/enu/strings.h"
#include "platform/test_process.h"

namespace engine {
namespace {

using common::HasMessage;
using testing::HasSubstr;

constexpr char kFolders[] = "Software\\Brixa\\4\\Server\\ControlFolders";
constexpr char kName[] = "sent/Law.tav";

// The infobases are in "sent". "home" stands for a folder elsewhere, whose files a test expects to
// stay as they are unless it allows the folder.
class ControlFilesTest : public ModelTest {
 protected:
  ControlFilesTest() {
    std::filesystem::create_directories("sent/locks");
    std::filesystem::create_directory("home");
  }
  // Writes the masks directly into the open infobase, without going through
  // Srv_SetControlFilePaths.
  static void Forge(tagSRVTAV* tav, const std::string& lock, const std::string& log) {
    tav->infobase->GetView().SetControlFileMasks(&lock, &log);
  }
  int32_t Edit(tagSRVTAV* tav) {
    const STAVID level{7, 0, 8, 9};
    return Srv_SetInfo(tav, &level, &version, error);
  }
  // Maps the path of each regular file to its content, so comparing two results reveals files that
  // were created, deleted or changed. Infobases are left out, because the tests rewrite them.
  static std::map<std::string, std::string> ReadAll() {
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(".")) {
      if (!entry.is_regular_file() || entry.path().extension() == ".tav") continue;
      std::ifstream file(entry.path(), std::ios::binary);
      files[entry.path()].assign(std::istreambuf_iterator<char>(file), {});
    }
    return files;
  }
};

TEST_F(ControlFilesTest, ForgedPathsDontAffectOtherFiles) {
  // Zeros make a lock file look damaged, which normally gets it overwritten. A forged path that
  // was followed would therefore show up as a change to one of these files.
  const std::string zeros(200, 0);
  for (const char* name : {"home/rc", "home/rc.LCK", "home/rc.000", "sent/rc.sh", "sent/locks/rc.LCK"})
    std::ofstream(name) << zeros;
  std::ofstream("home/empty.LCK") << "";
  const auto before = ReadAll();
  const std::string full = folder_ + "/home/x.LCK";
  // Each pair is a lock file name and an undo file mask. Most forge only the lock file name; the
  // three with ".LCK" forge only the mask. "new.L07" doesn't exist yet, so following it would
  // create a file.
  const std::pair<std::string, std::string> forged[] = {{"../home/rc", ".???"},
                                                        {"../home/rc.LCK", ".???"},
                                                        {"../home/empty.LCK", ".???"},
                                                        {"../home/new.L07", ".???"},
                                                        {"locks/rc.LCK", ".???"},
                                                        {full, ".???"},
                                                        {"rc.sh", ".???"},
                                                        {"rc.L7x", ".???"},
                                                        {"a\nb.LCK", ".???"},
                                                        {".LCK", "../home/rc.???"},
                                                        {".LCK", "../home/??????"},
                                                        {".LCK", "rc???.sh"},
                                                        {"..\\home\\rc.LCK", ".???"},
                                                        {"", ".???"}};
  for (const auto& [lock, log] : forged) {
    SCOPED_TRACE(lock + " " + log);
    tagSRVTAV* tav = CreateSaved(kName);
    Srv_CloseInfobase(tav);
    tav = Open(kName, 3);
    Forge(tav, lock, log);
    // The forged masks have to outlast this rollback, because the loop below opens the infobase
    // again and expects them to be refused.
    tav->infobase->GetFileTransaction().Rollback();
    Srv_CloseInfobase(tav);
    // With each kind of access, opening must still succeed. Only the edit is refused, so the
    // infobase remains readable.
    for (const uint32_t access : {1, 2, 3}) {
      tav = Open(kName, access);
      ASSERT_EQ(result, 0) << error;
      EXPECT_EQ(Edit(tav), 1);
      EXPECT_THAT(error, HasSubstr("edited"));
      Srv_CloseInfobase(tav);
    }
    EXPECT_EQ(ReadAll(), before);
  }
}

// The target of the link contains only zeros. Lock files with this content are normally overwritten, because
// they have been damaged by a power failure.
TEST_F(ControlFilesTest, LinksDontAffectOtherFiles) {
  std::ofstream("home/rc") << std::string(2000, 0);
  for (const char* link : {"sent/Law.LCK", "sent/Law.000", "sent/.Law.tav.editor"}) {
    // "rc" exists, so following the link would overwrite it. "new" doesn't, so following the link
    // would create it. The targets are relative to the folder of the link, not to the current one.
    for (const char* target : {"rc", "new"}) {
      SCOPED_TRACE(link + std::string(" to ") + target);
      Srv_CloseInfobase(CreateSaved(kName));
      std::filesystem::create_symlink(std::string("../home/") + target, link);
      for (const uint32_t access : {2, 3}) {
        tagSRVTAV* tav = Open(kName, access);
        ASSERT_EQ(result, 0) << error;
        // Both outcomes of the edit are acceptable here. What counts is that neither the edit nor
        // the save reaches the target.
        if (Edit(tav) == 0) Commit(tav);
        Srv_CloseInfobase(tav);
      }
      EXPECT_EQ(std::filesystem::file_size("home/rc"), 2000u);
      EXPECT_FALSE(std::filesystem::exists("home/new"));
      // Removes the link itself, not its target, and does nothing if the engine has already
      // removed it.
      std::filesystem::remove(link);
    }
  }
}

// Ends the process when the first page is about to be overwritten.
struct CrashInSave : FailingDisk {
  CrashInSave() : FailingDisk(0, 0) {}
  int OnWrite(const std::string& path, uint64_t offset, const void*, size_t) override {
    // `_exit` runs no destructors, so the lock file and the undo file stay behind as after a
    // crash. A write at offset 4096 still goes through, but one at 8192 ends the process.
    if (path.ends_with(".tav") && offset >= 8192) _exit(1);
    return 0;
  }
};

TEST_F(ControlFilesTest, UsesOtherFoldersOnlyIfAllowed) {
  tagSRVTAV* tav = CreateSaved(kName);
  EXPECT_EQ(Srv_SetControlFilePaths(tav, "../home/Law", "../home/Law", &version, error), 0) << error;
  Srv_CloseInfobase(tav);
  enum { kEdit, kSave };
  // The steps share `tav`: kEdit assigns it and kSave uses it, so they must run in this order.
  platform::TestProcess other({[&] { return Edit(tav = Open(kName, 2)); },
                               [&] {
                                 const CrashInSave crash;
                                 return Srv_Commit(tav, nullptr, nullptr, &version, error);
                               }});
  EXPECT_EQ(other.RunStep(kEdit), 0);
  EXPECT_TRUE(std::filesystem::exists("home/Law.LCK"));
  // The process ends in the middle of this step and can't return a result, which RunStep reports
  // as an exception.
  EXPECT_THROW(other.RunStep(kSave), std::runtime_error);
  other.Kill();  // returns when the process has ended
  EXPECT_TRUE(std::filesystem::exists("home/Law.000"));

  const auto before = ReadAll();
  // Without this option, the folder is no longer allowed. Recovery must then be refused with a
  // message that names the missing setting, and the undo file must stay intact for a later
  // attempt.
  EXPECT_TRUE(common::DeleteOption(common::kUserRoot, "Software\\Brixa\\4\\Server", "ControlFolders"));
  Open(kName, 1);
  EXPECT_EQ(result, 1);
  EXPECT_THAT(error, HasMessage(msg::kCannotRecoverHere));
  EXPECT_THAT(error, HasSubstr("\nSoftware/Brixa/4/Server/ControlFolders/1 = " + folder_ + "/home"));
  EXPECT_EQ(ReadAll(), before);

  // The option deleted above was under the user root. An entry under the machine root must allow
  // the folder as well.
  ASSERT_TRUE(common::WriteOption(common::kMachineRoot, kFolders, "1", folder_ + "/home"));
  tav = Open(kName, 2);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Edit(tav), 0) << error;
  Commit(tav);
  Srv_CloseInfobase(tav);
  EXPECT_TRUE(std::filesystem::is_empty("home"));
}

// Like an infobase, a lock file contains the names of its own undo files.
TEST_F(ControlFilesTest, ForgedLockFileDoesntAffectOtherFiles) {
  Srv_CloseInfobase(CreateSaved(kName));
  tagSRVTAV* tav = Open(kName, 2);
  storage::CPageFileView& locks =
      storage::CPageFileView::Connect("sent/Law.LCK", storage::kLockFile, storage::kOpenWithoutItemLocks);
  const std::string log = "../home/rc.???";
  locks.SetControlFileMasks(nullptr, &log);
  locks.Disconnect(storage::kOpenWithoutItemLocks);

  // Records the names of files as they are created. It is declared after the forging, so it sees
  // only what taking the lock creates. If the forged mask were used, a name starting with "rc"
  // would appear.
  struct Created : FailingDisk {
    Created() : FailingDisk(0, 0) {}
    int OnCreate(const std::string& path) override {
      names.push_back(std::filesystem::path(path).filename());
      return 0;
    }
    std::vector<std::string> names;
  } created;
  storage::CALockFileScope scope(tav->infobase->GetFileTransaction());
  scope.Lock(storage::CBLockMisc::MakeLock("name"));
  scope.Commit();
  EXPECT_THAT(created.names, testing::UnorderedElementsAre("Law.000", "Law.U00"));
}

// Lock files and undo files contain names in plain text. Therefore, if the infobase is encrypted, only users
// who can write to it may read them.
TEST_F(ControlFilesTest, OnlyWritersCanReadFilesOfEncryptedInfobase) {
  const auto getPermissions = [](const std::string& path) {
    return static_cast<unsigned>(std::filesystem::status(path).permissions());
  };
  for (const uint32_t encryption : {0, 2}) {
    SCOPED_TRACE(encryption);
    // Starts over for each kind of encryption, because the unencrypted pass leaves an undo file
    // behind.
    std::filesystem::remove_all("sent");
    std::filesystem::create_directory("sent");
    tagTAVCREATEOPTIONSA createOptions = CreateOptions();
    createOptions.encryption = encryption;
    std::strcpy(createOptions.passPhrase, encryption ? "sesame" : "");
    Srv_CloseInfobase(CreateSaved(kName, &createOptions));
    std::filesystem::permissions(kName, std::filesystem::perms(0664));
    platform::TestProcess other({[&] {
      tagSRVTAV* tav = Open(kName, 2, createOptions.passPhrase);
      return RunForChanging(tav, &version, error, [](CInfobase& infobase) {
        infobase.GetFileTransaction().BackUpItemLocks({{22, 1, {1, 2, 3}}});
      });
    }});
    EXPECT_EQ(other.RunStep(0), 0);
    for (const char* name : {"sent/Law.LCK", "sent/Law.000"}) {
      // The infobase has 0664. If it is encrypted, others lose their read permission, which leaves
      // 0660; the group keeps its access because it can write.
      EXPECT_EQ(getPermissions(name), encryption ? 0660u : 0664u) << name;
      // Copied while the process still runs, because the first recovery below removes the
      // originals.
      std::filesystem::copy(name, std::string(name) + ".kept");
    }
    other.Kill();
    // The first round finds the files of the killed process, recovers and removes both. Then the
    // copies are put back, so the second round meets files that are out of date. It removes the
    // lock file, but the undo file only if the infobase is encrypted.
    for (const bool isRestored : {true, false}) {
      Srv_CloseInfobase(Open(kName, 2, createOptions.passPhrase));
      EXPECT_EQ(result, 0) << error;
      EXPECT_FALSE(std::filesystem::exists("sent/Law.LCK"));
      EXPECT_EQ(std::filesystem::exists("sent/Law.000"), !isRestored && encryption == 0) << isRestored;
      for (const char* name : {"sent/Law.LCK", "sent/Law.000"}) {
        if (isRestored) std::filesystem::rename(std::string(name) + ".kept", name);
      }
    }
  }
}

}  // namespace
}  // namespace engine
