// How often and where a term occurs in each record of its set.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/records/splice.h"

namespace storage {

// The encoders take little room, so that one can be kept for each of many terms. Without an output they only
// count the bytes.

// Writes frequencies one by one as they are stored: numbers of 3-bit groups, the highest first, bit 3 set on
// all but the last, each group before the last less one; two groups to a byte, the first in its low half. A
// frequency that repeats the one before is left out; a 0 and r - 2 stand for r repeats, a single one is
// written again. Where streams were joined or changed, a frequency may also be written again in place of a
// repeat.
class FreqEncoder {
 public:
  void Append(uint32_t frequency, uint32_t memberCount, std::vector<uint8_t>* out);  // 0 is written as 1
  void Finish(std::vector<uint8_t>* out);  // what is appended afterwards doesn't refer to what went before
  size_t Size() const { return (groups_ + 1) / 2; }
  size_t GetGroupCount() const { return groups_; }

 private:
  void Write(uint32_t value, std::vector<uint8_t>* out);

  uint32_t last_ = 0;
  uint32_t repeats_ = 0;
  size_t groups_ = 0;
};

// Puts frequencies as they are stored behind others that leave half of their last byte free.
void AppendToHalfByte(std::vector<uint8_t>& frequencies, common::Bytes appended);

// Writes word positions one by one as they are stored: for each a variable-length number, of which bit 0
// marks the last position of a record and the rest is the distance from the one before, less one. The first
// position of a record, and one that follows the position 0, are written as they are.
class OffsetEncoder {
 public:
  void Append(uint32_t offset, bool isFirstOfRecord, std::vector<uint8_t>* out);
  void Finish(std::vector<uint8_t>* out);
  size_t Size() const { return size_; }

 private:
  uint32_t last_ = 0;
  uint32_t pending_ = 0;  // what is to be written of the last position
  bool hasOffsets_ = false;
  size_t size_ = 0;
};

// One frequency for each member of a set, in their order. Members behind the last one have frequency 0. What
// comes from the store stays as it is stored: a third of a byte for each member.
class CFreqSet {
 public:
  static CFreqSet Decode(std::vector<uint8_t> stored);
  std::vector<uint8_t> Encode() const;

  void Append(uint32_t frequency, uint32_t memberCount = 1);
  size_t GetMemory() const { return runs_.capacity() * sizeof(Run) + stored_.capacity(); }

 private:
  friend class FreqReader;

  struct Run {
    uint32_t first;
    uint32_t frequency;
  };

  std::vector<uint8_t> stored_;  // those of all members; else the runs have them
  std::vector<Run> runs_;
  uint32_t count_ = 0;  // in the runs
};

// Quick when members are asked for in increasing order.
class FreqReader {
 public:
  explicit FreqReader(const CFreqSet& set) : set_(&set) {}

  uint32_t GetFrequency(uint32_t member) { return member - first_ < members_ ? frequency_ : Find(member); }
  void CopyTo(CFreqSet& target, uint32_t first, uint32_t memberCount);

 private:
  friend class CFreqSet;

  uint32_t Find(uint32_t member);
  // To the members behind those that were found last. False when there are none: all further ones have 0.
  bool Next();

  const CFreqSet* set_;
  size_t at_ = 0;  // what follows: a group of the stored form, or a run
  // Members with the same frequency.
  uint32_t first_ = 0, members_ = 0, frequency_ = 0;
};

// The word positions of the hits in each member of a set, in their order, each list increasing. Kept as
// stored, so that lists nobody asks for are never decoded and whole stretches are copied. A member of which
// no positions are known has the lone position 0, as has one behind the last list.
class COffsetSet {
 public:
  static COffsetSet Decode(std::vector<uint8_t> stored);
  // Only those of some members, which come in increasing order. `read` gives the next piece, none at the end.
  static COffsetSet Decode(const std::function<common::Bytes()>& readNextChunk,
                           std::span<const uint32_t> members);
  std::vector<uint8_t> Encode() const;

  void Append(std::span<const uint32_t> offsets);  // of one member
  void AppendWithoutOffsets(uint32_t memberCount) { trailingWithoutOffsets_ += memberCount; }
  size_t GetMemory() const { return bytes_.capacity(); }

 private:
  friend class OffsetReader;
  friend class OffsetMaskReader;

  // To write behind all that has been appended.
  std::vector<uint8_t>& PrepareToAppend();

  std::vector<uint8_t> bytes_;
  // Members without positions behind these lists: a damaged set may have any number of them.
  uint32_t trailingWithoutOffsets_ = 0;
};

// Quick when members are asked for in increasing order.
class OffsetReader {
 public:
  explicit OffsetReader(const COffsetSet& set) : set_(&set) {}

  std::span<const uint32_t> GetOffsets(uint32_t member);  // valid until the next call
  void CopyTo(COffsetSet& target, uint32_t first, uint32_t memberCount);

 private:
  void SeekTo(uint32_t member);

  const COffsetSet* set_;
  size_t at_ = 0;
  uint32_t member_ = 0;                  // whose list begins there; past the end it is the first without one
  uint32_t decodedMember_ = UINT32_MAX;  // whose positions stand in `offsets_`
  std::vector<uint32_t> offsets_;
};

// A member that comes, goes or has other hits.
struct MemberChange {
  static constexpr uint32_t kRemoved = UINT32_MAX;

  uint32_t member;      // its ordinal as it was; of one that comes, that of the member behind it
  bool existed;         // it has been there
  uint32_t newOrdinal;  // its ordinal among the new hits, or kGoes
};
// How the stored form changes with some members, which come in increasing order.
std::vector<Splice> GetFrequencyChanges(common::Bytes stored, std::span<const MemberChange> changes,
                                        const CFreqSet& newFrequencies);
// Positions are read only as far as the last member, piece by piece: `read` gives the next one, none at the
// end.
std::vector<Splice> GetOffsetChanges(const std::function<common::Bytes()>& readNextChunk,
                                     std::span<const MemberChange> changes, const COffsetSet& newOffsets);

// The positions of a member in outline, much sooner had than the positions themselves: bit (position + 1)
// modulo 64 is set for each of them, and all bits are when they are not known. Members are asked for in
// increasing order.
class OffsetMaskReader {
 public:
  explicit OffsetMaskReader(const COffsetSet& set) : lists_(set.bytes_) {}

  uint64_t GetOffsetMask(uint32_t member) {
    return member < end_ ? outlines_[member - first_] : Load(member);
  }

 private:
  uint64_t Load(uint32_t member);

  common::Bytes lists_;           // of the members from `end_` on
  uint32_t first_ = 0, end_ = 0;  // the members whose outlines are at hand
  std::array<uint64_t, 128> outlines_;
};

}  // namespace storage
