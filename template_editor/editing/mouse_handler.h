// Handles the left mouse button on the canvas: selecting, dragging, inserting and numbering controls.
// Dragging changes the template only when the button is released.
#pragma once

#include "template_editor/editing/template_editor.h"
#include "template_editor/editing/tracker.h"

namespace template_editor {

struct Modifiers {
  bool shift = false, control = false;
};

struct GridSettings {
  UnitSize step{4, 4};
  bool snaps = false;
};

class MouseHandler {
 public:
  explicit MouseHandler(TemplateEditor& editor) : editor_(editor) {}

  // The current tool. nullopt means the selection tool, which becomes active again after a control has been
  // inserted.
  std::optional<Kind> tool;
  GridSettings grid;

  // Returns nullopt if "Snap to Grid" is turned off.
  std::optional<Grid> GetGrid() const;

  void PressButton(ZPOINT point, Modifiers keys = {});
  void MoveTo(ZPOINT point);
  // Returns false if the user drew a new control, but the template can't have another one of this type.
  bool Release(ZPOINT point);
  void Cancel() { drag_.reset(); }
  // Returns true if the caller should show the properties of what was double-clicked.
  bool DoubleClick(ZPOINT point);

  bool IsDragging() const { return drag_.has_value(); }
  // Returns the outlines that are shown while the user drags something.
  std::vector<ZRECT> GetDragFrames() const;
  // Returns the rectangle that the status bar shows, relative to the corner of the client area. This is the
  // rectangle that is being dragged, otherwise the primary control, otherwise the client area.
  ZRECT GetStatusRect() const;
  // Returns the part of a selected object that the user would drag from this point.
  HitPart GetDragPart(ZPOINT point) const;

 private:
  enum class Target { kDocument, kControl, kBand };
  struct Drag {
    Target target;
    DragTracker tracking;
    size_t position = 0;  // the position of the control in tab order
  };

  HitPart GetDocumentHandle(ZPOINT point) const;
  // Returns the moves that must be made so that the selected controls end up where the user has dragged them.
  std::vector<CMove> GetControlMoves(const Drag& drag) const;

  TemplateEditor& editor_;
  std::optional<Drag> drag_;
};

}  // namespace template_editor
