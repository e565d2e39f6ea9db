// Assigns mnemonics, the underlined letters in dialogs and menus
#pragma once

#include <string>

#include "platform/desk/dialogs/dialog_resource_format.h"

namespace resources {

// Adds a mnemonic to each text that has none. The new ones don't use `reservedLetters`, which are in lower
// case. Stops with an error if two texts that are visible at the same time have the same mnemonic.
void AssignMnemonics(desk::FormNode* form, const std::string& reservedLetters);

}  // namespace resources
