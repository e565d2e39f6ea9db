/*
 * Tests trees and their iterator by running the same random steps on a std::map or a sorted list
 * of names and comparing the results. The checker examines the pages along the way, so damage is
 * noticed near the step that caused it. Other tests build unusual or damaged pages by writing
 * bytes directly, and expect correct results, reported problems or a CException. The random
 * generators have fixed seeds, which makes a failure repeatable.
 */
#include "engine/storage/records/btree.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "common/exception.h"
#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/test_pages.h"

namespace storage {
namespace {

using Entry = std::vector<uint8_t>;
using Random = std::mt19937;

constexpr YELLOW_NAME kTree = 1;

// An entry of the test trees. `name` is the key, and `rest` only makes the entry longer.
struct Item {
  std::string name;
  std::vector<uint8_t> rest;
};
constexpr Element kItems[] = {Elements<Item>::Key<&Item::name, 1000>,
                              Elements<Item>::Field<&Item::rest, 1000>};

// Returns a number from 0 to `max`, including `max`. Callers that choose an index must therefore
// pass the size minus 1.
size_t Pick(Random& random, size_t max) {
  return std::uniform_int_distribution<size_t>(0, max)(random);
}

Entry MakeEntry(const std::string& name, size_t rest = 0, EntryStatus status = EntryStatus::Live) {
  Item item{name, std::vector<uint8_t>(rest, 'r')};
  common::ByteWriter out;
  Compress(kItems, status, &item, Fields::All, out);
  return out.TakeBytes();
}
// Compresses only the key fields, which is the form that searches and deletions take.
Entry MakeKey(const std::string& name) {
  Item item{name, {}};
  common::ByteWriter out;
  Compress(kItems, EntryStatus::New, &item, Fields::OwnKey, out);
  return out.TakeBytes();
}
std::string ReadName(common::Bytes entry) {
  Item item;
  Decompress(kItems, entry, &item);
  return item.name;
}
// Pads the number with zeros to eight digits, so that names sort like their numbers: 42 becomes
// "00000042". The number must not have more than eight digits.
std::string MakeName(size_t i) {
  std::string digits = std::to_string(i);
  return std::string(8 - digits.size(), '0') + digits;
}

void ExpectConsistent(const TestPages& pages, const CBPlusTree& tree) {
  BtreeChecker checker(tree.GetTransaction());
  checker.CheckTree(tree);
  pages.ExpectValid(checker);
  // If the tree has only one leaf, that leaf must be the root, and no other page may be left.
  if (tree.GetPages() == 1) {
    EXPECT_EQ(pages.GetLivePages().size(), 1u) << "nodes above a single leaf";
  }
}

// The maximum lengths of the keys and of the remaining data, and the number of changes. Keys of equal length
// differ only in their last bytes, so that separators must be as long as keys.
struct Sizes {
  const char* name;
  size_t key, rest, steps;
};
// GoogleTest calls this to show the parameter in its messages.
void PrintTo(const Sizes& sizes, std::ostream* out) {
  *out << sizes.name;
}
struct RandomTree : testing::TestWithParam<Sizes> {};
INSTANTIATE_TEST_SUITE_P(, RandomTree,
                         testing::Values(Sizes{"Small", 0, 12, 6000}, Sizes{"Mixed", 300, 1000, 4000},
                                         Sizes{"Largest", 1000, 1000, 4000}),
                         [](const auto& info) { return info.param.name; });

// Applies random changes to a tree and a map. Return values and the changed entry are compared
// after each step, the pages and the whole contents at intervals.
TEST_P(RandomTree, BehavesLikeSortedMap) {
  const Sizes& sizes = GetParam();
  for (uint32_t seed = 1; seed <= 4; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    TestPages pages;
    CBPlusTree tree(pages, kTree, kItems);
    std::map<std::string, Entry> map;
    // A failure in ExpectConsistent doesn't leave this function, so the loop has to test for it.
    for (size_t step = 0; step < sizes.steps && !HasFailure(); ++step) {
      // The tree first grows, and then shrinks until it is empty.
      bool growing = step < sizes.steps / 2;
      // Two of three names get the full key length, and the others a random one. The number after
      // it gives 1000 different endings, so names are often repeated.
      std::string name(Pick(random, 2) ? sizes.key : Pick(random, sizes.key), 'k');
      name += std::to_string(Pick(random, 999));
      auto there = map.lower_bound(name);
      // A random name would rarely exist in a shrinking tree. Three of four steps therefore take
      // the next existing name, so that deletions find something.
      if (!growing && there != map.end() && Pick(random, 3)) name = there->first;
      there = map.find(name);
      // A long name leaves less room for the rest, which keeps the entry within kMaxEntrySize.
      size_t max = kMaxEntrySize - 4 - name.size();
      Entry entry =
          MakeEntry(name, Pick(random, std::min(sizes.rest, max)), static_cast<EntryStatus>(Pick(random, 3)));
      EntryStatus before = there == map.end() ? EntryStatus::NotFound : GetObjectStatus(there->second);

      size_t choice = Pick(random, 9);
      // `choice` is between 0 and 9. While growing, 2 of 10 steps delete, 7 update and 1 inserts.
      // While shrinking, 8 delete, 1 updates and 1 inserts.
      if (choice < (growing ? 2 : 8)) {
        ASSERT_EQ(tree.Delete(MakeKey(name)), map.erase(name) == 1);
      } else if (choice < 9) {
        // Update returns the status that the entry had before, or NotFound if the key is new.
        ASSERT_EQ(tree.Update(entry), before);
        map[name] = entry;
      } else {
        // Like `emplace`, Insert must leave an existing entry as it is and return false. The
        // comparison below would show a replaced entry.
        ASSERT_EQ(tree.Insert(entry), map.emplace(name, entry).second);
      }
      Entry found;
      there = map.find(name);
      ASSERT_EQ(tree.LogicalRetrieve(MakeKey(name), found) != EntryStatus::NotFound, there != map.end());
      if (there != map.end()) {
        ASSERT_EQ(found, there->second);
      }
      if (step % 8 == 0) ExpectConsistent(pages, tree);
      if (step % 256 == 0) {
        // The map also contains entries with the status of a deletion marker, so the iterator must
        // not skip them.
        CBPIterator at(tree, CBPIterator::Show::kPhysical);
        for (const auto& [key, stored] : map) {
          ASSERT_TRUE(at.Next());
          ASSERT_TRUE(std::ranges::equal(at.GetCompressed(), stored));
        }
        ASSERT_FALSE(at.Next());
      }
    }
    for (const auto& [name, entry] : map) EXPECT_TRUE(tree.Delete(MakeKey(name)));
    // Deleting the last entry must also free the root and clear the address of the tree.
    EXPECT_EQ(pages.GetAddress(kTree), 0u);
    EXPECT_TRUE(pages.GetLivePages().empty());
  }
}

// Compares the iterator with an index into a sorted list of names. Index -1 stands for the place
// before the first entry, and the size of the list for the place past the last.
TEST(BTree, IteratorMatchesSortedMap) {
  Random random(3);
  TestPages pages;
  CBPlusTree tree(pages, kTree, kItems);
  std::map<std::string, bool> live;  // false for a deletion marker
  for (int i = 0; i < 400; ++i) {
    std::string name = MakeName(Pick(random, 2000));
    // About a third of the entries become deletion markers. They appear in `names` only for the
    // physical view.
    bool marker = Pick(random, 2) == 0;
    tree.Update(MakeEntry(name, 100, marker ? EntryStatus::Deleted : EntryStatus::Live));
    live[name] = !marker;
  }
  for (bool physical : {false, true}) {
    std::vector<std::string> names;
    for (const auto& [name, isLive] : live)
      if (physical || isLive) names.push_back(name);
    CBPIterator at(tree, physical ? CBPIterator::Show::kPhysical : CBPIterator::Show::kLogical);
    // A failed assertion in this lambda only leaves the lambda, so the loop below tests
    // HasFailure.
    auto expectAt = [&](ptrdiff_t index) {
      ASSERT_EQ(at.IsBeforeFirst(), index < 0);
      ASSERT_EQ(at.IsPastLast(), index == std::ssize(names));
      if (at.IsOnEntry()) {
        ASSERT_EQ(ReadName(at.GetCompressed()), names[index]);
      }
    };
    ptrdiff_t index = -1;
    for (int step = 0; step < 5000 && !HasFailure(); ++step) {
      // Stored names end at 2000. The larger numbers make some searches go past the last entry.
      std::string name = MakeName(Pick(random, 2010));
      auto next = std::ranges::lower_bound(names, name);
      switch (Pick(random, 7)) {
        case 0:
          // `live` also contains the markers: a search reports that the key exists even if the
          // logical view skips its entry.
          ASSERT_EQ(at.SkipTo(MakeKey(name)), live.count(name) == 1);
          index = next - names.begin();
          break;
        case 1:
          ASSERT_EQ(at.SkipBackTo(MakeKey(name)), live.count(name) == 1);
          // Without an exact match, the position is one before the lower bound. For the names 10,
          // 20 and 30, a search for 25 has lower bound 2 and ends at index 1, and a search for 5
          // ends at -1.
          index = next - names.begin() - (next == names.end() || *next != name);
          break;
        case 2:
          at.ToFirst();
          index = 0;
          break;
        case 3:
          at.ToLast();
          index = std::ssize(names) - 1;
          break;
        case 4:
        case 5:
          at.Next();
          // Moving on from past the last entry must change nothing. The same holds below for
          // moving back from before the first.
          index = std::min(index + 1, std::ssize(names));
          break;
        default:
          at.Previous();
          index = std::max<ptrdiff_t>(index - 1, -1);
      }
      expectAt(index);
    }
  }
}

// Ascending insertions must leave no half-empty leaves behind, as splitting in the middle would.
TEST(BTree, EntriesAddedInOrderFillTheirPages) {
  TestPages pages;
  CBPlusTree tree(pages, kTree, kItems);
  for (size_t i = 0; i < 40000; ++i) tree.Insert(MakeEntry(MakeName(i)));
  // Each entry needs 2 more bytes for its offset. Entries of 20 bytes, for example, would give
  // 4072 / 22 = 185 per leaf, and 40000 of them would need 217 leaves after rounding up.
  size_t perLeaf = 4072 / (MakeEntry(MakeName(0)).size() + 2);
  EXPECT_EQ(tree.GetPages(), (40000 + perLeaf - 1) / perLeaf);
  ExpectConsistent(pages, tree);

  // The map has one byte for each page number, up to the highest page in use.
  std::vector<uint8_t> map(*pages.GetLivePages().rbegin() + 1);
  EXPECT_EQ(tree.GetPageUsage(map, 1, 8), 40000u);
  // Leaves are marked with 9, which is the sum of the two arguments, and nodes with 1. Together
  // they must account for each live page.
  EXPECT_EQ(std::ranges::count(map, 9), tree.GetPages());
  EXPECT_EQ(std::ranges::count(map, 1) + std::ranges::count(map, 9), std::ssize(pages.GetLivePages()));
  tree.DeletePages();
  EXPECT_TRUE(pages.GetLivePages().empty());
}

// Existing files contain separators with additional bytes after the key. These bytes have no meaning.
TEST(BTree, IgnoresBytesAfterKeyOfSeparator) {
  TestPages pages;
  CBPlusTree tree(pages, kTree, kItems);
  // About four of these entries fit in a leaf, so the root becomes a node with several children.
  for (size_t i = 0; i < 30; ++i) tree.Insert(MakeEntry(MakeName(2 * i), 900));
  {
    // Remove the first child, but not the bytes of its separator. They become part of the next separator.
    PageHandle root = pages.GetPage(pages.GetAddress(kTree), Intent::kWrite);
    uint8_t* page = root.WritableBytes();
    uint16_t children = common::LoadLittleEndian<uint16_t>(page + 8);
    uint32_t first = common::LoadLittleEndian<uint32_t>(page + 12);
    // Moves the table down by one child of 8 bytes. The sequence that is now first extends to the
    // end of the page, and so takes in the bytes of the removed separator.
    std::memmove(page + 12, page + 20, 8 * (children - 1));
    common::StoreLittleEndian<uint16_t>(page + 8, children - 1);
    PageHandle leaf = pages.GetPage(first, Intent::kWrite);
    uint32_t next = common::LoadLittleEndian<uint32_t>(leaf.Bytes() + 16);
    // The second leaf is now the first one and must not refer to the deleted page.
    common::StoreLittleEndian<uint32_t>(pages.GetPage(next, Intent::kWrite).WritableBytes() + 12, 0);
    pages.DeletePage(std::move(leaf));
  }
  std::vector<std::string> names;
  CBPIterator at(tree);
  while (at.Next()) names.push_back(ReadName(at.GetCompressed()));
  // The new iterator holds no leaf, so the old one is released before the tree is changed.
  at = CBPIterator(tree);
  // The long keys sort after the existing ones and cause many splits, which have to cope with the
  // separator that has additional bytes.
  for (size_t i = 0; i < 2000; ++i) tree.Insert(MakeEntry(MakeName(100000 + i) + std::string(200, 'x'), 300));
  for (const std::string& name : names) EXPECT_TRUE(tree.Exists(MakeKey(name))) << name;
  BtreeChecker checker(pages);
  checker.CheckTree(tree);
  EXPECT_EQ(checker.Problems(), std::vector<std::string>());
}

TEST(BTree, RejectsTooLongEntries) {
  TestPages pages;
  CBPlusTree tree(pages, kTree, kItems);
  EXPECT_THROW(tree.Insert(Entry(kMaxEntrySize + 1, 1)), common::CException);
  // A tree without pages must answer searches and deletions normally. The rejected entry must not
  // have left anything behind.
  EXPECT_EQ(tree.LogicalExists(MakeKey("a")), EntryStatus::NotFound);
  EXPECT_FALSE(tree.Delete(MakeKey("a")));
}

TEST(BtreeChecker, ReportsInvalidTrees) {
  TestPages pages;
  CBPlusTree tree(pages, kTree, kItems);
  tree.Insert(MakeEntry("a"));
  for (int nodes = 0; nodes < 11; ++nodes) {
    PageHandle root = pages.NewPage();
    // Each new node has the old root as its only child, so every round makes the tree one level
    // deeper.
    EditNodePage::Init(root.WritableBytes(), pages.GetAddress(kTree));
    pages.SetAddress(kTree, root.PageNumber());
  }
  BtreeChecker deep(pages);
  deep.CheckTree(tree);
  // The walk stops at the first node that is too deep and doesn't reach the leaf, which leaves a
  // single problem.
  EXPECT_EQ(deep.Problems().size(), 1u) << "deeper than a tree can be read";

  VHANDLE record = CVRTLSession(pages, VSTREAM_PARTITION::kRecordText).Alloc(Entry(10, 'x'));
  common::StoreLittleEndian<uint16_t>(pages.GetPage(record.page, Intent::kWrite).WritableBytes() + 16,
                                      0xFFFF);
  // The tree now starts at a record page. One problem comes from the walk, which finds neither a
  // leaf nor a node, and the other from the free list that contains the page.
  pages.SetAddress(kTree, record.page);
  BtreeChecker lost(pages);
  lost.CheckTree(tree);
  lost.CheckRecordStore();
  EXPECT_EQ(lost.Problems().size(), 2u) << "a record page, whose table of slots leaves the page";
}

// Even if pages are damaged, every operation ends with a result or an exception.
TEST(BTree, SurvivesDamagedPages) {
  for (uint32_t seed = 1; seed <= 2000; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    TestPages pages;
    CBPlusTree tree(pages, kTree, kItems);
    for (int i = 0; i < 60; ++i)
      tree.Update(MakeEntry(MakeName(Pick(random, 999)) + std::string(300, 'x'), 300));
    std::vector<uint32_t> live(pages.GetLivePages().begin(), pages.GetLivePages().end());
    for (int i = 0; i < 3; ++i) {
      PageHandle page = pages.GetPage(live[Pick(random, live.size() - 1)], Intent::kWrite);
      // Half of the changes hit bytes 8 to 48, where the counts, links and first offsets are. The
      // others can hit the rest of the page as well.
      size_t at = 8 + Pick(random, Pick(random, 1) ? 40 : 4087);
      // Half of the values are the low byte of a live page number, which makes links to existing
      // but wrong pages likely.
      page.WritableBytes()[at] =
          static_cast<uint8_t>(Pick(random, 1) ? random() : live[Pick(random, live.size() - 1)]);
    }
    // Accepts a normal end or a CException with code 1 and a text. Other exceptions pass through
    // and fail the test.
    auto attempt = [](auto work) {
      try {
        work();
      } catch (const common::CException& error) {
        EXPECT_EQ(error.GetCode(), 1);
        EXPECT_FALSE(error.GetText().empty());
      }
    };
    BtreeChecker checker(pages);
    // Runs outside `attempt`, because the checker must report damage without throwing an
    // exception.
    checker.CheckTree(tree);
    attempt([&] { tree.Count(); });
    for (bool forward : {true, false})
      attempt([&] {
        CBPIterator at(tree);
        for (forward ? at.ToFirst() : at.ToLast(); at.IsOnEntry(); forward ? at.Next() : at.Previous())
          at.GetCompressed();
      });
    // Changes continue on the damaged tree, so later ones also meet what earlier ones left behind
    // when they were interrupted.
    for (int i = 0; i < 60; ++i) {
      std::string name = MakeName(Pick(random, 999)) + std::string(300, 'x');
      attempt([&] {
        if (Pick(random, 1))
          tree.Update(MakeEntry(name, 600));
        else
          tree.Delete(MakeKey(name));
      });
    }
    attempt([&] { tree.DeletePages(); });
  }
}

}  // namespace
}  // namespace storage
