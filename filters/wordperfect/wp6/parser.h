// The packets of a document of version 6, and the parts of its groups.
#pragma once

#include <vector>

#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/wp6/format.h"

namespace wp::v6 {

struct Packet {
  uint8_t flags = 0;
  PacketType type = kNoPacket;
  ByteRange bytes;

  // Many begin with the numbers of other packets.
  size_t ChildCount() const { return bytes.U16(0); }
  uint16_t GetChild(size_t index) const { return index < ChildCount() ? bytes.U16(2 + 2 * index) : 0; }
  ByteRange AfterChildren() const { return bytes.SliceFrom(2 + 2 * ChildCount()); }
};

class WP_PARSER {
 public:
  // None when the document has no index. Of one that is cut, the entries that are there count.
  static std::optional<WP_PARSER> Open(ByteRange file, const Prefix& prefix);

  // The first number that no packet has.
  size_t Count() const { return index_.Size() / kEntrySize; }
  PacketType GetIndexEntryType(size_t number) const;
  // Of type kNoPacket for 0, and for a number beyond the index. One that lies outside the file is damage.
  Packet GetPacket(size_t number) const;
  ByteRange GetIndexEntry(size_t number) const {
    return index_.SliceAvailable(number * kEntrySize, kEntrySize);
  }

 private:
  WP_PARSER(ByteRange file, ByteRange index) : file_(file), index_(index) {}

  ByteRange file_, index_;
};

struct Group {
  explicit Group(ByteRange code);

  size_t PacketCount() const { return packets.Size() / 2; }
  // 0 when it names fewer.
  uint16_t GetPacketNumber(size_t index) const { return index < PacketCount() ? packets.U16(2 * index) : 0; }
  ByteRange GetPermanentData() const { return data.SliceAvailable(0, permanentSize); }

  ByteRange bytes;
  uint8_t subfunction, flags;
  ByteRange packets;
  uint16_t permanentSize;
  ByteRange data;
};

// Of the code at the start.
size_t GetTokenSize(ByteRange rest);
// The blocks of a text packet, which follow one another.
ByteRange GetPacketText(const Packet& packet);

}  // namespace wp::v6
