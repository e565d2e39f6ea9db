// Finds a joined word such as "UTF8", and also text in which its parts are separate words, as in "UTF 8".
#pragma once

#include <string>

#include "engine/retrieval/or_node.h"

namespace retrieval {

// The operands are the spellings of the joined word, and a phrase that consists of its parts.
class JoinedWordNode final : public OrNode {
 public:
  JoinedWordNode(std::string typedWord, int displayId) : OrNode(displayId), text_(std::move(typedWord)) {}

 protected:
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
  std::string GetParameter() const override { return GetNameParameter(); }
  std::string GetOperandText() const override { return Escape(text_); }

 private:
  const std::string text_;
};

}  // namespace retrieval
