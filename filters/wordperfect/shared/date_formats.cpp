/*
 * Turns the pattern of a date code into text, and tells which kinds of values it contains.
 * `FormatDate` walks through the pattern, remembers a modifier for one character and leaves each
 * item to `FormatItem`.
 */
#include "filters/wordperfect/shared/date_formats.h"

#include <chrono>

#include "common/message.h"

namespace wp {
namespace {

constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};
constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};

// Counts from 0 for Sunday, which is the order of `kWeekdays`.
uint32_t GetWeekday(const platform::SYSDATE& date) {
  using namespace std::chrono;
  return weekday(sys_days(year(static_cast<int>(date.year)) / month(date.month) / day(date.day)))
      .c_encoding();
}

// A `modifier` of 0 means none. Day 5 gives "5", with "%" it gives "05", and with "$" a blank and
// "5". Any character that isn't a digit is returned unchanged.
std::string FormatItem(char item, char modifier, const platform::SYSDATETIME& now) {
  const auto number = [&](uint32_t value) {
    return common::FormatPrintf(modifier == '%' ? "%02u" : modifier == '$' ? "%2u" : "%u", {value});
  };
  const auto name = [&](std::string_view whole) {
    return std::string(modifier ? whole.substr(0, 3) : whole);
  };
  switch (item) {
    case '1':
      return number(now.date.day);
    case '2':
      return number(now.date.month);
    case '3':
      return name(kMonths[now.date.month - 1]);
    case '4':
      return number(now.date.year);
    case '5':
      return common::FormatPrintf("%02u", {now.date.year % 100});
    case '6':
      return name(kWeekdays[GetWeekday(now.date)]);
    case '7':
      return number(now.time.hour);
    case '8':
      // Maps hour 0 to 11 % 12 + 1 = 12 and hour 13 to 24 % 12 + 1 = 1.
      return number((now.time.hour + 11) % 12 + 1);
    case '9':
      return common::FormatPrintf("%02u", {now.time.minute});
    case '0':
      return now.time.hour < 12 ? "am" : "pm";
    default:
      return {item};
  }
}

}  // namespace

std::string FormatDate(std::string_view pattern, const platform::SYSDATETIME& time) {
  std::string text;
  char modifier = 0;
  for (const char item : pattern) {
    const bool isModifier = item == '%' || item == '$';
    if (!isModifier) text += FormatItem(item, modifier, time);
    // A modifier lasts for one character only. Of two in a row the second counts, and one at the
    // end has no effect.
    modifier = isModifier ? item : 0;
  }
  return text;
}

std::vector<Generated> GetValueKinds(std::string_view pattern) {
  std::vector<Generated> kinds;
  for (const char item : pattern) {
    if (item < '0' || item > '9') continue;
    const Generated kind = item >= '1' && item <= '6' ? kDate : kTime;
    // Removing the kind before adding it again moves it to the end: "172" gives date, then date
    // and time, and finally time and date.
    std::erase(kinds, kind);
    kinds.push_back(kind);
  }
  return kinds;
}

}  // namespace wp
