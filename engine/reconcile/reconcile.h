// A shadow follows its master: the publisher sends a new edition, and the notes of its readers move along.
//
// reconcile_items.h says what becomes of records and definitions. Records that both sides have changed are
// marked; their texts are merged at once or later, each into one text of all versions.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Everything, in the working transaction: a save keeps it. `kind` 0 leaves the texts as they are. When this
// throws, nothing has changed.
void ReconcileShadow(CInfobase& infobase, uint32_t kind, uint32_t options);

// One record, inside a change entry. Nothing happens when the master's is all there is.
void ReconcileRecord(CInfobase& infobase, uint32_t kind, uint32_t options, const storage::CTumbler& position);

}  // namespace engine
