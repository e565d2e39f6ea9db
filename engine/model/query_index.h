// The index as queries need it.
#pragma once

#include "engine/model/objects.h"
#include "engine/model/records.h"

namespace engine {

// New records are found at once by whoever edits, unless he is in the middle of one.
inline void UpdateIndexForQuery(CInfobase& infobase) {
  if (infobase.GetFileTransaction().GetAccess() == storage::kOpenForReading) return;
  if (infobase.Get<OpenRecords>().HasOpenHandles() || infobase.Get<OpenObjects>().HasOpenHandles()) return;
  infobase.UpdateIndex(nullptr, nullptr);
}

}  // namespace engine
