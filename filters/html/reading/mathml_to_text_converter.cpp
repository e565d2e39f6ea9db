#include "filters/html/reading/mathml_to_text_converter.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "filters/html/syntax/character_classes.h"

namespace html {
namespace {

constexpr size_t kMaxDepth = 100;  // maximum nesting depth; only malformed pages exceed it

template <class... Names>
bool IsAnyOf(std::string_view name, Names... names) {
  return ((name == names) || ...);
}

// Reports whether the element contains a letter, a number, a sign or a word instead of other elements.
bool IsSymbol(std::string_view name) {
  return IsAnyOf(name, "mi", "mn", "mo", "ms", "mtext");
}

// Reports whether the element can't be part of a formula, except in words such as <mtext><b>if</b></mtext>.
bool IsOutsideFormulas(Element element) {
  return element != Element::kUnknown && element != Element::kAnchor;
}

// Reports whether the element has a fixed number of parts with different positions, such as a numerator and a
// denominator.
bool HasPositions(std::string_view name) {
  return IsAnyOf(name, "mfrac", "mroot", "msub", "msup", "msubsup", "munder", "munderover");
}

}  // namespace

void MathmlToTextConverter::Add(const Token& token, size_t number) {
  if (open_.empty() && !(token.IsStart() && common::EqualIgnoringAsciiCase(token.name, "math"))) return;
  if (token.kind == Token::kText) {
    Part& element = open_.back();
    if (element.name == "mo") element.endsWithMark = !IsAnyOf(Trim(token.text), "+", "-", "\u2212", "*");
    if (IsSymbol(element.name) || !std::ranges::all_of(token.text, SeparatesWords)) return;
    if (element.partCount == 0 || HasPositions(element.name) || IsAnyOf(element.name, "mtable", "mtr"))
      blanks_.push_back(number);
    else
      element.lastBlank = number;
  } else if (token.IsStart() && IsOutsideFormulas(token.element)) {
    // This tag can't be part of a formula. Like a browser, assume that the end tag of the formula is missing.
    while (!open_.empty() && !IsSymbol(open_.back().name)) End(number);
  } else if (token.IsStart() && open_.size() < kMaxDepth) {
    Begin(common::ToAsciiLower(token.name), number);
    open_.back().hasLine = !token.SearchForAttr("linethickness").value_or("").starts_with('0');
  } else if (token.kind == Token::kEndTag) {
    const std::string name = common::ToAsciiLower(token.name);
    if (std::ranges::find(open_, name, &Part::name) == open_.end()) return;
    while (open_.back().name != name) End(number);
    End(number);
  }
}

void MathmlToTextConverter::Begin(std::string name, size_t number) {
  size_t index = 0;
  if (!open_.empty()) {
    Part& element = open_.back();
    // A blank is needed here, so that the number 2½ doesn't become 21/2.
    const bool isAtFraction = (name == "mfrac" && element.partCount > 0 && element.previous != "mo") ||
                              (element.previous == "mfrac" && name != "mo");
    if (isAtFraction && !HasPositions(element.name)) signs_[number] = " ";
    // The rows of a matrix are written one after the other: (1 0; 0 1).
    if (element.partCount > 0 && IsAnyOf(name, "mtr", "mtd")) signs_[number] = name == "mtr" ? "; " : " ";
    index = element.partCount++;
    element.previous = name;
    element.lastBlank = 0;
  }
  open_.push_back({std::move(name), number, index});
}

// Returns the sign that must precede a part so that it isn't read as ordinary text on the same line, such as
// "^" before an exponent.
const char* MathmlToTextConverter::GetSign(const Part& element, const Part& part) {
  const std::string_view name = element.name;
  if (part.index == 0) return "";
  // Without a fraction bar, this is a binomial coefficient: (n k).
  if (name == "mfrac") return element.hasLine ? "/" : " ";
  if (name == "mroot") return "^(1/";
  // In f′ and 90°, the sign at the top isn't an exponent.
  if (name == "msup") return part.symbolCount == 1 && part.endsWithMark ? "" : "^";
  // A subscript, as in x₁, is still clear without an underscore.
  if (IsAnyOf(name, "msub", "munder")) return part.symbolCount > 1 ? "_" : "";
  return IsAnyOf(name, "msubsup", "munderover") ? part.index == 1 ? "_" : "^" : "";
}

void MathmlToTextConverter::End(size_t number) {
  Part part = std::move(open_.back());
  open_.pop_back();
  if (part.lastBlank) blanks_.push_back(part.lastBlank);
  if (IsSymbol(part.name)) part.symbolCount = 1;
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
  const char* const sign = GetSign(element, part);
  // A fraction needs additional parentheses, because the page contains none for it. The base of a power
  // doesn't need them, because they are already on the page.
  if (*sign || IsAnyOf(element.name, "mfrac", "mroot") ||
      (part.name == "mfrac" && HasPositions(element.name)))
    add(sign);
  if (element.name == "mroot" && part.index > 0) after += ')';
  if (!before.empty()) signs_[part.start] += before;
  if (!after.empty()) signs_[number] += after;
  element.symbolCount += part.symbolCount;
  element.endsWithMark = part.endsWithMark;
}

}  // namespace html
