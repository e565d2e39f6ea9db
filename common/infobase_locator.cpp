/*
 * Takes locators apart and puts them together again. Splitting copies no text, while merging
 * builds a new string, so replacing a part means splitting the old locator, choosing between old
 * and new for each part and merging the result.
 */
#include "common/infobase_locator.h"

namespace common {

InfobaseLocator SplitUIL(std::string_view locator) {
  const size_t close = locator.find('>');
  if (!locator.starts_with('<') || close == locator.npos) return {.path = locator};

  InfobaseLocator parts{.path = locator.substr(close + 1)};
  std::string_view prefix = locator.substr(1, close - 1);
  for (std::string_view* part : {&parts.server, &parts.second, &parts.third}) {
    const size_t slash = prefix.find('/');
    *part = prefix.substr(0, slash);
    // Parts that the prefix lacks stay empty, and whatever follows a third slash is dropped:
    // "<a/b/c/d>p" yields a, b and c.
    if (slash == prefix.npos) break;
    prefix.remove_prefix(slash + 1);
  }
  return parts;
}

std::string MergeUIL(const InfobaseLocator& parts) {
  std::string locator = "<";
  locator += parts.server.empty() ? "." : parts.server;
  locator.append("/").append(parts.second).append("/").append(parts.third).append(">").append(parts.path);
  return locator;
}

std::string BuildUIL(std::string_view locator, const LocatorChange& change) {
  const InfobaseLocator old = SplitUIL(locator);
  // An empty replacement still counts as a value, so an empty server removes the old one.
  return MergeUIL({.server = change.server.value_or(old.server),
                   .second = change.second.value_or(old.second),
                   .third = change.third.value_or(old.third),
                   .path = change.path.value_or(old.path)});
}

bool DoesServerExist(std::string_view locator) {
  return !SplitUIL(locator).server.empty();
}

}  // namespace common
