#include "manager/record_cache.h"

namespace manager {
namespace {

// A short text takes less room than its place among the others.
size_t RoomOf(const RecordText& text) {
  constexpr size_t kPlace = 192;
  return text->size() + kPlace;
}

}  // namespace

RecordText RecordCache::Find(const CPage* page, uint32_t index) {
  const Key key(page, index);
  auto place = found_ == places_.end() ? found_ : std::next(found_);
  if (place == places_.end() || place->first != key) place = places_.find(key);
  if (place == places_.end()) return nullptr;
  found_ = place;
  items_.splice(items_.begin(), items_, place->second);
  return place->second->text;
}

void RecordCache::Add(const CPage* page, uint32_t index, RecordText text) {
  const Key key(page, index);
  if (const auto old = places_.find(key); old != places_.end()) Remove(old);
  while (!items_.empty() && bytes_ + RoomOf(text) > limit_) Remove(places_.find(items_.back().key));
  bytes_ += RoomOf(text);
  items_.push_front({key, std::move(text)});
  places_[key] = items_.begin();
}

void RecordCache::Remove(Places::iterator at) {
  if (at == found_) found_ = places_.end();
  bytes_ -= RoomOf(at->second->text);
  items_.erase(at->second);
  places_.erase(at);
}

void RecordCache::Remove(const CPage* page, uint32_t first, uint32_t count) {
  auto at = places_.lower_bound({page, first});
  while (at != places_.end() && at->first.first == page && at->first.second - first < count) Remove(at++);
}

void RecordCache::Clear(const CPage* page) {
  Remove(page, 0, UINT32_MAX);
}

}  // namespace manager
