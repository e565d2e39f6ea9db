// Asks for a new name. Whether that is free, and the renaming itself, are the caller's business.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/desk/font.h"

namespace dialogs {

// At most `longest` characters, shown in `font` unless that is null. None when cancelled.
std::optional<std::string> RenameDialog(ZWND parent, const desk::Font* font, std::string_view caption,
                                        std::string_view oldName, size_t longest);

}  // namespace dialogs
