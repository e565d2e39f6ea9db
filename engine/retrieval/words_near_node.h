// Words within a number of words, in the order of the query or in any.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class WordsNearNode final : public ProximityNode {
 public:
  WordsNearNode(int displayId, uint32_t distance, bool isOrdered)
      : ProximityNode(displayId), distance_(distance), isOrdered_(isOrdered) {}

 protected:
  // The operands are passed on unchanged; `isOrdered_` alone selects the search, and both searches
  // get the same distance and field marks.
  storage::CSmartSet FindNear(SearchedInfobase&, storage::SmartSets operands, storage::Hits keep,
                              const storage::FieldMarks* field) const override {
    return isOrdered_ ? OrderedWithin(operands, distance_, keep, field)
                      : AnyOrderWithin(operands, distance_, keep, field);
  }
  // Writes both settings, so that nodes that differ in distance or order yield different bytes.
  void Describe(common::ByteWriter& out) const override {
    out.U32(distance_);
    out.U8(isOrdered_);
  }
  // Contains the distance but not the order: 5 gives ",5".
  std::string GetParameter() const override { return ',' + std::to_string(distance_); }

 private:
  const uint32_t distance_;
  const bool isOrdered_;
};

}  // namespace retrieval
