// Finds dates or times of which only some parts are given, such as any day in May 1999.
#pragma once

#include "engine/retrieval/term_node.h"

namespace retrieval {

class PartialDateTerm final : public TermNode {
 public:
  // `mask` contains the bits of the parts that are given.
  PartialDateTerm(int32_t value, int32_t mask) : value_(value & mask), mask_(mask) {}

  bool MatchesTerm(const TermKey& key) const override {
    const auto* value = std::get_if<int32_t>(&key);
    return value && (*value & mask_) == value_;
  }
  HitSetPtr LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                       storage::HitData hitsToLoad) const override {
    const int32_t highest = value_ | (INT32_MAX & ~mask_);
    return CombineHitsOfMatchingTerms(evaluation, field, value_, hitsToLoad,
                                      [this, highest](const TermKey& key) {
                                        return std::get<int32_t>(key) > highest ? ScanAction::kStop
                                               : MatchesTerm(key)               ? ScanAction::kInclude
                                                                                : ScanAction::kSkip;
                                      });
  }

 protected:
  void WriteOwnIdentity(common::ByteWriter& out) const override {
    out.Append(std::string_view("date"));
    out.WriteU32(static_cast<uint32_t>(value_));
    out.WriteU32(static_cast<uint32_t>(mask_));
  }

 private:
  const int32_t value_, mask_;
};

}  // namespace retrieval
