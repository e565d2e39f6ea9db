// Adds or removes the quotes around words and names that contain special characters. Users put such text in
// single quotes. In server text, the syntax that the engines read, a backslash precedes each special
// character instead.
#pragma once

#include <string>
#include <string_view>

namespace query {

enum class Literal {
  kWord,    // as a word, in quotes if necessary
  kName,    // as a name or heading, in quotes if necessary
  kQuoted,  // always in quotes
  kServer,  // with backslashes, for server text
};
std::string InsertQueryLiterals(std::string_view text, Literal form);

// Removes the quotes from a typed word or name. The closing quote may still be missing.
std::string RemoveQueryLiterals(std::string_view literal);

constexpr bool IsQuoted(std::string_view literal) {
  return literal.starts_with('\'');
}
// Reports whether the text contains wildcards. In quotes, "*" and "?" are ordinary characters.
bool HasWildcards(std::string_view literal);

// Appends the text with a backslash before each character that is in `charactersToEscape`.
void AppendEscaped(std::string& out, std::string_view text, std::string_view charactersToEscape);

}  // namespace query
