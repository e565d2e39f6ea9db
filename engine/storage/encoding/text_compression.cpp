#include "engine/storage/encoding/text_compression.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "engine/storage/encoding/compressed_text_format.h"

namespace storage {

using common::Bytes;

namespace {

// Some bits for the compressed stream, lowest bit first.
struct Token {
  uint32_t bits = 0, count = 0;

  constexpr Token Then(uint32_t more, uint32_t moreCount) const {
    return {bits | more << count, count + moreCount};
  }
};

constexpr std::array<Token, kEndMarkerLength + 1> kLengthTokens = [] {
  std::array<Token, kEndMarkerLength + 1> tokens{};
  for (size_t symbol = 0; symbol < kLengthBase.size(); ++symbol)
    for (uint32_t extra = 0; extra < 1u << kLengthExtraBits[symbol]; ++extra)
      tokens[kLengthBase[symbol] + extra] = Token{1, 1}
                                                .Then(kLengthCodes[symbol], kLengthCodeBits[symbol])
                                                .Then(extra, kLengthExtraBits[symbol]);
  return tokens;
}();

// Appends compressed text to `out`. Until `End` is called, `out` has unused space at its end.
class TokenWriter {
 public:
  TokenWriter(std::vector<uint8_t>& out, LiteralCoding literals) : out_(&out), literals_(literals) {
    MakeRoom(out.size());
  }

  void Start() { Put(Token{static_cast<uint8_t>(literals_), 8}.Then(kWindowBits, 8)); }
  // Continues a stream whose last byte, `begun`, is incomplete: takes over its lowest `bits` bits.
  void Resume(uint8_t begun, uint32_t bits) { Put({begun & ((1u << bits) - 1), bits}); }

  void Literal(uint8_t byte) {
    constexpr Token kLiteral{0, 1};
    Put(literals_ == LiteralCoding::Compressed ? kLiteral.Then(kLiteralCodes[byte], kLiteralCodeBits[byte])
                                               : kLiteral.Then(byte, 8));
  }
  void Copy(size_t length, size_t distance) {
    const uint32_t low = GetDistanceLowBits(length, kWindowBits), place = static_cast<uint32_t>(distance) - 1,
                   high = place >> low;
    Put(kLengthTokens[length]
            .Then(kDistanceCodes[high], kDistanceCodeBits[high])
            .Then(place & ((1u << low) - 1), low));
  }
  // Returns all complete bytes that were written since the last call. Later output overwrites them.
  Bytes Take() { return {out_->data(), std::exchange(at_, out_->data())}; }
  // Writes the end marker. Returns the number of bits before it.
  size_t End() {
    const size_t bits = (at_ - out_->data()) * 8 + held_;
    Put(kLengthTokens[kEndMarkerLength]);
    out_->resize(at_ - out_->data() + (held_ != 0));
    return bits;
  }

 private:
  void MakeRoom(size_t used) {
    out_->resize(std::max(out_->capacity(), 2 * used + 2 * sizeof bits_));
    at_ = out_->data() + used;
    full_ = out_->data() + out_->size() - sizeof bits_;
  }
  void Put(Token token) {
    if (at_ > full_) MakeRoom(at_ - out_->data());
    bits_ |= uint64_t{token.bits} << held_;
    held_ += token.count;
    common::StoreLittleEndian(at_, bits_);
    at_ += held_ / 8;
    bits_ >>= held_ / 8 * 8;
    held_ %= 8;
  }

  std::vector<uint8_t>* out_;
  LiteralCoding literals_;
  uint8_t *at_, *full_;
  uint64_t bits_ = 0;
  uint32_t held_ = 0;
};

size_t MatchLength(const uint8_t* a, const uint8_t* b, size_t max) {
  size_t length = 0;
  for (; length + 8 <= max; length += 8)
    if (const uint64_t differ =
            common::LoadLittleEndian<uint64_t>(a + length) ^ common::LoadLittleEndian<uint64_t>(b + length))
      return length + std::countr_zero(differ) / 8;
  while (length < max && a[length] == b[length]) ++length;
  return length;
}

// Compresses the text of a TextSeed. The result is part of the file format: stored texts leave out the
// compressed seed, and can only be read if this function creates exactly the same bits again. Never change
// this function.
void WriteSeed(Bytes seed, TokenWriter& out) {
  constexpr size_t kLongest = 516;
  for (size_t at = 0; at < seed.size();) {
    size_t length = 0, distance = 0, max = std::min(kLongest, seed.size() - at);
    for (size_t back = 1; back <= at && length < max; ++back) {
      size_t match = MatchLength(&seed[at], &seed[at - back], max);
      if (match > length) length = match, distance = back;
    }
    if (length >= 3 || (length == 2 && distance <= 256)) {
      out.Copy(length, distance);
      at += length;
    } else {
      out.Literal(seed[at++]);
    }
  }
}

}  // namespace

// Finds earlier occurrences of the same three bytes in the last 4,096 bytes. Positions are stored modulo
// 65,536, so a very old one can look like a recent one. This does no harm, because the texts are compared
// before a match is used.
class MatchFinder {
 public:
  struct Match {
    size_t length = 0;
    size_t distance = 0;
  };
  static constexpr size_t kShortest = 3;

  MatchFinder() { std::memset(last_.data(), kTooFarAway, sizeof last_); }

  // `Add` remembers that the next three bytes occur at the position `at`, and returns the distance to their
  // probable previous occurrence. `AddAndFind` does the same, but returns the longest match that it finds.
  // Both functions need at least `kShortest` bytes of text from `at` on.
  size_t Add(Bytes text, size_t at) {
    const uint32_t three = common::LoadLittleEndian<uint16_t>(&text[at]) | text[at + 2] << 16;
    const uint16_t last = std::exchange(last_[three * 2654435761u >> 20], static_cast<uint16_t>(at));
    before_[at % kWindowSize] = last;
    return static_cast<uint16_t>(at - last);
  }
  Match AddAndFind(Bytes text, size_t at) {
    const size_t max = std::min(kMaxCopyLength, text.size() - at), maxDistance = std::min(at, kWindowSize);
    Match best;
    size_t distance = Add(text, at);
    for (int tries = 0; distance - 1 < maxDistance && tries < kTries; ++tries) {
      const size_t length = MatchLength(&text[at], &text[at - distance], max);
      if (length > best.length) best = {length, distance};
      distance = static_cast<uint16_t>(at - before_[(at - distance) % kWindowSize]);
    }
    return best;
  }

 private:
  // Initially, both bytes of each stored position have this value. The resulting position is too far away
  // from the start of a text to be used for a copy.
  static constexpr uint8_t kTooFarAway = 0x80;
  static constexpr int kTries = 8;

  std::array<uint16_t, 4096> last_;
  std::array<uint16_t, kWindowSize> before_;
};

namespace {

// Compresses the text from `at` to its end. Copies can refer to the text before `at`.
TokenWriter WriteText(Bytes text, size_t at, MatchFinder& matches, TokenWriter out) {
  const size_t searched = text.size() - std::min(text.size(), MatchFinder::kShortest - 1);
  while (at < searched) {
    const MatchFinder::Match match = matches.AddAndFind(text, at);
    if (match.length < MatchFinder::kShortest) {
      out.Literal(text[at++]);
      continue;
    }
    out.Copy(match.length, match.distance);
    for (size_t inside = at + 1; inside < std::min(at + match.length, searched); ++inside)
      matches.Add(text, inside);
    at += match.length;
  }
  for (; at < text.size(); ++at) out.Literal(text[at]);
  return out;
}

}  // namespace

std::vector<uint8_t> CompressText(Bytes text, LiteralCoding literalCoding) {
  std::vector<uint8_t> stored;
  stored.reserve(text.size() + 16);
  TokenWriter out(stored, literalCoding);
  out.Start();
  MatchFinder matches;
  WriteText(text, 0, matches, out).End();
  return stored;
}

struct TextPacker::State {
  explicit State(LiteralCoding literals) : out(stored, literals) { out.Start(); }

  std::vector<uint8_t> text, stored;
  MatchFinder matches;
  TokenWriter out;
};

TextPacker::TextPacker(LiteralCoding literals) : state_(std::make_unique<State>(literals)) {}
TextPacker::~TextPacker() = default;

Bytes TextPacker::Pack(Bytes chunk) {
  // MatchFinder stores positions modulo this number, so the start of the text can only be removed in steps of
  // this size.
  constexpr size_t kPositionCount = 65536;
  auto& [text, stored, matches, out] = *state_;
  const size_t start = text.size();
  text.insert(text.end(), chunk.begin(), chunk.end());
  out = WriteText(text, start, matches, out);
  if (text.size() > kWindowSize)
    text.erase(text.begin(), text.begin() + (text.size() - kWindowSize) / kPositionCount * kPositionCount);
  return out.Take();
}

Bytes TextPacker::Finish() {
  state_->out.End();
  return state_->stored;
}

TextSeed::TextSeed(Bytes text) : text_(text.begin(), text.end()) {
  text_.resize(kSize);
  TokenWriter out(compressed_, LiteralCoding::Compressed);
  out.Start();
  WriteSeed(text_, out);
  compressedBits_ = out.End();

  auto matches = std::make_shared<MatchFinder>();
  for (size_t at = 0; at + 2 < text_.size(); ++at) matches->Add(text_, at);
  matches_ = std::move(matches);
}

std::vector<uint8_t> TextSeed::Compress(Bytes text) const {
  if (text.empty()) return {0};
  std::vector<uint8_t> whole;
  whole.reserve(kSize + text.size());
  whole.insert(whole.end(), text_.begin(), text_.end());
  whole.insert(whole.end(), text.begin(), text.end());

  size_t shared = compressedBits_ / 8;
  std::vector<uint8_t> stored{static_cast<uint8_t>(compressed_.size() - shared)};
  TokenWriter out(stored, LiteralCoding::Compressed);
  out.Resume(compressed_[shared], compressedBits_ % 8);
  MatchFinder matches = *matches_;
  WriteText(whole, kSize, matches, out).End();
  return stored;
}

std::vector<uint8_t> PackText(TextMode mode, Bytes text, LiteralCoding literalCoding, const TextSeed* seed) {
  if (mode == TextMode::Plain) return {text.begin(), text.end()};
  if (mode == TextMode::Compressed) return CompressText(text, literalCoding);
  if (mode != TextMode::WithSeed || !seed) throw common::DamagedBytes();
  return seed->Compress(text);
}

std::vector<uint8_t> UnpackText(TextMode mode, std::vector<uint8_t> stored, const TextSeed* seed) {
  if (mode == TextMode::Plain) return stored;
  if (mode == TextMode::Compressed) return ExpandText(stored);
  if (mode != TextMode::WithSeed || !seed) throw common::DamagedBytes();
  return seed->Expand(stored);
}

double GetCompressionRatio(Bytes text, LiteralCoding literalCoding) {
  if (text.empty()) return 1;
  text = text.first(std::min<size_t>(text.size(), 4096));
  return static_cast<double>(CompressText(text, literalCoding).size()) / static_cast<double>(text.size());
}

std::vector<uint8_t> MakeSeedText(std::span<const std::string_view> commonWords, size_t size) {
  std::vector<uint8_t> text(size);
  size_t end = text.size() - 1;  // position of the space after the next word
  for (std::string_view word : commonWords) {
    if (word.size() + 2 >= end) break;
    text[end] = ' ';
    end -= word.size();
    std::copy(word.begin(), word.end(), text.begin() + end);
    --end;
  }
  return text;
}

}  // namespace storage
