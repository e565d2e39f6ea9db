// Cuts a query into tokens. What ends a token depends on the tokens before it: a name may hold blanks, a
// phrase may hold signs, and between two Server elements stands server text. It never fails, and a copy goes
// on from the same place.
#pragma once

#include "query/vocabulary.h"

namespace query {

enum ScanFlags : uint32_t {
  kHeadingPaths = 0x1,   // "/" behind the name of a level begins a list of headings, as in version 3.1
  kCurrentSyntax = 0x2,  // what version 3.1 did not have: ranking, Contents, Server, "#"
};

class QueryScanner {
 public:
  // Text and vocabulary stay the caller's. A zero byte ends the text. There is no token until the first scan.
  QueryScanner(std::string_view text, uint32_t flags, const Vocabulary& vocabulary);

  QUERYTOKEN ScanToken();

  QUERYTOKEN CurrentToken() const { return token_; }
  QUERYTOKEN PreviousToken() const { return previous_; }
  std::string_view Text() const { return GetTextBetween(start_, end_); }
  size_t Start() const { return start_; }
  size_t End() const { return end_; }
  size_t PreviousEnd() const { return previousEnd_; }
  std::string_view GetTextBetween(size_t start, size_t end) const { return text_.substr(start, end - start); }

  // An operator that is not written as a sign.
  bool IsOperatorWord() const;

  // These are about what follows the token.
  bool IsInPhrase() const;
  bool IsInServerText() const { return inServerText_; }
  bool IsRanked() const { return isRanked_; }  // behind Rank, but for its Domain

 private:
  char GetCharacterAt(size_t position) const { return position < text_.size() ? text_[position] : '\0'; }
  uint32_t PlainMask() const;
  void DropTrailingBlanks();

  QUERYTOKEN ScanLiteral();
  QUERYTOKEN ScanParameter();
  QUERYTOKEN ScanSign(QUERYTOKEN twoBack);
  QUERYTOKEN ScanComparison(char sign);
  uint32_t MaskAfterComma(uint32_t before, QUERYTOKEN twoBack) const;
  QUERYTOKEN ScanWord();
  QUERYTOKEN FindClientKeyword(const Vocabulary& vocabulary) const;
  QUERYTOKEN FindServerKeyword() const;
  void EnterElement(QUERYTOKEN keyword);

  std::string_view text_;
  const Vocabulary* vocabulary_;
  uint32_t flags_;
  uint32_t mask_;  // the classes that end a word, and two modes
  bool isRanked_ = false;
  bool inServerText_ = false;
  size_t domainDepth_ = 0;  // brackets open since Domain, its own too
  QUERYTOKEN token_ = QUERYTOKEN::kNone, previous_ = QUERYTOKEN::kNone;
  size_t start_ = 0, end_ = 0, previousEnd_ = 0;
};

}  // namespace query
