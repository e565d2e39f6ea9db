#include "filters/html/reading/picture_urls.h"

#include <algorithm>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/text/attribute_values.h"

namespace html {
namespace {

// Placeholders are embedded in the page, or have a name such as "blank.gif".
bool IsPlaceholder(std::string_view address) {
  constexpr std::string_view kNames[] = {"blank",   "spacer",      "placeholder", "pixel", "1x1",
                                         "loading", "transparent", "lazy",        "loader"};
  if (Trim(address).empty() || StartsWithIgnoringCase(address, "data:")) return true;
  const std::string name = common::ToAsciiLower(address.substr(address.rfind('/') + 1));
  return std::ranges::any_of(kNames, [&](std::string_view word) { return name.find(word) != name.npos; });
}

// Reads a list of pictures, such as "small.jpg 480w, large.jpg 1200w". Adds their addresses to `addresses`,
// and returns the one that suits a page of normal width. Addresses can contain commas, but can't end with
// one.
std::string ReadPictureList(std::string_view list, std::set<std::string>& addresses) {
  constexpr int32_t kMaxWidth = 1600;
  std::string best;
  int32_t bestWidth = 0;
  while (!(list = list.substr(std::min(list.find_first_not_of(" \t\n\f\r,"), list.size()))).empty()) {
    std::string_view address = list.substr(0, list.find_first_of(kWhiteSpace));
    list.remove_prefix(address.size());
    std::string_view size;
    if (address.ends_with(','))
      address = address.substr(0, address.find_last_not_of(',') + 1);
    else
      size = Trim(TakeUntil(list, ","));
    addresses.emplace(address);
    const int32_t width = size.ends_with('w') ? ReadNumber(size) : 0;
    if (best.empty() || (width > bestWidth && width <= kMaxWidth)) {
      best = address;
      bestWidth = width;
    }
  }
  return best;
}

}  // namespace

PictureUrls FindPictureUrls(const Token& image) {
  const std::string source = image.SearchForAttr("src").value_or("");
  PictureUrls result{.address = source};
  std::string other;
  for (const char* name : {"data-src", "data-lazy-src", "data-original"}) {
    const std::string address = image.SearchForAttr(name).value_or("");
    if (address.empty()) continue;
    result.addresses.insert(address);
    if (other.empty()) other = address;
  }
  for (const char* name : {"srcset", "data-srcset", "data-lazy-srcset"}) {
    const std::string address = ReadPictureList(image.SearchForAttr(name).value_or(""), result.addresses);
    if (other.empty()) other = address;
  }
  result.isLoadedLater = !other.empty() && IsPlaceholder(source);
  if (result.isLoadedLater) {
    result.address = other;
    if (!StartsWithIgnoringCase(source, "data:")) result.placeholder = source;
  }
  result.addresses.insert(result.address);
  return result;
}

}  // namespace html
