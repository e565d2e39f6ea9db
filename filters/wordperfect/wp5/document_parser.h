// Reads a document of WordPerfect 5.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "filters/wordperfect/reading/document_reader.h"
#include "filters/wordperfect/wp5/file_format.h"

namespace wp::v5 {

class DocumentParser final : DocumentReader {
 public:
  struct Options {
    bool usesOutline, usesContents, expandsFontNames;
  };

  DocumentParser(const flt::CFromFilter& filter, const Options& options, ByteRange file, const Prefix& prefix)
      : DocumentReader(filter, file, Version::k5, kInitialFontSize), options_(options), prefix_(prefix) {}

  int32_t Read();

 private:
  // A code that begins or ends a style. In the text, the formatting codes of the style follow it, up to an
  // end code. This struct exists until the end code is reached.
  struct StyleCode {
    uint8_t subfunction;
    std::string name;
  };
  struct Table {
    uint32_t rows = 0, headerRows = 0;
    size_t column = 0;
    std::vector<uint16_t> lines;  // lines around the cells of the current row, for each column
    bool hasCell = false;
  };
  struct StoryState {
    std::vector<StyleCode> styleCodes;
    std::string style;  // name of the style that currently applies
    Table table;
    bool paragraphHasComment = false, paragraphHasText = false;
  };
  bool IsVersion50() const { return prefix_.minor == 0; }

  // Defined in packet_reading.cpp:
  std::vector<std::pair<uint16_t, ByteRange>> ReadIndex();
  void ReadSummary(ByteRange packet);
  void SendInformation(TFCODE code, std::string_view text);
  std::string ToPlainText(std::string_view bytes);
  // Reads the name of a style, target or group, and converts it to a valid name for an infobase.
  static std::string ReadName(std::string_view bytes);
  void ReadGraphics(ByteRange packet);
  void DefineStyle(ByteRange packet);

  // Defined in text_reading.cpp:
  size_t ProcessCharacters(std::string_view rest) override;
  size_t GetCodeSize(ByteRange rest) const override;
  void ProcessCode(ByteRange code, ByteRange after) override;
  void ReadStory(ByteRange text) override;
  void ProcessGroup(Code group, uint8_t subfunction, ByteRange data);
  void EndParagraph();
  void BeginParagraph();
  void ProcessTab(ByteRange code);
  void ProcessIndent(ByteRange code);
  void ProcessPageFormat(uint8_t subfunction, ByteRange data);
  void ChangeFont(ByteRange data);

  // Defined in note_and_figure_reading.cpp:
  void ProcessHeader(uint8_t subfunction, ByteRange data);
  void ProcessNote(uint8_t subfunction, ByteRange data);
  void ProcessGeneratedText(uint8_t subfunction, ByteRange data);
  void ProcessDisplay(uint8_t subfunction, ByteRange data);
  void ApplyHeading(uint32_t depth);
  void ReadInLine(ByteRange text);
  void ProcessBoxCode(uint8_t subfunction, ByteRange data);
  void PlaceFigure(ByteRange data);
  void ProcessStyleCode(uint8_t subfunction, ByteRange data);
  void EndStyleCodes();
  void EndStyle();

  // Defined in table_reading.cpp:
  void DefineTable(ByteRange data);
  void ProcessTableCode(Code group, uint8_t subfunction, ByteRange data);
  void BeginRow(ByteRange data);
  void BeginCell(ByteRange data);
  void EndCell();

  const Options options_;
  const Prefix prefix_;
  ByteRange fontNames_, fonts_;
  std::vector<ByteRange> graphics_;
  std::map<uint16_t, std::optional<std::string>> figureNames_;
  std::set<std::string> styles_;
  StoryState storyState_;
  uint32_t pageNumber_ = 0;
};

}  // namespace wp::v5
