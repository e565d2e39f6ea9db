// Writes the codes and packets of a WordPerfect 5.1 document. Packets are blocks of data before the text,
// such as fonts and styles.
#pragma once

#include <map>

#include "filters/wordperfect/wp5/file_format.h"
#include "filters/wordperfect/writing/document_encoder_base.h"

namespace wp::v5 {

class DocumentEncoder5 final : public DocumentEncoderBase {
 public:
  DocumentEncoder5(const flt::CFilter& filter, flt::OutputFile& output);

 private:
  struct Packet {
    uint16_t type;
    ByteWriter bytes;
  };
  struct Graphic {
    uint16_t number;
    int32_t width, height;
  };

  // Defined in export_filter.cpp:
  std::optional<int32_t> ProcessSpecialCode(const flt::Code& code) override;
  void DefineStyle(Style& style) override;
  bool DefinePicture(const std::string& name, const Picture& picture) override;
  void WriteDocument(OutputBuffer& body) override;

  // Defined in formatting_code_writing.cpp:
  void WriteTab(ByteWriter& out, const tagTAVTAB& stop) override;
  void EndAlignment(ByteWriter& out);
  void WriteHangingIndent(ByteWriter& out, int32_t place) override;
  void EndLine(ByteWriter& out, Break kind) override;
  void Font(ByteWriter& out, const tagTAVCHARA& format, uint32_t mask) override;
  void WriteParagraphFormat(ByteWriter& out, const tagTAVPARA& to, uint32_t which, int32_t fontSize) override;
  void BeginParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle) override;
  void EndParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle,
                          std::optional<Break> end) override;
  void BeginStyle(ByteWriter& out, const Style& style) override;
  void EndStyle(ByteWriter& out, const Style& style) override;
  void Destination(ByteWriter& out, std::string_view name) override;
  void BeginLink(ByteWriter& out, std::string_view destination) override;
  void Generate(ByteWriter& out, uintptr_t kind) override;
  ByteWriter GetNoteNumber() const override;
  bool Attach(ByteWriter& out, SideText kind, std::string_view text) override;
  void WriteTable(ByteWriter& out, const Grid& grid) override;
  void PlacePicture(ByteWriter& out, const std::string& name, const tagTAVXPICTURE& frame) override;
  uint8_t FindOrAddFont(const tagTAVCHARA& format);
  void WriteStyleCode(ByteWriter& out, uint8_t subfunction, size_t zeroCount, const Style& style);
  void Group(ByteWriter& out, Code code, uint8_t subfunction, std::string_view data) const;

  std::vector<Packet> packets_;
  ByteWriter fontNames_, fonts_;
  std::map<std::string, size_t> fontNameOffsets_;
  // The numbers of the fonts, by face, size and whether the pitch is fixed.
  std::map<std::tuple<std::string, int32_t, bool>, uint8_t> fontNumbers_;
  std::optional<std::string> title_;
  std::map<std::string, Graphic> graphics_;
  ByteWriter imageSizes_;
  OutputBuffer images_;
  bool isAligned_ = false;  // whether the text since the last tab is centered or flush right
  uint16_t styleCount_ = 0, noteCount_ = 0;
};

}  // namespace wp::v5
