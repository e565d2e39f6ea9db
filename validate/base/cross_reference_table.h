// A table of all names in one record class, with the information that was collected about each name.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace validate {

// Flags for a name. There are also counters for the first three.
enum TFCOUNT : uint32_t {
  kApplied = 0x1000,
  kDefined = 0x2000,
  kReferenced = 0x4000,
  // Used with kDefined: this definition is counted only if the name has no other definition yet.
  kImplicit = 0x1,
  kBad = 0x10,       // links to this name don't work
  kProvided = 0x20,  // The infobase contains this name even if the sources don't define it.
  // The name was used when the infobase didn't contain it yet.
  kUsedEarly = 0x40,
};

struct VDBDATAITEM {
  static constexpr size_t kMaxRecords = 50;

  void IncCount(uint32_t increment);
  // Inserts a position at this index, or at the end. If there are too many positions, removes the last one.
  void AddRecord(uint32_t record, size_t index = kMaxRecords);
  void Merge(const VDBDATAITEM& other);
  bool Exists() const { return defined > 0 || (flags & kProvided); }

  uint32_t applied = 0, defined = 0, referenced = 0;
  uint32_t flags = 0;
  // The positions at which the name was found (see Documents::Locate). Those of its definitions come first,
  // so that they are kept if there are too many. This is a string instead of a vector, because a string can
  // store two or three numbers without allocating memory.
  std::u32string records;
  bool overflow = false;
};

enum class Comparison : uint8_t {
  kAsNames,  // like names in an infobase: ignores case, and compares only the first 127 characters
  kExact,
};

class CrossReferenceTable {
 public:
  struct Entry {
    std::string name;  // in the spelling of its first occurrence
    VDBDATAITEM item;  // if its flags are 0, the name has been removed
  };

  explicit CrossReferenceTable(Comparison comparison) : comparison_(comparison) {}
  Comparison GetComparison() const { return comparison_; }

  // Returns null if there is no such name. The pointer stays valid when other names are added.
  VDBDATAITEM* Find(std::string_view name);
  // Returns the item for this name, and creates it if necessary. The caller must set a flag in a new item,
  // because items without flags are regarded as removed.
  VDBDATAITEM& Get(std::string_view name);
  void ReserveNames(size_t nameCount);

  // Calls `visit` for each name, in the order in which the names were added.
  template <typename Visit>
  void ForEachName(Visit visit) {
    for (Entry& entry : entries_)
      if (entry.item.flags) visit(entry);
  }

 private:
  struct Slot {
    uint32_t hash = 0;
    uint32_t entry = 0;  // index in `entries_` plus 1; 0 if the slot is empty
  };
  std::string_view GetKey(std::string_view name) const;
  Slot& FindSlot(std::string_view key, uint32_t hash);

  Comparison comparison_;
  std::deque<Entry> entries_;
  // The hash table. Its size is a power of two, and at most half of the slots are used.
  std::vector<Slot> slots_;
};

// Defines the order of names in lists. Case matters only if the names are otherwise equal.
bool IsListedBefore(std::string_view a, std::string_view b);

}  // namespace validate
