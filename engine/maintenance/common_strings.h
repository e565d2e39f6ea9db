// Strings without letters and blanks that occur often in many texts.
#pragma once

#include <cstdint>
#include <vector>

#include "common/bytes.h"

namespace engine {

// A tree of all strings that were seen. One grows by a byte only once it has been met a few times, so that
// the room goes to those that repeat. Each string counts for its own ends as well: these are found through
// its suffix, the same string without its first byte.
class CommonStrings {
 public:
  CommonStrings();

  bool Add(common::Bytes text);  // false: the tree is full

  // The most frequent strings without gaps, the best one last. Each is taken out of the tree.
  std::vector<uint8_t> TakeMostFrequent(size_t size);

 private:
  // The first 256 nodes are the single bytes.
  using Index = uint32_t;
  static constexpr Index kNone = UINT32_MAX;
  struct Node {
    uint32_t count = 0;
    Index child = kNone, sibling = kNone, parent = kNone, suffix = kNone;
    uint8_t byte = 0;
  };

  Index Find(Index prefix, uint8_t byte) const;
  void Count(Index string);
  bool AddChild(Index prefix, uint8_t byte);
  std::vector<uint8_t> FindMostFrequent(Index& string) const;
  void SubtractCount(Index string);

  std::vector<Node> nodes_;
};

}  // namespace engine
