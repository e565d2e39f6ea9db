// Pages are converted to UTF-8 first, so that their addresses keep all characters. Only text that goes into
// the infobase is converted to Windows-1252.
#pragma once

#include <string>
#include <string_view>

namespace html {

// The encoding is taken from the first of these sources that specifies one: the byte order mark,
// `contentType` from the server, and the page itself. If none of them does, the encoding is assumed to be
// UTF-8 if the page looks like UTF-8, even with some damaged characters, and Windows-1252 otherwise.
std::string ConvertPageToUtf8(std::string bytes, std::string_view contentType);

// Converts UTF-8 to Windows-1252. Characters that Windows-1252 lacks are replaced with the most similar ones,
// or with "?". Bytes that aren't valid UTF-8 are kept.
std::string ToInfobaseText(std::string_view text);
// Like `ToInfobaseText`, but for names, which must remain distinct: characters without a similar one are
// replaced with their numbers ("&1234;"), and control characters with blanks.
std::string ToInfobaseName(std::string_view text);

}  // namespace html
