// Decides which old character passes its fields, its link and its format on to each character of a
// replacement. For example, if "cost 12.50" is replaced with "was 12.50", the price must stay in its field.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

namespace document {

// Returns the index of the old character for each character of `newText`. The indexes never decrease.
// `oldText` must not be empty. `countLabels` returns the number of fields and links that an old character
// has.
//
// Words that are in both texts correspond to each other. Each of the other new words corresponds to one old
// word, and numbers preferably to numbers. A word that has changed its place, as in "June 1" and "1 June",
// stays in the same field if possible. Additional new text avoids the fields and links next to it.
std::vector<size_t> AlignWithOldText(std::string_view oldText, std::string_view newText,
                                     const std::function<size_t(size_t index)>& countLabels);

}  // namespace document
