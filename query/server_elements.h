// The two elements that end a translated query, "[error,N:message]" and "[comment,N:typed text]". Each holds
// N bytes of any kind.
#pragma once

#include <string>
#include <string_view>

namespace query {

void AppendError(std::string& serverText, std::string_view message);
void AppendComment(std::string& serverText, std::string_view typed);

// What the last such element holds; empty when there is none.
std::string_view FindErrorMessage(std::string_view serverText);
std::string_view UnTranslateQuery(std::string_view serverText);

}  // namespace query
