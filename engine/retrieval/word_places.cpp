/*
 * Decides from the options of a field and of the built-in text field where the positions of the
 * field's words are found; tags take precedence over positions in the field's own index.
 */
#include "engine/retrieval/word_places.h"

namespace retrieval {

Places FindPlaces(const engine::FieldDefinition& field, const engine::FieldDefinition& text) {
  if (field.options & engine::kIndexTags)
    return AreInTextIndex(field, text) ? Places::kTextIndex : Places::kTexts;
  return field.options & engine::kIndexPositions ? Places::kOwnIndex : Places::kUnknown;
}

bool AreTermsOfText(const engine::FieldDefinition& field) {
  return !(field.options & (engine::kIndexWithCase | engine::kIndexValue));
}

// The text field must have positions and must not leave out stop words.
bool AreInTextIndex(const engine::FieldDefinition& field, const engine::FieldDefinition& text) {
  return AreTermsOfText(field) && text.options & engine::kIndexPositions &&
         !(text.options & engine::kIndexNoStopWords);
}

}  // namespace retrieval
