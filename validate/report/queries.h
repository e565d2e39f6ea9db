// What can be told of a query without an infobase: whether it can be read, and which names it needs.
#pragma once

#include <functional>

#include "query/binding/components.h"
#include "query/vocabulary.h"

namespace validate {

// For each field, highlighter, group, level, partition and level of headings, in their order.
using NameCallback = std::function<void(query::QUERYTOKEN kind, const std::string& name, bool hasWildcards)>;

// A faulty query names nothing.
query::QUERYERROR TranslateValidateQuery(std::string_view typedQuery, const query::Vocabulary& vocabulary,
                                         const NameCallback& callback);
// The same for a query of version 3.1, whose syntax is not checked.
void ValidateQuery31(std::string_view typedQuery, const query::Vocabulary& vocabulary,
                     const NameCallback& callback);

// The queries of one language. Their components stay started as long as this lives.
class QueryReader {
 public:
  explicit QueryReader(uint32_t locale);

  // Server text; for a faulty query its message, with a code other than 0.
  query::ComponentResult TavFlt_Translate(std::string_view typedQuery);
  // The query as the infobase writer stores it, which takes one of version 3.1 in place of a faulty one.
  std::string GetStoredForm(std::string_view typedQuery);
  // Only the advanced component's queries have names.
  void FindNames(std::string_view typedQuery, const NameCallback& callback) const;
  void FindNames31(std::string_view typedQuery, const NameCallback& callback) const;

 private:
  query::Components components_;
  const query::Vocabulary vocabulary_;
};

}  // namespace validate
