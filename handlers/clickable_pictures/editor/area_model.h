// The data of the link editor, in which users draw clickable areas on a picture. Each area has a link.
// Implements selecting, drawing, dragging and reordering the areas. Points are in pixels, relative to the
// picture's top left corner.
#pragma once

#include "handlers/clickable_pictures/links/link_region.h"

namespace handlers::hgx {

constexpr uint8_t kSelectTool = 0;  // the other tools have the value of the shape that they draw, such as
                                    // HGX_ELLIPSE
constexpr int32_t kHandleSize = 8;

class AreaModel {
 public:
  struct Outline {
    uint8_t shape;
    ZRECT box;
    std::vector<ZPOINT> corners;  // used only for polygons
    bool hasLink;
  };

  // An area is dragged only after the mouse has moved by more than `dragDistance` pixels with the button
  // pressed.
  AreaModel(Links links, ZSIZE picture, int32_t dragDistance)
      : links_(std::move(links)), saved_(links_), picture_(picture), dragDistance_(dragDistance) {}

  const Links& GetLinks() const { return links_; }
  bool IsModified() const { return links_ != saved_; }
  void MarkSaved() { saved_ = links_; }

  // Returns the areas as they are currently displayed, including the one that is being drawn or dragged.
  std::vector<Outline> GetOutlines() const;
  // Returns the rectangle that contains the resize handles of the selected area. Returns nullopt if no area
  // is selected, or if the user is currently drawing or dragging an area.
  std::optional<ZRECT> GetResizeFrame() const;
  // Returns the code of the resize handle that determines the mouse cursor. This is the handle that is being
  // dragged or, if there is none, the handle at this point. The codes are defined in resize_handles.h. Areas
  // that aren't selected have no handles, so kHandleFrame is returned anywhere on their frame. Returns
  // kHandleOutside if the point isn't on a frame, even if it is inside an area.
  uint32_t FindHandleAt(ZPOINT point) const;

  // --- Tools. Choosing a tool cancels dragging ---

  uint8_t Tool() const { return tool_; }
  void SwitchTool(uint8_t tool);
  // The type of link that new areas get.
  common::LinkType LinkStyle() const { return style_; }
  void SwitchLinkStyle(common::LinkType style);

  // --- The mouse ---

  // Selects the frontmost area at this point. Ignores polygons, which can't be selected. Returns false if no
  // other area is found.
  bool SelectAt(ZPOINT point);
  void Press(ZPOINT point);
  void MoveTo(ZPOINT point);
  // Call this after the mouse button has been held for a while. From then on, even the smallest movement
  // drags the area.
  void OnLongPress();
  // Call this when the mouse button is released. Returns true if the user has drawn a new area, which is then
  // selected and doesn't have a link yet.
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
    ZRECT start, box;  // in `box`, left and right or top and bottom may be swapped
    bool hasBegun;
  };

  ZRECT GetBounds(size_t index) const { return LinkRegion(links_[index], picture_).Bounds(); }
  uint32_t HitTestArea(size_t index, ZPOINT point) const;
  std::optional<size_t> FindAreaAt(ZPOINT point) const;
  // Returns the drag handle of the selected area at this point, or nullopt if the point is not on the area's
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
