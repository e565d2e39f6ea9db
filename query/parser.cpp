#include "query/parser.h"

#include <algorithm>
#include <charconv>

#include "common/ascii_case.h"
#include "query/query_special_characters.h"
#include "query/scanner.h"

namespace query {
namespace {

using enum QUERYTOKEN;
using Node = tagTRANSLATENODE;
using Nodes = std::vector<Node>;

constexpr std::string_view kNoDistance = "0";
constexpr size_t kMaxDistanceDigits = 4, kMaxNumberDigits = 6;
constexpr uint32_t kMaxNumber = 32767;

bool IsNumber(std::string_view text, size_t maxDigits) {
  uint32_t value = 0;
  const char* end = text.data() + text.size();
  return text.size() <= maxDigits && std::from_chars(text.data(), end, value).ptr == end && value > 0 &&
         value <= kMaxNumber;
}

bool TakeLetter(std::string_view& text, char letter) {
  if (text.empty() || common::ToAsciiLower(text.front()) != letter) return false;
  text.remove_prefix(1);
  return true;
}

// Reports whether a word begins with an unmatched apostrophe, such as the first word of the phrase "'tis
// true". The scanner takes this apostrophe for an opening quote. While it looks for a second apostrophe, it
// skips the quotation mark at the end of the phrase.
bool IsOpenLiteral(std::string_view word) {
  return word.starts_with('\'') && !word.ends_with('\'');
}

Node& Add(Nodes& nodes, QUERYTOKEN kind, std::string_view text = {}) {
  return nodes.emplace_back(Node{kind, text, {}});
}

// Parses a query into a tree. Each node is added to the tree before its operands are read, so that the tree
// contains everything before an error. When a parsing function is called, the current token is the first one
// that it parses. When it returns, the current token is the first one that it hasn't parsed.
class Translator {
 public:
  Translator(std::string_view text, const LocalizedKeywords& vocabulary)
      : scanner_(text, kCurrentSyntax, vocabulary) {}

  // Throws a QUERYERROR if the query is not valid.
  void Parse(Nodes& top) {
    Scan();
    Nodes& nodes = ParsePrefixes(top);
    while (!At(kEnd)) {
      if (At(kServer)) {
        ParseServerText(nodes);
        continue;
      }
      ParseBoolean(nodes, kAnd, kServer);
      if (!At(kCloseParenthesis)) continue;
      while (Take(kCloseParenthesis)) {
      }
      Require(kEnd, kOperandExpected);
    }
  }

 private:
  void Scan() { scanner_.ScanToken(); }
  bool At(QUERYTOKEN token) const { return scanner_.CurrentToken() == token; }
  bool Take(QUERYTOKEN token) {
    if (!At(token)) return false;
    Scan();
    return true;
  }
  std::string_view Require(QUERYTOKEN token, QUERYERROR error) {
    const std::string_view text = scanner_.Text();
    if (!Take(token)) throw error;
    return text;
  }
  std::string_view RequireName(QUERYERROR error) {
    const std::string_view name = Require(kWord, error);
    if (name == "''") throw error;
    return name;
  }
  std::string_view RequireNumber(QUERYERROR error) {
    if (!IsNumber(scanner_.Text(), kMaxNumberDigits)) throw error;
    return Require(kWord, error);
  }

  // If the next tokens are "[" and this keyword, skips them and returns true. If "[" is followed by an
  // unknown keyword or by nothing, throws `unknown`.
  bool TakeElement(QUERYTOKEN keyword, QUERYERROR unknown) {
    if (!At(kOpenBracket)) return false;
    QueryScanner ahead = scanner_;
    if (const QUERYTOKEN next = ahead.ScanToken(); next == kWord || next == kEnd) throw unknown;
    if (ahead.CurrentToken() != keyword) return false;
    scanner_ = ahead;
    Scan();
    return true;
  }

  // Parses the elements that can only be at the beginning of a query. Returns the list to which the rest of
  // the query must be added.
  Nodes& ParsePrefixes(Nodes& top) {
    if (TakeElement(kPartition, kUnknownFirstKeyword)) {
      Add(top, kPartition, RequireName(kLevelNameExpected));
      Require(kCloseBracket, kBracketExpected);
    }
    Nodes& rest = TakeElement(kRank, kUnknownKeywordAfterPrefix) ? ParseRank(top) : top;
    if (QueryScanner ahead = scanner_; At(kOpenBracket) && ahead.ScanToken() == kServer) Scan();
    return rest;
  }

  Nodes& ParseRank(Nodes& nodes) {
    Node& rank = Add(nodes, kRank, RequireNumber(kBadRank));
    Require(kCloseBracket, kBracketExpected);
    if (TakeElement(kDomain, kUnknownRankedKeyword)) {
      Take(kColon);
      ParseContentsOf(Add(rank.children, kDomain));
    }
    isRanked_ = true;
    return Add(rank.children, kSum).children;
  }

  // Adds the server text between two Server elements to the tree without parsing it. If a field begins in
  // this text but doesn't end there, the typed text that follows belongs to the field.
  void ParseServerText(Nodes& nodes) {
    Scan();
    const size_t start = scanner_.End();
    Require(kCloseBracket, kBracketExpected);
    size_t lastBracket = start;
    for (; !At(kEnd) && !At(kServer); Scan()) {
      if (At(kOpenBracket)) lastBracket = scanner_.Start();
      if (At(kField) || At(kHighlighter)) {
        if (!inField_) bracketsInField_ = 0;
        inField_ = true;
      }
      if (inField_ && At(kOpenBracket)) ++bracketsInField_;
      if (inField_ && At(kCloseBracket) && bracketsInField_-- == 0) inField_ = false;
    }
    const std::string_view text = scanner_.GetTextBetween(start, At(kServer) ? lastBracket : scanner_.End());
    if (Take(kServer)) Require(kCloseBracket, kBracketExpected);
    if (!IsAllBlank(text)) Add(nodes, kServer, text);
    isRanked_ = isRanked_ || scanner_.IsRanked();
  }

  // Parses operands that are joined by the operator `level`, which is kAnd, kXor or kOr. kAnd has the lowest
  // precedence, and doesn't need a sign between its operands.
  void ParseBoolean(Nodes& nodes, QUERYTOKEN level, QUERYTOKEN terminator) {
    const auto goesOn = [&] {
      return At(level) || (level == kAnd && !At(kEnd) && !At(terminator) && !At(kCloseParenthesis));
    };
    const size_t first = nodes.size();
    ParseOperand(nodes, level, terminator);
    if (!goesOn()) return;
    // In a ranked query, the operands are added to the list of their parent, without an AND node.
    Nodes& operands = level == kAnd && isRanked_ ? nodes : Gather(nodes, first, level);
    while (goesOn()) {
      if (Take(level) && !goesOn() && level == kAnd) break;
      ParseOperand(operands, level, terminator);
    }
  }

  void ParseOperand(Nodes& nodes, QUERYTOKEN level, QUERYTOKEN terminator) {
    if (level == kOr) return ParseSet(nodes);
    ParseBoolean(nodes, level == kAnd && !isRanked_ ? kXor : kOr, terminator);
  }

  // Moves the nodes from `first` to the end into a new node of this kind. Returns the new node's list of
  // operands.
  static Nodes& Gather(Nodes& nodes, size_t first, QUERYTOKEN kind) {
    const auto begin = nodes.begin() + static_cast<ptrdiff_t>(first);
    Nodes operands(std::make_move_iterator(begin), std::make_move_iterator(nodes.end()));
    nodes.erase(begin, nodes.end());
    return Add(nodes, kind).children = std::move(operands);
  }

  void ParseSet(Nodes& nodes) {
    const QUERYTOKEN token = scanner_.CurrentToken();
    if (token == kWord) return ParseWord(nodes, kOperandExpected);
    if (token == kQuote) return ParsePhrase(nodes);
    if (token == kOpenBracket || token == kOpenParenthesis || (token == kNot && !isRanked_)) {
      if (++nesting_ > kMaxNesting) throw kTooDeep;
      Scan();
      if (token == kOpenBracket) ParseElement(nodes);
      if (token == kOpenParenthesis) ParseParentheses(nodes);
      if (token == kNot) ParseSet(Add(nodes, kNot).children);
      --nesting_;
    } else if (IsComparison(token) && !isRanked_) {
      if (!inField_) throw kComparisonOutsideField;
      Scan();
      Add(nodes, token, Require(kWord, kWordExpected));
    } else if (token == kCloseBracket && brackets_ == 0 && !inField_) {
      throw kOpeningBracketMissing;
    } else if (token != kCloseParenthesis || parentheses_ == 0 || isRanked_) {
      throw inField_ ? kOperandInFieldExpected : kOperandExpected;
    }
  }

  void ParseWord(Nodes& nodes, QUERYERROR error) { Add(nodes, kWord, Require(kWord, error)); }

  void ParseParentheses(Nodes& nodes) {
    ++parentheses_;
    ParseBoolean(nodes, kAnd, kCloseParenthesis);
    --parentheses_;
    Require(kCloseParenthesis, kParenthesisExpected);
  }

  void ParsePhrase(Nodes& nodes) {
    Node& phrase = Add(nodes, kOrderedProx, kNoDistance);
    Scan();
    if (At(kQuote)) throw kWordExpected;
    while (!Take(kQuote)) {
      if (At(kEnd) && !phrase.children.empty() && IsOpenLiteral(phrase.children.back().text))
        throw kApostropheAtStart;
      ParseWord(phrase.children, kQuoteExpected);
    }

    const QUERYTOKEN sign = scanner_.CurrentToken();
    if (sign != kSlash && sign != kAt && sign != kHash) return;
    Scan();
    std::string_view distance = Require(kWord, kBadDistance);
    const bool inParagraphs = TakeLetter(distance, 'p'), inSentences = TakeLetter(distance, 's');
    if (!distance.empty() && !IsNumber(distance, kMaxDistanceDigits)) throw kBadDistance;
    if (!distance.empty()) phrase.text = distance;
    if (sign == kHash) phrase.kind = kRecordProx;
    if (sign == kAt)
      phrase.kind = inParagraphs ? kParaWindowProx : inSentences ? kSentWindowProx : kWindowProx;
    if (sign == kSlash)
      phrase.kind = inParagraphs ? kParaOrderedProx : inSentences ? kSentOrderedProx : kOrderedProx;
  }

  // The current token must be the element's keyword.
  void ParseElement(Nodes& nodes) {
    switch (scanner_.CurrentToken()) {
      case kField:
        return ParseFieldOrHighlighter(nodes, kFieldNameExpected);
      case kHighlighter:
        return ParseFieldOrHighlighter(nodes, kHighlighterNameExpected);
      case kNote:
        return ParseNoteOrPopup(nodes, kNoteField, kNoteInField);
      case kPopup:
        return ParseNoteOrPopup(nodes, kPopupField, kPopupInField);
      case kGroup:
        return ParseGroup(nodes);
      case kLevel:
        return ParseLevel(nodes);
      case kContents:
        return ParseContents(nodes);
      case kHeadings:
        return ParseHeadings(nodes);
      case kWeight:
        return ParseWeight(nodes);
      case kServer:
        return;  // a Server element ends the expression
      case kPartition:
      case kRank:
        throw kNotAtBeginning;
      default:
        throw isRanked_ ? kUnknownRankedKeyword : kUnknownKeyword;
    }
  }

  // Skips and returns the keyword of an element that isn't allowed in a field. Throws `inField` if the
  // element is in a field.
  QUERYTOKEN TakeKeyword(QUERYERROR inField) {
    if (inField_) throw inField;
    Scan();
    return scanner_.PreviousToken();
  }

  void ParseContentsOf(Node& element) {
    ++brackets_;
    ParseBoolean(element.children, kAnd, kCloseBracket);
    --brackets_;
    Require(kCloseBracket, kBracketExpected);
  }

  void ParseContentsOfField(Node& field) {
    if (!isRanked_ && Take(kCloseBracket)) return;
    inField_ = true;
    ParseContentsOf(field);
    inField_ = false;
  }

  void ParseFieldOrHighlighter(Nodes& nodes, QUERYERROR noName) {
    const QUERYTOKEN kind = TakeKeyword(kFieldInField);
    const std::string_view name = RequireName(noName);
    if (!Take(kColon) && (isRanked_ || !At(kCloseBracket)))
      throw isRanked_ ? kColonExpected : kColonOrBracketExpected;
    ParseContentsOfField(Add(nodes, kind, name));
  }

  void ParseNoteOrPopup(Nodes& nodes, std::string_view field, QUERYERROR inField) {
    Node& node = Add(nodes, TakeKeyword(inField), field);
    Take(kColon);
    ParseContentsOfField(node);
  }

  void ParseGroup(Nodes& nodes) {
    TakeKeyword(kGroupInField);
    Add(nodes, kGroup, RequireName(kGroupNameExpected));
    if (At(kColon)) throw kWordInGroup;
    Require(kCloseBracket, kBracketExpected);
  }

  void ParseLevel(Nodes& nodes) {
    TakeKeyword(kLevelInField);
    if (inLevel_) throw kLevelInLevel;
    Node& level = Add(nodes, kLevel, RequireName(kLevelNameExpected));
    if (!Take(kColon) && !At(kCloseBracket)) throw kColonOrBracketExpected;
    inLevel_ = true;
    ++brackets_;
    while (!Take(kCloseBracket)) {
      if (At(kCloseParenthesis) || At(kEnd)) throw kBracketExpected;
      ParseBoolean(level.children, kOr, kCloseBracket);
      Take(kAnd);
    }
    --brackets_;
    inLevel_ = false;
  }

  void ParseContents(Nodes& nodes) {
    TakeKeyword(kContentsInField);
    if (inLevel_) throw kContentsInLevel;
    Node& contents = Add(nodes, kContents);
    do {
      Add(contents.children, kParameter, Require(kParameter, kHeadingExpected));
    } while (Take(kComma));
    Require(kCloseBracket, kListNotClosed);
  }

  void ParseHeadings(Nodes& nodes) {
    TakeKeyword(kHeadingsInField);
    Node& headings = Add(nodes, kHeadings, RequireName(kLevelNameExpected));
    if (At(kColon)) throw kCommaExpected;
    while (Take(kComma) && !At(kCloseBracket))
      Add(headings.children, kParameter,
          At(kComma) ? std::string_view() : Require(kParameter, kHeadingExpected));
    Require(kCloseBracket, kListNotClosed);
  }

  void ParseWeight(Nodes& nodes) {
    Scan();
    Node& weight = Add(nodes, kWeight, RequireNumber(kBadWeight));
    Require(kColon, kColonExpected);
    ParseContentsOf(weight);
  }

  QueryScanner scanner_;
  bool isRanked_ = false, inField_ = false, inLevel_ = false;
  int parentheses_ = 0, nesting_ = 0;
  int brackets_ = 0;            // number of elements whose operands are being parsed
  size_t bracketsInField_ = 0;  // number of open brackets in a field that began in server text
};

bool LacksOperands(const Node& node, bool isRanked) {
  if (node.kind == kRank) return node.children.empty() || node.children.back().kind != kSum;
  const bool standsAlone = node.kind == kWord || node.kind == kParameter || node.kind == kServer ||
                           node.kind == kGroup || node.kind == kPartition || node.kind == kLevel ||
                           node.kind == kHeadings || IsComparison(node.kind) ||
                           (IsFieldLike(node.kind) && !isRanked);
  return !standsAlone && node.children.empty();
}

// Removes nodes that lack operands, which no engine would accept. They are the result of errors and empty
// parentheses.
void DropEmpty(Nodes& nodes, bool isRanked) {
  for (Node& node : nodes) DropEmpty(node.children, isRanked || node.kind == kSum);
  std::erase_if(nodes, [&](const Node& node) { return LacksOperands(node, isRanked); });
}

}  // namespace

ParsedQuery ParseQuery(std::string_view text, const LocalizedKeywords& vocabulary) {
  ParsedQuery parsed;
  try {
    Translator(text, vocabulary).Parse(parsed.nodes);
  } catch (const QUERYERROR error) {
    parsed.error = error;
  }
  DropEmpty(parsed.nodes, false);
  if (!parsed.error && (parsed.nodes.empty() || parsed.nodes.back().kind == kPartition))
    parsed.error = kEmptyQuery;
  return parsed;
}

}  // namespace query
