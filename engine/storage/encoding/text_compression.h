// Compresses the text of records and the data of resources.
//
// The compressed form is a published format that other programs also read and write: two header bytes,
// followed by a stream of single characters and of copies from the preceding 4,096 bytes. See
// compressed_text_format.h.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace storage {

// How a text is stored. `WithSeed` means that it is compressed with the help of a TextSeed. The item that
// refers to the stored text also contains this value.
enum class TextMode : uint16_t { Plain = 0, Compressed = 1, WithSeed = 2 };

enum class LiteralCoding : uint8_t {
  Plain = 0,       // for resource data
  Compressed = 1,  // for record text: frequent characters take fewer bits
};

std::vector<uint8_t> CompressText(common::Bytes text, LiteralCoding literalCoding);
// Compresses a text that is available in chunks. Call `Pack` for each chunk, and `Finish` at the end. Each of
// these calls returns the next part of the compressed text. The returned bytes are overwritten by the next
// call to either function.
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
// Expands a compressed text. Throws DamagedBytes if the end of the text is missing, instead of returning only
// a part of it.
std::vector<uint8_t> ExpandText(common::Bytes stored);

class MatchFinder;

// A text of 2,048 bytes that the compressed records in an infobase can copy from, so that even short records
// compress well.
//
// To store a record, the seed and the text of the record are compressed together. The result begins with all
// but the last c bytes of the compressed seed. These common bytes aren't stored. The stored form consists of
// one byte with the value c, followed by the rest of the result.
//
// Creating a TextSeed takes some time, so keep one for each open infobase. Several threads can use it at the
// same time.
class TextSeed {
 public:
  static constexpr size_t kSize = 2048;

  explicit TextSeed(common::Bytes text);

  common::Bytes Text() const { return text_; }
  // Returns the compressed form of the seed alone. The file format depends on it: texts that were stored with
  // a seed can only be read as long as the seed is compressed to exactly the same bytes.
  common::Bytes GetCompressedSeed() const { return compressed_; }

  std::vector<uint8_t> Compress(common::Bytes text) const;
  std::vector<uint8_t> Expand(common::Bytes stored) const;

 private:
  std::vector<uint8_t> text_, compressed_;
  size_t compressedBits_ = 0;  // size of `compressed_` in bits, without the end marker
  std::shared_ptr<const MatchFinder> matches_;
};

// `PackText` converts a text to its stored form, and `UnpackText` converts it back. Only the mode `WithSeed`
// needs a seed. Both functions throw DamagedBytes if the mode doesn't exist or the required seed is missing,
// and `UnpackText` also if the stored form is damaged.
std::vector<uint8_t> PackText(TextMode mode, common::Bytes text, LiteralCoding literalCoding,
                              const TextSeed* seed);
std::vector<uint8_t> UnpackText(TextMode mode, std::vector<uint8_t> stored, const TextSeed* seed);

// Estimates the size of the compressed text as a fraction of the original size. Only the first 4,096 bytes
// are compressed for this.
double GetCompressionRatio(common::Bytes text, LiteralCoding literalCoding);

// Creates the text of a seed from common words. The list starts with the most frequent word, which is placed
// at the end of the seed. The unused bytes at the start of the seed are 0. If the caller adds other text at
// the end, `size` is the number of bytes for the words.
std::vector<uint8_t> MakeSeedText(std::span<const std::string_view> commonWords,
                                  size_t size = TextSeed::kSize);

}  // namespace storage
