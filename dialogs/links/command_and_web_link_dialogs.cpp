// Dialogs for links that are stored as a string: a reader command, a command line or a web address.
#include <algorithm>

#include "common/ascii_case.h"
#include "dialogs/file_types.enu.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "platform/code_page.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/commands/command_manager.h"
#include "uikit/dialog/base_dialog.h"

namespace dialogs {
namespace {

using namespace desk;

// Reports whether a link can run this command. This isn't possible for commands that use the selection or
// follow a link, because the user has just clicked the link itself.
bool CanBeLinked(const tagZRCMDINFOA& command) {
  constexpr std::pair<uint32_t, uint32_t> kExcluded[] = {
      {1529, 1531}, {2004, 2005}, {2030, 2031}, {2035, 2040}, {2048, 2048}, {2052, 2058},
      {2070, 2070}, {2073, 2073}, {2082, 2082}, {2086, 2086}, {2504, 2512}, {3506, 3507}};
  const auto holds = [&](const auto& range) {
    return command.uCommandID >= range.first && command.uCommandID <= range.second;
  };
  return !(command.dwFlags & CMDFLAG_NO_TOOLBAR) && command.nKind != CMDKIND_CONTROL &&
         std::ranges::none_of(kExcluded, holds);
}

class CCommandLinkDlg : public uikit::CZRDialog {
 public:
  CCommandLinkDlg(ZWND owner, std::string* command) : CZRDialog(10027, owner), command_(command) {}

 private:
  enum { kCategories = 175, kCommands = 186 };

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    for (const std::string& category : uikit::CmdMgr_EnumCategories())
      List_Add(Window(), kCategories, category);
    const tagZRCMDINFOA* given = uikit::CmdMgr_GetCommandInfo(uikit::CmdMgr_GetCommandID(*command_));
    List_Select(Window(), kCategories, given ? List_Find(Window(), kCategories, given->lpszCategory) : 0);
    ListCommands();
    if (given && !List_SelectData(Window(), kCommands, given->uCommandID))
      List_Select(Window(), kCommands, 0);
  }

  void OnCommand(int id, int code) override {
    if (id == kCategories && code == kSelectionChanged) ListCommands();
    if (id == kCommands && code == kDoubleClicked) OnOK();
  }

  bool UpdateData(bool save) override {
    if (!save) return true;
    const char* name = uikit::CmdMgr_GetCommandName(
        static_cast<uint32_t>(List_SelectedData(Window(), kCommands).value_or(0)));
    if (name)
      *command_ = name;
    else
      Dlg_FocusControl(Window(), kCommands);
    return name != nullptr;
  }

  void ListCommands() {
    List_Clear(Window(), kCommands);
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(Dlg_Text(Window(), kCategories))) {
      const std::string tip = uikit::CmdMgr_GetToolTip(command->uCommandID).value_or("");
      if (CanBeLinked(*command))
        List_Add(Window(), kCommands, tip.empty() ? command->lpszName : tip, command->uCommandID);
    }
    List_Select(Window(), kCommands, 0);
    Dlg_Enable(Window(), kIdOk, List_Count(Window(), kCommands) > 0);
  }

  std::string* const command_;
};

class CProgramLinkDlg : public uikit::CZRDialog {
 public:
  CProgramLinkDlg(ZWND owner, std::string* commandLine, size_t size)
      : CZRDialog(10016, owner), commandLine_(commandLine), maxLength_(size - 1) {}

 private:
  enum { kCommandLine = 100, kBrowse = 159 };

  bool UpdateData(bool save) override {
    Dlg_SetMaxLength(Window(), kCommandLine, static_cast<int>(maxLength_));
    ShowOrSaveValue(save, kCommandLine, commandLine_);
    return true;
  }

  void OnCommand(int id, int code) override {
    if (id != kBrowse || code != kClicked) return;
    static int lastFilter = 0;
    FileDialog request{.filters = uikit::ParseFileFilters(GetString(msg::kProgramFiles)),
                       .filter = lastFilter};
    if (!Dlg_ChooseFileToOpen(Window(), &request)) return;
    lastFilter = request.filter;
    // If Windows-1252 doesn't contain all characters of the path, keep its bytes. Otherwise, the link
    // wouldn't find the file.
    const std::string text = platform::FromUtf8(request.path);
    Dlg_SetText(Window(), kCommandLine,
                '"' + (platform::ToUtf8(text) == request.path ? text : request.path) + '"');
  }

  std::string* const commandLine_;
  const size_t maxLength_;
};

// Reports whether "https://" must be added to an address such as "example.org/law" to open it. Web links can
// also lead to files, so only the most common top-level domains and those of countries are recognized.
bool NeedsScheme(std::string_view address) {
  constexpr std::string_view kDomains[] = {"com", "edu", "gov", "info", "net", "org"};
  const std::string host = common::ToAsciiLower(address.substr(0, address.find_first_of("/?#")));
  const size_t dot = host.rfind('.');
  if (dot == host.npos || dot == 0 || host.starts_with("www.") || host.find_first_of(" :@%\\") != host.npos)
    return false;
  const std::string domain = host.substr(dot + 1);
  const auto isLetter = [](char c) { return c >= 'a' && c <= 'z'; };
  return std::ranges::count(kDomains, domain) > 0 ||
         (domain.size() == 2 && std::ranges::all_of(domain, isLetter));
}

class CWebLinkDlg : public uikit::CZRDialog {
 public:
  CWebLinkDlg(ZWND owner, tagTAV* infobase, std::string* address)
      : CZRDialog(10024, owner), infobase_(infobase), address_(address) {}

 private:
  enum { kAddress = 100 };

  bool UpdateData(bool save) override {
    constexpr size_t kMaxTypedLength = 4095;
    Dlg_SetMaxLength(Window(), kAddress, static_cast<int>(std::max(kMaxTypedLength, address_->size())));
    ShowOrSaveValue(save, kAddress, address_);
    if (save && NeedsScheme(*address_) && FindLinkedInfobase(infobase_, *address_).empty())
      address_->insert(0, "https://");
    OnCommand(kAddress, kChanged);
    return true;
  }

  void OnCommand(int, int) override {
    Dlg_Enable(Window(), kIdOk, IsNonSpaceString(Dlg_Text(Window(), kAddress)));
  }

  tagTAV* const infobase_;
  std::string* const address_;
};

}  // namespace

bool CommandLinkDialog(ZWND owner, std::string* command) {
  return CCommandLinkDlg(owner, command).DoModal() == kIdOk;
}

bool ProgramLinkDialog(ZWND owner, std::string* commandLine, size_t maxSize) {
  return maxSize > 0 && CProgramLinkDlg(owner, commandLine, maxSize).DoModal() == kIdOk;
}

bool WebLinkDialog(ZWND owner, tagTAV* infobase, std::string* address) {
  return CWebLinkDlg(owner, infobase, address).DoModal() == kIdOk;
}

}  // namespace dialogs
