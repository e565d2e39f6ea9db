#pragma once

#include <string_view>

namespace flt {

// Whether a popup's own text only marks a note, as in "word1": a number, a letter or a sign which is raised
// or stands directly behind a word. `before` is the character in front of it, or 0. Formats that number their
// notes leave such a text out.
bool IsNoteMark(std::string_view text, bool isSuperscript, char previousCharacter);

}  // namespace flt
