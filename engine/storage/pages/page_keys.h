// Which page has which key. The keys with the same remainder modulo 256 can be taken out together.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace storage {

class PageKeys {
 public:
  uint32_t Find(uint32_t key) const {  // 0: none
    const Table& table = tables_[key & 0xFF];
    return table.entries.empty() ? 0 : table.entries[table.FindSlot(key)].page;
  }
  void Set(uint32_t key, uint32_t page);
  void Erase(uint32_t key);
  std::vector<uint32_t> RemoveByRemainder(uint8_t remainder);  // the pages

 private:
  struct Entry {
    uint32_t key = 0;
    uint32_t page = 0;  // 0: free
  };
  // Open addressing: an entry stands at its home or behind it, with no free one between.
  struct Table {
    std::vector<Entry> entries;  // a power of two, some always free
    size_t used = 0;

    size_t HomeSlot(uint32_t key) const {
      return static_cast<size_t>((key >> 8) * 0x9E3779B97F4A7C15u >> 32) & (entries.size() - 1);
    }
    size_t Next(size_t slot) const { return (slot + 1) & (entries.size() - 1); }
    size_t FindSlot(uint32_t key) const {  // where the key stands, or the free entry where it belongs
      size_t position = HomeSlot(key);
      while (entries[position].page != 0 && entries[position].key != key) position = Next(position);
      return position;
    }
  };
  std::array<Table, 256> tables_;
};

}  // namespace storage
