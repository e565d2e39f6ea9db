/*
 * Checks bracketed queries against a grammar that is kept in two tables. One gives the parameters
 * and operands of each operator, the other the tokens that can begin a set and the error for other
 * tokens. Parse in the base class calls Reset and then Start, from which ReadSet, ReadOperator and
 * ReadOperands call each other down through the nesting, looking one token ahead. What is allowed
 * further inside also depends on operandSet_ and ranked_, which some operators change on the way
 * down. The first syntax error is thrown out of the whole recursion.
 */
#include "common/query_grammar.h"

#include <iterator>
#include <utility>

#include "language/enu/strings.h"

namespace common {
namespace {

// IDs are derived from positions in this array, so its order has to be that of PARSEQUERYTOKEN.
// The assertion below compares only the number of entries and doesn't notice two that are swapped.
constexpr std::string_view kKeywords[] = {
    "rank",
    "sum",
    "domain",
    "scalar",
    "merge",
    "approxphrase",
    "orderedprox",
    "windowprox",
    "paraorderedprox",
    "parawindowprox",
    "sentorderedprox",
    "sentwindowprox",
    "field",
    "highlighter",
    "group",
    "destination",
    "bookmark",
    "and",
    "or",
    "xor",
    "not",
    "headings",
    "recordprox",
    "levelprox",
    "parents",
    "addparents",
    "children",
    "tocheadings",
    "tocnode",
    "<",
    ">",
    "<=",
    ">=",
    "partition",
    "selected",
    "error",
    "comment",
};
static_assert(std::size(kKeywords) == kQueryComment - kQueryRank + 1);

// Returns the set of all tokens from `first` to `last`. A set of tokens has one bit for each token.
constexpr uint64_t Tokens(int first, int last) {
  // For 6 to 8 this is 512 - 64 = 448, which has bits 6, 7 and 8. Shifting 2 instead of shifting 1
  // by one more place allows 63 as `last`: the first power becomes 0, and the unsigned subtraction
  // wraps to the right bits.
  return (2ull << last) - (1ull << first);
}
constexpr uint64_t Tokens(int token) {
  return Tokens(token, token);
}
constexpr uint64_t kText = Tokens(kQueryText);

// The ranges rely on the numeric order of the tokens. A new operator between kQueryMerge and
// kQuerySentWindowProx would be accepted here without any further change.
constexpr uint64_t kLocationSets = kText | Tokens(kQueryMerge, kQuerySentWindowProx) | Tokens(kQueryAnd) |
                                   Tokens(kQueryOr) | Tokens(kQueryRecordProx) | Tokens(kQueryLevelProx);
constexpr uint64_t kBooleanSets = kText | Tokens(kQueryMerge, kQueryTocNode);
constexpr uint64_t kComparisons = Tokens(kQueryLess, kQueryGreaterOrEqual);

constexpr uint32_t kIdOrName = kParamId | kParamName;

}  // namespace

// The values are indexes into kSets, so both need the same order.
enum class CQueryParser::Set : uint8_t {
  kAny,
  kBoolean,
  kBooleanLocation,
  kBooleanTerm,
  kRecordProximity,
  kLevelProximity,
  kField,
  kRankedLocation,
  kRankedTerm,
  kBelief,
};

namespace {

// For each kind of set in CQueryParser::Set: the tokens that such a set can begin with, and the error that
// any other token causes.
constexpr struct {
  uint64_t accepts;
  int error;
} kSets[] = {
    {kBooleanSets | Tokens(kQueryRank), kQuerySetExpected},
    {kBooleanSets, kQueryBooleanSetExpected},
    {kLocationSets & ~Tokens(kQueryMerge), kQueryBooleanLocationSetExpected},
    {kText | Tokens(kQueryOr), kQueryBooleanTermSetExpected},
    {kText | Tokens(kQueryApproxPhrase, kQueryRecordProx), kQueryProximitySetExpected},
    {kText | Tokens(kQueryApproxPhrase, kQueryTocNode), kQueryProximitySetExpected},
    {kLocationSets | Tokens(kQueryXor) | Tokens(kQueryNot) | kComparisons, kQueryFieldSetExpected},
    {kLocationSets, kQueryRankedLocationSetExpected},
    {kText | Tokens(kQueryMerge) | Tokens(kQueryOr), kQueryRankedTermSetExpected},
    {kText | Tokens(kQueryScalar, kQueryHighlighter) | Tokens(kQueryOr), kQueryBeliefExpected},
};

}  // namespace

enum class CQueryParser::Operands : uint8_t {
  kNone,
  kOneText,
  kOneSet,
  kOneBooleanSet,
  kBoolean,
  kOr,
  kLocations,
  kTerms,
  kBeliefs,
  kField,
  kRecordProximity,
  kLevelProximity,
  kRank,
};

struct CQueryParser::Form {
  // Mask of the types that the first parameter can have, or 0 if no parameter is required.
  uint32_t required;
  bool label;  // whether the operator may have a label as an additional parameter
  Operands operands;
};

// The parameters and operands of each operator, in the order of PARSEQUERYTOKEN.
const CQueryParser::Form CQueryParser::kForms[] = {
    {kParamInteger, false, Operands::kRank},            // rank
    {0, true, Operands::kBeliefs},                      // sum, only allowed in rank
    {0, false, Operands::kOneBooleanSet},               // domain, only allowed in rank
    {kParamInteger, true, Operands::kBeliefs},          // scalar
    {0, true, Operands::kLocations},                    // merge
    {0, true, Operands::kTerms},                        // approxphrase
    {kParamInteger, true, Operands::kLocations},        // orderedprox
    {kParamInteger, true, Operands::kLocations},        // windowprox
    {kParamInteger, true, Operands::kLocations},        // paraorderedprox
    {kParamInteger, true, Operands::kLocations},        // parawindowprox
    {kParamInteger, true, Operands::kLocations},        // sentorderedprox
    {kParamInteger, true, Operands::kLocations},        // sentwindowprox
    {kIdOrName, false, Operands::kField},               // field
    {kIdOrName, false, Operands::kField},               // highlighter
    {kIdOrName, true, Operands::kNone},                 // group
    {kIdOrName, true, Operands::kNone},                 // destination
    {kIdOrName, true, Operands::kNone},                 // bookmark
    {0, true, Operands::kBoolean},                      // and
    {0, true, Operands::kOr},                           // or
    {0, true, Operands::kBoolean},                      // xor
    {0, true, Operands::kOneSet},                       // not
    {kIdOrName, false, Operands::kNone},                // headings
    {kParamInteger, true, Operands::kRecordProximity},  // recordprox
    {kParamName, true, Operands::kLevelProximity},      // levelprox
    {kIdOrName, false, Operands::kOneBooleanSet},       // parents
    {kIdOrName, false, Operands::kOneBooleanSet},       // addparents
    {kIdOrName, false, Operands::kOneBooleanSet},       // children
    {kIdOrName, false, Operands::kNone},                // tocheadings
    {kIdOrName, false, Operands::kNone},                // tocnode
    {0, true, Operands::kOneText},                      // <
    {0, true, Operands::kOneText},                      // >
    {0, true, Operands::kOneText},                      // <=
    {0, true, Operands::kOneText},                      // >=
    {kIdOrName, false, Operands::kNone},                // partition
    {0, false, Operands::kNone},                        // selected
};

// The list follows the numbers of the errors, starting at kQueryTextExpected. The index isn't
// checked, so 0, which Parse returns for success, must not be passed.
uint32_t GetQueryErrorMessage(int error) {
  constexpr uint32_t kMessages[] = {msg::kTextExpected,
                                    msg::kIdExpected,
                                    msg::kIntegerExpected,
                                    msg::kIdOrIntegerExpected,
                                    msg::kNameExpected,
                                    msg::kIdOrNameExpected,
                                    msg::kIntegerOrNameExpected,
                                    msg::kIdIntegerOrNameExpected,
                                    msg::kClosingBracketExpected,
                                    msg::kEndOfQueryExpected,
                                    msg::kInsufficientMemory,
                                    msg::kPartitionOrSetExpected,
                                    msg::kSetExpected,
                                    msg::kBooleanSetExpected,
                                    msg::kProximitySetExpected,
                                    msg::kBooleanLocationSetExpected,
                                    msg::kBooleanTermSetExpected,
                                    msg::kFieldSetExpected,
                                    msg::kSumExpected,
                                    msg::kDomainOrSumExpected,
                                    msg::kBeliefExpected,
                                    msg::kRankedLocationSetExpected,
                                    msg::kRankedTermSetExpected};
  static_assert(std::size(kMessages) + kQueryTextExpected == kQueryGrammarErrors);
  return kMessages[error - kQueryTextExpected];
}

// Gives the keywords consecutive IDs. The last two, "error" and "comment", are embedded: the
// scanner consumes them itself, so they never become a current token, and kForms needs no entries
// for them.
CQueryParser::CQueryParser(size_t parameterLimit) : CParserToolBase(parameterLimit) {
  int id = kQueryRank;
  for (const std::string_view keyword : kKeywords) {
    AddOperator(keyword, id, id == kQueryError || id == kQueryComment);
    ++id;
  }
}

std::string_view CQueryParser::GetOperatorText(int id) {
  return id >= kQueryRank && id <= kQueryComment ? kKeywords[id - kQueryRank] : std::string_view();
}

// Needed before every parse, because a syntax error leaves by an exception and both members then
// keep the state of the place where it occurred.
void CQueryParser::Reset() {
  operandSet_ = Set::kAny;
  ranked_ = false;
}

void CQueryParser::Start() {
  if (CurrentToken() == kQuerySelected) ReadOperator();
  const bool hasPartition = CurrentToken() == kQueryPartition;
  if (hasPartition) ReadOperator();
  // Without a partition the error says that either would do (12). After a partition only a set is
  // possible, so ReadSet reports 13, as for "[partition,P]".
  if (!hasPartition && !IsAt(Set::kAny)) SyntaxError(kQueryPartitionOrSetExpected);
  ReadSet(Set::kAny);
}

// The comparison with 64 has to come first, because shifting a 64-bit value by 64 or more is
// undefined. Unknown keywords and operators of derived classes have IDs above those listed here.
bool CQueryParser::IsAt(Set set) const {
  return CurrentToken() < 64 && kSets[static_cast<size_t>(set)].accepts >> CurrentToken() & 1;
}

void CQueryParser::ReadSet(Set set) {
  if (!IsAt(set)) SyntaxError(kSets[static_cast<size_t>(set)].error);
  if (CurrentToken() == kQueryText) {
    Text();
  } else {
    ReadOperator();
  }
}

// Reads any number of sets, including none. If a token is in `tokens` but not accepted by `set`,
// the specific error of the set is reported. A token outside `tokens` just ends the loop, and the
// caller then misses its closing bracket. In "[and:[>=:5]]" the comparison is in `tokens`, but
// kAny rejects it, which gives error 13 instead of 9.
void CQueryParser::ReadSets(Set set, uint64_t tokens) {
  while (CurrentToken() < 64 && tokens >> CurrentToken() & 1) ReadSet(set);
}

// The current token must be from kQueryRank to kQuerySelected, because it is used as an index
// without a check. The callers test it first.
void CQueryParser::ReadOperator() {
  const int id = CurrentToken();
  static_assert(std::size(kForms) == kQuerySelected - kQueryRank + 1);
  const Form& form = kForms[id - kQueryRank];
  OperatorForm parameters{.required = form.required};
  if (form.label) parameters.optional[0] = kParamName;
  // These operators take a list of names. The required first parameter counts towards the limit,
  // which leaves one less for the others.
  if (id == kQueryHeadings || id == kQueryTocHeadings || id == kQueryTocNode) {
    parameters.names = ParameterLimit() - 1;
  }
  Operator(parameters, [&] { ReadOperands(form.operands); });
}

void CQueryParser::ReadOperands(Operands operands) {
  switch (operands) {
    case Operands::kNone:
      return;
    case Operands::kOneText:
      return Text();
    case Operands::kOneSet:
      return ReadSet(operandSet_);
    case Operands::kOneBooleanSet:
      return ReadSet(Set::kBoolean);
    case Operands::kOr:
      if (ranked_) return ReadOperands(Operands::kLocations);
      [[fallthrough]];
    case Operands::kBoolean:
      // Only Set::kField accepts the comparisons. "[field,F:[and:[>=:5][<:9]]]" is therefore
      // valid, while the same "and" without the field is an error.
      return ReadSets(operandSet_, kBooleanSets | kComparisons);
    case Operands::kLocations:
      return ReadSets(ranked_ ? Set::kRankedLocation : Set::kBooleanLocation, kLocationSets);
    case Operands::kTerms:
      return ReadSets(ranked_ ? Set::kRankedTerm : Set::kBooleanTerm, kLocationSets);
    case Operands::kBeliefs:
      return ReadSets(Set::kBelief, kSets[static_cast<size_t>(Set::kBelief)].accepts);
    case Operands::kField:
    case Operands::kRecordProximity:
    case Operands::kLevelProximity:
      return ReadNestedOperands(operands);
    case Operands::kRank:
      return ReadRank();
  }
}

// Reads the operands of "field", "highlighter", "recordprox" or "levelprox". If one of them is a boolean
// operator such as "and", it accepts the same operands as the operator around it.
void CQueryParser::ReadNestedOperands(Operands operands) {
  // In the ranked part the operand is a location and can't be left out. Elsewhere, a field without
  // operands is accepted.
  if (operands == Operands::kField && ranked_) return ReadSet(Set::kRankedLocation);
  // Restored at the end, so that operators after this one are checked as before. If an operand
  // throws, the value stays changed until Reset.
  const Set outer = operandSet_;
  switch (operands) {
    case Operands::kField:
      operandSet_ = Set::kField;
      if (IsAt(operandSet_)) ReadSet(operandSet_);
      break;
    case Operands::kRecordProximity:
      // This set ends at kQueryRecordProx, the one for levels at kQueryTocNode.
      // "[and:[parents,L:x]]" therefore causes error 15 inside "recordprox" but is valid inside
      // "levelprox".
      operandSet_ = Set::kRecordProximity;
      ReadSets(operandSet_, kSets[static_cast<size_t>(operandSet_)].accepts);
      break;
    default:
      operandSet_ = Set::kLevelProximity;
      ReadSets(operandSet_, kSets[static_cast<size_t>(operandSet_)].accepts);
  }
  operandSet_ = outer;
}

void CQueryParser::ReadRank() {
  const bool hasDomain = CurrentToken() == kQueryDomain;
  if (hasDomain) ReadOperator();
  // Set after the domain, which is read as an ordinary boolean set, and before "sum" is read, so
  // that derived classes already see the ranked state when "sum" is reported.
  ranked_ = true;
  if (CurrentToken() != kQuerySum) SyntaxError(hasDomain ? kQuerySumExpected : kQueryDomainOrSumExpected);
  ReadOperator();
}

}  // namespace common
