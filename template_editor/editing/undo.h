// The five changes that can be made to the controls of a template, and the undo history, which consists of
// such changes, too. Positions are indexes in tab order.
#pragma once

#include <variant>

#include "controls/templates/query_template_file.h"
#include "template_editor/editing/coordinate_converter.h"

namespace template_editor {

struct CInsert {
  size_t position;
  templates::CDlgItem item;
};
struct CRemove {
  size_t position;
};
struct CMove {
  size_t position;
  UnitRect rect;
};
// Swaps the control at `position` with the one that has this number in the tab order. Numbers start at 1,
// unlike positions.
struct CTab {
  size_t position, number;
};
struct CProperty {
  size_t position;
  uint32_t style;
  std::string text;
};
using CToken = std::variant<CInsert, CRemove, CMove, CTab, CProperty>;

class CUndo {
 public:
  void Push(CToken token);
  CToken Pop();
  // All tokens that are pushed between these two calls are undone in a single step. Pairs of calls can be
  // nested; only the outermost pair counts.
  void BeginBlock();
  void EndBlock();
  // Returns the number of tokens in the latest step, or 0 if there is nothing to undo.
  size_t BlockCount() const;

 private:
  struct Entry {
    CToken token;
    size_t block;  // index of the first entry that is undone in the same step
  };

  std::vector<Entry> entries_;
  int depth_ = 0;
  size_t block_ = 0;
};

class UndoBlock {
 public:
  explicit UndoBlock(CUndo& undo) : undo_(undo) { undo_.BeginBlock(); }
  ~UndoBlock() { undo_.EndBlock(); }
  UndoBlock(const UndoBlock&) = delete;
  UndoBlock& operator=(const UndoBlock&) = delete;

 private:
  CUndo& undo_;
};

}  // namespace template_editor
