// Reading and writing members together with their hits.
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/storage/pages/share_time.h"
#include "engine/storage/sets/smart_set.h"

namespace storage {

// The hits of one set, quick in increasing order of its members. Hit data that it lacks reads like an empty
// stream.
class HitReader {
 public:
  explicit HitReader(const CSmartSet& set) : frequencies_(set.Frequencies()), offsets_(set.Offsets()) {}

  uint32_t Frequency(uint32_t member) { return frequencies_.At(member); }
  // Word positions; none when they are not known. Valid until the next call.
  std::span<const uint32_t> Offsets(uint32_t member) {
    auto offsets = offsets_.At(member);
    return offsets.front() ? offsets : offsets.subspan(1);
  }
  void CopyTo(CFreqSet& to, uint32_t first, uint32_t members) { frequencies_.CopyTo(to, first, members); }
  void CopyTo(COffsetSet& to, uint32_t first, uint32_t members) { offsets_.CopyTo(to, first, members); }

 private:
  FreqReader frequencies_;
  OffsetReader offsets_;
};

// Builds a set with the hit data that it is to keep, in the order of its members.
class SmartWriter {
 public:
  explicit SmartWriter(Hits keep) : keep_(keep) {}
  SmartWriter(const SmartWriter&) = delete;
  SmartWriter& operator=(const SmartWriter&) = delete;

  // Members of one run, with their hits.
  void Append(const SetCursor& from, uint32_t count, HitReader& hits) {
    loop_.Step();
    out_.Append(from.At(), count);
    if (keep_.frequencies) hits.CopyTo(frequencies_, from.Ordinal(), count);
    if (keep_.offsets) hits.CopyTo(offsets_, from.Ordinal(), count);
  }
  void Append(const Place& place, uint32_t frequency, std::span<const uint32_t> offsets) {
    loop_.Step();
    out_.Append(place);
    if (keep_.frequencies) frequencies_.Append(frequency);
    if (keep_.offsets) offsets_.Append(offsets);
  }
  CSmartSet Finish() {
    return CSmartSet(std::move(members_), keep_, std::move(frequencies_), std::move(offsets_));
  }

 private:
  Hits keep_;
  Set members_;
  SetWriter out_{members_};
  CFreqSet frequencies_;
  COffsetSet offsets_;
  LongLoop loop_;
};

// The hits that several sets have in one record, as one.
class HitMerger {
 public:
  void Clear() {
    frequency_ = 0;
    offsets_.clear();
    isComplete_ = true;
  }
  void Add(HitReader& hits, uint32_t member, Hits keep) {
    if (keep.frequencies) frequency_ += std::min(hits.Frequency(member), UINT32_MAX - frequency_);
    if (!keep.offsets) return;
    auto more = hits.Offsets(member);
    isComplete_ &= !more.empty();
    merged_.clear();
    std::set_union(offsets_.begin(), offsets_.end(), more.begin(), more.end(), std::back_inserter(merged_));
    offsets_.swap(merged_);
  }
  // Unless every set had some.
  void ForgetOffsets() {
    if (!isComplete_) offsets_.clear();
  }
  void WriteTo(SmartWriter& out, const Place& place) { out.Append(place, frequency_, offsets_); }

 private:
  uint32_t frequency_ = 0;
  std::vector<uint32_t> offsets_, merged_;
  bool isComplete_ = true;
};

}  // namespace storage
