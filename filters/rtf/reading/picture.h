// Converts an RTF group that contains a picture to a file that an object handler can display.
#pragma once

#include <optional>
#include <string>

#include "filters/rtf/reading/formatting_parser.h"

namespace rtf::reading {

struct Picture {
  Word format = Word::kUnknown;
  std::string bytes;
  const char* handler = "Picture";
  const char* type = nullptr;
  int32_t width = 0, height = 0;  // original size in twips; 0 if unknown
  tagTAVXPICTURE frame = flt::NewRecord<tagTAVXPICTURE>();
};

// Reads everything up to the closing brace of the picture's group. Returns nullopt if the picture is empty,
// damaged or in an unsupported format.
std::optional<Picture> ReadPicture(Tokenizer& tokens, FormattingParser& formatter);
// Returns the hexadecimal and binary data in the rest of the group.
std::string ReadBinaryData(Tokenizer& tokens);

}  // namespace rtf::reading
