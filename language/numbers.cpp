/*
 * Finds a number in a text and writes values as text, both according to a set of forms. For
 * reading, the text is cut into tokens, the forms are matched against them, and the value is
 * computed from the tokens of the match. For writing, the elements of one form are turned into
 * text in order, with digits from a decimal expansion that is rounded as a string. Both directions
 * share the decimal point and the group separator that the constructor takes from the keywords of
 * the forms.
 */
#include "language/numbers.h"

#include <charconv>
#include <cmath>

#include "language/value_masks.h"

namespace language {

namespace {

constexpr double kMostWhole = 2147483647;
// Digits that a decimal number can show before it is written in fixed notation. Enough for every digit that
// the value really has, so that halves are told from what lies just below them.
constexpr int kSignificantDigits = 193;
constexpr size_t kMostPlaces = 7;

// Every digit of a number, without a sign.
struct Written {
  std::string whole, fraction;
};

Written WriteAll(double magnitude) {
  // The longest result is the largest double in fixed notation: 309 digits, the point and six
  // decimals.
  char text[512];
  std::to_chars_result end =
      std::to_chars(text, text + sizeof(text), magnitude, std::chars_format::general, kSignificantDigits);
  // General notation uses an exponent below 0.0001 and from 1e193 on, which the split at the point
  // below couldn't handle. It also drops trailing zeros, so 3 has an empty fraction.
  if (std::string_view(text, end.ptr - text).find('e') != std::string_view::npos)
    end = std::to_chars(text, text + sizeof(text), magnitude, std::chars_format::fixed, 6);
  const std::string_view written(text, end.ptr - text);
  const size_t point = written.find('.');
  if (point == std::string_view::npos) return {std::string(written), {}};
  return {std::string(written.substr(0, point)), std::string(written.substr(point + 1))};
}

// Halves go up, judged by the first digit that is dropped.
void Round(Written& number, size_t places) {
  // Adds zeros to a shorter fraction, so that there is a digit to judge by even for 0 places.
  number.fraction.resize(places + 1, '0');
  const bool up = number.fraction.back() >= '5';
  number.fraction.pop_back();
  if (!up) return;
  // Carries through the nines from right to left. For 9.996 and two places, "99" becomes "00" and
  // "9" becomes "0", then the "1" put in front gives 10.00.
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

Numbers::Numbers(Kind kind, ValueForms forms) : kind_(kind), forms_(std::move(forms)) {
  // Reads `forms_`, because the parameter has been moved from. Without such keywords, "." and ","
  // remain.
  for (const Keyword& keyword : forms_.Keywords()) {
    if (keyword.mask == number::kDecimalPoint) point_ = keyword.text;
    if (keyword.mask == number::kGroupSeparator) separator_ = keyword.text;
  }
}

// Digits, in groups or not, and for decimal numbers a fraction. What separates must have a digit behind it.
Token Numbers::ReadNumber(std::string_view text) const {
  std::string digits;
  size_t at = 0, end = 0;
  uint32_t decimals = 0;
  bool hasPoint = false;
  Mask separated = 0;  // what is written with a separator can, like it, follow a value
  for (;;) {
    for (; at < text.size() && IsDigit(text[at]); ++at) {
      digits += text[at];
      decimals += hasPoint;
      end = at + 1;
    }
    const std::string_view next = text.substr(at);
    const bool isPoint = kind_ == kDecimal && !hasPoint && next.starts_with(point_);
    // A decimal point can begin a number, as in ".5", but a separator can't. A second point ends
    // it: "1.2.3" gives 1.2 and leaves ".3".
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
  const bool fits = result.ec == std::errc() && (kind_ == kDecimal || value <= kMostWhole);
  // A number that doesn't fit keeps its length but gets no mask. Read therefore passes over it as
  // one token, instead of finding a smaller number in its last digits.
  return {fits ? number::kDigits | separated : 0, value, end, decimals};
}

ValueSpan Numbers::Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                        const Collation& collation, double* value, uint32_t* decimals) const {
  auto readToken = [&](std::string_view rest) -> Token {
    if (const Token number = ReadNumber(rest); number.length > 0) return number;
    const Run run = GetFirstRun(rest, breaker);
    // A separator of digits is none of them.
    if (const Mask keywords = forms_.FindKeywords(rest, run.length, collation))
      return {keywords & ~number::kDigits, 0, run.length};
    return {run.kind == Run::kBlanks ? number::kBlank : kCanFollow, 0, run.length};
  };

  const ValueMatch found = forms_.Find(text, flags, readToken);
  // `value` and `decimals` stay unchanged if nothing is found.
  if (!found.form) return {found.start, 0};
  *value = 1;
  *decimals = 0;
  // Starting from 1 lets a sign stand on either side of the digits: "-5" goes from 1 to -1 to -5.
  // Only the opening bracket negates, since counting the closing one too would undo it.
  for (const Token& token : found.tokens) {
    if (token.mask & number::kDigits) {
      *value *= token.value;
      *decimals = token.decimals;
    }
    if (HaveCommonMeaning(token.mask, number::kMinus | number::kOpen)) *value = -*value;
  }
  *value += 0.0;  // "-0" is 0
  return {found.start, found.length};
}

std::string Numbers::Write(double value, size_t picture) const {
  const Form* form = forms_.GetForm(picture);
  if (!form || !std::isfinite(value)) return {};
  std::string text;
  for (const Mask element : form->elements) {
    if (element == number::kBlank) {
      text += ' ';
    } else if (element & number::kDigits) {
      // The sign comes from the form's own elements, which are left out unless the value is
      // negative.
      text += WriteDigits(std::fabs(value), element);
    } else if (value < 0 || !HaveCommonMeaning(element, number::kMinus | number::kOpen | number::kClose)) {
      text += forms_.FirstKeyword(element);
    }
  }
  return text;
}

std::string Numbers::WriteDigits(double magnitude, Mask element) const {
  Written written = WriteAll(magnitude);
  const unsigned places = number::DecimalPlaces(element);
  if (kind_ == kDecimal && places != number::kAllPlaces) {
    Round(written, places);
  } else if (written.fraction.size() > kMostPlaces) {
    // Cuts off the binary remainder of the double: 0.1 expands to 0.1000000000000000055..., and
    // becomes 0.1 again once the zeros are trimmed. If only zeros are left, the fraction becomes
    // empty and no point is written.
    Round(written, kMostPlaces);
    written.fraction.resize(written.fraction.find_last_not_of('0') + 1);
  }
  // Grouping comes after rounding, which can add a digit: 999.6 without decimals becomes 1,000.
  // Working from the right keeps `at` valid after each insertion.
  if (const size_t group = number::GroupSize(element))
    for (size_t at = written.whole.size(); at > group;) written.whole.insert(at -= group, separator_);
  if (!written.fraction.empty()) written.whole += point_ + written.fraction;
  return written.whole;
}

}  // namespace language
