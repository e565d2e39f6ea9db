#include "engine/storage/encoding/text_compression.h"

#include <algorithm>
#include <cstring>

#include "engine/storage/encoding/text_codes.h"

namespace storage {

using common::Bytes;

namespace {

constexpr std::array<uint8_t, kEndLength + 1> kLengthSymbols = [] {
  std::array<uint8_t, kEndLength + 1> symbols{};
  for (size_t symbol = 0; symbol < kLengthBase.size(); ++symbol)
    for (size_t extra = 0; extra < size_t{1} << kLengthExtra[symbol]; ++extra)
      symbols[kLengthBase[symbol] + extra] = static_cast<uint8_t>(symbol);
  return symbols;
}();

class TokenWriter {
 public:
  TokenWriter(std::vector<uint8_t>& out, Literals literals) : out_(out), literals_(literals) {}

  void Start() {
    out_.push_back(static_cast<uint8_t>(literals_));
    out_.push_back(kWindowBits);
  }
  // Goes on within a byte of which so many bits are written.
  void Resume(uint8_t begun, uint32_t bits) {
    bits_ = begun & ((1u << bits) - 1);
    held_ = bits;
  }

  void Literal(uint8_t byte) {
    if (literals_ == Literals::Coded) {
      Put(static_cast<uint32_t>(kLiteralCodes[byte]) << 1, kLiteralBits[byte] + 1);
    } else {
      Put(static_cast<uint32_t>(byte) << 1, 9);
    }
  }
  void Copy(size_t length, size_t distance) {
    Length(length);
    uint32_t low = DistanceLowBits(length, kWindowBits), place = static_cast<uint32_t>(distance) - 1,
             high = place >> low;
    Put(kDistanceCodes[high], kDistanceBits[high]);
    Put(place & ((1u << low) - 1), low);
  }
  // Gives how many bits there were before the end code.
  size_t End() {
    size_t bits = out_.size() * 8 + held_;
    Length(kEndLength);
    if (held_) out_.push_back(static_cast<uint8_t>(bits_));
    return bits;
  }

 private:
  void Length(size_t length) {
    uint8_t symbol = kLengthSymbols[length];
    Put(static_cast<uint32_t>(kLengthCodes[symbol]) << 1 | 1, kLengthBits[symbol] + 1);
    Put(static_cast<uint32_t>(length - kLengthBase[symbol]), kLengthExtra[symbol]);
  }
  void Put(uint32_t value, uint32_t count) {
    bits_ |= static_cast<uint64_t>(value) << held_;
    for (held_ += count; held_ >= 8; held_ -= 8, bits_ >>= 8) out_.push_back(static_cast<uint8_t>(bits_));
  }

  std::vector<uint8_t>& out_;
  Literals literals_;
  uint64_t bits_ = 0;
  uint32_t held_ = 0;
};

size_t MatchLength(const uint8_t* a, const uint8_t* b, size_t most) {
  size_t length = 0;
  while (length < most && a[length] == b[length]) ++length;
  return length;
}

// The tokens of a seed are part of the file format: texts that are stored without them can be read only while
// they come out bit by bit as they always did. This routine is never changed.
void WriteSeed(Bytes seed, TokenWriter& out) {
  constexpr size_t kLongest = 516;
  for (size_t at = 0; at < seed.size();) {
    size_t length = 0, distance = 0, most = std::min(kLongest, seed.size() - at);
    for (size_t back = 1; back <= at && length < most; ++back) {
      size_t match = MatchLength(&seed[at], &seed[at - back], most);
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

// Remembers where each three bytes of the last 4,096 stood.
class MatchFinder {
 public:
  struct Match {
    size_t length = 0;
    size_t distance = 0;
  };

  MatchFinder() { last_.fill(kNone); }

  void Add(Bytes text, size_t at) {
    if (text.size() - at < kShortest) return;
    uint32_t& last = last_[Hash(&text[at])];
    before_[at % kWindow] = last;
    last = static_cast<uint32_t>(at);
  }
  Match Find(Bytes text, size_t at) const {
    Match best{kShortest - 1, 0};
    size_t most = std::min(kLongestCopy, text.size() - at);
    if (most < kShortest) return {};
    uint32_t candidate = last_[Hash(&text[at])];
    for (int tries = 0; candidate != kNone && at - candidate <= kWindow && tries < kTries; ++tries) {
      if (text[candidate + best.length] == text[at + best.length]) {
        size_t length = MatchLength(&text[at], &text[candidate], most);
        if (length > best.length) best = {length, at - candidate};
        if (length == most) break;
      }
      candidate = before_[candidate % kWindow];
    }
    return best.distance ? best : Match{};
  }

 private:
  static constexpr size_t kShortest = 3;
  static constexpr uint32_t kNone = UINT32_MAX;
  static constexpr int kTries = 64;

  static size_t Hash(const uint8_t* at) {
    uint32_t three = at[0] | at[1] << 8 | at[2] << 16;
    return three * 2654435761u >> 20;
  }

  std::array<uint32_t, 4096> last_;
  std::array<uint32_t, kWindow> before_;
};

namespace {

// Writes the text from `at` on; copies may reach into what stands before.
void WriteText(Bytes text, size_t at, MatchFinder& matches, TokenWriter& out) {
  MatchFinder::Match match;
  if (at < text.size()) match = matches.Find(text, at);
  while (at < text.size()) {
    matches.Add(text, at);
    // A longer copy that begins with the next byte is worth a literal.
    MatchFinder::Match next;
    if (at + 1 < text.size() && match.length < kLongestCopy) next = matches.Find(text, at + 1);
    if (!match.length || next.length > match.length) {
      out.Literal(text[at++]);
      match = next;
      continue;
    }
    out.Copy(match.length, match.distance);
    for (size_t end = at + match.length; ++at < end;) matches.Add(text, at);
    match = at < text.size() ? matches.Find(text, at) : MatchFinder::Match{};
  }
}

}  // namespace

std::vector<uint8_t> CompressText(Bytes text, Literals literals) {
  std::vector<uint8_t> stored;
  stored.reserve(text.size() / 2 + 16);
  TokenWriter out(stored, literals);
  out.Start();
  MatchFinder matches;
  WriteText(text, 0, matches, out);
  out.End();
  return stored;
}

TextSeed::TextSeed(Bytes text) : text_(text.begin(), text.end()) {
  text_.resize(kSize);
  TokenWriter out(image_, Literals::Coded);
  out.Start();
  WriteSeed(text_, out);
  imageBits_ = out.End();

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

  size_t kept = imageBits_ / 8;
  std::vector<uint8_t> stored{static_cast<uint8_t>(image_.size() - kept)};
  TokenWriter out(stored, Literals::Coded);
  out.Resume(image_[kept], imageBits_ % 8);
  MatchFinder matches = *matches_;
  WriteText(whole, kSize, matches, out);
  out.End();
  return stored;
}

std::vector<uint8_t> PackText(TextMode mode, Bytes text, Literals literals, const TextSeed* seed) {
  if (mode == TextMode::Plain) return {text.begin(), text.end()};
  if (mode == TextMode::Compressed) return CompressText(text, literals);
  if (mode != TextMode::WithSeed || !seed) throw common::DamagedBytes();
  return seed->Compress(text);
}

std::vector<uint8_t> UnpackText(TextMode mode, std::vector<uint8_t> stored, const TextSeed* seed) {
  if (mode == TextMode::Plain) return stored;
  if (mode == TextMode::Compressed) return ExpandText(stored);
  if (mode != TextMode::WithSeed || !seed) throw common::DamagedBytes();
  return seed->Expand(stored);
}

double GetCompressionRatio(Bytes text, Literals literals) {
  if (text.empty()) return 1;
  text = text.first(std::min<size_t>(text.size(), 4096));
  return static_cast<double>(CompressText(text, literals).size()) / static_cast<double>(text.size());
}

std::vector<uint8_t> MakeSeedText(std::span<const std::string_view> words, size_t size) {
  std::vector<uint8_t> text(size);
  size_t end = text.size() - 1;  // where the blank behind the next word goes
  for (std::string_view word : words) {
    if (word.size() + 2 >= end) break;
    text[end] = ' ';
    end -= word.size();
    std::copy(word.begin(), word.end(), text.begin() + end);
    --end;
  }
  return text;
}

}  // namespace storage
