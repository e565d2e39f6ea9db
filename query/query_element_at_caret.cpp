/*
 * Finds out what surrounds the caret by parsing the query from its start with a QueryScanner.
 * CaretWalk descends into elements recursively, and a result of true travels up through all levels
 * as soon as the caret is reached, which leaves `info_` as it was for that place. An element that
 * closes before the caret restores the `info_` of its surroundings. Run then compares the current
 * token with the caret to decide what is being typed.
 */
#include "query/query_element_at_caret.h"

#include "query/quoted_literals.h"
#include "query/scanner.h"

namespace query {
namespace {

using enum QUERYTOKEN;
using State = tagQUERYINFO::State;
using Kind = tagQUERYINFO::Kind;

constexpr size_t kMaxName = 1023;

Kind GetKind(QUERYTOKEN keyword) {
  static constexpr std::pair<QUERYTOKEN, Kind> kKinds[] = {{kField, Kind::kField},
                                                           {kHighlighter, Kind::kHighlighter},
                                                           {kNote, Kind::kNote},
                                                           {kPopup, Kind::kPopup},
                                                           {kGroup, Kind::kGroup},
                                                           {kPartition, Kind::kPartition},
                                                           {kLevel, Kind::kLevel},
                                                           {kServerLevelProx, Kind::kLevel},
                                                           {kServerParents, Kind::kLevel},
                                                           {kServerAddParents, Kind::kLevel},
                                                           {kHeadings, Kind::kHeadings},
                                                           {kServerChildren, Kind::kLevel},
                                                           {kContents, Kind::kContents},
                                                           {kServerTocHeadings, Kind::kHeadings},
                                                           {kServerTocNode, Kind::kContents}};
  for (const auto& [token, kind] : kKinds)
    if (token == keyword) return kind;
  return Kind::kNone;
}

// Parses the query up to the caret. Each function that parses a part of the query returns true if it has
// reached the caret.
class CaretWalk {
 public:
  CaretWalk(const QueryScanner& scanner, size_t caret) : scanner_(scanner), caret_(caret) {}

  tagQUERYINFO Run() {
    Scan();
    ParseQueryContents(0);
    // The token touches the caret if the caret lies between its start and its end, both included,
    // so "oak" with the caret at 3 counts.
    const bool isAtCaret = !At(kEnd) && scanner_.Start() <= caret_ && Reaches();
    // A word after "/", "@" or "#" is a distance, such as the 3 in "a b"/3, and isn't reported as
    // a word.
    const QUERYTOKEN before = scanner_.PreviousToken();
    if (info_.state == State::kNothing && At(kWord) && isAtCaret && before != kSlash && before != kAt &&
        before != kHash)
      info_.state = State::kWord;
    // Directly after "[", a recognized keyword counts as typed too. The comparison relies on the
    // keywords preceding kNone in QUERYTOKEN.
    const bool isTyped =
        info_.state != State::kNothing && isAtCaret &&
        (At(kWord) || At(kParameter) || (before == kOpenBracket && scanner_.CurrentToken() < kNone));
    info_.start = isTyped ? scanner_.Start() : caret_;
    if (isTyped) info_.typed = scanner_.Text();

    const bool isBehindCaret = At(kEnd) || scanner_.Start() >= caret_;
    info_.followsWord = !isTyped && isBehindCaret && before == kWord;
    // After a scan, the scanner describes the position behind the token. If the token begins at or
    // after the caret, the state saved by Scan applies: with the caret just before a closing
    // quote, that quote has already ended the phrase in the scanner.
    info_.inPhrase = isBehindCaret ? wasInPhrase_ : scanner_.IsInPhrase();
    info_.inServerText = scanner_.IsInServerText();
    return std::move(info_);
  }

 private:
  void Scan() {
    wasInPhrase_ = scanner_.IsInPhrase();
    scanner_.ScanToken();
  }
  bool At(QUERYTOKEN token) const { return scanner_.CurrentToken() == token; }
  bool Reaches() const { return At(kEnd) || scanner_.End() >= caret_; }

  // Parses the contents of an element up to its "]", or the whole query if `depth` is 0. `depth` is the
  // number of open elements.
  bool ParseQueryContents(int depth) {
    // Outside all elements, a stray "]" is skipped like other tokens. The end of the text counts
    // as reached, which ends the loop.
    while (depth == 0 || !At(kCloseBracket)) {
      if (At(kOpenBracket)) {
        // Too deep nesting ends the walk as if the caret were reached, which bounds the recursion.
        if (scanner_.Start() >= caret_ || depth == kMaxNesting || ParseQueryElement(depth + 1)) return true;
      } else {
        if (Reaches()) return true;
        Scan();
      }
    }
    return false;
  }

  bool ParseQueryElement(int depth) {
    const tagQUERYINFO outer = info_;
    info_ = {.state = State::kKeyword, .inLevel = outer.inLevel};
    if (Reaches()) return true;
    Scan();
    info_.kind = GetKind(scanner_.CurrentToken());
    if (Reaches()) return true;

    if (info_.kind == Kind::kNote || info_.kind == Kind::kPopup) {
      info_.name = info_.kind == Kind::kNote ? kNoteField : kPopupField;
    } else if (info_.kind != Kind::kNone) {
      Scan();
      if (info_.kind == Kind::kContents ? ParseQueryHeadings() : ParseName(outer)) return true;
    }
    info_.state = State::kNothing;
    if (ParseQueryContents(depth) || scanner_.Start() >= caret_) return true;
    info_ = outer;
    Scan();
    return false;
  }

  bool ParseName(const tagQUERYINFO& outer) {
    info_.state = State::kName;
    if (At(kComma) && scanner_.Start() < caret_) Scan();
    if (At(kWord)) info_.name = RemoveQueryLiterals(scanner_.Text()).substr(0, kMaxName);
    if (Reaches()) return true;
    if (At(kWord)) Scan();

    const bool isLevel = info_.kind == Kind::kLevel || info_.kind == Kind::kHeadings;
    if (isLevel && (At(kComma) || At(kSlash)) && ParseQueryHeadings()) return true;
    if (!At(kColon) || scanner_.Start() >= caret_) return false;
    // After the colon of a level, words belong to the surrounding element. In "[Field Title:[Level
    // Book:oak]]", a caret in "oak" gets the kind kField and the name "Title".
    if (isLevel) info_ = {.kind = outer.kind, .name = outer.name, .inLevel = true};
    Scan();
    return false;
  }

  bool ParseQueryHeadings() {
    info_.state = State::kHeading;
    const bool isContents = info_.kind == Kind::kContents;
    for (; At(kComma) || At(kSlash) || At(kParameter); Scan()) {
      // A heading at the caret isn't added, so `name` ends with the path to it. For a separator
      // the start is compared, because a caret directly behind the comma belongs to the next
      // heading.
      if (At(kParameter) ? Reaches() : scanner_.Start() >= caret_) return true;
      std::string part = At(kParameter) ? RemoveQueryLiterals(scanner_.Text()) : "";
      // In "[Headings L,a," the name "L" gains a separator, then "a", then another separator. For
      // kContents the separator comes with the second heading, so "a,b" has just one, in the
      // middle.
      if (At(kParameter) ? isContents && !info_.name.empty() : !isContents) part.insert(0, 1, kPathSeparator);
      if (info_.name.size() + part.size() <= kMaxName) info_.name += part;
    }
    return At(kEnd) || scanner_.Start() >= caret_;
  }

  QueryScanner scanner_;
  size_t caret_;
  tagQUERYINFO info_;
  bool wasInPhrase_ = false;  // whether the position before the current token is in a phrase
};

}  // namespace

tagQUERYINFO ParseQueryInfo(std::string_view text, size_t caret, uint32_t scanFlags,
                            const LocalizedKeywords& vocabulary) {
  return CaretWalk(QueryScanner(text, scanFlags, vocabulary), std::min(caret, text.size())).Run();
}

}  // namespace query
