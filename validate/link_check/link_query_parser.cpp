/*
 * Translates the queries of links and picks the names out of them. Names are found in two ways.
 * TranslateValidateQuery parses the whole query first and reports nothing if that fails, while
 * ValidateQuery31 only walks through the tokens and therefore also copes with text that the
 * current parser rejects. Both get their text from AdvancedText when called through
 * LinkQueryParser, and both hand each name to Tell, which removes the quoting and looks for
 * wildcards.
 */
#include "validate/link_check/link_query_parser.h"

#include "platform/code_page.h"
#include "query/conversion/legacy_query_syntax_converter.h"
#include "query/parser.h"
#include "query/quoted_literals.h"
#include "query/scanner.h"

namespace validate {
namespace {

using enum query::QUERYTOKEN;

bool HasName(query::QUERYTOKEN kind) {
  return kind == kField || kind == kHighlighter || kind == kGroup || kind == kLevel || kind == kPartition;
}

void Tell(query::QUERYTOKEN kind, std::string_view literal, const NameCallback& callback) {
  callback(kind, query::RemoveQueryLiterals(literal), query::HasWildcards(literal));
}

// Visits a node before its children. Headings are tested separately, because ValidateQuery31
// shares HasName and doesn't report them.
void TellAll(const std::vector<query::tagTRANSLATENODE>& nodes, const NameCallback& callback) {
  for (const query::tagTRANSLATENODE& node : nodes) {
    if (HasName(node.kind) || node.kind == kHeadings) Tell(node.kind, node.text, callback);
    TellAll(node.children, callback);
  }
}

// Returns the query without its prefix. Returns an empty string if the query isn't for the advanced query
// component.
std::string_view AdvancedText(std::string_view typed) {
  const query::SplitQuery split = query::SplitPrefix(typed);
  return platform::EqualNoCase(split.component, query::kAdvancedComponent) ? split.query : "";
}

}  // namespace

query::QUERYERROR TranslateValidateQuery(std::string_view typedQuery,
                                         const query::LocalizedKeywords& vocabulary,
                                         const NameCallback& callback) {
  const query::ParsedQuery parsed = query::ParseQuery(typedQuery, vocabulary);
  if (parsed.error == query::kNoError) TellAll(parsed.nodes, callback);
  return parsed.error;
}

void ValidateQuery31(std::string_view typedQuery, const query::LocalizedKeywords& vocabulary,
                     const NameCallback& callback) {
  query::QueryScanner scanner(typedQuery, query::kHeadingPaths, vocabulary);
  while (scanner.ScanToken() != kEnd) {
    const query::QUERYTOKEN kind = scanner.CurrentToken();
    // The name is expected right after its keyword; if another kind of token follows, the callback
    // gets an empty name. `kind` has to be saved first, because this call to ScanToken replaces
    // the current token.
    if (HasName(kind)) Tell(kind, scanner.ScanToken() == kWord ? scanner.Text() : "", callback);
  }
}

// Falls back to the English keywords if none can be loaded for the locale.
LinkQueryParser::LinkQueryParser(uint32_t locale)
    : components_(locale),
      vocabulary_(query::LocalizedKeywords::Load(locale).value_or(query::GetEnglishKeywords())) {}

query::ComponentResult LinkQueryParser::TavFlt_Translate(std::string_view typedQuery) {
  query::ComponentResult answer = components_.Translate(typedQuery);
  if (answer.code != QUERY_OK) answer.text = std::string(query::FindErrorMessage(answer.text));
  return answer;
}

// Tries the current syntax first, so a query that is valid in both syntaxes stays as typed. A
// converted query is used only if it can be translated in turn.
std::string LinkQueryParser::GetStoredForm(std::string_view typedQuery) {
  if (components_.Translate(typedQuery).code == QUERY_OK) return std::string(typedQuery);
  const query::ComponentResult current = query::QueryText_Translate31To4(nullptr, typedQuery, vocabulary_);
  const bool helps = current.code == QUERY_OK && components_.Translate(current.text).code == QUERY_OK;
  return helps ? current.text : std::string(typedQuery);
}

void LinkQueryParser::FindNames(std::string_view typedQuery, const NameCallback& callback) const {
  TranslateValidateQuery(AdvancedText(typedQuery), vocabulary_, callback);
}

void LinkQueryParser::FindNames31(std::string_view typedQuery, const NameCallback& callback) const {
  ValidateQuery31(AdvancedText(typedQuery), vocabulary_, callback);
}

}  // namespace validate
