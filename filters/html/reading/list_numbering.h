// The numbers of list items: 1, a, A, i or I.
#pragma once

#include <optional>
#include <string>

#include "filters/html/syntax/tokenizer.h"

namespace html {

enum class ListNumbering { kDecimal, kLowerLetter, kUpperLetter, kLowerRoman, kUpperRoman, kNone };

// Reads the numbering of an OL or LI element from its attributes. Returns nullopt if they don't specify one.
std::optional<ListNumbering> ReadNumbering(const Token& tag);
// Returns a number with a period, such as "c.", or an empty string for `kNone`.
std::string FormatItemNumber(int32_t number, ListNumbering numbering);

}  // namespace html
