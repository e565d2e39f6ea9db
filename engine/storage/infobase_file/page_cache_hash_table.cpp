/*
 * Spreads keys over 256 open-addressing tables by their low byte, so that removing one remainder
 * empties a single table and leaves the others untouched.
 */
#include "engine/storage/infobase_file/page_cache_hash_table.h"

namespace storage {

void PageCacheHashTable::Set(uint32_t key, uint32_t page) {
  Table& table = tables_[key & 0xFF];
  // `FindSlot` stops only at the key or a free slot, so a quarter stays free: with 4 slots, a
  // fourth key gives 16 > 12 and doubles them.
  if ((table.used + 1) * 4 > table.entries.size() * 3) {
    std::vector<Entry> old(table.entries.empty() ? 4 : 2 * table.entries.size());
    old.swap(table.entries);
    for (const Entry& entry : old) {
      if (entry.page != 0) table.entries[table.FindSlot(entry.key)] = entry;
    }
  }
  Entry& entry = table.entries[table.FindSlot(key)];
  if (entry.page == 0) ++table.used;
  entry = {key, page};
}

void PageCacheHashTable::EraseKey(uint32_t key) {
  Table& table = tables_[key & 0xFF];
  if (table.entries.empty()) return;
  size_t gap = table.FindSlot(key);
  if (table.entries[gap].page == 0) return;
  --table.used;
  // Move later entries into the gap. An entry must not move if its home slot is between the gap and its
  // current slot.
  for (size_t i = table.Next(gap); table.entries[i].page != 0; i = table.Next(i)) {
    const size_t mask = table.entries.size() - 1;
    const size_t fromHome = (i - table.HomeSlot(table.entries[i].key)) & mask;
    // With the gap at 2, an entry in slot 4 with home 3 gives 1 < 2 and stays, because a search
    // starting at 3 would miss it in slot 2.
    if (fromHome < ((i - gap) & mask)) continue;
    table.entries[gap] = table.entries[i];
    gap = i;
  }
  table.entries[gap] = {};
}

std::vector<uint32_t> PageCacheHashTable::RemoveKeysByRemainder(uint8_t remainder) {
  Table taken;
  // Leaves a table without slots, which `Set` starts again at 4.
  std::swap(taken, tables_[remainder]);
  std::vector<uint32_t> pages;
  pages.reserve(taken.used);
  for (const Entry& entry : taken.entries) {
    if (entry.page != 0) pages.push_back(entry.page);
  }
  return pages;
}

}  // namespace storage
