// Helper functions for entry points that add or remove levels.
#pragma once

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "language/enu/strings.h"

namespace engine {

// Levels can't be added to a shadow or removed from it, because it always has the levels of its master.
inline void ThrowIfShadow(CInfobase& infobase) {
  if (infobase.IsShadow())
    common::CException::Throw(TAV_FAILED, msg::kNotWithShadow,
                              {common::GetMessageText(msg::kThisOperationWords)});
}

// Like `RunExclusively`, but fails for shadows. The function checks this before it requests exclusive access,
// so that it doesn't prevent others from editing.
template <class Work>
int32_t RunForChangingLevels(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  if (const int32_t refused = RunForReading(tav, nullptr, error, ThrowIfShadow)) return refused;
  return RunExclusively(tav, version, error, work);
}

}  // namespace engine
