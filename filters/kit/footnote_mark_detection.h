#pragma once

#include <string_view>

namespace flt {

// Returns whether the text of a popup link is only a note mark, such as the "1" in "word1". A note mark is a
// superscript number, letter or symbol. Numbers and symbols that aren't superscript are note marks, too, if
// they directly follow a word. `previousCharacter` is the character before the text, or 0. If the output
// format numbers notes automatically, filters omit such marks.
bool IsNoteMark(std::string_view linkText, bool isSuperscript, char previousCharacter);

// Returns the note mark at the beginning of a note's text, such as the "*" in "* See page 5", or an empty
// string if there is none. `noteText` must end where its format changes. The text may begin with a symbol for
// another reason, so compare the result with the text of the note's link.
std::string_view GetLeadingNoteMark(std::string_view noteText);

}  // namespace flt
