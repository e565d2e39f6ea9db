/*
 * Keeps one node for each item that can have hits. A node is created when it is first requested,
 * and later requests find it again by comparing item IDs one after another. Ordinary text has a
 * node too, under the ID of the text field.
 */
#include "engine/retrieval/hit_list.h"

#include <algorithm>

#include "engine/retrieval/term_node.h"

namespace retrieval {

bool CHitListNode::IsMatch(const TermKey& key) const {
  return std::any_of(terms.begin(), terms.end(),
                     [&](const TermNode* term) { return term->MatchesTerm(key); });
}

const CHitListNode* CHitList::FindNode(const STAVID* item) const {
  const STAVID& id = item ? *item : textField_;
  const auto node = std::find_if(nodes_.begin(), nodes_.end(), [&](auto& node) { return node.item == id; });
  return node == nodes_.end() ? nullptr : &*node;
}

CHitListNode& CHitList::GetOrAddNode(const Item& item) {
  if (const CHitListNode* node = FindNode(&item.id)) return const_cast<CHitListNode&>(*node);
  // A std::list doesn't move its elements, so references returned earlier remain valid when nodes
  // are added.
  nodes_.push_back({.item = item.id, .isTextIndexed = item.HasFieldTags()});
  return nodes_.back();
}

CHitListNode& CHitList::GetTextNode() {
  return GetOrAddNode({.id = textField_});
}

}  // namespace retrieval
