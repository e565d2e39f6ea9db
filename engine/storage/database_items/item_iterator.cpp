#include "engine/storage/database_items/item_iterator.h"

namespace storage {

CMergedTrees::CMergedTrees(CTransaction& topLayer, const BITEMDESCRIPTOR& tree, Listing listing)
    : withMarkers_(listing == Listing::kThisLayerWithMarkers) {
  for (CTransaction* layer = &topLayer; layer; layer = layer->GetMaster()) {
    layers_.push_back(
        {layer, CBPIterator(CBPlusTree(*layer, tree.root, tree.elements), CBPIterator::Show::kPhysical),
         false});
    if (listing != Listing::kAllLayers) break;
  }
}

bool CMergedTrees::ToFirst() {
  for (Layer& layer : layers_) layer.entries.ToFirst();
  return SelectCurrentLayer(Direction::kForward);
}
bool CMergedTrees::ToLast() {
  for (Layer& layer : layers_) layer.entries.ToLast();
  return SelectCurrentLayer(Direction::kBack);
}
bool CMergedTrees::SkipTo(common::Bytes key) {
  for (Layer& layer : layers_) layer.entries.SkipTo(key);
  return SelectCurrentLayer(Direction::kForward) && layers_[current_].entries.CompareTo(key) == 0;
}
bool CMergedTrees::SkipBackTo(common::Bytes key) {
  for (Layer& layer : layers_) layer.entries.SkipBackTo(key);
  return SelectCurrentLayer(Direction::kBack) && layers_[current_].entries.CompareTo(key) == 0;
}

bool CMergedTrees::Next() {
  MoveOneEntry(Direction::kForward);
  return SelectCurrentLayer(Direction::kForward);
}
bool CMergedTrees::Previous() {
  MoveOneEntry(Direction::kBack);
  return SelectCurrentLayer(Direction::kBack);
}

// Moves the iterators of all layers past the current key. As long as the direction stays the same, only the
// iterators on this key have to move: all others are already on the first entry past it. After a change of
// direction, the others are on the wrong side of the current key, so all iterators move by one entry.
void CMergedTrees::MoveOneEntry(Direction direction) {
  const bool turned = direction != direction_;
  direction_ = direction;
  for (Layer& layer : layers_) {
    if (!turned && !layer.isAtKey) continue;
    if (direction == Direction::kForward)
      layer.entries.Next();
    else
      layer.entries.Previous();
  }
}

// Selects the nearest entry in this direction. If several layers contain its key, the uppermost one is used.
// Skips keys that are hidden by a deletion marker.
bool CMergedTrees::SelectCurrentLayer(Direction direction) {
  direction_ = direction;
  for (;; MoveOneEntry(direction)) {
    const Layer* nearest = nullptr;
    for (Layer& layer : layers_) {
      layer.isAtKey = layer.entries.IsOnEntry();
      if (!layer.isAtKey) continue;
      int order = nearest ? layer.entries.CompareTo(nearest->entries.GetCompressed()) : -1;
      if (nearest && direction == Direction::kBack) order = -order;
      if (order < 0) {
        for (Layer* above = layers_.data(); above != &layer; ++above) above->isAtKey = false;
        nearest = &layer;
      }
      layer.isAtKey = order <= 0;
    }
    current_ = kNone;
    if (!nearest) return false;
    for (size_t i = 0; i < layers_.size(); ++i) {
      if (!layers_[i].isAtKey) continue;
      const EntryStatus status = GetObjectStatus(layers_[i].entries.GetCompressed());
      if (withMarkers_ || !IsDeletionMarker(status)) {
        current_ = i;
        return true;
      }
      if (status == EntryStatus::Deleted) break;
      ++i;  // the marker hides the entry in the next layer
    }
  }
}

std::optional<CBLevel> RetrieveLevel(CTransaction& topLayer, const STAVID& id) {
  for (const CBLevel& level : AllItems<CBLevel>(topLayer))
    if (level.id == id) return level;
  return {};
}

}  // namespace storage
