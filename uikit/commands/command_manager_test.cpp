/*
 * Tests the command table through its public functions: lookup and removal in one test, and the
 * way changed texts travel to the settings and back in the other. Both tests share the
 * process-wide table, so the fixture clears it after each one.
 */
#include "uikit/commands/command_manager.h"

#include <gmock/gmock.h>

#include <list>

#include "platform/test_folder.h"

namespace uikit {
namespace {

class Commands : public platform::TestFolder {
 protected:
  ~Commands() override { CmdMgr_Destroy(); }

  int32_t Register(const char* category, const char* name, const char* texts = "") {
    // Texts are passed as pointers instead of resource numbers, so no module is needed. The table
    // keeps the record's address, and a `std::list` doesn't move its elements when it grows.
    records_.push_back(
        {.lpszCategory = category, .lpszName = name, .uStringID = reinterpret_cast<uintptr_t>(texts)});
    return CmdMgr_RegisterCommand(&records_.back(), nullptr);
  }

  std::list<tagZRCMDINFOA> records_;
  const Key key_{KeyRoot::kUser, "Software\\Test"};
};

TEST_F(Commands, CanBeFoundByIdNameAndCategory) {
  EXPECT_EQ(Register("tools", "Zoom"), 5509);
  EXPECT_EQ(Register("ImportURL", "Import URL"), 5008);
  EXPECT_EQ(Register("Edit", "zOOM"), -1);
  EXPECT_EQ(Register("Tools", "about"), 5510);
  EXPECT_EQ(CmdMgr_GetCommandID("ABOUT"), 5510);
  EXPECT_THAT(CmdMgr_EnumCategories(), testing::ElementsAre("ImportURL", "tools"));
  EXPECT_THAT(CmdMgr_EnumCommands("TOOLS"), testing::ElementsAre(&records_.back(), &records_.front()));

  CmdMgr_UnRegisterCommand(5509);
  EXPECT_EQ(CmdMgr_GetCommandID("Zoom"), 0);
  EXPECT_FALSE(CmdMgr_GetState(5509).enabled);
  CmdMgr_Terminate(nullptr);
  EXPECT_EQ(CmdMgr_GetCommandName(5510), nullptr);
}

TEST_F(Commands, StoresChangedTexts) {
  const uint32_t id = Register("Tools", "Zoom", "&Zoom");
  EXPECT_EQ(CmdMgr_GetToolTip(id), "");
  EXPECT_TRUE(CmdMgr_SetToolTip(id, "a|b"));
  // The texts are now "&Zoom||a b", so 249 characters are left and 250 are refused.
  EXPECT_FALSE(CmdMgr_SetQuickHelp(id, std::string(CmdMgr_GetRemainingTextLength(id) + 1, 'x')));
  ASSERT_TRUE(CmdMgr_Write(key_));
  EXPECT_EQ(key_.GetSubkey("UI\\Commands").Read("Zoom"), "&Zoom||a b");
  EXPECT_TRUE(CmdMgr_SetQuickHelp(id, std::string(CmdMgr_GetRemainingTextLength(id), 'x')));

  CmdMgr_Initialize(&key_);
  // The long quick help was set after `CmdMgr_Write`, so reading the settings again discards it.
  EXPECT_EQ(CmdMgr_GetQuickHelp(id), "");
  EXPECT_EQ(CmdMgr_GetToolTip(id), "a b");
  CmdMgr_ResetCommandUIStrings(key_);
  EXPECT_EQ(CmdMgr_GetToolTip(id), "");
  EXPECT_FALSE(key_.GetSubkey("UI\\Commands").Exists());
}

}  // namespace
}  // namespace uikit
