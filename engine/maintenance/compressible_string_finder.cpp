#include "engine/maintenance/compressible_string_finder.h"

#include <algorithm>

#include "common/ascii_case.h"

namespace engine {

namespace {

constexpr size_t kBytes = 256;
constexpr size_t kMaxNodes = kBytes + 209612;
constexpr uint32_t kCountToGrow = 3;
constexpr size_t kMaxDepth = 20;
constexpr size_t kMaxLength = 50;
constexpr size_t kMinLength = 4;

bool EndsString(uint8_t byte) {
  const char lower = common::ToAsciiLower(static_cast<char>(byte));
  return byte == ' ' || (lower >= 'a' && lower <= 'z');
}

}  // namespace

CompressibleStringFinder::CompressibleStringFinder() : nodes_(kBytes) {
  for (size_t byte = 0; byte < kBytes; ++byte) nodes_[byte].byte = static_cast<uint8_t>(byte);
}

// Returns the node for a string followed by another byte. If the string is kNone, this is the node of the
// byte itself.
CompressibleStringFinder::Index CompressibleStringFinder::Find(Index prefix, uint8_t byte) const {
  if (prefix == kNone) return byte;
  Index child = nodes_[prefix].child;
  while (child != kNone && nodes_[child].byte != byte) child = nodes_[child].sibling;
  return child;
}

void CompressibleStringFinder::Count(Index string) {
  for (; string != kNone; string = nodes_[string].suffix) ++nodes_[string].count;
}

bool CompressibleStringFinder::Add(common::Bytes text) {
  Index string = kNone;
  size_t depth = 0;
  for (const uint8_t byte : text) {
    const Index longer = EndsString(byte) ? kNone : Find(string, byte);
    if (longer != kNone) {
      Count(longer);
      if (depth < kMaxDepth) {
        ++depth;
        string = longer;
      } else {
        string = nodes_[longer].suffix;
      }
      continue;
    }
    if (!EndsString(byte)) {
      if (nodes_[string].count < kCountToGrow)
        Count(string);
      else if (!AddChild(string, byte))
        return false;
    }
    string = kNone;
    depth = 0;
  }
  return true;
}

// Extends a string by another byte. Also extends its suffixes, from the longest one down to the first one
// that already has this extension.
bool CompressibleStringFinder::AddChild(Index prefix, uint8_t byte) {
  Index longer = kNone, found;
  for (; (found = Find(prefix, byte)) == kNone; prefix = nodes_[prefix].suffix) {
    if (nodes_.size() == kMaxNodes) return false;
    const auto grown = static_cast<Index>(nodes_.size());
    nodes_.push_back({.count = 1, .sibling = nodes_[prefix].child, .parent = prefix, .byte = byte});
    nodes_[prefix].child = grown;
    if (longer != kNone) nodes_[longer].suffix = grown;
    longer = grown;
  }
  nodes_[longer].suffix = found;
  Count(found);
  return true;
}

std::vector<uint8_t> CompressibleStringFinder::FindMostFrequentString(Index& string) const {
  string = 0;
  for (Index byte = 1; byte < kBytes; ++byte)
    if (nodes_[byte].count > nodes_[string].count) string = byte;
  std::vector<uint8_t> bytes{nodes_[string].byte};
  while (nodes_[string].child != kNone && bytes.size() < kMaxLength) {
    Index best = nodes_[string].child;
    for (Index next = nodes_[best].sibling; next != kNone; next = nodes_[next].sibling)
      if (nodes_[next].count > nodes_[best].count) best = next;
    string = best;
    bytes.push_back(nodes_[best].byte);
  }
  return bytes;
}

// Lowers the counts after a string has been taken from the tree. This affects the string, all of its
// suffixes, and the prefixes of all these strings. A prefix keeps the counts that come from other strings.
void CompressibleStringFinder::SubtractStringCount(Index string) {
  if (nodes_[string].suffix != kNone) SubtractStringCount(nodes_[string].suffix);
  for (; string != kNone; string = nodes_[string].parent) {
    uint64_t children = 0;
    for (Index child = nodes_[string].child; child != kNone; child = nodes_[child].sibling)
      children += nodes_[child].count;
    Node& node = nodes_[string];
    node.count = static_cast<uint32_t>(std::min(children, uint64_t{node.count} * 10 / 11));
  }
}

std::vector<uint8_t> CompressibleStringFinder::TakeMostFrequentStrings(size_t maxBytes) {
  std::vector<uint8_t> result(maxBytes);
  size_t freeBytes = maxBytes;
  for (size_t pass = 0; pass < maxBytes && freeBytes > 0; ++pass) {
    Index string;
    const std::vector<uint8_t> bytes = FindMostFrequentString(string);
    if (bytes.size() >= kMinLength) {
      if (bytes.size() > freeBytes) break;
      freeBytes -= bytes.size();
      std::copy(bytes.begin(), bytes.end(), result.begin() + static_cast<ptrdiff_t>(freeBytes));
    }
    SubtractStringCount(string);
  }
  return result;
}

}  // namespace engine
