/*
 * Turns a compressed bit stream back into text. One loop, the function template `Expand`, takes
 * tokens from a BitReader and appends to a vector that also serves as the source of copies.
 * `ExpandText` runs it over a complete text, and `TextSeed::Expand` runs it with the seed already
 * in the vector. ChunkedTextDecompressor runs it once per chunk, and keeps the unread bits and the
 * last part of the text between calls.
 */
#include <algorithm>
#include <cstring>

#include "engine/storage/encoding/chunked_text_decompressor.h"
#include "engine/storage/encoding/compressed_text_format.h"
#include "engine/storage/encoding/text_compression.h"

namespace storage {

using common::Bytes;
using common::DamagedBytes;

namespace {

// The next 7, 8 or 13 bits are the index, and the entry is the symbol. The caller then drops only
// the bits that the symbol's code really has.
constexpr auto kLengthDecoder = MakeDecodingTable<7>(kLengthCodeBits, kLengthCodes);
constexpr auto kDistanceDecoder = MakeDecodingTable<8>(kDistanceCodeBits, kDistanceCodes);
constexpr auto kLiteralDecoder = MakeDecodingTable<13>(kLiteralCodeBits, kLiteralCodes);

// Reads a stream of bits. After the last byte, `Peek` returns 0 for the missing bits, while `Drop` and `Take`
// throw DamagedBytes.
class BitReader {
 public:
  BitReader(Bytes bytes, size_t firstBit)
      : at_(bytes.data() + firstBit / 8), end_(bytes.data() + bytes.size()) {
    Fill();
    Drop(firstBit % 8);
  }

  static constexpr uint32_t kMaxTokenSize = 38;
  void Fill() {
    if (static_cast<size_t>(end_ - at_) >= 8) {
      // Loads eight bytes but counts only those that fit completely. With 13 bits held, `at_`
      // advances by 50 / 8 = 6 bytes, and 13 | 56 = 61 bits are held. The uncounted bits above
      // them do no harm: the next call combines them with the same values.
      bits_ |= common::LoadLittleEndian<uint64_t>(at_) << held_;
      at_ += (63 - held_) / 8;
      held_ |= 56;
      return;
    }
    // Here `held_` can reach 64, too much for the shift above. That branch isn't reached again,
    // because fewer than eight bytes are left.
    for (; held_ <= 56 && at_ != end_; held_ += 8) bits_ |= static_cast<uint64_t>(*at_++) << held_;
  }
  uint32_t Peek(uint32_t count) const { return static_cast<uint32_t>(bits_ & ((uint64_t{1} << count) - 1)); }
  void Drop(uint32_t count) {
    // This detects a cut stream: `Peek` fills up with zeros, which may look like a valid code.
    if (count > held_) throw DamagedBytes();
    bits_ >>= count;
    held_ -= count;
  }
  uint32_t Take(uint32_t count) {
    uint32_t taken = Peek(count);
    Drop(count);
    return taken;
  }
  bool HasToken() const { return held_ >= kMaxTokenSize; }
  size_t CountBitsLeft() const { return held_ + (end_ - at_) * 8; }

 private:
  const uint8_t* at_;
  const uint8_t* end_;
  uint64_t bits_ = 0;
  uint32_t held_ = 0;
};

void Copy(uint8_t* to, size_t distance, size_t length) {
  const uint8_t* from = to - distance;
  if (distance >= length) {
    std::memcpy(to, from, length);
  } else if (distance == 1) {
    std::memset(to, *from, length);
  } else {
    // Must run forward byte by byte, because later steps read what earlier ones wrote. With "AI"
    // and distance 2, this yields "AIAI" and so on.
    for (size_t i = 0; i < length; ++i) to[i] = from[i];
  }
}

// Expands a compressed text up to its end marker and appends it to `text`. Copies can refer to everything
// that `text` already contains. If `hasMore` is true, the compressed text continues in another chunk: the
// function then stops before a token that might be incomplete, and returns the number of unread bits. It
// returns std::nullopt when it has reached the end marker.
template <bool hasMore = false>
std::optional<size_t> Expand(BitReader in, LiteralCoding literals, uint32_t windowBits,
                             std::vector<uint8_t>& text) {
  size_t size = text.size();
  for (;;) {
    // `size` is the real end of the text, and the rest is scratch space. Room for the longest copy
    // is made before each token, so the writes below need no check.
    if (text.size() - size < kMaxCopyLength)
      text.resize(std::max(text.capacity(), 2 * size + kMaxCopyLength));
    in.Fill();
    // Nothing of the next token has been read yet, so the returned count leads back to its first
    // bit. Even a complete token waits if fewer than 38 bits are left.
    if (hasMore && !in.HasToken()) {
      text.resize(size);
      return in.CountBitsLeft();
    }
    if (!in.Take(1)) {
      uint32_t literal;
      if (literals == LiteralCoding::Compressed) {
        literal = kLiteralDecoder[in.Peek(13)];
        in.Drop(kLiteralCodeBits[literal]);
      } else {
        literal = in.Take(8);
      }
      text[size++] = static_cast<uint8_t>(literal);
      continue;
    }
    uint32_t symbol = kLengthDecoder[in.Peek(7)];
    in.Drop(kLengthCodeBits[symbol]);
    size_t length = kLengthBase[symbol] + in.Take(kLengthExtraBits[symbol]);
    if (length == kEndMarkerLength) break;
    uint32_t high = kDistanceDecoder[in.Peek(8)], lowBits = GetDistanceLowBits(length, windowBits);
    in.Drop(kDistanceCodeBits[high]);
    // Distances are stored minus 1. With 6 low bits, `high` = 3 and low bits of 5 give 3 * 64 + 5
    // + 1 = 198.
    size_t distance = (high << lowBits) + in.Take(lowBits) + 1;
    if (distance > size) throw DamagedBytes();
    Copy(text.data() + size, distance, length);
    size += length;
  }
  text.resize(size);
  return std::nullopt;
}

void CheckHeader(uint8_t literals, uint8_t windowBits) {
  if (literals > 1 || windowBits < 4 || windowBits > kWindowBits) throw DamagedBytes();
}

}  // namespace

std::vector<uint8_t> ExpandText(Bytes stored) {
  if (stored.size() < 2) throw DamagedBytes();
  CheckHeader(stored[0], stored[1]);
  std::vector<uint8_t> text;
  text.reserve(3 * stored.size() + kMaxCopyLength);
  storage::Expand(BitReader(stored, 16), static_cast<LiteralCoding>(stored[0]), stored[1], text);
  return text;
}

Bytes ChunkedTextDecompressor::Unpack(Bytes chunk) {
  if (hasEnded_) return {};
  stored_.insert(stored_.end(), chunk.begin(), chunk.end());
  return Expand(false);
}

Bytes ChunkedTextDecompressor::Finish() {
  return hasEnded_ ? Bytes() : Expand(true);
}

Bytes ChunkedTextDecompressor::Expand(bool isLastChunk) {
  constexpr size_t kHeaderBits = 16;
  if (!header_) {
    if (stored_.size() < kHeaderBits / 8) return isLastChunk ? throw DamagedBytes() : Bytes();
    header_ = {stored_[0], stored_[1]};
    CheckHeader(header_->first, header_->second);
    bit_ = kHeaderBits;
  }
  // Removes old text only now, because the bytes returned by the previous call are part of it.
  // Copies can't reach further back than `kWindowSize`.
  text_.erase(text_.begin(), text_.end() - static_cast<ptrdiff_t>(std::min(text_.size(), kWindowSize)));
  const size_t before = text_.size();
  const BitReader in(stored_, bit_);
  const auto literals = static_cast<LiteralCoding>(header_->first);
  const std::optional<size_t> left = isLastChunk
                                         ? storage::Expand(in, literals, header_->second, text_)
                                         : storage::Expand<true>(in, literals, header_->second, text_);
  hasEnded_ = !left;
  // Example: 10 stored bytes with 35 unread bits give position 45, so 5 bytes are removed and
  // `bit_` becomes 5.
  bit_ = stored_.size() * 8 - left.value_or(0);
  stored_.erase(stored_.begin(), stored_.begin() + static_cast<ptrdiff_t>(bit_ / 8));
  bit_ %= 8;
  return Bytes(text_).subspan(before);
}

std::vector<uint8_t> TextSeed::Expand(Bytes stored) const {
  if (stored.empty() || stored[0] > compressed_.size()) throw DamagedBytes();
  size_t shared = compressed_.size() - stored[0];
  Bytes own = stored.subspan(1);

  std::vector<uint8_t> text;
  uint32_t bits = compressedBits_ % 8;  // number of bits in the first byte of `own` that belong to the seed
  // The seed needn't be expanded if the own part starts in the byte where the seed's tokens end,
  // and the seed's bits in that byte agree. For 3 bits, the mask is 7; for 0 bits, nothing is
  // compared.
  if (shared == compressedBits_ / 8 && !own.empty() &&
      !((own[0] ^ compressed_[shared]) & ((1 << bits) - 1))) {
    text.reserve(kSize + 3 * own.size() + kMaxCopyLength);
    text.assign(text_.begin(), text_.end());
    storage::Expand(BitReader(own, bits), LiteralCoding::Compressed, kWindowBits, text);
  } else {
    std::vector<uint8_t> whole(compressed_.begin(), compressed_.begin() + shared);
    whole.insert(whole.end(), own.begin(), own.end());
    text = ExpandText(whole);
    // Without this check, a text made with another seed would lose its first `kSize` bytes below
    // and be returned as if valid.
    if (text.size() < kSize || !std::equal(text_.begin(), text_.end(), text.begin())) throw DamagedBytes();
  }
  text.erase(text.begin(), text.begin() + kSize);
  return text;
}

}  // namespace storage
