/*
 * Computes positions that sort before, after or between existing ones, so that records can be
 * inserted without renumbering others. A position is a list of numbers compared part by part, and
 * a position sorts before its own extensions. If no number is free at one level, the functions
 * append a part to go one level deeper. They throw when the parts run out or no position fits.
 */
#include "engine/storage/encoding/tumbler.h"

#include "common/exception.h"
#include "engine/storage/encoding/varint.h"
#include "language/enu/strings.h"

namespace storage {
namespace {

constexpr uint32_t kMax = CTumbler::kMaxPart;
// distance between the positions of records that are inserted in a row; leaves space for others between them
constexpr uint32_t kGap = 64;

[[noreturn]] void ThrowOutOfNumbers() {
  common::CException::Throw(TAV_FAILED, msg::kOutOfRecordNumbers);
}

}  // namespace

CTumbler::CTumbler(std::span<const uint32_t> parts) : count_(static_cast<uint32_t>(parts.size())) {
  if (parts.size() > kMaxParts) ThrowOutOfNumbers();
  std::copy(parts.begin(), parts.end(), parts_);
}

void CTumbler::Tumble(uint32_t part) {
  if (count_ == kMaxParts) ThrowOutOfNumbers();
  parts_[count_++] = part;
}

// Needs a position that isn't empty. {5, 7} becomes {5, 8}, {5, kMax} becomes {6}, and {kMax}
// becomes {kMax, 64}.
CTumbler CTumbler::Next(const CTumbler& current) {
  uint32_t last = current.parts_[current.count_ - 1];
  if (last < kMax) return current.WithLastPart(last + 1);
  if (current.count_ > 1 && current[0] < kMax) return {current[0] + 1};
  CTumbler next = current;
  next.Tumble(kGap);
  return next;
}

namespace {

// Returns the index of the last part that isn't 0, or 0 if there is none. This is the part that must be
// decreased to get a smaller position.
uint32_t FindLastNonZeroPart(const CTumbler& position) {
  uint32_t i = position.Count() - 1;
  while (i && !position[i]) --i;
  return i;
}

}  // namespace

// {5} becomes {4}, {1} becomes {0, kMax}, and {3, 0} becomes {2, kMax - 1}. The part appended
// after a 0 matters: nothing fits between a position and the same one extended by 0.
CTumbler CTumbler::Prev(const CTumbler& current) {
  uint32_t i = FindLastNonZeroPart(current);
  if (!current[i]) ThrowOutOfNumbers();
  CTumbler prev = current.GetFirstParts(i + 1);
  --prev.parts_[i];
  if (i + 1 < current.count_) {
    prev.Tumble(kMax - 1);
  } else if (!prev.parts_[i]) {
    prev.Tumble(kMax);
  }
  return prev;
}

// Returns a position strictly between the two, so `low` must sort before `high`. An empty argument
// means that this side has no limit.
CTumbler CTumbler::Middle(const CTumbler& low, const CTumbler& high) {
  if (low.Empty()) return high.Empty() ? CTumbler{1} : Prev(high);
  if (high.Empty()) return Next(low);

  uint32_t j = 0;
  while (j < low.count_ && j < high.count_ && low[j] == high[j]) ++j;
  CTumbler middle = low.GetFirstParts(j);

  if (j == low.count_) {  // `high` starts with all parts of `low`
    for (uint32_t i = j; i < high.count_; ++i) {
      uint32_t halvings = std::min(i - j + 1, 30u);
      // Nothing but 0 is smaller than 1, so the free space is one level deeper, below that 0.
      if (high[i] == 1) {
        middle.Tumble(0);
        middle.Tumble(kMax - (kMax >> halvings));
        return middle;
      }
      if (high[i]) {
        // Stays closer to `high` the deeper it gets, and never yields 0. Between {5} and {5, 64}
        // this gives {5, 32}, between {5} and {5, 0, 64} it gives {5, 0, 48}.
        middle.Tumble(high[i] - std::max(high[i] >> halvings, 1u));
        return middle;
      }
      middle.Tumble(0);
    }
    // The rest of `high` is only zeros, as with {5} and {5, 0}.
    ThrowOutOfNumbers();
  }
  if (j == high.count_) ThrowOutOfNumbers();

  if (high[j] - low[j] > 1) {
    middle.Tumble(low[j] + (high[j] - low[j]) / 2);
    return middle;
  }
  // `low[j]` and `high[j]` are consecutive numbers, so no number fits between them. The new position
  // therefore takes this part from `low`, and gets additional parts so that it sorts after `low`.
  middle.Tumble(low[j]);
  for (uint32_t i = j + 1;; ++i) {
    if (i >= low.count_) {
      uint32_t half = i < high.count_ ? high[i] / 2 : 0;
      middle.Tumble(half ? half : kMax >> std::min(i - j, 30u));
      return middle;
    }
    if (low[i] < kMax) {
      // The half is rounded down, so the result is greater than `low[i]` even if that is kMax - 1.
      middle.Tumble(kMax - (kMax - low[i]) / 2);
      return middle;
    }
    middle.Tumble(kMax);
  }
}

// Prefers a step of `kGap`, then a middle position without more parts, then an additional part.
// After {100}, the limit {1000} gives {164}, {120} gives {110}, and {101} gives {100, 64}.
CTumbler CTumbler::NextLess(const CTumbler& low, const CTumbler& limit) {
  if (low.Empty() || limit.Empty()) return Middle(low, limit);
  if (uint32_t last = low.parts_[low.count_ - 1]; last <= kMax - kGap) {
    CTumbler next = low.WithLastPart(last + kGap);
    if (next < limit) return next;
  }
  if (const CTumbler half = Middle(low, limit); half.count_ <= low.count_) return half;
  if (low.count_ < kMaxParts) {
    CTumbler next = low;
    next.Tumble(kGap);
    if (next < limit) return next;
  }
  return Middle(low, limit);
}

// Mirrors `NextLess`. Before {200} with the limit {100}, the result is {136}; before {101} with
// the same limit, it is {100, kMax - 64}.
CTumbler CTumbler::PrevGreater(const CTumbler& high, const CTumbler& limit) {
  if (high.Empty() || limit.Empty()) return Middle(limit, high);
  uint32_t i = FindLastNonZeroPart(high);
  if (!high[i]) ThrowOutOfNumbers();
  bool lastIsZero = i + 1 < high.count_;
  CTumbler prev = high.GetFirstParts(i + 1);
  // Requires more than `kGap`, so that the reduced part is at least 1.
  if (!lastIsZero && high[i] > kGap) {
    prev.parts_[i] -= kGap;
    if (prev > limit) return prev;
    prev = high;
  }
  if (const CTumbler half = Middle(limit, high); half.count_ <= high.count_) return half;
  if (prev.count_ < kMaxParts) {
    --prev.parts_[i];
    prev.Tumble(kMax - kGap);
    if (prev > limit) return prev;
  }
  return Middle(limit, high);
}

size_t CTumbler::CompressedSize() const {
  size_t size = 1;
  for (uint32_t part : Parts()) size += GetVarintSize(part);
  return size;
}

void CTumbler::Compress(common::ByteWriter& out) const {
  out.WriteU8(static_cast<uint8_t>(count_));
  for (uint32_t part : Parts()) WriteVarint(out, part);
}

CTumbler CTumbler::Decompress(common::ByteReader& in) {
  CTumbler position;
  uint32_t count = in.ReadU8();
  // Must come before the loop, which writes to `parts_` without a check.
  if (count > kMaxParts) ThrowOutOfNumbers();
  while (position.count_ < count) {
    const uint32_t part = ReadVarint32(in);
    if (part > kMaxPart) ThrowOutOfNumbers();  // record sets can't store larger numbers
    position.parts_[position.count_++] = part;
  }
  return position;
}

std::strong_ordering CTumbler::CompareCompressed(common::ByteReader& a, common::ByteReader& b) {
  uint32_t inA = a.ReadU8(), inB = b.ReadU8();
  if (inA > kMaxParts || inB > kMaxParts) ThrowOutOfNumbers();
  // Decides if all common parts are equal: {5} sorts before {5, 0}.
  auto order = inA <=> inB;
  bool differs = false;
  for (uint32_t i = 0; i < std::max(inA, inB); ++i) {
    uint32_t partA = i < inA ? ReadVarint32(a) : 0, partB = i < inB ? ReadVarint32(b) : 0;
    // Goes on reading after the order is known, so that both readers end up behind their
    // positions.
    if (differs || i >= inA || i >= inB || partA == partB) continue;
    order = partA <=> partB;
    differs = true;
  }
  return order;
}

}  // namespace storage
