// A dialog that asks for a new name. The caller checks whether the name is available, and renames the item.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/desk/font.h"

namespace dialogs {

// A function that renames the item. If this fails, it shows a message on top of the dialog and returns false,
// and the dialog stays open.
using RenameCallback = std::function<bool(ZWND dialog, const std::string& name)>;

// Returns the new name, or nullopt if the user has canceled the dialog. Names have up to `maxLength`
// characters and are shown in `font`, which may be null. If `rename` is given but the user hasn't changed the
// name, doesn't call `rename` and returns nullopt as well.
std::optional<std::string> RenameDialog(ZWND parent, const desk::Font* font, std::string_view caption,
                                        std::string_view oldName, size_t maxLength,
                                        const RenameCallback& rename = {});

}  // namespace dialogs
