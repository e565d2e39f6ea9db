// Determines which lines of a page a window shows, and which of them is the current one. When the page
// changes, the current line still shows the same record at the same height in the window. The speed doesn't
// depend on the number of records.
#pragma once

#include <optional>
#include <vector>

#include "controls/rows/record_row_cache.h"

namespace controls {

// A line in view. `row` keeps all lines of its record in memory.
struct VisibleLine {
  LinePosition position;
  std::shared_ptr<const Row> row;

  const ContentsOrHitLine& operator*() const { return row->lines[position.line]; }
  const ContentsOrHitLine* operator->() const { return &**this; }
};

class ListViewport {
 public:
  // The window compares this state with the previous one to find out what to repaint.
  struct State {
    uint64_t layout = 0;   // changes whenever the lines change in any way other than scrolling
    int64_t scrolled = 0;  // number of lines by which the text has moved up
    int32_t current = 0;   // the current line, counted from the top of the window
    bool operator==(const State&) const = default;
  };

  explicit ListViewport(RecordRowCache& rows) : rows_(rows) {}

  // If the page has changed, each of the following functions first updates the view.

  State GetState();
  // Sets the number of lines that fit completely into the window. Values less than 1 count as 1.
  void SetHeight(int32_t lines);
  int32_t Height() const { return height_; }

  bool IsEmpty();
  // Reports whether all lines of the page fit into the window.
  bool ShowsAllLines();
  uint32_t CurrentRecord();
  // Returns the current line, or nullopt if the page is empty.
  std::optional<VisibleLine> Current();
  // Returns at most `count` lines, beginning at the top of the window.
  std::vector<VisibleLine> GetVisibleLines(int32_t count);

  // Makes the line that is `lineCount` further down, or further up if negative, the current one. Scrolls only
  // if that line isn't in view yet.
  void MoveByLines(int32_t lineCount);
  // Makes the first line of a record the current one. If this line isn't in view, the text scrolls so that
  // the line appears at the height in the window where the current line was before. If the index is too
  // large, the last record is used.
  void GoTo(uint32_t recordIndex);

  // These two functions convert between the current record and the position of a scroll bar that runs from 0
  // to `range`. The second one makes the record at that position the current one.
  int32_t GetScrollPosition(int32_t range);
  void SetScrollPosition(int32_t position, int32_t range);

 private:
  void ApplyPageChanges();
  void SetCurrentLine(LinePosition position);
  void FitToHeight();

  RecordRowCache& rows_;
  int32_t height_ = 1;
  LinePosition current_;
  tagTAVID currentId_ = {};
  State state_;
};

}  // namespace controls
