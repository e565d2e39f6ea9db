// The columns of a table whose rows have edges of their own. Edges that lie close together are one, as those
// of rows that were dragged by hand, but never two of the same row.
#pragma once

#include "filters/word/walk/table.h"

namespace word::modern {

class Grid {
 public:
  explicit Grid(const Row& first) { Add(first, &edges_); }

  // False when there would be too many columns. The row is left out then.
  bool AddRow(const Row& row);
  // As few as have room, but the first row's at least. Each lies where the last of those does that it joins.
  std::vector<int32_t> GetEdges() const;

 private:
  // Each with the left edge of the narrowest cell that ends there.
  using Edges = std::map<int32_t, int32_t>;
  // False when it has them all.
  static bool Add(const Row& row, Edges* edges);
  static std::vector<int32_t> JoinEdges(const Edges& edges, int32_t distance);

  Edges edges_;
};

}  // namespace word::modern
