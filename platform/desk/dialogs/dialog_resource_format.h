// The format in which the resource compiler stores a dialog, menu or key table in a module. It is a tree of
// nodes. Each node consists of:
//
//   kind, ID, text
//   number of options, then the name and the value of each option
//   number of children, then the children themselves
//
// A number has four bytes, with the lowest byte first. A string is stored as its length, followed by its
// bytes. In the module, each tree is a table with a name such as "dialog 107".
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
  int GetOptionNumber(std::string_view option, int defaultValue = 0) const {
    return HasOption(option) ? static_cast<int>(std::stoll(Text(option))) : defaultValue;
  }
};

inline std::string FormTableName(std::string_view kind, uint32_t number) {
  return std::string(kind) + ' ' + std::to_string(number);
}
// Returns the name of the table that lists all resources of one kind, such as "dialog" or "menu". The IDs of
// the child nodes in this table are the numbers of these resources.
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

// Loads a tree from a module that was loaded with `platform::LoadModule`. Returns nothing if there is no
// table with this name.
DESK_EXPORT std::optional<FormNode> LoadForm(void* module, const std::string& tableName);

}  // namespace desk
