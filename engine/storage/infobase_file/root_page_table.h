// An infobase stores the positions of its most important data, such as the root pages of its trees, under
// fixed numbers. `RootPageTable` contains these positions.
#pragma once

#include <map>

#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// Every infobase that has been saved has an entry with this number in `RootPageTable::streams`, even if the
// entry is only a null handle. A stream is a stored record that can be found by a fixed number.
constexpr YELLOW_STREAM kUniverseStream = 3;

struct RootPageTable {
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
