// Record sets as they are stored.
//
// A set is a stream of variable-length numbers without header, count or end mark. Each value is stored plus
// 5, so that a number below 5 is a code for the value behind it. A member is written against the one before,
// at first against (0). With C the member before, P the next one, and k the number of parts with which both
// begin:
//
//   gap                              P differs in its last part only, which grows by the gap
//   0 n                              the n members that follow C count up by one each; for n = 1 the gap 1
//   1 part                           P is C and one part more
//   2 gap, parts..., 3 last          P is deeper than C and differs from C's last part on
//   3 part, parts..., 3 last         P is C and several parts more
//   4 C's last, C's parts..., 4 gap  P is less deep: C's parts are given backwards down to the one behind k
//   4 C's last, C's parts..., 1 gap, parts..., 3 last      the same, and P goes deeper again from there
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/storage/sets/hits.h"
#include "engine/storage/sets/record_set.h"

namespace storage {

// Writes a set member by member. It takes little room, so that one can be kept for each of many terms.
// Without an output it only counts the bytes.
class SetEncoder {
 public:
  SetEncoder() = default;
  // Goes on behind this member, to which `waiting` members count up that are not written yet.
  explicit SetEncoder(const PackedPosition& last, uint32_t pendingMembers = 0);

  // The record, greater than the one before, with `count` - 1 more that follow it directly.
  void Append(const PackedPosition& position, uint32_t count, std::vector<uint8_t>* out);
  void Append(const CTumbler& position, std::vector<uint8_t>* out) {
    Append(PackedPosition(position), 1, out);
  }
  void Finish(std::vector<uint8_t>* out);
  size_t Size() const { return size_; }
  uint32_t GetPendingMembers() const {
    return run_;
  }  // members at the end that count up by one, and are not written yet

 private:
  PackedPosition Last() const;

  uint64_t key_ = 0;            // of the last member
  std::vector<uint32_t> rest_;  // its parts behind the second
  uint32_t run_ = 0;            // members that count up to it and wait to be written
  size_t size_ = 0;
};

// How the stored form changes when the records of `gone` leave the set and those of `now` come into it, be it
// again. It is read only as far as the last of them; `read` gives the next piece, none at the end.
struct SetChange {
  std::vector<MemberChange> members;
  std::vector<Splice> splices;
  int64_t countChange = 0;    // in the number of members
  bool becomesEmpty = false;  // of them
};
SetChange GetMemberChanges(const std::function<common::Bytes()>& readNextChunk, const Set& removed,
                           const Set& added);

// What a stored set shares with another one. The members between are passed over, as far as possible many at
// a time. `read` gives the stored set piece by piece, as for `Set::Decode`.
struct SharedMembers {
  Set records;
  std::vector<uint32_t> ordinals;  // that they have in the stored set
};
SharedMembers DecodeIntersection(const std::function<common::Bytes()>& readNextChunk, const Set& other);

}  // namespace storage
