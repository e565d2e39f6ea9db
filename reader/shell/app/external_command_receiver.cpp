#include "reader/shell/app/external_command_receiver.h"

#include <algorithm>
#include <filesystem>
#include <thread>
#include <utility>

#include "common/locale.h"
#include "platform/clock.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "platform/interprocess_commands.h"
#include "platform/path.h"
#include "reader/shell/app/application_commands.h"
#include "reader/shell/app/frame_window_procedure.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/model/external_command.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

using namespace desk;
using Event = platform::ConversationServer::Event;

constexpr char kService[] = "Brevio", kTopic[] = "system";

struct Service {
  platform::ConversationServer server;
  Subscription watch;
  int conversations = 0;
};

Service& TheService() {
  static auto* service = new Service;
  return *service;
}

// Looks for a help file in the program's folder, which the manager library doesn't search. Returns its path,
// or `name` if the file isn't there. Prefers the file in the user's language, such as "NameDeu.tav" instead
// of "Name.tav" for German.
std::string FindHelpFile(const std::string& name) {
  if (name.find_first_of("/\\<") != std::string::npos) return name;
  const uint32_t locale = Brevio_GetLocale();
  const std::string language =
      common::GetLocaleCode(common::FindFallbackLocale(locale, false).value_or(locale));
  const size_t end = std::min(name.rfind('.'), name.size());
  for (const std::string& one : {name.substr(0, end) + language + name.substr(end), name}) {
    std::string beside = platform::FindFileAnyCase(platform::GetDir(platform::GetModulePathAt()), one);
    if (!beside.empty()) return beside;
  }
  return name;
}

bool Displays(ZWND view, const std::string& locator) {
  char shown[TAV_PATH_SIZE];
  tagTAV* infobase = TavView_GetTav(view);
  return infobase && Tav_GetUILA(infobase, shown) == 0 && platform::ArePathsEquivalent(shown, locator);
}

// Returns a view that displays the infobase, or null if the infobase can't be opened. The help viewer uses a
// single view, so it first closes the infobase that is open there. If the user cancels this, also returns
// null.
ZWND GetHelpView(const std::string& locator) {
  const ZWND view = g_bBrixaHelp ? GetActiveInfobaseView() : nullptr;
  if (!view) return TavView_Open(locator);
  return Displays(view, locator) || (TavView_CanClose(view, false) && TavView_Open(view, locator)) ? view
                                                                                                   : nullptr;
}

void Execute(const HelpCommand& help) {
  const ZWND view = GetHelpView(FindHelpFile(help.infobase));
  if (!view) return Frame_ShowError();
  if (help.query.empty()) return;
  tagTAVCOUNT count{.size = sizeof count};
  if (!TavView_DoQuery(view, help.query, kAdvancedQuery, true, true, &count) &&
      uikit::Brevio_IsCurrentErrorFault()) {
    Dlg_MessageBox(Frame_GetWindow(), uikit::FormatResourceString(msg::kCannotSearchHelp, {help.query}),
                   uikit::Brevio_GetTitle(), kIconStop);
  } else if (count.hits == 0) {
    Dlg_MessageBox(Frame_GetWindow(), uikit::FormatResourceString(msg::kNoHelpOnTopic),
                   uikit::Brevio_GetTitle());
  } else {
    TavView_ViewRecords(view, help.hitsOnly ? kViewRecordsWithHits : kViewAllRecords);
  }
}

void Execute(const OpenCommand& open) {
  Frame_OpenOrShowError(open.path);
}
void Execute(const CloseCommand&) {
  Wnd_Send(Frame_GetWindow(), WM_CLOSE);
}
void Execute(std::monostate) {}
void Execute(const ForwardedArguments& forwarded) {
  if (!OpenRequestedInfobases(CmdLine_ParseSingle(forwarded.arguments, forwarded.folder))) Frame_ShowError();
}

void OnDDEExecute(const ExternalCommand& command, bool* isActivated) {
  if (std::holds_alternative<std::monostate>(command)) return;
  if (!std::exchange(*isActivated, true)) Wnd_ActivateForOtherProgram(Frame_GetWindow());
  Frame_PostRequest([command] {
    uikit::Brevio_SetError({});
    std::visit([](const auto& one) { Execute(one); }, command);
  });
  Frame_CloseWelcomeDialog();
}

void OnEvents() {
  Service& service = TheService();
  // Bringing the reader to the front takes a moment, so this is done only once for commands that arrive
  // together.
  bool isActivated = false;
  for (const Event& event : service.server.TakeEvents()) {
    if (event.kind == Event::kBegan) {
      ++service.conversations;
      Frame_CancelScheduledWelcomeDialog();
    } else if (event.kind == Event::kCommand) {
      OnDDEExecute(ParseExternalCommand(event.command), &isActivated);
    } else if (--service.conversations == 0 && g_bBrixaHelp) {
      Wnd_Send(Frame_GetWindow(), WM_CLOSE);
    }
  }
}

}  // namespace

bool ForwardArgumentsToRunningReader(const Arguments& arguments) {
  constexpr uint64_t kTimeLimit = 10'000;
  std::error_code ignored;
  const std::string command = FormatForwardedArguments({std::filesystem::current_path(ignored), arguments});
  const uint64_t start = platform::GetMonotonicMilliseconds();
  // A reader that has already acquired the service name may not accept commands yet, or may be about to exit.
  // So try again until it responds or the name is free.
  for (uint64_t waited = 0; waited < kTimeLimit; waited = platform::GetMonotonicMilliseconds() - start) {
    if (TheService().server.Listen(kService, kTopic) !=
        platform::ConversationServer::ListenResult::kNameTaken)
      break;
    platform::ConversationClient client;
    if (client.Connect(kService, kTopic) &&
        client.Execute(command, static_cast<uint32_t>(kTimeLimit - waited)))
      return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  return false;
}

void AcquireServiceName() {
  if (TheService().server.GetPollDescriptor() < 0)
    TheService().server.Listen(g_bBrixaHelp ? uikit::kHelpService : kService, kTopic);
}

void StartServingCommands() {
  Service& service = TheService();
  if (service.server.GetPollDescriptor() >= 0)
    service.watch = Loop_WatchDescriptor(service.server.GetPollDescriptor(), OnEvents);
}

void ReleaseServiceName() {
  Service& service = TheService();
  service.watch = {};
  service.server.Close();
  service.conversations = 0;
}

bool OpenRequestedInfobases(const OpenRequests& requests) {
  std::string openErrors = requests.error.value_or(""), queryError;
  bool isFault = false, hasResults = false;
  for (const OpenRequest& opening : requests.list) {
    const ZWND view = TavView_Open(opening.name);
    if (!view) {  // the error is empty if the user has only canceled the password dialog
      const std::string error = uikit::Brevio_GetError();
      openErrors += (openErrors.empty() || error.empty() ? "" : "\n\n") + error;
      continue;
    }
    if (opening.query.empty()) continue;  // keep the results of the infobase's default query
    if (TavView_RunQuery(view, opening.query, kAdvancedQuery, false)) {
      hasResults = true;
    } else {
      queryError = uikit::Brevio_GetError();
      isFault = uikit::Brevio_IsCurrentErrorFault();
    }
    if (IsOpenView(view)) TavView_ViewRecords(view, kViewAllRecords);
  }
  // Display the error message later, when the infobases are already visible behind it.
  if (!hasResults && !queryError.empty()) {
    Frame_PostRequest([queryError, isFault] {
      uikit::Brevio_SetError(queryError, isFault);
      Frame_ShowError();
    });
  }
  uikit::Brevio_SetError(openErrors);
  return openErrors.empty();
}

}  // namespace reader::shell
