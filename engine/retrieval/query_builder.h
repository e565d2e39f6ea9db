// Turns a query text into the nodes of a tree.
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
  explicit CQueryBuilder(SearchedInfobase& infobase);

  // Once.
  std::unique_ptr<CQueryTree> CreateTree(std::string_view query);

 private:
  using NodePtr = std::unique_ptr<CQueryTreeNode>;
  using Parameters = std::span<const common::PARAMINFO>;

  // A place in the query text.
  struct SourceRange {
    size_t start, length;
  };
  // An operator begins.
  struct Event {
    int id;
    SourceRange place;
    Parameters parameters;
  };
  // What happens when an operator begins and ends.
  struct Rule {
    void (CQueryBuilder::*begin)(const Event& event);
    void (CQueryBuilder::*end)(int id, const SourceRange& place);
  };
  static const Rule kRules[];

  // A field or another item whose operands are being read.
  struct Context {
    Item item;                        // itself
    Item searched;                    // where its words are looked for
    bool isField = false;             // words in it are shown with its name
    bool hasWildcards = false;        // its name has
    bool hasNodes = false;            // something was found to look for
    CQueryTreeNode* words = nullptr;  // its FieldWordsNode, if it has one
    std::string label;
    SourceRange name{};
  };

  void Message(int id, bool end, size_t start, size_t length, Parameters parameters) override;

  // ---- Operators.
  void BeginRank(const Event& event);
  void BeginDomain(const Event& event);
  void BeginScalar(const Event& event);
  void BeginRecordProx(const Event& event);
  template <class Node, auto... how>
  void BeginProximity(const Event& event);
  void BeginApproxPhrase(const Event& event);
  template <class Node, auto... how>
  void BeginAtLevel(const Event& event);
  void BeginItem(const Event& event);
  void BeginHeadings(const Event& event);
  void BeginTocNode(const Event& event);
  void BeginCompare(const Event& event);
  void BeginPartition(const Event& event);
  void BeginSelected(const Event& event);
  template <class Node>
  void Begin(const Event& event);
  void BeginNothing(const Event&) {}

  void EndNothing(int, const SourceRange&) {}
  void EndNode(int id, const SourceRange& sourceRange);
  void EndProximity(int id, const SourceRange& sourceRange);
  void EndItem(int id, const SourceRange& sourceRange);
  void EndCompare(int id, const SourceRange& sourceRange);
  void EndError(int id, const SourceRange& sourceRange);

  // ---- Nodes.
  // Under the operator that is open. `isOpen`: the next ones go under this one. Returns where it stands.
  CQueryTreeNode& Add(NodePtr node, const Item& item, const SourceRange& sourceRange, bool isOpen);
  void SetLabel(CQueryTreeNode& node, const Event& event, size_t usedParameters);
  const Context& GetContext() const { return contexts_.back(); }
  // What operators are bound to. Where words are looked for in the text, they must know the field's marks.
  const Item& GetBoundItem() const { return GetContext().words ? GetContext().item : GetContext().searched; }
  int GetTermDisplay() const;

  // ---- Operand texts.
  void AddText(const SourceRange& sourceRange);
  void AddWords(const std::string& text, const SourceRange& sourceRange);
  void AddPhrase(const std::string& text, const SourceRange& sourceRange);
  void AddSpellings(const std::vector<std::string>& spellings,
                    const SourceRange& sourceRange);  // of one word or phrase
  void AddValues(const std::string& text, const SourceRange& sourceRange);
  void AddValue(const engine::FIELDVALUE& value, const std::string& text, const SourceRange& sourceRange);
  void SetComparisonValue(OwnedKey key, std::string text);
  NodePtr MakeWord(const std::string& word) const;
  NodePtr MakeWildcard(const std::string& words) const;
  void AddTerm(NodePtr term, const SourceRange& sourceRange);
  SourceRange GetSubrange(const SourceRange& text, size_t start, size_t length) const;

  // ---- Names and errors.
  Context FindItem(const Event& event);
  Item FindLevel(const common::PARAMINFO& parameter);
  std::string GetName(const common::PARAMINFO& parameter) const;
  std::string GetTokens(const SourceRange& sourceRange) const;  // with wildcard tokens
  [[noreturn]] void Fail(int error, const SourceRange& sourceRange) {
    SyntaxError(error, sourceRange.start, sourceRange.length);
  }
  std::string GetErrorText() const;

  SearchedInfobase& infobase_;
  const engine::LanguageInfo& language_;
  std::unique_ptr<CQueryTree> tree_;

  NodePtr root_;
  std::vector<CQueryTreeNode*> open_;  // operators, the innermost last
  std::vector<Context> contexts_;      // the text field first
  size_t proximities_ = 0;             // open
  SourceRange embedded_{};

  // A comparison whose operand is awaited.
  struct Comparison {
    int id;
    std::string label;
    std::optional<OwnedKey> lowest;  // once there is a value
    std::optional<TermRange::Bound> lower, upper;
    SourceRange place;
  };
  std::optional<Comparison> comparison_;
};

}  // namespace retrieval
