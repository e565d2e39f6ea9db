/*
 * Searches the layers from the top down, so that an upper entry or deletion marker overrides those
 * below it.
 */
#include "engine/storage/database_items/item_lookup_and_storage.h"

#include <algorithm>

namespace storage::detail {

CTransaction* LogicalRetrieve(CTransaction& topLayer, const BITEMDESCRIPTOR& tree, common::Bytes key,
                              std::vector<uint8_t>& entry) {
  for (CTransaction* layer = &topLayer; layer; layer = layer->GetMaster()) {
    switch (CBPlusTree(*layer, tree.root, tree.elements).LogicalRetrieve(key, entry)) {
      case EntryStatus::New:
      case EntryStatus::Live:
        return layer;
      case EntryStatus::Deleted:
        return nullptr;
      case EntryStatus::HidesNext:
        // The loop advances once more, so a marker in A, above B and C, resumes the search at C.
        // Without B, that advance would dereference null.
        layer = layer->GetMaster();
        if (!layer) return nullptr;
        break;
      case EntryStatus::NotFound:
        break;
    }
  }
  return nullptr;
}

// `RetrieveAll` lets the other tree it reads replace `source` only if this returns true.
bool HasStreams(const BITEMDESCRIPTOR& tree) {
  return std::any_of(tree.elements.begin(), tree.elements.end(),
                     [](const Element& element) { return element.IsStream(); });
}

}  // namespace storage::detail
