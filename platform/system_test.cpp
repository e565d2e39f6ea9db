/*
 * Checks services that depend on the system: code pages, loading of modules, clocks, names, random
 * bytes and memory. Several tests use the real environment, such as a built module, environment
 * variables and /proc.
 */
#include <gtest/gtest.h>
#include <fstream>

#include <cstdlib>

#include "platform/clock.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "platform/process_memory_limits.h"
#include "platform/random_bytes.h"
#include "platform/test_folder.h"
#include "platform/user_and_computer_name.h"

namespace platform {
namespace {

TEST(CodePage, ConvertsEveryCharacterAndBack) {
  std::string all;
  for (int i = 0; i < 256; ++i) all += static_cast<char>(i);
  EXPECT_EQ(FromUtf8(ToUtf8(all)), all);
  EXPECT_EQ(ToUtf8("\x80 \xFC\x9F"), "€ üŸ");
  // Each faulty or unknown sequence gives one question mark: a lone lead byte, a truncated
  // character, an overlong zero and an emoji that the code page lacks.
  EXPECT_EQ(FromUtf8("Ω \xC3 \xE2\x82 \xC0\x80 😀."), "? ? ? ? ?.");
}

TEST(Module, IsFoundByWindowsName) {
  EXPECT_EQ(MakeModuleFileName("TavSrv4.dll"), "tavsrv4.so");
  void* module = LoadModule("TAVENU4.DLL");
  ASSERT_TRUE(module) << GetModuleError();
  EXPECT_TRUE(std::filesystem::equivalent(GetModulePath(module), GetBuildPath("bin/tavenu4.so")));
  EXPECT_TRUE(FindModuleProcedure(module, kFindResource));
  EXPECT_FALSE(FindModuleProcedure(module, "Nothing"));
  FreeModule(module);
  EXPECT_FALSE(LoadModule("tavxyz4.dll"));
  // A module that doesn't exist isn't an error with a text, unlike the broken file in the next
  // test.
  EXPECT_EQ(GetModuleError(), "");
  EXPECT_FALSE(LoadModule("/nowhere/tavenu4.dll"));
}

TEST(Module, PrintsWhyItCannotBeLoadedIfRequested) {
  // The process number keeps test runs at the same time apart.
  const std::string path = testing::TempDir() + "broken" + std::to_string(getpid()) + ".so";
  std::ofstream(path) << "no library";
  setenv("BRIXA_TRACE", "1", 1);
  testing::internal::CaptureStderr();
  EXPECT_FALSE(LoadModule(path));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), GetModuleError() + "\n");
  unsetenv("BRIXA_TRACE");
  std::filesystem::remove(path);
}

TEST(System, ReportsUserDateAndMemory) {
  const uint64_t milliseconds = GetMonotonicMilliseconds(), microseconds = GetMonotonicMicroseconds();
  EXPECT_NEAR(static_cast<double>(microseconds / 1000), static_cast<double>(milliseconds), 1000);
  setenv("TZ", "UTC", 1);
  EXPECT_GE(GetDate().year, 2024u);
  EXPECT_FALSE(GetComputerName().empty());
  EXPECT_FALSE(GetUserName().empty());
  EXPECT_GT(GetPhysicalMemory(), 1u << 26);
  uint64_t a = 0, b = 0;
  EXPECT_TRUE(FillRandomBytes(&a, sizeof a) && FillRandomBytes(&b, sizeof b));
  // Two equal values of 64 random bits are practically impossible.
  EXPECT_NE(a, b);
}

#ifndef __SANITIZE_ADDRESS__
TEST(Memory, ReleasesFreeBlocksBetweenUsedOnes) {
  const auto resident = [] {
    uint64_t all = 0, pages = 0;
    // The second number is the count of resident pages.
    std::ifstream("/proc/self/statm") >> all >> pages;
    return pages * 4096;
  };
  constexpr size_t kBlocks = 20000, kSize = 10000;
  std::vector<std::string> freed(kBlocks), kept(kBlocks);
  // Alternates large and small blocks, so the freed memory lies between used blocks and not just
  // at the end of the heap.
  for (size_t i = 0; i < kBlocks; ++i) {
    freed[i].assign(kSize, 'x');
    kept[i].assign(100, 'x');
  }
  const uint64_t before = resident();
  freed.clear();
  ReleaseFreeMemory();
  // At least a quarter of the 200 MB must be gone. The sum avoids a difference of unsigned
  // numbers, which would wrap if memory had grown.
  EXPECT_LT(resident() + kBlocks * kSize / 4, before);
}
#endif

}  // namespace
}  // namespace platform
