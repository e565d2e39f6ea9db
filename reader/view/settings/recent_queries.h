// The queries that were run in any view, for the query box.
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
  // The newest first.
  const std::deque<Query>& List() const { return list_; }
  // One that is there, in any case, becomes the newest. A question and a query in the query language differ,
  // though their words are the same. A full list loses its oldest.
  void Append(const Query& query);
  // Its place in the list, by the same rule.
  std::optional<size_t> Find(const Query& query) const;

  // Both take the configuration key. What has been appended since it was read comes on top of what is stored
  // by then.
  void Read(const uikit::Key& key);
  void Write(const uikit::Key& key) const;

 private:
  int64_t maxCount_ = 50;
  std::deque<Query> list_;
  std::vector<Query> appended_;
};

}  // namespace reader
