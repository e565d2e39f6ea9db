// Dates and times in the formats of a language.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "language/date_and_number_patterns.h"

namespace language {

struct Date {
  int32_t month = 0, day = 0, year = 0;  // -1 is a wildcard, which means any value
};
struct Time {
  int32_t hour = 0, minute = 0, second = 0;
};

class DateFormats {
 public:
  DateFormats() = default;
  DateFormats(common::Bytes monthNames, DateAndNumberPatterns forms);

  ValueSpan Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                 const Collation& collation, Date* date) const;
  std::string Write(const Date& date, size_t formatIndex, const Collation& collation) const;
  const DateAndNumberPatterns& Forms() const { return forms_; }
  // Reports whether the word is the name or the abbreviation of a month.
  bool IsMonth(std::string_view word, const Collation& collation) const;

 private:
  struct Month {
    std::string name, abbreviation;
  };
  Token ReadMonth(std::string_view text, size_t letterCount, const Collation& collation) const;

  std::vector<Month> months_;  // the first one is used for invalid months
  DateAndNumberPatterns forms_;
};

class TimeFormats {
 public:
  TimeFormats() = default;
  explicit TimeFormats(DateAndNumberPatterns forms) : forms_(std::move(forms)) {}

  ValueSpan Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                 const Collation& collation, Time* time) const;
  std::string Write(const Time& time, size_t formatIndex) const;
  const DateAndNumberPatterns& Forms() const { return forms_; }

 private:
  const std::string& GetAmPmText(Mask element, bool afternoon) const;

  DateAndNumberPatterns forms_;
};

}  // namespace language
