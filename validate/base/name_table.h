// The names of one record class, and what is known of each.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace validate {

// What has happened to a name. The first three are counted too.
enum TFCOUNT : uint32_t {
  kApplied = 0x1000,
  kDefined = 0x2000,
  kReferenced = 0x4000,
  kImplicit = 0x1,    // with kDefined: it counts only as the first definition
  kBad = 0x10,        // links to it lead nowhere
  kProvided = 0x20,   // the infobase has it without a definition
  kUsedEarly = 0x40,  // it was needed when the infobase would not have had it
};

struct VDBDATAITEM {
  static constexpr size_t kMaxRecords = 50;

  void IncCount(uint32_t added);
  void AddRecord(uint32_t record);
  void Merge(const VDBDATAITEM& other);
  bool Exists() const { return defined > 0 || (flags & kProvided); }

  uint32_t applied = 0, defined = 0, referenced = 0;
  uint32_t flags = 0;
  std::u32string records;  // a string, since it keeps the usual two or three without an allocation
  bool overflow = false;
};

enum class Comparison : uint8_t {
  kAsNames,  // as an infobase compares names: the first 127 characters, without case
  kExact,
};

class NameTable {
 public:
  struct Entry {
    std::string name;  // as it was spelled first
    VDBDATAITEM item;  // without flags: there is no such entry any more
  };

  explicit NameTable(Comparison comparison) : comparison_(comparison) {}
  Comparison GetComparison() const { return comparison_; }

  // Null when there is none. Items never move.
  VDBDATAITEM* Find(std::string_view name);
  // A new item is cleared, and the caller must give it a flag.
  VDBDATAITEM& Get(std::string_view name);
  void Reserve(size_t count);

  // In the order of their arrival.
  template <typename Visit>
  void ForEach(Visit visit) {
    for (Entry& entry : entries_)
      if (entry.item.flags) visit(entry);
  }

 private:
  struct Slot {
    uint32_t hash = 0;
    uint32_t entry = 0;  // counted from 1
  };
  std::string_view GetKey(std::string_view name) const;
  Slot& FindSlot(std::string_view key, uint32_t hash);

  Comparison comparison_;
  std::deque<Entry> entries_;
  std::vector<Slot> slots_;  // a power of two, and at most half of them are taken
};

// The order of lists: without case, and then with it.
bool IsListedBefore(std::string_view a, std::string_view b);

}  // namespace validate
