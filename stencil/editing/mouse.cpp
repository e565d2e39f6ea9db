/*
 * Turns presses, moves and releases of the button into changes of the editor. Press either acts at
 * once, on the selection or tab order, or stores a drag in `drag_`; MoveTo only feeds that drag's
 * tracker, and Release takes it out and applies it. Moves computes the new places of controls for
 * both the preview and the release, so what is outlined is what is stored. `tool` decides whether
 * a band selects or inserts.
 */
#include "stencil/editing/mouse.h"

#include <algorithm>
#include <utility>

#include "stencil/editing/insertion.h"

namespace stencil {

std::optional<Grid> Mouse::GetGrid() const {
  if (!grid.snaps) return {};
  const Metrics& metrics = editor_.GetMetrics();
  return Grid{metrics.Origin(), {metrics.PixelsX(grid.step.cx), metrics.PixelsY(grid.step.cy)}};
}

// Only the right and bottom sides can be dragged, since ResizeDocument takes a size and no
// position.
Hit Mouse::DocumentHandleAt(ZPOINT point) const {
  if (tool || !editor_.IsDocumentSelected()) return Hit::kNothing;
  const Hit hit = CTracker(editor_.GetFrameRect()).HitTest(point);
  return hit == Hit::kRight || hit == Hit::kBottom || hit == Hit::kBottomRight ? hit : Hit::kNothing;
}

Hit Mouse::HitAt(ZPOINT point) const {
  const auto position = editor_.ControlFromPoint(point);
  if (!position || !editor_.GetControls()[*position].IsSelected()) return DocumentHandleAt(point);
  return CTracker(editor_.RectOf(*position)).HitTest(point);
}

// Modifiers come first, then tab order mode, so neither starts a drag. While the document is
// selected, its handles precede the controls, so a control lying over one doesn't block it.
void Mouse::Press(ZPOINT point, Modifiers keys) {
  const auto position = editor_.ControlFromPoint(point);
  if (keys.shift || keys.control) {
    if (tool || !position || editor_.IsOrdering()) return;
    if (keys.shift) editor_.AddToSelection(*position);
    if (keys.control) editor_.Toggle(*position);
  } else if (editor_.IsOrdering()) {
    position ? editor_.TabOrder(*position) : editor_.ToggleOrdering();
  } else if (const Hit handle = DocumentHandleAt(point); handle != Hit::kNothing) {
    drag_ = Drag{Target::kDocument, {editor_.GetDocumentRect(), handle, point, {}}};
  } else if (position && !tool) {
    // A press on a control that is already selected keeps the whole selection, so that several can
    // be dragged together.
    if (!editor_.GetControls()[*position].IsSelected()) editor_.Select(*position);
    const ZRECT rect = editor_.RectOf(*position);
    drag_ =
        Drag{Target::kControl, {rect, CTracker(rect).HitTest(point), point, {.grid = GetGrid()}}, *position};
  } else {
    editor_.SelectDocument();
    TrackingRules rules{.mayInvert = true};
    if (tool) rules.least = 0;  // a flat band asks for the usual size
    drag_ = Drag{Target::kBand, {ZRECT::At(point, {}), Hit::kBottomRight, point, rules}};
  }
}

void Mouse::MoveTo(ZPOINT point) {
  if (drag_) drag_->tracking.MoveTo(point);
}

bool Mouse::Release(ZPOINT point) {
  if (!drag_) return true;
  MoveTo(point);
  // Emptied before the editor changes, so that whatever the change calls finds no drag going on.
  const Drag drag = *std::exchange(drag_, {});
  const ZRECT rect = Normalized(drag.tracking.GetRect());
  switch (drag.target) {
    case Target::kDocument:
      editor_.ResizeDocument(rect.Size());
      break;
    case Target::kControl: {
      const UndoBlock block = editor_.Block();
      for (const CMove& move : Moves(drag)) editor_.ProcessToken(move);
      break;
    }
    case Target::kBand:
      // The tool is given up even when the insertion fails.
      if (tool) return InsertControl(editor_, *std::exchange(tool, {}), rect);
      editor_.RubberBand(rect, drag.tracking.GetPress());
      break;
  }
  return true;
}

bool Mouse::DoubleClick(ZPOINT point) {
  const auto position = editor_.ControlFromPoint(point);
  if (!editor_.IsOrdering()) {
    if (position) editor_.AddToSelection(*position);
    return true;
  }
  if (position) {
    // Numbering starts over at this control, which gets number 1.
    editor_.RestartOrdering();
    editor_.TabOrder(*position);
  }
  return false;
}

std::vector<CMove> Mouse::Moves(const Drag& drag) const {
  const UnitRect from = editor_.GetControls()[drag.position].Place();
  const UnitRect to = editor_.GetMetrics().Changed(from, drag.tracking.GetRect());
  std::vector<CMove> moves;
  if (to == from) return moves;
  for (const size_t position : editor_.GetSelected()) {
    // The others follow by the offset in units, not pixels, so rounding can't shift them against
    // each other: a drag from x 10 to 14 takes one at 50 to 54. Their sizes stay, even when the
    // drag resizes.
    const UnitRect along = editor_.GetControls()[position].Place().Moved({to.x - from.x, to.y - from.y});
    moves.push_back({position, position == drag.position ? to : along});
  }
  return moves;
}

std::vector<ZRECT> Mouse::GetDragFrames() const {
  if (!drag_ || drag_->tracking.GetRect() == drag_->tracking.GetStartRect()) return {};
  if (drag_->target != Target::kControl) return {Normalized(drag_->tracking.GetRect())};
  std::vector<ZRECT> frames;
  for (const CMove& move : Moves(*drag_)) frames.push_back(editor_.GetMetrics().ToPixels(move.place));
  return frames;
}

ZRECT Mouse::GetStatusRect() const {
  const Metrics& metrics = editor_.GetMetrics();
  const auto primary = editor_.GetPrimary();
  ZRECT rect = primary ? editor_.RectOf(*primary) : editor_.GetDocumentRect();
  if (drag_ && drag_->target == Target::kDocument) rect = drag_->tracking.GetRect();
  // Goes through units and back, so the status shows the place that a release would store.
  if (drag_ && drag_->target == Target::kControl)
    rect = metrics.ToPixels(
        metrics.Changed(editor_.GetControls()[drag_->position].Place(), drag_->tracking.GetRect()));
  return rect.Moved(-metrics.Origin().x, -metrics.Origin().y);
}

}  // namespace stencil
