/*
 * Keeps one process-wide table of commands, indexed by ID and by name, and answers queries from
 * it. Both indexes change together, so an ID found by name has an entry too. A command's texts
 * come from its record or its library until the user changes them. From then on, a joined copy in
 * the table takes precedence, and only copies that differ from the stored settings are written
 * back.
 */
#include "uikit/commands/command_manager.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>

#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/strings.enu.h"
#include "uikit/error/current_error.h"

namespace uikit {
namespace {

constexpr std::string_view kTextsKey = "UI\\Commands";
constexpr uint32_t kImportUrlId = 5008;
constexpr uint32_t kFirstGeneratedId = 5509;
// Smaller values are resource numbers, not pointers, following the Windows convention that the
// lowest 64 KB contain no valid addresses.
constexpr uintptr_t kFirstAddress = 0x10000;

// `is_transparent` lets the map look up a `std::string_view` without building a `std::string`.
// Names that differ only in case are equal, so "Zoom" and "zOOM" can't both be registered.
struct NoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return platform::CompareNoCase(a, b) < 0; }
};

// `record` points to the caller's structure, which must stay alive until the command is removed,
// or to `owned` if the command comes from a `CommandRow`. `changedTexts` contains all three texts
// joined with "|", and `storedTexts` is the value last read from the settings.
struct Command {
  const tagZRCMDINFOA* record = nullptr;
  std::unique_ptr<tagZRCMDINFOA> owned;
  CommandPicture picture;
  void* module = nullptr;
  std::string name, category;
  std::optional<std::string> changedTexts, storedTexts;
};

struct CMDMGR {
  std::map<uint32_t, Command> byId;
  std::map<std::string, uint32_t, NoCase> byName;
  uint32_t nextId = kFirstGeneratedId;
};

// The table is allocated once and never deleted, so code that runs during program exit can still
// use it.
CMDMGR& Manager() {
  static auto* manager = new CMDMGR;
  return *manager;
}

Command* Find(uint32_t id) {
  const auto found = Manager().byId.find(id);
  return found == Manager().byId.end() ? nullptr : &found->second;
}

// Returns a pointer unchanged, and looks up a number in `module`: with `FindString` if that is the
// program's own resource module, otherwise with the procedure that the library exports. A number
// without a module gives null.
const char* TextOrNumbered(uintptr_t textOrNumber, void* module) {
  if (textOrNumber >= kFirstAddress) return reinterpret_cast<const char*>(textOrNumber);
  const auto number = static_cast<uint32_t>(textOrNumber);
  if (!module) return nullptr;
  if (g_hinstResource && module == g_hinstResource->GetHandle()) return FindString(number);
  const auto find = reinterpret_cast<platform::FindResourceProc>(
      platform::FindModuleProcedure(module, platform::kFindResource));
  size_t size = 0;
  return find ? reinterpret_cast<const char*>(find(nullptr, number, &size)) : nullptr;
}

// The values are indexes into `Parts` and also give the order of the texts in the joined string,
// so reordering them would mix up texts that are already stored.
enum Part { kMenuText, kQuickHelp, kToolTip };
using Parts = std::array<std::string, 3>;

// Splits the joined texts at each "|". For example, "&Zoom||a b" gives "&Zoom", an empty quick
// help and "a b". Missing parts are empty, and anything after a third "|" is dropped.
std::optional<Parts> GetParts(uint32_t id) {
  const Command* command = Find(id);
  if (!command) return std::nullopt;
  const char* all = command->changedTexts ? command->changedTexts->c_str()
                                          : TextOrNumbered(command->record->uStringID, command->module);
  if (!all) return std::nullopt;
  std::string_view rest = std::string_view(all).substr(0, kMaxCommandTextsLength);
  Parts parts;
  for (std::string& part : parts) {
    part = rest.substr(0, rest.find('|'));
    // The last part may have no "|" after it, so the length to remove is limited to what is left.
    rest.remove_prefix(std::min(rest.size(), part.size() + 1));
  }
  return parts;
}

std::string Join(const Parts& parts) {
  return parts[kMenuText] + '|' + parts[kQuickHelp] + '|' + parts[kToolTip];
}

std::optional<std::string> GetCmdUIString(uint32_t id, Part part) {
  const std::optional<Parts> parts = GetParts(id);
  return parts ? std::optional((*parts)[part]) : std::nullopt;
}

// Rebuilds the joined string with one part replaced. A command whose texts are missing starts with
// three empty ones, so it can still be given a text.
bool SetCmdUIString(uint32_t id, Part part, std::string_view text) {
  Command* command = Find(id);
  if (!command) return false;
  Parts parts = GetParts(id).value_or(Parts{});
  parts[part] = text;
  // A "|" inside a text would be taken for a separator the next time the string is split.
  std::ranges::replace(parts[part], '|', ' ');
  std::string joined = Join(parts);
  if (joined.size() > kMaxCommandTextsLength) return false;
  command->changedTexts = std::move(joined);
  return true;
}

void ForgetChangedTexts() {
  for (auto& [id, command] : Manager().byId) command.changedTexts = command.storedTexts = std::nullopt;
}

// The callbacks in `tagCMDUI` are plain function pointers without captures, so they find their
// result through the address in `target[0]`.
CommandState& GetState(tagCMDUI* ui) {
  return *reinterpret_cast<CommandState*>(ui->target[0]);
}

}  // namespace

bool CmdMgr_RegisterCommand(tagZRCMDINFOA* command, uint32_t id, void* module) {
  CMDMGR& manager = Manager();
  const char* category = TextOrNumbered(reinterpret_cast<uintptr_t>(command->lpszCategory), module);
  // ID 0 is refused because `CmdMgr_GetCommandID` returns 0 for an unknown name.
  if (!category || !command->lpszName || id == 0 || id >= kFirstWindowCommand) return false;
  // The name is inserted only after all other checks have passed, so a refused command leaves
  // nothing behind in either map.
  if (manager.byId.contains(id) || !manager.byName.emplace(command->lpszName, id).second) return false;
  // The caller's record is changed too: a category given as a number is replaced with its text.
  command->lpszCategory = category;
  manager.byId[id] = {.record = command, .module = module, .name = command->lpszName, .category = category};
  return true;
}

int32_t CmdMgr_RegisterCommand(tagZRCMDINFOA* command, void* module) {
  const char* category = TextOrNumbered(reinterpret_cast<uintptr_t>(command->lpszCategory), module);
  const bool reserved = category && command->lpszName && platform::EqualNoCase(category, "ImportURL") &&
                        platform::EqualNoCase(command->lpszName, "Import URL");
  const uint32_t id = reserved ? kImportUrlId : Manager().nextId;
  if (!CmdMgr_RegisterCommand(command, id, module)) {
    Brevio_Error(msg::kCommandNotRegistered, {command->lpszName});
    return -1;
  }
  // Only a successful registration uses up a number. If "Zoom" gets 5509 and the next command is
  // refused, the one after it gets 5510.
  if (!reserved) ++Manager().nextId;
  // Only the table's copy of the category gets the text from the resources. The record keeps the
  // original one.
  if (const char* shown = FindString(msg::kImportUrlCategory); reserved && shown)
    Manager().byId[id].category = shown;
  command->uCommandID = id;
  return static_cast<int32_t>(id);
}

bool CmdMgr_RegisterCommands(tagZRCMDINFOA* table, void* module) {
  for (; table->lpszName; ++table) {
    if (!CmdMgr_RegisterCommand(table, table->uCommandID, module))
      return Brevio_Fail(msg::kCommandsNotRegistered, {table->lpszName});
  }
  return true;
}

bool CmdMgr_RegisterCommands(std::span<const CommandRow> rows) {
  for (const CommandRow& row : rows) {
    auto record = std::make_unique<tagZRCMDINFOA>(
        tagZRCMDINFOA{sizeof(tagZRCMDINFOA), FindString(row.category), row.name, row.execute, row.update,
                      row.flags, row.id, row.picture.strip, row.picture.cell, row.kind, row.control, row.id});
    if (!CmdMgr_RegisterCommand(record.get(), row.id,
                                g_hinstResource ? g_hinstResource->GetHandle() : nullptr)) {
      return Brevio_Fail(msg::kCommandsNotRegistered, {row.name});
    }
    Command* command = Find(row.id);
    // Moving the pointer doesn't move the structure, so `command->record` stays valid. If
    // registration fails, no entry refers to the record, and it is simply freed.
    command->owned = std::move(record);
    command->picture = row.picture;
  }
  return true;
}

void CmdMgr_UnRegisterCommand(uint32_t id) {
  const Command* command = Find(id);
  if (!command) return;
  // The name has to be erased first, because erasing the entry in `byId` destroys `command` and
  // any record it owns.
  Manager().byName.erase(command->name);
  Manager().byId.erase(id);
}

void CmdMgr_UnRegisterCommands(std::span<const CommandRow> rows) {
  for (const CommandRow& row : rows) {
    // A row whose name belongs to a command with a different ID was never registered itself, so
    // that other command is left alone.
    if (CmdMgr_GetCommandID(row.name) == row.id) CmdMgr_UnRegisterCommand(row.id);
  }
}

uint32_t CmdMgr_GetCommandID(std::string_view name) {
  const auto found = Manager().byName.find(name);
  return found == Manager().byName.end() ? 0 : found->second;
}

const char* CmdMgr_GetCommandName(uint32_t id) {
  const Command* command = Find(id);
  return command ? command->name.c_str() : nullptr;
}

const tagZRCMDINFOA* CmdMgr_GetCommandInfo(uint32_t id, void** module) {
  const Command* command = Find(id);
  if (!command) return nullptr;
  if (module) *module = command->module;
  return command->record;
}

CommandPicture CmdMgr_GetPicture(uint32_t commandId) {
  const Command* command = Find(commandId);
  return command ? command->picture : CommandPicture{};
}

std::optional<std::string> CmdMgr_GetMenuText(uint32_t commandId) {
  return GetCmdUIString(commandId, kMenuText);
}
std::optional<std::string> CmdMgr_GetQuickHelp(uint32_t commandId) {
  return GetCmdUIString(commandId, kQuickHelp);
}
std::optional<std::string> CmdMgr_GetToolTip(uint32_t commandId) {
  return GetCmdUIString(commandId, kToolTip);
}
bool CmdMgr_SetMenuText(uint32_t commandId, std::string_view text) {
  return SetCmdUIString(commandId, kMenuText, text);
}
bool CmdMgr_SetQuickHelp(uint32_t commandId, std::string_view text) {
  return SetCmdUIString(commandId, kQuickHelp, text);
}
bool CmdMgr_SetToolTip(uint32_t commandId, std::string_view text) {
  return SetCmdUIString(commandId, kToolTip, text);
}

// The two separators count as well: "&Zoom||a b" has 10 characters, which leaves 249. Texts of
// full length without any "|" grow to 261 when joined again, and `std::min` keeps the subtraction
// from wrapping around.
size_t CmdMgr_GetRemainingTextLength(uint32_t commandId) {
  return kMaxCommandTextsLength -
         std::min(kMaxCommandTextsLength, Join(GetParts(commandId).value_or(Parts{})).size());
}

void CmdMgr_ResetCommandUIStrings(const Key& key) {
  key.Delete(kTextsKey);
  ForgetChangedTexts();
}

std::vector<std::string> CmdMgr_EnumCategories() {
  std::vector<std::string> categories;
  for (const auto& [id, command] : Manager().byId) {
    // The list stays sorted during insertion, so one binary search finds both a duplicate and the
    // place for a new name. Of several spellings, the one with the lowest command ID is kept.
    const auto place = std::ranges::lower_bound(categories, command.category, NoCase());
    if (place == categories.end() || !platform::EqualNoCase(*place, command.category)) {
      categories.insert(place, command.category);
    }
  }
  return categories;
}

std::vector<const tagZRCMDINFOA*> CmdMgr_EnumCommands(std::string_view category) {
  std::vector<const tagZRCMDINFOA*> commands;
  for (const auto& [name, id] : Manager().byName) {
    if (platform::EqualNoCase(Find(id)->category, category)) commands.push_back(Find(id)->record);
  }
  return commands;
}

// Returns true even if `CmdMgr_Read` finds no stored texts.
bool CmdMgr_Initialize(const Key* key) {
  ForgetChangedTexts();
  if (key) CmdMgr_Read(*key);
  return true;
}

bool CmdMgr_Read(const Key& key) {
  ForgetChangedTexts();
  const std::optional<Key> texts = key.Open(kTextsKey);
  if (!texts) return false;
  for (const KeyValue& value : texts->GetValues()) {
    // Values are stored under the command's name. An unknown name gives ID 0, for which `Find`
    // returns null. Setting both members marks the texts as unchanged since they were read.
    if (Command* command = Find(CmdMgr_GetCommandID(value.name)))
      command->changedTexts = command->storedTexts = value.text;
  }
  return true;
}

// Stops at the first text that can't be written. `changedTexts` can be dereferenced when the two
// differ, because it is empty only while `storedTexts` is empty too.
bool CmdMgr_Write(const Key& key) {
  const Key texts = key.GetSubkey(kTextsKey);
  return std::ranges::all_of(Manager().byId, [&](const auto& entry) {
    const Command& command = entry.second;
    return command.changedTexts == command.storedTexts || texts.Write(command.name, *command.changedTexts);
  });
}

void CmdMgr_Terminate(const Key* key) {
  if (key) CmdMgr_Write(*key);
  CmdMgr_Destroy();
}

void CmdMgr_Destroy() {
  // This also frees the owned records and makes generated IDs start at 5509 again.
  Manager() = {};
}

void CmdMgr_UpdateCommandUI(const tagCMDUISTRUCT& request) {
  if (request.id >= kFirstWindowCommand) return;
  const tagZRCMDINFOA* command = CmdMgr_GetCommandInfo(request.id);
  // A command without an update procedure is enabled. `Enable` is called after the procedure, so
  // the procedure's return value has the last word.
  const bool enabled =
      command && (!command->pfnUpdate || command->pfnUpdate(command, request.control, request.ui));
  request.ui->Enable(request.ui, enabled);
}

// Runs the update procedure against a temporary `tagCMDUI` that records the calls in `state`. IDs
// from `kFirstWindowCommand` on are skipped by `CmdMgr_UpdateCommandUI`, so they keep the default
// state, which is enabled.
CommandState CmdMgr_GetState(uint32_t commandId, ZWND control) {
  CommandState state;
  tagCMDUI ui{
      .Enable = [](tagCMDUI* ui, int32_t enabled) { GetState(ui).enabled = enabled != 0; },
      .SetCheck = [](tagCMDUI* ui, int32_t check) { GetState(ui).check = check; },
      .SetRadio =
          [](tagCMDUI* ui, int32_t check) {
            GetState(ui).check = check;
            GetState(ui).radio = true;
          },
      .SetText = [](tagCMDUI* ui, const char* text) { GetState(ui).text = text ? text : ""; },
      .target = {reinterpret_cast<uintptr_t>(&state)},
  };
  CmdMgr_UpdateCommandUI({commandId, control, &ui});
  return state;
}

}  // namespace uikit
