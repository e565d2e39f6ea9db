// What a query has found, after single records have changed.
#pragma once

#include <vector>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

// A plain set whose members look up their hits in the answer as it was found: a change costs about the same
// whether that has many records or few.
class ChangedHits final : public storage::Set {
 public:
  // Null unless it is known where the hits of this set stand.
  static std::shared_ptr<ChangedHits> CreateFrom(const AnySetPtr& hits);
  // The numbers of the words, or none where they are not known.
  static std::vector<uint32_t> GetOffsets(const storage::CBasicSet& hits, const storage::CTumbler& record);

 private:
  ChangedHits(storage::Set members, HitSetPtr found) : Set(std::move(members)), found_(std::move(found)) {}

  HitSetPtr found_;
};

}  // namespace retrieval
