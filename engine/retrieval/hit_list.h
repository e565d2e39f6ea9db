// Which words and values of a record are hits by themselves, wherever they stand. Words near one another are
// not among them: the record's set says where those are.
#pragma once

#include <list>
#include <vector>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class LeafNode;

// For one field or other item.
struct CHitListNode {
  STAVID item{};
  bool isWhole = false;        // everything in it is a hit
  bool isTextIndexed = false;  // ... and so is the text inside that belongs to no field
  std::vector<const LeafNode*> terms;

  bool IsMatch(const TermKey& key) const;
};

// Lives as long as the tree that it was made from, and is only read.
class CHitList {
 public:
  explicit CHitList(const STAVID& textField) : textField_(textField) {}

  const CHitListNode* FindNode(const STAVID* item) const;  // null asks for the text field
  CHitListNode& GetNode(const STAVID& item);               // made when it is not there
  const STAVID& GetTextField() const { return textField_; }

 private:
  STAVID textField_;
  std::list<CHitListNode> nodes_;
};

}  // namespace retrieval
