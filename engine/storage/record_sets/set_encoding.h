// The stored form of record sets.
//
// A set is a sequence of variable-length numbers, without a header, a count or an end marker. Each value is
// increased by 5 before it is stored, because the numbers below 5 are codes that precede a value. Each member
// is stored relative to the previous one, and the first member relative to the position (0). In this table, P
// is the member and C the previous one:
//
//   gap                         P and C differ only in the last part, which is greater by `gap`
//   0 n                         n members; the last part increases by 1 each time (n = 1 is stored as gap 1)
//   1 part                      P consists of C and one more part
//   2 gap, parts..., 3 last     C's last part is increased by `gap`, and one or more parts follow
//   3 part, parts..., 3 last    P consists of C and several more parts
//   4 last, parts..., 4 gap     P has fewer parts: those to remove from C are listed, the last one first, and
//                               the last remaining part is increased by `gap`
//   4 last, parts..., 1 gap, parts..., 3 last     the same, but one or more new parts follow
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/storage/record_sets/record_set.h"
#include "engine/storage/record_sets/term_hits.h"

namespace storage {

// Encodes a set member by member. An encoder needs little memory, so that one can be kept for each of many
// terms. If `out` is null, it only counts the bytes.
class SetEncoder {
 public:
  SetEncoder() = default;
  // Continues after the member `last`. `pendingMembers` is the number of members at the end of the last run,
  // including `last`, that haven't been written yet.
  explicit SetEncoder(const PackedPosition& last, uint32_t pendingMembers = 0);

  // Appends `positionCount` members. `firstPosition` is the first one, and the last part increases by 1 from
  // each member to the next.
  void Append(const PackedPosition& firstPosition, uint32_t positionCount, std::vector<uint8_t>* out);
  void Append(const CTumbler& position, std::vector<uint8_t>* out) {
    Append(PackedPosition(position), 1, out);
  }
  void Finish(std::vector<uint8_t>* out);
  size_t Size() const { return size_; }
  // Returns the number of members at the end of the last run that haven't been written yet.
  uint32_t GetPendingMembers() const { return run_; }

 private:
  PackedPosition Last() const;

  uint64_t key_ = 0;            // key of the last member; see PackedPosition
  std::vector<uint32_t> rest_;  // its further parts; see PackedPosition
  uint32_t run_ = 0;            // number of members in the last run that haven't been written yet
  size_t size_ = 0;
};

// Describes how a stored set changes when members are removed and added.
struct SetChange {
  std::vector<MemberChange> members;
  std::vector<ByteRangeReplacement> splices;
  int64_t countChange = 0;    // change in the number of members
  bool becomesEmpty = false;  // true if no members are left
};
// Returns how a stored set changes when the members in `removed` are removed and then those in `added` are
// added. A record can be in both sets. The stored set is read only up to the last changed member.
// `readNextChunk` returns the next chunk of it, or an empty one at the end.
SetChange GetMemberChanges(const std::function<common::Bytes()>& readNextChunk, const Set& removed,
                           const Set& added);

// The members that a stored set and another set have in common.
struct SharedMembers {
  Set records;
  std::vector<uint32_t> ordinals;  // their indexes in the stored set
};
// Reads the members of a stored set that are also in `other`. The members between them are skipped, many at a
// time if possible. `readNextChunk` returns the stored set in chunks, as for `Set::Decode`.
SharedMembers DecodeIntersection(const std::function<common::Bytes()>& readNextChunk, const Set& other);

}  // namespace storage
