// Classes that read and write the records of a set together with their hits (how often and where a term
// occurs in each record).
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/storage/infobase_file/share_time.h"
#include "engine/storage/record_sets/smart_set.h"

namespace storage {

// Reads the hits of a set. This is fast if the records are requested in increasing order. Missing frequencies
// are returned as 0, missing offsets as an empty list.
class HitReader {
 public:
  explicit HitReader(const CSmartSet& set) : frequencies_(set.Frequencies()), offsets_(set.Offsets()) {}

  uint32_t GetFrequency(uint32_t memberIndex) { return frequencies_.GetFrequency(memberIndex); }
  // Returns the word positions in a record, or an empty list if they are unknown. The result is valid until
  // this function is called again.
  std::span<const uint32_t> GetOffsets(uint32_t memberIndex) {
    auto offsets = offsets_.GetOffsets(memberIndex);
    return offsets.front() ? offsets : offsets.subspan(1);
  }
  void CopyTo(CFreqSet& target, uint32_t firstMember, uint32_t memberCount) {
    frequencies_.CopyTo(target, firstMember, memberCount);
  }
  void CopyTo(COffsetSet& target, uint32_t firstMember, uint32_t memberCount) {
    offsets_.CopyTo(target, firstMember, memberCount);
  }

 private:
  FreqReader frequencies_;
  OffsetReader offsets_;
};

// Creates a set with hits. The records must be appended in increasing order.
class SmartSetWriter {
 public:
  explicit SmartSetWriter(HitData hitsToKeep) : keep_(hitsToKeep) {}
  SmartSetWriter(const SmartSetWriter&) = delete;
  SmartSetWriter& operator=(const SmartSetWriter&) = delete;

  // Appends consecutive records from another set, with their hits. `members` is at the first of these
  // records. From each record to the next, the last part of the position must increase by 1.
  void Append(const SetCursor& members, uint32_t memberCount, HitReader& hits) {
    loop_.CountStep();
    out_.Append(members.GetPackedPosition(), memberCount);
    if (keep_.frequencies) hits.CopyTo(frequencies_, members.Ordinal(), memberCount);
    if (keep_.offsets) hits.CopyTo(offsets_, members.Ordinal(), memberCount);
  }
  void Append(const PackedPosition& position, uint32_t frequency, std::span<const uint32_t> offsets) {
    loop_.CountStep();
    out_.Append(position);
    if (keep_.frequencies) frequencies_.Append(frequency);
    if (keep_.offsets) offsets_.Append(offsets);
  }
  CSmartSet Finish() {
    return CSmartSet(std::move(members_), keep_, std::move(frequencies_), std::move(offsets_));
  }

 private:
  HitData keep_;
  Set members_;
  SetWriter out_{members_};
  CFreqSet frequencies_;
  COffsetSet offsets_;
  LongLoop loop_;
};

// Combines the hits that several sets have in the same record.
class HitMerger {
 public:
  void Clear() {
    frequency_ = 0;
    offsets_.clear();
    isComplete_ = true;
  }
  void Add(HitReader& hits, uint32_t member, HitData hitsToKeep) {
    if (hitsToKeep.frequencies) frequency_ += std::min(hits.GetFrequency(member), UINT32_MAX - frequency_);
    if (!hitsToKeep.offsets) return;
    auto more = hits.GetOffsets(member);
    isComplete_ &= !more.empty();
    merged_.clear();
    std::set_union(offsets_.begin(), offsets_.end(), more.begin(), more.end(), std::back_inserter(merged_));
    offsets_.swap(merged_);
  }
  // Discards the combined offsets if at least one of the sets had none.
  void DropOffsetsIfIncomplete() {
    if (!isComplete_) offsets_.clear();
  }
  void WriteTo(SmartSetWriter& out, const PackedPosition& position) {
    out.Append(position, frequency_, offsets_);
  }

 private:
  uint32_t frequency_ = 0;
  std::vector<uint32_t> offsets_, merged_;
  bool isComplete_ = true;
};

}  // namespace storage
