// Builds a tree from entries that come in the order of their keys.
#pragma once

#include <vector>

#include "engine/storage/records/item_tree.h"

namespace engine {

// Every page is filled before the next one begins, and none is looked for. The transaction has no such tree
// yet. What is written stands in the tree once `Finish` has run.
class TreeWriter {
 public:
  TreeWriter(storage::CTransaction& target, const storage::BITEMDESCRIPTOR& tree);

  template <class Item>
  void Append(const Item& item) {
    common::ByteWriter entry;
    Compress(tree_.elements, storage::EntryStatus::Live, &item, storage::Fields::All, entry);
    AppendEntry(entry.Get());
  }
  void Finish();

 private:
  void AppendEntry(common::Bytes entry);
  void AddChild(size_t height, uint32_t previousChild, common::Bytes separator, uint32_t child);

  storage::CTransaction& target_;
  const storage::BITEMDESCRIPTOR tree_;
  storage::PageHandle leaf_;
  std::vector<storage::PageHandle> nodes_;  // that are being filled, from the one above the leaf to the root
};

}  // namespace engine
