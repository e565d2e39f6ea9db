/*
 * Chooses the source of word positions from the options of a field and of the built-in text field;
 * the tags of a field are examined first, so its own positions count only without them.
 */
#include "engine/retrieval/word_position_source.h"

namespace retrieval {

PositionSource GetPositionSource(const engine::FieldDefinition& field,
                                 const engine::FieldDefinition& textField) {
  if (field.options & engine::kIndexTags)
    return ArePositionsInTextField(field, textField) ? PositionSource::kTextIndex : PositionSource::kTexts;
  return field.options & engine::kIndexPositions ? PositionSource::kOwnIndex : PositionSource::kUnknown;
}

bool AreWordsInTextField(const engine::FieldDefinition& field) {
  return !(field.options & (engine::kIndexCaseSensitive | engine::kIndexValue | engine::kIndexLeftOutOfText));
}

bool ArePositionsInTextField(const engine::FieldDefinition& field, const engine::FieldDefinition& textField) {
  // All three conditions must hold; a text field without stop words would leave gaps in the
  // field's words.
  return AreWordsInTextField(field) && textField.options & engine::kIndexPositions &&
         !(textField.options & engine::kIndexNoStopWords);
}

}  // namespace retrieval
