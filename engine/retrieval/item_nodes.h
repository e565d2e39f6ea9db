// Records that hold a field, highlighter, group, bookmark or destination.
#pragma once

#include "engine/retrieval/hit_list.h"
#include "engine/retrieval/set_union.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

// Finds the records of an item, or of all items of a class whose names match a pattern, by reading
// record sets from the infobase instead of looking up words. Whether a record is found depends on
// that record alone (Reach::kRecord), so after a change LastAnswer can ask about the changed
// records and keep the other hits.
class ItemNode final : public LeafNode {
 public:
  using LeafNode::LeafNode;

  void BuildHitTermList(CHitList& list) const override {
    CHitListNode& node = list.GetNode(item);
    node.isWhole = true;
    // The item counts as a whole, so terms that were listed for it before are redundant.
    node.terms.clear();
  }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    return Share(storage::CSmartSet(*evaluation.infobase.FieldSetGet(item.id)));
  }
  Reach GetOwnReach(bool) const override { return Reach::kRecord; }
  std::string GetParameter() const override { return GetNameParameter(); }
};

// Of all whose names match a pattern.
class ItemsNamedNode final : public LeafNode {
 public:
  using LeafNode::LeafNode;

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    // The sets are read and united only if no result is cached under this node's identity.
    return FindCached(evaluation, GetIdentity(), [&] {
      SearchedInfobase& infobase = evaluation.infobase;
      SetUnion all(infobase.FieldSetGet(infobase.GetTextField()), {});
      const auto pattern = infobase.GetLanguageInfo().CreateMatchPattern(item.name, false, true);
      for (const STAVID& id : infobase.FindItems(pattern, item.itemClass))
        all.Add(Share(storage::CSmartSet(*infobase.FieldSetGet(id))));
      return Share(all.Finish());
    });
  }
  void Describe(common::ByteWriter& out) const override {
    // Keeps patterns with the same text but different item classes apart.
    out.U16(item.itemClass);
    out.Append(item.name);
  }
  std::string GetParameter() const override { return GetNameParameter(); }
};

}  // namespace retrieval
