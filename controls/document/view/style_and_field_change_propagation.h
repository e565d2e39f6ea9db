// Updates the loaded records after a definition in the infobase, such as a style or a field, was changed or
// deleted.
#pragma once

#include <span>

#include "controls/document/view/document_view_model.h"

namespace document {

struct DefinitionChange {
  uint32_t event;  // one of the manager's TAV_EVENT_ constants
  tagTAVID id;
};

// Reports whether the event is a change to a definition that affects the appearance of text, or the deletion
// of such a definition. These events contain the ID of the definition.
bool IsDefinitionChange(uint32_t event);
// Updates the loaded records. Determines all formats again, even if `changes` is empty.
void ApplyDefinitionChanges(DocumentViewModel& view, std::span<const DefinitionChange> changes);

}  // namespace document
