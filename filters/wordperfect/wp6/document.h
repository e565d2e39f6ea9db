// One document of version 6 while it is read.
#pragma once

#include <map>
#include <set>

#include "filters/wordperfect/reading/walker.h"
#include "filters/wordperfect/wp6/borders.h"

namespace wp::v6 {

// Holds the state of one import and handles what the private base `Walker` passes to the
// overridden functions: characters, codes and stories. The functions that take a `Group` each
// cover one area, such as tabs, tables or notes. Styles, faces and picture names are kept in maps
// by number for the whole document, while `own_` gathers the state of a single story. As the base
// is private, other code can only construct a `Document` and call `Read`.
class Document final : Walker {
 public:
  Document(const flt::CFromFilter& filter, const std::string& path, Stretch file, const WP_PARSER& parser);

  // Its text begins at `start`.
  int32_t Read(size_t start);

 private:
  struct DefinedStyle {
    StyleType type;
    std::string name;
    Style formats;
  };
  // Tabs and indents are counted to find the stop that an indent reaches.
  struct Line {
    size_t tabs = 0, indents = 0;
    bool hasText = false, isFirstIndentPending = true;
  };
  struct Sides {
    int32_t left, right;
  };
  struct OfStory {
    Line line;
    std::vector<tagTAVTAB> tabs;
    std::optional<tagTAVTABLE> definedTable;
    tagTAVBORDER cellLine{};     // where a cell has no other
    size_t row = 0, column = 0;  // of the next cell
    // Not owned. A `std::map` such as `styles_` doesn't move its entries when others are added, so
    // a pointer to one of them stays valid.
    const DefinedStyle* paragraphStyle = nullptr;
    std::optional<std::pair<Attributes, flt::CFltPara>> beforeStyle;
    uint32_t deleted = 0;        // stretches that are kept for undoing
    Sides margins{}, indents{};  // the former beyond those of the document
    bool hasColumns = false, isIndented = false, isInGenerated = false, isInNoteMark = false;
  };
  // `ReadCell` returns this by value. The functions that read the parts of a cell fill it through
  // references, and `BeginCell` takes the result as const.
  struct Cell {
    tagTAVCELL format;
    flt::CellWord word;
    flt::CFltChar characters;
    flt::CFltPara paragraph;
    bool isCovered = false;
  };

  // read_styles.cpp
  void ProcessIndex(size_t start);
  void InitialFont(const Packet& packet);
  void NormalStyle(uint16_t number);
  void VLFStyleGroup(const Group& group);
  void BeginParagraphStyle(const DefinedStyle& style);
  void EndParagraphStyle();
  std::optional<std::string> GetDesiredFont(uint16_t number);
  std::string ConvertWPWordToChar(Stretch words, size_t most);
  // Of a style or bookmark, as an infobase takes it.
  static std::string ReadName(Stretch words, size_t most);

  // read_text.cpp
  size_t TakeCharacters(std::string_view rest) override;
  size_t CodeSize(Stretch rest) const override { return TokenSize(rest); }
  void TakeCode(Stretch code, Stretch after) override;
  void WalkStory(Stretch text) override;
  void FLFUndo(uint8_t what);
  // A line end can be a single byte, which has no group, so `group` is a pointer. The byte's
  // distance from 0xD0 is the subfunction: 0xCC stands for 4 and 0xC7 for 9.
  void VLFEndOfLine(uint8_t subfunction, const Group* group);
  void SBFHardEOL();
  void VLFParaGroup(const Group& group);
  void SetColumn(const Group& group);
  // `side` is `&Sides::left` or `&Sides::right`, so one function serves both sides.
  void SetSideIndent(int32_t Sides::*side, int32_t indent);
  void SetBorders(const Group& group);
  void VLFCharGroup(const Group& group);
  void VLFTabGroup(const Group& group, Stretch after);
  void Indent(int32_t position);
  void HangAtNextTab();
  int32_t TabPosition(size_t index) const;
  void TakeGenerated(Generated kind, bool isBegin);
  void DisplayNumber(uint8_t subfunction);

  // read_tables.cpp
  void ParseTableDefinition(const Group& group);
  void ParseTableColumnInfo(const Group& group);
  void EndTableDefinition();
  void BeginRow(const Group* group);
  void BeginCell(const Cell& cell);
  Cell ReadCell(const Group* group);
  void ReadCellLines(const Group& group, tagTAVCELL& format);
  void GetCellEmbeddedInfo(const Group& group, Cell& cell);
  void ReadCellAttributes(Stretch record, Cell& cell);

  // read_structures.cpp
  void WithText(uint16_t number, void (Walker::*send)(Stretch));
  void VLFHeaderGroup(const Group& group);
  void VLFFootnoteGroup(const Group& group);
  void TakeComment(uint16_t number);
  void TakeBookmark(uint16_t number);
  void TakeLink(const Group& group);
  void VLFBoxGroup(const Group& group);
  const std::optional<std::string>& ProcessGraphicsContent(uint16_t number);

  const std::string path_;
  const WP_PARSER parser_;
  std::map<uint16_t, DefinedStyle> styles_;
  std::map<uint16_t, std::string> faces_;
  // An entry without a value differs from a missing entry, so the map can also record that a
  // packet gave no name.
  std::map<uint16_t, std::optional<std::string>> pictureNames_;
  std::set<uint16_t> openTexts_;
  OfStory own_;
  // Both sides have a usable value even before the document sets a margin.
  Sides margins_{kPageMargin, kPageMargin};
  bool hasBegun_ = false;
  bool hasHeader_ = false, hasFooter_ = false;
};

}  // namespace wp::v6
