/*
 * Hands out packet numbers, buffers the bytes of the packets, and finally writes the prefix, the
 * index and these bytes in this order. Each reservation lengthens the index, so file offsets are
 * final only when `CopyToOutput` runs.
 */
#include "filters/wordperfect/wp6/packet_list.h"

#include "filters/wordperfect/shared/byte_writer.h"

namespace wp::v6 {

uint16_t PacketList::ReservePacket(PacketType type, uint8_t flags) {
  entries_.push_back({flags, type});
  // The count after the insertion is the number, so numbers begin at 1 and 0 remains for the index
  // header.
  return static_cast<uint16_t>(Count());
}

void PacketList::WritePacket(uint16_t packetNumber, std::string_view bytes) {
  entries_[packetNumber - 1].offset = contents_.Size();
  entries_[packetNumber - 1].size = bytes.size();
  contents_.Write(bytes);
}

uint16_t PacketList::AddReference(uint16_t packetNumber) {
  uint16_t& uses = entries_[packetNumber - 1].uses;
  // The counter stops at 65,535 instead of wrapping to 0.
  uses += uses < UINT16_MAX;
  return packetNumber;
}

void PacketList::CopyToOutput() {
  ByteWriter index;
  index.U8(kIndexMark).U8(0).U16(1 + Count()).ZerosUpTo(kEntrySize);
  for (const Entry& entry : entries_)
    index.U8(entry.flags)
        .U8(entry.type)
        .U16(std::max<uint16_t>(entry.uses, 1))
        .U16(0)
        .U32(entry.size)
        .U32(Start() + entry.offset);
  output_ << Prefix{.start = static_cast<uint32_t>(GetTextOffset()), .major = 2}.ToBytes() << index.Bytes();
  contents_.CopyToOutput();
}

}  // namespace wp::v6
