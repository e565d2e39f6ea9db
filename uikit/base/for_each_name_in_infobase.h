// Iterates over a list of names from the manager.
#pragma once

#include <memory>

#include "manager/tav.h"

namespace uikit {

// Calls `onName` with every name, then destroys the iterator. Returns 0, or the error code if reading failed
// before the end of the list.
template <class Take>
int32_t ForEachName(tagTAVITERATOR* iterator, Take onName) {
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(iterator, Tav_DestroyIterator);
  char name[TAV_NAME_SIZE];
  int32_t result = Tav_FirstA(iterator, 0, name);
  for (; result == 0; result = Tav_NextA(iterator, 0, name)) onName(name);
  return result == TAV_END_OF_DATA ? 0 : result;
}

}  // namespace uikit
