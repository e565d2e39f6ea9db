// The editor for a query template: its controls in tab order, the selection, and the undo history. Every
// change to a control is represented by a token and made by `ProcessToken`.
#pragma once

#include <functional>

#include "controls/templates/control_kinds.h"
#include "template_editor/editing/undo.h"

namespace template_editor {

using templates::CDlgItem;
using templates::Kind;

// If any controls are selected, exactly one of them is the primary control. For example, the others can be
// aligned with it.
enum class Selection { kNone, kSelected, kPrimary };

struct CControl {
  CDlgItem item;
  Kind kind;
  Selection selection = Selection::kNone;

  bool IsSelected() const { return selection != Selection::kNone; }
  UnitRect GetUnitRect() const { return {item.x, item.y, item.cx, item.cy}; }
};

class TemplateEditor {
 public:
  // `onModified` is called after every change that affects the saved file.
  explicit TemplateEditor(
      const CoordinateConverter& metrics, std::function<void()> onModified = [] {});

  // Loads a template. Call this only once, for a new editor. Returns the number of items that were left out
  // because their type is unknown.
  size_t Load(const templates::QueryTemplateFile& file);
  // Returns the template as it is stored in a file, except for the encoded form of its queries, which the
  // document adds.
  templates::QueryTemplateFile ToTemplateFile() const;

  // --- Properties of the dialog. These changes can't be undone ---

  const templates::CDlgHdr& GetHeader() const { return header_; }
  const std::string& GetQuery() const { return query_; }
  const std::string& GetHelp() const { return help_; }
  void SetCaption(std::string caption);
  void SetQuery(std::string query);
  void SetHelp(std::string help);
  // Resizes the dialog. If the width or height in pixels stays the same, its exact value in dialog units
  // doesn't change, either.
  void ResizeDocument(ZSIZE pixels);

  // --- Positions on the canvas, in pixels ---

  const CoordinateConverter& GetCoordinateConverter() const { return metrics_; }
  ZRECT GetDocumentRect() const;  // the client area of the dialog
  ZRECT GetCaptionRect() const;
  ZRECT GetFrameRect() const;  // the client area and the caption bar, including the line around them
  ZRECT GetControlRect(size_t position) const { return metrics_.ToPixels(controls_[position].GetUnitRect()); }
  // Returns the control at this point. The border with the handles is part of the control. If several
  // controls overlap, returns the primary control if it is one of them, and otherwise the first one in tab
  // order. The inside of a group box counts only if there is no other control at this point.
  std::optional<size_t> ControlFromPoint(ZPOINT point) const;

  // --- Controls ---

  const std::vector<CControl>& GetControls() const { return controls_; }
  size_t Count(Kind kind) const;

  // Makes a change and stores how to undo it. Returns false if the type of an inserted item is unknown, or if
  // a file can't hold more items.
  bool ProcessToken(const CToken& token);
  void Move(size_t position, const ZRECT& newRect);
  void Delete();  // deletes the selected controls
  // All changes during the lifetime of the returned object are undone in a single step.
  [[nodiscard]] UndoBlock StartUndoBlock() { return UndoBlock(undo_); }
  bool CanUndo() const { return !IsSettingTabOrder() && undo_.BlockCount() > 0; }
  void Undo();

  // --- Selection ---

  std::vector<size_t> GetSelectedControls() const;
  std::optional<size_t> GetPrimaryControl() const;
  bool IsDocumentSelected() const { return !IsSettingTabOrder() && !GetPrimaryControl(); }
  void SelectDocument();
  void Select(size_t position);  // selects only this control
  void AddToSelection(size_t position);
  void Toggle(size_t position);
  void SelectAll();
  // Selects all controls that intersect the rubber band. The control nearest to `start` becomes the primary
  // one.
  void RubberBand(const ZRECT& band, ZPOINT start);
  // Selects the next control in tab order, or the previous one if `direction` is -1. Between the last and the
  // first control, the dialog itself is selected.
  void SelectNextControl(int direction);

  // --- Tab order mode. All changes until the mode ends are undone in a single step ---

  bool IsSettingTabOrder() const { return nextTabNumber_.has_value(); }
  void ToggleTabOrderMode();
  void RestartTabOrder() { nextTabNumber_ = 1; }
  // Assigns the next number in the tab order to this control.
  void TabOrder(size_t position);

 private:
  // These functions make a change and return the token that undoes it.
  CToken Apply(const CInsert& token);
  CToken Apply(const CRemove& token);
  CToken Apply(const CMove& token);
  CToken Apply(const CTab& token);
  CToken Apply(const CProperty& token);
  CToken ApplyToken(const CToken& token);
  void EnsurePrimaryControl();

  CoordinateConverter metrics_;
  std::function<void()> onModified_;
  templates::CDlgHdr header_;
  std::string query_, help_;
  std::vector<CControl> controls_;
  CUndo undo_;
  std::optional<size_t> nextTabNumber_;
};

}  // namespace template_editor
