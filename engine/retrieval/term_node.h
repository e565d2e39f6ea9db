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
  bool CanLeaveScope() const override { return true; }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }

  // What took long to find is kept in the infobase's set cache.
  static HitSetPtr FindCached(const Evaluation& evaluation, const std::string& key,
                              const std::function<HitSetPtr()>& find);
};

class TermNode : public LeafNode {
 public:
  using LeafNode::LeafNode;

  std::string text;  // as it was written

  virtual bool Matches(const TermKey& key) const = 0;
  // Its records in a field. Those that are gone may be among them.
  virtual HitSetPtr LookUp(const Evaluation& evaluation, const STAVID& field,
                           storage::HitData hitsToLoad) const = 0;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override;
  HitSetPtr AddPositions(const Evaluation& evaluation, HitSetPtr set,
                         const std::vector<HitSetPtr>& others) const override;
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  // Words that its records have in their text; none when that is not known.
  virtual std::optional<std::vector<std::string>> GetWords() const { return {}; }

  std::string GetParameter() const override;
  std::string GetOperandText() const override { return Escape(text); }

  // The union of all terms of the field, from a key on, that `step` wants.
  enum class ScanAction { kInclude, kSkip, kStop };
  HitSetPtr UniteTerms(const Evaluation& evaluation, const STAVID& field, const TermKey& firstKey,
                       storage::HitData hitsToLoad,
                       const std::function<ScanAction(const TermKey& key)>& chooseAction) const;
};

// All terms under which the index knows a value, kept with the node.
using OwnedKey = std::variant<std::string, int32_t, double, std::vector<uint8_t>>;
TermKey GetKeyView(const OwnedKey& key);
bool IsLess(const TermKey& a, const TermKey& b);  // of the same type
void Append(common::ByteWriter& out, const TermKey& key);

}  // namespace retrieval
