// Updates the loaded records after a definition in the infobase, such as a style or a field, was changed or
// deleted.
#pragma once

#include <span>

#include "controls/document/view/view.h"

namespace document {

struct DefinitionChange {
  uint32_t event;  // TAV_EVENT_ constants of the manager
  tagTAVID id;
};

// Reports whether the event means that a definition that affects the appearance of text was changed or
// deleted. Such an event contains the ID of the definition.
bool IsDefinitionChange(uint32_t event);
// Updates the records and determines all formats again, even if `changes` is empty.
void ApplyDefinitionChanges(View& view, std::span<const DefinitionChange> changes);

}  // namespace document
