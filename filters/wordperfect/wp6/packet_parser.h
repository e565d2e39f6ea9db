// Reads the packets of a WordPerfect 6 document (blocks of data to which the text refers), and splits groups,
// which are codes with data, into their parts.
#pragma once

#include <vector>

#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/wp6/file_format.h"

namespace wp::v6 {

struct Packet {
  uint8_t flags = 0;
  PacketType type = kNoPacket;
  ByteRange bytes;

  // Many packets begin with a list of their child packets: first the length of the list, and then the number
  // of each child.
  size_t ChildCount() const { return bytes.U16(0); }
  uint16_t GetChild(size_t index) const { return index < ChildCount() ? bytes.U16(2 + 2 * index) : 0; }
  ByteRange AfterChildren() const { return bytes.SliceFrom(2 + 2 * ChildCount()); }
};

class WP_PARSER {
 public:
  // Returns std::nullopt if the document has no index. If the index is incomplete, uses the entries that
  // exist.
  static std::optional<WP_PARSER> Open(ByteRange file, const Prefix& prefix);

  // Returns the number of entries in the index, including its header. All packet numbers are lower.
  size_t Count() const { return index_.Size() / kEntrySize; }
  PacketType GetIndexEntryType(size_t packetNumber) const;
  // Returns a packet of the type `kNoPacket` if the number is 0 or isn't in the index. Throws
  // common::DamagedBytes if the packet is outside the file.
  Packet GetPacket(size_t packetNumber) const;
  ByteRange GetIndexEntry(size_t packetNumber) const {
    return index_.SliceAvailable(packetNumber * kEntrySize, kEntrySize);
  }

 private:
  WP_PARSER(ByteRange file, ByteRange index) : file_(file), index_(index) {}

  ByteRange file_, index_;
};

struct Group {
  explicit Group(ByteRange code);

  size_t PacketCount() const { return packets.Size() / 2; }
  // Returns 0 if the group doesn't refer to a packet with this index.
  uint16_t GetPacketNumber(size_t index) const { return index < PacketCount() ? packets.U16(2 * index) : 0; }
  ByteRange GetPermanentData() const { return data.SliceAvailable(0, permanentSize); }

  ByteRange bytes;
  uint8_t subfunction, flags;
  ByteRange packets;
  uint16_t permanentSize;
  ByteRange data;
};

// Returns the size of the code at the start of `rest`.
size_t GetTokenSize(ByteRange rest);
// Returns the contents of a text packet. They are stored in blocks, which directly follow one another.
ByteRange GetPacketText(const Packet& packet);

}  // namespace wp::v6
