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
enum class Replaced { kFree, kKeep };

// `Item` is the class for which the tree's element table was made. Only this transaction is looked at, none
// of its masters. Look-ups use the tree's own key alone.
template <class Item>
class ItemTree {
 public:
  ItemTree(CTransaction& transaction, const BITEMDESCRIPTOR& tree)
      : tree_(transaction, tree.root, tree.elements), elements_(tree.elements) {}

  const CBPlusTree& GetTree() const { return tree_; }

  EntryStatus LogicalExists(const Item& item) const { return tree_.LogicalExists(Key(item)); }
  // Fills the item; of a deletion marker only its keys.
  EntryStatus LogicalRetrieve(Item& item) const {
    std::vector<uint8_t> entry;
    EntryStatus status = tree_.LogicalRetrieve(Key(item), entry);
    if (status != EntryStatus::NotFound) Decompress(elements_, entry, &item);
    return status;
  }

  // False, and nothing changes, when the key is there already.
  bool Add(const Item& item) { return tree_.Insert(Stored(EntryStatus::Live, item, Fields::All)); }
  // Inserts or replaces. A marker status stores a deletion marker. Returns the status of what was there.
  EntryStatus Update(EntryStatus status, Item item, Replaced replaced, bool* split = nullptr) {
    std::vector<uint8_t> entry;
    EntryStatus was = tree_.Update(Stored(status, item, Fields::All), split, &entry);
    if (replaced == Replaced::kFree) Free(entry, IsMarker(status) ? nullptr : &item);
    return was;
  }
  bool Remove(const Item& item, Replaced replaced) {
    std::vector<uint8_t> entry;
    bool removed = tree_.Delete(Key(item), &entry);
    if (replaced == Replaced::kFree) Free(entry, nullptr);
    return removed;
  }

  // Stores the item here with copies of its records, which lie in `source`.
  void CopyDeepFrom(EntryStatus status, Item item, CTransaction& source) {
    if (!IsMarker(status)) CopyReferences(elements_, &item, source, tree_.GetTransaction());
    Update(status, std::move(item), Replaced::kFree);
  }

 private:
  std::vector<uint8_t> Key(const Item& item) const { return Stored(EntryStatus::New, item, Fields::OwnKey); }
  std::vector<uint8_t> Stored(EntryStatus status, const Item& item, Fields fields) const {
    common::ByteWriter out;
    Compress(elements_, status, &item, fields, out);
    return out.Take();
  }
  void Free(const std::vector<uint8_t>& entry, Item* after) {
    if (entry.empty()) return;
    Item before{};
    Decompress(elements_, entry, &before);
    FreeReferences(elements_, &before, after, tree_.GetTransaction());
  }

  CBPlusTree tree_;
  ElementTable elements_;
};

}  // namespace storage
