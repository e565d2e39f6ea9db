#include "engine/storage/sets/hits.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/storage/encoding/varint.h"

namespace storage {

using common::ByteReader;
using common::Bytes;
using common::DamagedBytes;

// ---- frequencies

void FreqEncoder::Append(uint32_t frequency, uint32_t members, std::vector<uint8_t>* out) {
  if (!members) return;
  frequency = std::max(frequency, 1u);
  if (frequency != last_) {
    Finish(out);
    Write(frequency, out);
    last_ = frequency;
    --members;
  }
  repeats_ += members;
}

void FreqEncoder::Finish(std::vector<uint8_t>* out) {
  if (repeats_ == 1) Write(last_, out);
  if (repeats_ > 1) {
    Write(0, out);
    Write(repeats_ - 2, out);
  }
  repeats_ = 0;
}

void FreqEncoder::Write(uint32_t number, std::vector<uint8_t>* out) {
  uint8_t groups[11], *first = std::end(groups);
  *--first = number & 7;
  while (number >>= 3) *--first = (--number & 7) | 8;
  for (; first != std::end(groups); ++first, ++groups_) {
    if (!out) continue;
    if (groups_ % 2) {
      out->back() |= *first << 4;
    } else {
      out->push_back(*first);
    }
  }
}

namespace {

class GroupReader {
 public:
  explicit GroupReader(Bytes bytes) : bytes_(bytes) {}
  // False at the end, also when a number ends early.
  bool Read(uint32_t& number) {
    uint64_t value = 0;
    for (bool more = false;; value = (value + 1) << 3) {
      if (at_ == bytes_.size() * 2) return false;
      uint8_t group = bytes_[at_ / 2] >> (at_ % 2 * 4) & 15;
      ++at_;
      value |= group & 7;
      if (value > UINT32_MAX) throw DamagedBytes();
      more = group & 8;
      if (!more) break;
    }
    number = static_cast<uint32_t>(value);
    return true;
  }

 private:
  Bytes bytes_;
  size_t at_ = 0;
};

}  // namespace

CFreqSet CFreqSet::Decode(Bytes stored) {
  CFreqSet set;
  GroupReader in(stored);
  uint32_t frequency = 0, number;
  while (in.Read(number)) {
    uint64_t members = 1;
    if (number) {
      frequency = number;
    } else {
      if (!in.Read(number)) break;  // the unused half of the last byte
      members = uint64_t{number} + 2;
    }
    if (members > UINT32_MAX - set.count_) throw DamagedBytes();
    set.Append(frequency, static_cast<uint32_t>(members));
  }
  return set;
}

std::vector<uint8_t> CFreqSet::Encode() const {
  std::vector<uint8_t> stored;
  FreqEncoder encoder;
  for (size_t run = 0; run < runs_.size(); ++run)
    encoder.Append(runs_[run].frequency,
                   (run + 1 < runs_.size() ? runs_[run + 1].first : count_) - runs_[run].first, &stored);
  encoder.Finish(&stored);
  return stored;
}

void CFreqSet::Append(uint32_t frequency, uint32_t members) {
  if (!members) return;
  if (runs_.empty() || runs_.back().frequency != frequency) runs_.push_back({count_, frequency});
  count_ += members;
}

uint32_t FreqReader::RunEnd() const {
  return run_ + 1 < set_->runs_.size() ? set_->runs_[run_ + 1].first : set_->count_;
}

uint32_t FreqReader::At(uint32_t member) {
  if (member >= set_->count_) return 0;
  const auto& runs = set_->runs_;
  if (member < runs[run_].first) run_ = 0;
  if (member >= RunEnd() && ++run_ && member >= RunEnd())
    run_ = std::upper_bound(runs.begin() + run_, runs.end(), member,
                            [](uint32_t member, const CFreqSet::Run& run) { return member < run.first; }) -
           runs.begin() - 1;
  return runs[run_].frequency;
}

void FreqReader::CopyTo(CFreqSet& to, uint32_t first, uint32_t members) {
  for (uint32_t end = first + members; first < end;) {
    uint32_t frequency = At(first), same = first < set_->count_ ? std::min(end, RunEnd()) : end;
    to.Append(frequency, same - first);
    first = same;
  }
}

// ---- word positions

void OffsetEncoder::Append(uint32_t offset, bool firstOfRecord, std::vector<uint8_t>* out) {
  if (any_) {
    uint8_t bytes[kMaxVarint64], *end = PutVarint(bytes, uint64_t{waiting_} * 2 + firstOfRecord);
    if (out) out->insert(out->end(), bytes, end);
    size_ += end - bytes;
  }
  any_ = true;
  waiting_ = firstOfRecord || !last_ ? offset : offset - last_ - 1;
  last_ = offset;
}

void OffsetEncoder::Finish(std::vector<uint8_t>* out) {
  if (any_) Append(0, true, out);
  any_ = false;
}

namespace {

constexpr uint8_t kNone = 1;  // the lone position 0

// The last byte of a record's list: it ends a number, and the number is marked as the last.
constexpr bool EndsList(uint8_t byte) {
  return (byte & 0x81) == 1;
}

}  // namespace

COffsetSet COffsetSet::Decode(std::vector<uint8_t> stored) {
  while (!stored.empty() && !EndsList(stored.back())) stored.pop_back();
  COffsetSet set;
  set.bytes_ = std::move(stored);
  return set;
}

std::vector<uint8_t> COffsetSet::Encode() const {
  std::vector<uint8_t> stored = bytes_;
  stored.insert(stored.end(), noneBehind_, kNone);
  return stored;
}

std::vector<uint8_t>& COffsetSet::End() {
  bytes_.insert(bytes_.end(), std::exchange(noneBehind_, 0), kNone);
  return bytes_;
}

void COffsetSet::Append(std::span<const uint32_t> offsets) {
  if (offsets.empty()) return AppendNone(1);
  OffsetEncoder encoder;
  for (size_t i = 0; i < offsets.size(); ++i) encoder.Append(offsets[i], i == 0, &End());
  encoder.Finish(&bytes_);
}

void OffsetReader::SeekTo(uint32_t member) {
  if (member < member_) at_ = 0, member_ = 0;
  const auto& bytes = set_->bytes_;
  // Counts the ends of lists, eight bytes at a time while they are all to be passed.
  for (; member - member_ >= 8 && bytes.size() - at_ >= 8; at_ += 8) {
    // Bits 0 and 7 of a byte are clear where a list ends.
    uint64_t other = common::LoadLittle<uint64_t>(&bytes[at_]) ^ 0x0101010101010101;
    member_ += std::popcount(~(other | other << 7) & 0x8080808080808080);
  }
  while (member_ < member && at_ < bytes.size()) member_ += EndsList(bytes[at_++]);
}

std::span<const uint32_t> OffsetReader::At(uint32_t member) {
  if (member == listed_) return offsets_;
  SeekTo(member);
  listed_ = UINT32_MAX;
  offsets_.clear();
  if (member_ == member && at_ < set_->bytes_.size()) {
    ByteReader in(Bytes(set_->bytes_).subspan(at_));
    uint64_t offset = 0;
    for (uint32_t number = 0; !(number & 1);) {
      number = ReadVarint32(in);
      offset += (number >> 1) + (offset != 0);
      if (offset > UINT32_MAX) throw DamagedBytes();
      if (offsets_.empty() || offset > offsets_.back()) offsets_.push_back(static_cast<uint32_t>(offset));
    }
    at_ = set_->bytes_.size() - in.Left();
    ++member_;
  } else {
    offsets_.push_back(0);
  }
  listed_ = member;
  return offsets_;
}

void OffsetReader::CopyTo(COffsetSet& to, uint32_t first, uint32_t members) {
  SeekTo(first);
  uint32_t held = 0;
  if (member_ == first) {
    size_t begin = at_;
    SeekTo(first + members);
    if (at_ > begin) {
      auto& end = to.End();
      end.insert(end.end(), set_->bytes_.begin() + begin, set_->bytes_.begin() + at_);
    }
    held = member_ - first;
  }
  to.AppendNone(members - held);
}

}  // namespace storage
