// The pattern of a date code. Its digits mean: 1 day, 2 month, 3 name of the month, 4 year, 5 last two digits
// of the year, 6 weekday, 7 hour (0 to 23), 8 hour (1 to 12), 9 minute, 0 "am" or "pm". A "%" before the
// digit pads a number with a zero, and a "$" pads it with a blank. Before the digit of a name, both signs
// abbreviate the name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "filters/wordperfect/shared/common_file_format_structures.h"
#include "platform/clock.h"

namespace wp {

std::string FormatDate(std::string_view pattern, const platform::SYSDATETIME& time);
// Returns the kinds of values in the pattern (a date, a time, or both), sorted by the position of their last
// digit.
std::vector<Generated> GetValueKinds(std::string_view pattern);

}  // namespace wp
