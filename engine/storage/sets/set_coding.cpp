/*
 * Turns a set into its stored bytes and back. SetEncoder takes runs in ascending order, writes the
 * first member of a run against the last one before it and holds back the rest as a count, so that
 * runs that join are written as one; Finish has to come last to write that count. SetDecoder keeps
 * the parts of the last member, changes them as the codes say and appends the outcome to the set.
 * Both start from (0), and a change to one side needs its counterpart in the other.
 */
#include "engine/storage/sets/set_coding.h"

#include "engine/storage/encoding/varint.h"

namespace storage {

using common::ByteReader;
using common::Bytes;
using common::CException;
using common::DamagedBytes;

namespace {

constexpr uint32_t kBias = 5;
enum Code : uint32_t { kRun = 0, kPush = 1, kGapAndPush = 2, kPushMore = 3, kPop = 4, kPlain = 5 };

void Write(std::vector<uint8_t>& out, uint32_t value, Code code = kPlain) {
  uint8_t bytes[1 + kMaxVarint32], *end = bytes;
  if (code != kPlain) *end++ = static_cast<uint8_t>(code);
  // The sum is made in 64 bits so that it cannot wrap. A gap of 1 becomes the number 6, a run of 3
  // becomes 0 and 8.
  end = PutVarint(end, uint64_t{value} + kBias);
  out.insert(out.end(), bytes, end);
}

// The parts behind the first `shared` ones, the last of them closing the element.
void WriteDeeper(std::vector<uint8_t>& out, std::span<const uint32_t> parts, size_t from) {
  for (size_t i = from; i + 1 < parts.size(); ++i) Write(out, parts[i]);
  if (from < parts.size()) Write(out, parts.back(), kPushMore);
}

// Needs `position` to be greater than `before`: then `next[shared]` exists and the gap is above
// zero. From (3) to (3, 7, 2) this writes 3 12 3 7.
void WriteMember(std::vector<uint8_t>& out, const CTumbler& before, const CTumbler& position) {
  auto last = before.Parts(), next = position.Parts();
  size_t shared = std::mismatch(last.begin(), last.end(), next.begin(), next.end()).first - last.begin();
  if (shared == last.size()) {
    Write(out, next[shared], next.size() == shared + 1 ? kPush : kPushMore);
    WriteDeeper(out, next, shared + 1);
    return;
  }
  uint32_t gap = next[shared] - last[shared];
  bool deeper = next.size() > shared + 1;
  if (shared + 1 == last.size()) {
    Write(out, gap, deeper ? kGapAndPush : kPlain);
  } else {
    // The reader drops one part for each number here and ignores its value. From (3, 7, 2) to (5)
    // the numbers are 4 7 12 4 7: two parts go, then the 3 grows by 2.
    Write(out, last.back(), kPop);
    for (size_t i = last.size() - 2; i > shared; --i) Write(out, last[i]);
    Write(out, gap, deeper ? kPush : kPop);
  }
  WriteDeeper(out, next, shared + 1);
}

}  // namespace

Place SetEncoder::Last() const {
  Place last;
  last.key = key_;
  last.rest = rest_.data();
  last.restCount = static_cast<uint32_t>(rest_.size());
  return last;
}

void SetEncoder::Append(const Place& place, uint32_t count, std::vector<uint8_t>& out) {
  if (place.restCount || !rest_.empty()) return AppendDeep(place, count, out);
  // At the start the last member is (0), so a set of (1), (2), (3) and (10) first counts up a run
  // of 3, writes it as 0 8 when (10) comes, and then 12 for the gap of 7.
  if (place.key == Last().Plus(1).key) {
    run_ += count;
  } else {
    Finish(out);
    auto second = static_cast<uint32_t>(place.key), secondBefore = static_cast<uint32_t>(key_);
    // The key has the first part in its upper half and the second in its lower one, 0 standing for
    // none. In this case and the next just the last part grows, so no part lists are needed.
    if (!(second | secondBefore)) {
      Write(out, static_cast<uint32_t>((place.key - key_) >> 32));
    } else if (second && secondBefore && place.key >> 32 == key_ >> 32) {
      Write(out, second - secondBefore);
    } else {
      WriteMember(out, Last().Position(), place.Position());
    }
    run_ = count - 1;
  }
  key_ = place.Plus(count - 1).key;
}

void SetEncoder::AppendDeep(const Place& place, uint32_t count, std::vector<uint8_t>& out) {
  Place last = Last();
  if (place.restCount == last.restCount && last.Plus(1) == place) {
    run_ += count;
  } else {
    Finish(out);
    WriteMember(out, last.Position(), place.Position());
    run_ = count - 1;
  }
  key_ = place.Plus(count - 1).key;
  // `last` looks into `rest_`, so this has to wait until `last` is no longer used.
  rest_.assign(place.rest, place.rest + place.restCount);
  // `place.rest` is without what `added` counts up: a last part of 4 with 2 added and a count of 3
  // ends at 8.
  if (place.restCount) rest_.back() += place.added + count - 1;
}

void SetEncoder::Finish(std::vector<uint8_t>& out) {
  // One waiting member is the gap 1, which is a number shorter than a run.
  if (run_ == 1) Write(out, 1);
  if (run_ > 1) Write(out, run_, kRun);
  run_ = 0;
}

std::vector<uint8_t> Set::Encode() const {
  std::vector<uint8_t> stored;
  SetEncoder encoder;
  for (size_t run = 0; run < runs_.size(); ++run)
    encoder.Append(PlaceOf(runs_[run]), EndOf(run) - runs_[run].first, stored);
  encoder.Finish(stored);
  return stored;
}

namespace {

class SetDecoder {
 public:
  SetDecoder(Bytes stored, Set& set) : in_(stored), set_(set), out_(set) {}

  void Run() {
    while (!in_.AtEnd()) {
      Code code = Read();
      if (code == kPlain && parts_.size() == 1) {  // most members of most sets
        Grow(value_);
        Take(1);
        continue;
      }
      switch (code) {
        case kRun: {
          Grow(1);
          // Take checks the whole run, and refuses a length of 0, before the last part moves on to
          // the run's end.
          Take(value_);
          parts_.back() += value_ - 1;
          continue;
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
      Take(1);
    }
  }

 private:
  // Positions beyond what positions can be.
  [[noreturn]] static void Overflowed() { CException::Throw(1, 4179); }

  Code Read() {
    uint32_t number = ReadVarint32(in_);
    if (number >= kBias) {
      value_ = number - kBias;
      return kPlain;
    }
    value_ = ReadVarint32(in_);
    // The value behind a code has the bias too, so a second code in its place is damage.
    if (value_ < kBias) throw DamagedBytes();
    value_ -= kBias;
    return static_cast<Code>(number);
  }
  void Grow(uint32_t gap) {
    if (!gap) throw DamagedBytes();  // no member stands in a set twice
    // Compared as a difference, which cannot wrap because the last part stays within kMaxPart.
    if (gap > CTumbler::kMaxPart - parts_.back()) Overflowed();
    parts_.back() += gap;
  }
  void Push() {
    if (parts_.size() == CTumbler::kMaxParts || value_ > CTumbler::kMaxPart) Overflowed();
    parts_.push_back(value_);
  }
  // Plain numbers are further parts and kPushMore marks the last one. Push limits the depth, so an
  // overlong row of parts ends in an exception.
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
      // One part has to stay, as Grow works on the last one.
      if (parts_.size() == 1) Overflowed();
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
  // The member that the parts give, with those that follow it directly.
  void Take(uint32_t count) {
    if (!count) throw DamagedBytes();
    if (count - 1 > CTumbler::kMaxPart - parts_.back()) Overflowed();
    // Keeps the number of members at UINT32_MAX - 1 or below, compared in a form that does not
    // wrap.
    if (count > UINT32_MAX - 1 - set_.GetCount()) throw DamagedBytes();
    out_.Append(Place(parts_), count);
  }

  ByteReader in_;
  Set& set_;
  SetWriter out_;
  std::vector<uint32_t> parts_{0};
  uint32_t value_ = 0;
};

}  // namespace

Set Set::Decode(Bytes stored) {
  Set set;
  SetDecoder(stored, set).Run();
  return set;
}

}  // namespace storage
