/*
 * Walks trees from the root down and follows records block by block, collecting problems as text
 * instead of stopping at the first one. The checks share two tables: `pages_` holds each page
 * found with its kind, and `usedSlots_` holds the slots that records name. The final check of the
 * record store compares the pages with both tables, so it would report blocks of records that were
 * not passed in before it.
 */
#include "engine/storage/records/btree_checker.h"

#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/free_space_lists.h"
#include "engine/storage/records/partial_record_in_page.h"
#include "engine/storage/records/record_page.h"

namespace storage {

using common::Bytes;

// State of the walk through one tree, whose leaves are visited from left to right. SIZE_MAX means
// that no leaf was seen yet. `lastLeaf` starts at 0, which is also what the first leaf must store
// as its previous leaf.
struct BtreeChecker::TreeWalk {
  ElementTable elements;
  size_t leafDepth = SIZE_MAX;
  uint32_t lastLeaf = 0;
  uint32_t nextLeaf = 0;  // the page that `lastLeaf` refers to as the next leaf
};

// Runs a check. If it throws an exception because of damage, its text is added to the list of problems.
template <typename Work>
void BtreeChecker::RunCheck(Work check) {
  try {
    check();
  } catch (const common::CException& error) {
    problems_.push_back(error.GetText());
  }
}

void BtreeChecker::Require(bool condition, uint32_t page, const char* problem) {
  if (!condition) problems_.push_back("page " + std::to_string(page) + ": " + problem);
}

bool BtreeChecker::MarkPageAsUsed(uint32_t page, uint16_t kind) {
  // `emplace` keeps the kind that was stored first. The false result makes CheckPage turn back,
  // which also ends the walk if a child refers to a page above it.
  bool added = pages_.emplace(page, kind).second;
  Require(added, page, "is used twice");
  return added;
}

void BtreeChecker::CheckTree(const CBPlusTree& tree) {
  TreeWalk walk{.elements = tree.GetElements()};
  uint32_t root = transaction_.GetAddress(tree.GetName());
  if (!root) return;
  RunCheck([&] { CheckPage(walk, root, 0, {}, {}); });
  // This can only be checked after the walk, when no further leaf can follow. If no leaf was
  // reached, `nextLeaf` is still 0 and nothing is reported.
  Require(!walk.nextLeaf, walk.lastLeaf, "is the last leaf and names a next one");
}

// `minKey` and `maxKey` are the separators before and after the page. They are empty at the start and at the
// end of the tree.
void BtreeChecker::CheckPage(TreeWalk& walk, uint32_t pageNumber, size_t depth, Bytes minKey, Bytes maxKey) {
  PageHandle page = GetExistingPage(transaction_, pageNumber, Intent::kRead);
  uint16_t kind = GetPageKind(page.Bytes());
  if (!MarkPageAsUsed(pageNumber, kind)) return;
  RunOnPage(transaction_, page, [&] {
    if (kind == kLeafPage) {
      // The first leaf sets the depth that the other leaves must have.
      if (walk.leafDepth == SIZE_MAX) walk.leafDepth = depth;
      Require(walk.leafDepth == depth, pageNumber, "is a leaf at another depth than the first");
      return CheckLeaf(walk, page, minKey, maxKey);
    }
    // A leaf at depth kMaxDepth is still accepted above, but a node there is not. This limits the
    // recursion.
    if (kind != kNodePage || depth == CBPlusTree::kMaxDepth) throw common::DamagedBytes();
    NodePage node(page.Bytes());
    Require(common::LoadLittleEndian<uint16_t>(page.Bytes() + 10) == node.Free(), pageNumber,
            "miscounts its free bytes");
    Require(node.Span(node.Count() - 1).empty(), pageNumber, "has a separator behind its last child");
    for (size_t i = 0; i < node.Count(); ++i) {
      // With three children, the first gets the range from `minKey` to separator 0, the second
      // from separator 0 to separator 1, and the third from separator 1 to `maxKey`.
      Bytes from = i ? node.Span(i - 1) : minKey, to = i + 1 < node.Count() ? node.Span(i) : maxKey;
      Require(from.empty() || to.empty() || CompareKeys(walk.elements, from, to) < 0, pageNumber,
              "has separators out of order");
      // Each child has its own RunCheck, so damage below one child is reported and its siblings
      // are still checked.
      RunCheck([&] { CheckPage(walk, node.GetChild(i), depth + 1, from, to); });
    }
  });
}

// Compares a leaf with its left neighbour through `walk`, and its keys with the separators around
// it. The lower bound is inclusive and the upper bound is exclusive.
void BtreeChecker::CheckLeaf(TreeWalk& walk, const PageHandle& page, Bytes minKey, Bytes maxKey) {
  LeafPage leaf(page.Bytes());
  uint32_t number = page.PageNumber();
  Require(leaf.PreviousLeaf() == walk.lastLeaf, number, "does not name the leaf before it");
  Require(!walk.lastLeaf || walk.nextLeaf == number, number, "is not named by the leaf before it");
  walk.lastLeaf = number;
  walk.nextLeaf = leaf.NextLeaf();

  Require(leaf.Count() > 0, number, "is an empty leaf");
  Require(common::LoadLittleEndian<uint16_t>(page.Bytes() + 10) == leaf.Free(), number,
          "miscounts its free bytes");
  for (size_t i = 0; i < leaf.Count(); ++i) {
    Bytes entry = leaf.Span(i);
    // From the second entry on, the preceding entry takes the place of the separator. The first
    // key may be equal to the separator, but two entries must not have equal keys.
    if (i) minKey = leaf.Span(i - 1);
    int order = minKey.empty() ? 1 : CompareKeys(walk.elements, entry, minKey);
    Require(i ? order > 0 : order >= 0, number, "has keys out of order");
  }
  if (leaf.Count() && !maxKey.empty())
    Require(CompareKeys(walk.elements, leaf.Span(leaf.Count() - 1), maxKey) < 0, number,
            "has a key that belongs to the next leaf");
}

void BtreeChecker::CheckRecord(VSTREAM_PARTITION partition, VHANDLE record) {
  if (record.IsNull()) return;
  uint16_t kind = kFirstRecordPage + static_cast<uint16_t>(partition);
  RunCheck([&] {
    for (RecordBlock block = RecordBlock::First(transaction_, record);; block = block.Next()) {
      VHANDLE at = block.Handle();
      // If the page is already known, its stored kind stays. A record that leads into a tree page
      // or into another partition is therefore noticed here.
      auto page = pages_.emplace(at.page, GetPageKind(block.Page().Bytes())).first;
      Require(page->second == kind, at.page, "holds a record of another partition");
      std::vector<bool>& named = usedSlots_[at.page];
      if (named.size() <= at.slot) named.resize(at.slot + 1);
      Require(!named[at.slot], at.page, "has a block that two records name");
      Require(!block.IsFreed(), at.page, "has a record in a freed block");
      named[at.slot] = true;
      if (!block.HasNext()) return;
    }
  });
}

void BtreeChecker::CheckRecordStore() {
  if (uint32_t lists = transaction_.GetAddress(kFreeListsName)) {
    RunCheck([&] {
      PageHandle page = GetExistingPage(transaction_, lists, Intent::kRead);
      MarkPageAsUsed(lists, GetPageKind(page.Bytes()));
      // Shared by all lists, so that a page on two different lists is found as well as a page that
      // is twice on one list.
      std::set<uint32_t> listed;
      size_t buckets = common::LoadLittleEndian<uint32_t>(page.Bytes() + 8) ? 16 : 1;
      for (size_t list = 0; list < kPartitionCount * buckets; ++list) {
        uint32_t head = common::LoadLittleEndian<uint32_t>(page.Bytes() + 12 + 4 * list);
        // With 16 buckets, list 5 belongs to the first partition and promises 5 * 256 = 1280 free
        // bytes, and list 16 is the first one of the next partition. With one bucket, the promise
        // is 0 bytes.
        uint16_t kind = static_cast<uint16_t>(kFirstRecordPage + list / buckets);
        RunCheck([&] { CheckFreeList(head, kind, 256 * (list % buckets), listed); });
      }
    });
  }
  // The free lists have added their pages by now, so this loop also visits listed pages that no
  // record led to.
  for (const auto& [number, kind] : pages_) {
    if (kind < kFirstRecordPage || kind >= kFirstRecordPage + kPartitionCount) continue;
    PageHandle page = GetExistingPage(transaction_, number, Intent::kRead);
    RecordPage record(page.Bytes());
    // For a page without records this creates an empty vector, and each block in it that isn't
    // freed is reported.
    const std::vector<bool>& named = usedSlots_[number];
    for (uint16_t slot = 0; slot < record.SlotCount(); ++slot) {
      std::optional<PageBlock> block = record.Find(slot);
      if (block && !block->freed)
        Require(slot < named.size() && named[slot], number, "has a block that no record names");
    }
  }
}

// Checks one list of pages with free space. The free space of a page can have increased after the page was
// added to the list, but never decreased.
void BtreeChecker::CheckFreeList(uint32_t head, uint16_t kind, size_t minRoom,
                                 std::set<uint32_t>& listedPages) {
  for (uint32_t number = head, previous = 0; number;) {
    PageHandle page = GetExistingPage(transaction_, number, Intent::kRead);
    RecordPage record(page.Bytes());
    // The exception ends only this list, because the caller runs each list in a RunCheck of its
    // own.
    if (!record.IsValid() || GetPageKind(page.Bytes()) != kind) ThrowDamagedPage(transaction_, page);
    Require(record.PreviousPage() == previous, number, "does not name the page before it on its list");
    Require(record.GetFreeBytes() >= minRoom, number, "has less room than its list promises");
    pages_.emplace(number, kind);
    // Without this, a list that leads back to one of its own pages would never end.
    if (!listedPages.insert(number).second) ThrowDamagedPage(transaction_, page);
    previous = number;
    number = record.NextPage();
  }
}

}  // namespace storage
