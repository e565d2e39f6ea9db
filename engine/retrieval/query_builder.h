// Parses the text of a query and builds its tree.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "engine/retrieval/query_tree.h"
#include "engine/retrieval/term_range.h"

namespace retrieval {

class CQueryBuilder final : private common::CQueryParser {
 public:
  explicit CQueryBuilder(QueryBackend& infobase);

  // Can be called only once for each builder.
  std::unique_ptr<CQueryTree> CreateTree(std::string_view query);

 private:
  using NodePtr = std::unique_ptr<CQueryTreeNode>;
  using Parameters = std::span<const common::PARAMINFO>;

  // A part of the query text.
  struct SourceRange {
    size_t start, length;
  };
  // The start of an operator, as it is passed to the function that handles it.
  struct Event {
    int id;
    SourceRange place;
    Parameters parameters;
  };
  // The functions to call at the start and at the end of an operator.
  struct Rule {
    void (CQueryBuilder::*begin)(const Event& event);
    void (CQueryBuilder::*end)(int id, const SourceRange& place);
  };
  static const Rule kRules[];

  // A field or other item whose operands are being parsed.
  struct Context {
    Item item;                        // the field or other item itself
    Item searched;                    // the field in whose index the words inside the item are looked up
    bool isField = false;             // whether the displayed query repeats the item's name for each word
    bool hasWildcards = false;        // its name contains wildcards
    bool hasNodes = false;            // it contains something to search for
    CQueryTreeNode* words = nullptr;  // its SameFieldProximityNode; null if it has none
    std::string label;
    SourceRange name{};
  };

  void Message(int id, bool end, size_t start, size_t length, Parameters parameters) override;

  // ---- Operators.
  void BeginRankNode(const Event& event);
  void BeginDomainNode(const Event& event);
  void BeginScalarNode(const Event& event);
  void BeginRecordProximityNode(const Event& event);
  template <class Node, auto... how>
  void BeginProximityNode(const Event& event);
  void BeginApproximatePhrase(const Event& event);
  template <class Node, auto... how>
  void BeginNodeAtLevel(const Event& event);
  void BeginItemNode(const Event& event);
  void AddHeadingsNode(const Event& event);
  void BeginTocNode(const Event& event);
  void BeginComparison(const Event& event);
  void SetPartitionLevel(const Event& event);
  void LimitToSelectedBranches(const Event& event);
  template <class Node>
  void BeginNode(const Event& event);
  void IgnoreBeginEvent(const Event&) {}

  void IgnoreEndEvent(int, const SourceRange&) {}
  void EndNode(int id, const SourceRange& sourceRange);
  void EndProximity(int id, const SourceRange& sourceRange);
  void EndItem(int id, const SourceRange& sourceRange);
  void EndComparison(int id, const SourceRange& sourceRange);
  void FailAtError(int id, const SourceRange& sourceRange);

  // ---- Nodes.

  // Adds a node to the innermost open operator and returns it. If `isOpen` is set, the nodes that follow
  // become children of this one.
  CQueryTreeNode& Add(NodePtr node, const Item& item, const SourceRange& sourceRange, bool isOpen);
  void SetNodeLabel(CQueryTreeNode& node, const Event& event, size_t usedParameters);
  const Context& GetContext() const { return contexts_.back(); }
  // Returns the item that is assigned to new operators. Even if the words of a field are looked up in the
  // built-in text field, this is the field itself, because the operators need to know where it begins and
  // ends.
  const Item& GetBoundItem() const { return GetContext().words ? GetContext().item : GetContext().searched; }
  int GetTermDisplayId() const;

  // ---- Text operands.
  void AddText(const SourceRange& sourceRange);
  // A word of a text operand.
  struct TypedWord {
    std::vector<std::string> spellings;  // the first one is the word itself
    uint32_t start, length;              // position in the text
  };
  std::vector<TypedWord> ParseWords(const std::string& text, const SourceRange& sourceRange);
  void AddWords(const std::string& text, const SourceRange& sourceRange);
  void AddPhrase(const std::string& text, const SourceRange& sourceRange);
  void AddOperand(NodePtr node, const SourceRange& sourceRange);
  bool IsCurrencyAfterNumber(std::string_view text) const;
  bool IsRestOfNumber(std::string_view text) const;
  void AddValues(const std::string& text, const SourceRange& sourceRange);
  void AddValue(const engine::FIELDVALUE& value, const std::string& text, const SourceRange& sourceRange);
  void SetComparisonValue(OwnedKey key, std::string text);
  NodePtr MakeTerm(const std::string& word) const;
  // Makes a node for all spellings of one word or phrase. `spellings` must not be empty.
  NodePtr MakeSpellings(const std::vector<std::string>& spellings) const;
  // Makes a node for a word of the query. If the word is joined, such as "UTF8", the node also finds its
  // parts as separate words. The first spelling is the word itself.
  NodePtr MakeWord(std::vector<std::string> spellings, const SourceRange& sourceRange);
  SourceRange GetSubrange(const SourceRange& text, size_t start, size_t length) const;

  // ---- Names and errors.
  Context FindItemOrFail(const Event& event);
  Item FindLevelOrFail(const common::PARAMINFO& nameOrId);
  std::string GetName(const common::PARAMINFO& parameter) const;
  std::string GetTokens(const SourceRange& sourceRange) const;  // the text, with \2 and \3 instead of ? and *
  [[noreturn]] void ThrowQueryError(int error, const SourceRange& sourceRange) {
    SyntaxError(error, sourceRange.start, sourceRange.length);
  }
  std::string GetErrorText() const;

  QueryBackend& infobase_;
  const engine::LanguageInfo& language_;
  std::unique_ptr<CQueryTree> tree_;

  NodePtr root_;
  std::vector<CQueryTreeNode*> open_;  // open operators, the innermost last
  std::vector<Context> contexts_;      // open fields and other items; the first is the built-in text field
  size_t proximities_ = 0;             // number of open proximity operators
  SourceRange embedded_{};

  // A comparison operator whose operand hasn't been parsed yet.
  struct Comparison {
    int id;
    std::string label;
    std::optional<OwnedKey> lowest;  // lowest value of the operand's type; set when the operand is parsed
    std::optional<TermRange::Bound> lower, upper;
    SourceRange place;
  };
  std::optional<Comparison> comparison_;
  const CQueryTreeNode* lastComparison_ = nullptr;
};

}  // namespace retrieval
