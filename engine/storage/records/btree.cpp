#include "engine/storage/records/btree.h"

#include <optional>

#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_page.h"

namespace storage {
namespace {

using common::Bytes;
using SearchHint = LeafPage::SearchHint;

// Returns how many entries stay in a page that is split. `fits` reports whether both halves would fit into
// their pages. Of all suitable numbers, the function returns the one that is nearest to `middle`.
template <typename Fits>
size_t FindSplit(size_t middle, size_t count, Fits fits) {
  for (size_t away = 0; away <= count; ++away) {
    if (middle + away <= count && fits(middle + away)) return middle + away;
    if (middle > away && fits(middle - away)) return middle - away;
  }
  throw common::DamagedBytes();
}

// Returns the smallest number of entries, counted from the first one, that together use at least half of the
// occupied bytes.
template <typename Page>
size_t FindMiddle(const Page& page) {
  size_t half = page.CountBytes(0, page.Count()) / 2, i = 1;
  while (i < page.Count() && page.CountBytes(0, i) < half) ++i;
  return i;
}

}  // namespace

// The path from the root to a leaf: the nodes above the leaf, each with the index of the child that leads to
// the leaf.
struct CBPlusTree::Path {
  struct Step {
    uint32_t page;
    size_t child;
  };
  std::array<Step, kMaxDepth> steps;
  size_t depth = 0;   // number of nodes that may still need an update, counted from the root
  size_t height = 0;  // number of all nodes in the path
};

// Goes from the root to a leaf. In each node, `choose` returns the index of the child to continue with.
// Returns an empty handle if the tree is empty.
template <typename Choose>
PageHandle CBPlusTree::DescendToLeaf(Choose choose, Path* path) const {
  uint32_t number = transaction_->GetAddress(name_);
  if (!number) return {};
  for (size_t depth = 0;; ++depth) {
    PageHandle page = GetExistingPage(*transaction_, number, Intent::kRead);
    uint16_t kind = GetPageKind(page.Bytes());
    if (kind == kLeafPage) {
      RunOnPage(*transaction_, page, [&] { LeafPage leaf(page.Bytes()); });
      if (path) path->depth = path->height;
      return page;
    }
    if (kind != kNodePage || depth == kMaxDepth) ThrowDamagedPage(*transaction_, page);
    RunOnPage(*transaction_, page, [&] {
      NodePage node(page.Bytes());
      size_t child = choose(node);
      if (path) path->steps[path->height++] = {number, child};
      number = node.GetChild(child);
    });
  }
}

PageHandle CBPlusTree::FindLeaf(Bytes key, Path* path) const {
  SearchHint hint = path ? SearchHint::kAtEnd : SearchHint::kAnywhere;
  return DescendToLeaf([&](const NodePage& node) { return node.Search(elements_, key, hint); }, path);
}
PageHandle CBPlusTree::GetFirstLeaf() const {
  return DescendToLeaf([](const NodePage&) { return 0; }, nullptr);
}
PageHandle CBPlusTree::GetLastLeaf() const {
  return DescendToLeaf([](const NodePage& node) { return node.Count() - 1; }, nullptr);
}

// Returns a handle that allows changing the leaf.
PageHandle CBPlusTree::GetLeafForWriting(PageHandle leaf) const {
  uint32_t number = leaf.PageNumber();
  leaf.Release();
  return GetExistingPage(*transaction_, number, Intent::kWrite);
}

bool CBPlusTree::Insert(Bytes entry) {
  return InsertOrReplace(entry, false, nullptr, nullptr) == EntryStatus::NotFound;
}

EntryStatus CBPlusTree::Update(Bytes entry, bool* hasSplit, std::vector<uint8_t>* oldEntry) {
  return InsertOrReplace(entry, true, hasSplit, oldEntry);
}

EntryStatus CBPlusTree::InsertOrReplace(Bytes entry, bool canReplace, bool* hasSplit,
                                        std::vector<uint8_t>* oldEntry) {
  if (hasSplit) *hasSplit = false;
  if (entry.empty() || entry.size() > kMaxEntrySize)
    throw common::CException(TAV_FAILED, "An entry is too long for its tree.");
  transaction_->GetWriteControl();

  Path path;
  PageHandle leaf = FindLeaf(entry, &path);
  if (!leaf) {
    leaf = transaction_->NewPage();
    EditLeafPage::Init(leaf.WritableBytes()).Insert(0, entry);
    transaction_->SetAddress(name_, leaf.PageNumber());
    return EntryStatus::NotFound;
  }
  leaf = GetLeafForWriting(std::move(leaf));
  return RunOnPage(*transaction_, leaf, [&] {
    EditLeafPage page(leaf.WritableBytes());
    LeafPage::EntryPosition position = page.Search(elements_, entry, SearchHint::kAtEnd);
    EntryStatus before = EntryStatus::NotFound;
    if (position.found) {
      Bytes old = page.Span(position.index);
      before = GetObjectStatus(old);
      if (!canReplace) return before;
      if (oldEntry) oldEntry->assign(old.begin(), old.end());
      if (entry.size() <= old.size() + page.Free()) {
        page.Replace(position.index, entry);
        return before;
      }
      page.Remove(position.index);
    }
    if (entry.size() + 2 <= page.Free()) {
      page.Insert(position.index, entry);
    } else {
      SplitLeaf(path, leaf, position.index, entry);
      if (hasSplit) *hasSplit = true;
    }
    return before;
  });
}

void CBPlusTree::SplitLeaf(Path& path, PageHandle& leaf, size_t index, Bytes entry) {
  EditLeafPage old(leaf.WritableBytes());
  size_t count = old.Count(), keptCount = count;
  uint32_t next = old.NextLeaf();
  // If entries are added in order, fill each leaf completely instead of splitting it in half.
  bool appends = !next && index == count;
  if (!appends) {
    keptCount = FindSplit(FindMiddle(old), count, [&](size_t first) {
      size_t left = old.CountBytes(0, first) + 2 * first, all = old.CountBytes(0, count) + 2 * count;
      size_t right = all - left;
      (index < first ? left : right) += entry.size() + 2;
      return left <= kTreePageCapacity && right <= kTreePageCapacity && (first < count || index == count);
    });
  }

  PageHandle added = transaction_->NewPage();
  EditLeafPage newPage = EditLeafPage::Init(added.WritableBytes());
  for (size_t i = keptCount; i < count; ++i) newPage.Insert(i - keptCount, old.Span(i));
  old.KeepFirstEntries(keptCount);
  if (index < keptCount)
    old.Insert(index, entry);
  else
    newPage.Insert(index - keptCount, entry);

  if (next) {
    PageHandle after = GetLeaf(next);
    RunOnPage(*transaction_, after, [&] {
      EditLeafPage neighbor(after.WritableBytes());
      if (neighbor.PreviousLeaf() != leaf.PageNumber()) throw common::DamagedBytes();
      neighbor.SetPreviousLeaf(added.PageNumber());
    });
  }
  newPage.SetPreviousLeaf(leaf.PageNumber());
  newPage.SetNextLeaf(next);
  old.SetNextLeaf(added.PageNumber());
  AddToParent(path, leaf.PageNumber(), MakeSeparator(elements_, newPage.Span(0)), added.PageNumber());
}

// Adds the new page that was split off from `page` to the parent node, right after `page`. All keys in the
// new page are greater than the separator or equal to it.
void CBPlusTree::AddToParent(Path& path, uint32_t page, Bytes separator, uint32_t newChild) {
  if (!path.depth) {
    if (path.height == kMaxDepth) throw common::CException(TAV_FAILED, "A tree cannot grow deeper.");
    PageHandle root = transaction_->NewPage();
    EditNodePage::Init(root.WritableBytes(), page).InsertAfter(0, separator, newChild);
    transaction_->SetAddress(name_, root.PageNumber());
    return;
  }
  Path::Step step = path.steps[--path.depth];
  PageHandle node = GetNode(step.page, step.child, page);
  RunOnPage(*transaction_, node, [&] {
    EditNodePage parent(node.WritableBytes());
    if (separator.size() + 8 <= parent.Free())
      parent.InsertAfter(step.child, separator, newChild);
    else
      SplitNode(path, node, step.child, separator, newChild);
  });
}

void CBPlusTree::SplitNode(Path& path, PageHandle& node, size_t index, Bytes separator, uint32_t newChild) {
  EditNodePage old(node.WritableBytes());
  size_t count = old.Count();
  size_t keptCount = FindSplit(FindMiddle(old), count - 1, [&](size_t first) {
    size_t left = old.CountBytes(0, first - 1) + 8 * (first - 1);
    size_t right = old.CountBytes(first, count) + 8 * (count - first - 1);
    (index < first ? left : right) += separator.size() + 8;
    return left <= kTreePageCapacity && right <= kTreePageCapacity;
  });

  PageHandle right = transaction_->NewPage();
  EditNodePage newPage = EditNodePage::Init(right.WritableBytes(), old.GetChild(keptCount));
  for (size_t i = keptCount; i + 1 < count; ++i)
    newPage.InsertAfter(i - keptCount, MakeSeparator(elements_, old.Span(i)), old.GetChild(i + 1));
  std::vector<uint8_t> between = MakeSeparator(elements_, old.Span(keptCount - 1));
  old.KeepFirstChildren(keptCount);
  if (index < keptCount)
    old.InsertAfter(index, separator, newChild);
  else
    newPage.InsertAfter(index - keptCount, separator, newChild);
  AddToParent(path, node.PageNumber(), between, right.PageNumber());
}

bool CBPlusTree::Delete(Bytes key, std::vector<uint8_t>* oldEntry) {
  transaction_->GetWriteControl();
  Path path;
  PageHandle leaf = FindLeaf(key, &path);
  if (!leaf) return false;
  leaf = GetLeafForWriting(std::move(leaf));
  bool empty = false;
  bool found = RunOnPage(*transaction_, leaf, [&] {
    EditLeafPage page(leaf.WritableBytes());
    LeafPage::EntryPosition position = page.Search(elements_, key);
    if (!position.found) return false;
    Bytes entry = page.Span(position.index);
    if (oldEntry) oldEntry->assign(entry.begin(), entry.end());
    page.Remove(position.index);
    empty = !page.Count();
    return true;
  });
  if (empty) RemoveLeaf(path, std::move(leaf));
  return found;
}

void CBPlusTree::RemoveLeaf(Path& path, PageHandle leaf) {
  LeafPage page(leaf.Bytes());
  uint32_t number = leaf.PageNumber(), previous = page.PreviousLeaf(), next = page.NextLeaf();
  PageHandle before, after;
  if (previous) before = GetLeaf(previous);
  if (next) after = GetLeaf(next);
  if (before) {
    EditLeafPage neighbor =
        RunOnPage(*transaction_, before, [&] { return EditLeafPage(before.WritableBytes()); });
    if (neighbor.NextLeaf() != number) ThrowDamagedPage(*transaction_, before);
    neighbor.SetNextLeaf(next);
  }
  if (after) {
    EditLeafPage neighbor =
        RunOnPage(*transaction_, after, [&] { return EditLeafPage(after.WritableBytes()); });
    if (neighbor.PreviousLeaf() != number) ThrowDamagedPage(*transaction_, after);
    neighbor.SetPreviousLeaf(previous);
  }
  transaction_->DeletePage(std::move(leaf));

  // Also delete nodes that have no children left.
  while (path.depth) {
    Path::Step step = path.steps[--path.depth];
    PageHandle node = GetNode(step.page, step.child, number);
    bool only = RunOnPage(*transaction_, node, [&] {
      EditNodePage parent(node.WritableBytes());
      if (parent.Count() == 1) return true;
      parent.Remove(step.child);
      return false;
    });
    if (!only) return ShortenRoot();
    number = node.PageNumber();
    transaction_->DeletePage(std::move(node));
  }
  transaction_->SetAddress(name_, 0);
}

// While the root has only one child, this child becomes the new root.
void CBPlusTree::ShortenRoot() {
  while (true) {
    PageHandle root = GetExistingPage(*transaction_, transaction_->GetAddress(name_), Intent::kRead);
    if (GetPageKind(root.Bytes()) != kNodePage) return;
    uint32_t child = RunOnPage(*transaction_, root, [&] {
      NodePage node(root.Bytes());
      return node.Count() == 1 ? node.GetChild(0) : 0;
    });
    if (!child) return;
    transaction_->SetAddress(name_, child);
    transaction_->DeletePage(GetLeafForWriting(std::move(root)));
  }
}

PageHandle CBPlusTree::GetLeaf(uint32_t pageNumber) const {
  PageHandle leaf = GetExistingPage(*transaction_, pageNumber, Intent::kWrite);
  if (GetPageKind(leaf.Bytes()) != kLeafPage) ThrowDamagedPage(*transaction_, leaf);
  return leaf;
}

// Opens a node for writing. The node's child at the index `child` must be `page`. Otherwise, the tree is
// damaged, and the function throws an exception.
PageHandle CBPlusTree::GetNode(uint32_t pageNumber, size_t child, uint32_t page) const {
  PageHandle node = GetExistingPage(*transaction_, pageNumber, Intent::kWrite);
  bool leads = GetPageKind(node.Bytes()) == kNodePage && RunOnPage(*transaction_, node, [&] {
                 NodePage parent(node.Bytes());
                 return child < parent.Count() && parent.GetChild(child) == page;
               });
  if (!leads) ThrowDamagedPage(*transaction_, node);
  return node;
}

EntryStatus CBPlusTree::LogicalExists(Bytes key) const {
  return VisitEntry(key, [](Bytes) {});
}

EntryStatus CBPlusTree::LogicalRetrieve(Bytes key, std::vector<uint8_t>& entry) const {
  return VisitEntry(key, [&](Bytes found) { entry.assign(found.begin(), found.end()); });
}

template <typename Take>
EntryStatus CBPlusTree::VisitEntry(Bytes key, Take visit) const {
  PageHandle leaf = FindLeaf(key, nullptr);
  if (!leaf) return EntryStatus::NotFound;
  return RunOnPage(*transaction_, leaf, [&] {
    LeafPage page(leaf.Bytes());
    LeafPage::EntryPosition position = page.Search(elements_, key);
    if (!position.found) return EntryStatus::NotFound;
    Bytes entry = page.Span(position.index);
    visit(entry);
    return GetObjectStatus(entry);
  });
}

// Calls `visit` for every page of the tree: for each node before its children, and for the leaves in order.
template <typename Visit>
void CBPlusTree::VisitPages(uint32_t pageNumber, size_t depth, Visit& visit) const {
  PageHandle page = GetExistingPage(*transaction_, pageNumber, Intent::kRead);
  uint16_t kind = GetPageKind(page.Bytes());
  if (kind != kLeafPage && (kind != kNodePage || depth == kMaxDepth)) ThrowDamagedPage(*transaction_, page);
  size_t children = RunOnPage(*transaction_, page, [&] {
    visit(page, kind == kLeafPage);
    return kind == kLeafPage ? 0 : NodePage(page.Bytes()).Count();
  });
  for (size_t i = 0; i < children; ++i) VisitPages(NodePage(page.Bytes()).GetChild(i), depth + 1, visit);
}

// Calls `visit` for every page. Throws an exception if the keys don't increase from leaf to leaf. A damaged
// tree that contains a page several times therefore can't cause an endless loop.
template <typename Visit>
void CBPlusTree::VisitPagesInKeyOrder(Visit visit) const {
  uint32_t root = transaction_->GetAddress(name_);
  if (!root) return;
  std::vector<uint8_t> last;
  auto inOrder = [&](const PageHandle& page, bool isLeaf) {
    if (isLeaf) {
      LeafPage leaf(page.Bytes());
      if (!leaf.Count() && page.PageNumber() != root) throw common::DamagedBytes();
      if (!leaf.Count()) return;
      if (!last.empty() && CompareKeys(elements_, last, leaf.Span(0)) >= 0) throw common::DamagedBytes();
      Bytes entry = leaf.Span(leaf.Count() - 1);
      last.assign(entry.begin(), entry.end());
    }
    visit(page, isLeaf);
  };
  VisitPages(root, 0, inOrder);
}

uint32_t CBPlusTree::GetPages() const {
  uint32_t leaves = 0;
  VisitPagesInKeyOrder([&](const PageHandle&, bool isLeaf) { leaves += isLeaf; });
  return leaves;
}

uint64_t CBPlusTree::GetPageUsage(std::span<uint8_t> pageMap, uint8_t nodeMark, uint8_t leafMark) const {
  uint64_t entries = 0;
  VisitPagesInKeyOrder([&](const PageHandle& page, bool isLeaf) {
    if (isLeaf) entries += LeafPage(page.Bytes()).Count();
    if (pageMap.empty()) return;
    if (page.PageNumber() >= pageMap.size()) throw common::DamagedBytes();
    pageMap[page.PageNumber()] = isLeaf ? nodeMark | leafMark : nodeMark;
  });
  return entries;
}

void CBPlusTree::DeletePages() {
  transaction_->GetWriteControl();
  uint32_t root = transaction_->GetAddress(name_);
  if (!root) return;
  std::vector<uint32_t> pages;
  VisitPagesInKeyOrder([&](const PageHandle& page, bool) { pages.push_back(page.PageNumber()); });
  transaction_->SetAddress(name_, 0);
  for (uint32_t page : pages) transaction_->DeletePage(GetExistingPage(*transaction_, page, Intent::kWrite));
}

}  // namespace storage
