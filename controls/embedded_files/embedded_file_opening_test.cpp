/*
 * Tests how stored names are cleaned, and drives the exported functions through their dialogs.
 * Each expected dialog is registered before the call that shows it, because the call returns only
 * after the dialog has been answered. Launched programs are either recorded or replaced by a
 * script that fails.
 */
#include "controls/embedded_file_opening_api.h"

#include <fstream>

#include "controls/base/library_startup.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_program_recorder.h"

namespace controls {
namespace {

using namespace desk;
using namespace desk::test;
using namespace std::string_literals;

TEST(SafeFileName, ContainsNoFolder) {
  // In "../.." only ".." follows the last slash, and both dots are dropped as leading ones, which
  // leaves the fallback "data". In ".\n.bash\trc" the second dot still counts as leading, because
  // nothing has been kept before it. The byte E4 must survive although it is negative where char
  // is signed.
  const std::pair<const char*, const char*> kCases[] = {{"C:\\a/b\\c.txt", "c.txt"},
                                                        {"../..", "data"},
                                                        {"a/", "data"},
                                                        {".\n.bash\trc", "bashrc"},
                                                        {"\xE4.a", "\xE4.a"}};
  for (const auto& [stored, safe] : kCases) EXPECT_EQ(MakeSafeFileName(stored), safe);
}

using OpenFileTest = DeskTest;

TEST_F(OpenFileTest, AsksUserAndOnlySavesPrograms) {
  constexpr int kDialog = 150, kOpen = 120, kSaveAs = 121;
  ASSERT_EQ(StartLibrary(0x409, {}), ZRCTRL_OK);
  platform::ProgramRecorder programs;
  std::ofstream("letter.txt") << "Dear Sir";
  // The name looks like plain text, so only the first two characters reveal the script. The
  // content is 10 bytes long, which the size of the copy is compared with below.
  std::ofstream("script.txt") << "#!/bin/sh\n";

  // Enter is pressed without choosing a button, which must cancel.
  ExpectDialog(kDialog, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  EXPECT_EQ(ZrCtrl_OpenFile(nullptr, "letter.txt"), ZRCTRL_CANCELLED);
  ExpectDialog(kDialog, [&](ZWND dialog) { ClickControl(dialog, kOpen); });
  EXPECT_EQ(ZrCtrl_OpenFile(nullptr, "letter.txt"), ZRCTRL_OK);

  ExpectDialog(kDialog, [&](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kOpen));
    SavePng(dialog, "open_file");
    ClickControl(dialog, kSaveAs);
  });
  ExpectFileDialog(folder_ + "/copy");
  EXPECT_EQ(ZrCtrl_OpenFile(nullptr, "script.txt"), ZRCTRL_OK);
  EXPECT_EQ(std::filesystem::file_size("copy"), 10u);
  EXPECT_EQ(ZrCtrl_OpenFile(nullptr, "missing"), ZRCTRL_FAILED);

  // The test uses a null infobase as one that doesn't grant the right to export.
  tagTAV* const withoutRights = nullptr;
  ExpectDialog(kDialog, [&](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kSaveAs));
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(ZrCtrl_OpenStoredFile(nullptr, withoutRights, "letter.txt"), ZRCTRL_CANCELLED);
  // No dialog is expected here, because a program that can't be saved is refused before the user
  // is asked.
  EXPECT_EQ(ZrCtrl_OpenStoredFile(nullptr, withoutRights, "script.txt"), ZRCTRL_FAILED);
  // Of all the calls above, only the click on Open may have launched something. The path is
  // absolute although a relative one was given.
  EXPECT_EQ(programs.TakeCalls(), std::vector{"xdg-open|" + folder_ + "/letter.txt"});
  StopLibrary();
}

TEST_F(OpenFileTest, ReportsLaterThatNoProgramOpensFile) {
  ASSERT_EQ(StartLibrary(0x409, {}), ZRCTRL_OK);
  std::ofstream("letter.txt") << "Dear Sir";
  // The delay keeps the script running while the launch is being judged, so the call below
  // succeeds and the failure shows only later.
  std::ofstream("xdg-open") << "#!/bin/sh\nsleep 0.1\nexit 4\n";
  std::filesystem::permissions("xdg-open", std::filesystem::perms::owner_all);
  // Copies the value, because setenv may invalidate the pointer that getenv returns.
  const std::string path = getenv("PATH");
  setenv("PATH", (folder_ + ':' + path).c_str(), true);
  ExpectDialog(150, [](ZWND dialog) { ClickControl(dialog, 120); });
  EXPECT_EQ(ZrCtrl_OpenFile(nullptr, "letter.txt"), ZRCTRL_OK);
  setenv("PATH", path.c_str(), true);

  bool isReported = false;
  ExpectDialog(kMessageBox, [&](ZWND) {
    isReported = true;
    PressAndReleaseKey(VK_RETURN);
  });
  // The message box appears only while the message loop runs, so the test has to run it.
  EXPECT_TRUE(Loop_RunUntil([&] { return isReported; }));
  StopLibrary();
}

}  // namespace
}  // namespace controls
