// Functions for settings that consist of several values, either separated by commas or with numbered names
// such as "File1".
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"

namespace reader::shell {

// Removes the first field and the separator after it from the text. Returns the field.
inline std::string_view ConsumeField(std::string_view& text, char separator = ',') {
  const std::string_view field = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(text.size(), field.size() + 1));
  return field;
}

inline std::optional<int32_t> ConsumeNumber(std::string_view& text) {
  std::string_view field = ConsumeField(text);
  while (field.starts_with(' ')) field.remove_prefix(1);
  int32_t number = 0;
  if (std::from_chars(field.begin(), field.end(), number).ec != std::errc()) return std::nullopt;
  return number;
}

// Reads the values "Name0", "Name1" and so on, until one is missing. `firstNumber` is the number of the first
// value.
inline std::vector<std::string> ReadNumberedValues(const uikit::Key& key, const std::string& namePrefix,
                                                   size_t firstNumber = 0) {
  std::vector<std::string> values;
  while (auto value = key.Read(namePrefix + std::to_string(firstNumber + values.size())))
    values.push_back(std::move(*value));
  return values;
}

inline bool WriteNumberedValues(const uikit::Key& key, const std::string& namePrefix,
                                const std::vector<std::string>& values, size_t firstNumber = 0) {
  return std::ranges::all_of(values, [&](const std::string& value) {
    return key.Write(namePrefix + std::to_string(firstNumber++), value);
  });
}

// Creates an empty subkey. If it already exists, its contents are deleted.
inline std::optional<uikit::Key> RecreateSubkey(const uikit::Key& key, std::string_view subkey) {
  key.Delete(subkey);
  return key.Create(subkey);
}

}  // namespace reader::shell
