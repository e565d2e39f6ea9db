// Links that open an address, a program or a file, or run a command. They don't change what the view shows.
#include <cstdio>
#include <filesystem>

#include "controls/embedded_file_opening_api.h"
#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "platform/program_launcher.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/launch/external_link_target.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/destination_infobase.h"
#include "reader/view/links/link.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using common::LinkType;
using platform::ProgramResult;
using uikit::Brevio_Fail;

constexpr uint32_t kStartProgramDialog = 10090, kOpenAddressDialog = 10091;
constexpr std::string_view kOlderWebLinkMark = "%@";

// Makes control characters visible. Otherwise, a line break in an argument could hide the rest of the command
// line when the user is asked to confirm it.
std::string WithVisibleControls(std::string_view text) {
  std::string shown;
  for (const char c : text) {
    // Holds the backslash, the x, two hexadecimal digits and the terminating null.
    char escape[5];
    // The cast matters where char is signed. Without it, a byte such as 0xE9 would be extended to
    // a negative int and print as eight digits, and the comparison below would take it for a
    // control character. A line feed becomes \x0A, while bytes from 0x80 on stay as they are.
    std::snprintf(escape, sizeof escape, "\\x%02X", static_cast<uint8_t>(c));
    shown += static_cast<uint8_t>(c) < ' ' || c == '\x7F' ? std::string(escape) : std::string(1, c);
  }
  return shown;
}

// Both dialogs must have the controls 100 and 101, because this one handler fills them. Only OK
// gives true.
bool Confirm(ZWND owner, uint32_t question, const ExternalLinkTarget& launch) {
  enum { kTarget = 100, kArguments };
  std::string arguments;
  // Puts each argument on its own line, so that the user sees where one ends. Line breaks inside
  // an argument are already escaped: "a b" and "c\nd" appear as two lines, the second being
  // c\x0Ad.
  for (const std::string& argument : launch.arguments)
    arguments += (arguments.empty() ? "" : "\n") + WithVisibleControls(argument);
  return kIdOk == Dlg_Run(uikit::g_hinstResource->GetHandle(), question, owner,
                          [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
                            if (message == WM_INITDIALOG) {
                              Dlg_SetText(dialog, kTarget, WithVisibleControls(launch.target));
                              Dlg_SetText(dialog, kArguments, arguments);
                              Dlg_Show(dialog, kArguments, !launch.arguments.empty());
                              // The focus starts on Cancel, so that going ahead takes a deliberate
                              // choice of OK.
                              Dlg_FocusControl(dialog, kIdCancel);
                            }
                            const int id = CommandId(wparam);
                            if (message == WM_COMMAND && CommandCode(wparam) == kClicked &&
                                (id == kIdOk || id == kIdCancel))
                              Dlg_End(dialog, id);
                            return 0;
                          });
}

// Tries the browser from Frame_GetWebBrowserPath first. If none is set or it doesn't start, leaves
// the address to the desktop. True means that something was started, not that the page could be
// loaded.
bool OpenAddress(const std::string& address) {
  const std::string browser = Frame_GetWebBrowserPath();
  if (!browser.empty() && platform::StartProgram({{browser, address}, {}}).kind == ProgramResult::kRunning)
    return true;
  // The callbacks capture copies of the address, because the reference may no longer be valid when
  // they run.
  const ProgramResult result = desk::Desk_OpenFileOrAddress(address, [address] {
    // Setting the error and showing it happen in the same request, so that no other error can
    // replace this one in between.
    Frame_PostRequest([address] {
      Brevio_Fail(msg::kNoWebBrowser, {address});
      uikit::Brevio_ErrorMessageBox(Frame_GetWindow());
    });
  });
  return result.kind == ProgramResult::kRunning ||
         Brevio_Fail(msg::kCannotOpenAddress, {address, result.error});
}

bool StartProgram(const ExternalLinkTarget& launch) {
  platform::ProgramCall call{launch.arguments, platform::GetDir(launch.target)};
  // The program itself comes first in the list, followed by the link's arguments. For the target
  // /opt/a/b with the argument -x, the list is /opt/a/b, -x, and the program starts in the folder
  // of b.
  call.arguments.insert(call.arguments.begin(), launch.target);
  const ProgramResult result = platform::StartProgram(call);
  return result.kind == ProgramResult::kRunning ||
         Brevio_Fail(msg::kCannotOpenAddress, {launch.target, result.error});
}

// All targets of web and program links are opened here, so that the user's confirmation can't be bypassed.
bool Start(ZWND view, const ExternalLinkTarget& launch, LinkType type) {
  const ZWND owner = GetDialogOwner(view);
  switch (launch.kind) {
    // Leaves the switch for the general failure at the end, which names only the type of link and
    // not the target.
    case ExternalLinkTarget::kRejected:
      break;
    case ExternalLinkTarget::kMissing:
      return Brevio_Fail(type == LinkType::kWeb ? msg::kFileOrAddressNotFound : msg::kProgramOrFileNotFound,
                         {launch.target});
    // If the user declines, the right side isn't evaluated and nothing is started. The same goes
    // for unusual addresses below.
    case ExternalLinkTarget::kProgram:
      return Confirm(owner, kStartProgramDialog, launch) && StartProgram(launch);
    case ExternalLinkTarget::kAddress:
      return OpenAddress(launch.target);
    case ExternalLinkTarget::kUnusualAddress:
      return Confirm(owner, kOpenAddressDialog, launch) && OpenAddress(launch.target);
    case ExternalLinkTarget::kFile: {
      // Cancelling is tested first, so that it counts as not followed without being passed to
      // CheckControlResult as an error.
      const int32_t result = ZrCtrl_OpenFile(owner, launch.target.c_str());
      return result != ZRCTRL_CANCELLED && uikit::CheckControlResult(result);
    }
  }
  return FailToFollowLink(common::GetLinkTypeName(type));
}

// Combines the link folders of the view's infobase with the folder of the running executable, to
// which /proc/self/exe points. With the error argument, a failed read throws nothing and leaves
// that folder empty.
LinkFolders GetFolders(ZWND view) {
  std::error_code error;
  return {dialogs::ListLinkFolders(TavView_GetTav(view)),
          std::filesystem::read_symlink("/proc/self/exe", error).parent_path()};
}

// Keeps the address as written and resolves it only in Execute, so the folders are those of the
// infobase that the view shows at that moment. The history also gets the written address, not the
// resolved target.
class CWebLink : public CLink {
 public:
  CWebLink(ZWND view, std::string address) : CLink(view), address_(std::move(address)) {}

  bool Execute() override {
    return Start(source_, ResolveWebLink(address_, GetFolders(source_)), LinkType::kWeb);
  }
  std::optional<Description> DescribeForHistory() const override { return Description{msg::kWeb, address_}; }

 private:
  std::string address_;
};

class CProgramLink : public CLink {
 public:
  CProgramLink(ZWND view, std::string commandLine) : CLink(view), commandLine_(std::move(commandLine)) {}

  bool Execute() override {
    return Start(source_, ResolveProgramLink(commandLine_, GetFolders(source_)), LinkType::kProgram);
  }

 private:
  // The whole command line, not yet split. ResolveProgramLink separates the target from its
  // arguments.
  std::string commandLine_;
};

class CCommandLink : public CLink {
 public:
  CCommandLink(ZWND view, std::string name) : CLink(view), name_(std::move(name)) {}

  bool Execute() override {
    const uint32_t id = uikit::CmdMgr_GetCommandID(name_);
    // A name that belongs to no command ends up here as null and is reported below with the name
    // from the link.
    const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id);
    // A link can't run the command Follow Link, because that would follow the same link again, endlessly.
    if (!command || command->nKind == CMDKIND_CONTROL || id == msg::kCmdFollowLink)
      return uikit::Brevio_Fail(msg::kNoSuchCommand, {name_});
    // The message is posted, not sent, so the command runs only after Execute has returned. True
    // therefore says nothing about whether the command succeeds.
    Wnd_Post(Frame_GetWindow(), WM_COMMAND, CombineWords(id, kFromAccelerator));
    return true;
  }

 private:
  std::string name_;
};

class CDataLink : public CLink {
 public:
  CDataLink(ZWND view, const tagTAVID& object) : CLink(view), object_(object) {}

  bool Execute() override {
    return dialogs::Data_ExecuteLink(GetDialogOwner(source_), TavView_GetTav(source_), object_);
  }

 private:
  tagTAVID object_;
};

}  // namespace

// Returns null for types that aren't handled here and for links without text. Data links come
// before the test for text because they need only the ID.
std::shared_ptr<CLink> MakeExternalLinkStep(ZWND view, const common::LinkData& data) {
  if (data.type == LinkType::kData) return std::make_shared<CDataLink>(view, data.id);
  std::string text = data.text.c_str();
  if (text.empty()) return nullptr;
  if (data.type == LinkType::kCommand) return std::make_shared<CCommandLink>(view, text);
  if (data.type != LinkType::kWeb && data.type != LinkType::kProgram) return nullptr;

  if (text.starts_with(kOlderWebLinkMark)) {
    // Removes the mark and the spaces after it, so that "%@  a.htm" becomes "a.htm". If only
    // spaces follow, the search returns npos and the whole text is erased. Marked links become web
    // links even if their type is kProgram.
    text.erase(0, text.find_first_not_of(' ', kOlderWebLinkMark.size()));
  } else if (data.type == LinkType::kProgram) {
    return std::make_shared<CProgramLink>(view, text);
  }
  return std::make_shared<CWebLink>(view, text);
}

}  // namespace reader
