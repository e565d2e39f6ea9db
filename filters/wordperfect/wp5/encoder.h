// The codes and packets of one document of version 5.1.
#pragma once

#include <map>

#include "filters/wordperfect/wp5/format.h"
#include "filters/wordperfect/writing/encoder.h"

namespace wp::v5 {

class Encoder5 final : public Encoder {
 public:
  Encoder5(const flt::CFilter& filter, flt::OutputFile& output);

 private:
  struct Packet {
    uint16_t type;
    Fields bytes;
  };
  struct Graphic {
    uint16_t number;
    int32_t width, height;
  };

  // writer.cpp
  std::optional<int32_t> Answer(const flt::Code& code) override;
  void DefineStyle(Style& style) override;
  bool DefinePicture(const std::string& name, const Picture& picture) override;
  void Finish(WorkFile& body) override;

  // write_codes.cpp
  void Tab(Fields& out, const tagTAVTAB& stop) override;
  void EndAlignment(Fields& out);
  void Hang(Fields& out, int32_t place) override;
  void EndLine(Fields& out, Break kind) override;
  void Font(Fields& out, const tagTAVCHARA& to, uint32_t which) override;
  void Paragraph(Fields& out, const tagTAVPARA& to, uint32_t which, int32_t fontSize) override;
  void BeginParagraphStyles(Fields& out, const Style* level, const Style* own) override;
  void EndParagraphStyles(Fields& out, const Style* level, const Style* own,
                          std::optional<Break> end) override;
  void BeginStyle(Fields& out, const Style& style) override;
  void EndStyle(Fields& out, const Style& style) override;
  void Destination(Fields& out, std::string_view name) override;
  void BeginLink(Fields& out, std::string_view destination) override;
  void Generate(Fields& out, uintptr_t kind) override;
  bool Attach(Fields& out, SideText kind, std::string_view text) override;
  void WriteTable(Fields& out, const Grid& grid) override;
  void PlacePicture(Fields& out, const std::string& name, const tagTAVXPICTURE& frame) override;
  uint8_t FontNumber(const tagTAVCHARA& format);
  void StyleCode(Fields& out, uint8_t subfunction, size_t zeros, const Style& style);
  void Group(Fields& out, Code code, uint8_t subfunction, std::string_view data) const;

  std::vector<Packet> packets_;
  Fields fontNames_, fonts_;
  std::map<std::string, size_t> fontNameOffsets_;
  std::map<std::tuple<std::string, int32_t, bool>, uint8_t> fontNumbers_;  // by face, size and fixed pitch
  std::optional<std::string> title_;
  std::map<std::string, Graphic> graphics_;
  Fields imageSizes_;
  WorkFile images_;
  bool isAligned_ = false;  // the text since the last tab
  uint16_t styleCount_ = 0, noteCount_ = 0;
};

}  // namespace wp::v5
