// The results of a query after individual records have been added or removed.
#pragma once

#include <vector>

#include "engine/retrieval/query_backend.h"

namespace retrieval {

// A set of records without the positions of their hits. These positions are looked up in the original results
// instead. The original results aren't copied, so adding or removing a record is fast even if there are many
// hits.
class HitsAfterRecordChanges final : public storage::Set {
 public:
  // Returns null if the positions of the hits in this set aren't known.
  static std::shared_ptr<HitsAfterRecordChanges> CreateFrom(const AnySetPtr& hits);
  // Returns the word positions of the hits in a record; none if they aren't known.
  static std::vector<uint32_t> GetHitOffsets(const storage::CBasicSet& hits, const storage::CTumbler& record);

 private:
  HitsAfterRecordChanges(storage::Set members, HitSetPtr found)
      : Set(std::move(members)), found_(std::move(found)) {}

  HitSetPtr found_;
};

}  // namespace retrieval
