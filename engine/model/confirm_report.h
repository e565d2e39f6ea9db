// What a check of an infobase has counted, and the lines in which it is told.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace engine {

// Who a page belongs to, in one byte: in the two low bits a kind of page, in the four high ones the kind of
// items of a tree, or the partition of records. Nobody: 0.
enum PageOwner : uint8_t {
  kTreePage = 1,
  kRecordsPage = 2,
  kUnusedPage = 3,
  kOwnerMask = 3,
  kLeaf = 8,  // of a tree
};
constexpr uint8_t MakeOwnerByte(PageOwner owner, uint32_t itemKind) {
  return static_cast<uint8_t>(itemKind << 4 | owner);
}

struct StorageUsage {
  uint64_t count = 0;
  uint64_t bytes = 0;
  uint64_t free = 0;  // bytes in their pages
};

struct ConfirmInfo {
  std::vector<uint8_t> owners;           // of each page
  std::array<StorageUsage, 16> items;    // by their kind
  std::array<StorageUsage, 16> records;  // by their partition
  uint64_t headingBytes = 0;             // of the words that stand for headings
  uint64_t textBytes = 0;                // of all record texts, expanded
  bool isShadow = false;
  bool isDetailed = false;
  bool hasTextBytes = false;
};

void SendReport(const ConfirmInfo& info, const std::function<void(const std::string& line)>& send);

}  // namespace engine
