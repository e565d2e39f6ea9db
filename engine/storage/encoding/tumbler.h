// The position of a record in an infobase, which determines the order of the text.
#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <initializer_list>
#include <span>

#include "common/byte_reader_and_writer.h"

namespace storage {

// A position consists of up to 63 numbers, called parts. Positions sort like the numbered headings in an
// outline: (5) < (5, 3) < (5, 3, 17) < (6). There is always space for another position between two records,
// so that a record can be inserted without renumbering the others. An empty position means "no position".
//
// Functions throw TAV_FAILED with msg::kOutOfRecordNumbers if a position would need more than 63 parts.
class CTumbler {
 public:
  static constexpr uint32_t kMaxParts = 63;
  static constexpr uint32_t kMaxPart = 0xFFFFFFFA;
  static constexpr size_t kMaxStoredSize = 1 + kMaxParts * 5;

  CTumbler() = default;
  CTumbler(std::initializer_list<uint32_t> parts) : CTumbler(std::span(parts.begin(), parts.size())) {}
  explicit CTumbler(std::span<const uint32_t> parts);
  CTumbler(const CTumbler& other) : CTumbler(other.Parts()) {}
  CTumbler& operator=(const CTumbler& other) {
    count_ = other.count_;
    std::copy_n(other.parts_, count_, parts_);
    return *this;
  }

  // Returns a position after all records. It marks the end of the text below the last heading of each level.
  static CTumbler AfterAllRecords() { return {kMaxPart}; }

  uint32_t Count() const { return count_; }
  bool Empty() const { return count_ == 0; }
  uint32_t operator[](uint32_t i) const { return parts_[i]; }
  std::span<const uint32_t> Parts() const { return {parts_, count_}; }

  // Returns a new position between two neighbors, different from both. If `low` or `high` is empty, there is
  // no neighbor on that side.
  static CTumbler Middle(const CTumbler& low, const CTumbler& high);
  // Like `Middle`, but for inserting several records in a row. `NextLess` returns a position after `low`, and
  // `PrevGreater` one before `high`. `limit` is the neighbor on the other side. The new position is close to
  // the record that was inserted last (`low` or `high`), to leave space for the next ones.
  static CTumbler NextLess(const CTumbler& low, const CTumbler& limit);
  static CTumbler PrevGreater(const CTumbler& high, const CTumbler& limit);
  static CTumbler Next(const CTumbler& current);
  static CTumbler Prev(const CTumbler& current);

  void Tumble(uint32_t part);

  // A stored position consists of one byte with the number of parts, followed by each part as a
  // variable-length number.
  size_t CompressedSize() const;
  void Compress(common::ByteWriter& out) const;
  static CTumbler Decompress(common::ByteReader& in);
  // Compares two stored positions, and moves each reader past the position that it has read.
  static std::strong_ordering CompareCompressed(common::ByteReader& a, common::ByteReader& b);

  int Compare(const CTumbler& other) const {
    auto order = *this <=> other;
    return order < 0 ? -1 : order > 0;
  }
  friend std::strong_ordering operator<=>(const CTumbler& a, const CTumbler& b) {
    for (uint32_t i = 0; i < a.count_ && i < b.count_; ++i)
      if (a.parts_[i] != b.parts_[i]) return a.parts_[i] <=> b.parts_[i];
    return a.count_ <=> b.count_;
  }
  friend bool operator==(const CTumbler& a, const CTumbler& b) { return (a <=> b) == 0; }

 private:
  CTumbler GetFirstParts(uint32_t partCount) const { return CTumbler(Parts().first(partCount)); }
  CTumbler WithLastPart(uint32_t part) const {
    CTumbler changed = GetFirstParts(count_ - 1);
    changed.Tumble(part);
    return changed;
  }

  uint32_t count_ = 0;
  uint32_t parts_[kMaxParts];
};

}  // namespace storage
