// Lists the words and values that are hits wherever they occur in a record. Words of phrases and other
// proximity operators aren't included. Their positions are stored with the records that were found.
#pragma once

#include <list>
#include <vector>

#include "engine/retrieval/query_backend.h"

namespace retrieval {

class TermNode;

// The words and values that are hits in a particular field or other item.
struct CHitListNode {
  STAVID item{};
  bool isWhole = false;  // all words and values inside the item are hits
  // If `isWhole` is set: whether words inside the item are also hits if the index contains them only as
  // ordinary text, not as words of the item.
  bool isTextIndexed = false;
  std::vector<const TermNode*> terms;

  bool IsMatch(const TermKey& key) const;
};

// The words and values that are hits, grouped by the field or other item in which they must occur. The list
// is valid until the query tree is evaluated again or destroyed.
class CHitList {
 public:
  explicit CHitList(const STAVID& textField) : textField_(textField) {}

  // Returns null if nothing in the item can be a hit. If `item` is null, returns the node for text outside of
  // all fields.
  const CHitListNode* FindNode(const STAVID* item) const;
  CHitListNode& GetOrAddNode(const Item& item);
  CHitListNode& GetTextNode();

 private:
  STAVID textField_;
  std::list<CHitListNode> nodes_;
};

}  // namespace retrieval
