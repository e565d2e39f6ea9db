// For tests: short documents put together from bytes.
#pragma once

#include <vector>

#include "filters/wordperfect/shared/fields.h"
#include "filters/wordperfect/shared/format.h"

namespace wp::test {

inline std::string B(std::initializer_list<uint8_t> bytes) {
  return Fields().U8s(bytes).Bytes();
}
inline std::string W(std::initializer_list<uint16_t> words) {
  Fields bytes;
  for (const uint16_t word : words) bytes.U16(word);
  return bytes.Bytes();
}
inline std::string Z(size_t count) {
  return std::string(count, '\0');
}
// `size` must not be less than the present size, because the unsigned difference would wrap
// around.
inline std::string Padded(std::string bytes, size_t size) {
  return bytes.append(size - bytes.size(), '\0');
}

// `Document5` writes `type` in 16 bits and ignores `flags`. `Document6` writes both in 8 bits.
struct Packet {
  uint16_t type;
  std::string bytes;
  uint8_t flags = 0;
};

// A picture of one inch by half an inch.
inline std::string Wpg(uint8_t major = 1) {
  return Prefix{.type = Prefix::kPicture, .major = major}.Bytes() + B({0x0F, 6, 1, 0}) + W({1200, 600, 0x10});
}

inline std::string Group5(uint8_t code, uint8_t subfunction, std::string_view data) {
  // Counts what follows the first length: the data, the repeated length and the two closing bytes.
  // Three bytes of data give 7.
  const size_t length = data.size() + 4;
  return Fields()
      .U8s({code, subfunction})
      .U16(length)
      .Append(data)
      .U16(length)
      .U8s({subfunction, code})
      .Bytes();
}

inline std::string Document5(std::string_view text, const std::vector<Packet>& packets = {},
                             uint8_t minor = 1) {
  // The index has a header of 10 bytes and 10 bytes per packet. With one packet of 5 bytes, the
  // packet begins at 16 + 20 = 36 and the text at 41.
  const size_t indexSize = 10 * (packets.size() + 1), start = Prefix::kSize + indexSize;
  Fields index, contents;
  index.U16(0xFFFB).U16(packets.size() + 1).U16(indexSize).U32(0);
  for (const Packet& packet : packets) {
    // The offset must be taken before the packet is appended, while `contents` still ends where
    // the packet will begin.
    index.U16(packet.type).U32(packet.bytes.size()).U32(start + contents.Size());
    contents.Append(packet.bytes);
  }
  return Prefix{.start = static_cast<uint32_t>(start + contents.Size()), .minor = minor}.Bytes() +
         index.Append(contents).Append(text).Bytes();
}

inline std::string Group6(uint8_t code, uint8_t subfunction, std::string_view data = {},
                          std::initializer_list<uint16_t> packets = {}) {
  Fields inner;
  packets.size() ? inner.U8(0x80).U8(packets.size()).Append(W(packets)) : inner.U8(0);
  // The size covers the whole group: `inner` and 7 bytes for the code at both ends, the
  // subfunction and the size itself, written twice. Three bytes of data without packets give 6 + 7
  // = 13.
  const size_t size = inner.U16(data.size()).Append(data).Size() + 7;
  return Fields().U8s({code, subfunction}).U16(size).Append(inner).U16(size).U8(code).Bytes();
}

inline std::string Words(std::string_view text) {
  Fields words;
  // The loop variable is unsigned so that bytes from 128 on don't become negative and fill the
  // upper half of the word.
  for (const uint8_t byte : text) words.U16(byte);
  return words.U16(0).Bytes();
}

inline Packet Text6(std::string_view text) {
  // The 10 is the size of the three fields before the text, 2 + 4 + 4 bytes.
  return {8, Fields().U16(1).U32(10).U32(text.size()).Append(text).Bytes()};
}

inline std::string Document6(std::string_view text, const std::vector<Packet>& packets = {}) {
  // Header and entries take 14 bytes each here. With one packet of 5 bytes, the packet begins at
  // 16 + 28 = 44 and the text at 49.
  const size_t start = Prefix::kSize + 14 * (packets.size() + 1);
  Fields index, contents;
  index.U16(2).U16(packets.size() + 1).Zeros(10);
  for (const Packet& packet : packets) {
    index.U8(packet.flags).U8(packet.type).U32(1).U32(packet.bytes.size()).U32(start + contents.Size());
    contents.Append(packet.bytes);
  }
  return Prefix{.start = static_cast<uint32_t>(start + contents.Size()), .major = 2}.Bytes() +
         index.Append(contents).Append(text).Bytes();
}

}  // namespace wp::test
