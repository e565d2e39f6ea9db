/*
 * Tests how an interrupted save is undone and how several undo files are ranked. Each test logs
 * old content to an undo file, changes some of the infobase as a save would, stops there, and then
 * calls the recovery methods directly. Content must be logged before it is overwritten, because
 * logging copies what the file contains at that moment.
 */
#include "engine/storage/infobase_file/test_infobase.h"

namespace storage {
namespace {

// The parameter tells whether the infobase is encrypted.
class RestoreTest : public PageFileTest, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    security_ = MakeEncryptionInfo(GetParam() ? 2 : 0, "Sesame");
    Create(10, &security_);
    if (GetParam()) {
      OpenWithPassPhrase(file_, "Sesame");
    } else {
      file_.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    }
    std::ofstream("x") << "";
    backup_.Create("Law.???", {file_.GetIdentity(), 2},
                   {kInfobaseName, [](uint8_t) { return false; }, [] {}});
  }
  void Log(uint32_t number) {
    Page page;
    file_.ReadPage(number, page.data());
    file_.BackUpPage(number, page.data(), backup_);
  }
  // Pages start with their own number as fill and with stamp 1, so an untouched page 6 has fill 6.
  void ExpectPage(uint32_t number, uint8_t fill, uint32_t stamp) {
    Page page;
    file_.ReadPage(number, page.data());
    EXPECT_EQ(page[100], fill) << number;
    EXPECT_EQ(GetStamp(page.data()), stamp) << number;
  }
  ENCRYPTIONINFO security_;
  PageFile file_;
  CBackupFile backup_;
};

TEST_P(RestoreTest, RestoresOldestImagesUnderNewVersion) {
  Log(4);
  Log(5);
  file_.WritePage(4, MakePage(44, 2).data());
  // The page has changed since it was first logged. Only the first image counts.
  Log(4);
  file_.BackUpTitle(backup_);
  file_.SetTitle("Something else");
  file_.BackUpTransData(backup_);
  TransData data = file_.GetTransData();
  data.version = 2;
  data.stamps[4] = 2;
  data.roots.addresses[1] = 4;
  file_.WriteFirstTransData(data);

  // The undo file contains version 1 and the header version 2, so the restored version is max(1 +
  // 1, 2, 1) + 1 = 3.
  file_.RestoreFromBackup(backup_);
  data = file_.GetTransData();
  EXPECT_GT(data.version, 2u) << "somebody may have read the undone version 2";
  EXPECT_EQ(data.stamps[4], data.version);
  EXPECT_EQ(data.stamps[5], 0);
  EXPECT_TRUE(data.roots.addresses.empty());
  EXPECT_FALSE(file_.IsTransDataCopied()) << "the old copy must be kept until the save is marked as undone";
  ExpectPage(4, 4, data.version);
  // Page 5 was logged but not changed. It is still written back with the new stamp, while its
  // entry in `stamps` stays 0.
  ExpectPage(5, 5, data.version);
  ExpectPage(6, 6, 1);
  EXPECT_EQ(file_.GetTitle(), "The law");
  // Undo the save a second time, as after a crash in the middle of a recovery.
  file_.RestoreFromBackup(backup_);
  // The first copy still differs from the logged data, so the second recovery raises the version
  // again, and `data` is outdated.
  ExpectPage(4, 4, file_.GetTransData().version);
}

TEST_P(RestoreTest, KeepsVersionIfHeaderWasNotWritten) {
  Log(4);
  file_.WritePage(4, MakePage(44, 2).data());
  file_.BackUpTransData(backup_);
  // The first copy equals the logged data, so the page is restored without a new stamp.
  file_.RestoreFromBackup(backup_);
  EXPECT_EQ(file_.GetTransData().version, 1u);
  ExpectPage(4, 4, 1);
}

TEST_P(RestoreTest, NeedsValidImagesOnlyForOverwrittenPages) {
  Log(4);
  file_.BackUpTransData(backup_);
  // Write the records now, or the image might reach the file after the zeros and replace them.
  backup_.WriteBufferedRecords();
  const std::vector<uint8_t> zeros(4000);
  {
    // Overwrite a part of the image, as if it had not reached the disk.
    CEZFile undo;
    ASSERT_EQ(undo.TryOpen(platform::kOpenWrite | platform::kOpenShared, "Law.000"), 0);
    undo.WriteAt(120, zeros.data(), zeros.size());
  }
  // The damaged image is ignored, because page 4 still has stamp 1, which is not newer than the
  // logged version.
  file_.RestoreFromBackup(backup_);
  ExpectPage(4, 4, 1);
  // With stamp 2 the page is newer than the logged version, so the damaged image is now needed and
  // the recovery must fail.
  file_.WritePage(4, MakePage(44, 2).data());
  ExpectError(1, "contains invalid data", [&] { file_.RestoreFromBackup(backup_); });
}

// After several interrupted saves, there can be several undo files.
TEST_P(RestoreTest, UndoFileOfLastSaveHasHighestRank) {
  CBackupFile second, third;
  const auto beginSave = [this](CBackupFile& undo, std::initializer_list<uint32_t> pages) {
    // `SetUp` has already created `backup_`, so only the other two are created here.
    if (!undo.IsOpen())
      undo.Create("Law.???", {file_.GetIdentity(), 2}, {kInfobaseName, [](uint8_t) { return true; }, [] {}});
    Page page;
    for (const uint32_t number : pages) {
      file_.ReadPage(number, page.data());
      file_.BackUpPage(number, page.data(), undo);
    }
    file_.BackUpTransData(undo);
  };
  beginSave(backup_, {4, 5});
  beginSave(second, {6});
  file_.WritePage(6, MakePage(66, 2).data());
  // Both undo files match the first copy, so the number of changed pages decides: 0 against 1.
  EXPECT_LT(file_.RankBackup(backup_), file_.RankBackup(second)) << "only page 6 has changed";

  TransData data = file_.GetTransData();
  data.version = 2;
  // Only the first copy gets version 2, so `second` now matches just the second copy. `third` logs
  // version 2 and ranks higher, although its page 7 has not changed.
  file_.WriteFirstTransData(data);
  beginSave(third, {7});
  EXPECT_LT(file_.RankBackup(second), file_.RankBackup(third)) << "the second save was complete";
}

INSTANTIATE_TEST_SUITE_P(, RestoreTest, testing::Bool(),
                         [](auto& info) { return info.param ? "Encrypted" : "Plain"; });

}  // namespace
}  // namespace storage
