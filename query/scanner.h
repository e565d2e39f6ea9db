// Splits a query into tokens. Where a token ends depends on the previous ones: names can contain blanks,
// phrases can contain special characters, and the text between two Server elements is server text, the syntax
// that the engines read. Scanning never fails. To look ahead, copy the scanner: the copy continues at the
// same position.
#pragma once

#include "query/localized_keywords.h"

namespace query {

enum ScanFlags : uint32_t {
  kHeadingPaths = 0x1,   // "/" after the name of a level begins a list of headings, as in version 3.1
  kCurrentSyntax = 0x2,  // recognizes features that version 3.1 didn't have: ranking, Contents, Server and
                         // "#"
};

class QueryScanner {
 public:
  // The text and the vocabulary must outlive the scanner. A zero byte ends the text. There is no current
  // token until ScanToken is called.
  QueryScanner(std::string_view text, uint32_t flags, const LocalizedKeywords& vocabulary);

  QUERYTOKEN ScanToken();

  QUERYTOKEN CurrentToken() const { return token_; }
  QUERYTOKEN PreviousToken() const { return previous_; }
  std::string_view Text() const { return GetTextBetween(start_, end_); }
  size_t Start() const { return start_; }
  size_t End() const { return end_; }
  size_t PreviousEnd() const { return previousEnd_; }
  std::string_view GetTextBetween(size_t start, size_t end) const { return text_.substr(start, end - start); }

  // Reports whether the token is an operator that is written as a word, such as "and".
  bool IsOperatorWord() const;

  // These functions describe the position after the current token.
  bool IsInPhrase() const;
  bool IsInServerText() const { return inServerText_; }
  bool IsRanked() const { return isRanked_; }  // true after a Rank element, except in the Domain element

 private:
  char GetCharacterAt(size_t position) const { return position < text_.size() ? text_[position] : '\0'; }
  uint32_t GetPlainWordMask() const;
  void DropTrailingBlanks();

  QUERYTOKEN ScanLiteral();
  QUERYTOKEN ScanParameter();
  QUERYTOKEN ScanSymbol(QUERYTOKEN tokenBeforePrevious);
  QUERYTOKEN ScanComparison(char firstCharacter);
  uint32_t MaskAfterComma(uint32_t maskBefore, QUERYTOKEN tokenBeforePrevious) const;
  QUERYTOKEN ScanWord();
  QUERYTOKEN FindLocalizedKeyword(const LocalizedKeywords& vocabulary) const;
  QUERYTOKEN FindServerKeyword() const;
  void EnterElement(QUERYTOKEN keyword);

  std::string_view text_;
  const LocalizedKeywords* vocabulary_;
  uint32_t flags_;
  uint32_t mask_;  // character classes that end a word, combined with kOperatorWords and kParameterNext
  bool isRanked_ = false;
  bool inServerText_ = false;
  size_t domainDepth_ = 0;  // number of open brackets in a Domain element, including its own
  QUERYTOKEN token_ = QUERYTOKEN::kNone, previous_ = QUERYTOKEN::kNone;
  size_t start_ = 0, end_ = 0, previousEnd_ = 0;
};

}  // namespace query
