// Finds strings without letters and blanks that are frequent in many texts, such as formatting codes.
#pragma once

#include <cstdint>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace engine {

// A tree of the strings that occur in the texts. A string is extended by another byte only after it has
// occurred a few times, so that the memory is used for strings that repeat. Each occurrence also counts for
// all suffixes of the string. To find them, `suffix` in each node refers to the same string without its first
// byte.
class CompressibleStringFinder {
 public:
  CompressibleStringFinder();

  bool Add(common::Bytes text);  // returns false if the tree is full

  // Removes the most frequent strings from the tree, and returns them without separators. The most frequent
  // one is at the end, and any unused bytes at the beginning are 0.
  std::vector<uint8_t> TakeMostFrequentStrings(size_t maxBytes);

 private:
  // The first 256 nodes represent the single bytes.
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
  std::vector<uint8_t> FindMostFrequentString(Index& string) const;
  void SubtractStringCount(Index string);

  std::vector<Node> nodes_;
};

}  // namespace engine
