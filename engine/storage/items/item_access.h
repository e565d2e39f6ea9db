// Items as one transaction shows them: its own, and behind them those of its masters.
#pragma once

#include <optional>
#include <utility>

#include "engine/storage/items/item_kinds.h"

namespace storage {

enum class Trees : uint8_t { kFirst = 1, kSecond = 2, kAll = 3 };

// What removes an item: kHidden leaves a marker, behind which no master shows one either; kHiddenInNext
// leaves one that hides the item of the next master only.
enum class Removal { kHidden, kHiddenInNext };

template <class Item>
ItemTree<Item> GetItemTree(CTransaction& layer, size_t treeIndex) {
  return {layer, Item::kKind.trees[treeIndex]};
}

// ---- Looking up, through the masters. `source` names the transaction that holds the item.

namespace detail {
// The entry that counts for the key, in the transaction that holds it; null when there is none.
CTransaction* LogicalRetrieve(CTransaction& top, const BITEMDESCRIPTOR& tree, common::Bytes key,
                              std::vector<uint8_t>& entry);
bool HasStreams(const BITEMDESCRIPTOR& tree);

template <class Item>
std::vector<uint8_t> EncodeKey(const ItemKey<Item>& key) {
  common::ByteWriter out;
  Compress(Item::kKind.trees[key.tree].elements, EntryStatus::New, &key.item, Fields::OwnKey, out);
  return out.TakeBytes();
}
}  // namespace detail

// Fills the fields that this tree holds.
template <class Item>
std::optional<Item> Retrieve(CTransaction& top, const ItemKey<Item>& key) {
  const BITEMDESCRIPTOR& tree = Item::kKind.trees[key.tree];
  std::vector<uint8_t> entry;
  CTransaction* source = detail::LogicalRetrieve(top, tree, detail::EncodeKey(key), entry);
  if (!source) return {};
  std::optional<Item> item(std::in_place);
  Decompress(tree.elements, entry, &*item);
  item->source = source;
  return item;
}

template <class Item>
bool Exists(CTransaction& top, const ItemKey<Item>& key) {
  std::vector<uint8_t> entry;
  return detail::LogicalRetrieve(top, Item::kKind.trees[key.tree], detail::EncodeKey(key), entry);
}

// Fills all fields, from both trees where one does not hold everything.
template <class Item>
std::optional<Item> RetrieveAll(CTransaction& top, const ItemKey<Item>& key) {
  std::optional<Item> item = Retrieve(top, key);
  if (!item || Item::kKind.trees.size() == 1) return item;
  const ItemKey<Item> other{*item, 1 - key.tree};
  const BITEMDESCRIPTOR& tree = Item::kKind.trees[other.tree];
  std::vector<uint8_t> entry;
  if (CTransaction* source = detail::LogicalRetrieve(top, tree, detail::EncodeKey(other), entry)) {
    Decompress(tree.elements, entry, &*item);
    if (detail::HasStreams(tree)) item->source = source;
  }
  return item;
}

// ---- One transaction alone.

// The status of its entry; `item`, when given, is filled, of a marker with its keys.
template <class Item>
EntryStatus PhysicalRetrieve(CTransaction& layer, const ItemKey<Item>& key, Item* item = nullptr) {
  if (!item) return GetItemTree<Item>(layer, key.tree).LogicalExists(key.item);
  *item = key.item;
  EntryStatus status = GetItemTree<Item>(layer, key.tree).LogicalRetrieve(*item);
  if (status != EntryStatus::NotFound) item->source = &layer;
  return status;
}

// ---- Changing. Only the given transaction changes, and the item's records must lie in it.

// Adds the item, or replaces the one with its key. True when entries of a tree that somebody walks have
// moved.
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

// Leaves a marker with the item's keys, all of which must be set.
template <class Item>
void Remove(CTransaction& layer, const Item& item, Trees trees = Trees::kAll,
            OldRecords oldRecords = OldRecords::kFree, Removal removal = Removal::kHidden) {
  const EntryStatus marker =
      removal == Removal::kHidden && Item::kKind.hidesAll ? EntryStatus::Deleted : EntryStatus::HidesNext;
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree)
    if (static_cast<unsigned>(trees) >> tree & 1)
      GetItemTree<Item>(layer, tree).Update(marker, item, oldRecords);
}

// Takes out what this transaction holds, a marker too: then its masters answer again.
template <class Item>
void PhysicalRemove(CTransaction& layer, const Item& item, Trees trees = Trees::kAll,
                    OldRecords oldRecords = OldRecords::kFree) {
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree)
    if (static_cast<unsigned>(trees) >> tree & 1) GetItemTree<Item>(layer, tree).Remove(item, oldRecords);
}

}  // namespace storage
