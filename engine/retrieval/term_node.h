// Nodes without operands, and those among them that stand for the words and values of a field.
#pragma once

#include <functional>
#include <string>

#include "engine/retrieval/query_node.h"

namespace retrieval {

class LeafNode : public CQueryTreeNode {
 public:
  using CQueryTreeNode::CQueryTreeNode;
  size_t GetMaxChildren() const override { return 0; }

 protected:
  bool MayLeaveScope() const override { return true; }
  Simplified Simplify(const CQueryTreeNode*) override { return Simplified::kKept; }

  // What took long to find is kept in the infobase's set cache.
  static HitSetPtr FindCached(const Evaluation& evaluation, const std::string& key,
                              const std::function<HitSetPtr()>& find);
};

class TermNode : public LeafNode {
 public:
  using LeafNode::LeafNode;

  std::string text;  // as it was written

  virtual bool Accepts(const TermKey& key) const = 0;
  // Its records in a field. Those that are gone may be among them.
  virtual HitSetPtr LookUp(const Evaluation& evaluation, const STAVID& field, storage::Hits want) const = 0;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override;
  HitSetPtr AddPlaces(const Evaluation& evaluation, HitSetPtr set,
                      const std::vector<HitSetPtr>& others) const override;
  Reach GetOwnReach(bool) const override { return Reach::kRecord; }
  // Words that its records have in their text; none when that is not known.
  virtual std::optional<std::vector<std::string>> GetWords() const { return {}; }

  std::string GetParameter() const override;
  std::string GetOperand() const override { return Escape(text); }

  // The union of all terms of the field, from a key on, that `step` wants.
  enum class Step { kTake, kPass, kEnd };
  HitSetPtr Scan(const Evaluation& evaluation, const STAVID& field, const TermKey& from, storage::Hits want,
                 const std::function<Step(const TermKey& key)>& step) const;
};

// All terms under which the index knows a value, kept with the node.
using OwnedKey = std::variant<std::string, int32_t, double, std::vector<uint8_t>>;
TermKey View(const OwnedKey& key);
bool Less(const TermKey& a, const TermKey& b);  // of the same type
void Append(common::ByteWriter& out, const TermKey& key);

}  // namespace retrieval
