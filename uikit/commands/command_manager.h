// All commands of a program, by id, name and category, with the texts that the user has changed. A `module`
// is what `platform::LoadModule` gives: it holds the commands' numbered texts and pictures.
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

// Ids from here on belong to the list of windows.
constexpr uint32_t kFirstWindowCommand = 10510;
// The three texts of a command with their two bars.
constexpr size_t kMaxCommandTextsLength = 259;

struct tagCMDUISTRUCT {
  uint32_t id = 0;
  ZWND control = nullptr;
  tagCMDUI* ui = nullptr;
};

// Pictures are names of the desktop's theme; one that begins with "=" is the characters behind that.
struct CommandPicture {
  uint32_t strip = 0;  // with the cell, what `tagZRCMDINFOA` says of it
  int32_t cell = 0;
  const char* name = nullptr;
  const char* badge = nullptr;  // a second picture in its corner
};

// One row of a table of the program's own. Its texts have the number of its id.
struct CommandRow {
  const char* name;
  uint32_t id;
  uint32_t category;  // a text's number
  CmdExecuteProc execute = nullptr;
  CmdUpdateProc update = nullptr;
  CommandPicture picture{};
  uint32_t flags = 0;
  int32_t kind = CMDKIND_BUTTON;
  CmdControlProc control = nullptr;
};

// False when the id or the name is taken, or the category's text is missing.
bool CmdMgr_RegisterCommand(tagZRCMDINFOA* command, uint32_t id, void* module);
// Gives the record an id, and answers that; -1, with the current error set, when it fails.
int32_t CmdMgr_RegisterCommand(tagZRCMDINFOA* command, void* module);
// Up to the first record without a name. At a failure the current error is set; those before it stay.
bool CmdMgr_RegisterCommands(tagZRCMDINFOA* table, void* module);
// The same for rows, with the texts of `g_hinstResource`. The manager keeps their records.
bool CmdMgr_RegisterCommands(std::span<const CommandRow> rows);
void CmdMgr_UnRegisterCommand(uint32_t id);
void CmdMgr_UnRegisterCommands(std::span<const CommandRow> rows);

uint32_t CmdMgr_GetCommandID(std::string_view name);  // 0 when unknown
const char* CmdMgr_GetCommandName(uint32_t id);       // null when unknown
const tagZRCMDINFOA* CmdMgr_GetCommandInfo(uint32_t id, void** module = nullptr);
CommandPicture CmdMgr_GetPicture(uint32_t id);  // without a name when no row gives one

// None for an unknown command, and when its texts are missing.
std::optional<std::string> CmdMgr_GetMenuText(uint32_t id);
std::optional<std::string> CmdMgr_GetQuickHelp(uint32_t id);
std::optional<std::string> CmdMgr_GetToolTip(uint32_t id);
// A "|" becomes a blank. False, and nothing changed, when the three would be too long together.
bool CmdMgr_SetMenuText(uint32_t id, std::string_view text);
bool CmdMgr_SetQuickHelp(uint32_t id, std::string_view text);
bool CmdMgr_SetToolTip(uint32_t id, std::string_view text);
// By how many characters the three may still grow.
size_t CmdMgr_GetRemainingLength(uint32_t id);
// Forgets all changed texts, also those stored below the configuration key.
void CmdMgr_ResetCommandUIStrings(const Key& key);

// Both sorted without case; the commands by name.
std::vector<std::string> CmdMgr_EnumCategories();
std::vector<const tagZRCMDINFOA*> CmdMgr_EnumCommands(std::string_view category);

// The changed texts below the configuration key, which may be null. Read them once all commands are there.
bool CmdMgr_Initialize(const Key* key);
bool CmdMgr_Read(const Key& key);
bool CmdMgr_Write(const Key& key);
// Writes, and then forgets every command.
void CmdMgr_Terminate(const Key* key);
void CmdMgr_Destroy();

// Asks the command's update procedure and gives the answer to `Enable`. An unknown command is disabled.
void CmdMgr_UpdateCommandUI(const tagCMDUISTRUCT& request);

// What that gives, as a value.
struct CommandState {
  bool enabled = true;
  std::optional<int32_t> check;  // none for a command that marks nothing
  bool radio = false;
  std::optional<std::string> text;
};
CommandState CmdMgr_GetState(uint32_t id, ZWND control = nullptr);

}  // namespace uikit
