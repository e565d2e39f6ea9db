// The editor's copy of a picture's links. Implements selecting, drawing, dragging and reordering their areas.
// Points are in pixels, relative to the picture's top left corner.
#pragma once

#include "handlers/hypergraphic/links/region.h"

namespace handlers::hgx {

constexpr uint8_t kSelectTool = 0;  // the other tools have the number of the shape that they draw
constexpr int32_t kHandleSize = 8;

class AreaModel {
 public:
  struct Outline {
    uint8_t shape;
    ZRECT box;
    std::vector<ZPOINT> corners;  // only for polygons
    bool hasLink;
  };

  // Moving the mouse with the button pressed drags an area only after more than `dragDistance` pixels.
  AreaModel(Links links, ZSIZE picture, int32_t dragDistance)
      : links_(std::move(links)), saved_(links_), picture_(picture), dragDistance_(dragDistance) {}

  const Links& GetLinks() const { return links_; }
  bool IsModified() const { return links_ != saved_; }
  void MarkSaved() { saved_ = links_; }

  // Returns the areas as they are currently displayed, including the one that is being drawn or dragged.
  std::vector<Outline> GetOutlines() const;
  // Returns the rectangle that contains the handles of the selected area. Returns nullopt if no area is
  // selected, and while the user is drawing or dragging an area.
  std::optional<ZRECT> GetResizeFrame() const;
  // Returns the handle that determines the mouse cursor: the one that is being dragged, or else the one at
  // this point. The codes are defined in size_handles.h. The entire frame of an area that isn't selected
  // counts as kHandleFrame, and the inside of all areas as kHandleOutside.
  uint32_t FindHandleAt(ZPOINT point) const;

  // --- Tools. Choosing a tool cancels dragging ---

  uint8_t Tool() const { return tool_; }
  void SwitchTool(uint8_t tool);
  // The type of link that new areas get.
  common::LinkType LinkStyle() const { return style_; }
  void SwitchLinkStyle(common::LinkType style);

  // --- The mouse ---

  // Selects the frontmost area at this point. Returns false if there is none. Polygons can't be selected.
  bool SelectAt(ZPOINT point);
  void Press(ZPOINT point);
  void MoveTo(ZPOINT point);
  // Call this after the mouse button has been held for a while. From then on, even the smallest movement
  // drags the area.
  void OnLongPress();
  // Returns true if a new area has been drawn. It is selected and doesn't have a link yet.
  bool Release();
  void CancelDrag() { drag_.reset(); }
  bool IsPressed() const { return drag_.has_value(); }

  // --- The selected area. Except for SelectedIndex, these functions require a selection ---

  // The area's position in the stacking order, where 0 is the front.
  std::optional<size_t> SelectedIndex() const { return selection_; }
  const Link& SelectedLink() const { return links_[*selection_]; }
  void DeleteSelected();
  void MoveSelectedTo(size_t index);
  // Replaces the link of the selected area, and brings the area to the front.
  void ReplaceSelected(Link link);

 private:
  struct Drag {
    uint32_t handle;
    ZPOINT press;
    ZRECT start, box;  // the edges of `box` may be reversed
    bool hasBegun;
  };

  ZRECT GetBounds(size_t index) const { return Region(links_[index], picture_).Bounds(); }
  uint32_t HitTestArea(size_t index, ZPOINT point) const;
  std::optional<size_t> FindAreaAt(ZPOINT point) const;
  // Returns the handle of the selected area at this point, or nullopt if the point is not on the area's
  // frame.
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
