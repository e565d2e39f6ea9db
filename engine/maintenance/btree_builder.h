// Builds a tree from entries that are already sorted by their keys.
#pragma once

#include <vector>

#include "engine/storage/records/typed_btree.h"

namespace engine {

// Builds a new tree by filling one page at a time, so that it never has to search for the page to which an
// entry belongs. The transaction must not contain this tree yet. The tree contains the entries only after
// `FinishTree` has been called.
class BtreeBuilder {
 public:
  BtreeBuilder(storage::CTransaction& target, const storage::BITEMDESCRIPTOR& tree);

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
