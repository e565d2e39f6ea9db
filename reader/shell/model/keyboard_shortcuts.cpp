/*
 * Loads, stores, matches and names keyboard shortcuts. A table is an ordered list: the first
 * matching entry with a registered command starts that command, and the first entry of a command
 * supplies its text. Stored entries name their command instead of giving its number, so commands
 * must be registered before a table is read or written. A digest of the defaults is stored with
 * them and decides at the next reading whether the current defaults replace the stored table.
 */
#include "reader/shell/model/keyboard_shortcuts.h"

#include "reader/shell/model/default_settings_checksum.h"
#include "reader/shell/model/list_valued_settings.h"
#include "reader/shell/resources/commands.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

using namespace desk;

// Added to entries that are loaded and to those that are assigned, so that equal shortcuts have
// equal flags when tables are merged.
constexpr uint8_t kNoInvert = 2;
constexpr uint32_t kModifiers = kShiftModifier | kCtrlModifier | kAltModifier;
// The string ID for the name of the key with code 0. The names of the other keys follow in the order of their
// codes.
constexpr uint32_t kFirstKeyName = 14000;

uint32_t GetKeyNameId(uint32_t key) {
  switch (key) {
    case VK_LEFT:
      return msg::kLeftKey;
    case VK_UP:
      return msg::kUpKey;
    case VK_RIGHT:
      return msg::kRightKey;
    case VK_DOWN:
      return msg::kDownKey;
    case VK_INSERT:
      return msg::kInsertKey;
    case VK_DELETE:
      return msg::kDeleteKey;
    default:
      // Key 13 gives string 14013. Codes above 255 share the string of key 0.
      return kFirstKeyName + (key <= UINT8_MAX ? key : 0);
  }
}

std::string GetKeyName(uint32_t key) {
  if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z')) return {static_cast<char>(key)};
  if (key >= VK_F1 && key <= VK_F24) return 'F' + std::to_string(key - VK_F1 + 1);
  if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9)
    return uikit::FormatResourceString(GetKeyNameId(VK_NUMPAD0), {key - VK_NUMPAD0});
  if (const std::string letter = Key_Label(key); !letter.empty()) return letter;
  const char* name = uikit::FindString(GetKeyNameId(key));
  return name ? name : '#' + std::to_string(key);
}

std::string GetModifierNames(uint32_t modifiers) {
  std::string names;
  // The names are joined without a separator, so each string has to bring its own "+".
  if (modifiers & kCtrlModifier) names += uikit::FastString(msg::kCtrlKey);
  if (modifiers & kShiftModifier) names += uikit::FastString(msg::kShiftKey);
  if (modifiers & kAltModifier) names += uikit::FastString(msg::kAltKey);
  return names;
}

std::vector<std::string> FormatKeys(const ZRACCEL& table) {
  std::vector<std::string> values;
  for (const KeyEntry& entry : table) {
    if (const char* name = uikit::CmdMgr_GetCommandName(entry.command)) {
      values.push_back(common::FormatPrintf("%d,%d,%s", {entry.flags, entry.key, name}));
    }
  }
  return values;
}

}  // namespace

std::optional<ZRACCEL> AccelMgr_Load(uint32_t tableId) {
  std::optional<ZRACCEL> table = Res_Keys(uikit::g_hinstResource->GetHandle(), tableId);
  if (table) {
    for (KeyEntry& entry : *table) entry.flags |= kNoInvert;
  }
  return table;
}

std::optional<ZRACCEL> AccelMgr_Read(const uikit::Key& key, std::string_view subkey) {
  ZRACCEL table;
  // The digest needs the strings as stored, including those that the loop skips, so they are kept
  // apart from the table.
  const std::vector<std::string> values = ReadNumberedValues(key.GetSubkey(subkey), "Accel");
  for (const std::string& value : values) {
    std::string_view rest = value;
    const std::optional<int32_t> flags = ConsumeNumber(rest), code = ConsumeNumber(rest);
    const uint32_t command = uikit::CmdMgr_GetCommandID(rest);
    if (!flags || !code || !command) continue;
    table.push_back(
        {static_cast<uint8_t>(*flags), static_cast<uint16_t>(*code), static_cast<uint16_t>(command)});
  }
  // This comes before the digest is compared, so a subkey without usable entries isn't replaced by
  // the defaults.
  if (table.empty()) return std::nullopt;
  return MatchesDefaultSettingsDigest(key.GetSubkey(subkey), values) ? AccelMgr_Load(kDefaultKeys)
                                                                     : std::move(table);
}

bool AccelMgr_Write(const ZRACCEL& table, const uikit::Key& key, std::string_view subkey) {
  const std::optional<ZRACCEL> defaults = AccelMgr_Load(kDefaultKeys);
  // Recreating the subkey removes old entries with higher numbers. If ten shortcuts replaced
  // twelve, Accel10 and Accel11 would otherwise be read again.
  const std::optional<uikit::Key> stored = RecreateSubkey(key, subkey);
  // The digest is that of the defaults, not of this table, so it matches later only if the stored
  // table equals the defaults.
  return defaults && stored && WriteNumberedValues(*stored, "Accel", FormatKeys(table)) &&
         WriteDefaultSettingsDigest(*stored, FormatKeys(*defaults));
}

bool AccelMgr_IsAccelerator(const KeyEntry& entry, Keystroke stroke) {
  // The flags also hold bits that aren't modifiers, so they are masked before the comparison.
  return entry.key == stroke.key &&
         (!(entry.flags & KeyEntry::kVirtualKey) || (entry.flags & kModifiers) == stroke.modifiers);
}

uint32_t AccelMgr_Translate(const ZRACCEL& table, Keystroke stroke) {
  for (const KeyEntry& entry : table) {
    // An entry whose command isn't registered is passed over, so a later entry for the same keys
    // can still match.
    if (AccelMgr_IsAccelerator(entry, stroke) && uikit::CmdMgr_GetCommandInfo(entry.command))
      return entry.command;
  }
  return 0;
}

void AccelMgr_AssignKey(ZRACCEL* table, Keystroke stroke, uint32_t command) {
  std::erase_if(*table, [&](const KeyEntry& entry) { return AccelMgr_IsAccelerator(entry, stroke); });
  // The new entry goes to the end, so a command that still has another shortcut keeps showing the
  // earlier one.
  table->push_back({static_cast<uint8_t>(KeyEntry::kVirtualKey | kNoInvert | stroke.modifiers),
                    static_cast<uint16_t>(stroke.key), static_cast<uint16_t>(command)});
}

ZRACCEL AccelMgr_Merge(const ZRACCEL& current, const ZRACCEL& original, ZRACCEL stored) {
  const auto parts = [](const KeyEntry& entry) { return std::tuple(entry.flags, entry.key, entry.command); };
  // If no other instance of the reader has changed the stored shortcuts, return `current` as it is. This
  // preserves the order of the shortcuts, which matters because menus show the first shortcut of each
  // command.
  if (std::ranges::equal(stored, original, {}, parts, parts)) return current;
  const auto contains = [&](const ZRACCEL& table, const KeyEntry& entry) {
    return std::ranges::find(table, parts(entry), parts) != table.end();
  };
  std::erase_if(
      stored, [&](const KeyEntry& entry) { return contains(original, entry) && !contains(current, entry); });
  // Additions come after removals and take their keys from other commands. If another reader gave
  // a key to Print and this one gave it to Open, Open wins.
  for (const KeyEntry& entry : current) {
    if (!contains(original, entry))
      AccelMgr_AssignKey(&stored, {entry.key, entry.flags & kModifiers}, entry.command);
  }
  return stored;
}

std::string AccelMgr_GetCue(Keystroke stroke) {
  return GetModifierNames(stroke.modifiers) + GetKeyName(stroke.key);
}

std::string AccelMgr_GetCue(const KeyEntry& entry) {
  if (entry.flags & KeyEntry::kVirtualKey) return AccelMgr_GetCue(Keystroke{entry.key, entry.flags});
  return GetModifierNames(entry.flags) + static_cast<char>(entry.key);
}

std::string AccelMgr_GetCue(const ZRACCEL& table, uint32_t command) {
  const auto entry = std::ranges::find(table, command, &KeyEntry::command);
  return entry == table.end() ? "" : AccelMgr_GetCue(*entry);
}

}  // namespace reader::shell
