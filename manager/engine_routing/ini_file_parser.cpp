#include "manager/engine_routing/ini_file_parser.h"

#include "common/ascii_case.h"
#include "platform/file.h"

namespace engine_routing {

std::optional<std::string> ReadText(const std::string& path, size_t maxSize) {
  platform::CFile file;
  if (file.TryOpen(platform::kOpenShared, path) != 0) return std::nullopt;
  std::string text(std::min<uint64_t>(file.GetSize(), maxSize), '\0');
  text.resize(file.ReadAt(0, text.data(), text.size()));
  if (file.SystemError() != 0) return std::nullopt;
  return text;
}

std::string_view Trim(std::string_view text) {
  const auto isBlank = [](char c) { return static_cast<unsigned char>(c) < '!'; };
  while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
  return text;
}

std::optional<std::string> FindProfileValue(std::string_view text, std::string_view section,
                                            std::string_view key) {
  bool isInside = false;
  while (!text.empty()) {
    const size_t end = text.find_first_of("\r\n");
    const std::string_view line = Trim(text.substr(0, end));
    text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
    if (line.starts_with('[')) {
      isInside = common::EqualIgnoringAsciiCase(Trim(line.substr(1, line.find(']') - 1)), section);
      continue;
    }
    const size_t equals = line.find('=');
    if (!isInside || equals == std::string_view::npos) continue;
    if (!common::EqualIgnoringAsciiCase(Trim(line.substr(0, equals)), key)) continue;
    std::string_view value = Trim(line.substr(equals + 1));
    if (value.size() >= 2 && (value[0] == '"' || value[0] == '\'') && value.back() == value[0]) {
      value = value.substr(1, value.size() - 2);
    }
    return std::string(value);
  }
  return std::nullopt;
}

}  // namespace engine_routing
