// The part of the text that is in view. It is defined by the record at the top of the view, and by the
// distance from the top of this record to the top of the view.
#pragma once

#include <optional>

#include "controls/document/view/loaded_records.h"

namespace document {

// The part of the view in which a line must be after scrolling. The members are the distances of this part
// from the top and from the bottom of the view, in percent of its height.
struct Band {
  int32_t top = 0;
  int32_t bottom = 0;
};
constexpr Band kAnywhere{0, 0};
constexpr Band kUpperThird{30, 70};
constexpr Band kAtTop{0, 100};

// All distances and positions are in window coordinates.
class Viewport {
 public:
  struct Visible {
    uint32_t index;
    int64_t top;
  };

  // The text at the top of the view, or below the frozen headers there. It is used to return to the same text
  // after all lines have been broken again.
  struct Anchor {
    std::optional<uint32_t> offset;  // empty if the view starts at the top of a record
    double below = 0;                // distance in twips from the top of the line at `offset`
  };

  Viewport(LoadedRecords& records, Typesetter& typesetter) : records_(records), typesetter_(typesetter) {}

  ZSIZE Size() const { return size_; }
  int32_t Margin() const { return margin_; }
  TextAreaWidth GetTextAreaWidth() const;
  // After calling one of the following two functions, the caller must break all lines again.
  void SetSizeAndMargin(ZSIZE size, int32_t margin) { size_ = size, margin_ = margin; }
  // Sets the maximum width of the text in twips. In a wider view, the text is centered. With 0, the text
  // always fills the view.
  void SetMaxTextWidth(int32_t twips) { maxTextWidth_ = twips; }

  uint32_t TopRecord() const { return top_; }
  int64_t DistanceIntoTopRecord() const { return distance_; }
  int64_t HorizontalOrigin() const { return left_; }
  // Returns a vertical position from which callers can calculate how far the view has scrolled. It is
  // relative to the top of the record that was first in view after the last call to `JumpToRecord`.
  int64_t VerticalOrigin() const { return topOrigin_ + distance_; }
  // Returns the left edge of the text area in the window.
  int64_t TextLeft() const { return margin_ + GetTextAreaWidth().margin - left_; }
  // Returns how far the text can be scrolled to the right.
  int64_t HorizontalRange() const;
  // Returns how far the text in view extends beyond the right edge of the view.
  int64_t HiddenWidthAtRight();
  // The number of jumps. After a jump, `VerticalOrigin` can't be compared with its previous value.
  uint64_t JumpCount() const { return jumpCount_; }

  // Returns the records in view from top to bottom. There is always at least one.
  std::vector<Visible> VisibleRecords();
  // Returns the record at the vertical position `y` in the window, or the nearest one in view.
  Visible FindRecordAt(int64_t y);
  // Returns the top of a record in the window, or nothing if the record is out of view.
  std::optional<int64_t> FindTopOfRecord(uint32_t index);
  // Returns the view in the coordinates of a record whose top is at `recordTop` in the window. The margin at
  // the left of the window is ignored.
  Box GetViewInRecord(int64_t recordTop) const {
    return Box{0, 0, size_.width, size_.height}.MovedBy(left_ - GetTextAreaWidth().margin, -recordTop);
  }
  bool ShowsFrozenHeaders();

  // Scrolls, but not beyond the start or end of the text. Returns whether the view has moved.
  bool ScrollBy(int64_t dx, int64_t dy);
  // Scrolls down by `dy`, or up if it is negative. Scrolls less far if a line that is cut off at the edge of
  // the view would otherwise be cut off or covered by frozen headers after scrolling, too. Returns whether
  // the view has moved.
  bool ScrollByPage(int64_t dy) { return ScrollBy(0, LimitPageScroll(dy)); }
  // Moves the top of the view to this distance below the top of a record. The distance can be negative, or
  // larger than the height of the record.
  void MoveTo(uint32_t record, int64_t distance);
  void MoveLeftTo(int64_t left) { left_ = std::clamp<int64_t>(left, 0, HorizontalRange()); }
  // Like `MoveTo`, but for a jump to unrelated text. The whole window is then painted again instead of
  // scrolled.
  void JumpToRecord(uint32_t record, int64_t distance);
  // Scrolls as little as possible to bring the position into view, and its line into the part of the view
  // that `band` specifies.
  void RevealPosition(Position position, Band band);

  // Returns the same anchor until the view is moved. Otherwise, the text would move a little every time the
  // size of the window changes.
  Anchor GetAnchor();
  void Restore(const Anchor& anchor);
  // Call this when the index of the top record has changed. Doesn't read any records.
  void UpdateTopRecord(uint32_t index, int64_t distance) { top_ = index, distance_ = distance; }

 private:
  int64_t Height() const { return std::max(size_.height, 1); }
  // Like `FindTopOfRecord`, but also finds the records directly before and after the view.
  std::optional<int64_t> FindTopNearView(uint32_t index);
  int64_t LimitPageScroll(int64_t dy);
  // Returns the height that frozen headers cover if the view starts in the table of this line.
  int64_t GetFrozenHeight(const LineBox& line) const;
  void ClampToText();
  int64_t GetBottom(uint32_t index);
  void ScrollHorizontallyTo(const LineBox& line, double x);

  LoadedRecords& records_;
  Typesetter& typesetter_;
  ZSIZE size_;
  int32_t margin_ = 0;
  int32_t maxTextWidth_ = 0;
  int64_t left_ = 0;
  uint32_t top_ = 0;
  int64_t distance_ = 0;
  int64_t topOrigin_ = 0;
  uint64_t jumpCount_ = 0;
  std::optional<Anchor> anchor_;
};

}  // namespace document
