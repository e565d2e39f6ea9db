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
  TermRange(OwnedKey lowest, std::optional<Bound> lower, std::optional<Bound> upper)
      : lowest_(std::move(lowest)), lower_(std::move(lower)), upper_(std::move(upper)) {}

  // Whether both can stand for one: then this one has the records between all bounds.
  bool Merge(const TermRange& other);

  bool Accepts(const TermKey& key) const override;
  HitSetPtr LookUp(const Evaluation& evaluation, const STAVID& field, storage::Hits want) const override;

 protected:
  void Describe(common::ByteWriter& out) const override;
  std::string GetOperand() const override;

 private:
  bool IsAbove(const TermKey& key) const;  // the upper bound
  bool IsBelow(const TermKey& key) const;

  const OwnedKey lowest_;
  std::optional<Bound> lower_, upper_;
};

}  // namespace retrieval
