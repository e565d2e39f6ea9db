// A template that is being edited: its controls in tab order, what is selected, and the way back. Every
// change of a control is a token that passes through `ProcessToken`.
#pragma once

#include <functional>

#include "controls/templates/control_kinds.h"
#include "stencil/editing/undo.h"

namespace stencil {

using templates::CDlgItem;
using templates::Kind;

// While any control is selected, exactly one is the primary one.
enum class Selection { kNone, kSelected, kPrimary };

struct CControl {
  CDlgItem item;
  Kind kind;
  Selection selection = Selection::kNone;

  bool IsSelected() const { return selection != Selection::kNone; }
  UnitRect GetUnitRect() const { return {item.x, item.y, item.cx, item.cy}; }
};

class Editor {
 public:
  // `modified` hears of every change that a file would show.
  explicit Editor(
      const Metrics& metrics, std::function<void()> onModified = [] {});

  // For a new editor. It answers how many items were left out because they are of no known kind.
  size_t Load(const templates::TemplateFile& file);
  // Without encoded texts.
  templates::TemplateFile ToTemplateFile() const;

  // --- The dialog. These changes can't be undone ---

  const templates::CDlgHdr& GetHeader() const { return header_; }
  const std::string& GetQuery() const { return query_; }
  const std::string& GetHelp() const { return help_; }
  void SetCaption(std::string caption);
  void SetQuery(std::string query);
  void SetHelp(std::string help);
  // Only a length that differs from that of `GetDocumentRect` is converted.
  void ResizeDocument(ZSIZE pixels);

  // --- On the canvas ---

  const Metrics& GetMetrics() const { return metrics_; }
  ZRECT GetDocumentRect() const;  // the client area
  ZRECT GetCaptionRect() const;
  ZRECT GetFrameRect() const;  // both, with the line around them
  ZRECT GetControlRect(size_t position) const { return metrics_.ToPixels(controls_[position].GetUnitRect()); }
  // Borders count. The primary control comes first, then the others in tab order; but the inside of a group
  // box comes after all that it frames.
  std::optional<size_t> ControlFromPoint(ZPOINT point) const;

  // --- Controls ---

  const std::vector<CControl>& GetControls() const { return controls_; }
  size_t Count(Kind kind) const;

  // Carries it out and records the way back. False for an item of no known kind, or one too many for a file.
  bool ProcessToken(const CToken& token);
  void Move(size_t position, const ZRECT& newRect);
  void Delete();  // what is selected
  // All that is done while it lives is one step.
  [[nodiscard]] UndoBlock StartUndoBlock() { return UndoBlock(undo_); }
  bool CanUndo() const { return !IsSettingTabOrder() && undo_.BlockCount() > 0; }
  void Undo();

  // --- Selection ---

  std::vector<size_t> GetSelected() const;
  std::optional<size_t> GetPrimary() const;
  bool IsDocumentSelected() const { return !IsSettingTabOrder() && !GetPrimary(); }
  void SelectDocument();
  void Select(size_t position);  // alone
  void AddToSelection(size_t position);
  void Toggle(size_t position);
  void SelectAll();
  // Selects what the band touches. The control nearest to `start` becomes the primary one.
  void RubberBand(const ZRECT& band, ZPOINT start);
  // One on or back in tab order, with the dialog itself between the last and the first.
  void SelectNext(int step);

  // --- Tab order. All that is done in one spell of this mode is one step ---

  bool IsSettingTabOrder() const { return nextTabNumber_.has_value(); }
  void ToggleTabOrderMode();
  void RestartTabOrder() { nextTabNumber_ = 1; }
  // Gives the control the next number.
  void TabOrder(size_t position);

 private:
  // Each answers its inverse.
  CToken Apply(const CInsert& token);
  CToken Apply(const CRemove& token);
  CToken Apply(const CMove& token);
  CToken Apply(const CTab& token);
  CToken Apply(const CProperty& token);
  CToken ApplyToken(const CToken& token);
  void EnsurePrimary();

  Metrics metrics_;
  std::function<void()> onModified_;
  templates::CDlgHdr header_;
  std::string query_, help_;
  std::vector<CControl> controls_;
  CUndo undo_;
  std::optional<size_t> nextTabNumber_;
};

}  // namespace stencil
