// The common columns of a table in which each row has its own cell edges. Edges that are close together are
// treated as a single column edge, because they are usually the result of resizing rows by hand. Two edges of
// the same row always remain separate.
#pragma once

#include "filters/word/conversion/table_converter_base.h"

namespace word::modern {

class TableGrid {
 public:
  explicit TableGrid(const Row& first) { Add(first, &edges_); }

  // Returns false if the table would get too many columns. The row is not added in this case.
  bool AddRow(const Row& row);
  // Returns the edges of the columns. Edges are joined if they are close together. If there are still too
  // many columns, edges that are further apart are joined, too. Joined edges get the position of the
  // rightmost one. If the first row alone has too many cells, the result can still be too long.
  std::vector<int32_t> GetEdges() const;

 private:
  // The key is the position of a cell edge. The value is the left edge of the narrowest cell whose right edge
  // is at this position.
  using Edges = std::map<int32_t, int32_t>;
  // Returns false if the row doesn't change `edges`.
  static bool Add(const Row& row, Edges* edges);
  static std::vector<int32_t> JoinEdges(const Edges& edges, int32_t maxDistance);

  Edges edges_;
};

}  // namespace word::modern
