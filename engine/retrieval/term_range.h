// Finds all words or values between two bounds.
#pragma once

#include <optional>

#include "engine/retrieval/term_node.h"

namespace retrieval {

class TermRange final : public TermNode {
 public:
  struct Bound {
    OwnedKey key;
    bool isInclusive;
    std::string text;  // as written in the query
  };

  // `minValue` is the lowest value of the type. If a bound is missing, the range has no limit on that side.
  TermRange(OwnedKey minValue, std::optional<Bound> lowerBound, std::optional<Bound> upperBound)
      : minValue_(std::move(minValue)),
        lowerBound_(std::move(lowerBound)),
        upperBound_(std::move(upperBound)) {}

  // Limits this range to values that are also in the other range. Returns false if the two can't be combined.
  bool Merge(const TermRange& other);

  bool MatchesTerm(const TermKey& key) const override;
  HitSetPtr LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                       storage::HitData hitsToLoad) const override;

 protected:
  void WriteOwnIdentity(common::ByteWriter& out) const override;
  std::string GetOperandText() const override;

 private:
  bool IsAboveUpperBound(const TermKey& key) const;
  bool IsBelowLowerBound(const TermKey& key) const;

  const OwnedKey minValue_;
  std::optional<Bound> lowerBound_, upperBound_;
};

}  // namespace retrieval
