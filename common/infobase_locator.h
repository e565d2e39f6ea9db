// A locator specifies where an infobase is: "<server/second/third>path", or just its path. `second` and
// `third` are further parts of the server's address. On the local server, they are always empty.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace common {

struct InfobaseLocator {
  std::string_view server{};
  std::string_view second{};
  std::string_view third{};
  std::string_view path{};
};

// Splits a locator. The parts are views of the given string. If the string doesn't begin with a prefix in
// angle brackets, all of it is the path.
InfobaseLocator SplitUIL(std::string_view locator);

// Joins the parts into a locator, which always has the complete prefix. If the server is empty, the prefix
// contains ".", which is the local server.
std::string MergeUIL(const InfobaseLocator& parts);

// The parts of a locator that `BuildUIL` replaces. Parts without a value stay as they are.
struct LocatorChange {
  std::optional<std::string_view> server{}, second{}, third{}, path{};
};
std::string BuildUIL(std::string_view locator, const LocatorChange& change);

// Reports whether the locator names a server. Doesn't check whether this server can be reached.
bool DoesServerExist(std::string_view locator);

}  // namespace common
