// The five changes that can be made to a template's controls, and the stack of those that take them back. A
// position counts in tab order, from 0.
#pragma once

#include <variant>

#include "controls/templates/template_file.h"
#include "stencil/editing/metrics.h"

namespace stencil {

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
// The control changes places with the one that has this number, which counts from 1.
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
  // What is pushed between the outermost pair of these is one step.
  void BeginBlock();
  void EndBlock();
  // The tokens of the newest step; 0 when there is none.
  size_t BlockCount() const;

 private:
  struct Entry {
    CToken token;
    size_t block;  // where its step begins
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

}  // namespace stencil
