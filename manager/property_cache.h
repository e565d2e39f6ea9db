// Values of properties that were used last, for one infobase.
#pragma once

#include <list>
#include <string>

#include "common/tavid.h"

namespace manager {

enum PropertyType : uint32_t { kInfobaseProperty = 0, kObjectProperty = 1 };

// Holds one value for each owner, type and name.
class CPropertyCache {
 public:
  explicit CPropertyCache(size_t limit = 30) : limit_(limit) {}

  struct Key {
    tagTAVID owner;
    uint32_t type;
    std::string name;
    bool operator==(const Key&) const = default;
  };

  // Forgets everything when it belongs to another change version.
  void MoveTo(uint32_t version);

  // Valid until the next call; null when the value isn't known.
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
