// Constants for the masks in the tables of dates, times and numbers (see `Mask`).
#pragma once

#include "language/date_and_number_patterns.h"

namespace language {

namespace date {
constexpr Mask kDay = 0x20000000, kDay2 = 0x10000000;
constexpr Mask kMonth = 0x08000000, kMonth2 = 0x04000000;
constexpr Mask kShortName = 0x02000000, kName = 0x01000000;
constexpr Mask kShortCapitals = 0x00800000, kCapitals = 0x00400000;
constexpr Mask kYear2 = 0x00100000, kYear4 = 0x00080000;
constexpr Mask kBlank = 0xC0040000;

constexpr Mask kAnyDay = kDay | kDay2;
constexpr Mask kAnyMonth = kMonth | kMonth2 | kShortName | kName | kShortCapitals | kCapitals;
constexpr Mask kAnyField = kAnyDay | kAnyMonth | kYear2 | kYear4;
}  // namespace date

namespace time {
constexpr Mask kHour12 = 0x20000000, kHour12Digits2 = 0x10000000;
constexpr Mask kHour24 = 0x08000000, kHour24Digits2 = 0x04000000;
constexpr Mask kMinute = 0x02000000, kSecond = 0x01000000;
constexpr Mask kBlank = 0xC0080000;
constexpr Mask kAm = 0x00A00000, kPm = 0x00500000;  // each has one bit for lowercase and one for capitals

constexpr Mask kAnyField = 0x3F000000;
}  // namespace time

namespace number {
constexpr Mask kDigits = 0x00040000;
constexpr Mask kMinus = 0x20000000, kOpen = 0x84000000, kClose = 0x42000000;
constexpr Mask kBlank = 0xC0800000;
// The keywords with exactly these masks are the decimal point and the group separator of the language.
constexpr Mask kDecimalPoint = 0x50000000, kGroupSeparator = 0x40040000;

// The mask of an element for digits also contains the group size and the number of decimal places.
constexpr unsigned kAllPlaces = 7;  // as many decimal places as the value needs
constexpr unsigned GroupSize(Mask element) {
  return element >> 15 & 7;
}
constexpr unsigned DecimalPlaces(Mask element) {
  return element >> 19 & 7;
}
}  // namespace number

}  // namespace language
