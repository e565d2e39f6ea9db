// Reads the tables of a language module.
#pragma once

#include <algorithm>
#include <string>

#include "common/byte_reader_and_writer.h"

namespace language {

// Reads a text that ends with a NUL. If it is longer than `maxLength`, the rest is skipped.
inline std::string ReadText(common::ByteReader& reader, size_t maxLength) {
  std::string text;
  while (const uint8_t character = reader.ReadU8())
    if (text.size() < maxLength) text.push_back(static_cast<char>(character));
  return text;
}

}  // namespace language
