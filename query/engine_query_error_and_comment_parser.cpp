#include "query/engine_query_error_and_comment_parser.h"

#include <algorithm>
#include <optional>

#include "common/ascii_case.h"
#include "query/query_special_characters.h"

namespace query {
namespace {

constexpr std::string_view kError = "error", kComment = "comment";

void Append(std::string& out, std::string_view keyword, std::string_view text) {
  out.append("[").append(keyword).append(",").append(std::to_string(text.size()));
  out.append(":").append(text).append("]");
}

bool TakeKeyword(std::string_view& text, std::string_view keyword) {
  if (!common::EqualIgnoringAsciiCase(text.substr(0, keyword.size()), keyword)) return false;
  text.remove_prefix(keyword.size());
  return true;
}

// Removes ",N:" and the following N bytes from the beginning of `text`, and stores these bytes in `bytes`.
// There may be fewer of them if the text has been truncated. Returns false if the text doesn't begin with
// ",N:".
bool TakeCounted(std::string_view& text, std::string_view& bytes) {
  if (!text.starts_with(',')) return false;
  size_t at = 1, length = 0;
  for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at)
    length = std::min(length * 10 + static_cast<size_t>(text[at] - '0'), text.size());
  if (!text.substr(at).starts_with(':')) return false;
  bytes = text.substr(at + 1, length);
  text.remove_prefix(at + 1 + bytes.size());
  return true;
}

// Skips everything up to the next keyword. If this keyword begins an error or comment element, stores the
// keyword in `counted` and the element's content in `bytes`. Returns false if there are no more keywords.
bool NextElement(std::string_view& text, std::string_view& counted, std::string_view& bytes) {
  for (size_t at; (at = text.find_first_of("[\\")) != text.npos;) {
    const bool isEscape = text[at] == '\\';
    text.remove_prefix(std::min(at + (isEscape ? 2 : 1), text.size()));
    if (isEscape) continue;
    counted = {};
    for (const std::string_view keyword : {kError, kComment}) {
      if (!TakeKeyword(text, keyword)) continue;
      if (TakeCounted(text, bytes)) counted = keyword;
      break;
    }
    return true;
  }
  return false;
}

std::string_view FindLast(std::string_view text, std::string_view wanted) {
  std::string_view found, counted, bytes;
  while (NextElement(text, counted, bytes))
    if (counted == wanted) found = bytes;
  return found;
}

// Returns the name at the beginning of `text` without escape characters, or nullopt if it contains wildcards.
std::optional<std::string> TakeName(std::string_view text) {
  std::string name;
  for (size_t at = 0; at < text.size() && !IsInClass(text[at], kBracketClass | kCommaClass | kColonClass);
       ++at) {
    if (IsInClass(text[at], kWildcardClass)) return std::nullopt;
    if (text[at] == '\\' && at + 1 < text.size()) ++at;
    name += text[at];
  }
  return name;
}

}  // namespace

void AppendError(std::string& serverText, std::string_view message) {
  Append(serverText, kError, message);
}

void AppendComment(std::string& serverText, std::string_view typedQuery) {
  Append(serverText, kComment, typedQuery);
}

std::string_view FindErrorMessage(std::string_view serverText) {
  return FindLast(serverText, kError);
}

std::string_view UnTranslateQuery(std::string_view serverText) {
  return FindLast(serverText, kComment);
}

std::vector<NamedItem> FindNamedItems(std::string_view serverText) {
  std::vector<NamedItem> items;
  for (std::string_view counted, bytes; NextElement(serverText, counted, bytes);) {
    for (const QUERYTOKEN kind : {QUERYTOKEN::kField, QUERYTOKEN::kHighlighter, QUERYTOKEN::kGroup}) {
      std::string_view rest = serverText;
      if (!counted.empty() || !TakeKeyword(rest, GetServerKeyword(kind)) || !rest.starts_with(',')) continue;
      if (std::optional<std::string> name = TakeName(rest.substr(1)))
        items.push_back({kind, std::move(*name)});
    }
  }
  return items;
}

bool NamesLevelOrHeading(std::string_view serverText) {
  for (std::string_view counted, bytes; NextElement(serverText, counted, bytes);) {
    for (const std::string_view keyword : {"levelprox", "partition", "headings", "tocheadings", "tocnode"})
      if (counted.empty() && serverText.starts_with(keyword)) return true;
  }
  return false;
}

}  // namespace query
