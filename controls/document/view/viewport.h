// Which part of the text is in view: a record, and the distance from its top to the top of the view.
#pragma once

#include <optional>

#include "controls/document/view/loaded_records.h"

namespace document {

// Where in the view a line may stand, in percent of its height from the top and from the bottom.
struct Band {
  int32_t top = 0;
  int32_t bottom = 0;
};
constexpr Band kAnywhere{0, 0};
constexpr Band kUpperThird{30, 70};
constexpr Band kAtTop{0, 100};

// Lengths and places are the window's.
class Viewport {
 public:
  struct Visible {
    uint32_t index;
    int64_t top;
  };

  // The text at the top of the view, by which it finds its place when lines are broken anew.
  struct Anchor {
    std::optional<uint32_t> offset;  // none for the record's very top
    double below = 0;                // twips from that line's top
  };

  Viewport(LoadedRecords& records, Typesetter& typesetter) : records_(records), typesetter_(typesetter) {}

  ZSIZE Size() const { return size_; }
  int32_t Margin() const { return margin_; }
  TextAreaWidth GetTextArea() const;
  // The lines are to be broken anew after these two.
  void SetSizeAndMargin(ZSIZE size, int32_t margin) { size_ = size, margin_ = margin; }
  // Twips. A wider view has its text in the middle; 0 lets that fill every view.
  void SetMaxTextWidth(int32_t twips) { maxTextWidth_ = twips; }

  uint32_t TopRecord() const { return top_; }
  int64_t TopDistance() const { return distance_; }
  int64_t Left() const { return left_; }
  // From the top of the record that was at the top after the last leap.
  int64_t VerticalOrigin() const { return topOrigin_ + distance_; }
  // Of the text area in the window.
  int64_t TextLeft() const { return margin_ + GetTextArea().margin - left_; }
  // How far right the text can be scrolled.
  int64_t HorizontalRange() const;
  // How far something in view reaches out of it at the right.
  int64_t HiddenWidthAtRight();
  // Counts the moves that no change of the origin describes.
  uint64_t JumpCount() const { return jumpCount_; }

  // From the top down; never empty.
  std::vector<Visible> VisibleRecords();
  // The same for one point; the nearest record for one outside.
  Visible FindRecordAt(int64_t y);
  // Nothing for a record out of view.
  std::optional<int64_t> FindTop(uint32_t index);
  // The view in the coordinates of a record whose top is there, as if the text had no margin.
  Box GetViewInRecord(int64_t recordTop) const {
    return Box{0, 0, size_.width, size_.height}.MovedBy(left_ - GetTextArea().margin, -recordTop);
  }
  bool ShowsFrozenHeaders();

  // The view never goes beyond either end of the text. Returns whether it moved.
  bool ScrollBy(int64_t dx, int64_t dy);
  // The distance may lead into other records.
  void MoveTo(uint32_t record, int64_t distance);
  void MoveLeftTo(int64_t left) { left_ = std::clamp<int64_t>(left, 0, HorizontalRange()); }
  // As MoveTo, when nothing of what was in view counts any more.
  void JumpTo(uint32_t record, int64_t distance);
  // The least move that brings the line into the band, and the place along it into view.
  void RevealPosition(Position position, Band band);

  // It stays the same until the view is moved, so that one resize after another does not creep.
  Anchor GetAnchor();
  void Restore(const Anchor& anchor);
  // The top record has another number now. Nothing is read.
  void UpdateTopRecord(uint32_t index, int64_t distance) { top_ = index, distance_ = distance; }

 private:
  int64_t Height() const { return std::max(size_.height, 1); }
  // The same as TopOf, and also for the records next to the view.
  std::optional<int64_t> FindTopNearView(uint32_t index);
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
