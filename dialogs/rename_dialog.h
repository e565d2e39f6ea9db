// Asks for a new name. Whether that is free, and the renaming itself, are the caller's business.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/desk/font.h"

namespace dialogs {

// Gives the item its new name. When it answers false, after a message over the dialog, that stays open.
using RenameCallback = std::function<bool(ZWND dialog, const std::string& name)>;

// At most `longest` characters, shown in `font` unless that is null. None when cancelled. With `rename` also
// when the name has stayed as it was; that is then not called.
std::optional<std::string> RenameDialog(ZWND parent, const desk::Font* font, std::string_view caption,
                                        std::string_view oldName, size_t maxLength,
                                        const RenameCallback& rename = {});

}  // namespace dialogs
