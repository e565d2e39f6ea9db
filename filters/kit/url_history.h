// The addresses that were last read with an import filter, newest first. They lie below the filter's key, and
// its option "HistoryCount" says how many are kept.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"

namespace flt {

std::vector<std::string> ReadUrlHistory(const uikit::Key& filter);
// Replaces it; what is beyond the count is dropped. False when the settings can't be written.
bool WriteUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls);
// Puts each at the top in turn, without its password.
bool AddToUrlHistory(const uikit::Key& filter, const std::vector<std::string>& urls);

// Without the password of its "user:password@".
std::string WithoutPassword(std::string url);

// The pieces between double quotes; a text without any is one address.
std::vector<std::string> SplitUrls(std::string_view text);
// It has a scheme and, for http, https and ftp, a host.
bool IsWellFormedUrl(std::string_view url);

}  // namespace flt
