// Determines where a query finds the positions of a field's words. It needs them for phrases and other words
// near each other.
#pragma once

#include <cstdint>

#include "engine/text/record_parser.h"

namespace retrieval {

enum class PositionSource : uint8_t {
  // The index contains no positions. A proximity operator reads them from the texts of all records that
  // contain its words, and can't be an operand of another proximity operator.
  kUnknown,
  // The index stores the positions with the field's own terms.
  kOwnIndex,
  // The index contains tags where the field begins and ends. Its words are looked up as terms of the text
  // field, which have positions, and only those between the tags count.
  kTextIndex,
  // The index contains such tags, but it lacks the positions of some words, or some of the field's words
  // aren't terms of the text field. Each word is searched for in the texts of all records that may contain
  // it.
  kTexts,
};

PositionSource GetPositionSource(const engine::FieldDefinition& field,
                                 const engine::FieldDefinition& textField);

// Reports whether the words of a field are also terms of the text field. They aren't if the field is indexed
// by whole values, is case-sensitive or doesn't belong to the text.
bool AreWordsInTextField(const engine::FieldDefinition& field);

// Reports whether the index contains the positions of all words of the field as terms of the text field.
bool ArePositionsInTextField(const engine::FieldDefinition& field, const engine::FieldDefinition& textField);

}  // namespace retrieval
