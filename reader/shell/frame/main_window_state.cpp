/*
 * Holds the state of the main window and of the program in two objects that are created on first
 * use, and gives the rest of the reader access to them through small functions. `Frame_Initialize`
 * reads the settings, creates the window and its toolbars, and keeps a copy of the settings for
 * later comparison. Until `Frame_Terminate`, the setters change only the settings in memory.
 * `Frame_Terminate` then merges them with the stored ones, writes the result if it gets a batch,
 * and resets the state.
 */
#include "reader/shell/frame/main_window_state.h"

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/shell/toolbars/command_icons.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {

using namespace desk;
using shell::GetFrameState;

namespace {

// Kept apart from `tagFRAME`, because these values must outlast the resets in `Frame_Initialize`
// and `Frame_Terminate`. The latter still needs the configuration path to write the settings.
struct READERSTATE {
  uint32_t locale = 0;
  std::string commandLine;
  std::string configurationPath{shell::kReaderKey};
};

READERSTATE& State() {
  // The object is never deleted, so it remains usable while other static objects are destroyed at
  // exit.
  static auto* state = new READERSTATE;
  return *state;
}

shell::tagFRAMEPREF& Preferences() {
  return GetFrameState().settings.preferences;
}

// Appends the shortcut in parentheses if the tip and the shortcut together have at most 75
// characters, not counting the space and the parentheses. A tip of 70 characters with a shortcut
// of 5 gets it, but with a shortcut of 6 the tip stays alone. The result is empty if tooltips are
// turned off.
std::string GetToolTip(uint32_t command) {
  constexpr size_t kMaxLengthWithKey = 75;
  if (!Preferences().showToolTips) return {};
  const std::string tip = uikit::CmdMgr_GetToolTip(command).value_or("");
  const std::string cue =
      Preferences().showShortCuts ? shell::AccelMgr_GetCue(GetFrameState().settings.keys, command) : "";
  return tip.empty() || cue.empty() || tip.size() + cue.size() > kMaxLengthWithKey ? tip
                                                                                   : tip + " (" + cue + ')';
}

// Stores the normal rectangle even if the frame is maximized, so that restoring it in the next
// session brings back the earlier size. Without any views, the last known `maximizeChild` is kept.
// Call this while the views still exist.
void StorePlacement(ZWND frame, shell::tagFRAMELAYOUT* layout) {
  const ZRECT rect = Mdi_NormalRect(frame);
  const std::vector<ZWND> views = ViewSite_GetViews();
  *layout = {rect.left,
             rect.top,
             rect.Width(),
             rect.Height(),
             Mdi_State(frame) == WindowState::kMaximized,
             views.empty() ? layout->maximizeChild : Mdi_State(views.front()) == WindowState::kMaximized};
}

// Waits until the desktop has maximized the frame, which happens only after the frame is displayed. Views
// that aren't maximized need the frame's final size, because they are initially as large as the frame.
void WaitUntilMaximized(ZWND frame) {
  constexpr int32_t kInterval = 10, kMaxWait = 500;
  // The frame counts as maximized once its size differs from its normal size. If both sizes happen
  // to be equal, the loop ends only after 50 rounds of 10 ms.
  const auto isFull = [frame] { return Wnd_GetRect(frame).Size() != Mdi_NormalRect(frame).Size(); };
  for (int32_t waited = 0; waited < kMaxWait && !isFull(); waited += kInterval)
    Loop_ProcessWindowEvents(nullptr, kInterval);
}

}  // namespace

tagTAVSESSION* g_pSession = nullptr;
// Set this before `Frame_Initialize`, which passes it on when it loads the default settings. It
// also makes `Frame_OpenInfobase` hand infobases over to the reader.
bool g_bBrixaHelp = false;

uint32_t Brevio_GetLocale() {
  return State().locale;
}
const std::string& Brevio_GetCmdLine() {
  return State().commandLine;
}

ZWND Frame_GetWindow() {
  return GetFrameState().window;
}
ZWND Frame_GetStatusBar() {
  return Status_Window(GetFrameState().window);
}
Font Frame_GetToolbarFont() {
  return {};
}
// True only while `Frame_GetCommandState` is asking the command manager for a state to display.
bool Frame_IsOfferingCommands() {
  return GetFrameState().isOfferingCommands;
}
// Only looks up the key and doesn't run the command. The fixed key for customizing, which
// `PreTranslate` checks first, isn't taken into account here.
uint32_t Frame_GetCommandForKey(Keystroke stroke) {
  return shell::AccelMgr_Translate(GetFrameState().settings.keys, stroke);
}

Picture Frame_GetCommandPicture(uint32_t id) {
  return shell::GetCommandPicture(id);
}

void Frame_ShowStatusBar(bool show) {
  Preferences().showStatusBar = show;
  Status_Show(GetFrameState().window, show);
  // The view gets this message only when the bar is displayed, and handles it after this function
  // has returned.
  if (show) Wnd_Post(shell::GetActiveInfobaseView(), FM_STATUSBAR, 1);
}

void Frame_ResetToolBarControls(tagTAV* infobase) {
  // There are no toolbars before `Frame_Initialize` has created them or after `Frame_Terminate`
  // has deleted them.
  if (!GetFrameState().bars) return;
  for (shell::CToolBar* bar : GetFrameState().bars->GetToolBars()) bar->SetInfobase(infobase);
}

// Requests run in the order of posting, one for each call of `Frame_IdleProc`, and wait while a
// progress dialog is running. The idle call is requested here because the main loop might
// otherwise sleep until the next event.
void Frame_PostRequest(std::function<void()> request) {
  GetFrameState().requests.push_back(std::move(request));
  Loop_RequestIdleCall();
}

void Frame_AddToRecentFileList(std::string_view locator) {
  GetFrameState().settings.recentFiles.Add(std::string(locator));
}

// Falls back to the infobase directory until a current directory is set. The current directory
// isn't part of the settings, so it is lost when the frame terminates.
std::string Frame_GetCurrentDirectory() {
  return GetFrameState().currentDirectory.empty() ? Frame_GetInfobaseDirectory()
                                                  : GetFrameState().currentDirectory;
}
void Frame_SetCurrentDirectory(std::string_view directory) {
  GetFrameState().currentDirectory = directory;
}

std::string Frame_GetInfobaseDirectory() {
  return Preferences().infobaseDirectory;
}
void Frame_SetInfobaseDirectory(std::string_view directory) {
  Preferences().infobaseDirectory = directory;
}
std::string Frame_GetWebBrowserPath() {
  return Preferences().webBrowser;
}
void Frame_SetWebBrowserPath(std::string_view path) {
  Preferences().webBrowser = path;
}
bool Frame_GetWelcomeDialog() {
  return Preferences().showWelcomeDialog;
}
void Frame_SetWelcomeDialog(bool show) {
  Preferences().showWelcomeDialog = show;
}
bool Frame_GetRecycleView() {
  return Preferences().recycleView;
}
void Frame_SetRecycleView(bool recycle) {
  Preferences().recycleView = recycle;
}
ZSIZE Frame_GetQueryDialogSize() {
  return Preferences().queryDialog;
}
void Frame_SetQueryDialogSize(ZSIZE size) {
  Preferences().queryDialog = size;
}
std::string Frame_GetAdvancedQueryComponent() {
  return Preferences().advancedQueryComponent;
}
void Frame_SetAdvancedQueryComponent(std::string_view name) {
  Preferences().advancedQueryComponent = name;
}
std::string Frame_GetNaturalLanguageQueryComponent() {
  return Preferences().naturalQueryComponent;
}
void Frame_SetNaturalLanguageQueryComponent(std::string_view name) {
  Preferences().naturalQueryComponent = name;
}

namespace shell {

// References to this object stay valid for the whole run, because `Frame_Initialize` and
// `Frame_Terminate` assign new contents to it instead of replacing it.
tagFRAME& GetFrameState() {
  static auto* frame = new tagFRAME;
  return *frame;
}

void Brevio_SetLocale(uint32_t locale) {
  State().locale = locale;
}
void Brevio_SetCmdLine(std::string line) {
  State().commandLine = std::move(line);
}
const std::string& Brevio_GetConfigurationPath() {
  return State().configurationPath;
}
void Brevio_SetConfigurationPath(std::string_view path) {
  State().configurationPath = path;
}

bool Frame_Initialize(const uikit::Key* key, ZWNDPROC procedure) {
  std::optional<ZRFRAMEMGR> settings = key ? Frame_Read(*key) : std::nullopt;
  // The defaults are used if there is no key or if its settings can't be read.
  if (!settings) settings = Frame_Load(g_bBrixaHelp);
  if (!settings) return false;
  const ZWND window = Mdi_CreateFrame("BrixaFrame", uikit::Brevio_GetTitle(), procedure);
  if (!window) return uikit::Brevio_Fail(msg::kCannotCreateFrame);

  tagFRAME& frame = GetFrameState();
  // Replaces the whole state, including requests posted earlier. Until this line,
  // `GetFrameState().window` is null, even for messages that arrive while the window is being
  // created. The frame stands in as the active view while there is no other.
  frame = {.window = window, .settings = std::move(*settings), .activeView = window};
  frame.bars = std::make_unique<ToolbarManager>(window, GetToolTip);
  frame.bars->CreateToolBars(frame.settings.toolBars);
  Frame_UpdateMenu();
  Frame_ShowStatusBar(Preferences().showStatusBar);
  Wnd_AcceptDroppedFiles(window, true);
  // The normal rectangle is set before the state, so that a maximized frame has a size to return
  // to.
  Mdi_SetNormalRect(window, GetFrameRect(frame.settings.layout, Desk_WorkAreas()));
  const tagFRAMELAYOUT& layout = frame.settings.layout;
  Mdi_SetState(window, layout.maximizeApp ? WindowState::kMaximized : WindowState::kNormal);
  if (layout.maximizeApp && !layout.maximizeChild) WaitUntilMaximized(window);
  frame.bars->OnFrameShown();
  // `Frame_Terminate` compares against this copy to merge the settings. The toolbars are read from
  // the manager, which knows their actual state after the frame is displayed.
  frame.initialSettings = frame.settings;
  frame.initialSettings.toolBars = frame.bars->Settings();
  return true;
}

void Frame_Terminate(const uikit::KeyBatch* batch) {
  tagFRAME& frame = GetFrameState();
  // This must come before the views are destroyed, because it checks whether the first view is
  // maximized.
  StorePlacement(frame.window, &frame.settings.layout);
  Wnd_Show(frame.window, false);
  while (!Mdi_Children(frame.window).empty()) Mdi_DestroyChild(Mdi_Children(frame.window).back());
  // The views are gone, so the active view must not refer to one of them any longer.
  frame.activeView = frame.window;
  if (batch) {
    frame.settings.toolBars = frame.bars->Settings();
    const uikit::Key key = uikit::Key(uikit::KeyRoot::kUser, State().configurationPath).InBatch(*batch);
    // The merge gets the current settings, those from the start and those now stored under the
    // key. If the stored ones can't be read, the settings from the start take their place.
    Frame_Write(Frame_MergeSettings(frame.settings, frame.initialSettings,
                                    Frame_Read(key).value_or(frame.initialSettings)),
                key, GetDirectoriesKey().InBatch(*batch));
  }
  // The toolbars are deleted while their parent window still exists, but only after their settings
  // have been read above.
  frame.bars.reset();
  Wnd_Destroy(frame.window);
  // Resetting the window to null makes `Frame_IdleProc` return at once, and drops any requests
  // that haven't run.
  frame = {};
}

// Call this only between `Frame_Initialize` and `Frame_Terminate`, because it uses the toolbars
// without checking for null.
void Frame_IgnoreInput(bool ignore) {
  Wnd_IgnoreInput(GetFrameState().window, ignore);
  GetFrameState().bars->IgnoreInput(ignore);
}

}  // namespace shell
}  // namespace reader
