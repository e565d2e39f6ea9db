// Iterators that return items in the order of their keys.
#pragma once

#include <iterator>
#include <optional>
#include <vector>

#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace storage {

// Selects the items that an iterator visits.
enum class Listing {
  kAllLayers,  // items of the transaction and its masters
  kThisLayer,  // only items of the transaction itself
  // Like kThisLayer, but also visits the deletion markers of removed items.
  kThisLayerWithMarkers,
};

// Iterates over a tree in a transaction and its masters as if they were one tree. If several of them contain
// the same key, the entry from the uppermost transaction is used.
//
// While the iterator is on an entry, it keeps pages in use. It must therefore be destroyed before the current
// subtransaction ends. After a change to the tree, it must be repositioned.
class CMergedTrees {
 public:
  CMergedTrees(CTransaction& topLayer, const BITEMDESCRIPTOR& tree, Listing listing);

  // These functions return false if there is no entry to move to.
  bool ToFirst();
  bool ToLast();
  bool Next();      // moves to the first entry if the iterator is before the start
  bool Previous();  // moves to the last entry if the iterator is past the end
  // Move to the entry with this key, and return true if it exists. Otherwise, `SkipTo` moves to the next
  // entry and `SkipBackTo` to the previous one.
  bool SkipTo(common::Bytes key);
  bool SkipBackTo(common::Bytes key);

  bool IsOnEntry() const { return current_ != kNone; }
  common::Bytes GetEntry() const { return layers_[current_].entries.GetCompressed(); }
  CTransaction& GetSourceLayer() const { return *layers_[current_].transaction; }

 private:
  struct Layer {
    CTransaction* transaction;
    CBPIterator entries;
    bool isAtKey;
  };
  enum class Direction { kForward, kBack };
  static constexpr size_t kNone = SIZE_MAX;

  void MoveOneEntry(Direction direction);
  bool SelectCurrentLayer(Direction direction);

  bool withMarkers_;
  std::vector<Layer> layers_;  // the transaction itself, followed by its masters
  size_t current_ = kNone;
  Direction direction_ = Direction::kBack;
};

// Iterates over decoded items:
//
//   CInfoItemIterator<CBHeading> heading(work, 1);
//   for (heading.SkipTo(CBHeading::KeyForLevel(level, position)); heading; heading.Next()) Use(*heading);
template <class Item>
class CInfoItemIterator {
 public:
  // The new iterator is before the first item.
  explicit CInfoItemIterator(CTransaction& topLayer, size_t treeIndex = 0,
                             Listing listing = Listing::kAllLayers)
      : entries_(topLayer, Item::kKind.trees[treeIndex], listing), tree_(treeIndex) {}

  bool ToFirst() { return ResetItem(entries_.ToFirst()); }
  bool ToLast() { return ResetItem(entries_.ToLast()); }
  bool Next() { return ResetItem(entries_.Next()); }
  bool Previous() { return ResetItem(entries_.Previous()); }
  // The key must belong to the tree that the iterator uses.
  bool SkipTo(const ItemKey<Item>& key) { return ResetItem(entries_.SkipTo(detail::EncodeKey(key))); }
  bool SkipBackTo(const ItemKey<Item>& key) { return ResetItem(entries_.SkipBackTo(detail::EncodeKey(key))); }
  // Moves to the item, or to the next one if the item was removed. Use this function to continue after a
  // change to the tree.
  bool SkipTo(const Item& item) { return SkipTo(ItemKey<Item>{item, tree_}); }

  explicit operator bool() const { return entries_.IsOnEntry(); }
  const Item& operator*() const {
    if (!item_) {
      item_.emplace();
      Decompress(Item::kKind.trees[tree_].elements, entries_.GetEntry(), &*item_);
      item_->source = &entries_.GetSourceLayer();
    }
    return *item_;
  }
  const Item* operator->() const { return &**this; }
  EntryStatus GetStatus() const { return GetObjectStatus(entries_.GetEntry()); }

 private:
  bool ResetItem(bool isOnEntry) {
    item_.reset();
    return isOnEntry;
  }

  CMergedTrees entries_;
  size_t tree_;
  mutable std::optional<Item> item_;  // decoded on first access
};

// All items of a kind, for range-based `for` loops.
template <class Item>
class AllItems {
 public:
  explicit AllItems(CTransaction& topLayer, size_t treeIndex = 0, Listing listing = Listing::kAllLayers)
      : items_(topLayer, treeIndex, listing) {}

  struct Cursor {
    CInfoItemIterator<Item>* items;
    const Item& operator*() const { return **items; }
    void operator++() { items->Next(); }
    bool operator==(std::default_sentinel_t) const { return !*items; }
  };
  Cursor begin() {
    items_.ToFirst();
    return {&items_};
  }
  std::default_sentinel_t end() const { return {}; }

 private:
  CInfoItemIterator<Item> items_;
};

// Finds the level with this ID in the transaction and its masters.
std::optional<CBLevel> RetrieveLevel(CTransaction& topLayer, const STAVID& id);

}  // namespace storage
