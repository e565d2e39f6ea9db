// Operators that find records containing a field, highlighter, group, bookmark or destination.
#pragma once

#include "engine/retrieval/hit_list.h"
#include "engine/retrieval/set_union.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

class ItemNode final : public LeafNode {
 public:
  using LeafNode::LeafNode;

  void BuildHitTermList(CHitList& list) const override {
    CHitListNode& node = list.GetOrAddNode(item);
    node.isWhole = true;
    // Terms collected earlier for this item are dropped, because `isWhole` already makes all words
    // and values inside it hits.
    node.terms.clear();
  }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    return MakeHitSet(storage::CSmartSet(*evaluation.infobase.FieldSetGet(item.id)));
  }
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  std::string GetParameter() const override { return GetNameParameter(); }
};

// Finds the records that contain any item whose name matches a pattern.
class ItemsNamedNode final : public LeafNode {
 public:
  using LeafNode::LeafNode;

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    return GetCachedOrFind(evaluation, GetIdentity(), [&] {
      QueryBackend& infobase = evaluation.infobase;
      SetUnion all(infobase.FieldSetGet(infobase.GetTextField()), {});
      const auto pattern = infobase.GetLanguageInfo().CreateMatchPattern(item.name, false, true);
      // A record with several matching items appears only once in the union. If no name matches,
      // nothing is added to it.
      for (const STAVID& id : infobase.FindItems(pattern, item.itemClass))
        all.Add(MakeHitSet(storage::CSmartSet(*infobase.FieldSetGet(id))));
      return MakeHitSet(all.FinishUnion());
    });
  }
  // The identity is what GetCachedOrFind receives to tell results apart, so it must contain
  // everything that selects the items. Without the class, a field and a group with the same name
  // could share one result.
  void WriteOwnIdentity(common::ByteWriter& out) const override {
    out.WriteU16(item.itemClass);
    out.Append(item.name);
  }
  std::string GetParameter() const override { return GetNameParameter(); }
};

}  // namespace retrieval
