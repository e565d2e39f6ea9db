// Writes formulas in MathML as a line of text: (a+b)/2, x^2, √y. A browser shows fractions, exponents and
// roots by position and lines only, so these formulas would have another meaning without additional signs.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "filters/html/syntax/tokenizer.h"

namespace html {

class Formulas {
 public:
  // Adds the next token of the page. `number` is its number among all tokens.
  void Add(const Token& token, size_t number);
  // Returns the signs to add before tokens, in UTF-8, by the number of the token.
  std::unordered_map<size_t, std::string> TakeSigns() { return std::move(signs_); }
  // Returns the numbers of tokens with white space that doesn't separate words.
  const std::vector<size_t>& GetNeedlessBlanks() const { return blanks_; }

 private:
  struct Part {
    std::string name;           // of the element, in lowercase
    size_t start;               // token number of the start tag
    size_t index;               // number of parts before this one in the same element
    std::string previous = {};  // name of the last part that the element contains
    size_t partCount = 0;
    size_t symbolCount = 0;     // letters, numbers and signs in the element
    size_t lastBlank = 0;       // token number of the white space after the last part; 0 if there is none
    bool endsWithMark = false;  // whether the last symbol is a sign such as ′ or °, but not an operator
    bool hasLine = true;        // false for two parts above each other that aren't a fraction
  };

  static const char* GetSign(const Part& element, const Part& part);
  void Begin(std::string name, size_t number);
  void End(size_t number);

  std::vector<Part> open_;  // empty outside formulas
  std::unordered_map<size_t, std::string> signs_;
  std::vector<size_t> blanks_;
};

}  // namespace html
