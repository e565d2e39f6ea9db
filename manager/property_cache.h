// Caches the most recently used properties of an infobase. Properties are named values, such as the title.
#pragma once

#include <list>
#include <string>

#include "common/tavid.h"

namespace manager {

enum PropertyType : uint32_t { kInfobaseProperty = 0, kObjectProperty = 1 };

// Contains one value for each combination of owner, type and name.
class CPropertyCache {
 public:
  explicit CPropertyCache(size_t limit = 30) : limit_(limit) {}

  struct Key {
    tagTAVID owner;
    uint32_t type;
    std::string name;
    bool operator==(const Key&) const = default;
  };

  // Clears the cache if `currentVersion` differs from the value in the previous call. This value is the
  // infobase's change version, a number that changes whenever the infobase changes.
  void MoveTo(uint32_t currentVersion);

  // Returns null if the value isn't in the cache. The pointer is valid until a value is added or removed.
  const std::string* Find(const Key& key);
  void Add(const Key& key, std::string value);
  void Remove(const Key& key);
  void RemoveAllOf(const tagTAVID& owner, uint32_t type);

 private:
  struct Node {
    Key key;
    std::string value;
  };

  size_t limit_;
  uint32_t version_ = 0;
  std::list<Node> nodes_;  // most recently used first
};

}  // namespace manager
