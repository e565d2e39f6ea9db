/*
 * Splits query text, typed or in server syntax, into tokens. ScanToken skips blanks and hands over
 * to the function for a symbol, literal, parameter or word, depending on the first character and
 * on `mask_`. The mask holds the character classes that end a word at the current position, and
 * symbols and keywords change it for what follows. Tokens therefore have to be scanned in order
 * from the beginning. Server text, ranking and open domains are remembered in further members and
 * affect which keywords are recognized.
 */
#include "query/scanner.h"

#include <utility>

#include "query/query_special_characters.h"

namespace query {
namespace {

using enum QUERYTOKEN;

// These two bits lie above the character classes, so no character matches them. The first lets
// words such as "and" be operators, the second announces a heading.
constexpr uint32_t kOperatorWords = 0x4000, kParameterNext = 0x8000;

constexpr uint32_t kServerMask = kBlankClass | kBracketClass | kEndClass;
constexpr uint32_t kSigns = kServerMask | kParenthesisClass | kComparisonClass | kOperatorClass | kQuoteClass;
constexpr uint32_t kNormalMask = kSigns | kOperatorWords;
constexpr uint32_t kNameMask = kBracketClass | kCommaClass | kColonClass | kEndClass;
constexpr uint32_t kParameterMask = kNameMask | kParameterNext;
constexpr uint32_t kPhraseMask = kBlankClass | kQuoteClass | kEndClass;
constexpr uint32_t kDistanceSigns = kSlashClass | kAtClass | kHashClass;
static_assert(kNormalMask == 0x603F && kParameterMask == 0xA602);

}  // namespace

QueryScanner::QueryScanner(std::string_view text, uint32_t flags, const LocalizedKeywords& vocabulary)
    : text_(text), vocabulary_(&vocabulary), flags_(flags), mask_(kNormalMask) {}

bool QueryScanner::IsOperatorWord() const {
  return IsOperator(token_) && !IsInClass(GetCharacterAt(start_), kOperatorClass);
}

bool QueryScanner::IsInPhrase() const {
  return mask_ == kPhraseMask;
}

uint32_t QueryScanner::GetPlainWordMask() const {
  return inServerText_ ? kServerMask : kNormalMask;
}

QUERYTOKEN QueryScanner::ScanToken() {
  if (token_ == kEnd) return kEnd;
  // The token before the previous one is lost by this exchange, but ScanSymbol needs it to
  // interpret "/" and ",".
  const QUERYTOKEN twoBack = std::exchange(previous_, token_);
  previousEnd_ = end_;
  while (IsBlank(GetCharacterAt(end_))) ++end_;
  start_ = end_;

  const char first = GetCharacterAt(start_);
  if (first == '\0') return token_ = kEnd;
  if (first != '\'' || inServerText_) {
    if (IsInClass(first, mask_)) return token_ = ScanSymbol(twoBack);
    if (mask_ & kParameterNext) return token_ = ScanParameter();
  }
  // Directly after a phrase, "/", "@" and "#" specify the distance between its words. In the words that
  // follow, "/" and "@" can be part of a date or an address.
  if (previous_ == kQuote) mask_ &= ~kDistanceSigns;
  return token_ = first == '\'' && !inServerText_ ? ScanLiteral() : ScanWord();
}

// Terminates because a token begins with a character that isn't blank. In server text, a blank
// after a backslash is part of the term and stays.
void QueryScanner::DropTrailingBlanks() {
  while (IsBlank(text_[end_ - 1]) && !(inServerText_ && text_[end_ - 2] == '\\')) --end_;
}

QUERYTOKEN QueryScanner::ScanLiteral() {
  // A single quote, or a pair of them, at the end of the text is treated as the end of the query.
  if (GetCharacterAt(start_ + 1) == '\0' ||
      (GetCharacterAt(start_ + 1) == '\'' && GetCharacterAt(start_ + 2) == '\0'))
    return kEnd;
  for (++end_; GetCharacterAt(end_) != '\0';) {
    if (text_[end_++] != '\'') continue;
    // A doubled quote stands for one quote and doesn't end the literal. Without a closing quote,
    // the literal extends to the end of the text.
    if (GetCharacterAt(end_) != '\'') break;
    ++end_;
  }
  if (!(mask_ & kParameterNext)) return kWord;
  mask_ = kParameterMask;
  return kParameter;
}

QUERYTOKEN QueryScanner::ScanParameter() {
  for (++end_; !IsInClass(GetCharacterAt(end_), kNameMask);) ++end_;
  if (!(flags_ & kCurrentSyntax)) DropTrailingBlanks();
  mask_ = kParameterMask;
  return kParameter;
}

QUERYTOKEN QueryScanner::ScanSymbol(QUERYTOKEN tokenBeforePrevious) {
  const uint32_t before = std::exchange(mask_, kNormalMask);
  const char sign = text_[end_++];
  if (IsInClass(sign, kQuoteClass)) {
    // The phrase mask lacks kOperatorWords, so this bit tells an opening quote from a closing one.
    // After a closing quote, the distance signs count as symbols, but "#" requires the current
    // syntax.
    mask_ = before & kOperatorWords   ? kPhraseMask
            : flags_ & kCurrentSyntax ? kNormalMask | kDistanceSigns
                                      : kNormalMask | kSlashClass | kAtClass;
    return kQuote;
  }
  switch (sign) {
    case '[':
      mask_ = (inServerText_ ? kServerMask : kSigns) | kCommaClass | kColonClass;
      if (domainDepth_ > 0) ++domainDepth_;
      return kOpenBracket;
    case ']':
      mask_ = GetPlainWordMask();
      // For "[Domain [Contents a]]", the depth goes 1, 2, 1, 0. At 0 the domain has ended, and
      // ranking keywords such as weight are recognized again.
      if (domainDepth_ > 0 && --domainDepth_ == 0) isRanked_ = true;
      return kCloseBracket;
    case ':':
      mask_ = GetPlainWordMask();
      return kColon;
    case ',':
      mask_ = MaskAfterComma(before, tokenBeforePrevious);
      return kComma;
    case '/':
      // With heading paths, the slash after the level's name begins the headings, as in "[Level
      // Book/a".
      if (flags_ & kHeadingPaths && tokenBeforePrevious == kLevel) mask_ = kParameterMask;
      return kSlash;
    case '@':
      return kAt;
    case '#':
      return kHash;
    case '(':
      return kOpenParenthesis;
    case ')':
      return kCloseParenthesis;
    case '&':
      return kAnd;
    case '|':
      return kOr;
    case '~':
      return kXor;
    case '^':
      return kNot;
    default:
      return ScanComparison(sign);
  }
}

QUERYTOKEN QueryScanner::ScanComparison(char firstCharacter) {
  const auto take = [this](char second) { return GetCharacterAt(end_) == second && ++end_; };
  if (firstCharacter == '=') return kEqual;
  if (firstCharacter == '>') return take('=') ? kGreaterOrEqual : kGreater;
  return take('=') ? kLessOrEqual : take('>') ? kUnequal : kLess;
}

uint32_t QueryScanner::MaskAfterComma(uint32_t maskBefore, QUERYTOKEN tokenBeforePrevious) const {
  // The comma follows the name in "[Headings Book,", a previous heading, or another comma, so a
  // heading comes next.
  if (tokenBeforePrevious == kHeadings || tokenBeforePrevious == kComma || previous_ == kComma)
    return kParameterMask;
  // In server text, the comma directly after a keyword precedes a name, or headings for
  // kServerTocNode.
  if (inServerText_ && tokenBeforePrevious == kOpenBracket)
    return previous_ == kServerTocNode ? kParameterMask : kNameMask;
  return GetPlainWordMask() | (maskBefore & kParameterNext);
}

QUERYTOKEN QueryScanner::ScanWord() {
  // An escaped character in server text is skipped together with its backslash, so that "\]"
  // doesn't end the word.
  while (!IsInClass(GetCharacterAt(end_), mask_))
    end_ += inServerText_ && text_[end_] == '\\' && GetCharacterAt(end_ + 1) != '\0' ? 2 : 1;
  DropTrailingBlanks();

  if (previous_ == kOpenBracket) {
    QUERYTOKEN keyword = inServerText_ ? FindServerKeyword() : FindLocalizedKeyword(*vocabulary_);
    // English keywords are always accepted, because programs contain hard-coded queries in English, for
    // example to find help topics.
    if (keyword == kWord && !inServerText_) keyword = FindLocalizedKeyword(GetEnglishKeywords());
    EnterElement(keyword);
    return keyword;
  }
  // In names, phrases, ranked queries and server text, "or" is a plain word and not an operator.
  if (!(mask_ & kOperatorWords) || isRanked_ || inServerText_) return kWord;
  const QUERYTOKEN token = vocabulary_->FindOperator(Text());
  if (token != kWord) mask_ = kNormalMask;
  return token;
}

// Returns the token for the keyword that the user has typed, or kWord if it is unknown. Keywords can be
// abbreviated. If an abbreviation matches several keywords, the first match in this list is used.
QUERYTOKEN QueryScanner::FindLocalizedKeyword(const LocalizedKeywords& vocabulary) const {
  const bool isCurrent = flags_ & kCurrentSyntax;
  const std::pair<QUERYTOKEN, bool> candidates[] = {{kServer, isCurrent},
                                                    {kPartition, true},
                                                    {kField, true},
                                                    {kHighlighter, true},
                                                    {kNote, true},
                                                    {kPopup, true},
                                                    {kDomain, isRanked_ && isCurrent},
                                                    {kWeight, isRanked_ && isCurrent},
                                                    {kLevel, !isRanked_},
                                                    {kGroup, !isRanked_},
                                                    {kHeadings, !isRanked_},
                                                    {kRank, !isRanked_ && isCurrent},
                                                    {kContents, !isRanked_ && isCurrent}};
  // The order decides: in English, "P" gives kPartition although "Popup" also matches, and "H"
  // gives kHighlighter before kHeadings. The others need at least "Po" and "He".
  for (const auto& [token, exists] : candidates)
    if (exists && StartsWithIgnoringCase(vocabulary.GetKeyword(token), Text())) return token;
  return kWord;
}

QUERYTOKEN QueryScanner::FindServerKeyword() const {
  if (StartsWithIgnoringCase(Text(), vocabulary_->GetKeyword(kServer))) return kServer;
  // Unlike in typed queries, the keyword must be complete: the token has to begin with it, not the
  // other way round.
  for (const QUERYTOKEN token : {kServer, kField, kHighlighter})
    if (StartsWithIgnoringCase(Text(), GetServerKeyword(token))) return token;
  if (isRanked_) return StartsWithIgnoringCase(Text(), GetServerKeyword(kDomain)) ? kDomain : kWord;
  for (const QUERYTOKEN token : {kRank, kServerTocNode, kServerTocHeadings, kServerParents, kServerAddParents,
                                 kServerLevelProx, kServerChildren, kGroup, kPartition})
    if (StartsWithIgnoringCase(Text(), GetServerKeyword(token))) return token;
  return kWord;
}

void QueryScanner::EnterElement(QUERYTOKEN keyword) {
  mask_ = kNameMask;
  switch (keyword) {
    case kServer:
      mask_ = kServerMask;
      // A second server keyword leaves the server text again.
      inServerText_ = !inServerText_;
      break;
    case kDomain:
      isRanked_ = false;
      // Counts the domain's own bracket, which ScanSymbol passed before the keyword was known.
      domainDepth_ = 1;
      [[fallthrough]];
    case kNote:
    case kPopup:
      mask_ = GetPlainWordMask() | kColonClass;
      break;
    case kLevel:
      if (flags_ & kHeadingPaths) mask_ |= kSlashClass;
      break;
    case kRank:
      isRanked_ = true;
      break;
    case kContents:
    case kServerTocNode:
      mask_ = kParameterMask;
      break;
    default:
      break;
  }
}

}  // namespace query
