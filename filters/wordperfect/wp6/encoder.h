// The codes and packets of one document of version 6.
#pragma once

#include <map>
#include <set>

#include "filters/wordperfect/wp6/packet_list.h"
#include "filters/wordperfect/writing/encoder.h"

namespace wp::v6 {

// The data begins with the group's flags.
void WriteWPCode(Fields& out, Code code, uint8_t subfunction, std::string_view data);
// The start of such data: flags, and the packets that it names.
Fields Naming(uint8_t flags, std::initializer_list<uint16_t> packets);
// Each byte as a word, and a zero word.
Fields WordText(std::string_view text);

// Flags of a group that is one of a pair, or encloses other codes.
constexpr uint8_t kEncased = 2, kPaired = 3;

class Encoder6 final : public Encoder {
 public:
  Encoder6(const flt::CFilter& filter, flt::OutputFile& output, bool appliesSpecialStyles);

 private:
  struct Graphic {
    uint16_t packet;
    int32_t width, height;
  };

  // writer.cpp
  std::optional<int32_t> Answer(const flt::Code& code) override;
  void Finish(WorkFile& body) override;
  void Tab(Fields& out, const tagTAVTAB& stop) override;
  void EndLine(Fields& out, Break kind) override;
  void Destination(Fields& out, std::string_view name) override;
  void BeginLink(Fields& out, std::string_view destination) override;
  void EndLink(Fields& out) override;
  void Generate(Fields& out, uintptr_t kind) override;
  bool Attach(Fields& out, SideText kind, std::string_view text) override;
  const std::string& ShortBookmark(std::string_view name);
  uint16_t ReservePacket(PacketType type, uint8_t flags);
  uint16_t AddPacket(PacketType type, uint8_t flags, std::string_view bytes);
  // One for each type and name, whose case does not count. `make` gives its bytes.
  template <typename Make>
  uint16_t GetPID(PacketType type, uint8_t flags, std::string_view name, Make make) {
    uint16_t& number = NamedPacket(type, name);
    if (number == 0) number = AddPacket(type, flags, make());
    return packets_.Use(number);
  }
  uint16_t& NamedPacket(PacketType type, std::string_view name);

  // write_formats.cpp
  void DefineStyle(Style& style) override;
  uint16_t AddStyle(StyleType type, std::string_view shortName, std::string_view name,
                    const Fields (&blocks)[3]);
  void DefineSpecialStyles();
  void BeginBody(Fields& out) override;
  void BeginParagraphStyles(Fields& out, const Style* level, const Style* own) override;
  void EndParagraphStyles(Fields& out, const Style* level, const Style* own,
                          std::optional<Break> end) override;
  void BeginStyle(Fields& out, const Style& style) override;
  void EndStyle(Fields& out, const Style& style) override;
  void Font(Fields& out, const tagTAVCHARA& to, uint32_t which) override;
  void Paragraph(Fields& out, const tagTAVPARA& to, uint32_t which, int32_t fontSize) override;

  // write_frames.cpp
  void Border(Fields& out, const tagTAVPARA& format);
  uint16_t BorderLinePID(int32_t width);
  void WriteTable(Fields& out, const Grid& grid) override;
  void BeginTable(Fields& out, const Grid& grid);
  Fields CellData(const Grid& grid, const Grid::Place& place);
  bool DefinePicture(const std::string& name, const Picture& picture) override;
  void PlacePicture(Fields& out, const std::string& name, const tagTAVXPICTURE& frame) override;

  PacketList packets_;
  std::map<std::pair<PacketType, std::string>, uint16_t> namedPackets_;
  std::map<std::string, Graphic> graphics_;
  std::map<std::string, std::string> shortBookmarks_;
  std::set<std::string> takenBookmarks_;
  std::map<Style::Kind, uint32_t> styleCounts_;
  std::optional<Style> lineBreakStyle_;
  uint32_t noteCount_ = 0, tableCount_ = 0;
};

// The code of a style and the one that ends its expansion, which is empty.
void WriteStyleCodes(Fields& out, uint8_t subfunction, uint8_t flags, uint16_t packet, std::string_view data);

}  // namespace wp::v6
