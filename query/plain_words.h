// A question in plain words as a ranked query. Every word counts by its stem, or with "$" behind it by its
// synonyms; the parts of "x-ray" and "3:16" count where they stand side by side. "+" demands a word or a
// phrase in quotes, "-" excludes it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace query {

// Appends the server text with its comment element. Every text has one.
void TranslateNaturalQuery(std::string& out, std::string_view text, uint32_t maxHits);

}  // namespace query
