#include "engine/storage/record_sets/set_cache.h"

#include <algorithm>

namespace storage {

// Finds and stores sets in a list ordered by use. A hit in either `Find` or `Add` moves the
// element to the front, so `Add` evicts the one unused for longest.
std::list<CSetCache::Element>::iterator CSetCache::FindElement(const SetKey& key) {
  auto found = std::find_if(elements_.begin(), elements_.end(),
                            [&](auto& element) { return element.key->IsEqual(key); });
  // Splicing relinks the node without copying it, so `found` stays valid for the caller.
  if (found != elements_.end()) elements_.splice(elements_.begin(), elements_, found);
  return found;
}

std::shared_ptr<const CBasicSet> CSetCache::Find(const SetKey& key) {
  auto found = FindElement(key);
  return found == elements_.end() ? nullptr : found->set;
}

void CSetCache::Add(std::unique_ptr<const SetKey> key, std::shared_ptr<const CBasicSet> set) {
  if (auto found = FindElement(*key); found != elements_.end()) {
    found->set = std::move(set);
    return;
  }
  elements_.push_front({std::move(key), std::move(set)});
  if (elements_.size() > kMaxSets) elements_.pop_back();
}

}  // namespace storage
