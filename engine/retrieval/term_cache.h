// The terms that queries have read last, decoded, as far as they fit into a given room.
#pragma once

#include <list>
#include <string>
#include <unordered_map>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class TermCache {
 public:
  explicit TermCache(uint64_t room) : room_(room) {}

  template <class Read>
  HitSetPtr Get(const std::string& key, Read&& read) {
    if (const auto found = places_.find(key); found != places_.end() && found->second->set) {
      elements_.splice(elements_.begin(), elements_, found->second);
      return found->second->set;
    }
    HitSetPtr set = read();
    Add(key, set);
    return set;
  }
  // That somebody has asked for a term, but not read all of it.
  void Note(const std::string& key) {
    if (!Knows(key)) Add(key, nullptr);
  }
  bool Knows(const std::string& key) const { return places_.contains(key); }
  void Clear() {
    elements_.clear();
    places_.clear();
    used_ = 0;
  }

 private:
  struct Element {
    std::string key;
    HitSetPtr set;  // null: only noted
    uint64_t size;
  };

  static uint64_t SizeOf(const HitSetPtr& set) {
    constexpr uint64_t kElement = 500;
    return kElement +
           (set ? set->GetMemory() + set->Frequencies().GetMemory() + set->Offsets().GetMemory() : 0);
  }
  void Add(const std::string& key, const HitSetPtr& set) {
    if (const auto noted = places_.find(key); noted != places_.end()) Remove(noted->second);
    elements_.push_front({key, set, SizeOf(set)});
    places_[key] = elements_.begin();
    used_ += elements_.front().size;
    while (used_ > room_ && elements_.size() > 1) Remove(std::prev(elements_.end()));
  }
  void Remove(std::list<Element>::iterator element) {
    used_ -= element->size;
    places_.erase(element->key);
    elements_.erase(element);
  }

  const uint64_t room_;
  uint64_t used_ = 0;
  std::list<Element> elements_;  // used last first
  std::unordered_map<std::string, std::list<Element>::iterator> places_;
};

}  // namespace retrieval
