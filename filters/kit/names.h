// The names of styles, bookmarks and the like, as an infobase takes them.
#pragma once

#include <string>
#include <string_view>

namespace flt {

// In Windows-1252, on one line, without blanks at its ends, and no longer than an infobase allows. Names that
// lose letters would become the same: a short checksum of the original follows them, as in "???? 3f2a".
std::string MakeName(std::u32string_view text);

}  // namespace flt
