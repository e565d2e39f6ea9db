// Decoded items in one tree of a transaction, with the records that they refer to.
#pragma once

#include <utility>
#include <vector>

#include "engine/storage/records/btree.h"
#include "engine/storage/records/item_streams.h"

namespace storage {

// Where the root of a tree is kept, and what its entries hold.
struct BITEMDESCRIPTOR {
  YELLOW_NAME root;
  ElementTable elements;
};

// What becomes of the records that a replaced or removed entry referred to and the new one does not.
enum class OldRecords { kFree, kKeep };

// `Item` is the class for which the tree's element table was made. Only this transaction is looked at, none
// of its masters. Look-ups use the tree's own key alone.
template <class Item>
class ItemTree {
 public:
  ItemTree(CTransaction& transaction, const BITEMDESCRIPTOR& tree)
      : tree_(transaction, tree.root, tree.elements), elements_(tree.elements) {}

  const CBPlusTree& GetTree() const { return tree_; }

  EntryStatus LogicalExists(const Item& item) const { return tree_.LogicalExists(EncodeKey(item)); }
  // Fills the item; of a deletion marker only its keys.
  EntryStatus LogicalRetrieve(Item& item) const {
    std::vector<uint8_t> entry;
    EntryStatus status = tree_.LogicalRetrieve(EncodeKey(item), entry);
    if (status != EntryStatus::NotFound) Decompress(elements_, entry, &item);
    return status;
  }

  // False, and nothing changes, when the key is there already.
  bool Add(const Item& item) { return tree_.Insert(EncodeEntry(EntryStatus::Live, item, Fields::All)); }
  // Inserts or replaces. A marker status stores a deletion marker. Returns the status of what was there.
  EntryStatus Update(EntryStatus status, Item item, OldRecords oldRecords, bool* hasSplit = nullptr) {
    std::vector<uint8_t> entry;
    EntryStatus was = tree_.Update(EncodeEntry(status, item, Fields::All), hasSplit, &entry);
    if (oldRecords == OldRecords::kFree) Free(entry, IsDeletionMarker(status) ? nullptr : &item);
    return was;
  }
  bool Remove(const Item& item, OldRecords oldRecords) {
    std::vector<uint8_t> entry;
    bool removed = tree_.Delete(EncodeKey(item), &entry);
    if (oldRecords == OldRecords::kFree) Free(entry, nullptr);
    return removed;
  }

  // Stores the item here with copies of its records, which lie in `source`.
  void CopyDeepFrom(EntryStatus status, Item item, CTransaction& source) {
    if (!IsDeletionMarker(status)) CopyReferences(elements_, &item, source, tree_.GetTransaction());
    Update(status, std::move(item), OldRecords::kFree);
  }

 private:
  std::vector<uint8_t> EncodeKey(const Item& item) const {
    return EncodeEntry(EntryStatus::New, item, Fields::OwnKey);
  }
  std::vector<uint8_t> EncodeEntry(EntryStatus status, const Item& item, Fields fields) const {
    common::ByteWriter out;
    Compress(elements_, status, &item, fields, out);
    return out.TakeBytes();
  }
  void Free(const std::vector<uint8_t>& oldEntry, Item* newItem) {
    if (oldEntry.empty()) return;
    Item before{};
    Decompress(elements_, oldEntry, &before);
    FreeReferences(elements_, &before, newItem, tree_.GetTransaction());
  }

  CBPlusTree tree_;
  ElementTable elements_;
};

}  // namespace storage
