// Creates short documents from bytes, for tests.
#pragma once

#include <vector>

#include "filters/wordperfect/shared/byte_writer.h"
#include "filters/wordperfect/shared/common_file_format_structures.h"

namespace wp::test {

// Assembles byte strings that imitate the two file formats, from single fields up to whole
// documents. The group functions wrap data in codes for the text, and MakeDocument5 and
// MakeDocument6 join prefix, index, packet contents and text in that order. Packet offsets count
// from the start of the file, so the size of the index has to be known before the first entry is
// written.
inline std::string MakeBytes(std::initializer_list<uint8_t> bytes) {
  return ByteWriter().U8s(bytes).Bytes();
}
inline std::string MakeWords(std::initializer_list<uint16_t> words) {
  ByteWriter bytes;
  for (const uint16_t word : words) bytes.U16(word);
  return bytes.Bytes();
}
inline std::string MakeZeros(size_t count) {
  return std::string(count, '\0');
}
// The size must not be less than that of the bytes, or the unsigned subtraction wraps around and
// append throws.
inline std::string PadToSize(std::string bytes, size_t size) {
  return bytes.append(size - bytes.size(), '\0');
}

// Only MakeDocument6 uses the flags, and it writes the type as one byte, so types for version 6
// must stay below 256.
struct Packet {
  uint16_t type;
  std::string bytes;
  uint8_t flags = 0;
};

// Returns a picture with a width of one inch and a height of half an inch.
inline std::string MakePicture(uint8_t major = 1) {
  return Prefix{.type = Prefix::kPicture, .major = major}.ToBytes() + MakeBytes({0x0F, 6, 1, 0}) +
         MakeWords({1200, 600, 0x10});
}

inline std::string MakeGroup5(uint8_t code, uint8_t subfunction, std::string_view data) {
  // Three bytes of data give a length of 7, and the whole group takes 11 bytes with its four-byte
  // head.
  const size_t length = data.size() + 4;
  return ByteWriter()
      .U8s({code, subfunction})
      .U16(length)
      .Append(data)
      .U16(length)
      .U8s({subfunction, code})
      .Bytes();
}

inline std::string MakeDocument5(std::string_view text, const std::vector<Packet>& packets = {},
                                 uint8_t minor = 1) {
  const size_t indexSize = 10 * (packets.size() + 1), start = Prefix::kSize + indexSize;
  ByteWriter index, contents;
  index.U16(0xFFFB).U16(packets.size() + 1).U16(indexSize).U32(0);
  for (const Packet& packet : packets) {
    // The offset is taken before the contents are appended, so it is where this packet begins.
    index.U16(packet.type).U32(packet.bytes.size()).U32(start + contents.Size());
    contents.Append(packet.bytes);
  }
  return Prefix{.start = static_cast<uint32_t>(start + contents.Size()), .minor = minor}.ToBytes() +
         index.Append(contents).Append(text).Bytes();
}

inline std::string MakeGroup6(uint8_t code, uint8_t subfunction, std::string_view data = {},
                              std::initializer_list<uint16_t> packets = {}) {
  ByteWriter inner;
  if (packets.size())
    inner.U8(0x80).U8(packets.size()).Append(MakeWords(packets));
  else
    inner.U8(0);
  // This also completes the inner part, so it must precede the next statement. The 7 counts four
  // bytes before the inner part and three after it: without packets and data, the size is 3 + 7 =
  // 10.
  const size_t size = inner.U16(data.size()).Append(data).Size() + 7;
  return ByteWriter().U8s({code, subfunction}).U16(size).Append(inner).U16(size).U8(code).Bytes();
}

inline std::string TextAsWords(std::string_view text) {
  ByteWriter words;
  // The unsigned loop variable keeps high bytes from being sign-extended: E9 becomes 00E9, not
  // FFE9.
  for (const uint8_t byte : text) words.U16(byte);
  return words.U16(0).Bytes();
}

inline Packet MakeTextPacket6(std::string_view text) {
  return {8, ByteWriter().U16(1).U32(10).U32(text.size()).Append(text).Bytes()};
}

inline std::string MakeDocument6(std::string_view text, const std::vector<Packet>& packets = {}) {
  // The header and each entry take 14 bytes: 2 + 2 + 10 and 1 + 1 + 4 + 4 + 4.
  const size_t start = Prefix::kSize + 14 * (packets.size() + 1);
  ByteWriter index, contents;
  index.U16(2).U16(packets.size() + 1).Zeros(10);
  for (const Packet& packet : packets) {
    index.U8(packet.flags).U8(packet.type).U32(1).U32(packet.bytes.size()).U32(start + contents.Size());
    contents.Append(packet.bytes);
  }
  return Prefix{.start = static_cast<uint32_t>(start + contents.Size()), .major = 2}.ToBytes() +
         index.Append(contents).Append(text).Bytes();
}

}  // namespace wp::test
