// Keyboard shortcuts that start commands. In the settings, an entry such as "Accel0" = "11,78,New" contains
// the flags, the key and the name of the command.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/keys.h"
#include "platform/desk/resources.h"
#include "uikit/base/key.h"

namespace reader::shell {

using ZRACCEL = std::vector<desk::KeyEntry>;

constexpr uint32_t kDefaultKeys = 101;

std::optional<ZRACCEL> AccelMgr_Load(uint32_t tableId);
// Reads the shortcuts from the settings. If the user hasn't changed them, returns the default shortcuts
// instead. Entries for unknown commands are ignored. Returns nullopt if no entries remain.
std::optional<ZRACCEL> AccelMgr_Read(const uikit::Key& key, std::string_view subkey);
bool AccelMgr_Write(const ZRACCEL& table, const uikit::Key& key, std::string_view subkey);

// Reports whether the keys that the user has pressed match this entry. If the entry is for a character
// instead of a key, modifier keys are ignored.
bool AccelMgr_IsAccelerator(const desk::KeyEntry& entry, desk::Keystroke stroke);
// Returns the command of the first entry that matches, or 0 if there is none.
uint32_t AccelMgr_Translate(const ZRACCEL& table, desk::Keystroke stroke);
// Assigns a key to this command. The key no longer starts any other command.
void AccelMgr_AssignKey(ZRACCEL* table, desk::Keystroke stroke, uint32_t command);
// Applies all differences between `original` and `current` to the stored shortcuts: adds each shortcut that
// was added, and removes each one that was removed. Returns the result.
ZRACCEL AccelMgr_Merge(const ZRACCEL& current, const ZRACCEL& original, ZRACCEL stored);

// Returns the names of the keys in the user's language, such as "Ctrl+Shift+Del".
std::string AccelMgr_GetCue(desk::Keystroke stroke);
std::string AccelMgr_GetCue(const desk::KeyEntry& entry);
// Returns the name of the first shortcut for this command, or an empty string if there is none.
std::string AccelMgr_GetCue(const ZRACCEL& table, uint32_t command);

}  // namespace reader::shell
