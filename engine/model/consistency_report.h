// The data that is collected while an infobase is checked, and the report about it.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace engine {

// What a page is used for. The two lowest bits contain one of the first three values. The four highest bits
// contain the kind of the items in a tree, or the partition of the stored records. 0 means that the page
// doesn't belong to anything.
enum PageOwner : uint8_t {
  kTreePage = 1,
  kRecordsPage = 2,
  kUnusedPage = 3,
  kOwnerMask = 3,
  kLeaf = 8,  // additional flag for the leaves of a tree
};
constexpr uint8_t MakeOwnerByte(PageOwner owner, uint32_t itemKind) {
  return static_cast<uint8_t>(itemKind << 4 | owner);
}

struct StorageUsage {
  uint64_t count = 0;
  uint64_t bytes = 0;
  uint64_t free = 0;  // unused bytes in the pages
};

struct ConfirmInfo {
  std::vector<uint8_t> owners;           // for each page, its `PageOwner`
  std::array<StorageUsage, 16> items;    // for each kind of items in trees
  std::array<StorageUsage, 16> records;  // for each partition of stored records
  uint64_t headingBytes = 0;             // size of the index entries for headings
  uint64_t textBytes = 0;                // total size of all record texts after decompression
  bool isShadow = false;
  bool isDetailed = false;
  bool hasTextBytes = false;
};

void SendReport(const ConfirmInfo& info, const std::function<void(const std::string& line)>& sendLine);

}  // namespace engine
