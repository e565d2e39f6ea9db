// Creates valid names for the styles, bookmarks and other items in an infobase.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace flt {

// Returns a name in Windows-1252 without line breaks or blanks at either end, cut to the maximum length.
// Letters become question marks if Windows-1252 doesn't contain them or a similar letter. To keep such names
// distinct, a short checksum of the original name is added, as in "???? 3f2a".
std::string MakeValidName(std::u32string_view text);

// Returns a name for a picture or another object: the prefix, followed by a digest of the content. If the
// same object is imported again for a new edition, it therefore gets the same name. No other object ever gets
// this name.
std::string MakeNameFromContent(std::string_view prefix, std::string_view content);

// Returns 1 to 9 for the paragraph styles "heading 1" to "heading 9", even if aliases follow the name.
// Returns 0 for any other style. In documents from many programs, these names are the only sign that a
// paragraph is a heading.
int32_t GetHeadingLevel(std::string_view styleName);

// Reports whether this is one of the character styles "ListLabel 1", "ListLabel 2" and so on. LibreOffice
// adds nine of them for each list in a .docx file. They are only for numbers and bullets, and users don't
// need them.
bool IsListLabelStyle(std::string_view styleName);

}  // namespace flt
