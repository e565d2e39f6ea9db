// Which words and values of a record are hits by themselves, wherever they stand. Words near one another are
// not among them: the record's set says where those are.
#pragma once

#include <list>
#include <vector>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class TermNode;

// For one field or other item.
struct CHitListNode {
  STAVID item{};
  bool isWhole = false;        // everything in it is a hit
  bool isTextIndexed = false;  // so is the text inside that belongs to no field
  std::vector<const TermNode*> terms;

  bool IsMatch(const TermKey& key) const;
};

// Lives as long as the tree that gave it, and until the next evaluation.
class CHitList {
 public:
  explicit CHitList(const STAVID& textField) : textField_(textField) {}

  // Null when nothing in the item can be a hit. A null ID asks for the text outside of fields.
  const CHitListNode* FindNode(const STAVID* item) const;
  CHitListNode& GetOrAddNode(const Item& item);  // made when it is not there
  CHitListNode& GetTextNode();

 private:
  STAVID textField_;
  std::list<CHitListNode> nodes_;
};

}  // namespace retrieval
