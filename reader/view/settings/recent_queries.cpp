// Recent queries are stored in the subkey "Query Tool". Its value "Maximum Queries" is the maximum length of
// the list. The values "0", "1" and so on contain the queries in the form "type,text", starting with the
// oldest.
#include "reader/view/settings/recent_queries.h"

#include <algorithm>
#include <charconv>

#include "platform/code_page.h"
#include "reader/shell/infobase_view_api.h"

namespace reader {
namespace {

constexpr char kSubkey[] = "Query Tool", kMaxQueriesValue[] = "Maximum Queries";

Query ParseEntry(const std::string& entry) {
  // Only the first comma separates, so the text may contain others: "3,tax, income" gives type 3
  // and the text "tax, income". An entry without a comma is all text, and a type that isn't a
  // number becomes 0.
  const size_t comma = entry.find(',');
  if (comma == std::string::npos) return {entry, kQueryCheckedBranches};
  uint32_t type = 0;
  std::from_chars(entry.data(), entry.data() + comma, type);
  return {entry.substr(comma + 1), QueryType{type}};
}

bool IsSame(const Query& a, const Query& b) {
  return (a.type & kNaturalQuery) == (b.type & kNaturalQuery) &&
         platform::ToLower(a.text) == platform::ToLower(b.text);
}

}  // namespace

void RecentQueries::Append(const Query& query) {
  if (maxCount_ < 1 || query.text.empty()) return;
  appended_.push_back(query);
  if (const std::optional<size_t> same = Find(query)) {
    const auto there = list_.begin() + static_cast<ptrdiff_t>(*same);
    // Moves one entry to the front and keeps the order of the rest: repeating c in a, b, c gives
    // c, a, b. The entry keeps its earlier spelling.
    std::rotate(list_.begin(), there, there + 1);
  } else {
    list_.push_front(query);
    if (std::ssize(list_) > maxCount_) list_.pop_back();
  }
}

std::optional<size_t> RecentQueries::Find(const Query& query) const {
  const auto same = std::ranges::find_if(list_, [&](const Query& one) { return IsSame(one, query); });
  return same == list_.end() ? std::nullopt : std::optional(static_cast<size_t>(same - list_.begin()));
}

void RecentQueries::Read(const uikit::Key& key) {
  const uikit::Key stored = key.GetSubkey(kSubkey);
  // The limit is read first because `Append` applies it to each entry. Entries are read from the
  // oldest up to the first missing number, so the newest ends up in front.
  maxCount_ = stored.ReadNumber(kMaxQueriesValue).value_or(maxCount_);
  for (int number = 0; const auto entry = stored.Read(std::to_string(number)); ++number)
    Append(ParseEntry(*entry));
  // These queries are already stored, so `Write` must not add them again.
  appended_.clear();
}

void RecentQueries::Write(const uikit::Key& key) const {
  RecentQueries all;
  // The stored list must be read before the key is deleted. Deleting it removes old numbers that a
  // shorter list would not overwrite.
  all.Read(key);
  for (const Query& query : appended_) all.Append(query);
  key.Delete(kSubkey);
  const uikit::Key stored = key.GetSubkey(kSubkey);
  stored.WriteNumber(kMaxQueriesValue, all.maxCount_);
  int number = 0;
  // Runs backwards so that the oldest query gets number 0, as `Read` expects.
  for (auto query = all.list_.rbegin(); query != all.list_.rend(); ++query) {
    stored.Write(std::to_string(number++),
                 std::to_string(static_cast<uint32_t>(query->type)) + ',' + query->text);
  }
}

}  // namespace reader
