/*
 * Moves through the entries of a tree in key order, in both directions. A position consists of a
 * held leaf, an index in it, and a state that tells entries from the two places outside the tree.
 * Moves go entry by entry, cross to a neighbouring leaf at the edge, and then pass over deletion
 * markers if only logical entries are shown. Next and Previous can return from outside the tree,
 * because they start again at the end they left.
 */
#include "engine/storage/records/btree.h"
#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_page.h"

namespace storage {

using common::Bytes;

CBPIterator::CBPIterator(const CBPlusTree& tree, Show show) : tree_(tree), show_(show) {}

CBPIterator::CBPIterator(const CBPIterator& other) : tree_(other.tree_), show_(other.show_) {
  *this = other;
}

CBPIterator& CBPIterator::operator=(const CBPIterator& other) {
  // Without this test, the release below would drop the leaf that is about to be read from
  // `other`.
  if (this == &other) return *this;
  tree_ = other.tree_;
  leaf_.Release();
  // The copy opens its own handle for the page. This uses the transaction of the new tree, so
  // `tree_` must be assigned first.
  if (other.leaf_) leaf_ = GetExistingPage(*tree_.transaction_, other.leaf_.PageNumber(), Intent::kRead);
  index_ = other.index_;
  state_ = other.state_;
  show_ = other.show_;
  return *this;
}

// Moves before the first or past the last entry of the tree.
bool CBPIterator::MovePastEnd(Direction direction) {
  // Callers return the false result directly as their own. No leaf is held while the iterator is
  // outside the tree.
  leaf_.Release();
  state_ = direction == Direction::kForward ? State::kPastLast : State::kBeforeFirst;
  return false;
}

bool CBPIterator::MoveToEntry(PageHandle leaf, size_t index) {
  leaf_ = std::move(leaf);
  index_ = index;
  state_ = State::kEntry;
  return true;
}

// Moves to the next or previous leaf. Throws an exception if that leaf doesn't refer back to this one, or if
// the keys of the two leaves aren't in order.
bool CBPIterator::MoveToNextLeaf(Direction direction) {
  bool forward = direction == Direction::kForward;
  CTransaction& transaction = *tree_.transaction_;
  // `from` reads the bytes of `leaf_`, so `leaf_` must not be replaced before the comparisons are
  // done.
  LeafPage from(leaf_.Bytes());
  uint32_t number = forward ? from.NextLeaf() : from.PreviousLeaf();
  if (!number) return MovePastEnd(direction);
  PageHandle leaf = GetExistingPage(transaction, number, Intent::kRead);
  if (GetPageKind(leaf.Bytes()) != kLeafPage) ThrowDamagedPage(transaction, leaf);
  size_t index = RunOnPage(transaction, leaf, [&] {
    LeafPage to(leaf.Bytes());
    uint32_t back = forward ? to.PreviousLeaf() : to.NextLeaf();
    // The counts must be tested before the keys are compared, because `Count() - 1` would wrap
    // around in an empty leaf.
    if (back != leaf_.PageNumber() || !to.Count() || !from.Count()) throw common::DamagedBytes();
    const LeafPage& left = forward ? from : to;
    const LeafPage& right = forward ? to : from;
    if (CompareKeys(tree_.elements_, left.Span(left.Count() - 1), right.Span(0)) >= 0)
      throw common::DamagedBytes();
    // The entry nearest to the old leaf: the first one when moving forward, the last one when
    // moving back.
    return forward ? 0 : to.Count() - 1;
  });
  return MoveToEntry(std::move(leaf), index);
}

bool CBPIterator::MoveOneEntry(Direction direction) {
  if (direction == Direction::kBack && index_) return --index_, true;
  if (direction == Direction::kForward && index_ + 1 < LeafPage(leaf_.Bytes()).Count()) return ++index_, true;
  return MoveToNextLeaf(direction);
}

bool CBPIterator::SkipDeletionMarkers(Direction direction) {
  auto onMarker = [this] {
    return RunOnPage(*tree_.transaction_, leaf_, [this] { return !LogicalExists(GetCompressed()); });
  };
  if (show_ == Show::kLogical)
    while (IsOnEntry() && onMarker()) MoveOneEntry(direction);
  return IsOnEntry();
}

bool CBPIterator::ToFirst() {
  PageHandle leaf = tree_.GetFirstLeaf();
  // An empty tree counts as passed, so Next doesn't try to start again on each call.
  if (!leaf || !LeafPage(leaf.Bytes()).Count()) return MovePastEnd(Direction::kForward);
  MoveToEntry(std::move(leaf), 0);
  return SkipDeletionMarkers(Direction::kForward);
}

bool CBPIterator::ToLast() {
  PageHandle leaf = tree_.GetLastLeaf();
  size_t count = leaf ? LeafPage(leaf.Bytes()).Count() : 0;
  if (!count) return MovePastEnd(Direction::kBack);
  MoveToEntry(std::move(leaf), count - 1);
  return SkipDeletionMarkers(Direction::kBack);
}

bool CBPIterator::Next() {
  if (IsBeforeFirst()) return ToFirst();
  if (!IsOnEntry()) return false;
  MoveOneEntry(Direction::kForward);
  return SkipDeletionMarkers(Direction::kForward);
}

bool CBPIterator::Previous() {
  if (IsPastLast()) return ToLast();
  if (!IsOnEntry()) return false;
  MoveOneEntry(Direction::kBack);
  return SkipDeletionMarkers(Direction::kBack);
}

bool CBPIterator::SkipTo(Bytes key) {
  return Seek(key, Direction::kForward);
}
bool CBPIterator::SkipBackTo(Bytes key) {
  return Seek(key, Direction::kBack);
}

// Goes to the key, or to its nearest neighbour in the given direction. If a leaf has the keys 10,
// 20 and 30, a search for 25 gives index 2: forward stops at 30, back stops at 20.
bool CBPIterator::Seek(Bytes key, Direction direction) {
  PageHandle leaf = tree_.FindLeaf(key, nullptr);
  size_t count = leaf ? LeafPage(leaf.Bytes()).Count() : 0;
  if (!count) return MovePastEnd(direction);
  LeafPage::EntryPosition place = RunOnPage(
      *tree_.transaction_, leaf, [&] { return LeafPage(leaf.Bytes()).Search(tree_.elements_, key); });
  // If the key doesn't exist, `place.index` is the index of the next entry. If it is equal to `count`, the
  // next entry is in another leaf.
  if (place.found || (place.index < count && direction == Direction::kForward)) {
    MoveToEntry(std::move(leaf), place.index);
  } else if (direction == Direction::kForward) {
    // The key is greater than the whole leaf. The last entry serves as a starting point for the
    // step into the next leaf.
    MoveToEntry(std::move(leaf), count - 1);
    MoveOneEntry(direction);
  } else if (place.index) {
    MoveToEntry(std::move(leaf), place.index - 1);
  } else {
    // The key is smaller than the whole leaf, so the step back from its first entry leads to the
    // previous leaf.
    MoveToEntry(std::move(leaf), 0);
    MoveOneEntry(direction);
  }
  SkipDeletionMarkers(direction);
  // Tells whether the key is stored at all. If its entry is a deletion marker, the result is true
  // even though the iterator has moved on to another entry.
  return place.found;
}

// The result points into the held leaf, so it must not be used after the iterator has moved to
// another leaf. It is empty outside the tree.
Bytes CBPIterator::GetCompressed() const {
  if (!IsOnEntry()) return {};
  return RunOnPage(*tree_.transaction_, leaf_, [&] { return LeafPage(leaf_.Bytes()).Span(index_); });
}

// The result is negative if the current entry comes before `key`, and positive if it comes after
// it.
int CBPIterator::CompareTo(Bytes key) const {
  return RunOnPage(*tree_.transaction_, leaf_,
                   [&] { return CompareKeys(tree_.elements_, GetCompressed(), key); });
}

}  // namespace storage
