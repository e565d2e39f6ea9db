/*
 * Keeps two lists of limited length and runs an entry's callback to show its position again. A
 * step back or forward picks the nearest entry that has the needed callback, runs it, and moves
 * the position only afterwards.
 */
#include "reader/view/history/navigation_history.h"

#include <algorithm>

namespace reader {
namespace {

template <class Node>
std::shared_ptr<Node> Own(Node* node) {
  return {node, [](Node* dropped) {
            if (dropped->pfnFree) dropped->pfnFree(dropped);
          }};
}

}  // namespace

void History::Add(tagKXHISTORYNODEA* node) {
  entries_.push_back(Own(node));
  if (entries_.size() > kMaxTrailLength) entries_.pop_front();
}

// Taking the entry by value keeps it alive if its callback drops it from the list. In that case
// the erase finds nothing, and the entry isn't added again.
int32_t History::GoToEntry(Entry entry) {
  const int32_t result = entry->pfnDo ? entry->pfnDo(entry.get()) : -1;
  if (std::erase(entries_, entry) > 0) entries_.push_back(entry);
  return result;
}

void BackForwardList::Add(tagKXBACKTRACKNODE* node) {
  entries_.resize(position_);
  entries_.push_back(Own(node));
  if (entries_.size() > kMaxTrailLength) entries_.pop_front();
  // An entry without `pfnGoBack` belongs to a step that leads from this view to another window. The current
  // position stays before such an entry, because only Go Forward can use it.
  position_ = entries_.size() - (node->pfnGoBack ? 0 : 1);
}

int32_t BackForwardList::GoBack() {
  const Entry entry = Previous();
  const int32_t result = entry ? entry->pfnGoBack(entry.get()) : kNoEntry;
  // Going back through the entry at index 2 sets the position to 2, so Next starts its search
  // there. Going forward through it sets 3.
  if (result == kMoved) MoveTo(entry, 0);
  return result;
}

int32_t BackForwardList::GoForward() {
  const Entry entry = Next();
  const int32_t result = entry ? entry->pfnGoForward(entry.get()) : kNoEntry;
  if (result == kMoved) MoveTo(entry, 1);
  return result;
}

BackForwardList::Entry BackForwardList::Previous() const {
  for (size_t i = position_; i-- > 0;) {
    if (entries_[i]->pfnGoBack) return entries_[i];
  }
  return nullptr;
}

BackForwardList::Entry BackForwardList::Next() const {
  for (size_t i = position_; i < entries_.size(); ++i) {
    if (entries_[i]->pfnGoForward) return entries_[i];
  }
  return nullptr;
}

// Searches for the entry again because its callback may have shifted the indexes. If the entry is
// gone, the position stays.
void BackForwardList::MoveTo(const Entry& entry, size_t newPosition) {
  const auto found = std::ranges::find(entries_, entry);
  if (found != entries_.end()) position_ = static_cast<size_t>(found - entries_.begin()) + newPosition;
}

}  // namespace reader
