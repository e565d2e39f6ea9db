// What a tree must know of its entries.
#pragma once

#include <cstdint>
#include <vector>

#include "common/bytes.h"

namespace storage {

// The status of an entry; the low three bits of the number with which its stored form begins.
enum class CO_STATUS : uint16_t {
  kNew = 0,
  kLive = 1,
  kDeleted = 2,        // a marker: the item is absent here and in every master
  kMasterDeleted = 3,  // a marker that hides the item of the next master only
  kAbsent = 7,         // no entry; never stored
};

class EntryOrder {
 public:
  virtual ~EntryOrder() = default;
  // By key: negative, 0 or positive as `a` sorts before, with or after `b`. Bytes behind the keys are not read.
  virtual int CompareSeparators(common::Bytes a, common::Bytes b) const = 0;
  // A deletion marker with the entry's key and nothing else.
  virtual std::vector<uint8_t> MakeSeparator(common::Bytes entry) const = 0;
};

}  // namespace storage
