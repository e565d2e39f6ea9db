// The underlined letters of dialogs and menus.
#pragma once

#include <string>

#include "platform/desk/dialogs/form.h"

namespace resources {

// Fails when two texts that show together have the same mnemonic, and gives a free one, other than the
// lower-case letters `reserved`, to those that have none.
void AssignMnemonics(desk::FormNode* form, const std::string& reservedLetters);

}  // namespace resources
