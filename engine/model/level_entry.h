// The frame of entry points that change which levels there are.
#pragma once

#include "common/exception.h"
#include "engine/model/entry_frame.h"
#include "language/enu/strings.h"

namespace engine {

// A shadow has the levels of its master.
inline void ThrowIfShadow(CInfobase& infobase) {
  if (infobase.IsShadow())
    common::CException::Throw(TAV_FAILED, msg::kNotWithShadow,
                              {common::GetMessageText(msg::kThisOperationWords)});
}

// An exclusive entry. A shadow is refused before anybody is kept from editing it.
template <class Work>
int32_t RunForChangingLevels(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  if (const int32_t refused = RunForReading(tav, nullptr, error, ThrowIfShadow)) return refused;
  return RunExclusively(tav, version, error, work);
}

}  // namespace engine
