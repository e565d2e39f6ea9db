#include "filters/html/reading/formulas.h"

#include <algorithm>

#include "common/ascii.h"
#include "filters/html/syntax/characters.h"

namespace html {
namespace {

constexpr size_t kMaxDepth = 100;  // Formulas aren't nested deeper, but malformed pages are.

template <class... Names>
bool IsAnyOf(std::string_view name, Names... names) {
  return ((name == names) || ...);
}

// Reports whether the element contains a letter, a number, a sign or a word instead of other elements.
bool IsSymbol(std::string_view name) {
  return IsAnyOf(name, "mi", "mn", "mo", "ms", "mtext");
}

// Reports whether the element has a fixed number of parts, each with its own position.
bool HasPositions(std::string_view name) {
  return IsAnyOf(name, "mfrac", "msub", "msup", "msubsup", "munder", "munderover");
}

}  // namespace

void Formulas::Add(const Token& token, size_t number) {
  if (open_.empty() && !(token.IsStart() && common::EqualIgnoringAsciiCase(token.name, "math"))) return;
  if (token.kind == Token::kText) {
    Part& element = open_.back();
    if (IsSymbol(element.name) || !std::ranges::all_of(token.text, SeparatesWords)) return;
    if (element.partCount == 0 || HasPositions(element.name))
      blanks_.push_back(number);
    else
      element.lastBlank = number;
  } else if (token.IsStart() && open_.size() < kMaxDepth) {
    Begin(common::ToAsciiLower(token.name), number);
  } else if (token.kind == Token::kEndTag) {
    const std::string name = common::ToAsciiLower(token.name);
    if (std::ranges::find(open_, name, &Part::name) == open_.end()) return;
    while (open_.back().name != name) End(number);
    End(number);
  }
}

void Formulas::Begin(std::string name, size_t number) {
  size_t index = 0;
  if (!open_.empty()) {
    Part& element = open_.back();
    // The number 2½ must not become 21/2.
    const bool isAtFraction = (name == "mfrac" && element.partCount > 0 && element.previous != "mo") ||
                              (element.previous == "mfrac" && name != "mo");
    if (isAtFraction && !HasPositions(element.name)) signs_[number] = " ";
    index = element.partCount++;
    element.previous = name;
    element.lastBlank = 0;
  }
  open_.push_back({std::move(name), number, index});
}

// Returns the sign before a part that would otherwise be read as a part of the same line.
const char* Formulas::GetSign(std::string_view element, const Part& part) {
  if (part.index == 0) return "";
  if (element == "mfrac") return "/";
  // In f′ and 90°, the sign at the top isn't an exponent.
  if (element == "msup") return part.symbolCount == 1 && part.endsWithSign ? "" : "^";
  // An index such as in x₁ is still clear without a sign.
  if (IsAnyOf(element, "msub", "munder")) return part.symbolCount > 1 ? "_" : "";
  return IsAnyOf(element, "msubsup", "munderover") ? part.index == 1 ? "_" : "^" : "";
}

void Formulas::End(size_t number) {
  Part part = std::move(open_.back());
  open_.pop_back();
  if (part.lastBlank) blanks_.push_back(part.lastBlank);
  if (IsSymbol(part.name)) part.symbolCount = 1, part.endsWithSign = part.name == "mo";
  if (open_.empty()) return;

  std::string before, after;
  const auto add = [&](const char* sign) {
    const bool isGroup = part.symbolCount > 1;
    before.insert(0, std::string(sign) + (isGroup ? "(" : ""));
    if (isGroup) after += ')';
  };
  if (part.name == "msqrt") {
    add("\u221A");
    part.symbolCount = 1;
  }
  Part& element = open_.back();
  const char* const sign = GetSign(element.name, part);
  if (*sign || element.name == "mfrac") add(sign);
  if (!before.empty()) signs_[part.start] += before;
  if (!after.empty()) signs_[number] += after;
  element.symbolCount += part.symbolCount;
  element.endsWithSign = part.endsWithSign;
}

}  // namespace html
