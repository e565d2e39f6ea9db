// The queries that were recently run in any view. The query box lists them.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "reader/shell/query_type.h"
#include "uikit/base/key.h"

namespace reader {

struct Query {
  std::string text;
  QueryType type = kAdvancedQuery;

  bool operator==(const Query&) const = default;
};

class RecentQueries {
 public:
  // Starts with the most recent query.
  const std::deque<Query>& List() const { return list_; }
  // Adds a query at the start of the list. If the list already contains it, ignoring case, the existing entry
  // moves to the start. A natural-language question and a query in the query language are different entries,
  // even if their text is the same. If the list is full, the oldest query is removed.
  void Append(const Query& query);
  // Returns the position of this query in the list. Compares queries in the same way as `Append`.
  std::optional<size_t> Find(const Query& query) const;

  // `key` is the reader's configuration key. Another instance of the reader may have stored queries since
  // `Read` was called. `Write` keeps these queries, and adds those that were appended here.
  void Read(const uikit::Key& key);
  void Write(const uikit::Key& key) const;

 private:
  int64_t maxCount_ = 50;
  std::deque<Query> list_;
  std::vector<Query> appended_;
};

}  // namespace reader
