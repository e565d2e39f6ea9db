// The terms that queries have read last, decoded. All open infobases of the process have a part of the memory
// for theirs together: what was used longest ago goes first, whoever has read it.
//
// Used under the engine's server lock.
#pragma once

#include <list>
#include <string>
#include <unordered_map>

#include "engine/retrieval/searched_infobase.h"
#include "engine/storage/pages/page_cache.h"

namespace retrieval {

// Those of one infobase.
class TermCache {
 public:
  TermCache() = default;
  TermCache(const TermCache&) = delete;
  TermCache& operator=(const TermCache&) = delete;
  ~TermCache() { Clear(); }

  template <class Read>
  HitSetPtr Get(const std::string& key, Read&& read) {
    if (const auto found = places_.find(key); found != places_.end() && found->second->set) {
      std::list<Element>& elements = GetAll().elements;
      elements.splice(elements.begin(), elements, found->second);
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
    while (!places_.empty()) Remove(places_.begin()->second);
  }

 private:
  struct Element {
    TermCache* owner;
    std::string key;
    HitSetPtr set;  // null: only noted
    uint64_t size;
  };
  struct All {
    std::list<Element> elements;  // used last first
    uint64_t used = 0;
  };

  static All& GetAll() {
    static auto* const all = new All;
    return *all;
  }
  static uint64_t GetRoom() {
    constexpr uint64_t kShareOfMemory = 16;  // of what pages may take
    return storage::PageCache::GetMemoryLimit() / kShareOfMemory;
  }
  static uint64_t SizeOf(const HitSetPtr& set) {
    constexpr uint64_t kElement = 500;
    return kElement +
           (set ? set->GetMemory() + set->Frequencies().GetMemory() + set->Offsets().GetMemory() : 0);
  }
  void Add(const std::string& key, const HitSetPtr& set) {
    if (const auto noted = places_.find(key); noted != places_.end()) Remove(noted->second);
    auto& [elements, used] = GetAll();
    elements.push_front({this, key, set, SizeOf(set)});
    places_[key] = elements.begin();
    used += elements.front().size;
    while (used > GetRoom() && elements.size() > 1) Remove(std::prev(elements.end()));
  }
  static void Remove(std::list<Element>::iterator element) {
    GetAll().used -= element->size;
    element->owner->places_.erase(element->key);
    GetAll().elements.erase(element);
  }

  std::unordered_map<std::string, std::list<Element>::iterator> places_;
};

}  // namespace retrieval
