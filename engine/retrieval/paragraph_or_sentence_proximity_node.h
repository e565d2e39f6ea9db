// Finds records in which all operands occur in the same paragraph or sentence, either in the order of the
// query or in any order.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class ParagraphOrSentenceProximityNode final : public ProximityNode {
 public:
  enum class Passage : uint8_t { kParagraph, kSentence };

  ParagraphOrSentenceProximityNode(int displayId, uint32_t distance, Passage passage, bool isOrdered)
      : ProximityNode(displayId), distance_(distance), passage_(passage), isOrdered_(isOrdered) {}

 protected:
  storage::CSmartSet FindProximityMatches(QueryBackend& infobase, storage::SmartSets operands,
                                          storage::HitData hitsToKeep,
                                          const storage::FieldBoundaries* field) const override {
    const HitSetPtr breaks = GetTagPositions(infobase, passage_ == Passage::kParagraph ? "pp" : "sp");
    return isOrdered_ ? FindWordsInOrderBetweenBreaks(operands, *breaks, hitsToKeep, field)
                      : FindWordsInAnyOrderBetweenBreaks(operands, *breaks, hitsToKeep, field);
  }
  void WriteOwnIdentity(common::ByteWriter& out) const override {
    out.WriteU8(static_cast<uint8_t>(passage_));
    out.WriteU8(isOrdered_);
  }
  std::string GetParameter() const override { return ',' + std::to_string(distance_); }

 private:
  const uint32_t distance_;  // only displayed, not used in the search
  const Passage passage_;
  const bool isOrdered_;
};

}  // namespace retrieval
