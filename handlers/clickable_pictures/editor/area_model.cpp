/*
 * Turns mouse input on the picture into changes to a list of links, whose order is also the
 * stacking order. `Press` starts a drag, `MoveTo` changes only the box of that drag, and `Release`
 * converts the box to relative points and stores them in the link. Until then the links are
 * untouched, so dropping the drag is enough to cancel it. Whether a drag draws a new area or
 * changes the selected one depends on the current tool, so the tool must not change while a drag
 * is in progress.
 */
#include "handlers/clickable_pictures/editor/area_model.h"

#include <utility>

#include "controls/handles/resize_handles.h"

namespace handlers::hgx {
namespace {

using namespace controls;

ZRECT Normalized(const ZRECT& box) {
  return {std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
          std::max(box.top, box.bottom)};
}

ZRECT FrameAround(const ZRECT& box) {
  // Extends the box by 4 pixels on each side, so that the handles are centred on its edges. A box
  // from 10 to 50 gets a frame from 6 to 54.
  return box.Inflated(kHandleSize / 2, kHandleSize / 2);
}

}  // namespace

std::vector<AreaModel::Outline> AreaModel::GetOutlines() const {
  std::vector<Outline> outlines;
  for (const Link& link : links_) {
    const LinkRegion region(link, picture_);
    outlines.push_back({link.shape, region.Bounds(), region.Points(), !link.typeName.empty()});
  }
  // An area being drawn isn't in `links_` yet, so it is appended, without a link. Any other drag
  // has a selection, because `Press` starts it only on a selected area.
  if (IsDrawing())
    outlines.push_back({tool_, Normalized(drag_->box)});
  else if (drag_)
    outlines[*selection_].box = Normalized(drag_->box);
  return outlines;
}

std::optional<ZRECT> AreaModel::GetResizeFrame() const {
  // A press that hasn't turned into a drag yet keeps the frame, so a simple click doesn't make it
  // disappear.
  if (!selection_ || (drag_ && drag_->hasBegun)) return std::nullopt;
  return FrameAround(GetBounds(*selection_));
}

uint32_t AreaModel::HitTestArea(size_t index, ZPOINT point) const {
  // This makes polygons unreachable for every search below, and therefore impossible to select or
  // drag with the mouse.
  if (links_[index].shape == HGX_POLYGON) return kHandleOutside;
  return SizeHandles_HitTest(FrameAround(GetBounds(index)), kHandleSize, point);
}

std::optional<size_t> AreaModel::FindAreaAt(ZPOINT point) const {
  // Index 0 is the front, so the first hit is the frontmost area.
  for (size_t index = 0; index < links_.size(); ++index)
    if (HitTestArea(index, point) != kHandleOutside) return index;
  return std::nullopt;
}

std::optional<uint32_t> AreaModel::FindSelectedHandleAt(ZPOINT point) const {
  const uint32_t hit = selection_ ? HitTestArea(*selection_, point) : kHandleOutside;
  return hit == kHandleOutside || hit == kHandleInside ? std::nullopt : std::optional(hit);
}

uint32_t AreaModel::FindHandleAt(ZPOINT point) const {
  // The handle stays the same during a drag, even if the pointer leaves the frame.
  if (drag_) return drag_->handle;
  if (const auto own = FindSelectedHandleAt(point)) return *own;
  for (size_t index = 0; index < links_.size(); ++index)
    if (const uint32_t hit = HitTestArea(index, point); hit != kHandleOutside && hit != kHandleInside)
      return kHandleFrame;
  return kHandleOutside;
}

void AreaModel::SwitchTool(uint8_t tool) {
  // Must come first: with a drawing tool set, `IsDrawing` would take an unfinished move of an
  // existing area for a new one.
  CancelDrag();
  tool_ = tool;
}

void AreaModel::SwitchLinkStyle(common::LinkType style) {
  // The selection tool can't draw, so it gives way to the rectangle. A drawing tool that is
  // already chosen is kept.
  SwitchTool(tool_ == kSelectTool ? uint8_t{HGX_RECTANGLE} : tool_);
  style_ = style;
}

bool AreaModel::SelectAt(ZPOINT point) {
  const std::optional<size_t> area = FindAreaAt(point);
  if (area) selection_ = area;
  return area.has_value();
}

void AreaModel::Press(ZPOINT point) {
  if (tool_ != kSelectTool) {
    // Starts with an empty box whose bottom right corner follows the mouse. The drag has begun at
    // once, so the drag distance doesn't apply to drawing.
    drag_ = {kHandleBottom | kHandleRight, point, ZRECT::FromPositionAndSize(point, {}),
             ZRECT::FromPositionAndSize(point, {}), true};
  } else if (const auto own = FindSelectedHandleAt(point); own || SelectAt(point)) {
    // The handles of the selected area are tested before `SelectAt`, so they can be grabbed even
    // where another area covers them. Otherwise the area found is selected and moved as a whole. A
    // press that hits nothing keeps the selection and starts no drag.
    drag_ = {own.value_or(kHandleFrame), point, GetBounds(*selection_), GetBounds(*selection_), false};
  }
}

void AreaModel::MoveTo(ZPOINT point) {
  if (!drag_) return;
  // Keep a part of the area inside the picture, so that the user can still reach it.
  point = {std::clamp(point.x, 0, picture_.width + 1), std::clamp(point.y, 0, picture_.height + 1)};
  const ZPOINT way = point - drag_->press;
  // Once begun, a drag stays begun, even if the mouse returns to where it was pressed. With a
  // distance of 4, a movement of 4 pixels isn't enough, but 5 are.
  drag_->hasBegun |= std::max(std::abs(way.x), std::abs(way.y)) > dragDistance_;
  if (!drag_->hasBegun) return;
  ZRECT& box = drag_->box;
  // Calculated from the box at the start of the drag, so repeated calls don't add up.
  if (drag_->handle == kHandleFrame) box = drag_->start.Moved(way.x, way.y);
  if (drag_->handle & kHandleTop) box.top = point.y;
  if (drag_->handle & kHandleBottom) box.bottom = point.y;
  if (drag_->handle & kHandleLeft) box.left = point.x;
  if (drag_->handle & kHandleRight) box.right = point.x;
}

void AreaModel::OnLongPress() {
  if (drag_) drag_->hasBegun = true;
}

bool AreaModel::Release() {
  // Must be read before `drag_` is cleared, because `IsDrawing` depends on it.
  const bool isNew = IsDrawing();
  const std::optional<Drag> drag = std::exchange(drag_, std::nullopt);
  const ZRECT box = drag ? Normalized(drag->box) : ZRECT{};
  // Discard empty areas, because nobody could click them.
  if (box.IsEmpty() || box == drag->start) return false;
  if (isNew) {
    // The new area goes to the front, and the tool returns to selecting, so each choice of a tool
    // draws one area.
    links_.insert(links_.begin(), {.shape = std::exchange(tool_, kSelectTool)});
    selection_ = 0;
  }
  Link& link = links_[*selection_];
  // The pixels must be calculated before the points are taken out of the link. For a new area,
  // `old` is empty and the loop below does nothing.
  const std::vector<ZPOINT> oldPixels = LinkRegion(link, picture_).Points(),
                            old = std::exchange(link.points, {});
  for (const ZPOINT pixel : {box.TopLeft(), ZPOINT{box.right, box.bottom}}) {
    ZPOINT& point = link.points.emplace_back(ToRelativePoint(pixel, picture_));
    // Edges that weren't moved keep their exact relative position. Converting it to pixels and back could
    // change it slightly.
    for (size_t corner = 0; corner < old.size(); ++corner) {
      // Both old corners are compared, because an edge can change sides. If the left edge of an
      // area from 10 to 50 is dragged to 80, the new left edge is the old right one at 50.
      if (oldPixels[corner].x == pixel.x) point.x = old[corner].x;
      if (oldPixels[corner].y == pixel.y) point.y = old[corner].y;
    }
  }
  return isNew;
}

void AreaModel::DeleteSelected() {
  CancelDrag();
  links_.erase(links_.begin() + *selection_);
  selection_.reset();
}

void AreaModel::MoveSelectedTo(size_t index) {
  // A copy, because deleting the link invalidates the reference. `index` counts positions after
  // the removal: of three areas, index 2 is the back.
  Link link = SelectedLink();
  DeleteSelected();
  links_.insert(links_.begin() + index, std::move(link));
  selection_ = index;
}

void AreaModel::ReplaceSelected(Link link) {
  links_[*selection_] = std::move(link);
  MoveSelectedTo(0);
}

}  // namespace handlers::hgx
