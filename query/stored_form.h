// Queries as links and templates hold them: in no particular language.
#pragma once

#include <functional>

#include "common/tavid.h"
#include "query/vocabulary.h"

namespace query {

// A faulty query is stored as well as a sound one.
std::string EncodeQuery(std::string_view typedQuery, const Vocabulary& vocabulary);

// Any bytes give a text.
std::string DecodeQuery(std::string_view storedQuery, const Vocabulary& vocabulary);
// The same for the form of version 3.1.
std::string DecodeOlderQuery(std::string_view storedQuery);

// The name of an item, as a query holds it.
enum class ItemKind : char { kLevel = 1, kField = 2, kHighlighter = 4, kGroup = 5 };
struct StoredName {
  ItemKind kind;
  STAVID id;          // none: the name alone counts
  std::string typed;  // with its quotes
};
// The stored query with the names that `change` makes of its own.
std::string ChangeNames(std::string_view storedQuery, const std::function<void(StoredName&)>& changeName);

}  // namespace query
