#include "platform/user_and_machine_settings.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace platform {
namespace {

class SettingsTest : public TestFolder {
 protected:
  SettingsTest() { setenv("BRIXA_SETTINGS", (folder_ + "/below/it").c_str(), 1); }
};

TEST_F(SettingsTest, KeepsAnyNameAndText) {
  const SettingsKey unusualKey = {"Software", "a/b=c\\d e ", "\x80\xDB\n"};
  const std::string text = std::string(" x = \\n\r\n\0 ", 11);
  ASSERT_TRUE(ChangeSettings(SettingsRoot::kUser, {{unusualKey, text}, {{"Software", "b"}, ""}}));
  EXPECT_EQ(ReadSetting(SettingsRoot::kUser, unusualKey), text);
  EXPECT_EQ(ReadSetting(SettingsRoot::kUser, {"SOFTWARE", "B"}), "");
  EXPECT_EQ(ReadSetting(SettingsRoot::kUser, {"Software"}), std::nullopt);
  EXPECT_EQ(ReadSetting(SettingsRoot::kMachine, unusualKey), std::nullopt);
  EXPECT_THAT(ListSettings(SettingsRoot::kUser, {"software"}),
              testing::ElementsAre(testing::Pair("a/b=c\\d e ", std::nullopt), testing::Pair("b", "")));
  ASSERT_TRUE(ChangeSettings(SettingsRoot::kUser, {{{"Software", unusualKey[1]}, std::nullopt}}));
  EXPECT_EQ(ReadSetting(SettingsRoot::kUser, unusualKey), std::nullopt);
}

TEST_F(SettingsTest, SimultaneousWritersLoseNothing) {
  constexpr int kEach = 40;
  auto writes = [](const char* name) {
    return [name] {
      bool all = true;
      for (int i = 0; i < kEach; ++i) {
        all &= ChangeSettings(SettingsRoot::kMachine, {{{name, std::to_string(i)}, std::to_string(i)}});
      }
      return static_cast<int>(all);
    };
  };
  TestProcess a({writes("a")}), b({writes("b")});
  a.StartStep(0);
  b.StartStep(0);
  EXPECT_TRUE(writes("c")());
  EXPECT_TRUE(a.WaitForResult() && b.WaitForResult());
  for (const char* name : {"a", "b", "c"}) {
    EXPECT_EQ(ListSettings(SettingsRoot::kMachine, {name}).size(), static_cast<size_t>(kEach));
  }
}

TEST_F(SettingsTest, KeepsLinkToSettingsFile) {
  const std::string link = folder_ + "/below/it/user.txt";
  std::filesystem::create_directories(folder_ + "/below/it");
  std::filesystem::create_symlink("../../mine", link);
  for (const char* text : {"1", "2"}) {
    ASSERT_TRUE(ChangeSettings(SettingsRoot::kUser, {{{"a"}, text}}));
    EXPECT_EQ(ReadSetting(SettingsRoot::kUser, {"a"}), text);
    EXPECT_TRUE(std::filesystem::is_symlink(link) && std::filesystem::is_regular_file(folder_ + "/mine"));
  }
}

TEST_F(SettingsTest, AllUsersCanReadMachineSettings) {
  const mode_t before = umask(077);
  EXPECT_TRUE(ChangeSettings(SettingsRoot::kMachine, {{{"a"}, "1"}}));
  umask(before);
  struct stat status = {};
  stat((folder_ + "/below/it/machine.txt").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0644u);
}

TEST_F(SettingsTest, RemainsReadableAfterFailedWrite) {
  ASSERT_TRUE(ChangeSettings(SettingsRoot::kUser, {{{"a"}, "1"}}));
  std::filesystem::create_directories(folder_ + "/below/it/user.txt.new/full");
  EXPECT_FALSE(ChangeSettings(SettingsRoot::kUser, {{{"a"}, "2"}}));
  EXPECT_EQ(ReadSetting(SettingsRoot::kUser, {"a"}), "1");
}

}  // namespace
}  // namespace platform
