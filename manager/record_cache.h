// Caches the text of records that pages have read. There is one cache for the whole process.
#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <vector>

namespace manager {

class CPage;

// A text remains valid as long as somebody uses it, even if it is removed from the cache.
using RecordText = std::shared_ptr<const std::vector<uint8_t>>;

// If the cache is full, the least recently used texts are removed. A single text may be larger than the
// limit; it is then the only one in the cache.
class RecordCache {
 public:
  explicit RecordCache(size_t limit = 16 << 20) : limit_(limit) {}

  RecordText Find(const CPage* page, uint32_t index);  // null if it isn't in the cache
  void Add(const CPage* page, uint32_t index, RecordText text);
  void Remove(const CPage* page, uint32_t first, uint32_t count);
  void Clear(const CPage* page);

  size_t SizeInBytes() const { return bytes_; }

 private:
  using Key = std::pair<const CPage*, uint32_t>;
  struct Item {
    Key key;
    RecordText text;
  };
  using Items = std::list<Item>;  // most recently used first

  using ItemMap = std::map<Key, Items::iterator>;

  void Remove(ItemMap::iterator at);

  size_t limit_;
  size_t bytes_ = 0;
  Items items_;
  ItemMap itemsByKey_;
  // Most clients read one record after another, so the entry after the most recently found one is checked
  // first. This member must be declared after `itemsByKey_`, because it is initialized with an iterator of
  // that map.
  ItemMap::iterator lastFound_ = itemsByKey_.end();
};

}  // namespace manager
