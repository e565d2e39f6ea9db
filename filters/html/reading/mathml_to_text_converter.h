// Writes formulas in MathML as a line of text: (a+b)/2, x^2, √y. A browser shows fractions, exponents and
// roots only by their position and by lines, so these formulas would have another meaning without additional
// signs.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "filters/html/syntax/tokenizer.h"

namespace html {

class MathmlToTextConverter {
 public:
  // Adds the next token of the page. `number` is its index among all tokens.
  void Add(const Token& token, size_t number);
  // Returns the signs that must be inserted into the text, in UTF-8. The key is the index of the token that
  // follows the sign.
  std::unordered_map<size_t, std::string> TakeSigns() { return std::move(signs_); }
  // Returns the indexes of tokens with white space that doesn't separate words.
  const std::vector<size_t>& GetNeedlessBlanks() const { return blanks_; }

 private:
  struct Part {
    std::string name;           // the element's name, in lowercase
    size_t start;               // token number of the start tag
    size_t index;               // number of parts before this one in the same element
    std::string previous = {};  // name of the last part that the element contains
    size_t partCount = 0;
    size_t symbolCount = 0;     // letters, numbers and signs in the element
    size_t lastBlank = 0;       // token number of the white space after the last part; 0 if there is none
    bool endsWithMark = false;  // whether the last symbol is a sign such as ′ or °, but not an operator
    bool hasLine = true;        // whether there is a fraction bar; false for a binomial coefficient
  };

  static const char* GetSign(const Part& element, const Part& part);
  void Begin(std::string name, size_t number);
  void End(size_t number);

  std::vector<Part> open_;  // empty outside formulas
  std::unordered_map<size_t, std::string> signs_;
  std::vector<size_t> blanks_;
};

}  // namespace html
