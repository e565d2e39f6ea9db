// Dialogs for finding an infobase.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/desk/types.h"

namespace reader {

// Asks where the infobase of this title is, which was sought at `locator`. None when cancelled.
std::optional<std::string> LocateTavDialog(ZWND owner, std::string_view title, std::string_view locator);
// Only asks for consent: it shows neither of the texts.
bool SelectInfobaseDialog(ZWND owner, std::string_view title, std::string_view locator);

}  // namespace reader
