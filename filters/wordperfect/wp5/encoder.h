// Writes the codes and packets of a WordPerfect 5.1 document. Packets are blocks of data before the text,
// such as fonts and styles.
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
    FieldWriter bytes;
  };
  struct Graphic {
    uint16_t number;
    int32_t width, height;
  };

  // Defined in writer.cpp:
  std::optional<int32_t> ProcessSpecialCode(const flt::Code& code) override;
  void DefineStyle(Style& style) override;
  bool DefinePicture(const std::string& name, const Picture& picture) override;
  void WriteDocument(WorkFile& body) override;

  // Defined in write_codes.cpp:
  void WriteTab(FieldWriter& out, const tagTAVTAB& stop) override;
  void EndAlignment(FieldWriter& out);
  void WriteHangingIndent(FieldWriter& out, int32_t place) override;
  void EndLine(FieldWriter& out, Break kind) override;
  void Font(FieldWriter& out, const tagTAVCHARA& format, uint32_t mask) override;
  void WriteParagraphFormat(FieldWriter& out, const tagTAVPARA& to, uint32_t which,
                            int32_t fontSize) override;
  void BeginParagraphStyles(FieldWriter& out, const Style* level, const Style* paragraphStyle) override;
  void EndParagraphStyles(FieldWriter& out, const Style* level, const Style* paragraphStyle,
                          std::optional<Break> end) override;
  void BeginStyle(FieldWriter& out, const Style& style) override;
  void EndStyle(FieldWriter& out, const Style& style) override;
  void Destination(FieldWriter& out, std::string_view name) override;
  void BeginLink(FieldWriter& out, std::string_view destination) override;
  void Generate(FieldWriter& out, uintptr_t kind) override;
  FieldWriter GetNoteNumber() const override;
  bool Attach(FieldWriter& out, SideText kind, std::string_view text) override;
  void WriteTable(FieldWriter& out, const Grid& grid) override;
  void PlacePicture(FieldWriter& out, const std::string& name, const tagTAVXPICTURE& frame) override;
  uint8_t FindOrAddFont(const tagTAVCHARA& format);
  void WriteStyleCode(FieldWriter& out, uint8_t subfunction, size_t zeroCount, const Style& style);
  void Group(FieldWriter& out, Code code, uint8_t subfunction, std::string_view data) const;

  std::vector<Packet> packets_;
  FieldWriter fontNames_, fonts_;
  std::map<std::string, size_t> fontNameOffsets_;
  // The numbers of the fonts, by face, size and whether the pitch is fixed.
  std::map<std::tuple<std::string, int32_t, bool>, uint8_t> fontNumbers_;
  std::optional<std::string> title_;
  std::map<std::string, Graphic> graphics_;
  FieldWriter imageSizes_;
  WorkFile images_;
  bool isAligned_ = false;  // whether the text since the last tab is centered or flush right
  uint16_t styleCount_ = 0, noteCount_ = 0;
};

}  // namespace wp::v5
