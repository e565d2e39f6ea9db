/*
 * Starts the reader, runs its main loop and takes it down again. WinMain first deals with the
 * cases that need no window: terminal options, forwarding to a running reader, and registration.
 * Otherwise it loads the resources and calls Run, which sets the mode, initializes the
 * application, opens the frame and enters the loop. The parts of the program are started in the
 * order of a table and ended in reverse, with a shared counter that records how far the startup
 * got. At a normal exit, the parts write their settings into one batch, which is committed after
 * the last part has ended.
 */
#include "reader/shell/app/reader_startup.h"

#include <chrono>
#include <cstdio>
#include <thread>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "platform/file.h"
#include "platform/mixed_text.h"
#include "platform/product_library_loading.h"
#include "platform/user_and_machine_settings.h"
#include "reader/shell/app/application_commands.h"
#include "reader/shell/app/extension_request_handler.h"
#include "reader/shell/app/external_command_receiver.h"
#include "reader/shell/app/file_type_registration.h"
#include "reader/shell/app/frame_window_procedure.h"
#include "reader/shell/extensions/extension_manager.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

using namespace desk;
using uikit::Key;
using uikit::KeyRoot;

constexpr uint32_t kProgramIcon = 1, kSplashDialog = 118;

// Tells the `end` function of a step (see below) where to save the settings. After a failed startup, both
// pointers are null, and nothing is saved.
struct Saving {
  const uikit::KeyBatch* batch = nullptr;
  const Key* key = nullptr;
};

// A step of the reader's startup, and the function that undoes this step when the reader exits.
struct Step {
  // Receives null if no configuration exists. A step that returns false must have cleaned up after
  // itself, because its `end` function isn't called.
  bool (*start)(const Key* key);
  void (*end)(Saving saving);
};

bool StartLoop(const Key*);
void EndLoop(Saving);

// The order matters: a step may rely on those above it, and they are still running when it ends.
// For example, the session is created after the manager has been initialized and destroyed before
// the manager terminates. StartLoop comes last because it needs the frame's window.
const Step kSteps[] = {
    {[](const Key*) { return TavView_InitializeControls(Brevio_GetLocale()); },
     [](Saving) { TavView_TerminateControls(); }},
    {[](const Key*) {
       return Tav_Initialize(Brevio_GetLocale()) == 0 ||
              uikit::Brevio_Fail(msg::kCannotStartManager, {Tav_GetErrorA()});
     },
     [](Saving) { Tav_Terminate(); }},
    {[](const Key*) {
       return Tav_CreateSession(&g_pSession) == 0 ||
              uikit::Brevio_Fail(msg::kCannotStartSession, {Tav_GetErrorA()});
     },
     [](Saving) { Tav_DestroySession(std::exchange(g_pSession, nullptr)); }},
    {[](const Key* key) { return QueryTool_Initialize(key), true; },
     [](Saving saving) { QueryTool_Terminate(saving.key); }},
    {[](const Key*) { return App_RegisterCommands(); }, [](Saving) { uikit::CmdMgr_Destroy(); }},
    {[](const Key*) { return TavView_RegisterCommands(); }, [](Saving) { TavView_UnregisterCommands(); }},
    {[](const Key* key) { return ExtMgr_Initialize(key, MsgProc), true; },
     [](Saving) { ExtMgr_Terminate(); }},
    {uikit::CmdMgr_Initialize, [](Saving saving) { uikit::CmdMgr_Terminate(saving.key); }},
    {TavView_Initialize, [](Saving saving) { TavView_Terminate(saving.key); }},
    {[](const Key* key) { return Frame_Initialize(key, Frame_WindowProc); },
     [](Saving saving) { Frame_Terminate(saving.batch); }},
    {StartLoop, EndLoop},
};
// The number of steps that have succeeded, and also the index of the next one to start. If
// Frame_Initialize at index 9 fails, the value stays 9, and EndSteps ends steps 8 to 0.
size_t startedSteps = 0;

// Allocated once and never deleted, so no destructor runs when the process exits. EndLoop cancels
// the subscription by assigning an empty one.
Subscription& KeyFilter() {
  static auto* filter = new Subscription;
  return *filter;
}

bool StartLoop(const Key*) {
  KeyFilter() = Loop_FilterKeys(PreTranslate);
  Loop_SetIdleHandler(Frame_IdleProc);
  Loop_SetMainWindow(Frame_GetWindow());
  // Commands are executed in the frame, so the reader starts serving them after the frame exists,
  // although it acquired the service name earlier.
  StartServingCommands();
  return true;
}

void EndLoop(Saving) {
  Loop_SetIdleHandler(nullptr);
  KeyFilter() = {};
}

// Releases the service name first, so that no command arrives while the parts it needs are being
// taken down. Works after a partial startup too, and leaves the counter at zero.
void EndSteps(Saving saving) {
  ReleaseServiceName();
  if (!g_bBrixaHelp) uikit::BrixaHelpExit();
  while (startedSteps > 0) kSteps[--startedSteps].end(saving);
}

// The dialog is created inside a plain window, which then takes the dialog's size and is centered.
// It is painted immediately, because the main loop isn't running yet. The caller must destroy the
// returned window.
ZWND SplashDialog() {
  constexpr char kSplashClass[] = "BrixaSplash";
  Wnd_RegisterClass({.name = kSplashClass, .procedure = Wnd_CallDefault, .background = SystemColor::kFace});
  const ZWND splash = Wnd_Create({.className = kSplashClass, .style = 0, .kind = WindowKind::kSplash});
  const ZWND inside = Dlg_CreateChild(uikit::g_hinstResource->GetHandle(), kSplashDialog, splash,
                                      [](ZWND, uint32_t, uintptr_t, intptr_t) { return intptr_t{0}; });
  Wnd_Show(inside);
  Wnd_Move(splash, Wnd_GetClientRect(inside));
  Dlg_Center(splash);
  Wnd_Show(splash);
  Wnd_PaintNow(splash);
  return splash;
}

// Returns the key with the user's settings. If there is no such key, returns the key with the installation's
// settings. Returns nullopt if neither exists.
std::optional<Key> OpenConfiguration() {
  for (const KeyRoot root : {KeyRoot::kUser, KeyRoot::kMachine}) {
    if (const Key key(root, Brevio_GetConfigurationPath()); key.Exists()) return key;
  }
  return std::nullopt;
}

// Waits until no other reader is saving its settings, but no longer than two seconds. Several readers can
// exit at the same time, for example when the user logs out. They save their settings one at a time, so that
// each reader keeps the changes that the others have just stored.
void AcquireSettingsLock(platform::CFile* lock) {
  // 100 tries with pauses of 20 ms make up the two seconds.
  constexpr int kMaxTries = 100;
  const std::string path = platform::GetSettingsFolder(platform::SettingsRoot::kUser) + "/closing.lock";
  for (int tries = 0; tries < kMaxTries; ++tries) {
    // Any result other than a sharing violation ends the wait, including other errors. So the
    // settings are saved even if the lock can't be acquired.
    if (lock->TryOpen(platform::kOpenWrite | platform::kOpenReplace, path) != platform::kSharingViolation)
      return;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
}

// Must run before the service name is acquired and the configuration is opened, because these
// depend on the mode and the path set here. Run and Brevio_InitializeInstance both call this, so
// that the latter also works on its own. Repeating it with the same arguments changes nothing.
void ChooseMode(const Arguments& arguments) {
  g_bBrixaHelp = CmdLine_IsHelp(arguments);
  uikit::Brevio_SetTitle(g_bBrixaHelp ? "Brixa Help" : "Brixa Brevio");
  const std::string named = CmdLine_ParseConfiguration(arguments);
  // A configuration named in the arguments takes precedence over the default key of the help
  // viewer or the reader.
  Brevio_SetConfigurationPath(!named.empty() ? named : g_bBrixaHelp ? kHelpReaderKey : kReaderKey);
  Brevio_SetCmdLine(CmdLine_JoinArguments(arguments));
}

void Print(std::string_view error) {
  std::fprintf(stderr, "brevio: %s\n", platform::MixedToUtf8(error).c_str());
}

// Writes to the terminal in any case, but displays a message box only if there is a display.
// Returns the exit status for a failure.
int ReportError() {
  Print(uikit::Brevio_GetError());
  if (Desk_HasDisplay()) uikit::Brevio_ErrorMessageBox(nullptr);
  return 1;
}

bool HandleTerminalOptions(const Arguments& arguments) {
  if (std::ranges::count(arguments, "--version")) return std::puts("Brixa Brevio " PRODUCT_VERSION), true;
  // The usage text comes from the resources. If they can't be loaded, this returns false, and
  // WinMain reports the error when it tries to load them again.
  if (!std::ranges::count(arguments, "--help") || !Brevio_LoadResources(arguments)) return false;
  return std::puts(platform::ToUtf8(uikit::FormatResourceString(msg::kUsage)).c_str()), true;
}

int Run(const Arguments& arguments) {
  ChooseMode(arguments);
  Desk_InitializeProgram("brevio", uikit::Brevio_GetTitle());
  Res_SetToolkitLanguage(Brevio_GetLocale());
  if (!Brevio_InitializeApplication() || !Brevio_InitializeInstance(arguments)) return ReportError();
  Loop_Run();
  Brevio_CleanupInstance();
  return 0;
}

}  // namespace

int WinMain(const Arguments& arguments) {
  if (HandleTerminalOptions(arguments)) return 0;
  // Done before the resources are loaded, so that a reader that just forwards its arguments exits
  // quickly. If this fails, the process may already hold the service name, and AcquireServiceName
  // then keeps it.
  if (CmdLine_IsSingleInstance(arguments) && !CmdLine_IsHelp(arguments) &&
      ForwardArgumentsToRunningReader(arguments))
    return 0;
  if (!Brevio_LoadResources(arguments)) return ReportError();
  if (CmdLine_IsRegServer(arguments)) return Brevio_DoRegServer() ? 0 : 1;
  if (CmdLine_IsUnRegServer(arguments)) return Brevio_DoUnRegServer(), 0;
  platform::LoadProductLibraries();
  const int status = Run(arguments);
  Desk_EndProgram();
  return status;
}

bool Brevio_LoadResources(const Arguments& arguments) {
  // Passed by address to the loader, which can replace it, so Brevio_SetLocale stores the value
  // after the call.
  uint32_t locale = CmdLine_ParseLocale(arguments);
  std::string error;
  uikit::g_hinstResource =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, "Bqr%s%s", &locale, &error);
  uikit::Brevio_SetError(error);
  Brevio_SetLocale(locale);
  return uikit::g_hinstResource != nullptr;
}

bool Brevio_InitializeApplication() {
  // Needs the resources for the descriptions of the file types. The result isn't checked, so the
  // reader also starts if the registration can't be stored.
  Brevio_DoRegServer();
  Desk_SetIcon(Res_Picture(uikit::g_hinstResource->GetHandle(), kProgramIcon));
  return TavView_Register();
}

bool Brevio_InitializeInstance(const Arguments& arguments) {
  ChooseMode(arguments);
  AcquireServiceName();
  const ZWND splash = SplashDialog();
  if (!g_bBrixaHelp) uikit::BrixaHelpInit(CmdLine_ParseConfiguration(arguments), Brevio_GetLocale());
  uikit::BrixaHelpSetPause(uikit::PaintWhileWaiting);
  const std::optional<Key> key = OpenConfiguration();
  // Stops at the first step that fails, and leaves its index in the counter.
  while (startedSteps < std::size(kSteps) && kSteps[startedSteps].start(key ? &*key : nullptr))
    ++startedSteps;
  Wnd_Destroy(splash);  // must be gone before a dialog appears
  if (startedSteps < std::size(kSteps)) {
    // Ending the steps can change the current error, so the reason for the failure is kept and set
    // again afterwards. The empty Saving prevents a failed start from overwriting the user's
    // settings.
    const std::string error = uikit::Brevio_GetError();
    EndSteps({});
    uikit::Brevio_SetError(error);
    return false;
  }

  Frame_UpdateToolBars();
  Frame_IgnoreInput(true);
  const bool opened = OpenRequestedInfobases(CmdLine_Parse(arguments));
  // Checks for a view rather than for success. If one of two infobases opens, the frame accepts
  // input at once, and the error for the other one is displayed below. If none opens, input stays
  // blocked until the Welcome timer fires or another program connects.
  if (GetActiveInfobaseView()) {
    Frame_IgnoreInput(false);
  } else {
    Frame_ScheduleWelcomeDialog();
  }
  if (!opened) Frame_ShowError();
  return true;
}

void Brevio_CleanupInstance() {
  // The counter is zero after an earlier cleanup or a failed start, so there is nothing to end or
  // save.
  if (startedSteps == 0) return;
  // Declared before the batch, so it is destroyed after it and the lock file stays open during the
  // commit.
  platform::CFile lock;
  AcquireSettingsLock(&lock);
  uikit::KeyBatch batch;
  // Saves to the user's settings even if the startup read the installation's settings.
  const Key key = Key(KeyRoot::kUser, Brevio_GetConfigurationPath()).InBatch(batch);
  EndSteps({&batch, &key});
  // The frame is already gone, so a failure is reported on the terminal.
  if (!batch.Commit()) Print(uikit::FastString(msg::kSettingsNotSaved));
}

}  // namespace reader::shell
