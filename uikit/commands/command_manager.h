// Manages a list of all commands in a program, with their IDs, names and categories, and with texts that the
// user has changed. A `module` is a handle from `platform::LoadModule` for the library that contains the
// commands' texts and pictures.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"
#include "uikit/extension/command.h"

namespace uikit {

// This ID and all higher ones are reserved for the open windows that are listed in the Window menu.
constexpr uint32_t kFirstWindowCommand = 10510;
// maximum length of a command's menu text, quick help and tool tip, including the two "|" between them
constexpr size_t kMaxCommandTextsLength = 259;

struct tagCMDUISTRUCT {
  uint32_t id = 0;
  ZWND control = nullptr;
  tagCMDUI* ui = nullptr;
};

// The picture on a command's button. `name` and `badge` are names of icons in the desktop theme. If a name
// starts with "=", the characters after it are drawn instead of an icon.
struct CommandPicture {
  uint32_t strip = 0;  // `strip` and `cell` correspond to `uBitmapID` and `nImage` in `tagZRCMDINFOA`
  int32_t cell = 0;
  const char* name = nullptr;
  const char* badge = nullptr;  // a second, smaller picture in the corner
};

// A row in one of the program's own command tables. The command's ID is also the number of its texts in the
// resource module.
struct CommandRow {
  const char* name;
  uint32_t id;
  uint32_t category;  // number of the text that contains the category's name
  CmdExecuteProc execute = nullptr;
  CmdUpdateProc update = nullptr;
  CommandPicture picture{};
  uint32_t flags = 0;
  int32_t kind = CMDKIND_BUTTON;
  CmdControlProc control = nullptr;
};

// Returns false if the ID or the name is already in use, or if the text for the category is missing.
bool CmdMgr_RegisterCommand(tagZRCMDINFOA* command, uint32_t id, void* module);
// Registers a command and assigns it an ID. Returns the ID, or sets the current error and returns -1.
int32_t CmdMgr_RegisterCommand(tagZRCMDINFOA* command, void* module);
// Registers all commands in the table up to the first one without a name. Stops at the first error, sets the
// current error and returns false; commands that are already registered stay registered.
bool CmdMgr_RegisterCommands(tagZRCMDINFOA* table, void* module);
// Registers one command for each row. The commands' texts are in `g_hinstResource`. The manager creates and
// owns the `tagZRCMDINFOA` for each row.
bool CmdMgr_RegisterCommands(std::span<const CommandRow> rows);
void CmdMgr_UnRegisterCommand(uint32_t id);
void CmdMgr_UnRegisterCommands(std::span<const CommandRow> rows);

uint32_t CmdMgr_GetCommandID(std::string_view name);  // 0 if there is no such command
const char* CmdMgr_GetCommandName(uint32_t id);       // null if there is no such command
const tagZRCMDINFOA* CmdMgr_GetCommandInfo(uint32_t id, void** module = nullptr);
// Returns a picture without a name if the command wasn't registered with a `CommandRow`.
CommandPicture CmdMgr_GetPicture(uint32_t commandId);

// Return nothing if there is no such command or if its texts are missing.
std::optional<std::string> CmdMgr_GetMenuText(uint32_t commandId);
std::optional<std::string> CmdMgr_GetQuickHelp(uint32_t commandId);
std::optional<std::string> CmdMgr_GetToolTip(uint32_t commandId);
// Change one of the three texts. Each "|" in the new text is replaced with a blank. If the three texts
// together would get too long, these functions change nothing and return false.
bool CmdMgr_SetMenuText(uint32_t commandId, std::string_view text);
bool CmdMgr_SetQuickHelp(uint32_t commandId, std::string_view text);
bool CmdMgr_SetToolTip(uint32_t commandId, std::string_view text);
// Returns how many characters can still be added to the three texts together.
size_t CmdMgr_GetRemainingTextLength(uint32_t commandId);
// Restores the original texts of all commands, and deletes the changed texts from the user's settings under
// `key`.
void CmdMgr_ResetCommandUIStrings(const Key& key);

// Return the names of all categories, and all commands in a category. Both lists are sorted by name, ignoring
// case.
std::vector<std::string> CmdMgr_EnumCategories();
std::vector<const tagZRCMDINFOA*> CmdMgr_EnumCommands(std::string_view category);

// Read and write the texts that the user has changed, which are stored under `key`. If `key` is null,
// CmdMgr_Initialize reads nothing, and CmdMgr_Terminate writes nothing. Call CmdMgr_Initialize or CmdMgr_Read
// after all commands have been registered, because changed texts for unknown commands are skipped.
bool CmdMgr_Initialize(const Key* key);
bool CmdMgr_Read(const Key& key);
bool CmdMgr_Write(const Key& key);
// Writes the changed texts, then removes all commands.
void CmdMgr_Terminate(const Key* key);
void CmdMgr_Destroy();

// Calls the command's update procedure, and enables or disables the menu item or button accordingly. Unknown
// commands are disabled.
void CmdMgr_UpdateCommandUI(const tagCMDUISTRUCT& request);

// The state of a command's menu item or button, as set by the command's update procedure.
struct CommandState {
  bool enabled = true;
  std::optional<int32_t> check;  // empty if the command has no check mark
  bool radio = false;
  std::optional<std::string> text;
};
CommandState CmdMgr_GetState(uint32_t commandId, ZWND control = nullptr);

}  // namespace uikit
