// Functions that find, store and remove items. A transaction shows its own items together with those in its
// masters, which are the layers below it. For a shadow (a file with a reader's changes), the master is the
// published infobase. For unsaved changes, the master is the file.
#pragma once

#include <optional>
#include <utility>

#include "engine/storage/database_items/item_types.h"

namespace storage {

enum class Trees : uint8_t { kFirst = 1, kSecond = 2, kAll = 3 };

// How a removed item is hidden. It is replaced with a deletion marker, which hides the item in all masters
// (kHidden) or only in the direct master (kHiddenInNext). Masters are the layers below a transaction.
enum class Removal { kHidden, kHiddenInNext };

template <class Item>
TypedBtree<Item> GetItemTree(CTransaction& layer, size_t treeIndex) {
  return {layer, Item::kKind.trees[treeIndex]};
}

// ---- Lookups in a transaction and its masters. They set `source` to the transaction that contains the item.

namespace detail {
// Finds the visible entry with this key and copies it to `entry`. Returns the transaction that contains the
// entry, or null if there is none.
CTransaction* LogicalRetrieve(CTransaction& topLayer, const BITEMDESCRIPTOR& tree, common::Bytes key,
                              std::vector<uint8_t>& entry);
bool HasStreams(const BITEMDESCRIPTOR& tree);

template <class Item>
std::vector<uint8_t> EncodeKey(const ItemKey<Item>& key) {
  common::ByteWriter out;
  Compress(Item::kKind.trees[key.tree].elements, EntryStatus::New, &key.item, Fields::OwnKey, out);
  return out.TakeBytes();
}
}  // namespace detail

// Returns the item with this key. Only the fields that are stored in the key's tree are set.
template <class Item>
std::optional<Item> Retrieve(CTransaction& topLayer, const ItemKey<Item>& key) {
  const BITEMDESCRIPTOR& tree = Item::kKind.trees[key.tree];
  std::vector<uint8_t> entry;
  CTransaction* source = detail::LogicalRetrieve(topLayer, tree, detail::EncodeKey(key), entry);
  if (!source) return {};
  std::optional<Item> item(std::in_place);
  Decompress(tree.elements, entry, &*item);
  item->source = source;
  return item;
}

template <class Item>
bool Exists(CTransaction& topLayer, const ItemKey<Item>& key) {
  std::vector<uint8_t> entry;
  return detail::LogicalRetrieve(topLayer, Item::kKind.trees[key.tree], detail::EncodeKey(key), entry);
}

// Like `Retrieve`, but sets all fields. If the item's kind has two trees, this reads both.
template <class Item>
std::optional<Item> RetrieveAll(CTransaction& topLayer, const ItemKey<Item>& key) {
  std::optional<Item> item = Retrieve(topLayer, key);
  if (!item || Item::kKind.trees.size() == 1) return item;
  const ItemKey<Item> other{*item, 1 - key.tree};
  const BITEMDESCRIPTOR& tree = Item::kKind.trees[other.tree];
  std::vector<uint8_t> entry;
  if (CTransaction* source = detail::LogicalRetrieve(topLayer, tree, detail::EncodeKey(other), entry)) {
    Decompress(tree.elements, entry, &*item);
    if (detail::HasStreams(tree)) item->source = source;
  }
  return item;
}

// ---- Lookups in a single transaction, without its masters.

// Returns the status of the entry with this key. If `item` isn't null, it receives the fields in the entry. A
// deletion marker contains only the key fields.
template <class Item>
EntryStatus PhysicalRetrieve(CTransaction& layer, const ItemKey<Item>& key, Item* item = nullptr) {
  if (!item) return GetItemTree<Item>(layer, key.tree).LogicalExists(key.item);
  *item = key.item;
  EntryStatus status = GetItemTree<Item>(layer, key.tree).LogicalRetrieve(*item);
  if (status != EntryStatus::NotFound) item->source = &layer;
  return status;
}

// ---- Changes. They affect only the given transaction, which must also contain the stored records that the
// item refers to.

// Adds the item, or replaces the one with the same key. Returns true if entries were moved to another page.
// All iterators over the tree must then be repositioned.
template <class Item>
bool Store(CTransaction& layer, const Item& item, Trees trees = Trees::kAll,
           OldRecords oldRecords = OldRecords::kFree) {
  bool moved = false;
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree) {
    if (!(static_cast<unsigned>(trees) >> tree & 1)) continue;
    bool split = false;
    GetItemTree<Item>(layer, tree).Update(EntryStatus::Live, item, oldRecords, &split);
    moved |= split;
  }
  return moved;
}

// Replaces the item with a deletion marker. All key fields of `item` must be set.
template <class Item>
void Remove(CTransaction& layer, const Item& item, Trees trees = Trees::kAll,
            OldRecords oldRecords = OldRecords::kFree, Removal removal = Removal::kHidden) {
  const EntryStatus marker =
      removal == Removal::kHidden && Item::kKind.hidesAll ? EntryStatus::Deleted : EntryStatus::HidesNext;
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree)
    if (static_cast<unsigned>(trees) >> tree & 1)
      GetItemTree<Item>(layer, tree).Update(marker, item, oldRecords);
}

// Deletes the item's entry from this transaction, even if it is a deletion marker. If a master contains the
// item, it becomes visible again.
template <class Item>
void PhysicalRemove(CTransaction& layer, const Item& item, Trees trees = Trees::kAll,
                    OldRecords oldRecords = OldRecords::kFree) {
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree)
    if (static_cast<unsigned>(trees) >> tree & 1) GetItemTree<Item>(layer, tree).Remove(item, oldRecords);
}

}  // namespace storage
