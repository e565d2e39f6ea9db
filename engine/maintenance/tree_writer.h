// Builds a tree from entries that are already sorted by their keys.
#pragma once

#include <vector>

#include "engine/storage/records/item_tree.h"

namespace engine {

// Fills one page after the other, so that it never has to search for the page to which an entry belongs. The
// transaction must not contain such a tree yet. The entries are in the tree only after `Finish` has been
// called.
class TreeWriter {
 public:
  TreeWriter(storage::CTransaction& target, const storage::BITEMDESCRIPTOR& tree);

  template <class Item>
  void Append(const Item& item) {
    common::ByteWriter entry;
    Compress(tree_.elements, storage::EntryStatus::Live, &item, storage::Fields::All, entry);
    AppendEntry(entry.Get());
  }
  void FinishTree();

 private:
  void AppendEntry(common::Bytes entry);
  void AddChild(size_t parentHeight, uint32_t previousChild, common::Bytes separator, uint32_t child);

  storage::CTransaction& target_;
  const storage::BITEMDESCRIPTOR tree_;
  storage::PageHandle leaf_;
  // Inner pages that are being filled, from the one above the leaf up to the root.
  std::vector<storage::PageHandle> nodes_;
};

}  // namespace engine
