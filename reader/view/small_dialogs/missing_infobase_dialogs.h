// Dialogs for finding an infobase that isn't where it is expected.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/desk/types.h"

namespace reader {

// Asks the user for the path of the infobase with this title, which wasn't found at `locator`. Returns
// nullopt if the user cancels.
std::optional<std::string> LocateTavDialog(ZWND owner, std::string_view title, std::string_view locator);
// Only asks the user to confirm that they want to continue with this infobase. The title and locator aren't
// displayed.
bool SelectInfobaseDialog(ZWND owner, std::string_view title, std::string_view locator);

}  // namespace reader
