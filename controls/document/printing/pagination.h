// Where columns end. It needs no device: the outcome is what part of a record stands where.
//
// Heights are the layout's, from the top of the record.
#pragma once

#include <limits>

#include "controls/document/layout/record_layout.h"

namespace document {

// A part of a slot that stands in one column. The lines of neighbouring cells need not end together, so the
// portions of a split row overlap, and a line is printed in the one that answers for its bottom.
struct Portion {
  int64_t top = 0;
  int64_t bottom = 0;
  int64_t printedBottom = 0;  // lines that end here or above belong to earlier portions
  // Lines that begin above this are too tall for any column, and show in slices.
  int64_t slicedBottom = std::numeric_limits<int64_t>::min();

  int64_t Height() const { return bottom - top; }
  bool ShowsLine(int64_t lineTop, int64_t lineBottom) const {
    return lineBottom > printedBottom && (lineBottom <= bottom || lineTop < slicedBottom);
  }
};

// Deals one slot out to columns.
class BlockPaginator {
 public:
  BlockPaginator(LayoutBlock block, bool keepTogether)
      : block_(std::move(block)), keepTogether_(keepTogether), top_(block_.top), printed_(block_.top) {}

  bool IsDone() const { return top_ >= block_.bottom; }
  // What goes, one below the other, into the `room` that is left of a column of that `height`. Unless the
  // slot is then done, the column is full. An empty column always gets something.
  std::vector<Portion> FillColumn(int64_t availableHeight, int64_t columnHeight);

 private:
  struct LineExtent {
    int64_t top, bottom;
  };

  Portion TakePortion(int64_t bottom, int64_t nextTop);
  std::optional<Portion> FillWithLines(int64_t availableHeight, bool isEmpty);
  std::optional<Portion> FillWithRows(int64_t availableHeight, bool isEmpty, int64_t bodyTop);
  std::vector<LineExtent> GetLinesOfRow(uint32_t row, bool* hasSeveral) const;

  LayoutBlock block_;
  bool keepTogether_;
  int64_t top_;  // of the next portion
  int64_t printed_;
};

}  // namespace document
