// Converts the handles of engine/engine_interface.h to the objects that they refer to.
#pragma once

#include "engine/retrieval/binder.h"

namespace retrieval {

inline CBinder& Get(tagSRVBINDER& binder) {
  return static_cast<CBinder&>(binder);
}
inline CPage& Get(tagSRVPAGE& page) {
  return static_cast<CPage&>(page);
}
// Returns the page with an up-to-date table of contents. Use this function if the client reads or changes the
// records that the page shows.
inline CPage& GetUpToDate(tagSRVPAGE& page) {
  Get(page).UpdateContents();
  return Get(page);
}

inline engine::CInfobase* GetInfobase(tagSRVBINDER* binder) {
  return binder ? &Get(*binder).infobase : nullptr;
}
inline engine::CInfobase* GetInfobase(tagSRVPAGE* page) {
  return page ? &Get(*page).GetBinder().infobase : nullptr;
}

}  // namespace retrieval
