// Tests links from an infobase on one CD to an infobase on another one.
#include <sched.h>
#include <sys/mount.h>

#include "reader/view/links/tests/link_fixture.h"

namespace reader::test {
namespace {

class Discs : public LinkTest {
 protected:
  static constexpr char kDrive[] = "/media/drive";

  // Only this process sees the mounted file systems, and they disappear when it exits.
  void SetUp() override {
    hasMedia_ = unshare(CLONE_NEWNS) == 0 &&
                mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                mount("tmpfs", "/media", "tmpfs", 0, nullptr) == 0;
    if (!hasMedia_) GTEST_SKIP() << "this user cannot mount";
    std::filesystem::create_directory(kDrive);
    { Book one("one.tav"), two("TWO.TAV"); }
  }
  void TearDown() override {
    if (hasMedia_) umount2("/media", MNT_DETACH);
  }

  static void Insert(const std::string& book) {
    ASSERT_EQ(mount("tmpfs", kDrive, "tmpfs", 0, nullptr), 0);
    std::filesystem::copy(book, kDrive);
    ASSERT_EQ(mount(nullptr, kDrive, nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
  }

  // Replaces the disc when the reader asks for another one. Unmounting fails if a file on the disc is still
  // open.
  static void ChangeTo(const std::string& book) {
    ExpectDialog(kMessageBox, [book](ZWND) {
      EXPECT_EQ(umount(kDrive), 0);
      Insert(book);
      PressAndReleaseKey(VK_RETURN);
    });
  }

  bool hasMedia_ = false;
};

TEST_F(Discs, ReleasesTheDiscAndAsksForTheOtherOne) {
  Insert("one.tav");
  Start(std::string(kDrive) + "/one.tav");
  RunCommand("New Window");
  Document_SetSelection(Text(), 4, 0, 4, 0);
  const Link link({.type = LinkType::kInterJump, .locator = "D:\\two.tav", .name = "d2"});

  ExpectMessageBox("Cancel");
  ExpectFileDialog("");
  EXPECT_FALSE(FollowLink(link));
  EXPECT_EQ(DescribePosition(), "one 4");

  ChangeTo("TWO.TAV");
  EXPECT_TRUE(FollowLink(link));
  EXPECT_EQ(DescribePosition(), "TWO 2");
  EXPECT_EQ(ViewSite_GetViews().size(), 1);

  ChangeTo("one.tav");
  RunCommand("Go Back");
  EXPECT_EQ(DescribePosition(), "one 4");
}

TEST_F(Discs, AsksOnceAboutChangesOnAUsbDrive) {
  ASSERT_EQ(mount("tmpfs", kDrive, "tmpfs", 0, nullptr), 0);
  std::filesystem::copy("one.tav", kDrive);
  Start(std::string(kDrive) + "/one.tav");
  TypeCharacters("new");
  ExpectMessageBox("No");
  ChangeTo("TWO.TAV");
  EXPECT_TRUE(FollowLink({{.type = LinkType::kInterJump, .locator = "D:\\two.tav", .name = "d2"}}));
  EXPECT_EQ(DescribePosition(), "TWO 2");
}

TEST_F(Discs, FindsFoldersOnAUsbDriveThatIsMountedElsewhere) {
  const auto insert = [](const std::string& drive, const char* book) {
    std::filesystem::create_directory(drive);
    ASSERT_EQ(mount("tmpfs", drive.c_str(), "tmpfs", 0, nullptr), 0);
    std::filesystem::create_directory(drive + "/Books");
    std::filesystem::copy(book, drive + "/Books");
  };
  insert(kDrive, "one.tav");
  Start(std::string(kDrive) + "/Books/one.tav");
  ExpectDialog(kMessageBox, [&](ZWND) {
    EXPECT_EQ(umount(kDrive), 0);
    insert("/media/other", "TWO.TAV");
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_TRUE(FollowLink({{.type = LinkType::kInterJump, .locator = "two.tav", .name = "d2"}}));
  EXPECT_EQ(DescribePosition(), "TWO 2");
}

}  // namespace
}  // namespace reader::test
