// Brings a shadow in line with a new edition of its master, so that the notes of its reader stand in the new
// text.
//
// reconcile_items.h says what becomes of records and definitions. Records that both sides have changed are
// marked. Their texts are merged at once or later: each becomes one text that shows all versions.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Reconciles the whole shadow, in the working transaction: only a save makes it last. With `kind` 0 no texts
// are merged. When this throws, nothing has changed.
void ReconcileShadow(CInfobase& infobase, uint32_t kind, uint32_t options);

// Merges the text of one record, inside a change entry. Does nothing when the shadow has no text of its own
// there.
void ReconcileRecord(CInfobase& infobase, uint32_t kind, uint32_t options, const storage::CTumbler& position);

}  // namespace engine
