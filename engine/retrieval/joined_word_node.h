// Finds a joined word such as "UTF8", and also text in which its parts are separate words, as in "UTF 8".
#pragma once

#include <string>

#include "engine/retrieval/or_node.h"

namespace retrieval {

// The first operand contains the spellings of the joined word. The last one can be a phrase of its parts.
class JoinedWordNode final : public OrNode {
 public:
  JoinedWordNode(std::string typedWord, int displayId) : OrNode(displayId), text_(std::move(typedWord)) {}

 protected:
  // The parts of neighboring words can look like the phrase: "CVE-17, CVE-18" also contains "CVE 18". To
  // highlight only the word itself, leaves out the phrase in records that contain this word.
  std::vector<HitSetPtr> EvaluateOperands(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    if (!NeedsPositions() && dynamic_cast<const ProximityNode*>(children.back().get()))
      sets.back() = MakeHitSet(RemoveRecords(*sets.back(), *sets.front()));
    return sets;
  }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
  std::string GetParameter() const override { return GetNameParameter(); }
  std::string GetOperandText() const override { return Escape(text_); }

 private:
  const std::string text_;
};

}  // namespace retrieval
