/*
 * Derives the paper from the country in the first locale variable that is set and not empty.
 */
#include "platform/default_paper_size.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace platform {

bool IsLetterUsual() {
  for (const char* variable : {"LC_ALL", "LC_PAPER", "LANG"}) {
    const char* const value = std::getenv(variable);
    if (!value || !*value) continue;
    // The locale has the form language_COUNTRY.encoding.
    const std::string_view locale = value;
    // Without "_", as in "C", `start` becomes the length, so the country is empty and the result
    // false.
    const size_t start = std::min(locale.find('_'), locale.size() - 1) + 1;
    const std::string_view country = locale.substr(start, 2);
    return country == "US" || country == "CA" || country == "MX";
  }
  return false;
}

}  // namespace platform
