// The format of compressed text.
//
// The first byte is 0 if single characters are stored as plain bytes, or 1 if they are stored as
// variable-length codes. The second byte is 6, which means that copies can refer to the preceding 4,096
// bytes. The rest is a stream of bits, starting with the lowest bit of each byte. It consists of these
// tokens:
//   - A 0 bit, followed by a single character (a literal). The character is stored as 8 bits, lowest bit
//     first, or as its code.
//   - A 1 bit, followed by a copy of earlier text: the code for its length, the extra bits of the length, the
//     code for its distance, and the low bits of the distance. Extra and low bits start with the lowest one.
//     The length 519 marks the end of the text and has no distance.
//
// A copy can overlap its own output, and then repeats bytes that it has just produced. Codes start with their
// highest bit.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace storage {

constexpr uint8_t kWindowBits = 6;
constexpr size_t kWindowSize = 64 << kWindowBits;
constexpr size_t kMaxCopyLength = 518;
constexpr size_t kEndMarkerLength = 519;

constexpr std::array<uint16_t, 16> kLengthBase{3, 2, 4, 5, 6, 7, 8, 9, 10, 12, 16, 24, 40, 72, 136, 264};
constexpr std::array<uint8_t, 16> kLengthExtraBits{0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8};
constexpr std::array<uint8_t, 16> kLengthCodeBits{2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 5, 6, 6, 6, 7, 7};

constexpr uint32_t GetDistanceLowBits(size_t length, uint32_t windowBits) {
  return length == 2 ? 2 : windowBits;
}
constexpr std::array<uint8_t, 64> kDistanceCodeBits = [] {
  std::array<uint8_t, 64> bits{};
  for (size_t i = 0; i < bits.size(); ++i)
    bits[i] = !i ? 2 : i < 3 ? 4 : i < 7 ? 5 : i < 22 ? 6 : i < 48 ? 7 : 8;
  return bits;
}();

constexpr std::array<uint8_t, 256> kLiteralCodeBits{
    11, 12, 12, 12, 12, 12, 12, 12, 12, 8,  7,  12, 12, 7,  12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12,
    13, 12, 12, 12, 12, 12, 4,  10, 8,  12, 10, 12, 10, 8,  7,  7,  8,  9,  7,  6,  7,  8,  7,  6,  7,  7,
    7,  7,  8,  7,  7,  8,  8,  12, 11, 7,  9,  11, 12, 6,  7,  6,  6,  5,  7,  8,  8,  6,  11, 9,  6,  7,
    6,  6,  7,  11, 6,  6,  6,  7,  9,  8,  9,  9,  11, 8,  11, 9,  12, 8,  12, 5,  6,  6,  6,  5,  6,  6,
    6,  5,  11, 7,  5,  6,  5,  5,  6,  10, 5,  5,  5,  5,  8,  7,  8,  8,  10, 11, 11, 12, 12, 12, 13, 13,
    13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13,
    13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 12, 12, 12, 12, 12, 12,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 13, 12, 13, 13, 13, 12, 13, 13, 13, 12,
    13, 13, 13, 13, 12, 13, 13, 13, 12, 12, 12, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13};

// Assigns a code to each symbol, given the number of bits in each code. The codes are consecutive numbers:
// shorter codes come first, and codes of the same length are in the order of their symbols. In the stream,
// the bits of a code are inverted, and the highest bit comes first. The returned values are already inverted
// and reversed, so that their lowest bit is the first one in the stream.
template <size_t symbols>
constexpr std::array<uint16_t, symbols> MakeCodes(const std::array<uint8_t, symbols>& bits) {
  std::array<uint16_t, symbols> codes{};
  uint32_t next = 0;
  for (uint32_t length = 1; length <= 13; ++length, next <<= 1)
    for (size_t symbol = 0; symbol < symbols; ++symbol) {
      if (bits[symbol] != length) continue;
      for (uint32_t i = 0; i < length; ++i)
        if (!(next >> i & 1)) codes[symbol] |= 1 << (length - 1 - i);
      ++next;
    }
  return codes;
}
constexpr auto kLengthCodes = MakeCodes(kLengthCodeBits);
constexpr auto kDistanceCodes = MakeCodes(kDistanceCodeBits);
constexpr auto kLiteralCodes = MakeCodes(kLiteralCodeBits);

// Creates a decoding table. The index is the next `longest` bits in the stream, and the value is the symbol
// whose code these bits start with.
template <size_t longest, size_t symbols>
constexpr std::array<uint8_t, 1 << longest> MakeDecodingTable(const std::array<uint8_t, symbols>& bits,
                                                              const std::array<uint16_t, symbols>& codes) {
  std::array<uint8_t, 1 << longest> decoder{};
  for (size_t symbol = 0; symbol < symbols; ++symbol)
    for (size_t next = codes[symbol]; next < decoder.size(); next += size_t{1} << bits[symbol])
      decoder[next] = static_cast<uint8_t>(symbol);
  return decoder;
}

}  // namespace storage
