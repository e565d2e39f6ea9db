#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// Lets the user choose one of the clipboard's formats. None when cancelled.
std::optional<uint32_t> PasteSpecialDialog(ZWND owner);

}  // namespace reader
