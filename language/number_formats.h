// Integers and decimal numbers in the formats of a language.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "language/date_and_number_patterns.h"

namespace language {

class NumberFormats {
 public:
  enum Kind { kWhole, kDecimal };

  NumberFormats() = default;
  NumberFormats(Kind kind, DateAndNumberPatterns forms);

  // Finds the first number in the text. `decimals` receives the number of digits after the decimal point. An
  // integer above 2147483647 isn't recognized as a value.
  ValueSpan Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                 const Collation& collation, double* value, uint32_t* decimals) const;
  std::string Write(double value, size_t formatIndex) const;
  const DateAndNumberPatterns& Forms() const { return forms_; }

 private:
  Token ReadNumber(std::string_view text, uint32_t flags) const;
  bool HasExactGroups(std::string_view number) const;
  std::string FormatDigits(double magnitude, Mask element) const;

  Kind kind_ = kWhole;
  DateAndNumberPatterns forms_;
  std::string point_ = ".", separator_ = ",";
};

}  // namespace language
