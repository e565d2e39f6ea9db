// What an infobase is called where people see it.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/path.h"

namespace uikit {

// Its title, else its locator, else "Untitled" in the user's language.
std::string Tav_GetTitleA(tagTAV* infobase);
// The same for captions and messages: one line, cut when it is very long, and of a locator the file's name.
std::string Tav_GetTitleLineA(tagTAV* infobase);

// The parts of the path in a locator. They point into its text.
platform::PathComponents Tav_SplitUIL(std::string_view locator);

}  // namespace uikit
