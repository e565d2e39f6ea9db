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
  // The records in which the operands stand so, given their positions. `field`, unless it is null: within one
  // occurrence of it.
  virtual storage::CSmartSet FindNear(SearchedInfobase& infobase, storage::SmartSets operands,
                                      storage::HitData hitsToKeep,
                                      const storage::FieldBoundaries* field) const = 0;

  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplification::kRemoved
           : children.size() == 1 ? Simplification::kReplacedByChildren
                                  : Simplification::kKept;
  }
  storage::HitData GetHitsForChildren(storage::HitData& own) const override {
    own.offsets = true;
    return {own.frequencies, item.positionSource != PositionSource::kUnknown};
  }

 private:
  storage::CSmartSet Find(SearchedInfobase& infobase, const std::vector<HitSetPtr>& sets,
                          storage::HitData hitsToKeep) const;
  HitSetPtr EvaluateByText(const Evaluation& evaluation, std::vector<HitSetPtr> sets) const;
  storage::Set FindInText(const Evaluation& evaluation,
                          const std::vector<std::vector<const TermNode*>>& operands,
                          storage::Set candidates) const;
};

// The words that can stand for one operand, whatever operators lie between.
using Alternatives = std::vector<const TermNode*>;
// Where they stand in the texts of these records. For words outside of fields `field` is the text field.
std::vector<HitSetPtr> ReadPositions(const Evaluation& evaluation, const STAVID& field,
                                     const std::vector<Alternatives>& operands, const storage::Set& records,
                                     storage::HitData hitsToKeep);

// Where the tag field marks something, by the mark's text.
HitSetPtr GetMarks(SearchedInfobase& infobase, std::string_view mark);

// Of a field whose words are looked for in the text, between its marks.
class FieldBoundarySets {
 public:
  FieldBoundarySets(SearchedInfobase& infobase, const STAVID& field);
  const storage::FieldBoundaries& Get() const { return marks_; }

 private:
  const HitSetPtr begins_, ends_;
  const storage::FieldBoundaries marks_;
};
// The records in which the operands of such a field stand in one occurrence of it.
storage::CSmartSet FindInField(SearchedInfobase& infobase, const Item& field, storage::SmartSets operands,
                               storage::HitData hitsToKeep);
// The same for one operand; of any other item it has been found there.
HitSetPtr FindInField(SearchedInfobase& infobase, const Item& item, HitSetPtr operand);

}  // namespace retrieval
