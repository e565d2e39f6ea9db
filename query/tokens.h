// The tokens of queries, and what can be wrong with one.
#pragma once

#include <cstdint>
#include <string_view>

namespace query {

// Stored queries hold these numbers.
enum class QUERYTOKEN : uint8_t {
  kWindowProx,
  kOrderedProx,
  kRecordProx,
  kAnd,
  kXor,
  kOr,
  kNot,
  kLess,
  kLessOrEqual,
  kGreater,
  kGreaterOrEqual,
  kField,
  kHighlighter,
  kNote,
  kPopup,
  kGroup,
  kLevel,
  kContents,
  kPartition,
  kParameter,  // an item of a list of headings
  kStem,
  kThesaurus,
  kRank,
  kDomain,
  kSum,
  kWeight,
  kServer,
  kHeadings,
  // Keywords that are met in server text alone.
  kServerTocNode,
  kServerParents,
  kServerAddParents,
  kServerChildren,
  kServerLevelProx,
  kServerTocHeadings,

  kParaWindowProx,
  kParaOrderedProx,
  kSentWindowProx,
  kSentOrderedProx,
  kMerge,
  kNone,
  kWord,
  kOpenParenthesis,
  kCloseParenthesis,
  kOpenBracket,
  kCloseBracket,
  kQuote,
  kSlash,
  kAt,
  kHash,
  kColon,
  kComma,
  kEqual = 53,
  kUnequal,
  kEnd,
};
static_assert(static_cast<int>(QUERYTOKEN::kHeadings) == 27 && static_cast<int>(QUERYTOKEN::kComma) == 50);

// Empty for a token that server text has no keyword for.
std::string_view GetServerKeyword(QUERYTOKEN token);
// The first token with this keyword, in any case; else kNone.
QUERYTOKEN FindServerKeyword(std::string_view keyword);

constexpr bool IsOperator(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kAnd && token <= QUERYTOKEN::kNot;
}
constexpr bool IsComparison(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kLess && token <= QUERYTOKEN::kGreaterOrEqual;
}
// Highlighters, notes and popups are searched as fields are.
constexpr bool IsFieldLike(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kField && token <= QUERYTOKEN::kPopup;
}

// The fields that hold them, in every language.
constexpr std::string_view kNoteField = "Note", kPopupField = "Popup";

// Parentheses, NOT signs and elements that may be open at once.
constexpr int kMaxNesting = 1000;

enum QUERYERROR : int32_t {
  kNoError = 0,
  kEmptyQuery = 1,
  kLevelNameExpected = 3,
  kFieldNameExpected = 4,
  kHighlighterNameExpected = 5,
  kGroupNameExpected = 6,
  kHeadingExpected = 9,
  kFieldInField = 10,
  kNoteInField = 12,
  kPopupInField = 13,
  kGroupInField = 14,
  kLevelInField = 15,
  kContentsInField = 16,
  kLevelInLevel = 17,
  kContentsInLevel = 18,
  kColonExpected = 19,
  kColonOrBracketExpected = 20,
  kListNotClosed = 21,
  kBracketExpected = 22,
  kWordExpected = 23,
  kBadPhrase = 24,
  kBadDistance = 25,
  kUnknownKeyword = 26,
  kUnknownRankedKeyword = 27,
  kUnknownFirstKeyword = 28,
  kUnknownKeywordAfterPrefix = 29,
  kOperandExpected = 30,
  kOperandInFieldExpected = 31,
  kComparisonOutsideField = 32,
  kBadRank = 33,
  kBadWeight = 34,
  kParenthesisExpected = 35,
  kHeadingsInField = 36,
  // These but the second come only of queries of version 3.1.
  kOlderQueryTooLong = 41,
  kTooDeep = 42,
  kOutOfMemory = 43,
  kNameOrBracketMissing = 44,
  kNoIndexOfHeadings = 45,
};

}  // namespace query
