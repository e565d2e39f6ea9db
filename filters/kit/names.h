// The names of styles, bookmarks and the like, as an infobase takes them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace flt {

// In Windows-1252, on one line, without blanks at its ends, and no longer than an infobase allows. Names that
// lose letters would become the same: a short checksum of the original follows them, as in "???? 3f2a".
std::string MakeValidName(std::u32string_view text);

// For a picture or another object: `start` and a digest of these bytes. So the next edition has it under the
// same name, and another object never gets that.
std::string MakeNameFromContent(std::string_view prefix, std::string_view content);

// 1 to 9 for a paragraph style that is called "heading 1" to "heading 9", perhaps with aliases behind it;
// else 0. Many programs say in no other way what a heading is.
int32_t GetHeadingLevel(std::string_view styleName);

}  // namespace flt
