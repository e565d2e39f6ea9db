#include "query/query_autocompleter.h"

#include <algorithm>
#include <utility>

#include "query/component.h"
#include "query/query_element_at_caret.h"
#include "query/query_special_characters.h"
#include "query/quoted_literals.h"
#include "query/strings.enu.h"

namespace query {
namespace {

using State = tagQUERYINFO::State;
using Kind = tagQUERYINFO::Kind;

constexpr size_t kMaxPosition = 127;

// The lists of suggestions for the words and names in an element, and the character that follows a name.
// Indexed by Kind.
constexpr struct {
  int32_t words, names;
  char behindName;
} kElements[] = {
    {QUERYLIST_WORDS, QUERYLIST_NONE, ':'},
    {QUERYLIST_NONE, QUERYLIST_LEVELS, ':'},
    {QUERYLIST_NONE, QUERYLIST_LEVELS, ','},
    {QUERYLIST_NONE, QUERYLIST_NONE, ':'},
    {QUERYLIST_NONE, QUERYLIST_PARTITIONS, ']'},
    {QUERYLIST_FIELD_WORDS, QUERYLIST_FIELDS, ':'},
    {QUERYLIST_HIGHLIGHTER_WORDS, QUERYLIST_HIGHLIGHTERS, ':'},
    {QUERYLIST_NOTE_WORDS, QUERYLIST_NONE, ':'},
    {QUERYLIST_POPUP_WORDS, QUERYLIST_NONE, ':'},
    {QUERYLIST_NONE, QUERYLIST_GROUPS, ']'},
};

const auto& GetElement(const tagQUERYINFO& info) {
  return kElements[static_cast<size_t>(info.kind)];
}

bool IsAmongWords(const tagQUERYINFO& info) {
  return info.state == State::kNothing || info.state == State::kWord;
}

std::string LiteralOf(std::string_view entry, const tagQUERYINFO& info) {
  if (info.state == State::kKeyword) return std::string(entry);
  return InsertQueryLiterals(entry, info.inServerText      ? Literal::kServer
                                    : IsQuoted(info.typed) ? Literal::kQuoted
                                    : IsAmongWords(info)   ? Literal::kWord
                                                           : Literal::kName);
}

// Returns the character that must follow an entry that is inserted from the list of suggestions. Returns an
// empty string for a heading, because another heading or the end of the list may follow.
std::string SignBehind(const tagQUERYINFO& info) {
  if (info.state == State::kHeading) return {};
  return {info.state == State::kName ? GetElement(info).behindName : ' '};
}

bool HasSign(std::string_view rest, std::string_view sign) {
  return rest.starts_with(sign) || (sign == "]" && rest.starts_with(':'));
}

// Returns the length of the part of `literal` that represents the first `count` characters of its text.
// Quotes and backslashes in this part are counted, too.
size_t LengthOfFirst(std::string_view literal, size_t count, const tagQUERYINFO& info) {
  const bool isQuoted = IsQuoted(literal) && !info.inServerText;
  size_t at = isQuoted ? 1 : 0;
  for (; count > 0 && at < literal.size(); --count)
    at += (isQuoted && literal[at] == '\'') || (info.inServerText && literal[at] == '\\') ? 2 : 1;
  return std::min(at, literal.size());
}

TypedQuery WithoutSelection(TypedQuery query) {
  query.caret = std::min(query.caret, query.text.size());
  query.text.erase(query.caret, std::exchange(query.selection, 0));
  return query;
}

}  // namespace

ListRequest QueryAutocompleter::ChooseList(const TypedQuery& query) const {
  const tagQUERYINFO info = ParseQueryInfo(query.text, query.caret, scanFlags_, vocabulary_);
  const std::string typed = RemoveQueryLiterals(info.typed).substr(0, kMaxPosition);
  const std::string mask = HasWildcards(info.typed) ? typed : "*";
  switch (info.state) {
    case State::kNothing:
      return {GetElement(info).words, info.name, mask, std::string(vocabulary_.Text(msg::kFirstLetter))};
    case State::kWord:
      return {GetElement(info).words, info.name, mask, typed};
    case State::kKeyword:
      return {QUERYLIST_KEYWORDS, "", "", typed};
    case State::kName:
      return {GetElement(info).names, "", mask, typed};
    default: {
      if (info.kind != Kind::kContents) return {QUERYLIST_HEADINGS, info.name, mask, typed};
      // In a path, the engine would treat "*" and "?" as wildcards, but here, they are ordinary characters in
      // the headings. So replace them with blanks. The headings are still found, because only their words are
      // compared.
      std::string path = info.name;
      std::ranges::replace_if(
          path, [](char c) { return IsInClass(c, kWildcardClass); }, ' ');
      return {QUERYLIST_CHILDREN, path, mask, typed};
    }
  }
}

TypedQuery QueryAutocompleter::BlowInString(const TypedQuery& query, std::string_view entry) const {
  TypedQuery result = WithoutSelection(query);
  const tagQUERYINFO info = ParseQueryInfo(result.text, result.caret, scanFlags_, vocabulary_);
  const std::string typed = RemoveQueryLiterals(info.typed);
  // If the caret is in the middle of a word, the user is correcting the word, so it isn't completed.
  if (typed.empty() || info.start + info.typed.size() != result.caret ||
      !StartsWithIgnoringCase(entry, typed))
    return query;

  // Keep the part of a heading that the user has typed, even if its capitalization differs from the entry.
  // The heading is found regardless of capitalization.
  const bool isHeading = info.state == State::kHeading;
  std::string added =
      LiteralOf(isHeading ? typed + std::string(entry.substr(typed.size())) : std::string(entry), info);
  const size_t kept = LengthOfFirst(added, typed.size(), info);
  if (const std::string sign = SignBehind(info); !HasSign(result.text.substr(result.caret), sign))
    added += sign;
  result.text.replace(info.start, result.caret - info.start, added);
  return {std::move(result.text), info.start + kept, added.size() - kept};
}

TypedQuery QueryAutocompleter::ForceBlowIn(const TypedQuery& query, std::string_view entry) const {
  const TypedQuery bare = WithoutSelection(query);
  const std::string_view text = bare.text;
  const tagQUERYINFO info = ParseQueryInfo(text, bare.caret, scanFlags_, vocabulary_);
  const size_t end = info.start + info.typed.size();
  const bool isFinishedWord = info.state == State::kWord && query.selection == 0 &&
                              !HasWildcards(info.typed) &&
                              !StartsWithIgnoringCase(entry, RemoveQueryLiterals(info.typed));

  std::string result(text.substr(0, isFinishedWord ? end : info.start));
  if (IsAmongWords(info)) {
    constexpr uint32_t kSeparators =
        kBlankClass | kBracketClass | kParenthesisClass | kQuoteClass | kColonClass;
    if ((isFinishedWord || info.typed.empty()) && !result.empty() && !IsInClass(result.back(), kSeparators))
      result += ' ';
    if ((isFinishedWord || info.followsWord) && !info.inLevel && !info.inPhrase && !info.inServerText)
      result += "| ";
  }
  const bool readsAsOperator =
      IsAmongWords(info) && !info.inServerText && vocabulary_.IsBooleanOperator(entry);
  result += readsAsOperator ? InsertQueryLiterals(entry, Literal::kQuoted) : LiteralOf(entry, info);

  const std::string sign = SignBehind(info);
  const size_t caret = result.size() + sign.size();
  if (!HasSign(text.substr(end), sign)) result += sign;
  return {result.append(text.substr(end)), caret, 0};
}

}  // namespace query
