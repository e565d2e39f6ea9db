// Base classes for nodes without operands, and for those that search for the words and values of a field.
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
  bool CanFindRecordsOutsideScope() const override { return true; }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }

  // Returns a set from the infobase's cache. If it isn't there, calls `findRecords`, which may take a long
  // time, and adds the result to the cache.
  static HitSetPtr GetCachedOrFind(const Evaluation& evaluation, const std::string& key,
                                   const std::function<HitSetPtr()>& findRecords);
};

class TermNode : public LeafNode {
 public:
  using LeafNode::LeafNode;

  std::string text;  // as written in the query

  virtual bool MatchesTerm(const TermKey& key) const = 0;
  // Returns the records in which the term occurs in a field. The result can include deleted records.
  virtual HitSetPtr LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                               storage::HitData hitsToLoad) const = 0;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override;
  HitSetPtr AddMissingPositions(const Evaluation& evaluation, HitSetPtr set,
                                const std::vector<HitSetPtr>& others) const override;
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  // Returns words that occur in the text of every record with this term. Returns nothing if none are known.
  virtual std::optional<std::vector<std::string>> GetWords() const { return {}; }

  std::string GetParameter() const override;
  std::string GetOperandText() const override { return Escape(text); }

  // Combines the records of several terms of a field. Calls `chooseAction` for each term, starting at
  // `firstKey`, to find out whether to include its records.
  enum class ScanAction { kInclude, kSkip, kStop };
  HitSetPtr CombineHitsOfMatchingTerms(
      const Evaluation& evaluation, const STAVID& field, const TermKey& firstKey, storage::HitData hitsToLoad,
      const std::function<ScanAction(const TermKey& key)>& chooseAction) const;
};

// Like TermKey, but owns its data.
using OwnedKey = std::variant<std::string, int32_t, double, std::vector<uint8_t>>;
TermKey GetKeyView(const OwnedKey& key);
bool IsLess(const TermKey& a, const TermKey& b);  // both must have the same type
void Append(common::ByteWriter& out, const TermKey& key);

}  // namespace retrieval
