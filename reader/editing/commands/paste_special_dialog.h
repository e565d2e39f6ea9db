#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// Lets the user choose one of the formats on the clipboard. Returns nullopt if the user cancels the dialog.
std::optional<uint32_t> PasteSpecialDialog(ZWND owner);

}  // namespace reader
