// Writes the codes and packets of a WordPerfect 6 document. Packets are blocks of data before the text, such
// as fonts and styles.
#pragma once

#include <map>
#include <set>

#include "filters/wordperfect/wp6/packet_list.h"
#include "filters/wordperfect/writing/document_encoder_base.h"

namespace wp::v6 {

// Writes a group. `data` begins with the flags of the group.
void WriteWPCode(ByteWriter& out, Code code, uint8_t subfunction, std::string_view data);
// Returns the start of a group's data: the flags, and the numbers of the packets to which the group refers.
ByteWriter MakePacketList(uint8_t flags, std::initializer_list<uint16_t> packetNumbers);
// Returns the text as 16-bit words, one for each byte, with a zero word at the end.
ByteWriter EncodeAsWords(std::string_view text);

// Flags for groups that enclose other codes or are one of a pair.
constexpr uint8_t kEncased = 2, kPaired = 3;

class DocumentEncoder6 final : public DocumentEncoderBase {
 public:
  DocumentEncoder6(const flt::CFilter& filter, flt::OutputFile& output, bool appliesSpecialStyles);

 private:
  struct Graphic {
    uint16_t packet;
    int32_t width, height;
  };

  // Defined in export_filter.cpp:
  std::optional<int32_t> ProcessSpecialCode(const flt::Code& code) override;
  void WriteDocument(OutputBuffer& body) override;
  void WriteTab(ByteWriter& out, const tagTAVTAB& stop) override;
  void EndLine(ByteWriter& out, Break kind) override;
  void Destination(ByteWriter& out, std::string_view name) override;
  void BeginLink(ByteWriter& out, std::string_view destination) override;
  void EndLink(ByteWriter& out) override;
  void Generate(ByteWriter& out, uintptr_t kind) override;
  ByteWriter GetNoteNumber() const override;
  bool Attach(ByteWriter& out, SideText kind, std::string_view text) override;
  const std::string& GetShortBookmark(std::string_view name);
  uint16_t ReservePacket(PacketType type, uint8_t flags);
  uint16_t AddPacket(PacketType type, uint8_t flags, std::string_view bytes);
  // Returns the number of the packet with this type and name (ignoring case), and counts the reference to it.
  // If there is no such packet, adds one with the bytes that `makeBytes` returns.
  template <typename Make>
  uint16_t GetPID(PacketType type, uint8_t flags, std::string_view name, Make makeBytes) {
    uint16_t& number = FindNamedPacket(type, name);
    if (number == 0) number = AddPacket(type, flags, makeBytes());
    return packets_.AddReference(number);
  }
  uint16_t& FindNamedPacket(PacketType type, std::string_view name);

  // Defined in style_and_font_writing.cpp:
  void DefineStyle(Style& style) override;
  uint16_t AddStyle(StyleType type, std::string_view shortName, std::string_view name,
                    const ByteWriter (&blocks)[3]);
  void DefineSpecialStyles();
  void BeginBody(ByteWriter& out) override;
  void BeginParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle) override;
  void EndParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle,
                          std::optional<Break> end) override;
  void BeginStyle(ByteWriter& out, const Style& style) override;
  void EndStyle(ByteWriter& out, const Style& style) override;
  void Font(ByteWriter& out, const tagTAVCHARA& format, uint32_t mask) override;
  void WriteParagraphFormat(ByteWriter& out, const tagTAVPARA& to, uint32_t which, int32_t fontSize) override;

  // Defined in border_and_table_writing.cpp:
  void Border(ByteWriter& out, const tagTAVPARA& format);
  uint16_t BorderLinePID(int32_t width);
  void WriteTable(ByteWriter& out, const Grid& grid) override;
  void BeginTable(ByteWriter& out, const Grid& grid);
  ByteWriter MakeCellData(const Grid& grid, const Grid::GridCell& cell);
  bool DefinePicture(const std::string& name, const Picture& picture) override;
  void PlacePicture(ByteWriter& out, const std::string& name, const tagTAVXPICTURE& frame) override;

  PacketList packets_;
  std::map<std::pair<PacketType, std::string>, uint16_t> namedPackets_;
  std::map<std::string, Graphic> graphics_;
  std::map<std::string, std::string> shortBookmarks_;
  std::set<std::string> usedBookmarks_;
  std::map<Style::Kind, uint32_t> styleCounts_;
  std::optional<Style> lineBreakStyle_;
  uint32_t noteCount_ = 0, tableCount_ = 0;
};

// Writes the code of a style, and the code that ends the list of its formatting codes. The list between these
// two codes is empty.
void WriteStyleCodes(ByteWriter& out, uint8_t subfunction, uint8_t flags, uint16_t packetNumber,
                     std::string_view data);

}  // namespace wp::v6
