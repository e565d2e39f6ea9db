#include "engine/storage/record_sets/set_encoding.h"

#include <optional>
#include <utility>

#include "engine/storage/encoding/varint.h"
#include "language/enu/strings.h"

namespace storage {

using common::ByteReader;
using common::Bytes;
using common::CException;
using common::DamagedBytes;

namespace {

constexpr uint32_t kBias = 5;
// number of runs to reserve memory for; the system doesn't really allocate the unused part of this memory
constexpr size_t kReservedRuns = 16384;
enum Code : uint32_t { kRun = 0, kPush = 1, kGapAndPush = 2, kPushMore = 3, kPop = 4, kPlain = 5 };

class ElementWriter {
 public:
  ElementWriter(std::vector<uint8_t>* out, size_t& size) : out_(out), size_(size) {}

  void Write(uint32_t value, Code code = kPlain) {
    if (code != kPlain) Put(code);
    Put(uint64_t{value} + kBias);
  }

  void WriteMember(const CTumbler& before, const CTumbler& position) {
    auto last = before.Parts(), next = position.Parts();
    size_t shared = std::mismatch(last.begin(), last.end(), next.begin(), next.end()).first - last.begin();
    bool deeper = next.size() > shared + 1;
    if (shared == last.size()) {
      Write(next[shared], deeper ? kPushMore : kPush);
    } else if (uint32_t gap = next[shared] - last[shared]; shared + 1 == last.size()) {
      Write(gap, deeper ? kGapAndPush : kPlain);
    } else {
      Write(last.back(), kPop);
      for (size_t i = last.size() - 2; i > shared; --i) Write(last[i]);
      Write(gap, deeper ? kPush : kPop);
    }
    if (!deeper) return;
    for (size_t i = shared + 1; i + 1 < next.size(); ++i) Write(next[i]);
    Write(next.back(), kPushMore);
  }

 private:
  void Put(uint64_t number) { size_ += out_ ? AppendVarint(*out_, number) : GetVarintSize(number); }

  std::vector<uint8_t>* out_;
  size_t& size_;
};

}  // namespace

PackedPosition SetEncoder::Last() const {
  PackedPosition last;
  last.key = key_;
  last.furtherParts = rest_.data();
  last.furtherPartCount = static_cast<uint32_t>(rest_.size());
  return last;
}

SetEncoder::SetEncoder(const PackedPosition& last, uint32_t pendingMembers)
    : key_(last.key), run_(pendingMembers) {
  rest_.assign(last.furtherParts, last.furtherParts + last.furtherPartCount);
  if (last.furtherPartCount) rest_.back() += last.increment;
}

void SetEncoder::Append(const PackedPosition& firstPosition, uint32_t positionCount,
                        std::vector<uint8_t>* out) {
  PackedPosition last = Last();
  if (firstPosition.furtherPartCount == last.furtherPartCount && firstPosition == last.AdvanceBy(1)) {
    run_ += positionCount;
  } else {
    Finish(out);
    ElementWriter writer(out, size_);
    auto second = static_cast<uint32_t>(firstPosition.key), secondBefore = static_cast<uint32_t>(key_);
    if (firstPosition.furtherPartCount | last.furtherPartCount) {
      writer.WriteMember(last.Unpack(), firstPosition.Unpack());
    } else if (!(second | secondBefore)) {
      writer.Write(static_cast<uint32_t>((firstPosition.key - key_) >> 32));
    } else if (second && secondBefore && firstPosition.key >> 32 == key_ >> 32) {
      writer.Write(second - secondBefore);
    } else {
      writer.WriteMember(last.Unpack(), firstPosition.Unpack());
    }
    run_ = positionCount - 1;
  }
  key_ = firstPosition.AdvanceBy(positionCount - 1).key;
  if (!(firstPosition.furtherPartCount | last.furtherPartCount)) return;
  rest_.assign(firstPosition.furtherParts, firstPosition.furtherParts + firstPosition.furtherPartCount);
  if (firstPosition.furtherPartCount) rest_.back() += firstPosition.increment + positionCount - 1;
}

void SetEncoder::Finish(std::vector<uint8_t>* out) {
  if (run_) ElementWriter(out, size_).Write(run_, run_ == 1 ? kPlain : kRun);
  run_ = 0;
}

std::vector<uint8_t> Set::Encode() const {
  std::vector<uint8_t> stored;
  SetEncoder encoder;
  for (SetCursor at(*this); !at.AtEnd(); at.Skip(at.CountRemainingInRun()))
    encoder.Append(at.GetPackedPosition(), at.CountRemainingInRun(), &stored);
  encoder.Finish(&stored);
  return stored;
}

namespace {

// Adds up the gaps and runs in a block of 64 stored bytes at once. This is possible if the block contains
// only gaps of one or two bytes and runs of two bytes. To evaluate a byte, only the two bytes before it are
// needed. There are no branches, so that the compiler can process many bytes in parallel.
struct Block {
  static constexpr size_t kSize = 64, kBefore = 2;

  explicit Block(const uint8_t* at) {
    uint16_t high = 0, low = 0, elements = 0, followers = 0;
    uint8_t others = 0;
    for (size_t i = 0; i < kSize; ++i) {
      const uint8_t byte = at[i], before = at[i - 1], earlier = at[i - 2];
      const uint8_t goesOn = byte >= 0x80, isSecond = before >= 0x80;
      const uint8_t isCode = (isSecond ^ 1) & (byte <= kBias), ends = (goesOn | isCode) ^ 1;
      const uint8_t isLength = (before == kRun) & (earlier < 0x80);
      others |= (isCode & (byte != kRun)) | (goesOn & isSecond) | (isLength & (ends ^ 1));
      high += static_cast<uint8_t>((byte - 0x7F) & -goesOn);
      low += static_cast<uint8_t>(byte & -ends);
      elements += ends;
      followers += static_cast<uint8_t>((byte - kBias - 1) & -isLength);
    }
    // If the last element is incomplete, leave it to the next block.
    const uint8_t last = at[kSize - 1];
    if (last >= 0x80) high -= last - 0x7F;
    size = kSize - (last >= 0x80 || (last == kRun && at[kSize - 2] < 0x80));
    isSmall = !others;
    growth = (high << 7) + low - kBias * elements;
    members = elements + followers;
  }

  bool isSmall;
  size_t size;
  // How much the last part of the position increases, and the number of members.
  uint32_t growth, members;
};

// Reads a stored set element by element. The table in set_encoding.h lists the kinds of elements.
class SetDecoder {
 public:
  explicit SetDecoder(Bytes stored) : in_(stored), stored_(stored) {}

  bool AtEnd() const { return in_.AtEnd(); }
  Bytes Left() const { return {in_.Position(), in_.Remaining()}; }
  void ContinueWith(Bytes stored, size_t at) {
    in_ = ByteReader(stored.subspan(at));
    stored_ = stored;
  }
  size_t GetOffset() const { return in_.Position() - stored_.data(); }
  // Returns the last member that was read. At the start, this is the position (0).
  const std::vector<uint32_t>& GetLast() const { return parts_; }

  // Most elements are gaps and runs with small numbers, which only increase the last part of the position.
  // `ReadSmall` and `SkipSmall` read such elements quickly. They stop at any other element, or before the
  // last part increases by more than `max`.

  // Calls `visit` for each element. The first argument is the distance of the element's first member from the
  // member that `GetLast()` returned before this call. The second one is the number of consecutive members in
  // the element.
  template <class Visit>
  void ReadSmall(uint32_t max, Visit&& visit) {
    max = std::min(max, CTumbler::kMaxPart - parts_.back());
    const uint8_t *at = in_.Position(), *const end = at + in_.Remaining();
    uint32_t grown = 0;
    while (end - at >= 2) {
      if (at[0] > kBias && at[0] < 0x80) {  // a gap of one byte, like most elements for a common word
        const uint32_t gap = at[0] - kBias;
        if (gap > max - grown) break;
        visit(grown + gap, 1);
        grown += gap;
        ++at;
        continue;
      }
      const bool isRun = at[0] == kRun, isLong = at[0] >= 0x80;
      const uint8_t last = at[isRun | isLong];
      const uint32_t number = isLong ? (at[0] - 0x7F) << 7 | last : last, value = number - kBias;
      if (last >= 0x80 || number <= kBias || value > max - grown) break;
      visit(grown + (isRun ? 1 : value), isRun ? value : 1);
      grown += value;
      at += 1 + (isRun | isLong);
    }
    parts_.back() += grown;
    in_.Skip(at - in_.Position());
  }

  // Skips elements and returns the number of members in them.
  uint32_t SkipSmall(uint32_t max) {
    max = std::min(max, CTumbler::kMaxPart - parts_.back());
    uint32_t members = 0;
    while (GetOffset() >= Block::kBefore && in_.Remaining() >= Block::kSize) {
      const Block block(in_.Position());
      if (!block.isSmall || block.growth > max) break;
      max -= block.growth;
      parts_.back() += block.growth;
      members += block.members;
      in_.Skip(block.size);
    }
    return members;
  }

  // Reads the next element. The arguments of `visit` are the first member and the number of members in the
  // run.
  template <class Visit>
  void Next(Visit&& visit) {
    const Code code = Read();
    switch (code) {
      case kRun: {
        const uint32_t count = value_;
        Grow(1);
        if (!count) throw DamagedBytes();
        if (count - 1 > CTumbler::kMaxPart - parts_.back()) ThrowInvalidPosition();
        visit(parts_, count);
        parts_.back() += count - 1;
        return;
      }
      case kPlain:
        Grow(value_);
        break;
      case kPush:
        Push();
        break;
      case kGapAndPush:
        Grow(value_);
        PushToEnd();
        break;
      case kPushMore:
        Push();
        PushToEnd();
        break;
      case kPop:
        Pop();
        break;
    }
    visit(parts_, 1);
  }

 private:
  // Throws an exception for positions that can't exist.
  [[noreturn]] static void ThrowInvalidPosition() { CException::Throw(TAV_FAILED, msg::kOutOfRecordNumbers); }

  Code Read() {
    uint32_t number = ReadVarint32(in_);
    if (number >= kBias) {
      value_ = number - kBias;
      return kPlain;
    }
    value_ = ReadVarint32(in_);
    if (value_ < kBias) throw DamagedBytes();
    value_ -= kBias;
    return static_cast<Code>(number);
  }
  void Grow(uint32_t gap) {
    if (!gap) throw DamagedBytes();  // a set can't contain the same member twice
    if (gap > CTumbler::kMaxPart - parts_.back()) ThrowInvalidPosition();
    parts_.back() += gap;
  }
  void Push() {
    if (parts_.size() == CTumbler::kMaxParts || value_ > CTumbler::kMaxPart) ThrowInvalidPosition();
    parts_.push_back(value_);
  }
  void PushToEnd() {
    Code code;
    do {
      code = Read();
      Push();
    } while (code == kPlain);
    if (code != kPushMore) throw DamagedBytes();
  }
  void Pop() {
    Code code;
    do {
      if (parts_.size() == 1) ThrowInvalidPosition();
      parts_.pop_back();
      code = Read();
    } while (code == kPlain);
    Grow(value_);
    if (code == kPush) {
      PushToEnd();
    } else if (code != kPop) {
      throw DamagedBytes();
    }
  }

  ByteReader in_;
  Bytes stored_;
  std::vector<uint32_t> parts_{0};
  uint32_t value_ = 0;
};

// Reads elements and appends their members to the set, until at most `rest` bytes are left.
void ReadElements(SetDecoder& in, size_t rest, const Set& set, SetWriter& out) {
  while (in.Left().size() > rest) {
    const uint32_t max = std::min(UINT32_MAX - 1 - set.GetCount(), PositionBitmap::kBitCount);
    if (const uint32_t room = out.GetRoomInBitmap())
      out.AppendToBitmap([&](auto&& visit) { in.ReadSmall(std::min(max, room), visit); });
    else if (const PackedPosition last(in.GetLast()); !last.furtherPartCount)
      in.ReadSmall(max, [&](uint32_t behind, uint32_t count) { out.Append(last.AdvanceBy(behind), count); });
    if (in.Left().size() <= rest) break;
    in.Next([&](const std::vector<uint32_t>& first, uint32_t count) {
      if (count > UINT32_MAX - 1 - set.GetCount()) throw DamagedBytes();
      out.Append(PackedPosition(first), count);
    });
  }
}

// Calls `visit` for each chunk of a stored set. The arguments are a decoder for the unread bytes, and the
// number of bytes that `visit` may leave unread. These bytes are passed again together with the next chunk.
template <class Visit>
void DecodeChunks(const std::function<Bytes()>& read, Visit&& visit) {
  constexpr size_t kMaxElementSize = 1024;  // more bytes than any element can have
  SetDecoder in({});
  std::vector<uint8_t> bytes;
  for (Bytes chunk = read(); !chunk.empty(); chunk = read()) {
    // Keep the unread bytes, because they can end with an incomplete element. Also keep the bytes before
    // them, which `Block` needs.
    const size_t before = std::min(in.GetOffset(), Block::kBefore);
    bytes.erase(bytes.begin(), bytes.end() - before - in.Left().size());
    bytes.insert(bytes.end(), chunk.begin(), chunk.end());
    in.ContinueWith(bytes, before);
    visit(in, kMaxElementSize);
  }
  visit(in, 0);
}

}  // namespace

Set Set::Decode(Bytes stored) {
  Set set;
  set.runs_.reserve(std::min(stored.size(), kReservedRuns));
  SetWriter out(set);
  SetDecoder in(stored);
  ReadElements(in, 0, set, out);
  return set;
}

Set Set::Decode(const std::function<Bytes()>& readNextChunk) {
  Set set;
  SetWriter out(set);
  DecodeChunks(readNextChunk, [&](SetDecoder& in, size_t rest) {
    if (set.Empty()) set.runs_.reserve(std::min(in.Left().size() * 8, kReservedRuns));
    ReadElements(in, rest, set, out);
  });
  set.runs_.shrink_to_fit();
  return set;
}

SharedMembers DecodeIntersection(const std::function<Bytes()>& readNextChunk, const Set& other) {
  // Whole blocks are skipped only if the next wanted member is more than this many positions away. If it is
  // closer, there is rarely a whole block that can be skipped.
  constexpr uint32_t kFar = 1024;
  SharedMembers shared;
  shared.ordinals.reserve(other.GetCount());
  SetWriter out(shared.records);
  SetCursor wanted(other);
  uint64_t ordinal = 0;
  const auto getDistanceFrom = [&](const PackedPosition& last) {
    return wanted.AtEnd() ? UINT32_MAX : last.CountPositionsBefore(wanted.GetPackedPosition(), UINT32_MAX);
  };
  const auto visit = [&](const PackedPosition& first, uint32_t count) {
    wanted.SkipTo(first);
    for (; !wanted.AtEnd(); wanted.Next()) {
      const uint32_t before = first.CountPositionsBefore(wanted.GetPackedPosition(), count);
      if (before == count) break;
      if (first.AdvanceBy(before) != wanted.GetPackedPosition()) continue;
      out.Append(wanted.GetPackedPosition());
      shared.ordinals.push_back(static_cast<uint32_t>(ordinal + before));
    }
    ordinal += count;
  };

  const auto readOn = [&] { return wanted.AtEnd() ? Bytes() : readNextChunk(); };
  DecodeChunks(readOn, [&](SetDecoder& in, size_t rest) {
    while (in.Left().size() > rest && !wanted.AtEnd()) {
      if (const uint32_t distance = getDistanceFrom(PackedPosition(in.GetLast())); distance > kFar)
        ordinal += in.SkipSmall(distance - 1);
      const PackedPosition last(in.GetLast());
      uint32_t distance = getDistanceFrom(last);
      in.ReadSmall(kFar, [&](uint32_t behind, uint32_t count) {
        if (behind + count <= distance) {
          ordinal += count;
        } else {
          visit(last.AdvanceBy(behind), count);
          distance = getDistanceFrom(last);
        }
      });
      if (in.Left().size() > rest)
        in.Next(
            [&](const std::vector<uint32_t>& first, uint32_t count) { visit(PackedPosition(first), count); });
      if (ordinal >= UINT32_MAX) throw DamagedBytes();
    }
  });
  return shared;
}

namespace {

// Finds the changes to a stored set. All elements that contain a changed member are written again. If the
// last member of an element is removed, the next element must also be written again, because it is stored
// relative to that member.
class SetChanger {
 public:
  SetChanger(const Set& removed, const Set& added) : removed_(removed), added_(added) {}

  bool IsDone() const { return !rewritten_ && !HasNext(); }
  // Reads elements until at most `rest` bytes are left. `size` is the offset in the stored set at which the
  // bytes in `in` end.
  void Read(SetDecoder& in, size_t rest, size_t size) {
    while (in.Left().size() > rest && !IsDone()) {
      if (!rewritten_) {
        SkipUnchanged(in);
        if (in.Left().size() <= rest) return;
        StartSplice(in, size);
      }
      bool isLastRemoved = false;
      in.Next([&](const std::vector<uint32_t>& first, uint32_t count) {
        isLastRemoved = ReadElement(PackedPosition(first), count);
      });
      if (readCount_ >= UINT32_MAX) throw DamagedBytes();
      if (rewritten_ && !isLastRemoved) FinishSplice(in, size);
    }
  }
  // Adds the remaining members after the last element, if there are any, and returns all changes.
  SetChange Finish(SetDecoder& in, size_t size) {
    if (!added_.AtEnd() && !rewritten_) {
      StartSplice(in, size);
      rewritten_.emplace();
    }
    while (!added_.AtEnd()) Apply(static_cast<uint32_t>(readCount_), false);
    if (rewritten_) FinishSplice(in, size);
    change_.becomesEmpty = static_cast<int64_t>(readCount_) + change_.countChange == 0;
    return std::move(change_);
  }

 private:
  bool HasNext() const { return !removed_.AtEnd() || !added_.AtEnd(); }
  const PackedPosition& Next() const {
    const bool leaves =
        added_.AtEnd() || (!removed_.AtEnd() && removed_.GetPackedPosition() < added_.GetPackedPosition());
    return leaves ? removed_.GetPackedPosition() : added_.GetPackedPosition();
  }

  void SkipUnchanged(SetDecoder& in) {
    // number of positions to read element by element before the next attempt to skip whole blocks
    constexpr uint32_t kBetweenTries = 8192;
    const auto getDistanceLeft = [&] {
      return PackedPosition(in.GetLast())
          .AdvanceBy(1)
          .CountPositionsBefore(Next(), CTumbler::kMaxPart - in.GetLast().back());
    };
    readCount_ += in.SkipSmall(getDistanceLeft());
    in.ReadSmall(std::min(getDistanceLeft(), kBetweenTries),
                 [&](uint32_t, uint32_t count) { readCount_ += count; });
  }

  void StartSplice(const SetDecoder& in, size_t size) {
    splice_.offset = size - in.Left().size();
    before_ = CTumbler(in.GetLast());
  }
  // Reads an element: `count` consecutive members, starting with `first`. Returns true if the last one is
  // removed.
  bool ReadElement(const PackedPosition& first, uint32_t count) {
    removed_.SkipTo(first);  // members of `removed_` before `first` aren't in the stored set
    const auto countBefore = [&] { return HasNext() ? first.CountPositionsBefore(Next(), count) : count; };
    uint32_t before = countBefore();
    if (before < count && !rewritten_) rewritten_.emplace();
    if (rewritten_) SetWriter(*rewritten_).Append(first, count);
    bool isLastRemoved = false;
    for (; before < count; before = countBefore()) {
      const bool isRemoved =
          Apply(static_cast<uint32_t>(readCount_) + before, first.AdvanceBy(before) == Next());
      isLastRemoved = isRemoved && before == count - 1;
    }
    readCount_ += count;
    return isLastRemoved;
  }
  // Makes the next change. `member` is the index of the record in the stored set, and `was` is true if this
  // set already contains the record. Returns true if a member is removed.
  bool Apply(uint32_t member, bool was) {
    const PackedPosition record = Next();
    const bool is = !added_.AtEnd() && added_.GetPackedPosition() == record;
    if (was || is) change_.members.push_back({member, was, is ? added_.Ordinal() : MemberChange::kRemoved});
    if (was != is) {
      if (is)
        rewritten_->Add(record.Unpack());
      else
        rewritten_->Remove(record.Unpack());
      change_.countChange += is - was;
      differs_ = true;
    }
    if (!removed_.AtEnd() && removed_.GetPackedPosition() == record) removed_.Next();
    if (is) added_.Next();
    return was && !is;
  }
  void FinishSplice(const SetDecoder& in, size_t size) {
    if (std::exchange(differs_, false)) {
      splice_.removed = size - in.Left().size() - splice_.offset;
      SetEncoder encoder{PackedPosition(before_)};
      for (SetCursor at(*rewritten_); !at.AtEnd(); at.Skip(at.CountRemainingInRun()))
        encoder.Append(at.GetPackedPosition(), at.CountRemainingInRun(), &splice_.inserted);
      encoder.Finish(&splice_.inserted);
      change_.splices.push_back(std::exchange(splice_, {}));
    }
    rewritten_.reset();
  }

  SetCursor removed_, added_;
  uint64_t readCount_ = 0;  // number of members read so far
  // The elements that are being written again: their members, the member before them, and their place in the
  // stored set.
  std::optional<Set> rewritten_;
  CTumbler before_;
  ByteRangeReplacement splice_;
  bool differs_ = false;
  SetChange change_;
};

}  // namespace

SetChange GetMemberChanges(const std::function<Bytes()>& readNextChunk, const Set& removed,
                           const Set& added) {
  SetChanger changer(removed, added);
  SetChange change;
  size_t size = 0;
  const auto readOn = [&] {
    const Bytes chunk = changer.IsDone() ? Bytes() : readNextChunk();
    size += chunk.size();
    return chunk;
  };
  DecodeChunks(readOn, [&](SetDecoder& in, size_t rest) {
    changer.Read(in, rest, size);
    if (!rest) change = changer.Finish(in, size);
  });
  return change;
}

}  // namespace storage
