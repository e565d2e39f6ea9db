// What the left button does on the canvas: selecting, dragging, inserting and numbering. A drag changes
// nothing until the button goes up.
#pragma once

#include "stencil/editing/editor.h"
#include "stencil/editing/tracker.h"

namespace stencil {

struct Modifiers {
  bool shift = false, control = false;
};

struct GridSettings {
  UnitSize step{4, 4};
  bool snaps = false;
};

class Mouse {
 public:
  explicit Mouse(Editor& editor) : editor_(editor) {}

  // None is the selection tool, which also returns after every insertion.
  std::optional<Kind> tool;
  GridSettings grid;

  // None while nothing snaps.
  std::optional<Grid> GetGrid() const;

  void Press(ZPOINT point, Modifiers keys = {});
  void MoveTo(ZPOINT point);
  // False when the template can't have the control that was drawn.
  bool Release(ZPOINT point);
  void Cancel() { drag_.reset(); }
  // Whether the properties are to be shown.
  bool DoubleClick(ZPOINT point);

  bool IsDragging() const { return drag_.has_value(); }
  // The outlines that follow the pointer.
  std::vector<ZRECT> GetDragFrames() const;
  // What the status bar tells of: the rectangle that is dragged, else the primary control, else the client
  // area. It is measured from the corner of that.
  ZRECT GetStatusRect() const;
  // The part of something selected that a press here would drag.
  HitPart GetHit(ZPOINT point) const;

 private:
  enum class Target { kDocument, kControl, kBand };
  struct Drag {
    Target target;
    DragTracker tracking;
    size_t position = 0;  // of the control
  };

  HitPart GetDocumentHandle(ZPOINT point) const;
  // Where the selected controls would come to lie.
  std::vector<CMove> GetMoves(const Drag& drag) const;

  Editor& editor_;
  std::optional<Drag> drag_;
};

}  // namespace stencil
