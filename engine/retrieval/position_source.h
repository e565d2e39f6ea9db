// Where the words of a field stand in their records: by this a query tells which of them are near one
// another.
#pragma once

#include <cstdint>

#include "engine/text/record_parser.h"

namespace retrieval {

enum class PositionSource : uint8_t {
  // The index doesn't know. A proximity reads the texts of the records that hold its words, and can't be part
  // of another one.
  kUnknown,
  // The index has them with the field's own terms.
  kOwnIndex,
  // The field has marks in the index, and its words are those of the text that stand between them. They are
  // looked up as terms of the text field, with which the index has the places.
  kTextIndex,
  // The field has marks, but the index lacks the places of some words, or the field's words are not terms of
  // the text. Each word is looked for in the texts of the records that may hold it.
  kTexts,
};

// `text`: the text field.
PositionSource GetPositionSource(const engine::FieldDefinition& field,
                                 const engine::FieldDefinition& textField);

// Whether the words of a field are terms of the text field too. Whole values are not, nor are words with
// capitals.
bool AreWordsInTextField(const engine::FieldDefinition& field);

// Whether the index has the place of each word of a field with the terms of the text field.
bool ArePositionsInTextField(const engine::FieldDefinition& field, const engine::FieldDefinition& textField);

}  // namespace retrieval
