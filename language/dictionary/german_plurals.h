// What the plural of a German noun may be.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "language/collation.h"

namespace language {

// Candidates by the usual endings, with and without umlaut, in the order of their rules. Most of them are no
// words: they serve to find texts, not to write them. A single letter has none.
std::vector<std::string> GuessGermanPlurals(std::string_view noun, const Collation& collation);

}  // namespace language
