#include "manager/record_cache.h"

namespace manager {
namespace {

// Returns how many bytes a cached text uses, including its entry in the cache. For a short text, the entry is
// larger than the text itself.
size_t GetMemorySize(const RecordText& text) {
  constexpr size_t kEntrySize = 192;
  return text->size() + kEntrySize;
}

}  // namespace

RecordText RecordCache::Find(const CPage* page, uint32_t index) {
  const Key key(page, index);
  auto entry = lastFound_ == itemsByKey_.end() ? lastFound_ : std::next(lastFound_);
  if (entry == itemsByKey_.end() || entry->first != key) entry = itemsByKey_.find(key);
  if (entry == itemsByKey_.end()) return nullptr;
  lastFound_ = entry;
  items_.splice(items_.begin(), items_, entry->second);
  return entry->second->text;
}

void RecordCache::Add(const CPage* page, uint32_t index, RecordText text) {
  const Key key(page, index);
  if (const auto old = itemsByKey_.find(key); old != itemsByKey_.end()) Remove(old);
  while (!items_.empty() && bytes_ + GetMemorySize(text) > limit_)
    Remove(itemsByKey_.find(items_.back().key));
  bytes_ += GetMemorySize(text);
  items_.push_front({key, std::move(text)});
  itemsByKey_[key] = items_.begin();
}

void RecordCache::Remove(ItemMap::iterator at) {
  if (at == lastFound_) lastFound_ = itemsByKey_.end();
  bytes_ -= GetMemorySize(at->second->text);
  items_.erase(at->second);
  itemsByKey_.erase(at);
}

void RecordCache::Remove(const CPage* page, uint32_t first, uint32_t count) {
  auto at = itemsByKey_.lower_bound({page, first});
  while (at != itemsByKey_.end() && at->first.first == page && at->first.second - first < count) Remove(at++);
}

void RecordCache::Clear(const CPage* page) {
  Remove(page, 0, UINT32_MAX);
}

}  // namespace manager
