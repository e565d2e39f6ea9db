// Items in the order of their keys.
#pragma once

#include <iterator>
#include <optional>
#include <vector>

#include "engine/storage/items/item_access.h"

namespace storage {

// Which transactions are listed, and whether markers of what was removed are shown.
enum class Listing {
  kAllLayers,  // as the transaction and its masters show them together
  kThisLayer,  // what the transaction holds itself
  kThisLayerWithMarkers,
};

// Walks one tree of a transaction and of its masters as if they were one. Where several hold a key, the
// nearest one counts. It holds pages while it stands on an entry, so it ends before the level of its
// transaction does; after a change to the tree it is positioned anew.
class CMergedTrees {
 public:
  CMergedTrees(CTransaction& top, const BITEMDESCRIPTOR& tree, Listing listing);

  // Each returns whether the iterator stands on an entry now.
  bool ToFirst();
  bool ToLast();
  bool Next();      // from before the start: the first
  bool Previous();  // from past the end: the last
  // To the entry with the key or the next one after it; `SkipBack`: or the next one before it. Returns
  // whether it stands on the very key.
  bool SkipTo(common::Bytes key);
  bool SkipBackTo(common::Bytes key);

  bool IsOnEntry() const { return current_ != kNone; }
  common::Bytes GetEntry() const { return layers_[current_].entries.GetCompressed(); }
  CTransaction& GetSource() const { return *layers_[current_].transaction; }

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
  std::vector<Layer> layers_;  // from the top down
  size_t current_ = kNone;
  Direction direction_ = Direction::kBack;
};

// The same with decoded items:
//
//   CInfoItemIterator<CBHeading> heading(work, 1);
//   for (heading.SkipTo(CBHeading::OfLevel(level, position)); heading; heading.Next()) Use(*heading);
template <class Item>
class CInfoItemIterator {
 public:
  // Stands before the first item.
  explicit CInfoItemIterator(CTransaction& top, size_t treeIndex = 0, Listing listing = Listing::kAllLayers)
      : entries_(top, Item::kKind.trees[treeIndex], listing), tree_(treeIndex) {}

  bool ToFirst() { return ResetItem(entries_.ToFirst()); }
  bool ToLast() { return ResetItem(entries_.ToLast()); }
  bool Next() { return ResetItem(entries_.Next()); }
  bool Previous() { return ResetItem(entries_.Previous()); }
  // The key must be one of the tree that is walked.
  bool SkipTo(const ItemKey<Item>& key) { return ResetItem(entries_.SkipTo(detail::EncodeKey(key))); }
  bool SkipBackTo(const ItemKey<Item>& key) { return ResetItem(entries_.SkipBackTo(detail::EncodeKey(key))); }
  // To where the item stands, or stood, after changes to the tree.
  bool SkipTo(const Item& item) { return SkipTo(ItemKey<Item>{item, tree_}); }

  explicit operator bool() const { return entries_.IsOnEntry(); }
  const Item& operator*() const {
    if (!item_) {
      item_.emplace();
      Decompress(Item::kKind.trees[tree_].elements, entries_.GetEntry(), &*item_);
      item_->source = &entries_.GetSource();
    }
    return *item_;
  }
  const Item* operator->() const { return &**this; }
  EntryStatus GetStatus() const { return GetObjectStatus(entries_.GetEntry()); }

 private:
  bool ResetItem(bool result) {
    item_.reset();
    return result;
  }

  CMergedTrees entries_;
  size_t tree_;
  mutable std::optional<Item> item_;  // decoded when first asked for
};

// All items of a kind, to be looped over.
template <class Item>
class AllItems {
 public:
  explicit AllItems(CTransaction& top, size_t treeIndex = 0, Listing listing = Listing::kAllLayers)
      : items_(top, treeIndex, listing) {}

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

// The level with this ID, as the transaction and its masters show it.
std::optional<CBLevel> RetrieveLevel(CTransaction& top, const STAVID& id);

}  // namespace storage
