// A page is read as UTF-8, so that its addresses keep all their letters. Only what goes into the infobase
// becomes Windows-1252.
#pragma once

#include <string>
#include <string_view>

namespace html {

// The encoding is the first of: the byte order mark, the server's word in `contentType`, the page's own,
// UTF-8 when the page is meant as that, Windows-1252.
std::string ConvertPageToUtf8(std::string bytes, std::string_view contentType);

// By nearest forms; what has none becomes "?". Bytes that are no UTF-8 stay.
std::string ToInfobaseText(std::string_view text);
// The same for names, which must stay apart: what has no form is written as its number, and a control
// character as a blank.
std::string ToInfobaseName(std::string_view text);

}  // namespace html
