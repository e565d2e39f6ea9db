#include "manager/property_cache.h"

#include <algorithm>

namespace manager {

void CPropertyCache::MoveTo(uint32_t currentVersion) {
  if (currentVersion != version_) nodes_.clear();
  version_ = currentVersion;
}

const std::string* CPropertyCache::Find(const Key& key) {
  const auto found = std::ranges::find(nodes_, key, &Node::key);
  if (found == nodes_.end()) return nullptr;
  nodes_.splice(nodes_.begin(), nodes_, found);
  return &found->value;
}

void CPropertyCache::Add(const Key& key, std::string value) {
  Remove(key);
  if (nodes_.size() >= limit_) nodes_.pop_back();
  nodes_.push_front({key, std::move(value)});
}

void CPropertyCache::Remove(const Key& key) {
  nodes_.remove_if([&](const Node& node) { return node.key == key; });
}

void CPropertyCache::RemoveAllOf(const tagTAVID& owner, uint32_t type) {
  nodes_.remove_if([&](const Node& node) { return node.key.owner == owner && node.key.type == type; });
}

}  // namespace manager
