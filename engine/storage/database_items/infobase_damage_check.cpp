#include "engine/storage/database_items/infobase_damage_check.h"

#include "common/exception.h"
#include "engine/storage/database_items/item_iterator.h"

namespace storage {
namespace {

template <class Item>
void CheckKind(CTransaction& transaction, BtreeChecker& checker) {
  for (const BITEMDESCRIPTOR& tree : Item::kKind.trees) {
    checker.CheckTree(CBPlusTree(transaction, tree.root, tree.elements));
    CBPIterator entries(CBPlusTree(transaction, tree.root, tree.elements), CBPIterator::Show::kPhysical);
    try {
      while (entries.Next()) {
        Item item;
        Decompress(tree.elements, entries.GetCompressed(), &item);
        VisitReferencedRecords(tree.elements, &item,
                               [&checker](VHANDLE& record, VSTREAM_PARTITION partition) {
                                 checker.CheckRecord(partition, record);
                               });
      }
    } catch (const common::CException& damage) {
      checker.Add(damage.GetText());
    }
  }
}

}  // namespace

void CheckItems(CTransaction& transaction, BtreeChecker& checker) {
  ForEachKind([&]<class Item>() { CheckKind<Item>(transaction, checker); });
  for (YELLOW_STREAM name = 0; name < std::size(kStreamPartitions); ++name)
    if (const VHANDLE stream = transaction.GetStream(name); !stream.IsNull())
      checker.CheckRecord(kStreamPartitions[name], stream);
  checker.CheckRecordStore();
}

}  // namespace storage
