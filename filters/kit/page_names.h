// Names of jump destinations that are created for web pages. The ID of a page ends with "-" and a long
// hexadecimal number. The number has 12 digits in a random ID (html::MakeId), and 16 if it was computed from
// the name and address of the page. "#ID" is the destination for the page itself, and "ID#name" is a
// destination within the page.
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
