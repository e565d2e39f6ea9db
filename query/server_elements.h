// What can be read from a translated query without its grammar. Two elements end it, "[error,N:message]" and
// "[comment,N:typed text]"; each holds N bytes of any kind.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "query/tokens.h"

namespace query {

void AppendError(std::string& serverText, std::string_view message);
void AppendComment(std::string& serverText, std::string_view typedQuery);

// What the last such element holds; empty when there is none.
std::string_view FindErrorMessage(std::string_view serverText);
std::string_view UnTranslateQuery(std::string_view serverText);

// The fields, highlighters and groups that it names, without patterns of names.
struct NamedItem {
  QUERYTOKEN kind;
  std::string name;
};
std::vector<NamedItem> FindNamedItems(std::string_view serverText);

}  // namespace query
