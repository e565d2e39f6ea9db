// Reading and writing members together with their hits.
#pragma once

#include <optional>
#include <vector>

#include "engine/storage/sets/smart_set.h"

namespace storage {

// The hits of one set, quick in increasing order of its members.
class HitReader {
 public:
  explicit HitReader(const CSmartSet& set) {
    if (set.Frequencies()) frequencies_.emplace(*set.Frequencies());
    if (set.Offsets()) offsets_.emplace(*set.Offsets());
  }

  uint32_t Frequency(uint32_t member) { return frequencies_ ? frequencies_->At(member) : 0; }
  // Word positions; none when they are not known. Valid until the next call.
  std::span<const uint32_t> Offsets(uint32_t member) {
    if (!offsets_) return {};
    auto offsets = offsets_->At(member);
    return offsets.front() ? offsets : offsets.subspan(1);
  }
  void CopyTo(CFreqSet& to, uint32_t first, uint32_t members) {
    frequencies_ ? frequencies_->CopyTo(to, first, members) : to.Append(0, members);
  }
  void CopyTo(COffsetSet& to, uint32_t first, uint32_t members) {
    offsets_ ? offsets_->CopyTo(to, first, members) : to.AppendNone(members);
  }

 private:
  std::optional<FreqReader> frequencies_;
  std::optional<OffsetReader> offsets_;
};

// Builds a set with the hit data that it is to keep, in the order of its members.
class SmartWriter {
 public:
  explicit SmartWriter(Hits keep) : keep_(keep) {}
  SmartWriter(const SmartWriter&) = delete;
  SmartWriter& operator=(const SmartWriter&) = delete;

  // Members of one run, with their hits.
  void Append(const SetCursor& from, uint32_t count, HitReader& hits) {
    out_.Append(from.At(), count);
    if (keep_.frequencies) hits.CopyTo(frequencies_, from.Ordinal(), count);
    if (keep_.offsets) hits.CopyTo(offsets_, from.Ordinal(), count);
  }
  void Append(const Place& place, uint32_t frequency, std::span<const uint32_t> offsets) {
    out_.Append(place);
    if (keep_.frequencies) frequencies_.Append(frequency);
    if (keep_.offsets) offsets_.Append(offsets);
  }
  CSmartSet Finish() {
    std::optional<CFreqSet> frequencies;
    std::optional<COffsetSet> offsets;
    if (keep_.frequencies) frequencies = std::move(frequencies_);
    if (keep_.offsets) offsets = std::move(offsets_);
    return CSmartSet(std::move(members_), std::move(frequencies), std::move(offsets));
  }

 private:
  Hits keep_;
  Set members_;
  SetWriter out_{members_};
  CFreqSet frequencies_;
  COffsetSet offsets_;
};

// The hits that several sets have in one record, as one.
class HitMerger {
 public:
  void Clear() {
    frequency_ = 0;
    offsets_.clear();
  }
  void Add(HitReader& hits, uint32_t member, Hits keep) {
    if (keep.frequencies) frequency_ += std::min(hits.Frequency(member), UINT32_MAX - frequency_);
    if (!keep.offsets) return;
    auto more = hits.Offsets(member);
    size_t held = offsets_.size();
    offsets_.insert(offsets_.end(), more.begin(), more.end());
    std::inplace_merge(offsets_.begin(), offsets_.begin() + held, offsets_.end());
  }
  void WriteTo(SmartWriter& out, const Place& place) {
    offsets_.erase(std::unique(offsets_.begin(), offsets_.end()), offsets_.end());
    out.Append(place, frequency_, offsets_);
  }

 private:
  uint32_t frequency_ = 0;
  std::vector<uint32_t> offsets_;
};

}  // namespace storage
