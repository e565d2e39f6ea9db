// Infobase locators: "<server/second/third>path", or just a path.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace common {

struct Locator {
  std::string_view server{};
  std::string_view second{};
  std::string_view third{};
  std::string_view path{};
};

// Parts of the given text. Without a closed bracket at its start the whole text is the path.
Locator SplitUIL(std::string_view locator);

// Always writes the full prefix; an empty server becomes ".", the local one.
std::string MergeUIL(const Locator& parts);

// The locator with the given parts in place of its own.
struct LocatorChange {
  std::optional<std::string_view> server{}, second{}, third{}, path{};
};
std::string BuildUIL(std::string_view locator, const LocatorChange& change);

bool DoesServerExist(std::string_view locator);

}  // namespace common
