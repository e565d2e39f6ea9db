// Whole and decimal numbers in the language's own forms.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "language/value_forms.h"

namespace language {

class Numbers {
 public:
  enum Kind { kWhole, kDecimal };

  Numbers() = default;
  Numbers(Kind kind, ValueForms forms);

  // `decimals` counts the digits behind the decimal point. A whole number beyond 2147483647 is none.
  ValueSpan Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                 const Collation& collation, double* value, uint32_t* decimals) const;
  std::string Write(double value, size_t picture) const;
  const ValueForms& Forms() const { return forms_; }

 private:
  Token ReadNumber(std::string_view text) const;
  std::string WriteDigits(double magnitude, Mask element) const;

  Kind kind_ = kWhole;
  ValueForms forms_;
  std::string point_ = ".", separator_ = ",";
};

}  // namespace language
