/*
 * Converts text to and from the form in which it stands in a query. InsertQueryLiterals adds
 * single quotes or backslashes, and RemoveQueryLiterals takes the quotes away again.
 */
#include "query/quoted_literals.h"

#include "query/query_special_characters.h"

namespace query {
namespace {

constexpr uint32_t kSignsInNames = kBracketClass | kSlashClass | kCommaClass | kColonClass | kWildcardClass;
// In words, commas and colons can stand without quotes, but a character of any other class
// requires them.
constexpr uint32_t kSignsInWords = ~(kCommaClass | kColonClass);

}  // namespace

std::string InsertQueryLiterals(std::string_view text, Literal form) {
  std::string literal;
  if (form == Literal::kServer) {
    AppendEscaped(literal, text, "\\:,*?[]");
    return literal;
  }
  if (form != Literal::kQuoted && !IsQuoted(text) &&
      !ContainsClass(text, form == Literal::kName ? kSignsInNames : kSignsInWords))
    return std::string(text);
  literal += '\'';
  for (const char c : text) literal.append(c == '\'' ? 2 : 1, c);
  return literal += '\'';
}

std::string RemoveQueryLiterals(std::string_view literal) {
  if (!IsQuoted(literal)) return std::string(literal);
  std::string text;
  // Of a doubled quote the second one is copied, and a quote at the end adds nothing: "'it''s'"
  // becomes "it's".
  for (size_t at = 1; at < literal.size(); ++at)
    if (literal[at] != '\'' || ++at < literal.size()) text += literal[at];
  return text;
}

bool HasWildcards(std::string_view literal) {
  return !IsQuoted(literal) && ContainsClass(literal, kWildcardClass);
}

void AppendEscaped(std::string& out, std::string_view text, std::string_view charactersToEscape) {
  for (const char c : text) {
    if (charactersToEscape.find(c) != charactersToEscape.npos) out += '\\';
    out += c;
  }
}

}  // namespace query
