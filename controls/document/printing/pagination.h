// Distributes a record over the columns of printed pages. This code doesn't need a printer: it only
// calculates which part of a record belongs in which column.
//
// All vertical positions are relative to the top of the record's layout.
#pragma once

#include <functional>
#include <limits>

#include "controls/document/layout/record_layout.h"

namespace document {

// The part of a block that is printed in one column. If a table row is split between two columns, the lines
// in neighboring cells may end at different heights. The portions then overlap, and each line is printed in
// the portion that contains its bottom.
struct Portion {
  int64_t top = 0;
  int64_t bottom = 0;
  int64_t printedBottom = 0;  // lines that end here or above were in earlier portions
  // Lines that start above this position are taller than a column, and are therefore cut into slices.
  int64_t slicedBottom = std::numeric_limits<int64_t>::min();

  int64_t Height() const { return bottom - top; }
  bool ShowsLine(int64_t lineTop, int64_t lineBottom) const {
    return lineBottom > printedBottom && (lineBottom <= bottom || lineTop < slicedBottom);
  }
};

// Distributes a block over one or more columns.
class BlockPaginator {
 public:
  // `keepsTogether` reports whether a passage has the format "Keep lines together". A table row isn't split
  // if one of its cells has this format or contains such a passage.
  BlockPaginator(LayoutBlock block, std::function<bool(const ParagraphLines&)> keepsTogether)
      : block_(std::move(block)),
        keepsTogether_(std::move(keepsTogether)),
        top_(block_.top),
        printed_(block_.top) {}

  bool IsDone() const { return top_ >= block_.bottom; }
  // Returns the next portions of the block, which are printed one below the other in the current column.
  // `columnHeight` is the height of the column, and `availableHeight` is the part that is still free. If the
  // column is still empty, there is always at least one portion. If it isn't, the result is empty when
  // nothing fits into the free part. If the block isn't done afterward, the column is full.
  std::vector<Portion> FillColumn(int64_t availableHeight, int64_t columnHeight);

 private:
  struct LineExtent {
    int64_t top, bottom;
  };

  Portion TakePortion(int64_t bottom, int64_t nextTop);
  std::optional<Portion> FillWithLines(int64_t availableHeight, bool isEmpty);
  std::optional<Portion> FillWithRows(int64_t availableHeight, bool isEmpty, int64_t bodyTop);
  std::vector<LineExtent> GetLinesOfRow(uint32_t row, bool* hasSeveral) const;
  std::optional<int64_t> GetTopOfKeptCells(uint32_t row) const;

  LayoutBlock block_;
  std::function<bool(const ParagraphLines&)> keepsTogether_;
  int64_t top_;  // top of the next portion
  int64_t printed_;
};

}  // namespace document
