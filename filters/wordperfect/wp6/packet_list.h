// The packets of a document that is being written, with their index.
#pragma once

#include <vector>

#include "filters/wordperfect/wp6/file_format.h"
#include "filters/wordperfect/writing/output_buffer.h"

namespace wp::v6 {

class PacketList {
 public:
  // The index stores its number of entries in 16 bits. This number includes the index header.
  static constexpr size_t kMaxPackets = UINT16_MAX - 1;

  explicit PacketList(flt::OutputFile& output) : output_(output), contents_(output) {}

  size_t Count() const { return entries_.size(); }
  // Returns the number of a new packet. Its bytes can be written later, even after those of other packets.
  uint16_t ReservePacket(PacketType type, uint8_t flags);
  void WritePacket(uint16_t packetNumber, std::string_view bytes);
  // Counts a reference to the packet from a code or another packet. Returns `packetNumber`.
  uint16_t AddReference(uint16_t packetNumber);

  // Returns the offset at which the text will begin.
  uint64_t GetTextOffset() const { return Start() + contents_.Size(); }
  // Writes everything that precedes the text.
  void CopyToOutput();

 private:
  struct Entry {
    uint8_t flags;
    PacketType type;
    uint16_t uses = 0;
    uint64_t size = 0, offset = 0;
  };
  uint64_t Start() const { return Prefix::kSize + (1 + Count()) * kEntrySize; }

  flt::OutputFile& output_;
  std::vector<Entry> entries_;
  OutputBuffer contents_;
};

}  // namespace wp::v6
