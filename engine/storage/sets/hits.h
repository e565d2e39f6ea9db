// How often and where a term occurs in each record of its set.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/bytes.h"

namespace storage {

// One frequency for each member of a set, in their order. Members behind the last one have frequency 0.
class CFreqSet {
 public:
  static CFreqSet Decode(common::Bytes stored);
  // Frequencies are 1 or more where they are stored; the number of repeats is that of the set.
  std::vector<uint8_t> Encode() const;

  void Append(uint32_t frequency, uint32_t members = 1);
  void Append(const CFreqSet& from, uint32_t first, uint32_t members);

  uint32_t GetCount() const { return count_; }
  uint32_t At(uint32_t member) const;

 private:
  friend class FreqReader;

  struct Run {
    uint32_t first;
    uint32_t frequency;
  };
  size_t RunOf(uint32_t member) const;

  std::vector<Run> runs_;
  uint32_t count_ = 0;
};

// Reads frequencies in increasing order of their members.
class FreqReader {
 public:
  explicit FreqReader(const CFreqSet& set) : set_(&set) {}
  uint32_t At(uint32_t member);

 private:
  const CFreqSet* set_;
  size_t run_ = 0;
};

// The word positions of the hits in each member of a set, in their order, each list increasing. Kept as
// stored, so that lists nobody asks for are never decoded and whole stretches are copied. Members behind the
// last list have the lone position 0, as has a member of which no positions are known.
class COffsetSet {
 public:
  static COffsetSet Decode(std::vector<uint8_t> stored) {
    COffsetSet set;
    set.bytes_ = std::move(stored);
    return set;
  }
  const std::vector<uint8_t>& Encode() const { return bytes_; }

  void Append(std::span<const uint32_t> offsets);  // the list of one member
  void AppendNone(uint32_t members);

 private:
  friend class OffsetReader;

  std::vector<uint8_t> bytes_;
};

// Reads lists in increasing order of their members; going back starts over.
class OffsetReader {
 public:
  explicit OffsetReader(const COffsetSet& set) : set_(&set) {}

  // Valid until the next call.
  std::span<const uint32_t> At(uint32_t member);
  void CopyTo(COffsetSet& to, uint32_t first, uint32_t members);

 private:
  void SeekTo(uint32_t member);

  const COffsetSet* set_;
  size_t at_ = 0;
  uint32_t member_ = 0;  // whose list begins at `at_`
  std::vector<uint32_t> offsets_;
};

}  // namespace storage
