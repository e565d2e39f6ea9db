// Finds a joined word such as "UTF8", and also text in which its parts are separate words, as in "UTF 8".
#pragma once

#include <string>

#include "engine/retrieval/or_node.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

// The first operand contains the spellings of the joined word. The last one can be a phrase of its parts.
class JoinedWordNode final : public OrNode {
 public:
  JoinedWordNode(std::string typedWord, int displayId) : OrNode(displayId), text_(std::move(typedWord)) {}

 protected:
  // The parts of neighboring words can look like the phrase: "CVE-17, CVE-18" also contains "CVE 18". To
  // highlight only the word itself, leaves out phrases that include it.
  std::vector<HitSetPtr> EvaluateOperands(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    if (NeedsPositions() || !dynamic_cast<const ProximityNode*>(children.back().get())) return sets;
    const storage::Set both = Intersection(*sets.front(), *sets.back());
    if (!both.Empty())
      sets.back() = MakeHitSet(RemoveMatchesWithWord(*sets.back(), *GetWordPositions(evaluation, both)));
    return sets;
  }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
  std::string GetParameter() const override { return GetNameParameter(); }
  std::string GetOperandText() const override { return Escape(text_); }

 private:
  HitSetPtr GetWordPositions(const Evaluation& evaluation, const storage::Set& records) const {
    Alternatives spellings{dynamic_cast<const TermNode*>(children.front().get())};
    if (!spellings[0]) spellings.clear();
    for (const auto& child : children.front()->children)
      spellings.push_back(static_cast<const TermNode*>(child.get()));
    const STAVID& field = spellings[0]->item.id;
    if (item.positionSource == PositionSource::kUnknown)
      return ReadPositionsFromTexts(evaluation, field, {spellings}, records, {.offsets = true})[0];
    std::vector<HitSetPtr> sets;
    for (const TermNode* word : spellings)
      sets.push_back(word->LookUpTerm(evaluation, field, {.offsets = true}));
    return MakeHitSet(Union(GetSetPointers(sets), {.offsets = true}));
  }

  const std::string text_;
};

}  // namespace retrieval
