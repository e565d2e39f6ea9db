#include "platform/mixed_text.h"

#include <algorithm>

#include "platform/code_page.h"
#include "platform/damaged_utf8.h"

namespace platform {

std::string MixedToUtf8(std::string_view text) {
  std::string converted;
  converted.reserve(text.size());
  while (!text.empty()) AppendUtf8(TakeDamagedUtf8(text), &converted);
  return converted;
}

std::string MixedToRecordText(std::string_view text) {
  return FromUtf8(MixedToUtf8(text));
}

std::string ListSome(const std::vector<std::string>& lines, std::string_view more) {
  constexpr size_t kMostLines = 10, kMostBytes = 1000;
  std::string list;
  size_t shown = 0;
  for (; shown < std::min(lines.size(), kMostLines); ++shown) {
    if (shown > 0 && list.size() + lines[shown].size() > kMostBytes) break;
    list += (shown > 0 ? "\n" : "") + lines[shown];
  }
  if (shown == lines.size()) return list;
  return list + '\n' + std::string(more).replace(more.find("%d"), 2, std::to_string(lines.size() - shown));
}

}  // namespace platform
