// Finds cached pages by their keys. All keys with the same value modulo 256 can be removed at once.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace storage {

class PageCacheHashTable {
 public:
  uint32_t Find(uint32_t key) const {  // returns 0 if no page has this key
    const Table& table = tables_[key & 0xFF];
    return table.entries.empty() ? 0 : table.entries[table.FindSlot(key)].page;
  }
  void Set(uint32_t key, uint32_t page);
  void EraseKey(uint32_t key);
  std::vector<uint32_t> RemoveKeysByRemainder(
      uint8_t remainder);  // returns the pages to which the keys belonged

 private:
  struct Entry {
    uint32_t key = 0;
    uint32_t page = 0;  // 0 if this entry is free
  };
  // A hash table with open addressing. Each entry is stored in its home slot or in a later one, and there are
  // no free slots in between.
  struct Table {
    std::vector<Entry> entries;  // the size is a power of two, and there are always some free entries
    size_t used = 0;

    size_t HomeSlot(uint32_t key) const {
      return static_cast<size_t>((key >> 8) * 0x9E3779B97F4A7C15u >> 32) & (entries.size() - 1);
    }
    size_t Next(size_t slot) const { return (slot + 1) & (entries.size() - 1); }
    size_t FindSlot(uint32_t key) const {  // returns the slot that contains the key, or the free slot for it
      size_t position = HomeSlot(key);
      while (entries[position].page != 0 && entries[position].key != key) position = Next(position);
      return position;
    }
  };
  std::array<Table, 256> tables_;
};

}  // namespace storage
