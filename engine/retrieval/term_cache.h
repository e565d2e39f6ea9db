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
    if (const auto found = places_.find(key); found != places_.end()) {
      elements_.splice(elements_.begin(), elements_, found->second);
      return found->second->set;
    }
    HitSetPtr set = read();
    Add(key, set);
    return set;
  }
  void Clear() {
    elements_.clear();
    places_.clear();
    used_ = 0;
  }

 private:
  struct Element {
    std::string key;
    HitSetPtr set;
    uint64_t size;
  };

  static uint64_t SizeOf(const storage::CSmartSet& set) {
    constexpr uint64_t kElement = 500;
    return kElement + set.GetMemory() + set.Frequencies().GetMemory() + set.Offsets().GetMemory();
  }
  void Add(const std::string& key, const HitSetPtr& set) {
    elements_.push_front({key, set, SizeOf(*set)});
    places_[key] = elements_.begin();
    used_ += elements_.front().size;
    for (; used_ > room_ && elements_.size() > 1; elements_.pop_back()) {
      used_ -= elements_.back().size;
      places_.erase(elements_.back().key);
    }
  }

  const uint64_t room_;
  uint64_t used_ = 0;
  std::list<Element> elements_;  // used last first
  std::unordered_map<std::string, std::list<Element>::iterator> places_;
};

}  // namespace retrieval
