// Finds records in which all operands occur within a certain number of words, either in the order of the
// query or in any order.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class WordProximityNode final : public ProximityNode {
 public:
  WordProximityNode(int displayId, uint32_t distance, bool isOrdered)
      : ProximityNode(displayId), distance_(distance), isOrdered_(isOrdered) {}

 protected:
  bool IsPhrase() const override { return isOrdered_ && distance_ <= children.size(); }
  storage::CSmartSet FindProximityMatches(QueryBackend&, storage::SmartSets operands,
                                          storage::HitData hitsToKeep,
                                          const storage::FieldBoundaries* field) const override {
    return isOrdered_ ? FindWordsInOrder(operands, distance_, hitsToKeep, field)
                      : FindWordsInAnyOrder(operands, distance_, hitsToKeep, field);
  }
  void WriteOwnIdentity(common::ByteWriter& out) const override {
    out.WriteU32(distance_);
    out.WriteU8(isOrdered_);
  }
  std::string GetParameter() const override { return ',' + std::to_string(distance_); }

 private:
  const uint32_t distance_;
  const bool isOrdered_;
};

}  // namespace retrieval
