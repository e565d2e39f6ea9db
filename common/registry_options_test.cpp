#include "common/registry_options.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "common/memory_budget.h"
#include "platform/dynamic_library_loading.h"
#include "platform/process_memory_limits.h"
#include "platform/test_folder.h"

namespace common {
namespace {

constexpr char kPath[] = "Software\\Brixa\\4\\Server\\Tests\\";

class OptionsTest : public platform::TestFolder {
 protected:
  static std::string List(uint32_t roots, std::string_view path) {
    std::string list, name, value;
    for (CRegistryIterator i(roots, path); i.GetName(&name, &value); ++i) list += name + '=' + value + ';';
    return list;
  }
};

TEST_F(OptionsTest, EscapesAndUnescapesNames) {
  const std::pair<const char*, const char*> cases[] = {
      {"My Module #1", "My_Module_##1"},
      {"*.tav?", "#0.tav#1"},
      {"\x81", "#4#"},
      {"\xE9", "#3j"},
      {"\t", "#2)"},
      {"a_b", "a#_b"},
  };
  for (const auto& [name, escaped] : cases) EXPECT_EQ(EscapeOptionName(name), escaped);
  for (int i = 1; i < 256; ++i) {
    const std::string name = "a" + std::string(1, static_cast<char>(i)) + "b";
    EXPECT_EQ(UnescapeOptionName(EscapeOptionName(name)), name) << i;
  }
  // The escaped form of this name contains a backslash.
  ASSERT_TRUE(WriteOption(kUserRoot, kPath, "\xDB module", "x.dll"));
  EXPECT_EQ(List(kBothRoots, kPath), "\xDB module=x.dll;");
}

TEST_F(OptionsTest, UserOptionsOverrideInstallation) {
  ASSERT_TRUE(WriteOptions(kMachineRoot, {{kPath, "b", "machine"}, {kPath, "c", "machine"}}));
  EXPECT_TRUE(WriteOption(kBothRoots, kPath, "d", "where the key is"));
  EXPECT_EQ(ReadOption(kUserRoot, kPath, "d"), std::nullopt);
  ASSERT_TRUE(WriteOption(kUserRoot, kPath, "B", "user"));
  EXPECT_TRUE(WriteOption(kBothRoots, kPath, "z", "user"));
  EXPECT_EQ(ReadOption(kBothRoots, kPath, "b"), "user");
  EXPECT_EQ(ReadOption(kMachineRoot, kPath, "b"), "machine");
  EXPECT_EQ(List(kBothRoots, kPath), "B=user;z=user;c=machine;d=where the key is;");

  EXPECT_FALSE(DeleteOption(kBothRoots, kPath, ""));
  EXPECT_FALSE(DeleteOption(kBothRoots, kPath, "none"));
  EXPECT_TRUE(DeleteOption(kBothRoots, kPath, "b"));
  EXPECT_EQ(List(kBothRoots, kPath), "z=user;c=machine;d=where the key is;");
}

TEST_F(OptionsTest, MemoryLimitCanBeConfigured) {
  const uint64_t physicalMemory = platform::GetPhysicalMemory();
  EXPECT_LE(HpMaxProcessPhysicalRAM(), uint64_t{1} << 30);
  ASSERT_TRUE(WriteOption(kMachineRoot, "Software\\Brixa", "MaxRAMUsage", "50000000"));
  EXPECT_EQ(HpMaxProcessPhysicalRAM(), 50000000u);
  ASSERT_TRUE(WriteOption(kMachineRoot, "Software\\Brixa", "MaxRAMUsage", "99999999999999"));
  EXPECT_EQ(HpMaxProcessPhysicalRAM(), physicalMemory);
}

// If the folder of a program contains a file "Brixa4.PRX", the program stores its settings under the name in
// this file. To test this, create such a file next to a copy of the test program, and run the next test in
// this copy.
TEST_F(OptionsTest, UsesNameFromFileNextToProgram) {
  std::string folder = testing::TempDir() + "program_XXXXXX";  // programs can be started from this folder,
                                                               // which isn't true for every temporary folder
  ASSERT_TRUE(mkdtemp(folder.data()));
  const std::string program = folder + "/program";
  std::filesystem::copy_file(platform::GetProgramPath(), program);
  std::ofstream(folder + "/brixa4.prx") << "  Qelvo Media 2001.";
  setenv("OPTIONS_OWN_ROOT", "1", 1);
  EXPECT_EQ(system((program + " --gtest_filter=OptionsOwnRoot.Writes > /dev/null").c_str()), 0);
  unsetenv("OPTIONS_OWN_ROOT");
  std::filesystem::remove_all(folder);
  EXPECT_EQ(platform::ReadSetting(platform::SettingsRoot::kUser, {"Software", "Qelvo Media 2001", "4", "a"}),
            "1");
  EXPECT_EQ(ReadOption(kBothRoots, "Software\\Brixa\\4", "a"), std::nullopt);
}

TEST(OptionsOwnRoot, Writes) {
  if (!getenv("OPTIONS_OWN_ROOT")) return;
  ASSERT_TRUE(WriteOption(kUserRoot, "software\\brixa\\4", "a", "1"));
  EXPECT_EQ(ReadOption(kBothRoots, "Software\\Brixa\\4", "a"), "1");
}

}  // namespace
}  // namespace common
