// The two kinds of tables that a document contains:
//
//   position table   n + 1 ascending positions of 32 bits, then n entries of the same size
//   string table     strings, each preceded by its length
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/little_endian_reader.h"

namespace word {

using platform::LittleEndianReader;

// A range of character positions. `end` is the position after the last character.
struct Range {
  bool IsEmpty() const { return begin >= end; }

  uint32_t begin = 0, end = 0;
};

// Throws common::DamagedBytes if the range isn't completely inside `bytes`.
std::string_view Slice(std::string_view bytes, uint64_t offset, uint64_t count);
// Returns the part of the range that is inside `bytes`.
std::string_view SliceAvailable(std::string_view bytes, uint64_t offset, uint64_t count = UINT32_MAX);

class PositionTable {
 public:
  PositionTable() = default;
  // The table ends before the first position that is lower than the previous one, so that its ranges never
  // overlap. `bytes` must remain valid.
  PositionTable(std::string_view bytes, size_t entrySize);

  size_t Count() const { return count_; }
  uint32_t GetPosition(size_t index) const { return positions_[index]; }
  // Returns an empty range if there is no such entry.
  Range GetRange(size_t index) const;
  std::string_view GetEntry(size_t index) const { return entries_.substr(index * entrySize_, entrySize_); }
  // Returns the index of the entry whose range begins exactly at this position.
  std::optional<size_t> Find(uint32_t position) const;

 private:
  std::vector<uint32_t> positions_;
  std::string_view entries_;
  size_t entrySize_ = 0, count_ = 0;
};

// Decodes the text up to the first null character.
std::u32string DecodeText(std::string_view bytes, uint32_t codePage);
std::string DecodeName(std::string_view bytes, bool isWide);
// Reads a string that is preceded by its number of characters. This number and each character have 16 bits if
// `isWide` is true, and otherwise 8 bits.
std::string_view ReadString(LittleEndianReader& in, bool isWide);

// These functions read a string table up to its first damaged string. Tables up to Word 95 begin with their
// size, later ones with the number of strings.
std::vector<std::u32string> ReadStringsUpToWord95(std::string_view stringTable);
std::vector<std::u32string> ReadStringsSinceWord97(std::string_view stringTable);

}  // namespace word
