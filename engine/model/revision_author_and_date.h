// The user's name as others see it, and the current date in the form in which a save stores it.
#pragma once

#include <string>

namespace engine {

std::string GetUserName();                 // at most 27 characters, never empty
std::string GetRevisionDateString();       // returns the current time, such as "9/05/26 1:07:00 PM"
std::string ExpandYear(std::string date);  // returns the date with a four-digit year

}  // namespace engine
