// Determines where a query finds the positions of a field's words. It needs them to search for phrases and
// for words that are near each other.
#pragma once

#include <cstdint>

#include "engine/text/word_and_value_parser.h"

namespace retrieval {

enum class PositionSource : uint8_t {
  // The index contains no positions. A proximity operator reads them from the texts of all records that
  // contain its words.
  kUnknown,
  // The index stores the positions with the field's own terms.
  kOwnIndex,
  // The index contains tags where the field begins and ends. Its words are looked up in the built-in text
  // field, where they have positions. Only words between the tags are used.
  kTextIndex,
  // The index contains these tags, too, but the built-in text field lacks some of the field's words, or their
  // positions. Therefore, each word is searched for in the texts of all records that may contain it.
  kTexts,
};

PositionSource GetPositionSource(const engine::FieldDefinition& field,
                                 const engine::FieldDefinition& textField);

// Reports whether the words of a field are also indexed in the built-in text field. This isn't the case if
// the field is indexed by whole values, is case-sensitive or has the option kIndexLeftOutOfText.
bool AreWordsInTextField(const engine::FieldDefinition& field);

// Reports whether all words of the field are also indexed in the built-in text field, with their positions.
bool ArePositionsInTextField(const engine::FieldDefinition& field, const engine::FieldDefinition& textField);

}  // namespace retrieval
