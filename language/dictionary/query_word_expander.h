// Implements the two operators that a language module adds to the query language: "stem" and "thesaurus".
// Each word in their operands is replaced with a group of words from the dictionary. The rest of the query
// remains unchanged.
#pragma once

#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "language/dictionary/dictionary.h"
#include "language/language_rules.h"

namespace language {

class QueryWordExpander : private common::CQueryParser {
 public:
  QueryWordExpander(const LanguageRules& language, Dictionary& dictionary);

  // Returns false if the query is invalid. In this case, call GetError and GetErrorStart for details.
  bool Run(std::string_view query);
  const std::string& GetResult() const { return result_; }

  using CQueryParser::GetError;
  using CQueryParser::GetErrorStart;
  uint32_t GetErrorMessageId() const;  // number of the message, which has a placeholder for the position

 private:
  void Start() override { Anything(); }
  void Message(int id, bool end, size_t start, size_t length,
               std::span<const common::PARAMINFO> parameters) override;
  void CopyTo(size_t position);
  void Expand(size_t start, size_t length);
  std::string FindHyphenatedWord(const std::string& text, size_t start);
  void ExpandWord(const std::string& word);

  const LanguageRules& language_;
  Dictionary& dictionary_;
  const int stem_, thesaurus_;

  std::string result_;
  size_t copiedLength_ = 0;     // length of the part of the query that has been copied or replaced
  std::vector<int> operators_;  // the operators "stem" and "thesaurus" that are currently open
  bool isCompared_ = false;     // the next text is the operand of a comparison, and remains unchanged
  // True after the operator "sum". Groups of words then use the operator "merge" instead of "or".
  bool isRanked_ = false;
};

// Reports whether this is the name of one of the module's own operators, or an abbreviation of such a name.
// The query map, which shows the user the parts of a query with their hits, displays these operators
// differently.
bool IsFilterOperator(std::string_view name);

}  // namespace language
