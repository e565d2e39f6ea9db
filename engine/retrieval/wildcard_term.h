// Finds all words that match a pattern with wildcards.
#pragma once

#include "engine/retrieval/term_node.h"

namespace retrieval {

class WildcardTerm final : public TermNode {
 public:
  WildcardTerm(const engine::LanguageInfo& language, engine::MatchPattern pattern)
      : language_(language), pattern_(std::move(pattern)) {}

  bool MatchesEveryWord() const { return pattern_.text == "\3"; }  // whether the pattern is just "*"

  bool MatchesTerm(const TermKey& key) const override;
  HitSetPtr LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                       storage::HitData hitsToLoad) const override;

 protected:
  void WriteOwnIdentity(common::ByteWriter& out) const override;

 private:
  const engine::LanguageInfo& language_;
  const engine::MatchPattern pattern_;
};

}  // namespace retrieval
