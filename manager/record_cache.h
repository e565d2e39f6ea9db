// Stored text of the records that pages have read, for the whole process.
#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <vector>

namespace manager {

class CPage;

// A text stays alive while somebody holds it, whatever happens to the cache.
using RecordText = std::shared_ptr<const std::vector<uint8_t>>;

// What was used least recently goes first when the limit is reached. One text larger than the limit is kept
// alone.
class RecordCache {
 public:
  explicit RecordCache(size_t limit = 16 << 20) : limit_(limit) {}

  RecordText Find(const CPage* page, uint32_t index);  // null when it is not there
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
  ItemMap::iterator lastFound_ = itemsByKey_.end();  // last: whoever reads on wants the next one
};

}  // namespace manager
