// The numbers under which an infobase finds its root pages and streams again.
#pragma once

#include <map>

#include "engine/storage/pages/transaction.h"

namespace storage {

// An infobase has this stream, if only as a null handle, once it is saved.
constexpr YELLOW_STREAM kUniverseStream = 3;

struct NamedRoots {
  std::map<YELLOW_NAME, uint32_t> addresses;
  std::map<YELLOW_STREAM, VHANDLE> streams;

  uint32_t GetAddress(YELLOW_NAME name) const {
    auto found = addresses.find(name);
    return found == addresses.end() ? 0 : found->second;
  }
  VHANDLE GetStream(YELLOW_STREAM name) const {
    auto found = streams.find(name);
    return found == streams.end() ? VHANDLE{} : found->second;
  }
};

}  // namespace storage
