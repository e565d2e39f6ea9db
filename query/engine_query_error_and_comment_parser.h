// Reads parts of a translated query without parsing it. Such a query can end with the elements
// "[error,N:message]" and "[comment,N:typed text]", where N is the length of the text in bytes. The text
// isn't escaped.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "query/tokens.h"

namespace query {

void AppendError(std::string& serverText, std::string_view message);
void AppendComment(std::string& serverText, std::string_view typedQuery);

// `FindErrorMessage` returns the content of the last error element, and `UnTranslateQuery` that of the last
// comment element. Both return an empty string if there is no such element.
std::string_view FindErrorMessage(std::string_view serverText);
std::string_view UnTranslateQuery(std::string_view serverText);

// A field, highlighter or group whose name is in the query. Names with wildcards are ignored.
struct NamedItem {
  QUERYTOKEN kind;
  std::string name;
};
std::vector<NamedItem> FindNamedItems(std::string_view serverText);
// Returns whether the query names a level or a heading.
bool NamesLevelOrHeading(std::string_view serverText);

}  // namespace query
