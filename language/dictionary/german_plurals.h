// Finds possible plurals of German nouns.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "language/collation.h"

namespace language {

// Returns the noun with all common plural endings, with and without an umlaut, in a fixed order. Most of the
// results aren't real words. They can be used to search for text, but not to write it. The result for a
// single letter, or for a word with digits or punctuation, is empty.
std::vector<std::string> GuessGermanPlurals(std::string_view noun, const Collation& collation);

}  // namespace language
