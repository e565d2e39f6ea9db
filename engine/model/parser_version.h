// By which rules the texts of an infobase were broken into words when they were indexed.
//
// As long as these are today's, a text that is parsed again gives what the index says of it.
#pragma once

#include <cstdint>

namespace engine {

constexpr char kParserValue[] = "_Parser";  // under which an infobase keeps the version
constexpr uint32_t kParserVersion = 1;      // raised when the same text gives other words, or other places
constexpr uint32_t kOtherParser = 0;        // some texts are parsed otherwise now

}  // namespace engine
