#include "engine/storage/sets/hits.h"

#include <algorithm>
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

void AppendToHalfByte(std::vector<uint8_t>& frequencies, Bytes more) {
  const size_t at = frequencies.size() - 1;
  frequencies.resize(frequencies.size() + more.size());
  uint8_t* out = &frequencies[at];
  uint64_t held = *out;  // what the next byte begins with
  for (; more.size() >= 8; more = more.subspan(8), out += 8) {
    const uint64_t groups = common::LoadLittle<uint64_t>(more.data());
    common::StoreLittle(out, groups << 4 | held);
    held = groups >> 60;
  }
  for (const uint8_t two : more) {
    *out++ = static_cast<uint8_t>(two << 4 | held);
    held = two >> 4;
  }
  *out = static_cast<uint8_t>(held);
}

namespace {

uint8_t GroupAt(Bytes bytes, size_t i) {
  return bytes[i / 2] >> (i % 2 * 4) & 15;
}

class GroupReader {
 public:
  explicit GroupReader(Bytes bytes) : bytes_(bytes) {}
  size_t At() const { return at_; }
  // False at the end, also when a number ends early.
  bool Read(uint32_t& number) {
    uint64_t value = 0;
    for (;; value = (value + 1) << 3) {
      if (at_ == bytes_.size() * 2) return false;
      const uint8_t group = GroupAt(bytes_, at_++);
      value |= group & 7;
      if (value > UINT32_MAX) throw DamagedBytes();
      if (!(group & 8)) break;
    }
    number = static_cast<uint32_t>(value);
    return true;
  }
  // The next frequency, or repeats of the one before. False at the end.
  bool ReadRun(uint32_t& frequency, uint32_t& members) {
    uint32_t number;
    if (!Read(number)) return false;
    members = 1;
    if (number) {
      frequency = number;
      return true;
    }
    if (!Read(number)) return false;  // the unused half of the last byte
    if (number > UINT32_MAX - 2) throw DamagedBytes();
    members = number + 2;
    return true;
  }

 private:
  Bytes bytes_;
  size_t at_ = 0;
};

// Without the half byte that may be left behind the last number. It looks like the begin of a run, a 0
// without the number behind it. The zeros before it are whole runs, or the first of them ends a number.
size_t CountGroups(Bytes stored) {
  size_t all = stored.size() * 2, at = all;
  while (at && GroupAt(stored, at - 1) == 0) --at;
  const bool endsNumber = at < all && at && GroupAt(stored, at - 1) & 8;
  return all - (all - at - endsNumber) % 2;
}

}  // namespace

CFreqSet CFreqSet::Decode(Bytes stored) {
  CFreqSet set;
  GroupReader in(stored);
  uint32_t frequency = 0, members;
  while (in.ReadRun(frequency, members)) {
    if (members > UINT32_MAX - set.count_) throw DamagedBytes();
    set.Append(frequency, members);
  }
  return set;
}

// The changed numbers stand between `from` and `to`. Behind them the groups only move, and when they move by
// whole bytes they can stay.
Splice ChangeFrequency(Bytes stored, uint32_t member, bool was, uint32_t frequency) {
  GroupReader in(stored);
  CFreqSet members;  // those that are written anew
  uint32_t last = 0, before = 0;
  uint64_t first = 0;
  size_t from = 0, to = 0;
  // Takes the next number, or run; false at the end.
  uint32_t count = 0;
  const auto next = [&] {
    if (!in.ReadRun(last, count)) return false;
    to = in.At();
    return true;
  };
  bool isThere = false;
  while ((isThere = next()) && first + count <= member) {
    first += count;
    from = to;
    before = last;
  }
  if (isThere) members.Append(last, count);
  // What follows may repeat the last one.
  if (isThere && was && first + count == member + uint64_t{1} && next()) members.Append(last, count);

  const auto place = static_cast<uint32_t>(member - first);
  CFreqSet changed;
  FreqReader copy(members);
  copy.CopyTo(changed, 0, place);
  if (frequency) changed.Append(frequency);
  const uint32_t behind = place + was;
  if (behind < members.GetCount()) copy.CopyTo(changed, behind, members.GetCount() - behind);

  FreqEncoder encoder(before);
  const std::vector<uint8_t> groups = changed.Encode(encoder);

  Splice splice{from / 2, 0, {}};
  size_t end = from - from % 2;  // in groups, of what is written
  const auto put = [&](uint8_t group) {
    if (end++ % 2)
      splice.inserted.back() |= group << 4;
    else
      splice.inserted.push_back(group);
  };
  if (from % 2) put(GroupAt(stored, from - 1));
  for (size_t i = 0; i < encoder.GetGroups(); ++i) put(GroupAt(groups, i));
  if ((end - to) % 2 == 0) {
    if (to % 2) put(GroupAt(stored, to++));
  } else {
    const size_t all = CountGroups(stored);
    if (to % 2 && to < all) put(GroupAt(stored, to++));
    if (to < all) AppendToHalfByte(splice.inserted, stored.subspan(to / 2, (all - to) / 2));
    if (to < all && all % 2) put(GroupAt(stored, all - 1));
    to = stored.size() * 2;
  }
  splice.removed = to / 2 - splice.at;
  return splice;
}

std::vector<uint8_t> CFreqSet::Encode(FreqEncoder& encoder) const {
  std::vector<uint8_t> stored;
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

namespace {

// Passes up to `count` lists from `at` on and returns how many there were.
uint32_t SkipLists(Bytes lists, size_t& at, uint32_t count) {
  uint32_t passed = 0;
  // Counts their ends, eight bytes at a time while they are all to be passed.
  constexpr uint64_t kOnes = 0x0101010101010101;
  for (; count - passed >= 8 && lists.size() - at >= 8; at += 8) {
    // Bits 0 and 7 of a byte are clear where a list ends. The product adds up the bytes.
    const uint64_t other = common::LoadLittle<uint64_t>(&lists[at]) ^ kOnes;
    passed += (~(other >> 7 | other) & kOnes) * kOnes >> 56;
  }
  while (passed < count && at < lists.size()) passed += EndsList(lists[at++]);
  return passed;
}

}  // namespace

Splice ChangeOffsets(Bytes stored, uint32_t member, bool was, bool isMember,
                     std::span<const uint32_t> offsets) {
  Splice splice;
  const uint32_t before = SkipLists(stored, splice.at, member);
  size_t end = splice.at;
  if (was) SkipLists(stored, end, 1);
  splice.removed = end - splice.at;
  if (!isMember) return splice;
  COffsetSet one;
  one.AppendNone(member - before);
  one.Append(offsets);
  splice.inserted = one.Encode();
  return splice;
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
  member_ += SkipLists(set_->bytes_, at_, member - member_);
}

std::span<const uint32_t> OffsetReader::At(uint32_t member) {
  if (member == listed_) return offsets_;
  SeekTo(member);
  listed_ = UINT32_MAX;
  offsets_.clear();
  if (member_ == member && at_ < set_->bytes_.size()) {
    if (const uint8_t first = set_->bytes_[at_]; EndsList(first)) {  // mostly there is one, and a small one
      ++at_;
      ++member_;
      listed_ = member;
      offsets_.push_back(first >> 1);
      return offsets_;
    }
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
