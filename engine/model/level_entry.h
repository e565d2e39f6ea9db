// The frame of entry points that change which levels there are.
#pragma once

#include "common/exception.h"
#include "engine/model/entry_frame.h"

namespace engine {

// A shadow has the levels of its master: message 4208.
inline void RefuseShadow(CInfobase& infobase) {
  constexpr uint32_t kThisOperation = 8303;
  if (infobase.IsShadow()) common::CException::Throw(1, 4208, {common::GetMessageText(kThisOperation)});
}

// An exclusive entry. A shadow is refused before anybody is kept from editing it.
template <class Work>
int32_t LevelEntry(tagSRVTAV* tav, uint32_t* version, char* error, Work&& work) {
  if (const int32_t refused = ReadEntry(tav, nullptr, error, RefuseShadow)) return refused;
  return ExclusiveEntry(tav, version, error, work);
}

}  // namespace engine
