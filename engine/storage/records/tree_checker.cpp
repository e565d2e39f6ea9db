/*
 * Walks trees, the block chains of records and the lists of pages with room, and notes
 * contradictions as sentences that name the page. A broken rule is noted and the walk goes on,
 * while damage that throws ends only the innermost Try. The walks gather the pages and the named
 * blocks that they meet. CheckStore compares these with the blocks in the pages, so it must run
 * after all trees and records were shown, or it reports blocks in use as unnamed.
 */
#include "engine/storage/records/tree_checker.h"

#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/damage.h"
#include "engine/storage/records/free_lists.h"
#include "engine/storage/records/record_block.h"
#include "engine/storage/records/record_page.h"

namespace storage {

using common::Bytes;

// State of one walk, which meets the leaves from left to right. `leafDepth` is SIZE_MAX until the
// first leaf sets it; page number 0 stands for no leaf.
struct TreeChecker::TreeWalk {
  ElementTable elements;
  size_t leafDepth = SIZE_MAX;
  uint32_t lastLeaf = 0;
  uint32_t announced = 0;  // the leaf that the last one names as the next
};

// Damage ends the work at hand and is noted.
template <typename Work>
void TreeChecker::Try(Work work) {
  try {
    work();
  } catch (const common::CException& error) {
    problems_.push_back(error.GetText());
  }
}

void TreeChecker::Require(bool holds, uint32_t page, const char* what) {
  if (!holds) problems_.push_back("page " + std::to_string(page) + ": " + what);
}

// For pages that may have only one owner. CheckPage stops when the claim fails, which also ends a
// walk whose child link leads back to an ancestor.
bool TreeChecker::Claim(uint32_t page, uint16_t kind) {
  bool added = pages_.emplace(page, kind).second;
  Require(added, page, "is used twice");
  return added;
}

void TreeChecker::CheckTree(const CBPlusTree& tree) {
  TreeWalk walk{.elements = tree.GetElements()};
  uint32_t root = transaction_.GetAddress(tree.GetName());
  if (!root) return;
  Try([&] { CheckPage(walk, root, 0, {}, {}); });
  Require(!walk.announced, walk.lastLeaf, "is the last leaf and names a next one");
}

// `low` and `high` are the separators around the page, empty at either end of the tree.
void TreeChecker::CheckPage(TreeWalk& walk, uint32_t number, size_t depth, Bytes low, Bytes high) {
  PageHandle page = TakePage(transaction_, number, Intent::kRead);
  uint16_t kind = KindOfPage(page.Bytes());
  if (!Claim(number, kind)) return;
  OnPage(transaction_, page, [&] {
    if (kind == kLeafPage) {
      if (walk.leafDepth == SIZE_MAX) walk.leafDepth = depth;
      Require(walk.leafDepth == depth, number, "is a leaf at another depth than the first");
      return CheckLeaf(walk, page, low, high);
    }
    // Only a leaf may stand at the greatest depth, so a node there counts as damage, as does a
    // page of any other kind.
    if (kind != kNodePage || depth == CBPlusTree::kMaxDepth) throw common::DamagedBytes();
    NodePage node(page.Bytes());
    Require(common::LoadLittle<uint16_t>(page.Bytes() + 10) == node.Free(), number,
            "miscounts its free bytes");
    Require(node.Span(node.Count() - 1).empty(), number, "has a separator behind its last child");
    for (size_t i = 0; i < node.Count(); ++i) {
      // Separator i divides child i from child i + 1. With three children, the ranges are `low` to
      // span 0, span 0 to span 1, and span 1 to `high`.
      Bytes from = i ? node.Span(i - 1) : low, to = i + 1 < node.Count() ? node.Span(i) : high;
      Require(from.empty() || to.empty() || CompareKeys(walk.elements, from, to) < 0, number,
              "has separators out of order");
      // Each child has its own Try, so damage in one does not keep its siblings from being
      // checked.
      Try([&] { CheckPage(walk, node.Child(i), depth + 1, from, to); });
    }
  });
}

void TreeChecker::CheckLeaf(TreeWalk& walk, const PageHandle& page, Bytes low, Bytes high) {
  LeafPage leaf(page.Bytes());
  uint32_t number = page.Number();
  Require(leaf.PreviousLeaf() == walk.lastLeaf, number, "does not name the leaf before it");
  Require(!walk.lastLeaf || walk.announced == number, number, "is not named by the leaf before it");
  walk.lastLeaf = number;
  walk.announced = leaf.NextLeaf();

  Require(leaf.Count() > 0, number, "is an empty leaf");
  Require(common::LoadLittle<uint16_t>(page.Bytes() + 10) == leaf.Free(), number, "miscounts its free bytes");
  for (size_t i = 0; i < leaf.Count(); ++i) {
    Bytes entry = leaf.Span(i);
    if (i) low = leaf.Span(i - 1);
    // Without a lower bound any key passes. The first key may equal the separator before the page,
    // but each later key must be greater than its predecessor, so duplicates are noted.
    int order = low.empty() ? 1 : CompareKeys(walk.elements, entry, low);
    Require(i ? order > 0 : order >= 0, number, "has keys out of order");
  }
  // The keys should ascend, so comparing the last one is enough. A key equal to `high` already
  // belongs to the next leaf.
  if (leaf.Count() && !high.empty())
    Require(CompareKeys(walk.elements, leaf.Span(leaf.Count() - 1), high) < 0, number,
            "has a key that belongs to the next leaf");
}

void TreeChecker::CheckRecord(VSTREAM_PARTITION partition, VHANDLE record) {
  if (record.IsNull()) return;
  uint16_t kind = kFirstRecordPage + static_cast<uint16_t>(partition);
  Try([&] {
    for (RecordBlock block = RecordBlock::First(transaction_, record);; block = block.Next()) {
      VHANDLE at = block.Handle();
      // Records share pages, so this does not claim the page. An entry that exists keeps its kind,
      // and a page already met in a tree fails the check below.
      auto page = pages_.emplace(at.page, KindOfPage(block.Page().Bytes())).first;
      Require(page->second == kind, at.page, "holds a record of another partition");
      std::vector<bool>& named = named_[at.page];
      if (named.size() <= at.slot) named.resize(at.slot + 1);
      Require(!named[at.slot], at.page, "has a block that two records name");
      Require(!block.IsFreed(), at.page, "has a record in a freed block");
      named[at.slot] = true;
      if (!block.HasNext()) return;
    }
  });
}

void TreeChecker::CheckStore() {
  if (uint32_t lists = transaction_.GetAddress(kFreeListsName)) {
    Try([&] {
      PageHandle page = TakePage(transaction_, lists, Intent::kRead);
      Claim(lists, KindOfPage(page.Bytes()));
      std::set<uint32_t> listed;
      // With 16 lists for each partition, list 35 belongs to partition 2 (35 / 16) and is number 3
      // there (35 % 16), so its pages must have at least 3 * 256 = 768 bytes of room.
      size_t buckets = common::LoadLittle<uint32_t>(page.Bytes() + 8) ? 16 : 1;
      for (size_t list = 0; list < kPartitionCount * buckets; ++list) {
        uint32_t head = common::LoadLittle<uint32_t>(page.Bytes() + 12 + 4 * list);
        uint16_t kind = static_cast<uint16_t>(kFirstRecordPage + list / buckets);
        Try([&] { CheckList(head, kind, 256 * (list % buckets), listed); });
      }
    });
  }
  // The lists were walked first because they add pages to which no record has led. Blocks left in
  // use there are found here.
  for (const auto& [number, kind] : pages_) {
    if (kind < kFirstRecordPage || kind >= kFirstRecordPage + kPartitionCount) continue;
    PageHandle page = TakePage(transaction_, number, Intent::kRead);
    RecordPage record(page.Bytes());
    const std::vector<bool>& named = named_[number];
    for (uint16_t slot = 0; slot < record.SlotCount(); ++slot) {
      std::optional<PageBlock> block = record.Find(slot);
      if (block && !block->freed)
        Require(slot < named.size() && named[slot], number, "has a block that no record names");
    }
  }
}

// Room may have grown since a page was put on its list, never shrunk.
void TreeChecker::CheckList(uint32_t head, uint16_t kind, size_t leastRoom, std::set<uint32_t>& listed) {
  for (uint32_t number = head, previous = 0; number;) {
    PageHandle page = TakePage(transaction_, number, Intent::kRead);
    RecordPage record(page.Bytes());
    if (!record.IsSound() || KindOfPage(page.Bytes()) != kind) ThrowDamaged(transaction_, page);
    Require(record.PreviousPage() == previous, number, "does not name the page before it on its list");
    Require(record.Room() >= leastRoom, number, "has less room than its list promises");
    pages_.emplace(number, kind);
    // All lists share `listed`, so this finds a page that is on two of them, and it ends a list
    // that runs in a circle.
    if (!listed.insert(number).second) ThrowDamaged(transaction_, page);
    previous = number;
    number = record.NextPage();
  }
}

}  // namespace storage
