#include "language/number_formats.h"

#include <charconv>
#include <cmath>

#include "language/date_and_number_masks.h"

namespace language {

namespace {

constexpr double kMaxInteger = 2147483647;
// Numbers are converted to text with this many significant digits. This is enough for rounding to distinguish
// exactly one half from a value just below it. Very large and very small numbers would get an exponent, so
// they are converted with six decimal places instead.
constexpr int kSignificantDigits = 193;
constexpr size_t kMaxDecimalPlaces = 7;

// The digits of a number without its sign.
struct DecimalDigits {
  std::string whole, fraction;
};

DecimalDigits GetAllDigits(double magnitude) {
  char text[512];
  std::to_chars_result end =
      std::to_chars(text, text + sizeof(text), magnitude, std::chars_format::general, kSignificantDigits);
  if (std::string_view(text, end.ptr - text).find('e') != std::string_view::npos)
    end = std::to_chars(text, text + sizeof(text), magnitude, std::chars_format::fixed, 6);
  const std::string_view number(text, end.ptr - text);
  const size_t point = number.find('.');
  if (point == std::string_view::npos) return {std::string(number), {}};
  return {std::string(number.substr(0, point)), std::string(number.substr(point + 1))};
}

// Rounds a number to this many decimal places. If the first digit that is removed is 5 or more, the number is
// rounded up.
void Round(DecimalDigits& number, size_t decimalPlaces) {
  number.fraction.resize(decimalPlaces + 1, '0');
  const bool roundsUp = number.fraction.back() >= '5';
  number.fraction.pop_back();
  if (!roundsUp) return;
  for (std::string* digits : {&number.fraction, &number.whole})
    for (auto digit = digits->rbegin(); digit != digits->rend(); ++digit) {
      if (*digit != '9') {
        ++*digit;
        return;
      }
      *digit = '0';
    }
  number.whole.insert(number.whole.begin(), '1');
}

}  // namespace

NumberFormats::NumberFormats(Kind kind, DateAndNumberPatterns forms) : kind_(kind), forms_(std::move(forms)) {
  for (const Keyword& keyword : forms_.Keywords()) {
    if (keyword.mask == number::kDecimalPoint) point_ = keyword.text;
    if (keyword.mask == number::kGroupSeparator) separator_ = keyword.text;
  }
}

// Reports whether the separators divide the digits before the decimal point into groups of three.
bool NumberFormats::HasExactGroups(std::string_view number) const {
  std::string_view whole = number.substr(0, kind_ == kDecimal ? number.find(point_) : number.npos);
  if (number.find(separator_, whole.size()) != number.npos) return false;
  if (whole.find(separator_) == whole.npos) return true;
  for (size_t at; (at = whole.rfind(separator_)) != whole.npos; whole = whole.substr(0, at))
    if (whole.size() - at - separator_.size() != 3) return false;
  return whole.size() <= 3 && !whole.starts_with('0');
}

// Reads the digits of a number, which can be grouped, and the fraction of a decimal number. A separator is
// only part of the number if a digit comes after it.
Token NumberFormats::ReadNumber(std::string_view text, uint32_t flags) const {
  std::string digits;
  size_t at = 0, end = 0;
  uint32_t decimals = 0;
  bool hasPoint = false;
  // A number that contains a separator can directly follow another value. For example, "1.2.3" is read as
  // "1.2" followed by ".3".
  Mask separated = 0;
  for (;;) {
    for (; at < text.size() && IsDigit(text[at]); ++at) {
      digits += text[at];
      decimals += hasPoint;
      end = at + 1;
    }
    const std::string_view next = text.substr(at);
    const bool isPoint = kind_ == kDecimal && !hasPoint && next.starts_with(point_);
    if (!isPoint && (end == 0 || !next.starts_with(separator_))) break;
    separated = kCanFollow;
    const size_t length = isPoint ? point_.size() : separator_.size();
    if (next.size() == length || !IsDigit(next[length])) break;
    if (isPoint) {
      digits += '.';
      hasPoint = true;
    }
    at += length;
  }
  if (end == 0) return {};

  double value = 0;
  const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  const bool fits = result.ec == std::errc() && (kind_ == kDecimal || value <= kMaxInteger);
  const bool isGrouped = !(flags & NL_EXACT_GROUPS) || HasExactGroups(text.substr(0, end));
  return {fits && isGrouped ? number::kDigits | separated : 0, value, end, decimals};
}

ValueSpan NumberFormats::Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                              const Collation& collation, double* value, uint32_t* decimals) const {
  auto readToken = [&](std::string_view rest) -> Token {
    if (const Token number = ReadNumber(rest, flags); number.length > 0) return number;
    const Run run = GetFirstRun(rest, breaker);
    // The mask of the group separator contains the bit for digits. This bit is removed, because a separator
    // alone isn't a number.
    if (const Mask keywords = forms_.FindKeywords(rest, run.length, collation))
      return {keywords & ~number::kDigits, 0, run.length};
    return {run.kind == Run::kBlanks ? number::kBlank : kCanFollow, 0, run.length};
  };

  const ValueMatch found = forms_.Find(text, flags, readToken);
  if (!found.form) return {found.start, 0};
  *value = 1;
  *decimals = 0;
  for (const Token& token : found.tokens) {
    if (token.mask & number::kDigits) {
      *value *= token.value;
      *decimals = token.decimals;
    }
    if (HaveCommonMeaning(token.mask, number::kMinus | number::kOpen)) *value = -*value;
  }
  *value += 0.0;  // converts -0 to 0
  return {found.start, found.length};
}

std::string NumberFormats::Write(double value, size_t formatIndex) const {
  const Form* form = forms_.GetForm(formatIndex);
  if (!form || !std::isfinite(value)) return {};
  std::string text;
  for (const Mask element : form->elements) {
    if (element == number::kBlank) {
      text += ' ';
    } else if (element & number::kDigits) {
      text += FormatDigits(std::fabs(value), element);
    } else if (value < 0 || !HaveCommonMeaning(element, number::kMinus | number::kOpen | number::kClose)) {
      text += forms_.FirstKeyword(element);
    }
  }
  return text;
}

std::string NumberFormats::FormatDigits(double magnitude, Mask element) const {
  DecimalDigits digits = GetAllDigits(magnitude);
  const unsigned decimalPlaces = number::DecimalPlaces(element);
  if (kind_ == kDecimal && decimalPlaces != number::kAllPlaces) {
    Round(digits, decimalPlaces);
  } else if (digits.fraction.size() > kMaxDecimalPlaces) {
    Round(digits, kMaxDecimalPlaces);
    digits.fraction.resize(digits.fraction.find_last_not_of('0') + 1);
  }
  if (const size_t group = number::GroupSize(element))
    for (size_t at = digits.whole.size(); at > group;) digits.whole.insert(at -= group, separator_);
  if (!digits.fraction.empty()) digits.whole += point_ + digits.fraction;
  return digits.whole;
}

}  // namespace language
