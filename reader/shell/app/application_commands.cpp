/*
 * Connects the commands of the frame with the functions that carry them out. Each row of kCommands
 * names a function and, where needed, a condition, which kDo and kWhen wrap into the callbacks
 * that the command manager expects. The functions return true when they are done and also when the
 * user cancels or there is nothing to do; a false result stands for an error. The welcome dialog
 * is modal and turns the user's choice into one of these commands after it has closed. While it is
 * open, a shared pointer lets other code end it.
 */
#include "reader/shell/app/application_commands.h"

#include <filesystem>

#include "platform/desk/desktop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/program_launcher.h"
#include "reader/shell/dialogs/about_dialog.h"
#include "reader/shell/dialogs/customize_dialog.h"
#include "reader/shell/dialogs/open_and_new_dialogs.h"
#include "reader/shell/dialogs/options_dialog.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/dialogs/toolbars_dialog.h"
#include "reader/shell/dialogs/welcome_dialog.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

using namespace desk;
using namespace msg;

constexpr char kFinder[] = "tavfind";

WelcomeDialog* welcome = nullptr;  // set while the dialog is open

// Returns the path of the program that finds infobases, or an empty string if it isn't in the same folder as
// the reader.
const std::string& Frame_FindTavFind() {
  // The search runs once, at the first call, so a program that is added or removed later isn't
  // noticed. The string is never deleted, which keeps the returned reference valid until the very
  // end of the program.
  static const auto* finder =
      new std::string(platform::FindProgram(platform::GetDir(platform::GetModulePathAt()) + '/' + kFinder));
  return *finder;
}

bool App_DoNewFile() {
  const std::optional<tagNEWDLG> chosen = NewDialog();
  // Cancelling the dialog isn't an error.
  if (!chosen) return true;
  const ZWND view = TavView_Create(chosen->path, chosen->options, chosen->indexPopups, chosen->indexNotes);
  if (!view || !g_bBrixaHelp) return view;
  // Reached only if g_bBrixaHelp is set. The new view is closed, and the infobase is opened again
  // by its path only if closing succeeded.
  return TavView_Close(view, false) && Frame_OpenInfobase(chosen->path);
}

bool App_DoOpenFile() {
  std::optional<tagOPENDLG> chosen = OpenDialog();
  return !chosen || Frame_OpenInfobase(chosen->path, &chosen->options);
}

bool TavView_DoClose() {
  // The window handles the message itself and may stay open, so the result true doesn't mean that
  // it is closed.
  if (!Popup_GetHwnd()) Wnd_Send(GetActiveInfobaseView(), WM_CLOSE);
  return true;
}

bool App_DoExit() {
  Wnd_Send(Frame_GetWindow(), WM_CLOSE);
  return true;
}

bool App_DoInfobaseExplorer() {
  const std::string folder = Frame_GetInfobaseDirectory();
  std::error_code unknown;
  // With the error code, status() doesn't throw. Only a folder that certainly doesn't exist is
  // reported here; after any other problem, such as missing permissions, opening it is still
  // tried.
  if (std::filesystem::status(folder, unknown).type() == std::filesystem::file_type::not_found)
    return uikit::Brevio_Fail(kNoSuchFolder, {folder});
  // This callback has no way to return false to the command manager, so it has to set the error
  // and show it itself. It posts this to the frame as a request instead of doing it on the spot.
  const auto onFailure = [] {
    Frame_PostRequest([] {
      uikit::Brevio_Fail(kCannotShowFolder, {""});
      Frame_ShowError();
    });
  };
  const platform::ProgramResult result = Desk_OpenFileOrAddress(folder, onFailure);
  return result.kind == platform::ProgramResult::kRunning ||
         uikit::Brevio_Fail(kCannotShowFolder, {result.error});
}

bool App_DoFindInfobases() {
  // The finder gets the folder and the language of the reader, for example "-l1031" for German.
  const platform::ProgramCall call{
      {Frame_FindTavFind(), Frame_GetInfobaseDirectory(), "-l" + std::to_string(Brevio_GetLocale())}};
  return platform::StartProgram(call).kind == platform::ProgramResult::kRunning ||
         uikit::Brevio_Fail(kCannotStartProgram, {kFinder});
}

bool App_DoCustomize() {
  constexpr std::pair<MenuId, uint32_t> kViewMenus[] = {{kDocumentMenu, kMenuOfDocument},
                                                        {kContentsMenu, kMenuOfContents},
                                                        {kHitListMenu, kMenuOfHitList},
                                                        {kObjectMenu, kMenuOfObject},
                                                        {kPopupMenu, kContextMenuOfPopups},
                                                        {kDocumentContextMenu, kContextMenuOfText},
                                                        {kContentsContextMenu, kContextMenuOfContents},
                                                        {kHitListContextMenu, kContextMenuOfHitList},
                                                        {kDocumentObjectContextMenu, kContextMenuOfObjects},
                                                        {kDocumentTableContextMenu, kContextMenuOfTables},
                                                        {kExtensionMenu, kMenuOfExtension}};
  // The menu of the frame comes first. Its entry points to the menu in the settings and isn't a
  // copy.
  std::vector<tagMENUINFO> menus{
      {kFrameMenu, &GetFrameState().settings.menu, uikit::FormatResourceString(kMenuWithoutInfobase)}};
  for (const auto& [id, name] : kViewMenus)
    menus.push_back({id, TavView_GetMenu(id), uikit::FormatResourceString(name)});
  // Drops the menus that TavView_GetMenu doesn't supply, so the dialog lists only those that
  // exist.
  std::erase_if(menus, [](const tagMENUINFO& info) { return !info.menu; });
  CustomUIDialog(Frame_GetWindow(), menus, GetFrameState().customizePages);
  return true;
}

bool App_DoToolBars() {
  // ToolBarDialog returns true if the user wants to go on to customizing; otherwise the command is
  // done.
  return !ToolBarDialog(Frame_GetWindow()) || App_DoCustomize();
}

bool App_DoOptions() {
  const ZWND view = GetActiveInfobaseView();
  if (!view) return true;
  // The state before the dialog is kept, because Options_Set takes both the new and the old
  // options.
  const tagOPTIONS before = Options_Get(view);
  tagOPTIONS options = before;
  // The view is checked again, since it may have been closed while the dialog was open.
  if (Options_Dialog(Frame_GetWindow(), &options) && IsOpenView(view)) Options_Set(view, options, before);
  return true;
}

// The arrangement is a template parameter because kDo accepts only functions without parameters.
// Each value yields a function of its own.
template <Arrangement How>
bool App_DoArrange() {
  Mdi_Arrange(Frame_GetWindow(), How);
  return true;
}

bool App_DoCloseAllWindows() {
  // Frame_CanClose is asked once for all windows, before the first one is closed. If it refuses,
  // all of them stay open.
  if (Popup_GetHwnd() || !Frame_CanClose()) return true;
  for (const ZWND view : ViewSite_GetViews()) {
    // Closing one view runs notifications, and these or the closing itself may have ended another
    // view of the list.
    if (!IsOpenView(view)) continue;
    // The order matters: extensions hear of the closing before the window is destroyed, and get
    // the last notification after that. By then, the handle only identifies the view and no longer
    // refers to a window.
    ExtMgr_FirePreClose(view, false);
    SetExtCloseNotificationFlag(view, true);
    ExtMgr_FireClose(view);
    ViewSite_DestroyMDIChild(view);
    ExtMgr_FirePostClose(view, false);
  }
  return true;
}

// The number of the command is also the number of its help topic, so a new help command needs a
// topic with the same number.
template <uint32_t Topic>
bool App_DoHelp() {
  return uikit::Help(uikit::kHelpForDialog, Topic) || uikit::Brevio_Fail(kCannotShowHelp);
}

bool App_DoWelcomeDialog() {
  if (!Popup_GetHwnd()) Frame_ShowWelcomeDialog(true);
  return true;
}

bool App_DoAbout() {
  CBrevioAboutDlg(Frame_GetWindow()).DoModal();
  return true;
}

bool HasNoPopup() {
  return !Popup_GetHwnd();
}
bool HasViewAndNoPopup() {
  return GetActiveInfobaseView() && HasNoPopup();
}
// Turns off the help commands while g_bBrixaHelp is set. Frame_ShowWelcomeDialog checks the same
// flag itself, because it can also be called without a command.
bool HasHelp() {
  return !g_bBrixaHelp;
}
bool CanWelcome() {
  return HasNoPopup() && HasHelp();
}
// Without the finder program, the command is disabled, so App_DoFindInfobases doesn't normally run
// with an empty path.
bool HasFinder() {
  return !Frame_FindTavFind().empty();
}

// Makes a callback from a function that needs none of the command's arguments. The lambda has no
// captures, so it converts to a plain function pointer and can stand in a constant table. True
// becomes 1 and false becomes 0.
template <bool (*Run)()>
constexpr CmdExecuteProc kDo = [](const tagZRCMDINFOA*, ZWND, uint32_t) -> int32_t { return Run(); };
// The same for conditions. Rows with nullptr in this place have no condition of their own.
template <bool (*Enabled)()>
constexpr CmdUpdateProc kWhen = [](const tagZRCMDINFOA*, ZWND, tagCMDUI*) -> int32_t { return Enabled(); };

// clang-format off
constexpr uikit::CommandRow kCommands[] = {
    {"New", kCmdNew, kCategoryFile, kDo<App_DoNewFile>, kWhen<HasNoPopup>, {kMainStrip, 24, "document-new"}},
    {"Open", kCmdOpen, kCategoryFile, kDo<App_DoOpenFile>, kWhen<HasNoPopup>,
     {kMainStrip, 25, "document-open"}},
    {"Close", kCmdClose, kCategoryFile, kDo<TavView_DoClose>, kWhen<HasNoPopup>, {}, CMDFLAG_NO_TOOLBAR},
    {"Explore Infobases", kCmdExplore, kCategoryFile, kDo<App_DoInfobaseExplorer>, nullptr,
     {kMainStrip, 11, "document-open-folder"}},
    {"Find Infobases", kCmdFindInfobases, kCategoryFile, kDo<App_DoFindInfobases>, kWhen<HasFinder>,
     {kSecondStrip, 4, "document-open-folder", "edit-find"}},
    {"File List", kCmdFirstRecentFile, kCategoryFile, nullptr, nullptr, {}, CMDFLAG_NO_TOOLBAR},
    {"Exit", kCmdExit, kCategoryFile, kDo<App_DoExit>, nullptr, {}, CMDFLAG_NO_TOOLBAR},
    {"ToolBars", kCmdToolBars, kCategoryView, kDo<App_DoToolBars>, nullptr,
     {kMainStrip, 41, "view-list-icons", "configure"}},
    {"Customize", kCmdCustomize, kCategoryTools, kDo<App_DoCustomize>, kWhen<HasNoPopup>,
     {kMainStrip, 81, "configure-shortcuts"}},
    {"Options", kCmdOptions, kCategoryTools, kDo<App_DoOptions>, kWhen<HasViewAndNoPopup>,
     {kMainStrip, 39, "configure"}},
    {"Cascade", kCmdCascade, kCategoryWindow, kDo<App_DoArrange<Arrangement::kCascade>>, nullptr,
     {kMainStrip, 60, "window-duplicate"}},
    {"Tile Vertical", kCmdTileVertical, kCategoryWindow, kDo<App_DoArrange<Arrangement::kSideBySide>>,
     nullptr, {kMainStrip, 92, "view-split-left-right"}},
    {"Tile Horizontally", kCmdTileHorizontal, kCategoryWindow,
     kDo<App_DoArrange<Arrangement::kStacked>>, nullptr, {kMainStrip, 61, "view-split-top-bottom"}},
    {"Arrange Icons", kCmdArrangeIcons, kCategoryWindow, kDo<App_DoArrange<Arrangement::kIcons>>, nullptr,
     {kMainStrip, 91, "view-list-icons"}},
    {"Close All", kCmdCloseAll, kCategoryWindow, kDo<App_DoCloseAllWindows>, kWhen<HasNoPopup>, {},
     CMDFLAG_NO_TOOLBAR},
    {"Contents", kCmdHelpContents, kCategoryHelp, kDo<App_DoHelp<kCmdHelpContents>>, kWhen<HasHelp>, {},
     CMDFLAG_NO_TOOLBAR},
    {"How Do I", kCmdHowDoI, kCategoryHelp, kDo<App_DoHelp<kCmdHowDoI>>, kWhen<HasHelp>, {},
     CMDFLAG_NO_TOOLBAR},
    {"Overview", kCmdOverview, kCategoryHelp, kDo<App_DoHelp<kCmdOverview>>, kWhen<HasHelp>, {},
     CMDFLAG_NO_TOOLBAR},
    {"Welcome Dialog", kCmdWelcome, kCategoryHelp, kDo<App_DoWelcomeDialog>, kWhen<CanWelcome>, {},
     CMDFLAG_NO_TOOLBAR},
    {"About", kCmdAbout, kCategoryHelp, kDo<App_DoAbout>, nullptr, {}, CMDFLAG_NO_TOOLBAR},
};
// clang-format on

}  // namespace

bool App_RegisterCommands() {
  if (uikit::CmdMgr_RegisterCommands(kCommands)) return true;
  // Takes back the rows that were registered before the failure, so that the commands exist either
  // all together or not at all.
  uikit::CmdMgr_UnRegisterCommands(kCommands);
  return false;
}

void Frame_ShowWelcomeDialog(bool evenIfTurnedOff) {
  if (g_bBrixaHelp || (!evenIfTurnedOff && !Frame_GetWelcomeDialog())) return;
  WelcomeDialog dialog(Frame_GetWindow(), GetFrameState().settings.recentFiles.GetFiles(), HasFinder());
  // The dialog shows the current setting and may change it. It is stored again below however the
  // dialog ends, even if nothing was chosen.
  dialog.showAgain = Frame_GetWelcomeDialog();
  // The dialog lives on the stack, so the pointer is valid only until this function returns. It is
  // set just for the duration of DoModal, when messages are still handled and
  // Frame_CloseWelcomeDialog can be called.
  welcome = &dialog;
  dialog.DoModal();
  welcome = nullptr;
  Frame_SetWelcomeDialog(dialog.showAgain);
  // A file picked from the recent ones is opened directly. The same choice without a file goes on
  // to the command Open, which asks for one.
  if (dialog.choice == WelcomeDialog::kOpen && !dialog.file.empty())
    return Frame_OpenOrShowError(dialog.file);
  // The choice is the index into this table, so the order must follow the enumeration in
  // WelcomeDialog, and a new choice needs a new entry. The 0 stands for kNothing and is never
  // sent.
  constexpr uint32_t kCommandOfChoice[] = {0,          kCmdExplore,  kCmdOpen,
                                           kCmdHowDoI, kCmdOverview, kCmdFindInfobases};
  if (dialog.choice != WelcomeDialog::kNothing) Frame_OnCommand(kCommandOfChoice[dialog.choice], nullptr, 0);
}

void Frame_CloseWelcomeDialog() {
  // Does nothing if the dialog isn't open. Otherwise DoModal returns, and Frame_ShowWelcomeDialog
  // continues with storing the setting.
  if (welcome) Dlg_End(welcome->Window(), kIdCancel);
}

}  // namespace reader::shell
