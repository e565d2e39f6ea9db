// Adapts a shadow (a reader's notes and changes) to a new edition of its master (the published infobase). The
// notes then appear in the new text.
//
// reconciliation_with_new_edition.h describes what happens to records and definitions. Records that were
// changed in both infobases are marked. Their texts can be merged immediately or later. The merged text shows
// all versions.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Reconciles the whole shadow. The changes are lost unless the shadow is then saved. If `mergeKind` is 0, no
// texts are merged. If this function throws an exception, nothing has changed.
void ReconcileShadow(CInfobase& infobase, uint32_t mergeKind, uint32_t options);

// Merges the text of a single record. Call this in a function that was passed to `RunForChanging`. Does
// nothing if the shadow doesn't contain its own text for this record.
void ReconcileRecord(CInfobase& infobase, uint32_t mergeKind, uint32_t options,
                     const storage::CTumbler& position);

}  // namespace engine
