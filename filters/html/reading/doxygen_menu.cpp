/*
 * Scans menu data for quoted strings and collects those that are link addresses, judging by the
 * text between the strings.
 */
#include "filters/html/reading/doxygen_menu.h"

#include <algorithm>

#include "filters/html/syntax/character_classes.h"

namespace html {

bool IsMenuData(std::string_view fileName) {
  return fileName == "menudata.js" || fileName == "navtreedata.js";
}

std::vector<std::string> FindMenuLinks(std::string_view data) {
  std::vector<std::string> links;
  for (std::string_view gap, before; !data.empty(); before = gap) {
    gap = Trim(TakeUntil(data, "\""));
    size_t end = 0;
    while (end < data.size() && data[end] != '"') end += data[end] == '\\' ? 2 : 1;
    end = std::min(end, data.size());
    // In ["Title","a.html"], the gap before a.html is a comma, and the gap before that ends with a
    // bracket.
    const bool isAddress = gap.ends_with("url:") || (gap == "," && before.ends_with('['));
    if (isAddress && end > 0) links.emplace_back(data.substr(0, end));
    data.remove_prefix(std::min(end + 1, data.size()));
  }
  return links;
}

}  // namespace html
