// Names of jump destinations that are created for web pages. Each page has an ID. "#ID" is the destination
// for the page itself, and "ID#name" is a destination within the page. The ID ends with "-" and a long
// hexadecimal number. This number has 12 digits if the ID is random (html::MakeId), and 16 if it was computed
// from the name and address of the page.
#pragma once

#include <string_view>

namespace flt {

// Returns whether a jump destination was created for a web page. Such names mean nothing to users, so lists
// of destinations leave them out.
inline bool IsDestinationOfPage(std::string_view name) {
  if (name.starts_with('#')) name.remove_prefix(1);
  const std::string_view id = name.substr(0, name.find('#'));
  const std::string_view number = id.substr(id.rfind('-') + 1);
  const bool isLong = number.size() == 16 || (number.size() == 12 && id.size() == 36);
  return isLong && number.size() != id.size() && number.find_first_not_of("0123456789abcdef") == number.npos;
}

}  // namespace flt
