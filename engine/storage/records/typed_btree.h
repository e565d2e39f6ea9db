// Reads and writes decoded items in a tree, together with the stored records (such as texts) that they refer
// to.
#pragma once

#include <utility>
#include <vector>

#include "engine/storage/records/btree.h"
#include "engine/storage/records/records_referenced_by_items.h"

namespace storage {

// Describes a tree: the number under which the transaction stores its root, and the fields of its entries.
struct BITEMDESCRIPTOR {
  YELLOW_NAME root;
  ElementTable elements;
};

// Specifies what happens to stored records that an old entry referred to, but the new entry doesn't.
enum class OldRecords { kFree, kKeep };

// A tree of items in a single transaction. Items in its masters (the layers below) are not included. `Item`
// must be the class for which the element table was made. To find an item, only its key fields are used.
template <class Item>
class TypedBtree {
 public:
  TypedBtree(CTransaction& transaction, const BITEMDESCRIPTOR& tree)
      : tree_(transaction, tree.root, tree.elements), elements_(tree.elements) {}

  const CBPlusTree& GetTree() const { return tree_; }

  EntryStatus LogicalExists(const Item& item) const { return tree_.LogicalExists(EncodeKey(item)); }
  // Copies the fields of the entry with this key to the item, and returns the entry's status. A deletion
  // marker has only key fields.
  EntryStatus LogicalRetrieve(Item& item) const {
    std::vector<uint8_t> entry;
    EntryStatus status = tree_.LogicalRetrieve(EncodeKey(item), entry);
    if (status != EntryStatus::NotFound) Decompress(elements_, entry, &item);
    return status;
  }

  // Returns false and changes nothing if the tree already contains the key.
  bool Add(const Item& item) { return tree_.Insert(EncodeEntry(EntryStatus::Live, item, Fields::All)); }
  // Inserts the item, or replaces the one with the same key. Returns the status of the replaced entry. If
  // `status` is that of a deletion marker, a deletion marker is stored.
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

  // Stores an item from the transaction `source`, with copies of the records that it refers to.
  void CopyDeepFrom(EntryStatus status, Item item, CTransaction& source) {
    if (!IsDeletionMarker(status)) CopyReferencedRecords(elements_, &item, source, tree_.GetTransaction());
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
