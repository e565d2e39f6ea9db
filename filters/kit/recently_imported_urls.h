// The addresses that were last imported with a filter, newest first. They are stored under the filter's key
// in the settings. The option "HistoryCount" contains the maximum number of addresses.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace flt {

std::vector<std::string> ReadUrlHistory(const uikit::Key& filter);
// Replaces the history. If there are more addresses than "HistoryCount" allows, the last ones are dropped.
// Returns false if the settings can't be written.
bool WriteUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls);
// Removes the passwords from the addresses, and adds the addresses to the history. The last one in `urls`
// becomes the newest.
bool AddToUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls);

}  // namespace flt
