// How the users of an infobase appear to each other, and when it was last saved.
#pragma once

#include <string>

namespace engine {

std::string GetUserName();                 // at most 27 characters, never empty
std::string GetRevisionDateString();       // now, such as "9/05/26 1:07:00 PM"
std::string ExpandYear(std::string date);  // the same with four digits of the year

}  // namespace engine
