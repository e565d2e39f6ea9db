// Functions that list the items in a shadow's own file, or remove them so that the master's items are visible
// again.
#pragma once

#include "engine/reconcile/reconciliation_with_new_edition.h"
#include "engine/storage/database_items/item_iterator.h"

namespace engine {

template <class Item>
struct ShadowItem {
  Item item;  // if the item is deleted, only the keys are set
  bool isDeleted;
};

// Calls `visit` for each item in the shadow's file, in the order of the tree.
template <class Item, class Visit>
void ForEachShadowItem(const ShadowLayers& layers, size_t treeIndex, Visit&& visit) {
  const storage::BITEMDESCRIPTOR& kind = Item::kKind.trees[treeIndex];
  storage::CMergedTrees entries(layers.file, kind, storage::Listing::kThisLayerWithMarkers);
  while (entries.Next()) {
    ShadowItem<Item> held{{}, storage::IsDeletionMarker(storage::GetObjectStatus(entries.GetEntry()))};
    Decompress(kind.elements, entries.GetEntry(), &held.item);
    held.item.source = &layers.file;
    visit(std::move(held));
  }
}

// Removes all items of this kind from the shadow's file during the next save. An item that is stored under
// the same key before the save isn't removed.
template <class Item>
void RemoveAllShadowItems(const ShadowLayers& layers) {
  for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree)
    ForEachShadowItem<Item>(layers, tree, [&](const ShadowItem<Item>& held) {
      Remove(layers.work, held.item, static_cast<storage::Trees>(1 << tree), storage::OldRecords::kFree,
             storage::Removal::kHiddenInNext);
    });
}

}  // namespace engine
