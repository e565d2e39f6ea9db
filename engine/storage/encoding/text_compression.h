// Compression of record text and resource data.
//
// A compressed text is what the published compressor of the trade reads and writes: two header bytes, then a
// bit stream of literals and of copies from the 4,096 bytes before.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "common/bytes.h"

namespace storage {

// How a text is stored; the number stands beside its stream handle.
enum class TextMode : uint16_t { Plain = 0, Compressed = 1, WithSeed = 2 };

enum class LiteralCoding : uint8_t {
  Plain = 0,       // for resource data
  Compressed = 1,  // for record text: frequent characters take fewer bits
};

std::vector<uint8_t> CompressText(common::Bytes text, LiteralCoding literalCoding);
// The same for a text that comes in pieces. Each call gives the next stored bytes, which are valid until the
// next one.
class TextPacker {
 public:
  explicit TextPacker(LiteralCoding literals);
  ~TextPacker();
  TextPacker(const TextPacker&) = delete;
  TextPacker& operator=(const TextPacker&) = delete;

  common::Bytes Pack(common::Bytes chunk);
  common::Bytes Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
// Throws DamagedBytes unless the whole text comes out; never gives part of one.
std::vector<uint8_t> ExpandText(common::Bytes stored);

class MatchFinder;

// A text of 2,048 bytes that every record of an infobase may copy from, so that short records compress well.
// Stored with a seed is one byte c, then the compressed form of seed and text without its first bytes, which
// are those of the seed's own compressed form but for that form's last c bytes.
//
// Preparing a seed takes a moment, so keep one for each open infobase; it may serve any number of threads.
class TextSeed {
 public:
  static constexpr size_t kSize = 2048;

  explicit TextSeed(common::Bytes text);

  common::Bytes Text() const { return text_; }
  // The compressed form of the seed alone. It belongs to the file format: text stored with the seed can only
  // be read while the same seed gives the same image.
  common::Bytes CompressedForm() const { return image_; }

  std::vector<uint8_t> Compress(common::Bytes text) const;
  std::vector<uint8_t> Expand(common::Bytes stored) const;

 private:
  std::vector<uint8_t> text_, image_;
  size_t imageBits_ = 0;  // of header and seed, without the end code
  std::shared_ptr<const MatchFinder> matches_;
};

// A text as its mode says. The seed is needed for the mode `WithSeed` only. A stored mode that does not
// exist, and bytes that cannot be such a text, throw DamagedBytes.
std::vector<uint8_t> PackText(TextMode mode, common::Bytes text, LiteralCoding literalCoding,
                              const TextSeed* seed);
std::vector<uint8_t> UnpackText(TextMode mode, std::vector<uint8_t> stored, const TextSeed* seed);

// What share of its size a text will take, judged by its first 4,096 bytes.
double GetCompressionRatio(common::Bytes text, LiteralCoding literalCoding);

// A seed, or the first `size` bytes of one, made of common words, the most frequent one last; what they leave
// free is zero.
std::vector<uint8_t> MakeSeedText(std::span<const std::string_view> commonWords,
                                  size_t size = TextSeed::kSize);

}  // namespace storage
