// Operators that find the headings above records, and the records below headings.
#pragma once

#include "engine/retrieval/query_node.h"
#include "engine/retrieval/record_and_heading_sets.h"

namespace retrieval {

class FamilyNode : public CQueryTreeNode {
 public:
  using CQueryTreeNode::CQueryTreeNode;
  size_t GetMaxChildren() const override { return 1; }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) final {
    if (children.empty()) return nullptr;
    const HitSetPtr set = EvaluateChild(0, evaluation, scope);
    return MakeHitSet(
        FindRelatedRecords(evaluation.infobase, *set, *GetLevelBranches(evaluation.infobase, item.id)));
  }
  virtual storage::CSmartSet FindRelatedRecords(QueryBackend& infobase,
                                                const storage::CSmartSet& foundRecords,
                                                const storage::CRangeSet& branches) const = 0;
  bool CanFindRecordsOutsideScope() const override { return true; }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
};

// Finds the headings of a certain level that are above the operand's records. Can also include these records.
class ParentsNode final : public FamilyNode {
 public:
  explicit ParentsNode(bool includeMembers)
      : FamilyNode(includeMembers ? common::kQueryAddParents : common::kQueryParents),
        includeMembers_(includeMembers) {}

 protected:
  storage::CSmartSet FindRelatedRecords(QueryBackend&, const storage::CSmartSet& set,
                                        const storage::CRangeSet& ranges) const override {
    return Parents(set, ranges, includeMembers_, GetHitData());
  }
  void WriteOwnIdentity(common::ByteWriter& out) const override { out.WriteU8(includeMembers_); }

 private:
  const bool includeMembers_;
};

// Finds the operand's records that are headings of a certain level, and all records below these headings.
class ChildrenNode final : public FamilyNode {
 public:
  ChildrenNode() : FamilyNode(common::kQueryChildren) {}

 protected:
  storage::CSmartSet FindRelatedRecords(QueryBackend& infobase, const storage::CSmartSet& set,
                                        const storage::CRangeSet& ranges) const override {
    return Children(set, ranges, *infobase.FieldSetGet(infobase.GetTextField()), GetHitData());
  }
};

}  // namespace retrieval
