/*
 * Locates the packet index of a document, cuts packets out of the file by their index entries, and
 * splits a group into its packet numbers and data.
 */
#include "filters/wordperfect/wp6/packet_parser.h"

namespace wp::v6 {

constexpr size_t kFlagsAt = 4;  // offset of the flags in a group

std::optional<WP_PARSER> WP_PARSER::Open(ByteRange file, const Prefix& prefix) {
  // An index offset that points into the prefix, such as 0, is replaced with the end of the
  // prefix.
  const ByteRange index = file.SliceAvailable(std::max<size_t>(prefix.index, Prefix::kSize));
  if (index.Size() < kEntrySize || index.U8(0) != kIndexMark) return std::nullopt;
  return WP_PARSER(file, index.SliceAvailable(0, index.U16(2) * kEntrySize));
}

PacketType WP_PARSER::GetIndexEntryType(size_t packetNumber) const {
  return packetNumber > 0 && packetNumber < Count()
             ? static_cast<PacketType>(GetIndexEntry(packetNumber).U8(1))
             : kNoPacket;
}

Packet WP_PARSER::GetPacket(size_t packetNumber) const {
  const PacketType type = GetIndexEntryType(packetNumber);
  if (type == kNoPacket) return {};
  const ByteRange entry = GetIndexEntry(packetNumber);
  return {entry.U8(0), type, file_.Slice(entry.U32(10), entry.U32(6))};
}

Group::Group(ByteRange code) : bytes(code), subfunction(code.U8(1)), flags(code.U8(kFlagsAt)) {
  ByteRange rest = code.Slice(kFlagsAt, code.Size() - kGroupFrameSize).SliceFrom(1);
  // The list is a count byte followed by two bytes for each number. With two packets, 1 + 4 = 5
  // bytes are skipped to reach the size of the permanent data.
  if (flags & kNamesPackets) {
    packets = rest.Slice(1, 2 * rest.U8(0));
    rest = rest.SliceFrom(1 + packets.Size());
  }
  permanentSize = rest.U16(0);
  data = rest.SliceFrom(2);
}

size_t GetTokenSize(ByteRange rest) {
  // The sizes of the codes F0 to FF.
  constexpr uint8_t kFixedSizes[] = {4, 5, 3, 3, 3, 3, 4, 4, 4, 5, 5, 6, 6, 8, 8, 1};
  const uint8_t code = rest.U8(0);
  if (code < kLineEndGroup) return 1;
  // A stored size of 0 is raised to 1, so that a caller that advances by the result can't stand
  // still.
  return code < kExtendedCharacter ? std::max<size_t>(rest.U16(2), 1)
                                   : kFixedSizes[code - kExtendedCharacter];
}

ByteRange GetPacketText(const Packet& packet) {
  // The packet starts with the number of blocks (2 bytes) and the offset of the text (4 bytes), so
  // the sizes begin at 6. Blocks of 10, 0 and 5 bytes give a text of 15 bytes.
  const ByteRange sizes = packet.bytes.Slice(6, packet.bytes.U16(0) * sizeof(uint32_t));
  size_t size = 0;
  for (size_t at = 0; at < sizes.Size(); at += sizeof(uint32_t)) size += sizes.U32(at);
  return packet.bytes.Slice(packet.bytes.U32(2), size);
}

}  // namespace wp::v6
