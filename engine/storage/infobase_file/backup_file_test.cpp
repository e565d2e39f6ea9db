#include "engine/storage/infobase_file/backup_file.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "common/exception.h"
#include "platform/error_text.h"
#include "platform/test_folder.h"

namespace storage {
namespace {

const CBackupFile::Owner kOwner{{0x1122334455667788, 0x99}, 7};
constexpr uint32_t kPages = 100;

class BackupFileTest : public platform::TestFolder {
 protected:
  void SetUp() override { std::ofstream("Law.tav") << "infobase"; }
  CBackupFile::Infobase MakeInfobase() {
    return {"Law.tav", [this](uint8_t number) { return usedNumbers_.contains(number); },
            [this] { ++flushes_; }};
  }
  uint8_t Create(CBackupFile& file, const CBackupFile::Owner& owner = kOwner, const char* mask = "Law.???") {
    return file.Create(mask, owner, MakeInfobase());
  }
  static std::vector<uint8_t> Bytes(size_t count, uint8_t value) {
    return std::vector<uint8_t>(count, value);
  }
  static std::string Read(CBackupFile& file, uint16_t lowest, uint16_t highest) {
    std::string text;
    file.Read(CBackupFile::kFirstRecord, kPages, lowest, highest, [&](const CBackupFile::Record& record) {
      text += std::to_string(record.kind) + ":" + std::to_string(record.number) + "=" +
              std::to_string(record.data.size()) + "x" + std::to_string(record.data[0]) + " ";
    });
    return text;
  }
  std::set<uint8_t> usedNumbers_;
  int flushes_ = 0;
};

TEST_F(BackupFileTest, ReadsRecordsInOrder) {
  CBackupFile file;
  const uint8_t number = Create(file);
  file.Write(kOldPage, 5, Bytes(4096, 1));
  file.Write(22, 0, Bytes(30, 2));
  file.Write(kOldTransData, 0, Bytes(1024, 3));
  file.Write(kOldPage, 5, Bytes(4096, 4));
  file.Flush();
  EXPECT_EQ(Read(file, 16, 32), "22:0=30x2 ");
  const std::string images = "1:5=4096x1 2:0=1024x3 1:5=4096x4 ";
  EXPECT_EQ(Read(file, 0, 15), images);
  file.Close();

  CBackupFile again;
  again.Open("Law.???", number, kOwner);
  EXPECT_EQ(Read(again, 0, 15), images);
  // This record has the same length as the one that it replaces. The old records after it must not appear
  // again.
  again.SetPos(CBackupFile::kFirstRecord);
  again.Write(23, 1, Bytes(4096, 5));
  again.WriteBufferedRecords();
  again.Close();
  again.Open("Law.???", number, kOwner);
  EXPECT_EQ(Read(again, 0, 32), "23:1=4096x5 ");
}

TEST_F(BackupFileTest, StopsAtInvalidRecord) {
  struct Case {
    uint16_t kind;
    uint32_t number;
    size_t length;
  };
  const Case cases[] = {{1, 1, 4096}, {1, kPages, 4096}, {1, 9, 4095}, {2, 0, 1000}, {3, 0, 65},
                        {4, 0, 143},  {5, 0, 10},        {15, 0, 8},   {24, 0, 8},   {16, 0, 4097}};
  for (const Case& wrong : cases) {
    CBackupFile file;
    Create(file);
    file.Write(kOldPage, 2, Bytes(4096, 1));
    file.Write(wrong.kind, wrong.number, Bytes(wrong.length, 2));
    file.Write(kOldPage, 3, Bytes(4096, 3));
    EXPECT_EQ(Read(file, 0, 32), "1:2=4096x1 ") << wrong.kind << ' ' << wrong.number << ' ' << wrong.length;
    file.Delete();
  }
  // A file that was truncated in the middle of a record.
  CBackupFile file;
  const uint8_t number = Create(file);
  file.Write(kOldPage, 2, Bytes(4096, 1));
  file.Write(kOldPage, 3, Bytes(4096, 1));
  file.WriteBufferedRecords();
  file.Close();
  std::filesystem::resize_file("Law.000", 100 + 2 * 4108 - 1);
  file.Open("Law.???", number, kOwner);
  EXPECT_EQ(Read(file, 0, 32), "1:2=4096x1 ");
}

TEST_F(BackupFileTest, SkipsNumbersInUseAndReplacesOrphans) {
  CBackupFile first, second, third;
  EXPECT_EQ(Create(first), 0);
  EXPECT_EQ(Create(second), 1);  // number 0 belongs to an open file
  first.Close();
  usedNumbers_ = {0, 1};
  flushes_ = 0;
  EXPECT_EQ(Create(third), 2);  // a crashed user in the user table still has number 0
  EXPECT_EQ(flushes_, 0);
  usedNumbers_ = {1, 2};
  EXPECT_EQ(Create(first), 0);  // no user in the table has number 0 any more
  EXPECT_EQ(flushes_, 1);

  std::ofstream("Law.003")
      << "a letter to somebody, more than a hundred characters long, which has nothing to do "
         "with the infobase beside it";
  std::ofstream("Law.004") << "";
  std::ofstream("Law.005") << std::string(5000, '\0');
  CBackupFile foreign, fourth, fifth;
  EXPECT_EQ(Create(foreign, {{1, 2}, 7}, "Law.00?"), 4);
  EXPECT_EQ(Create(fourth), 5);
  foreign.Close();
  EXPECT_EQ(Create(fifth), 6);  // number 4 belongs to another infobase
  EXPECT_GT(std::filesystem::file_size("Law.003"), 100u);
}

TEST_F(BackupFileTest, SkipsUnreadableFile) {
  struct DamagedVolume final : platform::FileJournal {
    int OnCreate(const std::string& path) override {
      return path.ends_with(".000") ? platform::ErrorFromErrno(EUCLEAN) : 0;
    }
  } volume;
  platform::SetFileJournal(&volume);
  CBackupFile file;
  EXPECT_EQ(Create(file), 1);
  platform::SetFileJournal(nullptr);
}

// Another user who may write in the folder keeps replacing an orphaned undo file with a link to another file.
TEST_F(BackupFileTest, NeverDeletesFileBehindLink) {
  std::ofstream("precious") << std::string(1000, 0);  // zeros, as in an undo file after a power loss
  std::filesystem::create_symlink("precious", "link");
  std::atomic<bool> isOver = false;
  std::thread attacker([&isOver] {
    while (!isOver) renameat2(AT_FDCWD, "link", AT_FDCWD, "Law.000", RENAME_EXCHANGE);
  });
  for (int i = 0; i < 3000 && std::filesystem::exists("precious"); ++i) {
    std::ofstream("Law.new");
    renameat2(AT_FDCWD, "Law.new", AT_FDCWD, "Law.000", RENAME_NOREPLACE);
    CBackupFile::DeleteOrphans("Law.???", kOwner, MakeInfobase());
  }
  isOver = true;
  attacker.join();
  EXPECT_TRUE(std::filesystem::exists("precious"));
}

// An infobase and its copy have the same IDs, and their names are similar in this test. Only the mark in an
// undo file shows to which of them it belongs.
TEST_F(BackupFileTest, KeepsUndoFilesOfCopiedInfobase) {
  CBackupFile::Owner original = kOwner, copy = kOwner;
  original.mark = HashFileName("Law.tav");
  copy.mark = HashFileName("Law.bak");
  CBackupFile file;
  EXPECT_EQ(Create(file, original), 0);
  file.Close();  // as if its user had crashed during a save
  EXPECT_EQ(Create(file, copy), 1);
  EXPECT_FALSE(file.Find("Law.???", 0, copy));
  file.Open("Law.???", 0, copy);  // the copy was made after the crash, so it needs the same undo file
  file.Delete();
  EXPECT_TRUE(file.Find("Law.???", 0, original));
}

TEST_F(BackupFileTest, FailsIfNoFileCanBeCreated) {
  CBackupFile first, second;
  EXPECT_EQ(Create(first, kOwner, "Law.log"), 0);
  EXPECT_THROW(Create(second, kOwner, "Law.log"), common::CException);
  EXPECT_THROW(Create(second, kOwner, "nowhere/Law.???"), common::CException);
}

TEST_F(BackupFileTest, OpensOnlyFileOfOwner) {
  CBackupFile file;
  Create(file);
  file.Close();
  std::ofstream("Law.001") << std::string(200, '\0');
  CBackupFile::Owner otherSlot = kOwner, otherReplica = kOwner;
  otherSlot.slot = 8;
  otherReplica.infobase.replica = 1;
  EXPECT_TRUE(file.Find("Law.???", 0, kOwner));
  EXPECT_FALSE(file.Find("Law.???", 0, otherSlot));
  EXPECT_FALSE(file.Find("Law.???", 0, otherReplica));
  EXPECT_FALSE(file.Find("Law.???", 1, kOwner));
  EXPECT_FALSE(file.Find("Law.???", 2, kOwner));
  EXPECT_THROW(file.Open("Law.???", 0, otherSlot), common::CException);
  EXPECT_THROW(file.Open("Law.???", 1, kOwner), common::CException);
}

}  // namespace
}  // namespace storage
