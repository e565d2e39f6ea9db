// The two kinds of tables of which a document is made. Both point into its bytes.
//
//   position table   n + 1 ascending positions of 32 bits, then n entries of one size
//   string table     strings, each behind its length
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/cursor.h"

namespace word {

using platform::Cursor;

// Character positions, up to but without `end`.
struct Range {
  bool IsEmpty() const { return begin >= end; }

  uint32_t begin = 0, end = 0;
};

// Throws common::DamagedBytes when they do not lie inside.
std::string_view Slice(std::string_view bytes, uint64_t offset, uint64_t count);
// As many of them as there are.
std::string_view SliceAvailable(std::string_view bytes, uint64_t offset, uint64_t count = UINT32_MAX);

class PositionTable {
 public:
  PositionTable() = default;
  // It ends where its positions stop ascending, so that no two of its ranges overlap.
  PositionTable(std::string_view bytes, size_t entrySize);

  size_t Count() const { return count_; }
  uint32_t GetPosition(size_t index) const { return positions_[index]; }
  // Empty beyond the last.
  Range GetRange(size_t index) const;
  std::string_view GetEntry(size_t index) const { return entries_.substr(index * entrySize_, entrySize_); }
  // The entry that begins just there.
  std::optional<size_t> Find(uint32_t position) const;

 private:
  std::vector<uint32_t> positions_;
  std::string_view entries_;
  size_t entrySize_ = 0, count_ = 0;
};

// Up to the first zero.
std::u32string DecodeText(std::string_view bytes, uint32_t codePage);
std::string DecodeName(std::string_view bytes, bool isWide);
// A count of the same width, and so many characters.
std::string_view ReadString(Cursor& in, bool isWide);

// Each ends with its first damaged string. The old form begins with its size, the new with a count.
std::vector<std::u32string> ReadOldStrings(std::string_view table);
std::vector<std::u32string> ReadNewStrings(std::string_view table);

}  // namespace word
