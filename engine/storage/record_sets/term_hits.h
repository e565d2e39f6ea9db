// The hits of a term: how often and where it occurs in each record that contains it.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/records/byte_range_replacement.h"

namespace storage {

// The encoders in this file need little memory, so that one can be kept for each of many terms. If `out` is
// null, they only count the bytes.

// Encodes frequencies: the number of hits in each record.
//
// A number is divided into groups of 3 bits, highest bits first. Bit 3 of a group is set if another group
// follows. As in varint.h, every number has exactly one encoding: one group is used for the numbers up to 7,
// two groups for the next 64 numbers, and so on. Each byte contains two groups, the first one in its lower
// half.
//
// If a record is followed by r more records with the same frequency, a 0 and the number r - 2 are stored for
// them. If r is 1, the frequency itself is stored again. If stored frequencies are joined or changed later,
// such single repeats can also occur in longer sequences of equal frequencies.
class FreqEncoder {
 public:
  // A frequency of 0 is stored as 1.
  void Append(uint32_t frequency, uint32_t memberCount, std::vector<uint8_t>* out);
  void Finish(std::vector<uint8_t>* out);  // writes pending repeats; the next frequency is written in full
  size_t Size() const { return (groups_ + 1) / 2; }
  size_t GetGroupCount() const { return groups_; }

 private:
  void Write(uint32_t value, std::vector<uint8_t>* out);

  uint32_t last_ = 0;
  uint32_t repeats_ = 0;
  size_t groups_ = 0;
};

// Appends encoded frequencies to others that leave half of their last byte unused.
void AppendToHalfByte(std::vector<uint8_t>& frequencies, common::Bytes appended);

// Encodes word positions as variable-length numbers. Bit 0 is set for the last position in a record. The
// other bits contain the distance from the previous position, minus 1. The first position in a record is
// stored unchanged, and so is a position that follows position 0.
class OffsetEncoder {
 public:
  void Append(uint32_t offset, bool isFirstOfRecord, std::vector<uint8_t>* out);
  void Finish(std::vector<uint8_t>* out);
  size_t Size() const { return size_; }

 private:
  uint32_t last_ = 0;
  uint32_t pending_ = 0;  // encoded form of the last position, which hasn't been written yet
  bool hasOffsets_ = false;
  size_t size_ = 0;
};

// The frequencies for the members of a set, in the same order. Members after the last frequency have the
// frequency 0. Frequencies that were read from a file stay encoded in memory, and need about a third of a
// byte for each member.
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

  std::vector<uint8_t> stored_;  // frequencies in their stored form; if empty, they are in `runs_`
  std::vector<Run> runs_;
  uint32_t count_ = 0;  // number of members in `runs_`
};

// Reads frequencies. This is fast if the records are requested in increasing order.
class FreqReader {
 public:
  explicit FreqReader(const CFreqSet& set) : set_(&set) {}

  uint32_t GetFrequency(uint32_t memberIndex) {
    return memberIndex - first_ < members_ ? frequency_ : Find(memberIndex);
  }
  void CopyTo(CFreqSet& target, uint32_t firstMember, uint32_t memberCount);

 private:
  friend class CFreqSet;

  uint32_t Find(uint32_t memberIndex);
  // Moves to the next sequence of members with equal frequencies. Returns false if there is none: all further
  // members have the frequency 0.
  bool Next();

  const CFreqSet* set_;
  size_t at_ = 0;  // index of the next group in `stored_`, or of the next element in `runs_`
  // The current records: the index of the first one, their number, and the frequency that they have in
  // common.
  uint32_t first_ = 0, members_ = 0, frequency_ = 0;
};

// The word positions of the hits in each record of a set: one sorted list for each record. The lists stay
// encoded in memory, so that only those that are needed are decoded, and many can be copied at once. If the
// positions in a record are unknown, its list contains only the position 0. The same applies to records after
// the last list.
class COffsetSet {
 public:
  static COffsetSet Decode(std::vector<uint8_t> stored);
  // Reads only the lists for some records. `members` contains the indexes of these records in increasing
  // order. `readNextChunk` returns the next chunk of the stored lists, or an empty one at the end.
  static COffsetSet Decode(const std::function<common::Bytes()>& readNextChunk,
                           std::span<const uint32_t> members);
  std::vector<uint8_t> Encode() const;

  void Append(std::span<const uint32_t> offsets);  // adds the list for one record
  void AppendWithoutOffsets(uint32_t memberCount) { trailingWithoutOffsets_ += memberCount; }
  size_t GetMemory() const { return bytes_.capacity() + marks_.capacity() * sizeof(size_t); }

 private:
  friend class OffsetReader;
  friend class OffsetMaskReader;

  // The index of a record, and where its list starts in `bytes_`.
  struct ListPosition {
    uint32_t member = 0;
    size_t start = 0;
  };
  static constexpr uint32_t kMembersPerMark = 64;

  // Moves to the list for this record. If it has none, moves to the end of the lists.
  void SeekTo(uint32_t memberIndex, ListPosition& position) const;
  // Returns `bytes_`, so that another list can be appended. First appends the lists for records that were
  // only counted in `trailingWithoutOffsets_`.
  std::vector<uint8_t>& PrepareToAppend();

  std::vector<uint8_t> bytes_;
  // Where the lists for the records 64, 128, 192 and so on start in `bytes_`. Without these marks, reading a
  // few records of a common word would mean going through the lists for all others. Lists that were appended
  // one by one have no marks.
  std::vector<size_t> marks_;
  // The number of records without positions that follow the lists in `bytes_`. They are only counted instead
  // of getting lists of their own, because a damaged set can contain any number of them.
  uint32_t trailingWithoutOffsets_ = 0;
};

// Reads word positions. This is fast if the records are requested in increasing order.
class OffsetReader {
 public:
  explicit OffsetReader(const COffsetSet& set) : set_(&set) {}

  std::span<const uint32_t> GetOffsets(uint32_t memberIndex);  // valid until `GetOffsets` is called again
  void CopyTo(COffsetSet& target, uint32_t firstMember, uint32_t memberCount);

 private:
  const COffsetSet* set_;
  COffsetSet::ListPosition next_;        // next list to read; at the end, the first record without a list
  uint32_t decodedMember_ = UINT32_MAX;  // index of the record whose positions are in `offsets_`
  std::vector<uint32_t> offsets_;
};

// A record that is added to a set or removed from it, or whose hits change.
struct MemberChange {
  static constexpr uint32_t kRemoved = UINT32_MAX;

  uint32_t member;      // index in the old set; for a new record, index of the old member that follows it
  bool existed;         // true if it was in the old set
  uint32_t newOrdinal;  // index in the new hits, or kRemoved
};
// Returns the changes to the stored frequencies of a term. `changes` must be in increasing order.
std::vector<ByteRangeReplacement> GetFrequencyChanges(common::Bytes stored,
                                                      std::span<const MemberChange> changes,
                                                      const CFreqSet& newFrequencies);
// Returns the changes to the stored word positions of a term. `readNextChunk` returns the next chunk of the
// stored positions, or an empty one at the end. It is called only until the last changed record has been
// read.
std::vector<ByteRangeReplacement> GetOffsetChanges(const std::function<common::Bytes()>& readNextChunk,
                                                   std::span<const MemberChange> changes,
                                                   const COffsetSet& newOffsets);

// Creates masks that show approximately where a term occurs in a record. This is much faster than decoding
// the positions. For each position, bit (position + 1) modulo 64 is set. If the positions are unknown, all
// bits are set. Records must be requested in increasing order.
class OffsetMaskReader {
 public:
  explicit OffsetMaskReader(const COffsetSet& set) : set_(&set) {}

  uint64_t GetOffsetMask(uint32_t memberIndex) {
    return memberIndex < end_.member ? masks_[memberIndex - first_] : Load(memberIndex);
  }

 private:
  uint64_t Load(uint32_t member);

  const COffsetSet* set_;
  // The records whose masks are in `masks_`: the first one, and the one after the last.
  uint32_t first_ = 0;
  COffsetSet::ListPosition end_;
  size_t membersAtOnce_ = 1;  // maximum number of masks that `Load` creates
  std::array<uint64_t, 128> masks_;
};

}  // namespace storage
