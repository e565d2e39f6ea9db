// Checks queries without an infobase: whether their syntax is valid, and which names they contain.
#pragma once

#include <functional>

#include "query/conversion/query_translation_dispatcher.h"
#include "query/localized_keywords.h"

namespace validate {

// Called for each field, highlighter, group, level, partition and heading level in a query, in the order in
// which they appear.
using NameCallback = std::function<void(query::QUERYTOKEN kind, const std::string& name, bool hasWildcards)>;

// Parses a query and calls `callback` for each name in it. If the query is invalid, returns the error without
// calling `callback`.
query::QUERYERROR TranslateValidateQuery(std::string_view typedQuery,
                                         const query::LocalizedKeywords& vocabulary,
                                         const NameCallback& callback);
// Like TranslateValidateQuery, but for queries of version 3.1. Their syntax isn't checked.
void ValidateQuery31(std::string_view typedQuery, const query::LocalizedKeywords& vocabulary,
                     const NameCallback& callback);

// Parses queries whose keywords are in the language of `locale`. The query components stay loaded as long as
// this object exists.
class LinkQueryParser {
 public:
  explicit LinkQueryParser(uint32_t locale);

  // Translates a query into the engine's syntax. If the query is invalid, `code` isn't 0 and `text` contains
  // the error message.
  query::ComponentResult TavFlt_Translate(std::string_view typedQuery);
  // Returns the query as the infobase writer stores it. If the query is invalid in the current syntax but
  // valid in that of version 3.1, this is the converted query.
  std::string GetStoredForm(std::string_view typedQuery);
  // These functions find names only in queries for the advanced query component. Queries for other components
  // contain no names.
  void FindNames(std::string_view typedQuery, const NameCallback& callback) const;
  void FindNames31(std::string_view typedQuery, const NameCallback& callback) const;

 private:
  query::QueryTranslationDispatcher components_;
  const query::LocalizedKeywords vocabulary_;
};

}  // namespace validate
