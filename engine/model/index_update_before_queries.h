// Updates the index before a query is evaluated.
#pragma once

#include "engine/model/embedded_object_handles.h"
#include "engine/model/records.h"

namespace engine {

// Updates the index, so that users who are editing the infobase immediately find their new records. Does
// nothing while a record or an object is open, because this prevents updates of the index.
inline void UpdateIndexForQuery(CInfobase& infobase) {
  if (infobase.GetFileTransaction().GetAccess() == storage::kOpenForReading) return;
  if (infobase.Get<OpenRecords>().HasOpenHandles() || infobase.Get<EmbeddedObjectHandles>().HasOpenHandles())
    return;
  infobase.UpdateIndex(nullptr, nullptr);
}

}  // namespace engine
