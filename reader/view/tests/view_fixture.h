// Starts the reader for tests with a small infobase that has two parts.
#pragma once

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "platform/desk/dialog.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/links/tests/link_fixture.h"
#include "reader/view/toolbar/toolbar_controls.h"
#include "uikit/error/current_error.h"

namespace reader::test {

class ViewTest : public LinkTest {
 protected:
  using Properties = std::map<std::string, std::string>;
  static constexpr uint32_t kRecords = 7;

  static void MakeBook(const std::string& path, const Properties& properties = {}) {
    document::SampleInfobase book(path);
    book.AddLevel("Part", "bold=1");
    book.AddField("Author", "");
    book.AddField("Note", "");
    for (const auto& [name, value] : properties) {
      RequireSuccess(Tav_WritePropertyA(book.infobase, nullptr, 0, name.c_str(), value.data(),
                                        static_cast<uint32_t>(value.size())));
    }
    book.SetRecords({"{level Part}{heading}Fruit{/heading}", "red apples", "green pears",
                     "\x93sweet\" -plums", "{level Part}{heading}Roots{/heading}", "red beets",
                     "{field Author}Miller{/field Author} grows leeks"});
  }

  static void StartOnBook(const Properties& properties = {}) {
    MakeBook("book.tav", properties);
    Start("book.tav");
  }

  static void Restart() {
    shell::Brevio_CleanupInstance();
    Start("book.tav");
  }

  static tagTAVVIEW& GetViewData() { return *TavView_GetViewData(View()); }
  static ZWND QueryBox() { return Wnd_FindById(Frame_GetWindow(), msg::kCmdQueryTool); }

  static void RunIdleProcessing() {
    while (shell::Frame_IdleProc()) ProcessPendingEvents();
    shell::Frame_UpdateToolBars();
  }

  static std::vector<std::string> GetStatusTexts() {
    RunIdleProcessing();
    return Status_Parts(Frame_GetWindow());
  }

  static void RunTypedQuery(const std::string& text) {
    RunIdleProcessing();
    TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, text);
    PressAndReleaseKey(VK_RETURN);
  }

  static bool IsEnabled(const char* name) {
    return uikit::CmdMgr_GetState(uikit::CmdMgr_GetCommandID(name)).enabled;
  }

  // Changes the infobase without saving it.
  static void AddGroup(const char* name) {
    RequireSuccess(Tav_AddGroupA(TavView_GetTav(View()), name, nullptr, nullptr));
  }
  static bool HasGroup(const char* name) {
    tagTAVID id;
    return Tav_GetGroupIDA(TavView_GetTav(View()), name, &id) == TAV_OK;
  }
};

}  // namespace reader::test
