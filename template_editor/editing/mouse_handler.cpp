/*
 * Turns presses, movements and releases of the mouse button into selections and editor commands.
 * `PressButton` decides what the gesture means and stores it in `drag_`, `MoveTo` only updates its
 * tracker, and `Release` takes the drag out and applies it. `GetControlMoves` supplies both the
 * outlines and the final moves, so a control lands where its outline was shown.
 */
#include "template_editor/editing/mouse_handler.h"

#include <algorithm>
#include <utility>

#include "template_editor/editing/template_control_insertion.h"

namespace template_editor {

std::optional<Grid> MouseHandler::GetGrid() const {
  if (!grid.snaps) return {};
  const CoordinateConverter& metrics = editor_.GetCoordinateConverter();
  return Grid{metrics.GetOrigin(), {metrics.ToPixelsX(grid.step.cx), metrics.ToPixelsY(grid.step.cy)}};
}

// Only the right and bottom handles count, because a resize passes on just a size and the top left
// corner stays fixed.
HitPart MouseHandler::GetDocumentHandle(ZPOINT point) const {
  if (tool || !editor_.IsDocumentSelected()) return HitPart::kNothing;
  const HitPart hit = CTracker(editor_.GetFrameRect()).HitTest(point);
  return hit == HitPart::kRight || hit == HitPart::kBottom || hit == HitPart::kBottomRight
             ? hit
             : HitPart::kNothing;
}

HitPart MouseHandler::GetDragPart(ZPOINT point) const {
  const auto position = editor_.ControlFromPoint(point);
  if (!position || !editor_.GetControls()[*position].IsSelected()) return GetDocumentHandle(point);
  return CTracker(editor_.GetControlRect(*position)).HitTest(point);
}

void MouseHandler::PressButton(ZPOINT point, Modifiers keys) {
  const auto position = editor_.ControlFromPoint(point);
  if (keys.shift || keys.control) {
    if (tool || !position || editor_.IsSettingTabOrder()) return;
    if (keys.shift) editor_.AddToSelection(*position);
    if (keys.control) editor_.Toggle(*position);
  } else if (editor_.IsSettingTabOrder()) {
    if (position)
      editor_.TabOrder(*position);
    else
      editor_.ToggleTabOrderMode();
  } else if (const HitPart handle = GetDocumentHandle(point); handle != HitPart::kNothing) {
    drag_ = Drag{Target::kDocument, {editor_.GetDocumentRect(), handle, point, {}}};
  } else if (position && !tool) {
    // A control that is already selected keeps the whole selection, so that several controls can
    // be dragged together.
    if (!editor_.GetControls()[*position].IsSelected()) editor_.Select(*position);
    const ZRECT rect = editor_.GetControlRect(*position);
    drag_ =
        Drag{Target::kControl, {rect, CTracker(rect).HitTest(point), point, {.grid = GetGrid()}}, *position};
  } else {
    // With a tool active this is reached even over a control, so a new control can be drawn on top
    // of another.
    editor_.SelectDocument();
    TrackingRules rules{.canInvert = true};
    if (tool) rules.minSize = 0;  // allow a band without height, which stands for the default size
    drag_ = Drag{Target::kBand, {ZRECT::FromPositionAndSize(point, {}), HitPart::kBottomRight, point, rules}};
  }
}

void MouseHandler::MoveTo(ZPOINT point) {
  if (drag_) drag_->tracking.MoveTo(point);
}

bool MouseHandler::Release(ZPOINT point) {
  if (!drag_) return true;
  // The point of release counts even if no movement was reported for it.
  MoveTo(point);
  const Drag drag = *std::exchange(drag_, {});
  const ZRECT rect = Normalized(drag.tracking.GetRect());
  switch (drag.target) {
    case Target::kDocument:
      editor_.ResizeDocument(rect.Size());
      break;
    case Target::kControl: {
      const UndoBlock block = editor_.StartUndoBlock();
      for (const CMove& move : GetControlMoves(drag)) editor_.ProcessToken(move);
      break;
    }
    case Target::kBand:
      // The tool is cleared before the result is known, so the selection tool returns even if the
      // insertion fails.
      if (tool) return InsertControl(editor_, *std::exchange(tool, {}), rect);
      editor_.RubberBand(rect, drag.tracking.GetStartPoint());
      break;
  }
  return true;
}

bool MouseHandler::DoubleClick(ZPOINT point) {
  const auto position = editor_.ControlFromPoint(point);
  if (!editor_.IsSettingTabOrder()) {
    if (position) editor_.AddToSelection(*position);
    return true;
  }
  if (position) {
    // Restarting comes first so that the numbering begins again with this control.
    editor_.RestartTabOrder();
    editor_.TabOrder(*position);
  }
  return false;
}

// The dragged control gets its exact new rectangle, and the other selected ones follow its top
// left corner without changing size. If its left edge goes from 10 to 14 units, it gets narrower
// while the others shift by 4.
std::vector<CMove> MouseHandler::GetControlMoves(const Drag& drag) const {
  const UnitRect from = editor_.GetControls()[drag.position].GetUnitRect();
  const UnitRect to = editor_.GetCoordinateConverter().ToUnits(from, drag.tracking.GetRect());
  std::vector<CMove> moves;
  // A click without a real change must not produce any commands.
  if (to == from) return moves;
  for (const size_t position : editor_.GetSelectedControls()) {
    const UnitRect along =
        editor_.GetControls()[position].GetUnitRect().Moved({to.x - from.x, to.y - from.y});
    moves.push_back({position, position == drag.position ? to : along});
  }
  return moves;
}

std::vector<ZRECT> MouseHandler::GetDragFrames() const {
  if (!drag_ || drag_->tracking.GetRect() == drag_->tracking.GetStartRect()) return {};
  if (drag_->target != Target::kControl) return {Normalized(drag_->tracking.GetRect())};
  std::vector<ZRECT> frames;
  // Converts the moves back from dialog units, so that the outlines include the rounding.
  for (const CMove& move : GetControlMoves(*drag_))
    frames.push_back(editor_.GetCoordinateConverter().ToPixels(move.rect));
  return frames;
}

ZRECT MouseHandler::GetStatusRect() const {
  const CoordinateConverter& metrics = editor_.GetCoordinateConverter();
  const auto primary = editor_.GetPrimaryControl();
  ZRECT rect = primary ? editor_.GetControlRect(*primary) : editor_.GetDocumentRect();
  if (drag_ && drag_->target == Target::kDocument) rect = drag_->tracking.GetRect();
  // Shows the control under the mouse, which needn't be the primary one, rounded as it will be
  // stored.
  if (drag_ && drag_->target == Target::kControl)
    rect = metrics.ToPixels(
        metrics.ToUnits(editor_.GetControls()[drag_->position].GetUnitRect(), drag_->tracking.GetRect()));
  return rect.Moved(-metrics.GetOrigin().x, -metrics.GetOrigin().y);
}

}  // namespace template_editor
