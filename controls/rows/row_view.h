// Which lines of a page a window shows, and which of them is the current one. The view hangs on the current
// line: when the page changes, that keeps its record and its height in the window. No work grows with the
// page.
#pragma once

#include <optional>
#include <vector>

#include "controls/rows/page_rows.h"

namespace controls {

// One line, which keeps its row alive.
struct VisibleLine {
  LinePosition position;
  std::shared_ptr<const Row> row;

  const Line& operator*() const { return row->lines[position.line]; }
  const Line* operator->() const { return &**this; }
};

class RowView {
 public:
  // What a window compares to learn what it must paint again.
  struct State {
    uint64_t layout = 0;   // changes whenever the lines are not just the former ones moved
    int64_t scrolled = 0;  // lines by which they have moved up
    int32_t current = 0;   // the current line, from the window's top
    bool operator==(const State&) const = default;
  };

  explicit RowView(PageRows& rows) : rows_(rows) {}

  // Every function first takes in what has happened to the page.

  State GetState();
  // The number of lines that fit wholly; at least one counts.
  void SetHeight(int32_t lines);
  int32_t Height() const { return height_; }

  bool IsEmpty();
  // Whether the window holds every line of the page.
  bool ShowsAllLines();
  uint32_t CurrentRecord();
  // None when the page is empty.
  std::optional<VisibleLine> Current();
  // At most so many, from the window's top.
  std::vector<VisibleLine> GetVisibleLines(int32_t count);

  // Each moves the current line, and the lines as far as it takes to show it.
  void MoveBy(int32_t lines);
  // To a record's first line: where that is shown, or else at the height of the current line. A record behind
  // the last one means that.
  void GoTo(uint32_t record);

  // The current record's place on a scroll bar from 0 to `range`, and back.
  int32_t GetScrollPosition(int32_t range);
  void SetScrollPosition(int32_t position, int32_t range);

 private:
  void ApplyPageChanges();
  void SetCurrent(LinePosition position);
  void FitToHeight();

  PageRows& rows_;
  int32_t height_ = 1;
  LinePosition current_;
  tagTAVID currentId_ = {};
  State state_;
};

}  // namespace controls
