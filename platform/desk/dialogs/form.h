// A dialog, menu or key table as the resource compiler leaves it in a module: a tree of nodes, each
//
//   kind, id, text | count of options, then name and value of each | count of children, then each of them
//
// where a number has four bytes and a text is its length and its bytes. The table's name is "dialog 107".
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct FormNode {
  static constexpr int kNoId = -1;

  std::string kind;
  int id = kNoId;
  std::string text;
  std::map<std::string, std::string, std::less<>> options;
  std::vector<FormNode> children;

  bool HasOption(std::string_view option) const { return options.contains(option); }
  std::string Text(std::string_view option) const {
    const auto found = options.find(option);
    return found == options.end() ? std::string() : found->second;
  }
  int Number(std::string_view option, int defaultValue = 0) const {
    return HasOption(option) ? static_cast<int>(std::stoll(Text(option))) : defaultValue;
  }
};

inline std::string FormTableName(std::string_view kind, uint32_t number) {
  return std::string(kind) + ' ' + std::to_string(number);
}
// The table that lists the numbers of one kind, as the ids of its node's children.
inline std::string FormIndexName(std::string_view kind) {
  return "every " + std::string(kind);
}

inline void EncodeForm(const FormNode& node, std::string* bytes) {
  const auto number = [&](size_t value) {
    for (int i = 0; i < 4; ++i) *bytes += static_cast<char>(value >> (8 * i));
  };
  const auto text = [&](const std::string& value) {
    number(value.size());
    *bytes += value;
  };
  text(node.kind);
  number(node.id);
  text(node.text);
  number(node.options.size());
  for (const auto& [name, value] : node.options) {
    text(name);
    text(value);
  }
  number(node.children.size());
  for (const FormNode& child : node.children) EncodeForm(child, bytes);
}

// Nothing when the module (of `platform::LoadModule`) has no such table.
DESK_EXPORT std::optional<FormNode> LoadForm(void* module, const std::string& table);

}  // namespace desk
