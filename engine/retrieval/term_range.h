// All words or values between two bounds.
#pragma once

#include <optional>

#include "engine/retrieval/term_node.h"

namespace retrieval {

class TermRange final : public TermNode {
 public:
  struct Bound {
    OwnedKey key;
    bool isInclusive;
    std::string text;  // as it was written
  };

  // `lowest`: the least value of the type. Without a bound all values count on that side.
  TermRange(OwnedKey minValue, std::optional<Bound> lowerBound, std::optional<Bound> upperBound)
      : minValue_(std::move(minValue)),
        lowerBound_(std::move(lowerBound)),
        upperBound_(std::move(upperBound)) {}

  // Whether both can stand for one: then this one has the records between all bounds.
  bool Merge(const TermRange& other);

  bool Matches(const TermKey& key) const override;
  HitSetPtr LookUp(const Evaluation& evaluation, const STAVID& field,
                   storage::HitData hitsToLoad) const override;

 protected:
  void WriteIdentity(common::ByteWriter& out) const override;
  std::string GetOperandText() const override;

 private:
  bool IsAboveUpperBound(const TermKey& key) const;  // the upper bound
  bool IsBelowLowerBound(const TermKey& key) const;

  const OwnedKey minValue_;
  std::optional<Bound> lowerBound_, upperBound_;
};

}  // namespace retrieval
