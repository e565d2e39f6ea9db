// The keys that start commands. Stored as "Accel0" = "flags,key,command's name" and so on.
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
// Entries of unknown commands are left out; none when nothing remains. The default keys when the user has not
// changed them.
std::optional<ZRACCEL> AccelMgr_Read(const uikit::Key& key, std::string_view subkey);
bool AccelMgr_Write(const ZRACCEL& table, const uikit::Key& key, std::string_view subkey);

// An entry for a character matches whatever is held with it.
bool AccelMgr_IsAccelerator(const desk::KeyEntry& entry, desk::Keystroke stroke);
// The command of the first entry that matches; 0 when there is none.
uint32_t AccelMgr_Translate(const ZRACCEL& table, desk::Keystroke stroke);
// The key then starts this command and no other.
void AccelMgr_Assign(ZRACCEL* table, desk::Keystroke stroke, uint32_t command);

// "Ctrl+Shift+Del", in the user's language.
std::string AccelMgr_GetCue(desk::Keystroke stroke);
std::string AccelMgr_GetCue(const desk::KeyEntry& entry);
// Of the command's first key; empty when it has none.
std::string AccelMgr_GetCue(const ZRACCEL& table, uint32_t command);

}  // namespace reader::shell
