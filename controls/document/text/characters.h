// A record's characters in one string.
#pragma once

#include <string>

#include "controls/document/text/record.h"

namespace document {

// One for each offset.
inline std::string GetCharacters(const Record& record) {
  std::string characters;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
    characters += place.paragraph->text;
    return true;
  });
  return characters;
}

}  // namespace document
