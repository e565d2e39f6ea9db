// A picture's group as a file that a handler takes.
#pragma once

#include <optional>
#include <string>

#include "filters/rtf/reading/formatter.h"

namespace rtf::reading {

struct Picture {
  Word format = Word::kUnknown;
  std::string bytes;
  const char* handler = "Picture";
  const char* type = nullptr;
  int32_t width = 0, height = 0;  // its own in twips, where the document says so
  tagTAVXPICTURE frame = flt::NewRecord<tagTAVXPICTURE>();
};

// Up to the closing brace of its group. None when it is empty, damaged or of a format that no handler takes.
std::optional<Picture> ReadPicture(Tokenizer& tokens, Formatter& formatter);
// The hexadecimal and binary data of the rest of a group.
std::string ReadBinaryData(Tokenizer& tokens);

}  // namespace rtf::reading
