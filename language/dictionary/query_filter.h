// The two operators that a language module adds to the query language, "stem" and "thesaurus". Each word
// inside them is replaced by a group of the words that the dictionary gives for it; all else stays as it is.
#pragma once

#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "language/dictionary/dictionary.h"
#include "language/language.h"

namespace language {

class QueryFilter : private common::CQueryParser {
 public:
  QueryFilter(const Language& language, Dictionary& dictionary);

  // False when the query is wrong: then GetError and GetErrorStart say why.
  bool Run(std::string_view query);
  const std::string& GetResult() const { return result_; }

  using CQueryParser::GetError;
  using CQueryParser::GetErrorStart;
  uint32_t GetErrorMessage() const;  // the numbered text, which takes the position

 private:
  void Start() override { Anything(); }
  void Message(int id, bool end, size_t start, size_t length,
               std::span<const common::PARAMINFO> parameters) override;
  void CopyTo(size_t position);
  void Expand(size_t start, size_t length);
  void ExpandWord(const std::string& word);

  const Language& language_;
  Dictionary& dictionary_;
  const int stem_, thesaurus_;

  std::string result_;
  size_t copiedLength_ = 0;     // how far the query is in the result
  std::vector<int> operators_;  // "stem" and "thesaurus" that are open
  bool isCompared_ = false;     // the next text is the operand of a comparison
  bool isRanked_ = false;       // behind a "sum", where words are merged
};

// Whether a query map shows this as an operator of the language module.
bool IsFilterOperator(std::string_view name);

}  // namespace language
