// The form in which links and templates store queries. It is the same in every language.
#pragma once

#include <functional>

#include "common/tavid.h"
#include "query/vocabulary.h"

namespace query {

// Queries with errors can be stored, too.
std::string EncodeQuery(std::string_view typedQuery, const Vocabulary& vocabulary);

// Any bytes can be decoded.
std::string DecodeQuery(std::string_view storedQuery, const Vocabulary& vocabulary);
// Decodes the stored form of version 3.1.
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
