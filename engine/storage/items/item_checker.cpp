/*
 * Walks what one transaction stores and hands it to a TreeChecker piece by piece. For each kind of
 * item, a tree is first checked as a tree, then its entries are decoded and the records they point
 * to are passed on. The streams found by number follow, and the check of the store comes last,
 * when everything else has been handed over.
 */
#include "engine/storage/items/item_checker.h"

#include "common/exception.h"
#include "engine/storage/items/item_iterator.h"

namespace storage {
namespace {

// The partitions passed with these names below must agree with kStreamPartitions: 1 lies in
// kCompression, 2 in kContainer, 3 to 10 in kTumblerSet.
constexpr YELLOW_STREAM kSeed = 1, kLengthCodes = 2, kFirstSet = 3, kLastSet = 10;

void CheckStream(CTransaction& transaction, TreeChecker& checker, YELLOW_STREAM name,
                 VSTREAM_PARTITION partition) {
  if (const VHANDLE stream = transaction.GetStream(name); !stream.IsNull())
    checker.CheckRecord(partition, stream);
}

template <class Item>
void CheckKind(CTransaction& transaction, TreeChecker& checker) {
  for (const BITEMDESCRIPTOR& tree : Item::kKind.trees) {
    checker.CheckTree(CBPlusTree(transaction, tree.root, tree.elements));
    CBPIterator entries(CBPlusTree(transaction, tree.root, tree.elements), CBPIterator::Show::kPhysical);
    try {
      while (entries.Next()) {
        Item item;
        Decompress(tree.elements, entries.GetCompressed(), &item);
        VisitStreams(tree.elements, &item, [&checker](VHANDLE& record, VSTREAM_PARTITION partition) {
          checker.CheckRecord(partition, record);
        });
      }
    } catch (const common::CException& damage) {
      // Ends the walk of this tree only; the next tree or kind is still checked.
      checker.Add(damage.GetText());
    }
  }
}

}  // namespace

void CheckItems(CTransaction& transaction, TreeChecker& checker) {
  ForEachKind([&]<class Item>() { CheckKind<Item>(transaction, checker); });
  CheckStream(transaction, checker, kSeed, VSTREAM_PARTITION::kCompression);
  CheckStream(transaction, checker, kLengthCodes, VSTREAM_PARTITION::kContainer);
  for (YELLOW_STREAM name = kFirstSet; name <= kLastSet; ++name)
    CheckStream(transaction, checker, name, VSTREAM_PARTITION::kTumblerSet);
  checker.CheckStore();
}

}  // namespace storage
