/*
 * Finds names through a hash table whose slots hold a hash and the number of an entry in a deque.
 * A lookup shortens the name to its key, hashes it and walks the slots up to a match or an empty
 * slot. Adding a name first makes room, because such a walk ends only if an empty slot is left.
 * Entries without flags count as removed but keep their slots, so the walks to other names stay
 * intact.
 */
#include "validate/base/cross_reference_table.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "platform/code_page.h"

namespace validate {
namespace {

constexpr size_t kMaxName = 127;

// Ignores case, because there are tables that ignore case, and names that are equal in a table must have the
// same hash. Tables where case matters use the same function.
uint32_t Hash(std::string_view key) {
  uint64_t hash = 0xCBF29CE484222325;
  for (const char character : key)
    hash = (hash ^ static_cast<uint8_t>(platform::ToLower(character))) * 0x100000001B3;
  return static_cast<uint32_t>(hash ^ hash >> 32);
}

}  // namespace

// Raises at most one counter: kApplied goes before kReferenced, and that before kDefined. The
// flags are all kept, even if an implicit definition isn't counted because `defined` is already 1.
void VDBDATAITEM::IncCount(uint32_t increment) {
  flags |= increment;
  if (increment & kApplied) {
    ++applied;
  } else if (increment & kReferenced) {
    ++referenced;
  } else if ((increment & kDefined) && !((increment & kImplicit) && defined > 0)) {
    ++defined;
  }
}

void VDBDATAITEM::AddRecord(uint32_t record, size_t index) {
  // In a full list of 50, a record added at the end becomes the 51st and is dropped again, while
  // one inserted at index 0 pushes out the last.
  records.insert(std::min(index, records.size()), 1, static_cast<char32_t>(record));
  if (records.size() <= kMaxRecords) return;
  records.pop_back();
  overflow = true;
}

void VDBDATAITEM::Merge(const VDBDATAITEM& other) {
  applied += other.applied;
  defined += other.defined;
  referenced += other.referenced;
  flags |= other.flags;
  overflow |= other.overflow;
  for (const uint32_t record : other.records) AddRecord(record);
}

std::string_view CrossReferenceTable::GetKey(std::string_view name) const {
  return comparison_ == Comparison::kExact ? name : name.substr(0, kMaxName);
}

CrossReferenceTable::Slot& CrossReferenceTable::FindSlot(std::string_view key, uint32_t hash) {
  for (size_t place = hash;; ++place) {
    Slot& slot = slots_[place & (slots_.size() - 1)];
    if (!slot.entry) return slot;
    if (slot.hash != hash) continue;
    const std::string& name = entries_[slot.entry - 1].name;
    if (name == key || (comparison_ == Comparison::kAsNames && platform::EqualNoCase(name, key))) return slot;
  }
}

void CrossReferenceTable::ReserveNames(size_t nameCount) {
  // With 16 slots, a ninth name needs 18, which is rounded up to 32.
  if (2 * nameCount <= slots_.size()) return;
  for (const Slot& slot : std::exchange(slots_, std::vector<Slot>(std::bit_ceil(2 * nameCount)))) {
    if (!slot.entry) continue;
    size_t place = slot.hash;
    while (slots_[place & (slots_.size() - 1)].entry) ++place;
    slots_[place & (slots_.size() - 1)] = slot;
  }
}

VDBDATAITEM* CrossReferenceTable::Find(std::string_view name) {
  if (slots_.empty()) return nullptr;
  const uint32_t entry = FindSlot(GetKey(name), Hash(GetKey(name))).entry;
  return entry && entries_[entry - 1].item.flags ? &entries_[entry - 1].item : nullptr;
}

VDBDATAITEM& CrossReferenceTable::Get(std::string_view name) {
  // This must precede FindSlot, because growing replaces the slots and would invalidate the
  // reference.
  ReserveNames(entries_.size() + 1);
  const std::string_view key = GetKey(name);
  const uint32_t hash = Hash(key);
  Slot& slot = FindSlot(key, hash);
  if (!slot.entry) {
    entries_.emplace_back();
    slot = {hash, static_cast<uint32_t>(entries_.size())};
  }
  Entry& entry = entries_[slot.entry - 1];
  // A removed name that comes back reuses its entry, but takes the new spelling.
  if (!entry.item.flags) entry.name = key;
  return entry.item;
}

bool IsListedBefore(std::string_view a, std::string_view b) {
  const int order = platform::CompareNoCase(a, b);
  return order != 0 ? order < 0 : a < b;
}

}  // namespace validate
