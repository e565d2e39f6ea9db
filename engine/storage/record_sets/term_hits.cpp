#include "engine/storage/record_sets/term_hits.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

#include "engine/storage/encoding/varint.h"

namespace storage {

using common::ByteReader;
using common::Bytes;
using common::DamagedBytes;

// ---- frequencies

void FreqEncoder::Append(uint32_t frequency, uint32_t memberCount, std::vector<uint8_t>* out) {
  if (!memberCount) return;
  frequency = std::max(frequency, 1u);
  if (frequency != last_) {
    Finish(out);
    Write(frequency, out);
    last_ = frequency;
    --memberCount;
  }
  repeats_ += memberCount;
}

void FreqEncoder::Finish(std::vector<uint8_t>* out) {
  if (repeats_ == 1) Write(last_, out);
  if (repeats_ > 1) {
    Write(0, out);
    Write(repeats_ - 2, out);
  }
  last_ = repeats_ = 0;
}

void FreqEncoder::Write(uint32_t value, std::vector<uint8_t>* out) {
  uint8_t groups[11], *first = std::end(groups);
  *--first = value & 7;
  while (value >>= 3) *--first = (--value & 7) | 8;
  for (; first != std::end(groups); ++first, ++groups_) {
    if (!out) continue;
    if (groups_ % 2) {
      out->back() |= *first << 4;
    } else {
      out->push_back(*first);
    }
  }
}

void AppendToHalfByte(std::vector<uint8_t>& frequencies, Bytes appended) {
  const size_t at = frequencies.size() - 1;
  frequencies.resize(frequencies.size() + appended.size());
  uint8_t* out = &frequencies[at];
  uint64_t held = *out;  // group that becomes the lower half of the next output byte
  for (; appended.size() >= 8; appended = appended.subspan(8), out += 8) {
    const uint64_t groups = common::LoadLittleEndian<uint64_t>(appended.data());
    common::StoreLittleEndian(out, groups << 4 | held);
    held = groups >> 60;
  }
  for (const uint8_t two : appended) {
    *out++ = static_cast<uint8_t>(two << 4 | held);
    held = two >> 4;
  }
  *out = static_cast<uint8_t>(held);
}

namespace {

uint8_t GroupAt(Bytes bytes, size_t i) {
  return bytes[i / 2] >> (i % 2 * 4) & 15;
}

// A frequency and the number of consecutive members that have it.
struct Repeated {
  uint32_t frequency = 0;
  uint32_t members = 0;

  size_t CountGroups() const {
    FreqEncoder counter;
    counter.Append(frequency, members, nullptr);
    counter.Finish(nullptr);
    return counter.GetGroupCount();
  }
};

class GroupReader {
 public:
  explicit GroupReader(Bytes bytes, size_t at = 0) : bytes_(bytes), at_(at) {}
  size_t At() const { return at_; }
  // Returns false at the end, or if the last number is incomplete.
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
  // Reads the next frequency with all its repeats. Returns false at the end. If there is no frequency before
  // the repeats, `next.frequency` is set to 0.
  bool Read(Repeated& next) {
    next = {};
    if (!AtRepeats()) next.members = Read(next.frequency);
    while (AtRepeats()) {
      const size_t mark = at_++;
      uint32_t count;
      if (!Read(count)) {  // this 0 doesn't announce repeats; it is the unused half of the last byte
        at_ = mark;
        break;
      }
      if (uint64_t{count} + 2 + next.members > UINT32_MAX) throw DamagedBytes();
      next.members += count + 2;
    }
    return next.members != 0;
  }

  // Skips at most `max` members and returns their number. Processes about a dozen groups (of 4 bits each) at
  // a time, and stops only before a group that starts a new frequency. The caller must read the remaining
  // members with `Read`.
  uint32_t Skip(uint32_t max) {
    constexpr uint64_t kEach = 0x0111111111111111;  // one bit for each of 15 groups
    constexpr uint64_t kLowHalves = 0x0F0F0F0F0F0F0F0F, kBytes = 0x0101010101010101;
    uint32_t skipped = 0;
    while (bytes_.size() - at_ / 2 >= 8) {
      const uint64_t groups = common::LoadLittleEndian<uint64_t>(&bytes_[at_ / 2]) >> at_ % 2 * 4;
      const uint64_t goOn = groups >> 3 & kEach, begins = ~(goOn << 4) & kEach;
      const uint64_t zeros = ~(groups | groups >> 1 | groups >> 2 | groups >> 3) & begins;
      const uint64_t marks = zeros & ~(zeros << 4), counts = marks << 4;
      // This fast loop can't process a repeat count that needs several groups, or several repeat counts in a
      // row. `Read` must read them.
      const uint64_t others = (counts & goOn) | (counts << 4 & zeros);
      const uint64_t frequencies = begins & ~zeros & ~counts & (others - 1) & ~others;
      if (frequencies <= 1) break;
      const int bits = std::bit_width(frequencies) - 1;
      const uint64_t taken = (uint64_t{1} << bits) - 1;
      // Count one member for each stored number. The r repeats of a frequency are stored as two numbers, 0
      // and r - 2. To get r, also add the value of the second number.
      const uint64_t each = (begins & taken) + (groups & counts * 7 & taken);
      const auto members = static_cast<uint32_t>(((each + (each >> 4)) & kLowHalves) * kBytes >> 56);
      if (members > max - skipped) break;
      skipped += members;
      at_ += bits / 4;
    }
    return skipped;
  }

 private:
  bool AtRepeats() const { return at_ < bytes_.size() * 2 && GroupAt(bytes_, at_) == 0; }

  Bytes bytes_;
  size_t at_;
};

// Encodes frequencies that replace stored ones.
class FreqRewriter {
 public:
  // `firstGroup` is the group before the new frequencies, if it shares a byte with them.
  explicit FreqRewriter(std::optional<uint8_t> firstGroup) : firstGroup_(firstGroup) {}

  void Append(uint32_t frequency, uint32_t members) {
    if (!members) return;
    if (frequency != last_.frequency || members > UINT32_MAX - last_.members) WriteLast();
    last_ = {frequency, last_.members + members};
  }
  // Returns true if half of the last byte is unused.
  bool IsOdd() const {
    return (firstGroup_.has_value() + encoder_.GetGroupCount() + last_.CountGroups()) % 2;
  }
  // Changes the number of half-bytes from odd to even or vice versa. To do so, writes the last frequency once
  // more instead of counting it as a repeat. Returns false if this isn't possible.
  bool ShiftByHalfByte() {
    if (last_.members < 2) return false;
    const Repeated first{last_.frequency, 1}, rest{last_.frequency, last_.members - 1};
    if ((first.CountGroups() + rest.CountGroups() + last_.CountGroups()) % 2 == 0) return false;
    last_ = first;
    WriteLast();
    last_ = rest;
    return true;
  }
  std::vector<uint8_t> Finish() {
    WriteLast();
    if (!firstGroup_) return std::move(bytes_);
    std::vector<uint8_t> moved{*firstGroup_};
    AppendToHalfByte(moved, bytes_);
    moved.resize(encoder_.GetGroupCount() / 2 + 1);
    return moved;
  }

 private:
  void WriteLast() {
    encoder_.Append(last_.frequency, std::exchange(last_.members, 0), &bytes_);
    encoder_.Finish(&bytes_);
  }

  const std::optional<uint8_t> firstGroup_;
  FreqEncoder encoder_;
  std::vector<uint8_t> bytes_;
  Repeated last_;
};

}  // namespace

CFreqSet CFreqSet::Decode(std::vector<uint8_t> stored) {
  CFreqSet set;
  set.stored_ = std::move(stored);
  return set;
}

// Each stored frequency takes up one or more half-bytes. The bytes after a change can be kept only if they
// move by whole bytes. If they would move by half a byte, the next frequencies are also written again, until
// the rest moves by whole bytes, or until `ShiftByHalfByte` can add the missing half-byte.
std::vector<ByteRangeReplacement> GetFrequencyChanges(Bytes stored, std::span<const MemberChange> changes,
                                                      const CFreqSet& newFrequencies) {
  std::vector<ByteRangeReplacement> splices;
  GroupReader in(stored);
  FreqReader frequencies(newFrequencies);
  const auto frequencyOf = [&](const MemberChange& change) {
    return std::max(frequencies.GetFrequency(change.newOrdinal), 1u);
  };
  uint32_t skipped = 0;  // number of members before `at`
  for (auto next = changes.begin(); next != changes.end();) {
    Repeated at;  // the run of equal frequencies that contains the changed member
    size_t from;
    bool hasMore;
    for (;; skipped += at.members) {
      skipped += in.Skip(next->member - skipped);
      from = in.At();
      hasMore = in.Read(at);
      if (!hasMore || next->member - skipped < at.members) break;
    }

    // The previous change can end in the same byte in which this one starts.
    const bool sharesByte = from % 2 && !splices.empty() && splices.back().End() > from / 2;
    std::optional<uint8_t> firstGroup;
    if (from % 2) firstGroup = sharesByte ? splices.back().inserted.back() & 15 : GroupAt(stored, from - 1);
    if (sharesByte) {
      splices.back().inserted.pop_back();
      --splices.back().removed;
    }
    FreqRewriter out(firstGroup);
    for (;; hasMore = in.Read(at)) {
      uint32_t done = 0;  // number of members in `at` that have been processed
      for (; next != changes.end() && (!hasMore || next->member - skipped < at.members); ++next) {
        out.Append(at.frequency, next->member - skipped - done);
        if (next->newOrdinal != MemberChange::kRemoved) out.Append(frequencyOf(*next), 1);
        done = next->member - skipped + next->existed;
      }
      if (!hasMore) break;
      out.Append(at.frequency, at.members - done);
      skipped += at.members;
      if (out.IsOdd() == in.At() % 2 || out.ShiftByHalfByte()) break;
    }

    const size_t to = hasMore ? in.At() : stored.size() * 2;
    ByteRangeReplacement splice{from / 2, (to + 1) / 2 - from / 2, out.Finish()};
    if (to % 2) splice.inserted.back() |= GroupAt(stored, to) << 4;
    if (!std::ranges::equal(splice.inserted, stored.subspan(splice.offset, splice.removed)))
      splices.push_back(std::move(splice));
  }
  return splices;
}

std::vector<uint8_t> CFreqSet::Encode() const {
  std::vector<uint8_t> encoded;
  FreqEncoder encoder;
  for (FreqReader all(*this); all.Next();) encoder.Append(all.frequency_, all.members_, &encoded);
  encoder.Finish(&encoded);
  return encoded;
}

void CFreqSet::Append(uint32_t frequency, uint32_t memberCount) {
  if (!memberCount) return;
  if (!stored_.empty()) {
    CFreqSet read;
    for (FreqReader all(*this); all.Next();) read.Append(all.frequency_, all.members_);
    *this = std::move(read);
  }
  if (runs_.empty() || runs_.back().frequency != frequency) runs_.push_back({count_, frequency});
  count_ += memberCount;
}

bool FreqReader::Next() {
  first_ += members_;
  members_ = 0;
  if (const std::vector<uint8_t>& stored = set_->stored_; !stored.empty()) {
    // Fast path for most frequencies: they fit into one group and are repeated only a few times.
    if (stored.size() - at_ / 2 >= 8 && first_ < UINT32_MAX - 16) {
      const uint64_t groups = common::LoadLittleEndian<uint64_t>(&stored[at_ / 2]) >> at_ % 2 * 4;
      const uint32_t frequency = groups & 15, next = groups >> 4 & 15, repeats = groups >> 8 & 15;
      const bool isAlone = next != 0, isRepeated = repeats < 8 && (groups >> 12 & 15) != 0;
      if (frequency - 1 < 7 && (isAlone || isRepeated)) {
        frequency_ = frequency;
        members_ = isAlone ? 1 : repeats + 3;
        at_ += isAlone ? 1 : 3;
        return true;
      }
    }
    GroupReader in(stored, at_);
    Repeated next;
    if (!in.Read(next)) return false;
    if (next.members > UINT32_MAX - first_) throw DamagedBytes();
    at_ = in.At();
    frequency_ = next.frequency;
    members_ = next.members;
    return true;
  }
  const auto& runs = set_->runs_;
  if (at_ == runs.size()) return false;
  frequency_ = runs[at_].frequency;
  members_ = (++at_ < runs.size() ? runs[at_].first : set_->count_) - first_;
  return true;
}

uint32_t FreqReader::Find(uint32_t memberIndex) {
  constexpr uint32_t kNear = 16;
  if (memberIndex < first_) *this = FreqReader(*set_);
  if (!set_->stored_.empty() && memberIndex - first_ - members_ > kNear) {
    GroupReader in(set_->stored_, at_);
    first_ += members_ + in.Skip(memberIndex - first_ - members_);
    at_ = in.At();
    members_ = 0;
  } else if (set_->stored_.empty() && memberIndex - first_ - members_ > kNear) {
    const auto& runs = set_->runs_;
    at_ = std::upper_bound(
              runs.begin() + static_cast<ptrdiff_t>(at_), runs.end(), memberIndex,
              [](uint32_t memberIndex, const CFreqSet::Run& run) { return memberIndex < run.first; }) -
          runs.begin();
    if (at_ > 0) first_ = runs[--at_].first;
    members_ = 0;
  }
  while (memberIndex - first_ >= members_)
    if (!Next()) return 0;
  return frequency_;
}

void FreqReader::CopyTo(CFreqSet& target, uint32_t firstMember, uint32_t memberCount) {
  while (memberCount > 0) {
    const uint32_t frequency = GetFrequency(firstMember), left = first_ + members_ - firstMember;
    const uint32_t same = firstMember - first_ < members_ ? std::min(memberCount, left) : memberCount;
    target.Append(frequency, same);
    firstMember += same;
    memberCount -= same;
  }
}

// ---- word positions

namespace {

uint32_t Distance(uint32_t before, uint32_t offset) {
  return offset - before - (before != 0);
}

}  // namespace

void OffsetEncoder::Append(uint32_t offset, bool isFirstOfRecord, std::vector<uint8_t>* out) {
  if (hasOffsets_) {
    const uint64_t number = uint64_t{pending_} * 2 + isFirstOfRecord;
    size_ += out ? AppendVarint(*out, number) : GetVarintSize(number);
  }
  hasOffsets_ = true;
  pending_ = Distance(isFirstOfRecord ? 0 : last_, offset);
  last_ = offset;
}

void OffsetEncoder::Finish(std::vector<uint8_t>* out) {
  if (hasOffsets_) Append(0, true, out);
  hasOffsets_ = false;
}

namespace {

constexpr uint8_t kNone = 1;  // list for a member without positions: it contains only the position 0

// Reports whether a member's list ends with this byte. This is the case if the byte ends a number, and the
// number is marked as the last one.
constexpr bool EndsList(uint8_t byte) {
  return (byte & 0x81) == 1;
}

}  // namespace

std::vector<uint8_t> COffsetSet::Encode() const {
  // Each member without positions needs a byte. If a damaged set claimed to have more such members than this,
  // it could fill the disk.
  constexpr uint32_t kMaxWithoutPositions = 1 << 26;
  if (trailingWithoutOffsets_ > kMaxWithoutPositions) throw common::DamagedBytes();
  std::vector<uint8_t> stored = bytes_;
  stored.insert(stored.end(), trailingWithoutOffsets_, kNone);
  return stored;
}

namespace {

// Skips up to `count` lists, starting at `at`. Returns the number of skipped lists.
inline uint32_t SkipLists(Bytes lists, size_t& at, uint32_t count) {
  uint32_t skipped = 0;
  // Count the ends of lists in eight bytes at a time.
  constexpr uint64_t kOnes = 0x0101010101010101;
  for (; skipped < count && lists.size() - at >= 8; at += 8) {
    // In `other`, bits 0 and 7 of a byte are 0 if a list ends there. The multiplication adds up these ends:
    // each byte of `ends` contains the number of lists that end in this byte or in the bytes before it.
    const uint64_t other = common::LoadLittleEndian<uint64_t>(&lists[at]) ^ kOnes;
    const uint64_t ends = (~(other >> 7 | other) & kOnes) * kOnes;
    if (ends >> 56 >= count - skipped) {
      at += std::countr_zero((ends + (0x80 - (count - skipped)) * kOnes) & kOnes << 7) / 8 + 1;
      return count;
    }
    skipped += ends >> 56;
  }
  while (skipped < count && at < lists.size()) skipped += EndsList(lists[at++]);
  return skipped;
}

}  // namespace

COffsetSet COffsetSet::Decode(std::vector<uint8_t> stored) {
  while (!stored.empty() && !EndsList(stored.back())) stored.pop_back();
  COffsetSet set;
  set.bytes_ = std::move(stored);
  size_t at = 0;
  while (SkipLists(set.bytes_, at, kMembersPerMark) == kMembersPerMark) set.marks_.push_back(at);
  set.marks_.shrink_to_fit();
  return set;
}

namespace {

// Skips up to `count` lists that are read in chunks. Returns the number of skipped lists. `chunk` is the
// unread part of the current chunk. `visit` is called with the skipped bytes.
template <class Visit>
uint32_t SkipListsInChunks(const std::function<Bytes()>& read, Bytes& chunk, uint32_t count, Visit&& visit) {
  uint32_t skipped = 0;
  while (skipped < count && !(chunk.empty() && (chunk = read()).empty())) {
    size_t taken = 0;
    skipped += SkipLists(chunk, taken, count - skipped);
    visit(chunk.first(taken));
    chunk = chunk.subspan(taken);
  }
  return skipped;
}

}  // namespace

COffsetSet COffsetSet::Decode(const std::function<Bytes()>& readNextChunk,
                              std::span<const uint32_t> members) {
  std::vector<uint8_t> lists;
  Bytes chunk;
  uint32_t skipped = 0;
  for (const uint32_t member : members) {
    skipped += SkipListsInChunks(readNextChunk, chunk, member - skipped, [](Bytes) {});
    skipped += SkipListsInChunks(readNextChunk, chunk, 1,
                                 [&](Bytes list) { lists.insert(lists.end(), list.begin(), list.end()); });
    if (skipped <= member) break;  // there are no lists for this member and later ones
  }
  return Decode(std::move(lists));
}

std::vector<ByteRangeReplacement> GetOffsetChanges(const std::function<Bytes()>& readNextChunk,
                                                   std::span<const MemberChange> changes,
                                                   const COffsetSet& newOffsets) {
  std::vector<ByteRangeReplacement> splices;
  OffsetReader offsets(newOffsets);
  Bytes chunk;
  uint32_t lists = 0;  // number of lists read so far
  size_t at = 0;
  for (const MemberChange& change : changes) {
    lists += SkipListsInChunks(readNextChunk, chunk, change.member - lists,
                               [&](Bytes bytes) { at += bytes.size(); });
    std::vector<uint8_t> old;
    if (change.existed)
      SkipListsInChunks(readNextChunk, chunk, 1,
                        [&](Bytes bytes) { old.insert(old.end(), bytes.begin(), bytes.end()); });
    COffsetSet one;
    one.AppendWithoutOffsets(change.member - lists);  // members without a stored list have no positions
    if (change.newOrdinal != MemberChange::kRemoved) offsets.CopyTo(one, change.newOrdinal, 1);
    lists = change.member + change.existed;
    std::vector<uint8_t> inserted = one.Encode();
    if (inserted != old) splices.push_back({at, old.size(), std::move(inserted)});
    at += old.size();
  }
  return splices;
}

std::vector<uint8_t>& COffsetSet::PrepareToAppend() {
  if (trailingWithoutOffsets_) bytes_.insert(bytes_.end(), std::exchange(trailingWithoutOffsets_, 0), kNone);
  return bytes_;
}

void COffsetSet::Append(std::span<const uint32_t> offsets) {
  if (offsets.empty()) return AppendWithoutOffsets(1);
  std::vector<uint8_t>& out = PrepareToAppend();
  for (size_t i = 0; i < offsets.size(); ++i)
    AppendVarint(out, uint64_t{Distance(i ? offsets[i - 1] : 0, offsets[i])} * 2 + (i + 1 == offsets.size()));
}

void COffsetSet::SeekTo(uint32_t memberIndex, ListPosition& position) const {
  // If `memberIndex` is before `position.member`, the subtraction wraps around, so the condition is also
  // true.
  if (memberIndex - position.member >= kMembersPerMark) {
    const size_t mark = std::min<size_t>(memberIndex / kMembersPerMark, marks_.size());
    const auto markedMember = static_cast<uint32_t>(mark * kMembersPerMark);
    if (memberIndex < position.member || markedMember > position.member)
      position = {markedMember, mark ? marks_[mark - 1] : 0};
  }
  position.member += SkipLists(bytes_, position.start, memberIndex - position.member);
}

std::span<const uint32_t> OffsetReader::GetOffsets(uint32_t memberIndex) {
  if (memberIndex == decodedMember_) return offsets_;
  if (memberIndex != next_.member) set_->SeekTo(memberIndex, next_);
  decodedMember_ = UINT32_MAX;
  offsets_.clear();
  if (next_.member == memberIndex && next_.start < set_->bytes_.size()) {
    ByteReader in(Bytes(set_->bytes_).subspan(next_.start));
    uint64_t offset = 0;
    for (uint32_t number = 0; !(number & 1);) {
      number = ReadVarint32(in);
      offset += (number >> 1) + (offset != 0);
      if (offset || offsets_.empty()) offsets_.push_back(static_cast<uint32_t>(offset));
    }
    if (offset > UINT32_MAX) throw DamagedBytes();
    next_ = {memberIndex + 1, set_->bytes_.size() - in.Remaining()};
  } else {
    offsets_.push_back(0);
  }
  decodedMember_ = memberIndex;
  return offsets_;
}

void OffsetReader::CopyTo(COffsetSet& target, uint32_t firstMember, uint32_t memberCount) {
  set_->SeekTo(firstMember, next_);
  uint32_t held = 0;
  if (next_.member == firstMember) {
    const size_t begin = next_.start;
    set_->SeekTo(firstMember + memberCount, next_);
    if (next_.start > begin) {
      auto& end = target.PrepareToAppend();
      end.insert(end.end(), set_->bytes_.begin() + begin, set_->bytes_.begin() + next_.start);
    }
    held = next_.member - firstMember;
  }
  target.AppendWithoutOffsets(memberCount - held);
}

// Creates the masks for the next members. Only the last byte of each stored number is needed, because it
// determines the position modulo 64. To be fast, the loop has no branches that depend on the data.
uint64_t OffsetMaskReader::Load(uint32_t member) {
  // If the caller skips many members, create fewer masks in advance, because most of them would never be
  // requested.
  constexpr uint32_t kMany = 16;
  membersAtOnce_ = member > end_.member + kMany ? std::max<size_t>(membersAtOnce_ / 4, 1)
                                                : std::min(membersAtOnce_ * 2, masks_.size());
  set_->SeekTo(member, end_);
  first_ = end_.member;

  Bytes lists = Bytes(set_->bytes_).subspan(end_.start);
  lists = lists.first(std::min(lists.size(), masks_.size()));
  if (membersAtOnce_ < masks_.size()) {
    size_t size = 0;
    SkipLists(lists, size, static_cast<uint32_t>(membersAtOnce_));
    lists = lists.first(size);
  }
  while (!lists.empty() && !EndsList(lists.back())) lists = lists.first(lists.size() - 1);
  if (lists.empty()) return UINT64_MAX;  // no list, or a very long one: the term may be anywhere

  uint64_t mask = 0, behind = 0;  // `behind` is the position after the last one that was read
  size_t count = 0;
  for (const uint64_t byte : lists) {
    const uint64_t endsNumber = 1 - (byte >> 7), endsList = endsNumber & byte;
    const uint64_t isUnknown = (behind | byte >> 1) == 0;
    behind += ((byte >> 1) + 1) * endsNumber;
    masks_[count] = mask |= endsNumber << behind % 64 | -isUnknown;
    count += endsList;
    mask &= endsList - 1;
    behind &= endsList - 1;
  }
  end_.member += static_cast<uint32_t>(count);
  end_.start += lists.size();
  return masks_[0];
}

}  // namespace storage
