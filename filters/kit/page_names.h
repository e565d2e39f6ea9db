// What web pages are called in an infobase. The ID of a page ends in "-" and a long number: 12 digits of a
// random ID (`html::MakeId`), 16 of one that is made of the page's name and address. Its destinations are
// "#ID" for the page itself, and "ID#name" for a place in it.
#pragma once

#include <string_view>

namespace flt {

// Whether a destination has such a name. Lists for users leave it out, since nobody finds anything by it.
inline bool IsDestinationOfPage(std::string_view name) {
  if (name.starts_with('#')) name.remove_prefix(1);
  const std::string_view id = name.substr(0, name.find('#'));
  const std::string_view number = id.substr(id.rfind('-') + 1);
  const bool isLong = number.size() == 16 || (number.size() == 12 && id.size() == 36);
  return isLong && number.size() != id.size() && number.find_first_not_of("0123456789abcdef") == number.npos;
}

}  // namespace flt
