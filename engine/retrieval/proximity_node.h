// Base class of operators that find words near each other in the same record.
#pragma once

#include <functional>

#include "engine/retrieval/query_node.h"

namespace retrieval {

class TermNode;
// The terms that can match one operand, for example all words of an "or".
using Alternatives = std::vector<const TermNode*>;

class ProximityNode : public CQueryTreeNode {
 public:
  using CQueryTreeNode::CQueryTreeNode;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  // Reports whether the operands must be next to each other, in the order of the query.
  virtual bool IsPhrase() const { return false; }
  // Finds the records in which the operands are near each other, using the positions of their words. If
  // `field` isn't null, all operands must also be in the same occurrence of this field.
  virtual storage::CSmartSet FindProximityMatches(QueryBackend& infobase, storage::SmartSets operands,
                                                  storage::HitData hitsToKeep,
                                                  const storage::FieldBoundaries* field) const = 0;

  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplification::kRemoved
           : children.size() == 1 ? Simplification::kReplacedByChildren
                                  : Simplification::kKept;
  }
  storage::HitData GetHitDataForChildren(storage::HitData& own) const override {
    own.offsets = true;
    return own;
  }

 private:
  // The records of the words in one wording, with their positions.
  using Wording = std::vector<HitSetPtr>;

  // Returns the wordings in which to search for the operands, whose records are in `operands`.
  std::vector<Wording> GetWordings(QueryBackend& infobase, const std::vector<HitSetPtr>& operands) const;
  // Searches for all wordings, and removes those that don't occur.
  HitSetPtr Find(QueryBackend& infobase, std::vector<Wording>& wordings, storage::HitData hitsToKeep) const;
  HitSetPtr EvaluateByReadingTexts(const Evaluation& evaluation, const Scope& scope);
  static bool SetFindsCandidates(CQueryTreeNode& operand, bool findsCandidates);
  storage::Set FindMatchesInTextIndex(const Evaluation& evaluation, storage::Set candidates);
  using PositionGetter = std::function<HitSetPtr(const Alternatives& words)>;
  HitSetPtr FindAtPositions(QueryBackend& infobase, storage::HitData hitsToKeep,
                            const PositionGetter& getPositions);

  // Whether this phrase is part of another one that reads the texts. This one then finds all records that
  // contain its words, so that each text is read only once.
  bool findsCandidates_ = false;
};

// Parses the texts of `records` to find the positions of the operands in a field. Returns one set for each
// operand. To search outside of all fields, pass the built-in text field. `includesLeftOutText` determines
// whether this also finds words that aren't indexed as part of the ordinary text
// (engine::kIndexLeftOutOfText).
std::vector<HitSetPtr> ReadPositionsFromTexts(const Evaluation& evaluation, const STAVID& field,
                                              const std::vector<Alternatives>& operands,
                                              const storage::Set& records, storage::HitData hitsToKeep,
                                              bool includesLeftOutText = false);

// Returns the positions of a tag. Tags mark where a field, paragraph or sentence begins or ends, and are
// indexed as terms of the tag field.
HitSetPtr GetTagPositions(QueryBackend& infobase, std::string_view tag);

// The positions where a field begins and ends. They are needed if the words of the field are looked up in the
// built-in text field, which also contains the text around it.
class FieldBoundarySets {
 public:
  FieldBoundarySets(QueryBackend& infobase, const STAVID& field);
  const storage::FieldBoundaries& Get() const { return marks_; }

 private:
  const HitSetPtr begins_, ends_;
  const storage::FieldBoundaries marks_;
};
// Finds the records in which all operands are inside the same occurrence of a field. The words of the field
// must be looked up in the built-in text field.
storage::CSmartSet FindInField(QueryBackend& infobase, const Item& field, storage::SmartSets operands,
                               storage::HitData hitsToKeep);
// Does the same for a single operand. If the words of the item aren't looked up in the built-in text field,
// returns the operand unchanged, because it contains only hits inside the item anyway.
HitSetPtr FindInField(QueryBackend& infobase, const Item& item, HitSetPtr operand);

}  // namespace retrieval
