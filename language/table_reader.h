// How the tables of a module hold their texts.
#pragma once

#include <algorithm>
#include <string>

#include "common/bytes.h"

namespace language {

// A text ended by a NUL. What goes beyond `keep` characters is read and dropped.
inline std::string ReadText(common::ByteReader& reader, size_t maxLength) {
  std::string text;
  while (const uint8_t character = reader.ReadU8())
    if (text.size() < maxLength) text.push_back(static_cast<char>(character));
  return text;
}

}  // namespace language
