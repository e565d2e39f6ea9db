// The editor's copy of a picture's links, and what selecting, drawing, dragging and ordering do to it. Points
// are pixels from the picture's corner.
#pragma once

#include "handlers/hypergraphic/links/region.h"

namespace handlers::hgx {

constexpr uint8_t kSelectTool = 0;  // the others are the shapes that they draw
constexpr int32_t kHandleSize = 8;

class AreaModel {
 public:
  struct Outline {
    uint8_t shape;
    ZRECT box;
    std::vector<ZPOINT> corners;  // of a polygon
    bool hasLink;
  };

  // A press becomes a drag when the mouse has moved further than `dragDistance`.
  AreaModel(Links links, ZSIZE picture, int32_t dragDistance)
      : links_(std::move(links)), saved_(links_), picture_(picture), dragDistance_(dragDistance) {}

  const Links& GetLinks() const { return links_; }
  bool IsModified() const { return links_ != saved_; }
  void MarkSaved() { saved_ = links_; }

  // As they are shown now, with what is being dragged.
  std::vector<Outline> GetOutlines() const;
  // The rectangle that holds the selected area's handles; none during a drag.
  std::optional<ZRECT> GetHandleFrame() const;
  // What a press would drag here, or what is being dragged: a code of size_handles.h.
  uint32_t FindHandleAt(ZPOINT point) const;

  // --- Tools. Choosing one gives up a drag ---

  uint8_t Tool() const { return tool_; }
  void SwitchTool(uint8_t tool);
  // The type of link that a new area is to get.
  common::LinkType LinkStyle() const { return style_; }
  void SwitchLinkStyle(common::LinkType style);

  // --- The mouse ---

  // Selects the front area that is there. Polygons cannot be selected.
  bool SelectAt(ZPOINT point);
  void Press(ZPOINT point);
  void MoveTo(ZPOINT point);
  // The button has been held for a while: from now on even the smallest move counts.
  void OnLongPress();
  // True when that has made an area, which is selected and has no link yet.
  bool Release();
  void CancelDrag() { drag_.reset(); }
  bool IsPressed() const { return drag_.has_value(); }

  // --- The selected area, of which there must be one ---

  // Its place, from the front.
  std::optional<size_t> SelectedIndex() const { return selection_; }
  const Link& SelectedLink() const { return links_[*selection_]; }
  void DeleteSelected();
  void MoveSelectedTo(size_t index);
  // It comes to the front too.
  void ReplaceSelected(Link link);

 private:
  struct Drag {
    uint32_t handle;
    ZPOINT press;
    ZRECT start, box;  // the box's edges may have crossed
    bool hasBegun;
  };

  ZRECT GetBounds(size_t index) const { return Region(links_[index], picture_).Bounds(); }
  uint32_t HitTestArea(size_t index, ZPOINT point) const;
  std::optional<size_t> FindAreaAt(ZPOINT point) const;
  // Of the selected area, where the point lies on its frame.
  std::optional<uint32_t> FindSelectedHandleAt(ZPOINT point) const;
  bool IsDrawing() const { return drag_ && tool_ != kSelectTool; }

  Links links_, saved_;
  const ZSIZE picture_;
  const int32_t dragDistance_;
  uint8_t tool_ = kSelectTool;
  common::LinkType style_ = common::LinkType::kJump;
  std::optional<size_t> selection_;
  std::optional<Drag> drag_;
};

}  // namespace handlers::hgx
