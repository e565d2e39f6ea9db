// What becomes of the loaded records when a definition of the infobase is changed or removed.
#pragma once

#include <span>

#include "controls/document/view/view.h"

namespace document {

struct DefinitionChange {
  uint32_t event;  // the manager's
  tagTAVID id;
};

// Whether the event is about something that decides how text looks, and comes with its ID.
bool IsDefinitionChange(uint32_t event);
// Also without any: all formats are worked out again.
void ApplyDefinitionChanges(View& view, std::span<const DefinitionChange> changes);

}  // namespace document
