// Words and names that hold signs of the query language: users put them in single quotes, server text escapes
// the signs with a backslash.
#pragma once

#include <string>
#include <string_view>

namespace query {

enum class Literal {
  kWord,    // quoted where a word needs it
  kName,    // quoted where a name or heading needs it
  kQuoted,  // always quoted
  kServer,  // escaped
};
std::string InsertQueryLiterals(std::string_view text, Literal form);

// The plain text of a typed word or name, whose closing quote may still be missing.
std::string RemoveQueryLiterals(std::string_view literal);

constexpr bool IsQuoted(std::string_view literal) {
  return literal.starts_with('\'');
}
// In quotes "*" and "?" stand for themselves.
bool HasWildcards(std::string_view literal);

// Each of `signs` gets a backslash.
void AppendEscaped(std::string& out, std::string_view text, std::string_view signs);

}  // namespace query
