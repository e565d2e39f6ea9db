// Prepares menus when they open. Commands get their current captions, shortcuts and states. Some commands are
// replaced by lists, such as the list of recent files.
#include <filesystem>

#include "common/ascii_case.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/model/customizable_menu_builder.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {

using namespace desk;
using shell::GetFrameState;

namespace {

// Gives the texts consecutive IDs, so that `Execute` can get the index back by subtracting the
// first ID of the range. Texts that would go past `last` are dropped, because their IDs would
// belong to other commands. With `first` 100 and `last` 102, five texts yield three items.
Menu CreateNumberedItems(const std::vector<std::string>& texts, uint32_t first, uint32_t last) {
  Menu items;
  for (uint32_t i = 0; i < texts.size() && first + i <= last; ++i)
    items.push_back({.id = first + i, .text = texts[i]});
  return items;
}

// The names are escaped, so that an ampersand in a template name is displayed instead of marking a
// shortcut letter.
Menu CreateQueryTemplateItems(ZWND view) {
  std::vector<std::string> names = TavView_GetQueryTemplates(view);
  std::ranges::transform(names, names.begin(), Menu_EscapeText);
  return CreateNumberedItems(names, msg::kCmdFirstQueryTemplate, kCmdLastQueryTemplate);
}

Menu CreateRecentFileItems() {
  const shell::CRecentFileList& recent = GetFrameState().settings.recentFiles;
  std::error_code ignored;
  // With an error code, `current_path` doesn't throw. If it fails, the folder is empty and the
  // menu still opens.
  const std::string folder = std::filesystem::current_path(ignored);
  Menu items;
  // IDs count from 0 and captions from 1. The file at index 0 gets the ID `kCmdFirstRecentFile`
  // and a caption that starts with "&1 ". The index must match the order of `GetFiles`, because
  // `Frame_DoRecentFileList` looks up the file by it.
  for (uint32_t i = 0; i < recent.GetFiles().size(); ++i) {
    items.push_back(
        {.id = msg::kCmdFirstRecentFile + i,
         .text = '&' + std::to_string(i + 1) + ' ' + Menu_EscapeText(recent.GetDisplayName(i, folder))});
  }
  return items;
}

// Wraps the verbs in a single submenu that is named after the selected object. The name is
// escaped, but the verbs are passed on unchanged. The verb IDs count from `kCmdFirstVerb`, which
// `Execute` subtracts again.
Menu CreateVerbItems(ZWND view) {
  const ObjectVerbs object = TavView_GetObjectVerbs(view);
  if (object.verbs.empty()) return {};
  const std::string name =
      object.objectName.empty() ? uikit::FormatResourceString(msg::kUnknownObject) : object.objectName;
  const bool isEmbedded = common::EqualIgnoringAsciiCase(name.substr(0, 3), "OLE");
  return {{.kind = MenuItem::kPopup,
           .text = uikit::FormatResourceString(isEmbedded ? msg::kEmbeddedObjectMenu : msg::kObjectMenuOfType,
                                               {Menu_EscapeText(name)}),
           .items = CreateNumberedItems(object.verbs, kCmdFirstVerb, kCmdLastVerb)}};
}

// Returns the items that replace a command if it represents a list, such as the recent files. Returns nullopt
// for all other commands.
std::optional<Menu> CreateReplacementItems(uint32_t id, ZWND view) {
  if (id == msg::kCmdFirstRecentFile) return CreateRecentFileItems();
  // Without a view, the result is an empty list and not nullopt. `OnInitMenuPopup` then displays
  // the caption of the command as a disabled item.
  if (id == msg::kCmdFirstQueryTemplate) return view ? CreateQueryTemplateItems(view) : Menu();
  if (id == msg::kCmdObjectVerbs) return view ? CreateVerbItems(view) : Menu();
  return std::nullopt;
}

// A caption from the command's current state takes precedence over the general menu text.
MenuItem CreateCommandItem(uint32_t id, ZWND view) {
  const uikit::CommandState state = shell::Frame_GetCommandState(id);
  MenuItem item{.id = id,
                .text = state.text ? *state.text : uikit::CmdMgr_GetMenuText(id).value_or(""),
                .key = shell::AccelMgr_GetCue(GetFrameState().settings.keys, id),
                .enabled = state.enabled};
  if (state.check == 1) item.mark = state.radio ? MenuItem::kRadio : MenuItem::kChecked;
  // The name of the step comes from the view, so it is added only if Undo would act on the view.
  // If a text field has the focus, Undo goes to that field and the plain caption stays.
  if (id == msg::kCmdUndo && view && !shell::Frame_GetFieldForCommand(id)) {
    if (const std::string name = TavView_GetUndoName(view); !name.empty())
      item.text = uikit::FormatResourceString(msg::kUndoOfStep, {item.text, name});
  }
  return item;
}

// Builds a second list and swaps it in at the end, because one item can turn into several or into
// none.
void OnInitMenuPopup(Menu* items) {
  const ZWND view = shell::GetActiveInfobaseView();
  Menu prepared;
  for (MenuItem& item : *items) {
    // Separators, submenus and the later IDs of a range are kept as they are. Only ordinary
    // commands and the first ID of a range, which stands for the whole list, are processed
    // further.
    if (item.kind != MenuItem::kCommand || shell::Frame_GetFirstCommandOfRange(item.id) != item.id) {
      prepared.push_back(std::move(item));
    } else if (const std::optional<Menu> list = CreateReplacementItems(item.id, view); !list) {
      // Commands that the command manager doesn't know are left out of the menu.
      if (uikit::CmdMgr_GetCommandInfo(item.id)) prepared.push_back(CreateCommandItem(item.id, view));
    } else if (list->empty()) {
      prepared.push_back(
          {.id = item.id, .text = uikit::CmdMgr_GetMenuText(item.id).value_or(""), .enabled = false});
    } else {
      prepared.insert(prepared.end(), list->begin(), list->end());
    }
  }
  *items = std::move(prepared);
}

// The menu bar and the context menus share these hooks, so both prepare their items and display
// help in the same way.
MenuHooks CreateHooks() {
  return {
      .prepareItems = OnInitMenuPopup,
      .getPicture = Frame_GetCommandPicture,
      .onHighlighted =
          [](uint32_t id) {
            // The help text belongs to the range, so each recent file displays the same message.
            Status_ShowMessage(
                GetFrameState().window,
                uikit::CmdMgr_GetQuickHelp(shell::Frame_GetFirstCommandOfRange(id)).value_or(""));
          },
      .onClosed = [] { Status_ClearMessage(GetFrameState().window); },
      .onHelp =
          [](uint32_t id) {
            if (!uikit::Help(uikit::kHelpForCommand, shell::Frame_GetFirstCommandOfRange(id)))
              uikit::Help(uikit::kHelpForCommand, msg::kCmdHelpContents);
          },
  };
}

}  // namespace

void Frame_ShowContextMenu(const tagPZRMENU& menu, ZPOINT onScreen) {
  // If a popup is open, the menu must belong to it. Otherwise, the popup would no longer be active.
  const ZWND owner = Popup_GetHwnd() ? Popup_GetHwnd() : GetFrameState().window;
  // The result is 0 if the user closes the menu without choosing anything.
  if (const uint32_t id =
          Menu_ShowContextMenu(owner, shell::MenuMgr_CreateMenu(menu), onScreen, CreateHooks())) {
    // The command is posted, so it runs only after this function has returned to its caller.
    Wnd_Post(GetFrameState().window, WM_COMMAND, CombineWords(id, 0));
  }
}

namespace shell {

// If the answer to `FM_GETMENU` is null, the frame's own menu applies. The caller doesn't own the
// result and should copy what it wants to keep, as `Frame_UpdateMenu` does.
const tagPZRMENU* Frame_GetActiveMenu() {
  const auto* menu = reinterpret_cast<const tagPZRMENU*>(Wnd_Send(GetActiveInfobaseView(), FM_GETMENU));
  return menu ? menu : &GetFrameState().settings.menu;
}

void Frame_UpdateMenu() {
  tagFRAME& frame = GetFrameState();
  const tagPZRMENU* menu = Frame_GetActiveMenu();
  // Rebuilds the menu bar only if the items differ from those on display, so frequent calls cost
  // little. The comparison needs the copy in `shownMenu`, because the menu of a view may be gone
  // by the next call.
  if (frame.shownMenu && frame.shownMenu->items == menu->items) return;
  frame.shownMenu = *menu;
  Menu_SetBar(frame.window, MenuMgr_CreateMenu(*menu), CreateHooks());
}

// Maps the ID of a list entry to the command that has the caption, help and state for the whole
// list. For example, `kCmdFirstRecentFile` + 2 becomes `kCmdFirstRecentFile`. Other commands are
// returned unchanged. The range for verbs starts at `kCmdObjectVerbs`, the ID of the placeholder
// in the menu, although the verbs themselves count from `kCmdFirstVerb`.
uint32_t Frame_GetFirstCommandOfRange(uint32_t commandId) {
  if (commandId >= msg::kCmdFirstRecentFile && commandId <= kCmdLastRecentFile)
    return msg::kCmdFirstRecentFile;
  if (commandId >= msg::kCmdFirstQueryTemplate && commandId <= kCmdLastQueryTemplate)
    return msg::kCmdFirstQueryTemplate;
  return commandId >= msg::kCmdObjectVerbs && commandId <= kCmdLastVerb ? msg::kCmdObjectVerbs : commandId;
}

}  // namespace shell
}  // namespace reader
