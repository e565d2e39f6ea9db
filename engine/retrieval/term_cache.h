// Keeps the terms that queries have read most recently, with their records already decoded. All open
// infobases of the process share the same memory for this. If it is full, the terms that haven't been used
// for the longest time are removed first, no matter which infobase they belong to.
//
// Use this only while holding the engine's server lock.
#pragma once

#include <list>
#include <string>
#include <unordered_map>

#include "engine/retrieval/query_backend.h"
#include "engine/storage/infobase_file/page_cache.h"

namespace retrieval {

// The cached terms of one infobase.
class TermCache {
 public:
  TermCache() = default;
  TermCache(const TermCache&) = delete;
  TermCache& operator=(const TermCache&) = delete;
  ~TermCache() { Clear(); }

  template <class Read>
  HitSetPtr Get(const std::string& key, Read&& loadTerm) {
    if (const auto found = elementsByKey_.find(key); found != elementsByKey_.end() && found->second->set) {
      std::list<Element>& elements = GetSharedCache().elements;
      elements.splice(elements.begin(), elements, found->second);
      return found->second->set;
    }
    HitSetPtr set = loadTerm();
    Add(key, set);
    return set;
  }
  // Remembers that a term was requested, although not all of its records were read.
  void RememberRequest(const std::string& key) {
    if (!ContainsTerm(key)) Add(key, nullptr);
  }
  bool ContainsTerm(const std::string& key) const { return elementsByKey_.contains(key); }
  void Clear() {
    while (!elementsByKey_.empty()) Remove(elementsByKey_.begin()->second);
  }

 private:
  struct Element {
    TermCache* owner;
    std::string key;
    HitSetPtr set;  // null if the records weren't read
    uint64_t size;
  };
  struct SharedCache {
    std::list<Element> elements;  // most recently used first
    uint64_t used = 0;
  };

  static SharedCache& GetSharedCache() {
    static auto* const all = new SharedCache;
    return *all;
  }
  // Returns the memory limit for this cache, which is 1/16 of the limit for the page cache.
  static uint64_t GetMemoryLimit() {
    constexpr uint64_t kShareOfMemory = 16;
    return storage::PageCache::GetMemoryLimit() / kShareOfMemory;
  }
  static uint64_t GetSetMemorySize(const HitSetPtr& set) {
    constexpr uint64_t kElement = 500;
    return kElement +
           (set ? set->GetMemory() + set->Frequencies().GetMemory() + set->Offsets().GetMemory() : 0);
  }
  void Add(const std::string& key, const HitSetPtr& set) {
    if (const auto existing = elementsByKey_.find(key); existing != elementsByKey_.end())
      Remove(existing->second);
    auto& [elements, used] = GetSharedCache();
    elements.push_front({this, key, set, GetSetMemorySize(set)});
    elementsByKey_[key] = elements.begin();
    used += elements.front().size;
    while (used > GetMemoryLimit() && elements.size() > 1) Remove(std::prev(elements.end()));
  }
  static void Remove(std::list<Element>::iterator cachedTerm) {
    GetSharedCache().used -= cachedTerm->size;
    cachedTerm->owner->elementsByKey_.erase(cachedTerm->key);
    GetSharedCache().elements.erase(cachedTerm);
  }

  std::unordered_map<std::string, std::list<Element>::iterator> elementsByKey_;
};

}  // namespace retrieval
