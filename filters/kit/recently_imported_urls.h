// The addresses that were last imported with a filter, newest first. They are stored under the filter's key
// in the settings. The option "HistoryCount" contains the maximum number of addresses.
#pragma once

#include <string>
#include <string_view>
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

// Removes the password from an address such as "ftp://user:password@host".
std::string WithoutPassword(std::string url);

// Returns the strings between double quotes. A text without quotes is a single address.
std::vector<std::string> SplitUrls(std::string_view text);
// Adds "https://" to an address that has no scheme, such as "www.example.org". Doesn't change paths that
// start with "/", "~" or ".".
std::string AddMissingScheme(const std::string& url);
// Returns whether an address has a scheme such as "http:". Addresses with http, https or ftp also need a
// host. Absolute paths are accepted, too.
bool IsWellFormedUrl(std::string_view url);

}  // namespace flt
