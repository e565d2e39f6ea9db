// The form in which links and templates store queries. It is the same in every language.
#pragma once

#include <functional>

#include "common/tavid.h"
#include "query/localized_keywords.h"

namespace query {

// Converts a typed query to its stored form. The query may contain errors.
std::string EncodeQuery(std::string_view typedQuery, const LocalizedKeywords& vocabulary);

// Converts a stored query back to text, with keywords in the language of the vocabulary. Accepts any bytes.
std::string DecodeQuery(std::string_view storedQuery, const LocalizedKeywords& vocabulary);
// Converts a stored version 3.1 query back to text.
std::string DecodeOlderQuery(std::string_view storedQuery);

// The name of an item (such as a field) in a stored query.
enum class ItemKind : char { kLevel = 1, kField = 2, kHighlighter = 4, kGroup = 5 };
struct StoredName {
  ItemKind kind;
  STAVID id;          // none if the query identifies the item only by name
  std::string typed;  // including any quotes
};
// Calls `changeName` for each name in a stored query, and returns the query with the changed names.
std::string ChangeNames(std::string_view storedQuery, const std::function<void(StoredName&)>& changeName);

}  // namespace query
