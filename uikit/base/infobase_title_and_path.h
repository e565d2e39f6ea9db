// How an infobase is named in captions and messages.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/path.h"

namespace uikit {

// Returns the infobase's title. If it has none, returns its locator (the path, possibly with a server). If
// the locator isn't available either, returns "Untitled" in the user's language.
std::string Tav_GetTitleA(tagTAV* infobase);
// Returns the title for captions and messages, on one line and cut off after 200 characters. If the infobase
// has no title, returns only the file name from its locator.
std::string Tav_GetTitleLineA(tagTAV* infobase);

// Splits the path in a locator into its components. They point into the string that was passed.
platform::PathComponents Tav_SplitUIL(std::string_view locator);

}  // namespace uikit
