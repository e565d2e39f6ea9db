#include "engine/storage/records/btree.h"
#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/damage.h"
#include "engine/storage/records/record_page.h"

namespace storage {

using common::Bytes;

CBPIterator::CBPIterator(const CBPlusTree& tree, Show show) : tree_(tree), show_(show) {}

CBPIterator::CBPIterator(const CBPIterator& other) : tree_(other.tree_), show_(other.show_) {
  *this = other;
}

CBPIterator& CBPIterator::operator=(const CBPIterator& other) {
  if (this == &other) return *this;
  tree_ = other.tree_;
  leaf_.Release();
  if (other.leaf_) leaf_ = TakePage(*tree_.transaction_, other.leaf_.Number(), Intent::kRead);
  index_ = other.index_;
  place_ = other.place_;
  show_ = other.show_;
  return *this;
}

// Off either end of the tree.
bool CBPIterator::Leave(Way way) {
  leaf_.Release();
  place_ = way == Way::kForward ? Place::kPastLast : Place::kBeforeFirst;
  return false;
}

bool CBPIterator::StandOn(PageHandle leaf, size_t index) {
  leaf_ = std::move(leaf);
  index_ = index;
  place_ = Place::kEntry;
  return true;
}

// The neighbouring leaf must name this one, and its keys must lie on the right side of this one's.
bool CBPIterator::StepToLeaf(Way way) {
  bool forward = way == Way::kForward;
  CTransaction& transaction = *tree_.transaction_;
  LeafPage from(leaf_.Bytes());
  uint32_t number = forward ? from.NextLeaf() : from.PreviousLeaf();
  if (!number) return Leave(way);
  PageHandle leaf = TakePage(transaction, number, Intent::kRead);
  if (KindOfPage(leaf.Bytes()) != kLeafPage) ThrowDamaged(transaction, leaf);
  size_t index = OnPage(transaction, leaf, [&] {
    LeafPage to(leaf.Bytes());
    uint32_t back = forward ? to.PreviousLeaf() : to.NextLeaf();
    if (back != leaf_.Number() || !to.Count() || !from.Count()) throw common::DamagedBytes();
    const LeafPage& left = forward ? from : to;
    const LeafPage& right = forward ? to : from;
    if (CompareKeys(tree_.elements_, left.Span(left.Count() - 1), right.Span(0)) >= 0)
      throw common::DamagedBytes();
    return forward ? 0 : to.Count() - 1;
  });
  return StandOn(std::move(leaf), index);
}

bool CBPIterator::Step(Way way) {
  if (way == Way::kBack && index_) return --index_, true;
  if (way == Way::kForward && index_ + 1 < LeafPage(leaf_.Bytes()).Count()) return ++index_, true;
  return StepToLeaf(way);
}

bool CBPIterator::SkipMarkers(Way way) {
  auto onMarker = [this] {
    return OnPage(*tree_.transaction_, leaf_, [this] { return !LogicalExists(GetCompressed()); });
  };
  if (show_ == Show::kLogical)
    while (IsOnEntry() && onMarker()) Step(way);
  return IsOnEntry();
}

bool CBPIterator::ToFirst() {
  PageHandle leaf = tree_.FirstLeaf();
  if (!leaf || !LeafPage(leaf.Bytes()).Count()) return Leave(Way::kForward);
  StandOn(std::move(leaf), 0);
  return SkipMarkers(Way::kForward);
}

bool CBPIterator::ToLast() {
  PageHandle leaf = tree_.LastLeaf();
  size_t count = leaf ? LeafPage(leaf.Bytes()).Count() : 0;
  if (!count) return Leave(Way::kBack);
  StandOn(std::move(leaf), count - 1);
  return SkipMarkers(Way::kBack);
}

bool CBPIterator::Next() {
  if (IsBeforeFirst()) return ToFirst();
  if (!IsOnEntry()) return false;
  Step(Way::kForward);
  return SkipMarkers(Way::kForward);
}

bool CBPIterator::Previous() {
  if (IsPastLast()) return ToLast();
  if (!IsOnEntry()) return false;
  Step(Way::kBack);
  return SkipMarkers(Way::kBack);
}

bool CBPIterator::SkipTo(Bytes key) {
  return Seek(key, Way::kForward);
}
bool CBPIterator::SkipBack(Bytes key) {
  return Seek(key, Way::kBack);
}

bool CBPIterator::Seek(Bytes key, Way way) {
  PageHandle leaf = tree_.FindLeaf(key, nullptr);
  size_t count = leaf ? LeafPage(leaf.Bytes()).Count() : 0;
  if (!count) return Leave(way);
  LeafPage::Place place =
      OnPage(*tree_.transaction_, leaf, [&] { return LeafPage(leaf.Bytes()).Search(tree_.elements_, key); });
  // The place for a missing key lies before the entry with its index, perhaps behind all of this leaf.
  if (place.found || (place.index < count && way == Way::kForward)) {
    StandOn(std::move(leaf), place.index);
  } else if (way == Way::kForward) {
    StandOn(std::move(leaf), count - 1);
    Step(way);
  } else if (place.index) {
    StandOn(std::move(leaf), place.index - 1);
  } else {
    StandOn(std::move(leaf), 0);
    Step(way);
  }
  SkipMarkers(way);
  return place.found;
}

Bytes CBPIterator::GetCompressed() const {
  if (!IsOnEntry()) return {};
  return OnPage(*tree_.transaction_, leaf_, [&] { return LeafPage(leaf_.Bytes()).Span(index_); });
}

int CBPIterator::CompareTo(Bytes key) const {
  return OnPage(*tree_.transaction_, leaf_,
                [&] { return CompareKeys(tree_.elements_, GetCompressed(), key); });
}

}  // namespace storage
