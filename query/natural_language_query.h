// Translates a question in plain words into a ranked query. Each word is found in all its grammatical forms.
// If "$" follows the word, it is found together with its synonyms instead. The parts of "x-ray", "3:16" and
// "AT&T" are found only next to each other. Records that contain the parts of "he/she" next to each other
// come first. "+" before a word or a quoted phrase requires it. "-" excludes it, but only after a blank: in
// "time--that", hyphens have no meaning. The query "a*b" also finds the text "a*b", although asterisks are
// wildcards. If the text begins with a question word such as "how", question words and words such as "can"
// and "I" are ignored.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "query/localized_keywords.h"

namespace query {

// Appends the server text, which the engines read, and a comment element that contains `text`. There are no
// errors: any text can be translated.
void TranslateNaturalQuery(std::string& out, std::string_view text, uint32_t maxHits,
                           const LocalizedKeywords& vocabulary);

// Removes the question marks after the last letter or digit of a word. They usually end a question. In any
// other position, question marks are wildcards.
std::string RemoveFinalQuestionMarks(std::string_view word);

}  // namespace query
