// Converts a record to a plain string.
#pragma once

#include <string>

#include "controls/document/text/formatted_record_text.h"

namespace document {

// Returns the text of the record with exactly one character for each offset. Paragraph ends, tabs and objects
// are represented by the control characters in paragraph.h.
inline std::string GetCharacters(const Record& record) {
  std::string characters;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& location) {
    characters += location.paragraph->text;
    return true;
  });
  return characters;
}

}  // namespace document
