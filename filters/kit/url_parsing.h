// Functions that split, complete and check the addresses that users type, and remove passwords from them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace flt {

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
