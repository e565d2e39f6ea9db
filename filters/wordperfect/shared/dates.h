// The pattern of a date code. Its digits are items: 1 day, 2 month, 3 its name, 4 year, 5 its last two
// digits, 6 weekday, 7 hour of 24, 8 hour of 12, 9 minute, 0 "am" or "pm". After "%" a number is filled with
// a zero, after "$" with a blank; both shorten a name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "filters/wordperfect/shared/format.h"
#include "platform/clock.h"

namespace wp {

std::string FormatDate(std::string_view pattern, const platform::SYSDATETIME& time);
// Date, time or both, in the order of their last items.
std::vector<Generated> GetGeneratedTexts(std::string_view pattern);

}  // namespace wp
