// The queries that were run in any view, for the query box.
#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "uikit/base/key.h"

namespace reader {

struct Query {
  std::string text;
  uint32_t type = 0;  // kNaturalQuery, kQueryCheckedBranches

  bool operator==(const Query&) const = default;
};

class RecentQueries {
 public:
  // The newest first.
  const std::deque<Query>& List() const { return list_; }
  // One that is there, in any case, becomes the newest and keeps its type. A full list loses its oldest.
  void Append(const Query& query);

  // Both take the configuration key.
  void Read(const uikit::Key& key);
  void Write(const uikit::Key& key) const;

 private:
  int64_t most_ = 50;
  std::deque<Query> list_;
};

}  // namespace reader
