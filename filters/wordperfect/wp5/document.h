// One document of version 5 while it is read.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "filters/wordperfect/reading/walker.h"
#include "filters/wordperfect/wp5/format.h"

namespace wp::v5 {

// Reads one WordPerfect 5 file, with Read as the only operation open to callers, since Walker is a
// private base. The overrides supply what is specific to this version: characters, the sizes of
// codes and their handling. What belongs to a single story is grouped in own_, while fonts,
// graphics, style names and the page number are kept for the whole document. The options and the
// prefix are constant, so an object cannot be reassigned to another file.
class Document final : Walker {
 public:
  // The members have no defaults, so the caller must set all three.
  struct Options {
    bool usesOutline, usesContents, expandsFontNames;
  };

  Document(const flt::CFromFilter& filter, const Options& options, Stretch file, const Prefix& prefix)
      : Walker(filter, file, Version::k5, kInitialFontSize), options_(options), prefix_(prefix) {}

  int32_t Read();

 private:
  // A style code whose expansion has not ended.
  struct StyleCode {
    uint8_t subfunction;
    std::string name;
  };
  struct Table {
    uint32_t rows = 0, headerRows = 0;
    size_t column = 0;
    std::vector<uint16_t> lines;  // of the row's columns
    bool hasCell = false;
  };
  // A default-constructed value is the state at the start of a story, and one assignment replaces
  // all of it.
  struct OfStory {
    std::vector<StyleCode> styleCodes;
    std::string style;  // in effect
    Table table;
    bool paragraphHasComment = false, paragraphHasText = false;
  };
  // Documents of version 5.1 have the minor version 1.
  bool IsVersion50() const { return prefix_.minor == 0; }

  // read_packets.cpp
  std::vector<std::pair<uint16_t, Stretch>> ReadIndex();
  void ReadSummary(Stretch packet);
  void SendInformation(TFCODE code, std::string_view text);
  std::string PlainText(std::string_view bytes);
  // Of a style, target or group, as an infobase takes it.
  static std::string ReadName(std::string_view bytes);
  void ReadGraphics(Stretch packet);
  void DefineStyle(Stretch packet);

  // read_text.cpp
  size_t TakeCharacters(std::string_view rest) override;
  // By the format, a group takes its four-byte head plus its length field, so a length of 7 means
  // 11 bytes.
  size_t CodeSize(Stretch rest) const override;
  void TakeCode(Stretch code, Stretch after) override;
  void WalkStory(Stretch text) override;
  // Offsets such as kHeaderTextAt count from the start of the data, after the group's head.
  void TakeGroup(Code group, uint8_t subfunction, Stretch data);
  void EndParagraph();
  void StartParagraph();
  void TakeTab(Stretch code);
  void TakeIndent(Stretch code);
  void TakePageFormat(uint8_t subfunction, Stretch data);
  void ChangeFont(Stretch data);

  // read_structures.cpp
  void TakeHeader(uint8_t subfunction, Stretch data);
  void TakeNote(uint8_t subfunction, Stretch data);
  void TakeGenerated(uint8_t subfunction, Stretch data);
  void TakeDisplay(uint8_t subfunction, Stretch data);
  void ApplyHeading(uint32_t depth);
  void WalkInLine(Stretch text);
  void TakeBox(uint8_t subfunction, Stretch data);
  void PlaceFigure(Stretch data);
  void TakeStyleCode(uint8_t subfunction, Stretch data);
  void EndStyleCodes();
  void EndStyle();

  // read_tables.cpp
  void DefineTable(Stretch data);
  void TakeTableCode(Code group, uint8_t subfunction, Stretch data);
  void BeginRow(Stretch data);
  void BeginCell(Stretch data);
  void EndCell();

  const Options options_;
  const Prefix prefix_;
  // A document can lack both font packets; DocumentEncoder5 omits them if it used no font.
  Stretch fontNames_, fonts_;
  std::vector<Stretch> graphics_;
  // An entry without a value differs from a missing entry, so a number can be known and still have
  // no name.
  std::map<uint16_t, std::optional<std::string>> figureNames_;
  std::set<std::string> styles_;
  OfStory own_;
  uint32_t pageNumber_ = 0;
};

}  // namespace wp::v5
