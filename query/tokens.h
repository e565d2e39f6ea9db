// The tokens that make up a query, and the errors that a query can contain.
#pragma once

#include <cstdint>
#include <string_view>

namespace query {

// Stored queries contain these numbers, so they must never change.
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
  kParameter,  // a heading in a list of headings
  kStem,
  kThesaurus,
  kRank,
  kDomain,
  kSum,
  kWeight,
  kServer,
  kHeadings,
  // These keywords occur only in server text, the syntax that the engines read.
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

// Returns an empty string if server text has no keyword for this token.
std::string_view GetServerKeyword(QUERYTOKEN token);
// Returns the first token with this keyword, ignoring case, or kNone if there is none.
QUERYTOKEN FindServerKeyword(std::string_view keyword);

constexpr bool IsOperator(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kAnd && token <= QUERYTOKEN::kNot;
}
constexpr bool IsComparison(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kLess && token <= QUERYTOKEN::kGreaterOrEqual;
}
// Highlighters, notes and popups are searched in the same way as fields.
constexpr bool IsFieldLike(QUERYTOKEN token) {
  return token >= QUERYTOKEN::kField && token <= QUERYTOKEN::kPopup;
}

// The fields that contain the text of notes and popups. These names are the same in every language.
constexpr std::string_view kNoteField = "Note", kPopupField = "Popup";

// The maximum nesting depth of parentheses, NOT signs and elements.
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
  kQuoteExpected = 24,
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
  // Except for kTooDeep, the errors from 41 to 45 occur only when a version 3.1 query is converted.
  kOlderQueryTooLong = 41,
  kTooDeep = 42,
  kOutOfMemory = 43,
  kNameOrBracketMissing = 44,
  kNoIndexOfHeadings = 45,
  kOpeningBracketMissing = 46,
  kWordInGroup = 47,
  kNotAtBeginning = 48,
  kCommaExpected = 49,
  kApostropheAtStart = 50,
};

}  // namespace query
