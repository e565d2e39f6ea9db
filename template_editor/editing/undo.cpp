/*
 * Keeps a single stack of tokens, in which each entry knows where its step begins.
 */
#include "template_editor/editing/undo.h"

namespace template_editor {

void CUndo::Push(CToken token) {
  // Outside a block, an entry refers to itself and forms its own step.
  entries_.push_back({std::move(token), depth_ > 0 ? block_ : entries_.size()});
}

CToken CUndo::Pop() {
  CToken token = std::move(entries_.back().token);
  entries_.pop_back();
  return token;
}

void CUndo::BeginBlock() {
  if (depth_++ == 0) block_ = entries_.size();
}

void CUndo::EndBlock() {
  --depth_;
}

size_t CUndo::BlockCount() const {
  // If the entries have the blocks 0, 1 and 1, the latest step has 3 - 1 = 2 tokens.
  return entries_.empty() ? 0 : entries_.size() - entries_.back().block;
}

}  // namespace template_editor
