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
  int64_t printed = 0;  // lines that end here or above belong to earlier portions
  // Lines that begin above this are too tall for any column, and show in slices.
  int64_t sliced = std::numeric_limits<int64_t>::min();

  int64_t Height() const { return bottom - top; }
  bool Shows(int64_t lineTop, int64_t lineBottom) const {
    return lineBottom > printed && (lineBottom <= bottom || lineTop < sliced);
  }
};

// Deals one slot out to columns.
class SlotPaginator {
 public:
  SlotPaginator(Slot slot, bool keepsTogether)
      : slot_(std::move(slot)), keepsTogether_(keepsTogether), top_(slot_.top), printed_(slot_.top) {}

  bool IsDone() const { return top_ >= slot_.bottom; }
  // What goes, one below the other, into the `room` that is left of a column of that `height`. Unless the
  // slot is then done, the column is full. An empty column always gets something.
  std::vector<Portion> Fill(int64_t room, int64_t height);

 private:
  struct Extent {
    int64_t top, bottom;
  };

  Portion Take(int64_t bottom, int64_t nextTop);
  std::optional<Portion> FillWithLines(int64_t room, bool isEmpty);
  std::optional<Portion> FillWithRows(int64_t room, bool isEmpty, int64_t bodyTop);
  std::vector<Extent> LinesOfRow(uint32_t row, bool* hasSeveral) const;

  Slot slot_;
  bool keepsTogether_;
  int64_t top_;  // of the next portion
  int64_t printed_;
};

}  // namespace document
