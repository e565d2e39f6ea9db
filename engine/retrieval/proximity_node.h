// Words near one another in one record.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

class TermNode;

class ProximityNode : public CQueryTreeNode {
 public:
  using CQueryTreeNode::CQueryTreeNode;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  // The records in which the operands stand so, given their positions.
  virtual storage::CSmartSet FindNear(SearchedInfobase& infobase, storage::SmartSets operands,
                                      storage::Hits keep) const = 0;

  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Simplified Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplified::kRemoved
           : children.size() == 1 ? Simplified::kLifted
                                  : Simplified::kKept;
  }
  storage::Hits PassHits(storage::Hits& own) const override {
    own.offsets = true;
    return {own.frequencies, item.Has(engine::kIndexPositions) || item.Has(engine::kIndexTags)};
  }
  // The field in which its words stand.
  virtual STAVID GetSearchedField(SearchedInfobase&) const { return item.id; }

 private:
  HitSetPtr EvaluateByText(const Evaluation& evaluation, std::vector<HitSetPtr> sets) const;
  storage::Set FindInText(const Evaluation& evaluation,
                          const std::vector<std::vector<const TermNode*>>& operands,
                          storage::Set candidates) const;
};

// Where the tag field marks something, by the mark's text.
HitSetPtr GetMarks(SearchedInfobase& infobase, std::string_view mark);

}  // namespace retrieval
