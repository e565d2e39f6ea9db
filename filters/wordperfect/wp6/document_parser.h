// Reads a document of WordPerfect 6 or later.
#pragma once

#include <map>
#include <set>

#include "filters/wordperfect/reading/document_reader.h"
#include "filters/wordperfect/wp6/border_reader.h"

namespace wp::v6 {

class DocumentParser final : DocumentReader {
 public:
  DocumentParser(const flt::CFromFilter& filter, const std::string& path, ByteRange file,
                 const WP_PARSER& parser);

  // Imports the document. Its text begins at `textOffset`.
  int32_t Read(size_t textOffset);

 private:
  struct DefinedStyle {
    StyleType type;
    std::string name;
    Style formats;
  };
  // The current line. Its tabs and indents are counted to determine the tab stop to which an indent leads.
  struct Line {
    size_t tabs = 0, indents = 0;
    bool hasText = false, isFirstIndentPending = true;
  };
  struct Sides {
    int32_t left, right;
  };
  struct StoryState {
    Line line;
    std::vector<tagTAVTAB> tabs;
    std::optional<tagTAVTABLE> definedTable;
    tagTAVBORDER cellLine{};     // line around cells that don't specify another one
    size_t row = 0, column = 0;  // position of the next cell
    const DefinedStyle* paragraphStyle = nullptr;
    std::optional<std::pair<CharacterAttributes, flt::CFltPara>> beforeStyle;
    uint32_t deleted = 0;  // number of open sections with deleted text, which is stored for the Undo command
    Sides margins{}, indents{};  // `margins` are the differences from the margins of the page
    bool hasColumns = false, isIndented = false, isInGenerated = false, isInNoteMark = false;
  };
  struct Cell {
    tagTAVCELL format;
    flt::CellAttributes attributes;
    flt::CFltChar characters;
    flt::CFltPara paragraph;
    bool isCovered = false;
  };

  // Defined in style_reading.cpp:
  void ProcessIndex(size_t textOffset);
  void InitialFont(const Packet& packet);
  void NormalStyle(uint16_t packetNumber);
  void VLFStyleGroup(const Group& group);
  void BeginParagraphStyle(const DefinedStyle& style);
  void EndParagraphStyle();
  std::optional<std::string> GetDesiredFont(uint16_t packetNumber);
  std::string ConvertWPWordToChar(ByteRange words, size_t maxLength);
  // Reads the name of a style or bookmark, and converts it to a name that is valid in an infobase.
  static std::string ReadName(ByteRange words, size_t maxLength);

  // Defined in text_reading.cpp:
  size_t ProcessCharacters(std::string_view rest) override;
  size_t GetCodeSize(ByteRange rest) const override { return GetTokenSize(rest); }
  void ProcessCode(ByteRange code, ByteRange after) override;
  void ReadStory(ByteRange text) override;
  void FLFUndo(uint8_t subfunction);
  void VLFEndOfLine(uint8_t subfunction, const Group* group);
  void SBFHardEOL();
  void VLFParaGroup(const Group& group);
  void SetColumn(const Group& group);
  void SetSideIndent(int32_t Sides::*side, int32_t indent);
  void SetBorders(const Group& group);
  void VLFCharGroup(const Group& group);
  void VLFTabGroup(const Group& group, ByteRange after);
  void SetLeftIndent(int32_t position);
  void SetHangingIndent();
  int32_t GetTabPosition(size_t index) const;
  void ProcessGeneratedText(Generated kind, bool isBegin);
  void DisplayNumber(uint8_t subfunction);

  // Defined in table_reading.cpp:
  void ParseTableDefinition(const Group& group);
  void ParseTableColumnInfo(const Group& group);
  void EndTableDefinition();
  void BeginRow(const Group* group);
  void BeginCell(const Cell& cell);
  Cell ReadCell(const Group* group);
  void ReadCellLines(const Group& group, tagTAVCELL& format);
  void GetCellEmbeddedInfo(const Group& group, Cell& cell);
  void ReadCellAttributes(ByteRange record, Cell& cell);

  // Defined in note_and_box_reading.cpp:
  void SendPacketText(uint16_t packetNumber, void (DocumentReader::*send)(ByteRange));
  void VLFHeaderGroup(const Group& group);
  void VLFFootnoteGroup(const Group& group);
  void ProcessComment(uint16_t packetNumber);
  void ProcessBookmark(uint16_t packetNumber);
  void ProcessLink(const Group& group);
  void VLFBoxGroup(const Group& group);
  const std::optional<std::string>& ProcessGraphicsContent(uint16_t packetNumber);

  const std::string path_;
  const WP_PARSER parser_;
  std::map<uint16_t, DefinedStyle> styles_;
  std::map<uint16_t, std::string> faces_;
  std::map<uint16_t, std::optional<std::string>> pictureNames_;
  std::set<uint16_t> openTexts_;
  StoryState storyState_;
  Sides margins_{kPageMargin, kPageMargin};
  bool hasBegun_ = false;
  bool hasHeader_ = false, hasFooter_ = false;
};

}  // namespace wp::v6
